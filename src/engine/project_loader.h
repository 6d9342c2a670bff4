// Projects that come as images: from the master server, and from the start of an hour archive.
#pragma once

#include <memory>

#include <QByteArrayView>

#include "engine/project.h"

// The project as a workstation has it (nrClient), loaded and started; null when the image is damaged, which then stands
// in the log. source is the end of that message: "из памяти", "из архива". The calling thread may be any.
std::shared_ptr<TProject> LoadProjectFromMemory(QByteArrayView image, QStringView source = u"из памяти");

// Differences by which two projects do not understand each other's tags.
enum TProjectCheck : quint16 {
    pcTransferFlag = 1 << 6,
    pcDataType = 1 << 7,
    pcBlockName = 1 << 9,
    pcFieldName = 1 << 10,
    pcAllButNames = 511,  // the checks without a bit of their own here always run
    pcAll = 2047,
};
// A line a difference; empty when both are the same plant.
QStringList CompareProjects(TProject& first, TProject& second, int checks = pcAll);
