#include "forms/drives/transfer_switch_form.h"

#include <QApplication>
#include <QBoxLayout>
#include <QMenu>

#include "base/ask.h"
#include "forms/core/commands.h"
#include "forms/drives/unit_state.h"

void TABPProps::Build() {
    TULUProps::Build();
    Page(pgSimulate).Hide();

    // A period below half an hour reads 0, so a typed 0 leaves the period alone.
    constexpr double ticksAnHour = 360000;
    const int period = Configuration().FieldOf<&TABP::TCircle>();
    const auto toTicks = [this, period](double hours) {
        return hours == 0 ? Draft().Value(period).Number() : hours * ticksAnHour;
    };
    TRows& t = Configuration();
    t.Edit(period, u"Период регулярной работы обоих УЛУ (в часах)"_s,
           TCodec::Mapped([](double ticks) { return std::nearbyint(ticks / ticksAnHour); }, toTicks, u"0"_s));
    t.Edit<&TABP::PriPrcnt>(u"% работы приоритетного УЛУ"_s);
    t.Edit<&TABP::RegTime>(u"Регламентная задержка при переключении, дес. мс"_s);
    t.Edit<&TABP::TPair>(u"Допустимое время одновременой работы обоих УЛУ, дес. мс"_s);
    t.Check<&TABP::PriorLU>(u"Приоритетное УЛУ"_s);
    t.Check<&TABP::OnOffSeq>(u"Прямая/обратная последовательность переключения УЛУ"_s);
}

void TABPProps::BuildStatus() {
    TPropsPage& page = Page(pgStatus);
    page.Interval = 100;
    auto* state = new TUluHumanStateFrame;
    state->setTitle(u"ABP"_s);
    state->SetFB(&Unit());
    state->HideOutputs();
    page.Add(state, true).OnRefresh([state, &pair = FB<TABP>()] {
        static const QStringList phases{u"Работа"_s, u"Пауза"_s, u"Переключение"_s};
        constexpr int running = 2;  // of State
        const bool knowsPhase = pair.KnowsMember(&pair.Phase);
        state->UpdateState(pair.State == running && knowsPhase ? phases.value(pair.Phase) : QString());
    });
    TRows& members = page.SideBySide();
    AddMember(members, &TABP::LU1);
    AddMember(members, &TABP::LU2);
}

// The member is looked up at every refresh: its reference may change under the open form.
void TABPProps::AddMember(TRows& rows, TUlu* TABP::*member) {
    auto* state = new TUluHumanStateFrame;
    auto* place = new QWidget;  // stays without a member, so that a click there brings no commands of the pair
    (new QVBoxLayout(place))->setContentsMargins({});
    place->layout()->addWidget(state);
    rows.Add(place, true).OnRefresh([this, state, member] {
        const TUlu* unit = FB<TABP>().*member;
        state->SetFB(unit);
        if (unit) state->setTitle(Access().Project().GetFullFBName(unit));
        state->UpdateState();
    });
    place->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(place, &QWidget::customContextMenuRequested, this,
            [this, place, member](const QPoint& at) { ShowMemberMenu(member, place->mapToGlobal(at)); });
}

void TABPProps::ShowMemberMenu(TUlu* TABP::*member, const QPoint& at) {
    QMenu menu(this);
    Guarded([&] {
        const auto locked = Lock();
        if (TUlu* unit = FB<TABP>().*member) BuildFBCommandMenu(menu, Access(), *unit);
    });
    if (menu.isEmpty()) return QApplication::beep();
    menu.exec(at);
}
