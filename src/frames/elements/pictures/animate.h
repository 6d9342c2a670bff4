// A silent clip on a frame, a wheel that turns for instance, and its heir that plays while a field is set.
#pragma once

#include <QTimer>

#include "frames/kernel/element.h"
#include "frames/kernel/window_elem.h"
#include "frames/pictures/avi_clip.h"

// Files may name a clip of the old desktop. There are none here.
FRAME_ENUM(TCommonAVI, aviNone, aviFindFolder, aviFindFile, aviFindComputer, aviCopyFiles, aviCopyFile, aviRecycleFile,
           aviEmptyRecycle, aviDeleteFile)

class TAnimate : public TWindowElem {
public:
    static const TClassInfo Info;
    TAnimate() { Width = 100, Height = 80; }

    TFileName FileName;  // looked for like a frame
    TCommonAVI CommonAVI = aviNone;
    bool Active = false, AutoSize = true, Center = true;
    bool Transparent = true;               // the colour of the clip's upper left corner is not drawn
    qint32 Repetitions = 0;                // 0: for ever
    qint16 StartFrame = 1, StopFrame = 0;  // from 1; 0: the last one
    bool Timers = false;                   // files hold it

    void Loaded() override;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;
    bool IsOpaque() const override { return !Transparent; }
    void CheckDesign(QStringList& problems) override;

protected:
    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;

private:
    void OpenClip();
    void FileNameSet();
    void FitClip();
    std::pair<int, int> PlayedRange() const;  // the first picture and their number
    bool IsOver() const;
    void ShowNext();
    QImage Shown() const;
    QRect PlaceOf(const QImage& picture) const;

    std::shared_ptr<const TAviClip> clip;
    QString problem;    // why there is none
    qint64 played = 0;  // pictures since it was started
    QPointer<QTimer> pace;
};

class TDataAnimate : public TBound<TAnimate> {
public:
    static const TClassInfo Info;
    TDataAnimate() { FbName.IsField = true; }

    TFbName FbName;  // of the field; without one the clip does what its Active says
    bool HideIfNotActive = false;

    void ForgetValues() override;
    bool IsBlank() const override { return !FbName.IsEmpty() && TBound::IsBlank(); }

protected:
    std::vector<TLink> Links() override { return {{FbName.Name, &Active}}; }
    void ValuesTaken() override { SetVisible(Active || !HideIfNotActive); }
};
