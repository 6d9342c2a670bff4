#include "screenwright/windows/align_panel.h"

#include <QBoxLayout>
#include <QToolButton>

#include "base/ask.h"
#include "widgets/icon.h"

TForm_AlignPanel::TForm_AlignPanel(const std::function<void(TAlignOperation)>& align)
    : QWidget(nullptr, Qt::Dialog | Qt::WindowStaysOnTopHint) {
    static const struct {
        TAlignOperation Operation;
        const char* Icon;
        QStringView Hint;
    } buttons[] = {{aoLeft, "designer/align_left", u"По левому краю"},
                   {aoCenterAcross, "designer/center_across", u"Центрировать по горизонтали"},
                   {aoSpreadAcross, "designer/spread_across", u"Расставить равномерно по горизонтали"},
                   {aoRight, "designer/align_right", u"По правому краю"},
                   {aoTop, "designer/align_top", u"По верхнему краю"},
                   {aoCenterDown, "designer/center_down", u"Центрировать по вертикали"},
                   {aoSpreadDown, "designer/spread_down", u"Расставить равномерно по вертикали"},
                   {aoBottom, "designer/align_bottom", u"По нижнему краю"}};
    setWindowTitle(u"Выравнивание"_s);
    setAttribute(Qt::WA_AlwaysShowToolTips);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(4, 4, 4, 4);
    row->setSpacing(2);
    row->setSizeConstraint(QLayout::SetFixedSize);
    for (const auto& b : buttons) {
        auto* button = new QToolButton;
        button->setIcon(NamedIcon(b.Icon));
        button->setIconSize({24, 24});
        button->setToolTip(b.Hint.toString());
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, [align, op = b.Operation] { Guarded([&] { align(op); }); });
        row->addWidget(button);
    }
}
