// Texts typed or files opened lately, newest first, for the lists that drop from search boxes, filters and dialogs.
#pragma once

#include <QStringList>

#include "base/settings.h"

// Puts a text at the top and keeps ten. One that is there already, whatever its case, moves up with the spelling that
// it had.
void AddRecent(QStringList& texts, const QString& text);

// A list of its own in a window's settings, "Item_0", "Item_1" ...; each entry may carry a number.
class TOrvMRUManager {
public:
    bool ForFileNames = false;  // kept relative to the current folder, known by their whole path
    int Capacity = 10;

    void Add(QString text, int userData = 0);
    const QStringList& Texts() const { return texts; }

    void Load(const TSettings& from);
    void Save(TSettings& to) const;

private:
    QStringList texts;
    QList<int> data;
};
