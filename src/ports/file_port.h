// A port without a line: it plays the files of a mask one after the other, and keeps what is written in another file.
#pragma once

#include <QFile>

#include "ports/port.h"

class TFilePort final : public TFBType<TFilePort, TFBPort> {
public:
    QString InputFiles, OutputFile;
    qint32 FilePause = 0;

    static TTypeDesc Describe();
    void Open() override;
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    // The state does not count: a closed port would otherwise play its files again and overwrite its output.
    bool SettingsChanged() const override { return InputFiles != appliedInputFiles || OutputFile != appliedOutputFile; }
    void StoreAppliedSettings() override { appliedInputFiles = InputFiles, appliedOutputFile = OutputFile; }

    QString appliedInputFiles, appliedOutputFile;
    QStringList unplayed;
    QFile input, output;
    TTickTimer pause;
};
