#include "frames/elements/operator/buttons.h"

#include "base/ask.h"
#include "base/format.h"
#include "engine/fb.h"

// ── A button block ──────────────────────────────────────────────────────────────────────────────────────────────────

bool TQvDrawBtn::Confirm(const TPlantOrder& order) const {
    const QString question = UserMessage.trimmed().isEmpty() ? u"Подтверждаете ввод?"_s : UserMessage;
    return !OKmode || order.Confirm(akWarning, question);
}

std::vector<TLink> TDataBtn::Links() {
    if (FbName.IsEmpty()) return {};
    return {TLink(FbName.Field(u"Ilock"), &isLocked).Needed(), TLink(FbName.Field(u"Command")).Needed()};
}

void TDataBtn::Click() {
    TPlantOrder order(*this);
    if (Confirm(order)) order.Set(FbName.Field(u"Command"), 1).Send();
}

// ── A fixed number ──────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TLink> TDataCommander::Links() {
    const QString path = DataLink.FieldName.Name;
    const TStorage kind = ReadTag(path).Kind;
    if (kind != fdtUnknown && kind != fdtLong) throw EError(Format(u"ТЭГ %s имеет тип отличный от целого", path));
    SetEnabled(true);
    SetVisible(true);
    return {TLink(path),
            {EnableLink.FieldName.Name, [this](const TFieldValue& v) { SetEnabled(v.Raw != 0); }},
            {VisibleLink.FieldName.Name, [this](const TFieldValue& v) { SetVisible(v.Raw != 0); }}};
}

void TDataCommander::Click() {
    TPlantOrder(*this).Set(DataLink.FieldName.Name, FieldValue).Send();
}

// ── A bell push ─────────────────────────────────────────────────────────────────────────────────────────────────────

TCustomDataRingButton::~TCustomDataRingButton() {
    Release();
}

std::vector<TLink> TCustomDataRingButton::Links() {
    return {TLink(DataField.FieldName.Name)};
}

void TCustomDataRingButton::Bind() {
    TBound::Bind();
    if (field.IsReleaseOwed()) Release();
}

void TCustomDataRingButton::MouseDown(const TMouse& m) {
    TSpeedButton::MouseDown(m);
    if (m.Button == Qt::LeftButton) field.Press(DataField.FieldName.Name, !NormalState);
}

void TCustomDataRingButton::MouseUp(const TMouse& m) {
    TSpeedButton::MouseUp(m);
    if (field.IsHeld()) Release();
}

// ── A toggle switch ─────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TLink> TDataSwitchButton::Links() {
    return {{DataField.FieldName.Name, &StateOn}};
}

void TDataSwitchButton::MouseDown(const TMouse& m) {
    if (m.Button != Qt::LeftButton || OperatorLevel() < AcessLevel) return;
    const TFieldValue allowed = ReadTag(DataEnabled.FieldName.Name);
    if (allowed.Kind != fdtUnknown && allowed.Raw == 0) return;
    TPlantOrder order(*this);
    order.Set(DataField.FieldName.Name, !StateOn);  // before the question: the plant may change its mind meanwhile
    if (!OkMode || order.Confirm(akConfirm, UserMessage)) order.Send();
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
