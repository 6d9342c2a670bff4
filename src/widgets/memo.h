// Several lines of text that somebody edits.
#pragma once

#include <QMimeData>
#include <QPlainTextEdit>

class TMemo : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    // Qt 6.4 crashes when there is nothing to paste, as before the first copy or when the program that copied has gone.
    void insertFromMimeData(const QMimeData* source) override {
        if (!source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
    }
};
