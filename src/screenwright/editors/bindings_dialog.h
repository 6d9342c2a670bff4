// The blocks that the open frames are bound to, in one list. The new values that the engineer types are his notes: no
// command writes them.
#pragma once

#include <QWidget>

#include "frames/kernel/data_source.h"
#include "screenwright/designer.h"

class QTableWidget;

class TForm_ReNameBindings : public QWidget, private TDesignObserver {
public:
    TForm_ReNameBindings();

    void Collect(const std::vector<TFrame*>& frames);

private:
    struct TBindingObject {
        TComponentPtr Owner;
        qsizetype Index;  // among the names of blocks that the owner holds
    };

    void ComponentModified(TComponent& c) override { ShowPresent(&c); }
    void ComponentDeleted(TComponent& c) override;
    void ShowPresent(const TComponent* of);  // null: of all
    void Restore();

    QTableWidget* const grid;
    std::vector<TBindingObject> rows;
    TTagNotify notify;
};
