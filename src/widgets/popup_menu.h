// A menu that tidies itself before it opens: submenus in which nothing can be chosen are left out, and while it is open
// each item has a letter that chooses it.
#pragma once

#include <functional>

#include <QMenu>

class TOrvPopupMenu : public QMenu {
    Q_OBJECT
public:
    explicit TOrvPopupMenu(QWidget* parent = nullptr);
};

// Turns an item into a choice of the files of a folder ("Ночная смена", "Прочие..."), or, when there are none, into one
// that asks for a file. run gets a file name, or nothing when it shall ask.
void FillFileMenu(QAction* item, const QString& folder, const QString& extension,
                  std::function<void(const QString&)> run);
