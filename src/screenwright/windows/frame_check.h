// What the elements of a frame find wrong with themselves, a line each. A double click leads to the element.
#pragma once

#include <QWidget>

#include "screenwright/designer.h"

class QListWidget;

class TFrmCheckMessages : public QWidget, private TDesignObserver {
public:
    TFrmCheckMessages();

    void Check(TComponent& frame);

private:
    void ComponentDeleted(TComponent& c) override;
    void Collect(TComponent& c);

    QListWidget* const list;
    QAction* again = nullptr;
    TComponentPtr checked;
    std::vector<TComponentPtr> lines;  // whom each is about
};
