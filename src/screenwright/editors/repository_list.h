// The ready-made cells that a grid keeps for its editor, as a list in which they are renamed, ordered and deleted.
#pragma once

#include <QListWidget>

#include "frames/elements/cells/grid_infos.h"
#include "screenwright/dialogs/line_dragging.h"

class TRepositoryList : public TLineDragging<QListWidget> {
public:
    explicit TRepositoryList(TCustomGridInfos& infos);

    std::function<void(const TStorageItem&)> OnApply;
    void Store(TComponent& cell);  // asks for a name

protected:
    void mouseDoubleClickEvent(QMouseEvent* e) override;

private:
    TStorageCollection& Storage() const { return As<TCustomGridInfos>(infos.Get())->EditorDesignInfo.Storage; }
    void Change(const std::function<void()>& change, int selected);
    void Refill(int selected);
    void Rename();
    void Delete();

    const TComponentPtr infos;
};
