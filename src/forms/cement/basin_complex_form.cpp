#include "forms/cement/basin_complex_form.h"

#include "forms/cement/state_rows.h"

namespace {

constexpr double eventShownSeconds = 10;

}  // namespace

TBasComplexProps::~TBasComplexProps() {
    if (!complex) return;
    const auto locked = Lock();
    complex->OnVIM = {};
}

void TBasComplexProps::Build() {
    TSlurryProps::Build();
    complex = &FB<TBasComplex>();

    TRows& t = Page(pgTunings).Group(u"Основные"_s);
    t.Choice<&TBasComplex::TechCardIndex>(u"Используемая технологическая карта"_s, CardNames());
    t.Edit<&TBasComplex::GBAOpenWaitTime>(u"Максимальное время ожидания открытия бассейна-агитатора(сек.)"_s,
                                          TCodec().DigitsOnly());
    t.Check<&TBasComplex::CloseGBIfGBAClosed>(u"Автоматическое закрытие ГБ если насос ГБА не включен"_s);

    TRows& s = Page(pgStatus);
    TRows& state = s.Group(u"Состояние комплекса бассейнов"_s);
    AddRedStateRow(state, u"Состояние насоса бассейна агитатора"_s, BasinOffOn, [this] {
        return bool(complex->StatPumpGBA);
    }).Of({&complex->StatPumpGBA});
    AddStateRow(state, u"Дозирование"_s, StoppedStarted, [this] {
        return bool(complex->DosingInProgress);
    }).Of({&complex->DosingInProgress});
    TRows& basins = s.SideBySide();
    AddBasins(basins, u"Вертикальные бассейны участники дозирования"_s, 3, basVertical, complex->SinkVBs);
    AddBasins(basins, u"Сливаемые бассейны"_s, 3, basVertical, complex->SinkCandidats);
    AddBasins(basins, u"Горизонтальный бассейн участник дозирования"_s, 2, basHorizontal, complex->GBLoad);
    if (Access().RunsPlant()) AddEvents(s);  // nobody sends them to a workstation
}

std::vector<TNamedValue> TBasComplexProps::CardNames() const {
    std::vector<TNamedValue> names{{u"<Отсутствует>"_s, 0}};
    if (!complex->TechCards) return names;
    for (const TFB* card : complex->TechCards->Rows()) {
        const auto number = quint32(names.size());
        if (number > std::numeric_limits<decltype(complex->TechCardIndex)>::max()) break;
        const QString name = card->Name().trimmed();
        names.push_back({name.isEmpty() ? u"Технологическая карта "_s + QString::number(number) : name, number});
    }
    return names;
}

void TBasComplexProps::AddEvents(TRows& rows) {
    complex->OnVIM = [this](TComplexEvent event) { sinceEvent.at(event).Start(); };
    std::vector<TListedFlag> flags;
    for (int event = 0; event < ComplexEventCount; ++event)
        if (const QString text = ComplexEventNames.Text(event); !text.isEmpty())
            flags.push_back({text, [&since = sinceEvent[size_t(event)]] {
                                 return since.Running() && !RunsLongerThan(since, eventShownSeconds);
                             }});
    AddFlagList(rows, u"Последние важные сообщения комплекса бассейнов"_s, 2, flags);
}

void TBasComplexProps::AddBasins(TRows& rows, const QString& title, size_t columns, TBasType kind,
                                 const quint16& mask) {
    std::vector<TListedFlag> flags;
    for (const TRawSilo* basin : complex->Basins(kind))
        flags.push_back({basin->Name(), [&mask, bit = basin->Bit] { return (mask & bit) != 0; }, &mask});
    AddFlagList(rows, title, columns, flags);
}
