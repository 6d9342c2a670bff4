// While a menu is open, each of its items has a letter that chooses it.
#pragma once

#include <QHash>
#include <QObject>

class QAction;
class QMenu;

class TMenuHotkeys final : public QObject {
public:
    TMenuHotkeys(QMenu& menu, bool withSubmenus);  // belongs to the menu

private:
    bool eventFilter(QObject* watched, QEvent* e) override;
    void GiveHotkeys(QMenu& menu);
    void TakeHotkeysBack(QMenu& menu);

    const bool withSubmenus;
    QHash<const QAction*, QString> ownCaptions;  // actions are shared, and a letter is free only in one menu
};
