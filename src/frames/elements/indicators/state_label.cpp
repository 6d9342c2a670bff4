#include "frames/elements/indicators/state_label.h"

#include "base/format.h"

void TStateLabel::Paint(QPainter& p) {
    const QColor text = Shown().Color, paper = PaperColor;
    p.setPen(IsInverse() ? paper : text);
    PaintText(p, Caption, IsInverse() ? Shown().Color : PaperColor);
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
    return {{FbName.Name, &state}, {Flash.Name, &flashOn}};
}

void TDataSmartLabel::Refresh() {
    TBound::Refresh();
    if (!IsBlinking() || blink.Elapsed() <= 100) return;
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
    return {{FbName.Name, [this](const TFieldValue& v) { code = quint8(v.Raw); }}};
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

using TSmart = TDataSmartLabel;

const TClassInfo TSmart::Info = Published<TSmart>("TDataSmartLabel", TStateLabel::Info,
                                                  {
                                                      P<&TSmart::Flash>("Flash"),
                                                      P<&TSmart::TextWhenTRUE>("TextWhenTRUE"),
                                                      P<&TSmart::TextWhenFALSE>("TextWhenFALSE"),
                                                      P<&TSmart::ColorWhenTRUE>("ColorWhenTRUE"),
                                                      P<&TSmart::ColorWhenFALSE>("ColorWhenFALSE"),
                                                      P<&TSmart::AlarmAlg>("AlarmAlg"),
                                                  });

using T = TDataAlarmViewer;

// clang-format off
const TClassInfo T::Info = Published<T>("TDataAlarmViewer", TStateLabel::Info,
    {
        P<&T::Text<0>, &T::SetText<0>>("TextWhen0"), P<&T::Color<0>, &T::SetColor<0>>("ColorWhen0"),
        P<&T::Text<1>, &T::SetText<1>>("TextWhen1"), P<&T::Color<1>, &T::SetColor<1>>("ColorWhen1"),
        P<&T::Text<2>, &T::SetText<2>>("TextWhen2"), P<&T::Color<2>, &T::SetColor<2>>("ColorWhen2"),
        P<&T::Text<3>, &T::SetText<3>>("TextWhen3"), P<&T::Color<3>, &T::SetColor<3>>("ColorWhen3"),
        P<&T::Text<4>, &T::SetText<4>>("TextWhen4"), P<&T::Color<4>, &T::SetColor<4>>("ColorWhen4"),
        P<&T::Text<5>, &T::SetText<5>>("TextWhen5"), P<&T::Color<5>, &T::SetColor<5>>("ColorWhen5"),
        P<&T::Text<6>, &T::SetText<6>>("TextWhen6"), P<&T::Color<6>, &T::SetColor<6>>("ColorWhen6"),
        P<&T::Text<7>, &T::SetText<7>>("TextWhen7"), P<&T::Color<7>, &T::SetColor<7>>("ColorWhen7"),
        P<&T::Text<8>, &T::SetText<8>>("TextWhen8"), P<&T::Color<8>, &T::SetColor<8>>("ColorWhen8"),
        P<&T::Text<9>, &T::SetText<9>>("TextWhen9"), P<&T::Color<9>, &T::SetColor<9>>("ColorWhen9"),
        P<&T::Text<10>, &T::SetText<10>>("TextWhen10"), P<&T::Color<10>, &T::SetColor<10>>("ColorWhen10"),
        P<&T::Text<11>, &T::SetText<11>>("TextWhen11"), P<&T::Color<11>, &T::SetColor<11>>("ColorWhen11"),
        P<&T::Text<12>, &T::SetText<12>>("TextWhen12"), P<&T::Color<12>, &T::SetColor<12>>("ColorWhen12"),
        P<&T::Text<13>, &T::SetText<13>>("TextWhen13"), P<&T::Color<13>, &T::SetColor<13>>("ColorWhen13"),
        P<&T::Text<14>, &T::SetText<14>>("TextWhen14"), P<&T::Color<14>, &T::SetColor<14>>("ColorWhen14"),
        P<&T::Text<15>, &T::SetText<15>>("TextWhen15"), P<&T::Color<15>, &T::SetColor<15>>("ColorWhen15"),
        P<&T::Text<T::Other>, &T::SetText<T::Other>>("TextWhenOther"), P<&T::Color<T::Other>, &T::SetColor<T::Other>>("ColorWhenOther"),
    });
// clang-format on
