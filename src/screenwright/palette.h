// The pages of buttons from which the engineer takes what he places. A button stays down for one click on a frame.
#pragma once

#include <QTabWidget>

class QAbstractButton;
class TClassInfo;

class TComponentPalette : public QTabWidget {
public:
    explicit TComponentPalette(QWidget* parent = nullptr);

    void BuildPalette();                 // from the classes that are registered now
    const TClassInfo* TakeArmedClass();  // releases its button; null when none is down

private:
    QLayout& PageNamed(const QString& name);
    void Arm(QAbstractButton* button);

    QAbstractButton* armed = nullptr;
};
