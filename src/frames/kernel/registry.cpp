#include "frames/kernel/registry.h"

#include <map>

#include "frames/kernel/component.h"

static std::map<QString, const TClassInfo*>& Classes() {
    static std::map<QString, const TClassInfo*> classes = [] {
        std::map<QString, const TClassInfo*> all;
        for (const TClassInfo* c : ElementClasses()) all.emplace(QString::fromLatin1(c->Name).toLower(), c);
        return all;
    }();
    return classes;
}

const TClassInfo* FindClass(QStringView name) {
    const auto it = Classes().find(name.toString().toLower());
    return it == Classes().end() ? nullptr : it->second;
}

void RegisterClass(const TClassInfo& info) {
    const auto [it, added] = Classes().emplace(QString::fromLatin1(info.Name).toLower(), &info);
    Assert(added || it->second == &info, QStringLiteral("Класс %1 уже есть").arg(QLatin1StringView(info.Name)));
}

void UnregisterClass(const TClassInfo& info) {
    Classes().erase(QString::fromLatin1(info.Name).toLower());
}
