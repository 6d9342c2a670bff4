// Buttons that drop a small window below themselves, like a list that unfolds.
#pragma once

#include <QElapsedTimer>
#include <QFrame>
#include <QPointer>

#include "frames/elements/library/speed_button.h"

class TProtoFormButton;

// It closes itself when somebody clicks elsewhere.
class TSubCompForm : public QFrame {
public:
    TSubCompForm(TProtoFormButton& owner, QWidget* parent);
    bool IsJustHidden() const { return hidden.isValid() && hidden.elapsed() < 50; }

protected:
    void showEvent(QShowEvent* e) override;
    void hideEvent(QHideEvent* e) override;

private:
    TProtoFormButton& owner;
    QElapsedTimer hidden;
};

FRAME_ENUM(TFirstAppearenceAttribute, faaWidthAsWidth)
FRAME_ENUM(TAppearanceSide, acLeft, acRight)

class TProtoFormButton : public TSpeedButton {
public:
    static const TClassInfo Info;
    ~TProtoFormButton() override { delete form; }

    TSetOf<TFirstAppearenceAttribute> AppearenceAttributes{faaWidthAsWidth};  // it is as wide as the button
    qint32 FormHeight = 200;
    TAppearanceSide AppearSide = acLeft;

    void MouseDown(const TMouse& m) override;
    TSubCompForm* Form() const { return form; }

protected:
    friend class TSubCompForm;
    virtual void FormCreated() {}
    virtual void FormShown() {}

private:
    void DropDown();

    QPointer<TSubCompForm> form;
};

class QListWidget;

// The queue's settings.
class TQUEButton : public TProtoFormButton {
public:
    static const TClassInfo Info;

    TFont ListFont;

protected:
    void FormCreated() override;
    void FormShown() override;

private:
    QPointer<QListWidget> list;
};
