#include "screenwright/palette.h"

#include <QBoxLayout>
#include <QProxyStyle>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>
#include <QToolButton>

#include "base/text.h"
#include "frames/kernel/registry.h"
#include "screenwright/glyph.h"

namespace {

constexpr QSize paletteButtonSize(26, 26);
constexpr int paletteTabMargins = 10;

// Ten pages must fit beside the menus on a small screen.
class TNarrowTabs : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        return metric == PM_TabBarTabHSpace ? paletteTabMargins : QProxyStyle::pixelMetric(metric, option, widget);
    }
};

}  // namespace

TComponentPalette::TComponentPalette(QWidget* parent) : QTabWidget(parent) {
    setObjectName(u"PageControl_Comps"_s);
    auto* narrow = new TNarrowTabs;
    narrow->setParent(tabBar());
    tabBar()->setStyle(narrow);
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.9);
    tabBar()->setFont(small);
    tabBar()->setExpanding(false);
    setDocumentMode(true);
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QTabWidget::currentChanged, this, [this] { Arm(nullptr); });
}

void TComponentPalette::BuildPalette() {
    Arm(nullptr);
    while (count() > 0) delete widget(count() - 1);
    for (const TClassRow& row : Palette()) {
        if (!row.IsSelectable) continue;
        auto* button = new QToolButton;
        button->setObjectName(QLatin1StringView(row.Info->Name));
        button->setToolTip(row.Caption);
        button->setIcon(ClassGlyph(*row.Info));
        button->setIconSize(GlyphSize);
        button->setFixedSize(paletteButtonSize);
        button->setAutoRaise(true);
        button->setCheckable(true);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, [this, button](bool isDown) { Arm(isDown ? button : nullptr); });
        PageNamed(row.Page).addWidget(button);
    }
}

QLayout& TComponentPalette::PageNamed(const QString& name) {
    for (int i = 0; i < count(); ++i)
        if (SameText(tabText(i), name)) return *static_cast<QScrollArea*>(widget(i))->widget()->layout();
    auto* page = new QScrollArea;
    page->setFrameShape(QFrame::NoFrame);
    page->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    page->setWidgetResizable(true);
    page->setFocusPolicy(Qt::NoFocus);
    page->setFixedHeight(paletteButtonSize.height() + page->horizontalScrollBar()->sizeHint().height());
    page->setWidget(new QWidget);
    auto* row = new QHBoxLayout(page->widget());
    row->setContentsMargins(4, 0, 0, 0);
    row->setSpacing(2);
    row->setAlignment(Qt::AlignLeft);
    addTab(page, name);
    return *row;
}

void TComponentPalette::Arm(QAbstractButton* button) {
    if (armed && armed != button) armed->setChecked(false);
    armed = button;
}

const TClassInfo* TComponentPalette::TakeArmedClass() {
    const TClassInfo* info = armed ? FindClass(armed->objectName()) : nullptr;
    Arm(nullptr);
    return info;
}
