// A frame file on the engineer's desk: what was read, whether he has changed it, and how it goes back to the disk.
#pragma once

#include "frames/kernel/data_source.h"
#include "frames/kernel/frame.h"

class TDesignFrame {
public:
    // Throws when the file can't be read or parsed. Problems of single objects go to the design errors.
    static std::unique_ptr<TDesignFrame> Load(const QString& fileName);
    static std::unique_ptr<TDesignFrame> Empty(const QString& fileName, const QRect& bounds);

    TFrame& Frame() const { return *frame; }
    const QString& FileName() const { return fileName; }

    void FollowPlant();  // binds the elements, now and at every connection
    std::function<void()> OnBound;

    bool IsModified() const;      // a change that was taken back by hand is none; a file that has gone counts as one
    bool IsFileOfOthers() const;  // somebody else has written the file since it was last read or saved here
    // Throws with the file's name; the disk and the frame are then as they were.
    void SaveAs(const QString& file);
    std::unique_ptr<TFrame> RunTimeCopy() const;  // as the workstation would read it; throws for an unknown class

private:
    TDesignFrame(std::unique_ptr<TFrame> frame, QString fileName);
    void Bind();
    void AdoptSavedNames();

    const std::unique_ptr<TFrame> frame;
    QString fileName;
    TNode snapshot;
    std::optional<QByteArray> onDisk;  // the file as it was last read or saved here
    QSet<QString> told;
    std::optional<TTagNotify> notify;
};
