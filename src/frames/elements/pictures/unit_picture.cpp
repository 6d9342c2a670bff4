#include "frames/elements/pictures/unit_picture.h"

#include "base/format.h"
#include "engine/project.h"

namespace {

constexpr char16_t extAlarm[] = u"EnumOR_AlarmNo";

constexpr int notReady = 6;  // also laid over the picture of a valve that is not ready

constexpr TStateImage valveStates[] = {
    {u"valv1_gray_vert.emf", u"Неопределенное состояние"},
    {u"valv1_gray_vert.emf", u"Закрыт[Вертикальный]"},
    {u"valv1_gren_vert.emf", u"Открыт[Вертикальный]"},
    {u"valv1_gren_down.emf", u"Закрывается[Вертикальный]"},
    {u"valv1_gren_up.emf", u"Открывается[Вертикальный]"},
    {u"valv1_red_vert.emf", u"Авария[Вертикальный]"},
    {u"valv1_brau_vert.emf", u"Нет готовности или Ремонт[Вертикальный]"},
    {u"valv1_blue_vert.emf", u"Отработка задания (только для IVC) [Вертикальный]"},
    {u"valv1_yell_vert.emf", u"Задание отработано (только для IVC) [Вертикальный]"},
    {u"valv1_gray_grzt.emf", u"Закрыт[Горизонтальный]"},
    {u"valv1_gren_grzt.emf", u"Открыт[Горизонтальный]"},
    {u"valv1_gren_righ.emf", u"Закрывается[Горизонтальный]"},
    {u"valv1_gren_left.emf", u"Открывается[Горизонтальный]"},
    {u"valv1_red_grzt.emf", u"Авария[Горизонтальный]"},
    {u"valv1_brau_grzt.emf", u"Нет готовности или Ремонт[Горизонтальный]"},
    {u"valv1_blue_grzt.emf", u"Отработка задания (только для IVC) [Горизонтальный]"},
    {u"valv1_yell_grzt.emf", u"Задание отработано (только для IVC) [Горизонтальный]"},
};

constexpr TStateImage motorStates[] = {
    {u"motor_off.emf", u"Неопределенное состояние"},     {u"motor_on.emf", u"Включен[Вертикальный]"},
    {u"motor_off.emf", u"Выключен[Вертикальный]"},       {u"motor_on.emf", u"Запускается[Вертикальный]"},
    {u"motor_on.emf", u"Останавливается[Вертикальный]"}, {u"motor1_on.emf", u"Авария[Вертикальный]"},
};

}  // namespace

// ── What both have in common ────────────────────────────────────────────────────────────────────────────────────────

bool TProtoFBComp::IsBound() const {
    const TDataSource* source = DataSource();
    const int number = source ? source->FbNumber(FbIdentity.FbName.Name) : 0;
    if (!number) return false;
    const TProject* project = source->Project();
    const TFB* fb = project ? project->FBByGlobalId(number) : nullptr;
    return !fb || FbIdentity.IsAllowed(fb->Key());
}

std::vector<TLink> TProtoFBComp::LinksWith(std::vector<TLink> own) {
    if (!IsBound()) return {};
    const TFbName& fb = FbIdentity.FbName;
    own.push_back({fb.Field(u"Mode"), &Mode});
    own.push_back({fb.Field(u"AlarmNo"), &AlarmNo});
    HasExtAlarm = false;
    own.push_back({fb.Field(extAlarm), [this](const TFieldValue& v) {
                       HasExtAlarm = v.Kind == fdtBool;
                       ExtAlarm = v.Number() != 0;
                   }});
    return own;
}

TMenuRows TProtoFBComp::MenuRows() {
    if (!IsBound() || PopupMenu) return {};
    TMenuRow detail = DetailRow(FbIdentity.FbName.Name, true);
    detail.Visible = Unit().ForceShowDetail;
    TMenuRows rows{detail};
    if (Unit().ShowMenu)
        for (TMenuRow& command : CommandRows(*this, FbIdentity.FbName)) rows.push_back(std::move(command));
    return rows;
}

void TProtoFBComp::CheckDesign(QStringList& problems) {
    const QString& name = FbIdentity.FbName.Name;
    if (name.isEmpty()) return;
    if (!IsBound()) {
        problems << Format(u"%s - Неверная привязка Функционального блока", name);
        return;
    }
    TProject* project = DataSource()->Project();
    if (!project) return;
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FindFBByPath(name);
    if (!fb) return;
    const auto checkTransfer = [&](QStringView field) {
        if (!fb->FieldTransferFlag(fb->FieldNumberByName(field)))
            problems << Format(u"Поле %s, привязанного ФБ не передается на верхний уровень", field);
    };
    for (const char16_t* field : CheckedFields()) checkTransfer(field);
    if (const int n = fb->FieldNumberByName(extAlarm)) {
        if (fb->FieldStorageKind(n) != fdtBool)
            problems << Format(u"Привязвыаемое поле ФБ - %s имеет неверный тип", QStringView(extAlarm));
        checkTransfer(extAlarm);
    }
}

void TProtoFBComp::PaintGround(QPainter& p) const {
    if (Mode == uvLocal) p.fillRect(ClientRect(), Unit().LocalColor);
    if (Mode == uvManual) p.fillRect(ClientRect(), Unit().ManualColor);
}

void TProtoFBComp::PaintMarks(QPainter& p, bool hasDot) const {
    const auto outline = [&](TColor color) {
        p.setPen(QPen(color.Q(), 2));
        p.setBrush(Qt::NoBrush);
        p.drawRect(2, 2, Width - 4, Height - 4);
    };
    if (Mode == uvBlocked && hasDot) {
        p.setRenderHint(QPainter::Antialiasing);
        p.setPen(Qt::NoPen);
        p.setBrush(Unit().BlockColor.Q());
        p.drawEllipse(QPointF(Width / 2.0, Height / 2.0), Width / 10.0, Width / 10.0);
        p.setRenderHint(QPainter::Antialiasing, false);
    } else if (Mode == uvBlocked) {
        outline(Unit().BlockColor);
    }
    if (IsAlarm() && !Unit().UseAlarmPic) outline(Unit().AlarmColor);
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

// ── The valve ───────────────────────────────────────────────────────────────────────────────────────────────────────

TUnitValve::TUnitValve() : TProtoFBComp("ValveName", valveStates) {
    Width = Height = 40;
}

void TUnitValve::UpdateState() {
    // By UnitState: closed, opening, open, closing, a set point being reached, reached.
    static constexpr int vertical[] = {1, 4, 2, 3, 7, 8}, horizontal[] = {9, 12, 10, 11, 15, 16};
    const bool upright = Options.Vertical;
    if (Mode == uvFaulty)
        SetState(upright ? notReady : 14);
    else if (Options.UseAlarmPic && IsAlarm())
        SetState(upright ? 5 : 13);
    else
        SetState(UnitState < std::size(vertical) ? (upright ? vertical : horizontal)[UnitState] : 0);
}

void TUnitValve::Paint(QPainter& p) {
    if (Mode == uvStart) return PaintBlank(p);
    PaintGround(p);
    DrawImage(p, State());
    if (Mode == uvFaulty && !IsDesigning()) DrawImage(p, notReady);
    PaintMarks(p, Options.UseBlockPic);
}

// ── The motor ───────────────────────────────────────────────────────────────────────────────────────────────────────

TUnitMotor::TUnitMotor() : TProtoFBComp("MotorFBName", motorStates) {}

void TUnitMotor::UpdateState() {
    SetState(Options.UseAlarmPic && IsAlarm() ? 5 : GS ? (SSF ? 4 : 3) : SSF ? 1 : 2);
}

void TUnitMotor::Paint(QPainter& p) {
    if (Mode == uvStart) return PaintBlank(p);
    PaintGround(p);
    DrawImage(p, State());
    PaintMarks(p, true);
}

// ── Tables ──────────────────────────────────────────────────────────────────────────────────────────────────────────

const TClassInfo TProtoFBComp::Info =
    Published<TProtoFBComp>("TProtoFBComp", TMetaFileObj::Info, {P<&TProtoFBComp::FbIdentity>("FbIdentity")});

const TClassInfo TValveOptions::Info =
    PublishedObject("TValveOptions", {
                                         P<&TValveOptions::Vertical>("Vertical"),
                                         P<&TUnitOptions::ShowMenu>("ShowMenu"),
                                         P<&TUnitOptions::UseExtAlarm>("UseExtAlarm"),
                                         P<&TUnitOptions::ForceShowDetail>("ForceShowDetail"),
                                         P<&TUnitOptions::LocalColor>("LocalColor"),
                                         P<&TUnitOptions::ManualColor>("ManualColor"),
                                         P<&TUnitOptions::AlarmColor>("AlarmColor"),
                                         P<&TUnitOptions::BlockColor>("BlockColor"),
                                         P<&TUnitOptions::UseAlarmPic>("UseAlarmPic"),
                                         P<&TValveOptions::UseBlockPic>("UseBlockPic"),
                                     });

const TClassInfo TMotorOptions::Info =
    PublishedObject("TMotorOptions", {
                                         P<&TUnitOptions::ForceShowDetail>("ForceShowDetail"),
                                         P<&TUnitOptions::UseExtAlarm>("UseExtAlarm"),
                                         P<&TUnitOptions::ShowMenu>("ShowMenu"),
                                         P<&TUnitOptions::LocalColor>("LocalColor"),
                                         P<&TUnitOptions::ManualColor>("ManualColor"),
                                         P<&TUnitOptions::AlarmColor>("AlarmColor"),
                                         P<&TUnitOptions::BlockColor>("BlockColor"),
                                         P<&TUnitOptions::UseAlarmPic>("UseAlarmPic"),
                                     });

const TClassInfo TData_Valve::Info =
    Published<TData_Valve>("TData_Valve", TProtoFBComp::Info,
                           {
                               P<&TUnitValve::Options, &TUnitValve::UpdateState>("Options"),
                               P<&TUnitValve::DetailFramePath>("DetailFramePath"),
                           });

const TClassInfo TData_Motor::Info =
    Published<TData_Motor>("TData_Motor", TProtoFBComp::Info, {P<&TUnitMotor::Options>("Options")});
