#include "frames/kernel/names.h"

#include <algorithm>

#include "frames/kernel/binding.h"

void TStoredName::Read(const QString& stored) {
    const QStringList words = stored.trimmed().split(u' ', Qt::SkipEmptyParts);
    bool ok = false;
    Name = words.value(0);
    Number = words.value(1).toInt(&ok);
    if (!ok || Number < 0 || Number > NoNumber) Number = NoNumber;
}

static QString WithNumber(const QString& name, int number) {
    return name + u' ' + QString::number(number);
}

void TFbName::Resolve(const TDataSource& source) {
    if (IsEmpty() || !source.HasProject()) return;
    if (const int found = source.FbNumber(Name)) {
        Number = found;
    } else if (const QString renamed = source.FbName(Number); !renamed.isEmpty()) {
        Name = renamed;
    }
}

QString TFbName::Stored() const {
    if (IsEmpty()) return {};
    const TDataSource* source = DataSource();
    if (!source || !source->HasProject()) return WithNumber(Name, Number);
    const int found = source->FbNumber(Name);
    return WithNumber(Name, found ? found : NoNumber);
}

QString TFieldName::Fb() const {
    return Name.left(std::max<qsizetype>(0, Name.lastIndexOf(u'.')));
}
QString TFieldName::Field() const {
    return Name.sliced(Name.lastIndexOf(u'.') + 1);
}

void TFieldName::Resolve(const TDataSource& source) {
    if (IsEmpty() || !source.HasProject()) return;
    const int found = source.FbNumber(Fb()), fb = found ? found : Number;
    const QString field = source.FieldName(fb, Field());
    if (field.isEmpty()) return;
    Number = fb;
    Name = source.FbName(fb) + u'.' + field;
}

QString TFieldName::Stored() const {
    if (IsEmpty()) return {};
    const TDataSource* source = DataSource();
    if (!source || !source->HasProject()) return WithNumber(Name, Number);
    const int found = source->FbNumber(Fb());
    return WithNumber(Name, found && !source->FieldName(found, Field()).isEmpty() ? found : NoNumber);
}

bool TFbIdentity::IsAllowed(TFBKey key) const {
    return std::any_of(Allowed.begin(), Allowed.end(),
                       [&](TFBKey a) { return a.Kind == key.Kind && (a.Type == 0 || a.Type == key.Type); });
}

void ResolveNames(TComponent& c) {
    if (const TDataSource* source = DataSource()) ForEachName(c, c.Class(), [&](auto& name) { name.Resolve(*source); });
}

const TClassInfo TFieldIdentity::Info =
    PublishedObject("TFieldIdentity", {P<&TFieldIdentity::FieldName>("FieldName").Always()});
const TClassInfo TFbIdentity::Info = PublishedObject("TFbIdentity", {P<&TFbIdentity::FbName>("FbName").Always()});
