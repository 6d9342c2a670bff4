// A date to be typed or picked from a calendar; today unless told otherwise. What is typed goes over the old date part
// by part, with dots or without, from the part that was clicked or from the first. A text that is no date is told when
// the keyboard leaves, and is never taken for another date.
#pragma once

#include <array>
#include <functional>

#include <QDate>
#include <QLineEdit>

class TOrvDateEdit final : public QLineEdit {
public:
    explicit TOrvDateEdit(QWidget* parent = nullptr);

    QDate Date() const { return date; }  // the last sound one
    void SetDate(QDate to);
    void Check();                  // takes what is typed; throws EConvertError while that is no date
    std::function<void()> OnEdit;  // not for SetDate

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void focusInEvent(QFocusEvent* e) override;
    void focusOutEvent(QFocusEvent* e) override;

private:
    using TParts = std::array<QString, 3>;  // day, month, year
    struct TLook {                          // as the last key left the line
        QString Text;
        int Cursor = -1, SelectedFrom = -1;
        bool operator==(const TLook&) const = default;
    };

    bool GoesOnTyping() const { return !typed.isEmpty() && look == Look(); }
    bool BeginTyping();
    void TypeOver(const QString& keys);
    TLook Look() const { return {text(), cursorPosition(), selectionStart()}; }
    void SelectPart(int part);
    void Take(QDate to);
    bool TakeText();
    void TellLater();
    void DropDown();

    QDate date;
    TParts before;  // that typing began
    int first = 0;  // the part from which it began
    QString typed;  // since then
    TLook look;
    QString told;  // the wrong text that the user knows of
};
