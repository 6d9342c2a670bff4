#include "blocks/data/script.h"

#include <QFileInfo>

#include "base/arithmetic.h"
#include "base/csv.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/text_stream.h"
#include "engine/name_scope.h"
#include "engine/project.h"

namespace {

double ScriptFloat(QString text) {
    const std::optional<double> number = ParseFloat(text.replace(u',', u'.'));
    if (!number) throw EConvertError(Format(u"'%s' не является числом", text));
    return *number;
}

std::optional<qint32> NamedScriptValue(const std::vector<TNamedValue>& names, const QString& text) {
    const auto it = std::ranges::find_if(names, [&](const TNamedValue& v) { return SameText(v.Name, text); });
    return it == names.end() ? std::nullopt : std::optional(qint32(it->Value));
}

bool ScriptBool(const std::vector<TNamedValue>& names, const QString& text) {
    if (const std::optional<qint32> named = NamedScriptValue(names, text)) return *named != 0;
    if (text.startsWith(u'T', Qt::CaseInsensitive)) return true;
    if (text.startsWith(u'F', Qt::CaseInsensitive)) return false;
    throw EConvertError(u"Должно быть True или False"_s);
}

// A name, a number, or for a set the names of its bits.
qint32 ScriptInteger(const std::vector<TNamedValue>& names, const QString& text, bool maySet) {
    if (const std::optional<qint32> named = NamedScriptValue(names, text)) return *named;
    bool isNumber = false;
    const qint32 number = text.toInt(&isNumber);
    if (isNumber) return number;
    qint32 bits = 0;
    for (const QString& word : SplitWords(text, u" ,")) {
        const std::optional<qint32> bit = maySet ? NamedScriptValue(names, word) : std::nullopt;
        if (!bit) throw EConvertError(Format(u"'%s' не является значением", word));
        bits |= *bit;
    }
    return bits;
}

template <class T, class V>
void SetOrAdd(void* field, V value, bool add) {
    T old{};
    if (add) std::memcpy(&old, field, sizeof old);
    const T result = Narrow<T>(old + value);
    std::memcpy(field, &result, sizeof result);
}

}  // namespace

bool TCsvScript::Load(const QString& name, QChar fieldSeparator) {
    fileName = name;
    separator = fieldSeparator;
    const bool named = !name.trimmed().isEmpty();
    const QString path = named ? ResolvePath(name) : QString();
    if (!QFileInfo(path).isFile()) {
        tell(named ? Format(u"файл %s не найден", name) : u"имя файла не задано (пустое)"_s);
        return false;
    }
    TTextStream file(ReadWholeFile(path));
    for (QString line; file.ReadLn(line);) lines << line;
    if (!NextLine()) {
        tell(Format(u"файл %s пуст", name));
        return false;
    }
    header = lines[lineNo - 1];
    for (const QString& reference : fields.sliced(1)) {
        TColumn& column = columns.emplace_back(TColumn{reference});
        if (const QString fault = Bind(column, int(columns.size()) + 1); !fault.isEmpty()) tell(fault);
    }
    boundLayout = owner.Project()->LayoutChanges;
    return true;
}

// Gives what is wrong. number: the column's in the file, where the time stands first.
QString TCsvScript::Bind(TColumn& column, int number) const {
    const TFBAddr address = ResolveFieldRefText(owner, column.Reference);
    const TTarget target = owner.Device()->Resolve(address);
    column.Value = target.Storage == fdtUnknown ? nullptr : target.Value;
    column.Storage = target.Storage;
    if (!target.FB)
        return Format(u"не удалось найти ссылку %s из колонки %d файла %s", column.Reference, number, fileName);
    if (!column.Value)
        return Format(u"не удалось узнать тип ссылки %s из колонки %d Файла %s", column.Reference, number, fileName);
    column.Names = FillRefValueNames(*owner.Device(), address);
    return {};
}

// A column that was of no use before is not told again.
void TCsvScript::FollowLayout() {
    if (boundLayout == owner.Project()->LayoutChanges) return;
    for (size_t c = 0; c < columns.size(); ++c) {
        const bool wasBound = std::exchange(columns[c].Value, nullptr);
        if (const QString fault = Bind(columns[c], int(c) + 2); wasBound && !fault.isEmpty()) tell(fault);
    }
    boundLayout = owner.Project()->LayoutChanges;
}

bool TCsvScript::NextLine() {
    while (lineNo < lines.size()) {
        const QString& line = lines.at(lineNo++);
        if (line.trimmed().isEmpty()) continue;
        fields = CsvFields(separator == u'\t' ? line : line.trimmed(), separator);
        while (fields.size() > 1 && fields.last().isEmpty()) fields.removeLast();
        return true;
    }
    return false;
}

// A row without a time of its own has that of the row before, and so is due at once.
bool TCsvScript::NextRow() {
    constexpr QStringView scalePrefix = u"TIMESCALE=";
    if (!NextLine()) return false;
    const QString& first = fields.at(0);
    row.Stop = SameText(first, u"STOP");
    row.TimeScale.reset();
    if (first.startsWith(scalePrefix, Qt::CaseInsensitive)) {
        try {
            row.TimeScale = Narrow<float>(ScriptFloat(first.sliced(scalePrefix.size()).trimmed()));
        } catch (const EError& e) {
            tell(Format(u"в строке %d неверный масштаб времени: %s", lineNo, e.Message));
        }
    } else if (!row.Stop) {
        ReadTime(first);
    }
    return true;
}

void TCsvScript::ReadTime(const QString& text) {
    constexpr double ticksInDay = 8'640'000;
    const std::optional<TDateTime> time = ParseDateTime(text, TLocale::System());
    if (!time || *time < 0 || *time >= 1)
        return tell(Format(u"TimeStrToTime - '%s' в строке %d не является временем", text, lineNo));
    const auto ticks = Round<quint32>(*time * ticksInDay);
    if (ticks < row.Time) return tell(Format(u"в строке %d время (%s) меньше предыдущего", lineNo, text));
    row.Time = ticks;
}

void TCsvScript::ApplyRow() {
    FollowLayout();
    const QStringList values = fields.sliced(1);
    for (size_t c = 0; c < std::min(size_t(values.size()), columns.size()); ++c) {
        TColumn& column = columns[c];
        const QString& text = values[qsizetype(c)];
        if (SameText(text, u"REL") || SameText(text, u"ABS")) {
            column.Relative = SameText(text, u"REL");
        } else if (!text.isEmpty() && column.Value) {
            try {
                Store(column, text);
            } catch (const EError&) {
                tell(Format(u"ошибка при установке значения %s из строки %d в переменную %s типа %s", text, lineNo,
                            column.Reference, QString::fromUtf16(StorageNames[column.Storage]).toLower()));
            }
        }
    }
    if (size_t(values.size()) > columns.size())
        tell(Format(u"в строке %d значений (%d) больше, чем колонок (%d)", lineNo, values.size(), columns.size()));
}

void TCsvScript::Store(TColumn& column, const QString& text) const {
    void* field = trial ? &column.TrialValue : column.Value;
    const auto whole = [&] { return qint64(ScriptInteger(column.Names, text, column.Storage == fdtLong)); };
    switch (column.Storage) {
        case fdtBool: return SetOrAdd<quint8>(field, int(ScriptBool(column.Names, text)), false);
        case fdtByte: return SetOrAdd<quint8>(field, whole(), column.Relative);
        case fdtWord: return SetOrAdd<quint16>(field, whole(), column.Relative);
        case fdtInt: return SetOrAdd<qint16>(field, whole(), column.Relative);
        case fdtLong: return SetOrAdd<qint32>(field, whole(), column.Relative);
        case fdtFloat: return SetOrAdd<float>(field, ScriptFloat(text), column.Relative);
        case fdtStr:
            if (!trial) *static_cast<QString*>(field) = text;
            return;
        default: throw EAssert(u"Значение такого типа не записывается текстом"_s);
    }
}
