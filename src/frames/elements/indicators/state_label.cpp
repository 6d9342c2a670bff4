#include "frames/elements/indicators/state_label.h"

#include "base/format.h"

void TStateLabel::Paint(QPainter& p) {
    const QColor text = Shown().Color, paper = PaperColor;
    p.setPen(IsInverse() ? paper : text);
    PaintText(p, Caption, IsInverse() ? Shown().Color : PaperColor);
}

void TStateLabel::PaintBlank(QPainter& p) {
    p.setPen(clBtnShadow);
    PaintText(p, NoValueText, PaperColor);
}

void TStateLabel::Loaded() {
    Caption = Shown().Text;
    TLabel::Loaded();
}

void TStateLabel::Changed() {
    if (!IsReading()) SetCaption(Shown().Text);
    TLabel::Changed();
}

void TStateLabel::CheckDesign(QStringList& problems) {
    if (!FbName.IsEmpty() && (!IsConnected() || DataSource()->Find(FbName.Name) < 0))
        problems << Format(u"%s - неверная привязка.", FbName.Name);
}

std::vector<TLink> TDataSmartLabel::Links() {
    blink.Start();
    return {TLink(FbName.Name, &state).Needed(), {Flash.Name, &flashOn}};
}

void TDataSmartLabel::Refresh() {
    constexpr quint32 period = 90;  // less than a second: a refresh that comes each second may come a little early
    TBound::Refresh();
    if (!IsBlinking() || blink.Elapsed() < period) return;
    blink.Start();
    inverse = !inverse;
    Invalidate();
}

TStateText TDataSmartLabel::Shown() const {
    return state || (AlarmAlg && flashOn) ? TStateText{TextWhenTRUE, ColorWhenTRUE}
                                          : TStateText{TextWhenFALSE, ColorWhenFALSE};
}

TDataAlarmViewer::TDataAlarmViewer() {
    static const std::array<TStateText, Other + 1> usual{{
        {u"Аварий нет"_s, clGreen},
        {u"Выключился питающий автомат"_s, clRed},
        {u"Нет сброса КВ1"_s, clRed},
        {u"Нет сброса КВ0"_s, clRed},
        {u"Нет включения КВ1"_s, clRed},
        {u"Нет включения КВ0"_s, clRed},
        {u"Нет переключения"_s, clRed},
        {u"Самопроизвольный сход с КВ0"_s, clRed},
        {u"Самопроизвольный сход с КВ1"_s, clRed},
        {u"Включены оба КВ"_s, clRed},
        {u"Самопроизвольное переключение"_s, clRed},
        {u"Установлено недоверие КВ1"_s, clRed},
        {u"Установлено недоверие КВ0"_s, clRed},
        {u"Сработал датчик момента во время закрытия"_s, clRed},
        {u"Сработал датчик момента во время открытия"_s, clRed},
        {u"Неизвестная авария"_s, clRed},
        {u"Неизвестная авария"_s, clRed},
    }};
    When = usual;
}

std::vector<TLink> TDataAlarmViewer::Links() {
    return {{FbName.Name, &code}};
}

const TClassInfo TStateLabel::Info = Published<TStateLabel>("TStateLabel", TLabel::Info,
                                                            {
                                                                Hide("AutoSize"),
                                                                Hide("Caption"),
                                                                Hide("Color"),
                                                                Hide("Layout"),
                                                                Hide("ParentColor"),
                                                                Hide("ShowAccelChar"),
                                                                Hide("WordWrap"),
                                                                P<&TStateLabel::FbName>("FbName"),
                                                                P<&TStateLabel::PaperColor>("PaperColor"),
                                                            });

const TClassInfo TDataSmartLabel::Info =
    Published<TDataSmartLabel>("TDataSmartLabel", TStateLabel::Info,
                               {
                                   P<&TDataSmartLabel::Flash>("Flash"),
                                   P<&TDataSmartLabel::TextWhenTRUE>("TextWhenTRUE"),
                                   P<&TDataSmartLabel::TextWhenFALSE>("TextWhenFALSE"),
                                   P<&TDataSmartLabel::ColorWhenTRUE>("ColorWhenTRUE"),
                                   P<&TDataSmartLabel::ColorWhenFALSE>("ColorWhenFALSE"),
                                   P<&TDataSmartLabel::AlarmAlg>("AlarmAlg"),
                               });

// clang-format off
const TClassInfo TDataAlarmViewer::Info = Published<TDataAlarmViewer>("TDataAlarmViewer", TStateLabel::Info,
    {
        P<&TDataAlarmViewer::Text<0>, &TDataAlarmViewer::SetText<0>>("TextWhen0"), P<&TDataAlarmViewer::Color<0>, &TDataAlarmViewer::SetColor<0>>("ColorWhen0"),
        P<&TDataAlarmViewer::Text<1>, &TDataAlarmViewer::SetText<1>>("TextWhen1"), P<&TDataAlarmViewer::Color<1>, &TDataAlarmViewer::SetColor<1>>("ColorWhen1"),
        P<&TDataAlarmViewer::Text<2>, &TDataAlarmViewer::SetText<2>>("TextWhen2"), P<&TDataAlarmViewer::Color<2>, &TDataAlarmViewer::SetColor<2>>("ColorWhen2"),
        P<&TDataAlarmViewer::Text<3>, &TDataAlarmViewer::SetText<3>>("TextWhen3"), P<&TDataAlarmViewer::Color<3>, &TDataAlarmViewer::SetColor<3>>("ColorWhen3"),
        P<&TDataAlarmViewer::Text<4>, &TDataAlarmViewer::SetText<4>>("TextWhen4"), P<&TDataAlarmViewer::Color<4>, &TDataAlarmViewer::SetColor<4>>("ColorWhen4"),
        P<&TDataAlarmViewer::Text<5>, &TDataAlarmViewer::SetText<5>>("TextWhen5"), P<&TDataAlarmViewer::Color<5>, &TDataAlarmViewer::SetColor<5>>("ColorWhen5"),
        P<&TDataAlarmViewer::Text<6>, &TDataAlarmViewer::SetText<6>>("TextWhen6"), P<&TDataAlarmViewer::Color<6>, &TDataAlarmViewer::SetColor<6>>("ColorWhen6"),
        P<&TDataAlarmViewer::Text<7>, &TDataAlarmViewer::SetText<7>>("TextWhen7"), P<&TDataAlarmViewer::Color<7>, &TDataAlarmViewer::SetColor<7>>("ColorWhen7"),
        P<&TDataAlarmViewer::Text<8>, &TDataAlarmViewer::SetText<8>>("TextWhen8"), P<&TDataAlarmViewer::Color<8>, &TDataAlarmViewer::SetColor<8>>("ColorWhen8"),
        P<&TDataAlarmViewer::Text<9>, &TDataAlarmViewer::SetText<9>>("TextWhen9"), P<&TDataAlarmViewer::Color<9>, &TDataAlarmViewer::SetColor<9>>("ColorWhen9"),
        P<&TDataAlarmViewer::Text<10>, &TDataAlarmViewer::SetText<10>>("TextWhen10"), P<&TDataAlarmViewer::Color<10>, &TDataAlarmViewer::SetColor<10>>("ColorWhen10"),
        P<&TDataAlarmViewer::Text<11>, &TDataAlarmViewer::SetText<11>>("TextWhen11"), P<&TDataAlarmViewer::Color<11>, &TDataAlarmViewer::SetColor<11>>("ColorWhen11"),
        P<&TDataAlarmViewer::Text<12>, &TDataAlarmViewer::SetText<12>>("TextWhen12"), P<&TDataAlarmViewer::Color<12>, &TDataAlarmViewer::SetColor<12>>("ColorWhen12"),
        P<&TDataAlarmViewer::Text<13>, &TDataAlarmViewer::SetText<13>>("TextWhen13"), P<&TDataAlarmViewer::Color<13>, &TDataAlarmViewer::SetColor<13>>("ColorWhen13"),
        P<&TDataAlarmViewer::Text<14>, &TDataAlarmViewer::SetText<14>>("TextWhen14"), P<&TDataAlarmViewer::Color<14>, &TDataAlarmViewer::SetColor<14>>("ColorWhen14"),
        P<&TDataAlarmViewer::Text<15>, &TDataAlarmViewer::SetText<15>>("TextWhen15"), P<&TDataAlarmViewer::Color<15>, &TDataAlarmViewer::SetColor<15>>("ColorWhen15"),
        P<&TDataAlarmViewer::Text<TDataAlarmViewer::Other>, &TDataAlarmViewer::SetText<TDataAlarmViewer::Other>>("TextWhenOther"), P<&TDataAlarmViewer::Color<TDataAlarmViewer::Other>, &TDataAlarmViewer::SetColor<TDataAlarmViewer::Other>>("ColorWhenOther"),
    });
// clang-format on
