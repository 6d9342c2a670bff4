// The inside of the strip: menu buttons and action buttons in as many rows as they need. The right end of the first row
// is kept for the warning of a lost link or the employee's name, and for the alarm counter that floats above it.
#pragma once

#include <vector>

#include <QWidget>

class QLabel;
class QToolButton;

inline constexpr QStringView NoLinkText = u"НЕТ СВЯЗИ С СЕРВЕРОМ";

class TStripBar final : public QWidget {
public:
    explicit TStripBar(QWidget* parent);

    void AddMenu(QAction* action);
    void AddButton(QAction* action);
    void Clear();
    void Arrange(int width);  // places the buttons, and takes this width and the height that they need

    // Without a link there is no shift table and so no employee: the two share one place.
    void ShowLinkLost(bool lost);
    void ShowEmployee(const QString& name);  // empty: nobody

private:
    QToolButton* Add(QAction* action);

    std::vector<QToolButton*> buttons;
    QLabel *const noLink, *const employee;
};
