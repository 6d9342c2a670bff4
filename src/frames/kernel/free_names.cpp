#include "frames/kernel/free_names.h"

#include "frames/kernel/component.h"

TFreeNames::TFreeNames(TComponent& root) {
    root.ForEach([this](const TComponent& c) { Reserve(c.Name); });
}

QString TFreeNames::Next(const QString& className) {
    const QString stem = className.mid(className.startsWith(u'T', Qt::CaseInsensitive) ? 1 : 0);
    int& number = lastNumbers[stem];
    QString name;
    do name = stem + QString::number(++number);
    while (IsTaken(name));
    Reserve(name);
    return name;
}
