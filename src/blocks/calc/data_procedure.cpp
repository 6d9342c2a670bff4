#include "blocks/calc/data_procedure.h"

#include "base/format.h"
#include "engine/level.h"
#include "engine/project.h"

const char16_t* const ArgKindNames[ArgKindCount] = {u"Нет", u"Вход", u"Выход", u"Вход-вых", u"Ссылка", u"Результат"};

namespace {

const QString module = u"QXFBPSCV"_s;

QString KindName(TArgKind kind) {
    return QString::fromUtf16(ArgKindNames[kind]);
}

}  // namespace

void TFBDataProc::Constructed() {
    TFBDataCalc::Constructed();
    if (Project()) Project()->DataProcedures.push_back(this);
}

void TFBDataProc::Done() {
    if (Project()) std::erase(Project()->DataProcedures, this);
    TFBDataCalc::Done();
}

void TFBDataProc::FieldCountChanging(int n) {
    TFBDataCalc::FieldCountChanging(n);
    argKinds.resize(n, char(akNone));
}

void TFBDataProc::DeleteField(int n) {
    TFBDataCalc::DeleteField(n);
    argKinds.remove(n - 1, 1).append(char(akNone));
}

void TFBDataProc::InsertField(int n) {
    TFBDataCalc::InsertField(n);
    argKinds.insert(n - 1, char(akNone)).chop(1);
}

// ── The procedure ───────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDataProc::BuildRow() {
    row = {.Slot = slData, .Name = Name(), .Module = module, .Help = Comment, .DataFB = this};
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const TFieldInfo& info = FieldDef(n);
        const TArgKind kind = ArgKind(n);
        Assert(kind < ArgKindCount);
        if (kind == akNone) continue;
        if (kind == akResult && !row.ResultField) {
            row.ResultField = quint8(n);
            row.Result = RefKindOf(info.Storage);
            continue;
        }
        const TStMode mode = kind == akIn ? pmValue : kind == akInOut ? pmBoth : kind == akRef ? pmRef : pmReadBack;
        row.Params.push_back({RefKindOf(info.Storage), info.Name, info.Caption, mode, 0, 0, nullptr, quint8(n)});
    }
}

void TFBDataProc::InitRefs() {
    TFBDataCalc::InitRefs();
    BuildRow();
}

void TFBDataProc::Start() {
    TFBDataCalc::Start();
    BuildRow();
}

void RegisterDataProcedures() {
    RegisterSt({{.Slot = slData,
                 .Name = u"ExecProc"_s,
                 .Module = module,
                 .Help = u"Выполнить процедуру данных"_s,
                 .Params = {{.Kind = rkFB,
                             .Name = u"DataProc"_s,
                             .Text = u"Процедура данных"_s,
                             .FBKind = kyDataProcedure.Kind,
                             .FBType = kyDataProcedure.Type}},
                 .Run = [](TStCall& call) {
                     if (auto* proc = dynamic_cast<TFBDataProc*>(call.FB(1)))
                         Guarded(u"STExecDataProc Calc Exec. Калькулятор отключен до перекомпиляции.", proc,
                                 [&] { proc->Calc.Exec(); });
                 }}});
    Assert(!StProcFindHook);
    // The context is the number of the controller whose program calls; 0 finds the procedures of all.
    StProcFindHook = [](QStringView name, quint32 context) -> const TStRow* {
        for (TFB* fb : GetProject()->DataProcedures)
            if (fb->InProject() && SameText(fb->Name(), name) && (!context || fb->DevNo() == context))
                return &static_cast<TFBDataProc*>(fb)->Row();
        return nullptr;
    };
}

std::vector<TStHelpLine> GetSTProcList() {
    std::vector<TStHelpLine> list;
    for (const TStRow* row : StProcs()) list.push_back({row->Name, row});
    for (TFB* fb : GetProject()->DataProcedures) {
        const TStRow& row = static_cast<TFBDataProc*>(fb)->Row();
        if (!fb->InProject() || row.Name.isEmpty()) continue;
        list.push_back({FBOnlyOnUpperLevel(fb) ? row.Name : fb->Device()->Name() + u'.' + row.Name, &row});
    }
    return list;
}

// ── Stored form and texts ───────────────────────────────────────────────────────────────────────────────────────────

void TFBDataProc::LoadExtra(TByteReader& block, quint32 flags) {
    const QByteArrayView kinds = block.LongBytes();
    argKinds = kinds.first(std::min<qsizetype>(kinds.size(), OwnFieldCount)).toByteArray();
    argKinds.resize(OwnFieldCount, char(akNone));
    for (char& kind : argKinds)
        if (quint8(kind) >= ArgKindCount) kind = char(akNone);  // of a damaged file
    TFBDataCalc::LoadExtra(block, flags);
}

void TFBDataProc::SaveExtra(TByteWriter& block, quint32 flags) {
    block.U16(quint16(argKinds.size()));
    block.Bytes(argKinds);
    TFBDataCalc::SaveExtra(block, flags);
}

// @argument FIELD KIND: @argument Sum Результат
void TFBDataProc::Define(const QString& what, const QString& text) {
    if (what != u"argument") return TFBDataCalc::Define(what, text);
    const int n = FieldNumberByName(text.section(u' ', 0, 0));
    const QString name = text.section(u' ', 1).trimmed();
    int kind = 0;
    while (kind < ArgKindCount && !SameText(KindName(TArgKind(kind)), name)) ++kind;
    if (!n || kind == ArgKindCount) return TFB::Define(what, text);
    SetArgKind(n, TArgKind(kind));
}

QString TFBDataProc::FieldText(int n) const {
    return TFBDataCalc::FieldText(n) + u" Тип параметра="_s + QuotedStr(KindName(ArgKind(n)));
}

// ── What is wrong ───────────────────────────────────────────────────────────────────────────────────────────────────

QString TFBDataProc::CheckArgument(int n, int result) const {
    const TArgKind kind = ArgKind(n);
    if (kind == akNone) return {};
    const QString self = Project()->GetFullFBName(this), field = FieldName(n), kindName = KindName(kind);
    const TFieldInfo& info = *FldInfoByIndex(n);
    const QString storage = QString::fromUtf16(StorageNames[info.Storage]).toLower();
    const bool sent = HasProperty(info.DataType, dpSetPointChannel) || HasProperty(info.DataType, dpCommandChannel) ||
                      HasProperty(info.DataType, dpValueChannel) || HasProperty(info.DataType, dpStatusChannel) ||
                      HasProperty(info.DataType, dpAlarmChannel);
    QString text;
    if (sent && !FBOnlyOnUpperLevel(this))
        AddLine(text, Format(u"В процедуре данных %s обнаружено поле %s типа %s, передающееся на НУ или СУ. Такие поля "
                             u"нельзя использовать в качестве формальных параметров в процедурах данных.",
                             self, field, QString::fromUtf16(DataTypeNames[info.DataType])));
    if (kind != akRef && RefAt(n))
        AddLine(text, Format(u"В %s для параметра %s типа <%s> назначена ссылка.", self, field, kindName));
    const bool number = info.Storage >= fdtBool && info.Storage <= fdtFloat;
    if (kind == akResult && n != result)
        AddLine(text, Format(u"В %s может быть ТОЛЬКО ОДИН параметр-результат. Смените тип параметра для поля %s", self,
                             field));
    else if (kind == akResult && !number)
        AddLine(text, Format(u"В %s параметр-результат не может быть типа %s", self, storage));
    if (kind >= akIn && kind <= akInOut && !number && info.Storage != fdtStr)
        AddLine(text, Format(u"В %s параметр <%s> не может быть типа <%s>", self, kindName.toLower(), storage));
    if (kind == akRef)
        AddLine(text, Format(u"В %s параметры не должны быть типа <%s>. Замените на <%s>", self, kindName.toLower(),
                             KindName(akInOut).toLower()));
    return text;
}

QString TFBDataProc::CheckConfig() {
    QString text = TFBDataCalc::CheckConfig();
    const TProject& project = *Project();
    for (const TFB* other : project.DataProcedures) {
        const bool sameController = other->Device() == Device();
        if (other->GlobalId() == GlobalId() || !other->InProject() || !SameText(other->Name(), Name())) continue;
        if (!sameController && !(FBOnlyOnUpperLevel(this) && FBOnlyOnUpperLevel(other))) continue;
        AddLine(text,
                Format(u"В %s имя процедуры СОВПАДАЕТ с %s. При этом обе процедуры %s.", project.GetFullFBName(this),
                       project.GetFullFBName(other),
                       sameController ? u"находятся в одном и том же контроллере"_s : u"выполняются ТОЛЬКО на СУ"_s));
    }
    const int result = int(argKinds.indexOf(char(akResult))) + 1;
    bool any = false;
    for (int n = 1; n <= OwnFieldCount; ++n) {
        AddLine(text, CheckArgument(n, result));
        any |= ArgKind(n) != akNone && ArgKind(n) != akRef;
    }
    if (!any) AddLine(text, Format(u"В %s ДОЛЖНЫ быть параметры. Добавьте их.", project.GetFullFBName(this)));
    return text;
}
