// All names of blocks and fields that the open frames are bound to, and of the frames that they open, in one list: so a
// frame that was copied for the next mill is given that mill's names at once. What the engineer types waits here until
// he replaces all of it.
#pragma once

#include <functional>

#include <QWidget>

#include "frames/kernel/data_source.h"
#include "screenwright/designer.h"
#include "screenwright/inspector/instance.h"

class QLineEdit;
class QTableWidget;
class TDesignFrame;

class TForm_ReNameBindings : public QWidget, private TDesignObserver {
public:
    explicit TForm_ReNameBindings(std::function<std::vector<TDesignFrame*>()> frames);

    void Collect();  // anew, without what was typed
    bool HasTyped() const;

protected:
    void closeEvent(QCloseEvent* e) override;

private:
    struct TBindingObject {
        TInstance Owner;  // the component, or what in it holds the name
        QString Property;
        int Line = -1;  // of a property that holds several names
        bool IsFrame = false;

        QString Name() const;
    };

    void ComponentModified(TComponent& c) override { ShowPresent(&c); }
    void ComponentDeleted(TComponent& c) override;
    void CollectComponent(TComponent& c);
    void CollectFrom(const TInstance& owner);
    void ShowPresent(const TComponent* of);  // null: of all
    bool IsTyped(int row) const;
    void Restore();
    void ReplacePart();
    bool Replace();

    const std::function<std::vector<TDesignFrame*>()> frames;
    QTableWidget* const grid;
    QLineEdit *const part, *const newPart;
    std::vector<TBindingObject> rows;
    TTagNotify notify;
};
