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
    return {EnabledWhile(*this, FbName.Field(u"Ilock"), false).Needed(), TLink(FbName.Field(u"Command")).Needed()};
}

void TDataBtn::Click() {
    TPlantOrder order(*this);
    if (Confirm(order)) order.Set(FbName.Field(u"Command"), 1).Send();
}

// ── A fixed number ──────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TLink> TDataCommander::Links() {
    const QString path = DataLink.FieldName.Name;
    const TStorage kind = KindOfTag(path);
    if (kind != fdtUnknown && kind != fdtLong) throw EError(Format(u"ТЭГ %s имеет тип отличный от целого", path));
    SetEnabled(true);
    SetVisible(true);
    return {TLink(path), EnabledWhile(*this, EnableLink.FieldName.Name),
            VisibleWhile(*this, VisibleLink.FieldName.Name)};
}

void TDataCommander::Click() {
    TPlantOrder(*this).Set(DataLink.FieldName.Name, FieldValue).Send();
}

// ── A bell push ─────────────────────────────────────────────────────────────────────────────────────────────────────

// Another workstation or a program may hold the field while nobody presses here.
TCustomDataRingButton::~TCustomDataRingButton() {
    if (field.IsHeld() || field.IsReleaseOwed()) Release();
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
    return {TLink(DataField.FieldName.Name, &StateOn).Needed(), TLink::Read(DataEnabled.FieldName.Name)};
}

bool TDataSwitchButton::IsAllowed() const {
    const TFieldValue allowed = ReadTag(DataEnabled.FieldName.Name);
    return OperatorLevel() >= AcessLevel && (allowed.Kind == fdtUnknown || allowed.Raw != 0);
}

void TDataSwitchButton::MouseDown(const TMouse& m) {
    if (m.Button != Qt::LeftButton || !IsAllowed()) return;
    TPlantOrder order(*this);
    order.While([this] { return IsAllowed(); });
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

const TClassInfo TDataCommander::Info = Published<TDataCommander>(
    "TDataCommander", TButton::Info,
    {
        Hide("Cancel"),
        Hide("Default"),
        P<&TDataCommander::DataLink>("DataLink"),
        P<&TDataCommander::FieldValue>("FieldValue"),
        P<&TDataCommander::EnableLink>("EnableLink"),
        P<&TDataCommander::VisibleLink>("VisibleLink"),
        P<&TDataCommander::OldFieldName, &TDataCommander::ReadOldFieldName>("FieldName").Old(),
        P<&TDataCommander::DetailFramePath>("DetailFramePath"),
    });

const TClassInfo TCustomDataRingButton::Info = Published<TCustomDataRingButton>(
    "TCustomDataRingButton", TSpeedButton::Info, {P<&TCustomDataRingButton::Down>("Down").Never()});
const TClassInfo TDataRingButton::Info =
    Published<TDataRingButton>("TDataRingButton", TCustomDataRingButton::Info,
                               {
                                   P<&TCustomDataRingButton::DataField>("DataField"),
                                   P<&TCustomDataRingButton::NormalState>("NormalState"),
                               });

const TClassInfo TDataSwitchButton::Info =
    Published<TDataSwitchButton>("TDataSwitchButton", TSwitch::Info,
                                 {
                                     P<&TDataSwitchButton::DataField>("DataField"),
                                     P<&TDataSwitchButton::DataEnabled>("DataEnabled"),
                                     P<&TDataSwitchButton::AcessLevel>("AcessLevel"),
                                     P<&TDataSwitchButton::OkMode>("OkMode"),
                                     P<&TDataSwitchButton::UserMessage>("UserMessage"),
                                 });
