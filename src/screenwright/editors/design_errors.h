// The window in which the problems of the frames that are read gather. It comes with the first of them; closing it
// empties it.
#pragma once

#include <QPlainTextEdit>

#include "screenwright/designer.h"

class TFormDesignErrors : public QPlainTextEdit, private TDesignObserver {
public:
    TFormDesignErrors();

protected:
    void closeEvent(QCloseEvent* e) override;

private:
    void DesignError(const QString& text) override;
};
