#include "frames/elements/operator/buttons.h"

#include "base/ask.h"
#include "base/format.h"
#include "engine/fb.h"

// ── A button block ──────────────────────────────────────────────────────────────────────────────────────────────────

bool TQvDrawBtn::Confirm() const {
    const QString question = UserMessage.trimmed().isEmpty() ? u"Подтверждаете ввод?"_s : UserMessage;
    return !OKmode || Ask(akWarning, question, anYes | anNo) == anYes;
}

std::vector<TLink> TDataBtn::Links() {
    if (FbName.IsEmpty()) return {};
    return {TLink(FbName.Field(u"Ilock"), &isLocked).Needed(),
            TLink(
                FbName.Field(u"Command"), [](const TFieldValue&) {}, lkAlong)
                .Needed()};
}

void TDataBtn::Click() {
    if (Confirm()) WriteTag(FbName.Field(u"Command"), 1);
}

// ── A fixed number ──────────────────────────────────────────────────────────────────────────────────────────────────

static bool IsOther(const QString& path, TStorage wanted) {
    const int tag = DataSource()->Find(path);
    return tag >= 0 && DataSource()->Kind(tag) != wanted;
}

std::vector<TLink> TDataCommander::Links() {
    const QString path = DataLink.FieldName.Name;
    if (IsOther(path, fdtLong)) throw EError(Format(u"ТЭГ %s имеет тип отличный от целого", path));
    SetEnabled(true);
    SetVisible(true);
    return {{EnableLink.FieldName.Name, [this](const TFieldValue& v) { SetEnabled(v.Raw != 0); }},
            {VisibleLink.FieldName.Name, [this](const TFieldValue& v) { SetVisible(v.Raw != 0); }}};
}

void TDataCommander::Click() {
    if (IsConnected() && !IsOther(DataLink.FieldName.Name, fdtLong)) WriteTag(DataLink.FieldName.Name, FieldValue);
}

// ── A bell push ─────────────────────────────────────────────────────────────────────────────────────────────────────

TCustomDataRingButton::~TCustomDataRingButton() {
    if (!IsDesigning()) Write(NormalState);
}

std::vector<TLink> TCustomDataRingButton::Links() {
    return {{DataField.FieldName.Name, [](const TFieldValue&) {}}};
}

void TCustomDataRingButton::Write(bool state) {
    if (!IsConnected() || !Binding().IsBound()) return;
    WriteTag(DataField.FieldName.Name, state);
    isLeft = state != NormalState;
}

void TCustomDataRingButton::ValuesTaken() {
    if (isLeft && !isHeld) Write(NormalState);
}

void TCustomDataRingButton::MouseDown(const TMouse& m) {
    TSpeedButton::MouseDown(m);
    if (m.Button != Qt::LeftButton) return;
    isHeld = true;
    Write(!NormalState);
}

void TCustomDataRingButton::MouseUp(const TMouse& m) {
    TSpeedButton::MouseUp(m);
    if (!std::exchange(isHeld, false)) return;
    Write(NormalState);
}

// ── A toggle switch ─────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TLink> TDataSwitchButton::Links() {
    return {{DataField.FieldName.Name, &StateOn}};
}

void TDataSwitchButton::MouseDown(const TMouse& m) {
    if (m.Button != Qt::LeftButton || SecurityLevel < AcessLevel) return;
    const TFieldValue allowed = ReadTag(DataEnabled.FieldName.Name);
    if (allowed.Kind != fdtUnknown && allowed.Raw == 0) return;
    const bool wanted = !StateOn;  // the plant may change its mind while the question stands
    if (!OkMode || Ask(akConfirm, UserMessage, anYes | anNo) == anYes) WriteTag(DataField.FieldName.Name, wanted);
}

// ── Their tables ────────────────────────────────────────────────────────────────────────────────────────────────────

const TClassInfo TQvDrawBtn::Info = Published<TQvDrawBtn>("TQvDrawBtn", TButton::Info,
                                                          {
                                                              P<&TQvDrawBtn::OKmode>("OKmode"),
                                                              P<&TQvDrawBtn::UserMessage>("UserMessage"),
                                                          });
const TClassInfo TDataBtn::Info = Published<TDataBtn>("TDataBtn", TQvDrawBtn::Info, {P<&TDataBtn::FbName>("FbName")});

using TOrder = TDataCommander;

const TClassInfo TOrder::Info =
    Published<TOrder>("TDataCommander", TButton::Info,
                      {
                          Hide("Cancel"),
                          Hide("Default"),
                          P<&TOrder::DataLink>("DataLink"),
                          P<&TOrder::FieldValue>("FieldValue"),
                          P<&TOrder::EnableLink>("EnableLink"),
                          P<&TOrder::VisibleLink>("VisibleLink"),
                          P<&TOrder::OldFieldName, &TOrder::ReadOldFieldName>("FieldName").Old(),
                          P<&TOrder::DetailFramePath>("DetailFramePath"),
                      });

using TRing = TCustomDataRingButton;

const TClassInfo TRing::Info =
    Published<TRing>("TCustomDataRingButton", TSpeedButton::Info, {P<&TRing::Down>("Down").Never()});
const TClassInfo TDataRingButton::Info = Published<TDataRingButton>("TDataRingButton", TRing::Info,
                                                                    {
                                                                        P<&TRing::DataField>("DataField"),
                                                                        P<&TRing::NormalState>("NormalState"),
                                                                    });

using TToggle = TDataSwitchButton;

const TClassInfo TToggle::Info = Published<TToggle>("TDataSwitchButton", TSwitch::Info,
                                                    {
                                                        P<&TToggle::DataField>("DataField"),
                                                        P<&TToggle::DataEnabled>("DataEnabled"),
                                                        P<&TToggle::AcessLevel>("AcessLevel"),
                                                        P<&TToggle::OkMode>("OkMode"),
                                                        P<&TToggle::UserMessage>("UserMessage"),
                                                    });
