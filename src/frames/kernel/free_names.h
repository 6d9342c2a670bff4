// Names for new components: that of the class without its "T", and the smallest number that is free in the tree.
#pragma once

#include <QHash>
#include <QSet>
#include <QString>

class TComponent;

// Knows the tree as it was when this was made, and the names given since.
class TFreeNames {
public:
    explicit TFreeNames(TComponent& root);

    bool IsTaken(const QString& name) const { return taken.contains(name.toLower()); }
    void Reserve(const QString& name) { taken.insert(name.toLower()); }
    QString Next(const QString& className);

private:
    QSet<QString> taken;
    QHash<QString, int> lastNumbers;  // a grid names thousands of cells at once
};
