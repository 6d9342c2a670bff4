#include "frames/kernel/names.h"

#include <algorithm>

#include "base/log.h"
#include "base/scoped.h"
#include "frames/kernel/binding.h"
#include "frames/kernel/name_check.h"

namespace {

QString FbPart(const QString& path) {
    return path.left(std::max<qsizetype>(0, path.lastIndexOf(u'.')));
}

QString FieldPart(const QString& path) {
    return path.sliced(path.lastIndexOf(u'.') + 1);
}

QStringList* missingNames = nullptr;  // takes them in place of the log

}  // namespace

void TStoredName::Read(const QString& stored) {
    const QStringList words = stored.trimmed().split(u' ', Qt::SkipEmptyParts);
    bool ok = false;
    Name = given = words.value(0);
    number = words.value(1).toInt(&ok);
    if (!ok || number < 0 || number > NoNumber) number = NoNumber;
    isReplaced = isKept = false;
}

bool TStoredName::Resolve(const TDataSource& source, bool isField) {
    Name = given;
    isReplaced = isKept = false;
    const int named = source.FbNumber(isField ? FbPart(given) : given);
    if (named && !isField) return true;
    if (!named && (number == NoNumber || !IsNumbered)) return false;
    const int fb = named ? named : number;
    const QString block = source.FbName(fb), field = isField ? source.FieldName(fb, FieldPart(given)) : QString();
    if (block.isEmpty() || (isField && field.isEmpty())) return false;
    Name = isField ? block + u'.' + field : block;
    isReplaced = !named;
    return true;
}

QString TStoredName::Stored(bool isField) const {
    if (IsEmpty()) return {};
    if (!IsNumbered) return Name;
    const TDataSource* source = DataSource();
    int written = number;
    if (source && source->HasProject() && !isKept) {
        written = source->FbNumber(isField ? FbPart(Name) : Name);
        if (written == 0 || (isField && source->FieldName(written, FieldPart(Name)).isEmpty())) written = NoNumber;
    }
    return Name + u' ' + QString::number(written);
}

QString TFieldName::Fb() const {
    return FbPart(Name);
}

QString TFieldName::Field() const {
    return FieldPart(Name);
}

QString TFieldIdentity::FittingPath() const {
    const TStorage kind = KindOfTag(FieldName.Name);
    return kind == fdtUnknown || Kinds >> kind & 1 ? FieldName.Name : QString();
}

bool TFieldIdentity::IsBroken() const {
    return !FieldName.IsEmpty() && KindOfTag(FittingPath()) == fdtUnknown;
}

bool TFbIdentity::IsAllowed(TFBKey key) const {
    return std::any_of(Allowed.begin(), Allowed.end(),
                       [&](TFBKey a) { return a.Kind == key.Kind && (a.Type == 0 || a.Type == key.Type); });
}

void ResolveNames(TComponent& c) {
    const TDataSource* source = DataSource();
    if (!source || !source->HasProject()) return;
    ForEachName(c, c.Class(), [&](auto& name) {
        if (name.IsEmpty()) return;
        if (!name.Resolve(*source) && source->Find(name.Name) < 0) LogMissingName(c, name.Name);
        if (name.IsReplaced()) {
            const QString change = Format(u"%s нет в проекте, по номеру ФБ взято имя %s", name.GivenName(), name.Name);
            LogOnce(change, Format(u"%s: %s", c.Name, change), llWarning);
        }
    });
}

void LogMissingName(const TComponent& c, const QString& name) {
    if (name.isEmpty()) return;
    if (missingNames) {
        if (!missingNames->contains(name) && !missingNames->contains(FbPart(name))) *missingNames << name;
        return;
    }
    if (!WasLogged(FbPart(name)))
        LogOnce(name, Format(u"%s: привязка %s не найдена в проекте", c.Name, name), llWarning);
}

QStringList FindMissingNames(TComponent& c) {
    QStringList found;
    const TScoped collecting(missingNames, &found);
    BindOne(c);
    return found;
}

const TClassInfo TFieldIdentity::Info =
    PublishedObject("TFieldIdentity", {P<&TFieldIdentity::FieldName>("FieldName").Always()});
const TClassInfo TFbIdentity::Info = PublishedObject("TFbIdentity", {P<&TFbIdentity::FbName>("FbName").Always()});
const TClassInfo TDataTagLink::Info = PublishedObject("TDataTagLink", {
                                                                          P<&TDataTagLink::DataPath>("DataPath"),
                                                                          P<&TDataTagLink::DataType>("DataType"),
                                                                          P<&TDataTagLink::Inverted>("Inverted"),
                                                                      });
