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

static QString FbPart(const QString& path) {
    return path.left(std::max<qsizetype>(0, path.lastIndexOf(u'.')));
}
static QString FieldPart(const QString& path) {
    return path.sliced(path.lastIndexOf(u'.') + 1);
}

static void ResolveFb(TStoredName& n, const TDataSource& source) {
    if (const int found = source.FbNumber(n.Name)) {
        n.Number = found;
    } else if (const QString renamed = source.FbName(n.Number); !renamed.isEmpty()) {
        n.Name = renamed;
    }
}

static void ResolveField(TStoredName& n, const TDataSource& source) {
    const int found = source.FbNumber(FbPart(n.Name)), fb = found ? found : n.Number;
    const QString field = source.FieldName(fb, FieldPart(n.Name));
    if (field.isEmpty()) return;
    n.Number = fb;
    n.Name = source.FbName(fb) + u'.' + field;
}

static void Resolve(TStoredName& n, bool isField, const TDataSource& source) {
    if (!n.IsEmpty() && source.HasProject()) (isField ? ResolveField : ResolveFb)(n, source);
}

static QString Stored(const TStoredName& n, bool isField) {
    if (n.IsEmpty()) return {};
    if (!n.IsNumbered) return n.Name;
    const TDataSource* source = DataSource();
    int number = n.Number;
    if (source && source->HasProject()) {
        number = source->FbNumber(isField ? FbPart(n.Name) : n.Name);
        if (number == 0 || (isField && source->FieldName(number, FieldPart(n.Name)).isEmpty()))
            number = TStoredName::NoNumber;
    }
    return n.Name + u' ' + QString::number(number);
}

void TFbName::Resolve(const TDataSource& source) {
    ::Resolve(*this, IsField, source);
}
QString TFbName::Stored() const {
    return ::Stored(*this, IsField);
}

QString TFieldName::Fb() const {
    return FbPart(Name);
}
QString TFieldName::Field() const {
    return FieldPart(Name);
}
void TFieldName::Resolve(const TDataSource& source) {
    ::Resolve(*this, true, source);
}
QString TFieldName::Stored() const {
    return ::Stored(*this, true);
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
const TClassInfo TDataTagLink::Info = PublishedObject("TDataTagLink", {
                                                                          P<&TDataTagLink::DataPath>("DataPath"),
                                                                          P<&TDataTagLink::DataType>("DataType"),
                                                                          P<&TDataTagLink::Inverted>("Inverted"),
                                                                      });
