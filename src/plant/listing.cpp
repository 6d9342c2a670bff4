#include "plant/listing.h"

#include "base/format.h"
#include "base/log.h"
#include "blocks/check/project_check.h"
#include "engine/catalogue.h"
#include "engine/field_vector.h"
#include "engine/naming.h"
#include "engine/profile.h"
#include "engine/registry.h"
#include "st/calc_host.h"
#include "st/procedures.h"

namespace {

// As plant text names them.
QString AccessAndKind(TDataType access, TStorage storage) {
    constexpr qsizetype prefix = 3;  // "fdt"
    return QString::fromUtf16(DataTypeNames[access]) + u'\t' + QString::fromUtf16(StorageIdents[storage]).mid(prefix);
}

// "0 NotReady «Не готов», 1 …"; without the first name where programs say what people read.
QString ValueNames(const TFieldInfo& field) {
    if (!field.Values || field.Storage == fdtBool) return {};
    QStringList names;
    for (qint64 v = 0; v < qint64(field.Values->Texts.size()); ++v)
        if (const QString ident = field.Values->Ident(v), text = field.Values->Text(v); !text.isEmpty())
            names << Format(ident.isEmpty() ? u"%d%s «%s»" : u"%d %s «%s»", v, ident, text);
    return names.join(u", "_s);
}

}  // namespace

void PrintTypes(QTextStream& out) {
    for (const TFBTypeReg* reg : AllFBTypes()) {
        const QString key = Format(u"%d.%d.%d", reg->Key.Kind, reg->Key.Type, reg->Key.Version);
        const TCatalogueEntry* entry = FindFBRegistrationByKey(reg->Key);
        const TFBPtr fb = MakeSampleFB(*reg);
        const QStringView none;
        out << "T\t" << key << '\t' << (entry ? entry->Name : none) << '\t' << (entry ? entry->Caption : none) << '\t'
            << fb->Flags << '\t' << fb->FieldCount() << '\t' << fb->RefCount() << '\n';
        for (int n = 1; n <= fb->FieldCount(); ++n)
            if (const TFieldInfo* f = fb->FldInfoByIndex(n))
                out << "F\t" << key << '\t' << n << '\t' << f->Name << '\t' << f->Caption << '\t'
                    << AccessAndKind(f->DataType, f->Storage) << '\t' << ValueNames(*f) << '\n';
        const int fixed = fb->RefCount();
        if (!dynamic_cast<TCalcHost*>(fb.get())) TakesReference(*fb, fixed + 1);  // a program's are its own matter
        for (int n = 1; n <= fb->RefCount(); ++n)
            if (const TRefInfo* r = fb->RefInfo(n))
                out << "R\t" << key << '\t' << n << '\t' << r->Name << '\t' << r->Caption << '\t'
                    << QString::fromUtf16(RefKindNames[r->Kind]) << '\t'
                    << (r->TargetKind ? Format(u"%d.%d", r->TargetKind, r->TargetType) : QString()) << '\t'
                    << (n > fixed                  ? "more"
                        : IsRequiredRef(r->Access) ? "required"
                                                   : "")
                    << '\n';
        if (const auto* vector = dynamic_cast<const TFBVect*>(fb.get()))
            for (int n = 0; const TElementRow& row : vector->VectorInfo().Fields)
                out << "V\t" << key << '\t' << ++n << '\t' << row.Name << '\t' << row.Caption << '\t'
                    << AccessAndKind(row.DataType, row.Storage) << '\n';
        for (const QString& form : fb->Definitions()) out << "D\t" << key << '\t' << form << '\n';
        for (const TCommandListKind kind : {cmdCaptions, cmdTable, cmdIdents})
            if (const QString list = fb->CommandList(kind); !list.isEmpty())
                out << "C\t" << key << '\t' << int(kind) << '\t' << list << '\n';
    }
}

void PrintProcedures(QTextStream& out) {
    for (const TStRow* row : StProcs()) {
        QStringList params;
        for (const TStParam& p : row->Params)
            params << Format(u"%s: %s", p.Name, p.Text.isEmpty() ? QString::fromUtf16(RefKindNames[p.Kind]) : p.Text);
        out << "P\t" << row->Name << '\t' << params.join(u"; "_s) << '\t'
            << (row->Result == rkNone ? QString() : QString::fromUtf16(RefKindNames[row->Result])) << '\t' << row->Help
            << '\n';
    }
}

QString FieldInText(const TFB& fb, int n) {
    const TFieldValue value = fb.FieldValue(n);
    if (value.Kind == fdtStr) return Quoted(value.Text);
    const QString text = fb.FieldValueText(n);
    bool isNumber = false;
    text.toDouble(&isNumber);
    return isNumber || fb.ValueName(n, value).isEmpty() ? text : Quoted(text);
}

QString RefInText(const TFB& fb, int n) {
    static const QString modes[] = {{}, u" !None"_s, u" !False"_s, u" !True"_s};
    return fb.Device()->RefToText(fb.RefAt(n)) + modes[fb.RefTrustMode(n)];
}

namespace {

// Plant text takes a number for the place of a reference, also where another one has it for a name.
QString RefNameInText(const TFB& fb, int n) {
    const QString name = GetRefName(fb, n);
    bool isNumber = false;
    name.toInt(&isNumber);
    return isNumber ? QString::number(n) : name;
}

void PrintFields(QTextStream& out, TFB& fb, const QString& indent) {
    for (int n = 1; n <= fb.FieldCount(); ++n)
        if (const TFieldInfo* info = fb.FldInfoByIndex(n))
            out << indent << '.' << info->Name << " = " << FieldInText(fb, n) << '\n';
    for (int n = 1; n <= fb.RefCount(); ++n)
        out << indent << '>' << RefNameInText(fb, n) << " = " << RefInText(fb, n) << '\n';
    // Programs, conditions and the like, which are no fields.
    for (const QString& line : fb.GetExtraText().split(u"\r\n"_s, Qt::SkipEmptyParts))
        out << indent << "| " << line << '\n';
}

}  // namespace

void PrintProject(QTextStream& out, TProject& project, bool fields) {
    project.ForEachFB([&](TFB& fb) {
        const int depth = fb.Kind == fkController ? 0 : fb.Index == 0 ? 1 : 2;
        const QString indent(depth * 2, u' ');
        out << indent << fb.Name() << " : " << TypeKeyText(fb.Key()) << ' ' << FBTypeText(fb.Key()) << " ("
            << fb.GlobalId() << ')';
        if (!fb.Comment.isEmpty()) out << ' ' << Quoted(fb.Comment);
        out << '\n';
        if (fields) PrintFields(out, fb, indent + u"  "_s);
    });
}

void WarnOfMistakes(TProject& project, const QString& fileName, const TBlockLines& places) {
    for (const TFinding& finding : FindMistakes(project)) {
        // A member that its aggregate has made by itself may stand nowhere in the text.
        int line = 0;
        if (const TFB* fb = finding.FB)
            for (const TFB* named : {fb, static_cast<const TFB*>(fb->Aggregate())})
                if (named && line == 0) line = places.value(named->GlobalId());
        ShowEngineMessage(line ? Format(u"%s:%d: %s", fileName, line, finding.Text) : finding.Text);
    }
}

void PrintProfile(QTextStream& out, TProject& project) {
    constexpr size_t shown = 20;
    std::vector<std::pair<TServeStatistic, int>> spent;
    const auto add = [&](int id) {
        if (const TServeStatistic* s = ServeStatistic(id)) spent.emplace_back(*s, id);
    };
    project.ForEachFB([&](TFB& fb) { add(fb.GlobalId()); });
    for (int id = psTwoServers; id <= psHeapCheck; ++id) add(id);
    std::ranges::sort(spent, std::greater(), [](const auto& s) { return s.first.TotalUs; });
    if (spent.size() > shown) spent.resize(shown);
    out << " total, ms  longest, us  block or part of the cycle\n";
    for (const auto& [s, id] : spent)
        out << Format(u"%10.1f  %11d  %s\n", double(s.TotalUs) / 1000, s.LongestUs,
                      id > 0 ? project.GetFullFBName(project.FBByGlobalId(id)) : PseudoIdName(id));
}
