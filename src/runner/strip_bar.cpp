#include "runner/strip_bar.h"

#include <QAction>
#include <QLabel>
#include <QMenu>
#include <QToolButton>

#include "base/text.h"
#include "runner/message_counter.h"

TStripBar::TStripBar(QWidget* parent)
    : QWidget(parent),
      noLink(AddSign(u"lbl_NoLink"_s, NoLinkText.toString())),
      foreign(AddSign(u"lbl_Foreign"_s, u"НЕТ ЧАСТИ ДАННЫХ"_s)),
      employee(new QLabel(this)) {
    QFont bold = font();
    bold.setBold(true);
    employee->setObjectName(u"lbl_Employee"_s);
    employee->setFont(bold);
    employee->setTextFormat(Qt::PlainText);
    foreign->setToolTip(
        u"Сервер нумерует данные проекта иначе, чем это рабочее место.\n"
        u"Того, что не опознано, нет на экранах, и команды туда не отправляются.\n"
        u"На сервере и рабочем месте нужны программы одной версии."_s);
}

QLabel* TStripBar::AddSign(const QString& name, const QString& text) {
    auto* sign = new QLabel(text, this);
    QFont bold = font();
    bold.setBold(true);
    bold.setPixelSize(18);
    sign->setObjectName(name);
    sign->setFont(bold);
    sign->setAlignment(Qt::AlignCenter);
    sign->setStyleSheet(u"QLabel { color: #e00000; background: yellow; border: 2px solid #e00000; padding: 0 8px }"_s);
    sign->hide();
    return sign;
}

QToolButton* TStripBar::Add(QAction* action) {
    auto* button = new QToolButton(this);
    button->setDefaultAction(action);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setVisible(action->isVisible() && !action->isSeparator());
    buttons.push_back(button);
    return button;
}

void TStripBar::AddMenu(QAction* action) {
    QToolButton* button = Add(action);
    button->setToolButtonStyle(Qt::ToolButtonTextOnly);
    button->setPopupMode(QToolButton::InstantPopup);
    // Qt does not tell the button that the mouse has left while the menu was open, and it would stay framed.
    connect(action->menu(), &QMenu::aboutToHide, button, [button] {
        button->setAttribute(Qt::WA_UnderMouse, button->rect().contains(button->mapFromGlobal(QCursor::pos())));
        button->update();
    });
}

void TStripBar::AddButton(QAction* action) {
    Add(action)->setIconSize({20, 20});
}

void TStripBar::Clear() {
    qDeleteAll(std::exchange(buttons, {}));
}

void TStripBar::Arrange(int width) {
    constexpr int margin = 3, gap = 2;
    const int rowHeight = std::max(28, fontMetrics().height() + 10);
    const int signWidth = noLink->sizeHint().width();
    const int signLeft = std::max(0, width - TMessCount::CornerWidth - margin - signWidth);
    for (QLabel* sign : {noLink, foreign, employee}) sign->setGeometry(signLeft, margin, signWidth, rowHeight);

    QPoint at(margin, margin);
    int rowEnd = signLeft - margin;
    for (QToolButton* button : buttons) {
        if (button->isHidden()) continue;
        const int needed = button->sizeHint().width();
        if (at.x() + needed > rowEnd) {
            at = {margin, at.y() + rowHeight + gap};
            rowEnd = width - margin;
        }
        button->setGeometry({at, QSize(needed, rowHeight)});
        at.rx() += needed + gap;
    }
    resize(width, at.y() + rowHeight + margin);
}

void TStripBar::ShowLink(TLinkState state) {
    noLink->setVisible(state == lsLost);
    foreign->setVisible(state == lsForeign);
    employee->setVisible(state == lsUp);
}

void TStripBar::ShowEmployee(const QString& name) {
    employee->setText(name);
}
