#include "frames/kernel/registry.h"

#include <QHash>

#include "base/format.h"
#include "engine/packages.h"
#include "frames/kernel/component.h"

namespace {

class TClassRegistry {
public:
    static TClassRegistry& Instance() {
        static TClassRegistry registry;
        return registry;
    }

    const TClasses& Rows() const { return rows; }
    const TClassInfo* Find(const QString& name) const { return byName.value(name.toLower()); }

    // False when it is here already.
    bool Add(const TClassRow& row) {
        const QString name = QString::fromLatin1(row.Info->Name);
        const TClassInfo* known = Find(name);
        if (known == row.Info) return false;
        Assert(!known, Format(u"Класс %s уже есть", name));
        byName.insert(name.toLower(), row.Info);
        rows.push_back(row);
        return true;
    }

    void Remove(const TClassInfo& info) {
        if (std::erase_if(rows, [&](const TClassRow& row) { return row.Info == &info; }))
            byName.remove(QString::fromLatin1(info.Name).toLower());
    }

private:
    TClassRegistry() {
        for (const TClassRow& row : ElementClasses()) Add(row);
    }

    TClasses rows;
    QHash<QString, const TClassInfo*> byName;
};

}  // namespace

void RegisterClass(const TClassRow& row) {
    if (TClassRegistry::Instance().Add(row)) OnPackageFailure([info = row.Info] { UnregisterClass(*info); });
}

void UnregisterClass(const TClassInfo& info) {
    TClassRegistry::Instance().Remove(info);
}

const TClassInfo* FindClass(QStringView name) {
    return TClassRegistry::Instance().Find(name.toString());
}

const TClasses& RegisteredClasses() {
    return TClassRegistry::Instance().Rows();
}
