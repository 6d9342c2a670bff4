// A reference that is chosen, never typed: "…" or Enter opens the choice; Delete, Backspace or Esc clear it.
#pragma once

#include <functional>

#include <QLineEdit>

class TReferenceBox final : public QWidget {
public:
    TReferenceBox(std::function<void()> choose, std::function<void()> clear);  // what they throw is told
    void SetText(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* e) override;

private:
    QLineEdit* const line = new QLineEdit;
    const std::function<void()> choose, clear;
};
