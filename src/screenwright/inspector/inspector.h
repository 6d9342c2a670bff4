// The object inspector: the properties of the selected component, under a box of all components of its frame. It knows
// the other windows only through the designer, and the components only through their tables.
#pragma once

#include <QTimer>
#include <QWidget>

#include "frames/kernel/data_source.h"
#include "screenwright/designer.h"

class QComboBox;
class TPropertySurface;

class TQvObjectInspector : public QWidget, private TDesignObserver {
public:
    TQvObjectInspector();

    TPropertySurface& Surface() const { return *surface; }

protected:
    void showEvent(QShowEvent* e) override;

private:
    void CommitTyping() override;
    void RootChanged(TFrame*) override { ListComponents(); }
    void ComponentSelected(TComponent* c) override;
    void ComponentInserted(TComponent&) override { ListComponents(); }
    void ComponentModified(TComponent& c) override;
    void ComponentDeleted(TComponent& c) override { ListComponents(&c); }

    void ListComponents(const TComponent* leaving = nullptr);
    int EntryOf(const TComponent* c) const;
    void RequestRefresh();

    QComboBox* const box;
    TPropertySurface* const surface;
    std::vector<TComponentPtr> entries;  // of the box
    TComponentPtr inspected;
    QTimer refreshTimer;
    TTagNotify notify;  // another project may call the blocks by other names
};
