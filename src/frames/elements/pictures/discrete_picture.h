// One discrete value as one of two pictures: of the folder Lib, and then it may blink, or of a list on the frame.
#pragma once

#include <QTimer>

#include "frames/elements/pictures/meta_image.h"
#include "frames/elements/pictures/metafile_obj.h"
#include "frames/kernel/element.h"

class TDiscreteImage : public TMetaFileObj {
public:
    TFieldIdentity FieldName{"DVSignal", 1 << fdtBool};

    bool Blink() const { return timer.isActive(); }
    void SetBlink(bool on);
    int BlinkPeriod() const { return period; }  // ms; 0: it doesn't blink
    void SetBlinkPeriod(int ms);

    void Loaded() override;
    void Paint(QPainter& p) override;
    void CheckDesign(QStringList& problems) override;

protected:
    TDiscreteImage();

private:
    QTimer timer;
    int period = 0;
    bool isHidden = false;
};

class TVOLQDVImage : public TBound<TDiscreteImage> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override {
        return {{FieldName.FittingPath(), [this](const TFieldValue& v) { SetState(v.Number() != 0); }}};
    }
};

class TDiscretePicture : public TVOLQMetaFile {
public:
    TFieldIdentity FieldName{"DVSignal", 1 << fdtBool};
    TPicRef OnPic{*this}, OffPic{*this};
    bool Value = false;

    bool IsOpaque() const override { return Transparent; }
    void Paint(QPainter& p) override { DrawPicture(p, Value || IsDesigning() ? OnPic : OffPic); }
    void CheckDesign(QStringList& problems) override;

    // In frame files True means opaque, and the property stands there only when the engineer has set it.
    bool Transparent = false, IsTransparentSet = false;
    void TransparentSet() { IsTransparentSet = true; }
};

class TVOLQBoolImg : public TBound<TDiscretePicture> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override { return {{FieldName.FieldName.Name, &Value}}; }
};
