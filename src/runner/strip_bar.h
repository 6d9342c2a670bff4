// The inside of the strip: menu buttons and action buttons in as many rows as they need. The right end of the first row
// is kept for a warning about the link or the employee's name, and for the alarm counter that floats above it.
#pragma once

#include <vector>

#include <QWidget>

class QLabel;
class QToolButton;

inline constexpr QStringView NoLinkText = u"НЕТ СВЯЗИ С СЕРВЕРОМ";

enum TLinkState {
    lsUp,
    lsLost,
    lsForeign,  // the server numbers the plant's values in another way, so some have not come
};

class TStripBar final : public QWidget {
public:
    explicit TStripBar(QWidget* parent);

    void AddMenu(QAction* action);
    void AddButton(QAction* action);
    void Clear();
    void Arrange(int width);  // places the buttons, and takes this width and the height that they need

    // A warning takes the place of the employee's name.
    void ShowLink(TLinkState state);
    void ShowEmployee(const QString& name);  // empty: nobody

private:
    QLabel* AddSign(const QString& name, const QString& text);
    QToolButton* Add(QAction* action);

    std::vector<QToolButton*> buttons;
    QLabel *const noLink, *const foreign, *const employee;
};
