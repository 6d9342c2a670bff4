// A line for a date, a time of day or both. The keys since the last click are one entry, with signs or without, and go
// over the old numbers; Backspace takes the last of them back. One number goes over the one that was clicked; several
// are a date or a time from its beginning, wherever the click was, unless only that place makes sense of them.
#pragma once

#include <optional>
#include <tuple>
#include <vector>

#include <QClipboard>
#include <QLineEdit>

class TMomentLine : public QLineEdit {
public:
    using QLineEdit::QLineEdit;
    void SetPattern(const QString& pattern);  // "dd.mm.yyyy hh:nn:ss" or a part of it; empty: any text

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void contextMenuEvent(QContextMenuEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void focusInEvent(QFocusEvent* e) override;

private:
    struct TNumber {
        QChar Sign;  // before it
        int Width, Most;
    };
    struct TLaid {  // what the typed keys make of the line
        QStringList Numbers;
        int Count = 0, Next = 0;  // how many were typed, and where the next digit goes
        bool IsSound = true;
    };

    auto Look() const { return std::tuple(displayText(), cursorPosition(), selectionStart()); }
    void Paste(QClipboard::Mode from);
    bool BeginTyping();
    void TypeOver(const QString& keys);
    std::optional<TLaid> Lay(const QString& keys, int from) const;
    void SelectNumber(int n);
    void SelectNumberAt(QPoint point);

    std::vector<TNumber> numbers;
    int clock = 0;                       // which of them is the hour; behind the last if none is
    QStringList before;                  // the numbers when typing began
    int first = 0;                       // the one from which it did
    QString typed;                       // since then
    std::tuple<QString, int, int> look;  // as the last key left the line
};
