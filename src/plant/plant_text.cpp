#include "plant/plant_text.h"

#include <cmath>
#include <set>

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringConverter>

#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "blocks/calc/calc_template.h"
#include "blocks/calc/sequence_step.h"
#include "blocks/modules/dispatcher.h"
#include "engine/catalogue.h"
#include "engine/naming.h"
#include "engine/registry.h"
#include "plant/former_numbers.h"
#include "st/calc_host.h"
#include "st/project_compiler.h"

namespace {

// Refuses a mistake of the engineer's; TBuilder::Guard adds the file and the line to the message.
void Expect(bool ok, const QString& mistake) {
    if (!ok) throw EError(mistake);
}

int Indent(const QString& line) {
    int n = 0;
    while (n < line.size() && line[n].isSpace()) ++n;
    return n;
}

struct TPlaced {  // a line that is applied to its block after all blocks have been made
    TFB* FB;
    int Line;
    QString What, Text;
};

class TBuilder {
public:
    TBuilder(TProject& project, const QStringList& lines, const QString& fileName, const TFormerNumbers* former)
        : project(project), lines(lines), fileName(fileName), former(former) {}

    QString ProjectName;

    void Build() {
        project.Clear();
        const TProjectScope bound(&project);
        const TScoped role(project.NodeRole, nrClient);
        const TScoped level(project.SecurityLevel, quint8(smEditor));
        const TScoped upper(project.SimulateOnSU, true);
        for (at = 0; at < lines.size(); ++at) {
            Guard(at, [this] { CheckDepth(); });
            Guard(at, [this] { NoteNumber(); });
        }
        for (at = 0; at < lines.size(); ++at) Guard(at, [this] { ReadLine(); });
        if (!project.Dev(1)) throw EPlantText(fileName + u": no controller"_s);
        if (former) former->GiveTo(project, fixedNumbers, [this](auto& fb, auto& was) { return WorksAs(fb, was); });

        // A step looks for its manager, a definition for its field and an instance for its template, wherever they
        // stand.
        for (const TPlaced& head : heads)
            if (auto* step = dynamic_cast<TFBSfc*>(head.FB)) step->FindManager();
        const auto isNoInstance = [](const TPlaced& line) { return !dynamic_cast<TDataExample*>(line.FB); };
        std::ranges::stable_partition(definitions, [](const TPlaced& d) { return d.What == u"field"; });
        std::ranges::stable_partition(definitions, isNoInstance);
        std::ranges::stable_partition(fields, isNoInstance);

        SetWiring();
        for (const TPlaced& d : definitions) Guard(d.Line, [&] { Define(d); });
        SetReferences();
        for (const TPlaced& f : fields) Guard(f.Line, [&] { SetField(f); });
        TFB* compiled = nullptr;
        for (const TPlaced& d : definitions)
            if ((d.What == u"program" || d.What == u"condition") && dynamic_cast<TCalcHost*>(d.FB) &&
                std::exchange(compiled, d.FB) != d.FB)
                CompileProgram(d);
        project.InitAllRefs();
        project.ForEachFB([](TFB& fb) { SetFlagsAnew(fb); });
    }

    TBlockLines Places() const {
        TBlockLines places;
        for (const TPlaced& head : heads) places.insert(head.FB->GlobalId(), head.Line + 1);
        return places;
    }

private:
    template <class Fn>
    void Guard(qsizetype line, Fn&& fn) const {
        try {
            fn();
        } catch (const EPlantText&) {
            throw;
        } catch (const std::exception& e) {
            throw EPlantText(Format(u"%s:%d: %s", fileName, line + 1, QString::fromUtf8(e.what())));
        }
    }

    void CheckDepth() {
        const QString& line = lines[at];
        if (WithoutComment(line).trimmed().isEmpty()) return;
        const QString& above = lines[std::exchange(lineAbove, at)];
        const int common = std::min(Indent(above), Indent(line));
        Expect(line.first(common) == above.first(common),
               u"tabs and spaces are mixed, so its depth does not say whose line it is"_s);
    }

    // The fixed numbers must all be known before the first block without one is given the next free number.
    void NoteNumber() {
        const QString line = WithoutComment(lines[at]).trimmed();
        if (line.startsWith(u'@')) TakeIndented();
        if (line.isEmpty() || u"@.>"_s.contains(line[0]) || line.startsWith(u"project ")) return;
        if (const int number = ParseHead(line).Number)
            Expect(fixedNumbers.insert(number).second, Format(u"a second block with the number %d", number));
    }

    void ReadLine() {
        const QString line = WithoutComment(lines[at]).trimmed();
        if (line.isEmpty()) return;
        // An image holds text in Windows-1251: any other character would come back as "?".
        for (const QChar c : line) Expect(Fits1251(c), u"no such character in the plant's code page: "_s + c);
        static const QRegularExpression head(u"^(project|controller|aggregate)\\s+(.+)$"_s);
        static const QRegularExpression assignment(u"^([.>])\\s*([^=]+?)\\s*=\\s*(.*)$"_s);
        if (line[0] == u'@') return ReadDefinition(line.mid(1));
        if (const auto m = assignment.match(line); m.hasMatch()) {
            (m.captured(1) == u"." ? fields : references).push_back({Owner(), int(at), m.captured(2), m.captured(3)});
        } else if (const auto h = head.match(line); h.hasMatch()) {
            if (h.captured(1) == u"controller")
                AddController(h.captured(2));
            else if (h.captured(1) == u"aggregate")
                AddBlock(h.captured(2), true);
            else
                ProjectName = h.captured(2);
        } else {
            AddBlock(line, false);
        }
    }

    // Passes over the lines that are indented deeper than the current one, and returns them; a remark becomes blank.
    QStringList TakeIndented() {
        const int indent = Indent(lines[at]);
        QStringList block;
        for (; at + 1 < lines.size(); ++at) {
            const QString& line = lines[at + 1];
            const bool isBlank = line.trimmed().isEmpty() || line.trimmed().startsWith(u'#');
            if (!isBlank && Indent(line) <= indent) break;
            block << (isBlank ? QString() : line);
        }
        while (!block.isEmpty() && block.last().isEmpty()) block.removeLast();
        return block;
    }

    // The last block above that stands less deep than the line; in a text without any depth, the last one.
    TFB* Owner() const {
        Expect(!heads.empty(), u"no block stands above this line"_s);
        const int depth = Indent(lines[at]);
        const auto isAbove = [&](const TPlaced& head) { return Indent(lines[head.Line]) < depth; };
        const auto head = std::find_if(heads.rbegin(), heads.rend(), isAbove);
        return head == heads.rend() ? heads.back().FB : head->FB;
    }

    void ReadDefinition(const QString& line) {
        TFB* owner = Owner();
        const int first = int(at);
        const QString word = line.section(QRegularExpression(u"\\s+"_s), 0, 0);
        QString text = line.mid(word.size()).trimmed();
        QStringList block = TakeIndented();
        if (!block.isEmpty()) {
            int common = Indent(block.first());
            for (const QString& b : block)
                if (!b.trimmed().isEmpty()) common = std::min(common, Indent(b));
            for (QString& b : block) b = b.mid(common);
            text = text.isEmpty() ? block.join(u"\r\n"_s) : text + u"\r\n"_s + block.join(u"\r\n"_s);
        }
        definitions.push_back({owner, first, word, text});
    }

    static QString CheckedName(const QString& name) {
        Expect(!name.isEmpty() && !name.contains(u'.'), u"not a name: "_s + name);
        return name;
    }

    // "Name : TYPE (number) upper "comment"", each part after the name optional.
    struct THead {
        QString Name, Type, Comment;
        bool Upper, Lower;
        quint16 Number;  // 0: the next free one
    };
    static THead ParseHead(const QString& text) {
        static const QRegularExpression form(
            uR"re(^(?<name>[^:"]*?)\s*(?::\s*(?<type>[^\s"(]+))?(?:\s*\((?<number>\d+)\))?)re"
            uR"re((?:\s+(?:(?<upper>upper)|(?<lower>lower)))?\s*(?<comment>".*")?$)re"_s);
        const auto m = form.match(text);
        static const QRegularExpression numberInName(u"\\(\\d+\\)$"_s);  // it stood before the type
        Expect(m.hasMatch() && !numberInName.match(m.captured(u"name")).hasMatch(),
               u"not understood: "_s + text + uR"(; the order is: Name : TYPE (7) upper "Comment")"_s);
        const QString comment = m.captured(u"comment"), number = m.captured(u"number");
        Expect(number.isEmpty() || number.toUShort() != 0, u"a block's number is 1 to 65535: "_s + number);
        return {CheckedName(m.captured(u"name")),
                m.captured(u"type"),
                comment.isEmpty() ? QString() : Unquoted(comment),
                m.hasCaptured(u"upper"),
                m.hasCaptured(u"lower"),
                number.toUShort()};
    }

    void AddController(const QString& text) {
        const THead head = ParseHead(text);
        const int n = project.ControllerCount() + 1;
        Expect(n <= MaxControllers, u"too many controllers"_s);
        Expect(!project.ControllerByName(head.Name), u"a second controller of this name: "_s + head.Name);
        dev = &project.AddDevice(n);
        if (n == 1 && !fixedNumbers.empty()) {
            // A project gives out the numbers above the highest that it has seen.
            dev->SetGlobalId(quint16(*fixedNumbers.rbegin()));
            dev->SetGlobalId(head.Number);
        } else if (head.Number) {
            dev->SetGlobalId(head.Number);
        }
        agr = nullptr;
        dev->SetName(head.Name);
        dev->Comment = head.Comment;
        if (head.Upper) dev->Flags |= fbUpperOnly;
        if (head.Lower) dev->Flags |= fbLowerOnly;
        heads.push_back({dev, int(at), {}, {}});
    }

    void AddBlock(const QString& text, bool aggregate) {
        const THead head = ParseHead(text);
        Expect(dev && (aggregate || agr),
               aggregate ? u"an aggregate needs a controller"_s : u"a block needs an aggregate"_s);
        Expect(aggregate || !head.Type.isEmpty(), u"not understood: "_s + text);
        const TFBKey key = head.Type.isEmpty() ? TFBKey{fkAggregate, 1} : TypeByName(head.Type);
        Expect((key.Kind == fkAggregate) == aggregate && key.Kind != fkController,
               u"no place for this type here: "_s + head.Type);

        TFB* fb;
        if (aggregate) {
            const int n = dev->ChildCount() + 1;
            Expect(n <= MaxAggregates && !dev->AgrByName(head.Name), u"no place for aggregate "_s + head.Name);
            TFBPtr made = CreateRegisteredFB(*dev, {n, 0}, key);
            agr = static_cast<TAgr*>(made.release());
            dev->SetAgr(n, TFBOwner<TAgr>(agr));
            fb = agr;
        } else if (const int n = agr->MemberIndexByName(head.Name); n > 0 && n <= agr->FixedMemberCount()) {
            fb = agr->Member(n);
            Expect(fb->Key() == key, u"the aggregate has made this block itself, of another type: "_s + head.Name);
        } else {
            Expect(!agr->MemberByName(head.Name), u"a second block of this name: "_s + head.Name);
            fb = agr->AddMember(CreateRegisteredFB(*dev, {agr->AgrNo, agr->ChildCount() + 1}, key));
        }
        if (head.Number) fb->SetGlobalId(head.Number);
        fb->InitFields();
        fb->SetName(head.Name);
        fb->Comment = head.Comment;
        if (head.Upper || head.Lower) {
            fb->Flags &= ~(fbUpperOnly | fbLowerOnly);
            fb->Flags |= head.Upper ? fbUpperOnly : fbLowerOnly;
            fb->InitFieldStates();
        }
        heads.push_back({fb, int(at), {}, {}});
    }

    static TFBKey TypeByName(const QString& name) {
        if (const TCatalogueEntry* entry = FindFBRegistrationByName(name)) return entry->Key;
        const QStringList parts = name.split(u'/');
        bool kindOk = false, typeOk = false;
        const TFBKey key{parts[0].toUShort(&kindOk), parts.value(1).toUShort(&typeOk), parts.value(2).toUShort()};
        Expect(kindOk && typeOk, u"no such type: "_s + name);
        return key;
    }

    static int RefNumber(TFB& fb, const QString& name) {
        bool isNumber = false;
        const int n = name.toInt(&isNumber);
        if (isNumber) {
            Expect(n > 0 && n <= 255, u"no such reference: "_s + name);
            Expect(TakesReference(fb, n), Format(u"%s has no reference %s", DescribeFB(&fb), name));
            return n;
        }
        for (int i = 1; i <= fb.RefCount(); ++i)
            if (const TRefInfo* info = fb.RefInfo(i); info && SameText(info->Name, name)) return i;
        throw EError(Format(u"%s has no reference %s", DescribeFB(&fb), name));
    }

    // Carries out the lines of one block that can be carried out now, and takes them off their list.
    template <class Fn>
    void TakeLines(std::vector<TPlaced>& list, const TFB& fb, Fn&& carryOut) const {
        std::erase_if(list, [&](const TPlaced& placed) {
            bool done = false;
            if (placed.FB == &fb) Guard(placed.Line, [&] { done = carryOut(placed); });
            return done;
        });
    }

    // Other blocks name the channels of modules, and what a module is depends on its dispatcher and on that one's port.
    void SetWiring() {
        for (const TFBKind kind : {fkPort, fkDispatcher, fkModule})
            for (const TPlaced& head : heads)
                if (head.FB->Kind == kind) Guard(head.Line, [&] { Wire(*head.FB); });
    }

    void Wire(TFB& fb) {
        TakeLines(references, fb, [this](const TPlaced& r) { return r.FB->Kind != fkPort && SetReference(r); });
        fb.InitRefs();
        TakeLines(definitions, fb, [](const TPlaced& d) {
            d.FB->Define(d.What, d.Text);
            return true;
        });
        TakeLines(fields, fb, [](const TPlaced& f) {
            const bool exists = f.FB->FieldNumberByName(f.What) != 0;  // a grafted field comes later
            if (exists) SetField(f);
            return exists;
        });
        auto* module = dynamic_cast<TFBIO*>(&fb);
        if (!module || !module->Dispatcher) return;
        const int channels = module->Dispatcher->NumberChannels(*module);
        if (module->Channels == 0) module->SetChannels(channels);
        module->Dispatcher->ModuleStarted(*module);
    }

    // A reference may name a field that exists only when others are bound: one that a vector grafts onto its host.
    void SetReferences() const {
        std::vector<TPlaced> left = references, later;
        do {
            for (const TPlaced& r : left) {
                // The inputs of one block keep their order.
                bool set = std::ranges::find(later, r.FB, &TPlaced::FB) == later.end();
                Guard(r.Line, [&] { set = set && SetReference(r); });
                if (!set) later.push_back(r);
            }
            project.InitAllRefs();
            if (!later.empty() && later.size() == left.size())
                Guard(later[0].Line, [&] {
                    const QString& text = later[0].Text;
                    const bool isBlock = bool(project.TextToFBRef(later[0].FB->Device(), text));
                    throw EError(isBlock ? text + u" is a block: name its field, such as XT"_s
                                         : u"nothing is called "_s + text);
                });
            left = std::exchange(later, {});
        } while (!left.empty());
    }

    // Who works another output is another machine, also in the place of one that has gone. And a drive on its old
    // output is the same one; the flag of an aggregate or the link of a program may be anybody's.
    std::optional<bool> WorksAs(const TFB& fb, const TFB& was) const {
        std::optional<bool> same;
        for (const TPlaced& r : references)
            for (int n = 1; r.FB == &fb && n <= was.RefCount(); ++n)
                if (const TRefInfo* info = was.RefInfo(n);
                    info && IsWritingRef(info->Access) && SameText(info->Name, r.What)) {
                    const TFBAddr output = was.Project()->TextToFieldRef(was.Device(), r.Text);
                    if (was.RefAt(n) != output) return false;
                    if (output && fb.Kind == fkUlu) same = true;
                }
        return same;
    }

    bool SetReference(const TPlaced& r) const {
        const int n = RefNumber(*r.FB, r.What);
        QString target = r.Text;
        if (const qsizetype mark = target.lastIndexOf(u'!'); mark >= 0) {
            static const QStringList modes{u"Value"_s, u"None"_s, u"False"_s, u"True"_s};
            const qsizetype mode = modes.indexOf(target.mid(mark + 1).trimmed());
            Expect(mode >= 0 && n <= 16, u"no such trust mode: "_s + target.mid(mark));
            r.FB->StoreRefTrustMode(n, mode);
            target = target.left(mark).trimmed();
        }
        if (target.isEmpty()) return true;
        TDevice* owner = r.FB->Device();
        const TRefInfo* info = r.FB->RefInfo(n);
        const bool block = info && info->Kind == rkFB;
        const TFBAddr a = block ? project.TextToFBRef(owner, target) : project.TextToFieldRef(owner, target);
        if (!a || !(block || a.Field)) return false;
        r.FB->Refs[size_t(n - 1)] = a;
        return true;
    }

    static int FieldNamed(const TFB* fb, const QString& name) {
        const int n = fb->FieldNumberByName(name);
        Expect(n, Format(u"%s has no field %s", DescribeFB(fb), name));
        return n;
    }

    // A state would be lost on the way to the image; only of modules some give the block another shape, which is kept.
    static void SetField(const TPlaced& f) {
        const int n = FieldNamed(f.FB, f.What);
        const TDataType access = f.FB->FieldDataType(n);
        Expect(HasProperty(access, dpStoredSU) || f.FB->Kind == fkModule,
               Format(u"a project does not keep %s (access \"%s\"); set it while the plant runs", f.What,
                      QString::fromUtf16(DataTypeNames[access])));
        SetFieldFromText(*f.FB, n, f.Text);
        // What a template says of the fields that each instance has for itself is what they begin with.
        for (TFB* fb : f.FB->Project()->CalcInstances) {
            auto& instance = static_cast<TDataExample&>(*fb);
            if (instance.Template() == f.FB && instance.IsInstanceField(n)) SetFieldFromText(instance, n, f.Text);
        }
    }

    static void Define(const TPlaced& d) {
        const bool archives = d.What == u"archived";
        if (!archives && d.What != u"unarchived" && d.What != u"transferred") return d.FB->Define(d.What, d.Text);
        TFieldState& state = d.FB->States.at(size_t(FieldNamed(d.FB, d.Text.trimmed()) - 1));
        const bool sends = d.What == u"transferred";
        (sends ? state.Transfer : state.Archive) = sends || archives;
        state.StateFlags |= sends ? 2 : 1;  // the flag is the block's own now, not its type's
    }

    // A setting may have given fields another role, and with it other flags. What the text says of a flag stays.
    static void SetFlagsAnew(TFB& fb) {
        for (int n = 1; n <= int(fb.States.size()); ++n) {
            const TFieldState before = fb.States[size_t(n - 1)];
            fb.InitFieldState(n);
            TFieldState& state = fb.States[size_t(n - 1)];
            if (before.StateFlags & 1) state.Archive = before.Archive;
            if (before.StateFlags & 2) state.Transfer = before.Transfer;
            if (before.StateFlags & 4) state.Level = before.Level;
            state.StateFlags = before.StateFlags;
        }
    }

    // Only now does everything exist that a program may name. The text begins on the line after the word.
    void CompileProgram(const TPlaced& d) const {
        const TCompileResult result = CompileFB(*d.FB);
        if (result.Errors.isEmpty()) return;
        const TPlaced& wrong = ProgramText(d, result.Program);
        const qsizetype line = result.Program ? 0 : wrong.Text.left(std::max(result.ErrStart - 1, 0)).count(u'\n');
        Guard(wrong.Line + 1 + line, [&] { throw EError(result.Errors); });
    }

    // A step has its action and then its conditions, in whatever order they are written.
    const TPlaced& ProgramText(const TPlaced& first, int program) const {
        int conditions = 0;
        for (const TPlaced& d : definitions) {
            if (d.FB != first.FB) continue;
            if (program == 0 ? d.What == u"program" : d.What == u"condition" && ++conditions == program) return d;
        }
        return first;
    }

    TProject& project;
    const QStringList& lines;
    const QString& fileName;
    const TFormerNumbers* former;
    qsizetype at = 0, lineAbove = 0;
    std::set<int> fixedNumbers;
    TDevice* dev = nullptr;
    TAgr* agr = nullptr;
    std::vector<TPlaced> heads, definitions, references, fields;
};

}  // namespace

qint64 WholeNumber(const QString& text, TStorage storage, const std::function<QString(qint32)>& nameOf) {
    bool ok = false;
    qint64 value = text.toLongLong(&ok, 0);
    if (!ok && (text == u"True" || text == u"False")) ok = true, value = text == u"True";
    QStringList names;
    for (qint32 named = 0; nameOf && !ok && named < 256; ++named) {
        const QString name = nameOf(named);
        if (SameText(name, text)) ok = true, value = named;
        if (!name.isEmpty()) names << name;
    }
    Expect(ok,
           u"not a value of this field: "_s + text + (names.isEmpty() ? u""_s : u"; it takes "_s + names.join(u", ")));
    const TFieldValue::TLimits limits = TFieldValue::Limits(storage);
    // A Boolean byte may hold 2, and a Long is written with its sign or without.
    const double max = storage == fdtBool ? 255 : storage == fdtLong ? double(UINT32_MAX) : limits.Max;
    Expect(storage != fdtUnknown && double(value) >= limits.Min && double(value) <= max, u"out of range: "_s + text);
    return value;
}

TFieldValue FieldValueOf(const TFB& fb, int n, const QString& text) {
    const TFieldInfo* info = fb.FldInfoByIndex(n);
    const TStorage storage = info ? info->Storage : fb.FieldStorageKind(n);
    if (storage == fdtStr) return TFieldValue::Of(Unquoted(text));
    if (storage == fdtFB) {
        const TFB* value = fb.Project()->FindFBByPath(text);
        Expect(value || text == u"<Nil>", u"no such block: "_s + text);
        return TFieldValue::Read(fdtFB, &value);
    }
    if (storage == fdtFloat) {
        bool ok = false;
        const float value = text.toFloat(&ok);
        Expect(ok && std::isfinite(value), u"not a number: "_s + text);
        return TFieldValue::Of(fdtFloat, double(value));
    }
    const bool shown = text.startsWith(u'"');
    const qint64 value = WholeNumber(text, storage, [&](qint32 v) {
        const TFieldValue named{storage, quint32(v)};
        const QString name = fb.ValueName(n, named), ident = fb.ValueIdent(n, named);
        return name.isEmpty() || (!shown && !ident.isEmpty()) ? ident : Quoted(name);
    });
    return {storage, quint32(value) & RawMask(storage)};
}

bool TakesReference(TFB& fb, int n) {
    // Some types take references only in pairs, triples or whole routes.
    for (int count = n; fb.RefCount() < n && count <= n + 8; ++count) {
        try {
            fb.SetNRefs(count);
        } catch (const EError&) {
        }
    }
    return fb.RefCount() >= n;
}

QString BuildPlant(TProject& project, const QStringList& lines, const QString& fileName, TBlockLines* places,
                   const TFormerNumbers* former) {
    TBuilder builder(project, lines, fileName, former);
    builder.Build();
    if (places) *places = builder.Places();
    return builder.ProjectName;
}

QString LoadPlantText(TProject& project, const QStringList& lines, const QString& fileName, TBlockLines* places,
                      const TFormerNumbers* former) {
    TProject written;
    written.FileName = fileName;  // a DataLink block without "@link" is named after it
    const QString name = BuildPlant(written, lines, fileName, places, former);
    project.Load(written.Save());
    return name;
}

QString LoadPlant(TProject& project, const QString& fileName, TBlockLines* places) {
    QString name;
    if (fileName.endsWith(u".plant", Qt::CaseInsensitive)) {
        const TFormerNumbers numbers(fileName.chopped(6) + u".QXP"_s);  // the same as in the plant that runs
        name = LoadPlantText(project, ReadLines(fileName), fileName, places, &numbers);
        project.FileName = QFileInfo(fileName).absoluteFilePath();
    } else {
        project.LoadFromFile(fileName);
    }
    return name.isEmpty() ? project.GetName() : name;
}

QString LoadPlantToServe(TProject& project, const QString& fileName, bool simulate, bool lowerLevel,
                         TBlockLines* places) {
    project.SimulateOnSU = !lowerLevel;
    project.SimPrj = simulate;
    project.SettingsMode = 2;  // what people have set stands again, however long the server was off
    project.NodeRole = nrClient;
    const QString name = LoadPlant(project, fileName, places);
    project.NodeRole = nrServer;
    return name;
}

QStringList ReadLines(const QString& fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) throw EPlantText(fileName + u": "_s + file.errorString());
    const QByteArray bytes = file.readAll();
    QStringDecoder decoder(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8));
    const QString text = decoder(bytes);
    if (decoder.hasError()) throw EPlantText(fileName + u": the text is in another code; save it as UTF-8"_s);
    return text.split(QRegularExpression(u"\r?\n"_s));
}

QString WithoutComment(const QString& line) {
    bool quoted = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        if (line[i] == u'"')
            quoted = !quoted;
        else if (line[i] == u'#' && !quoted)
            return line.left(i);
    }
    return line;
}

QString Quoted(QString text) {
    return u'"' + text.replace(u'"', u"\"\""_s) + u'"';
}

QString Unquoted(QString text) {
    Expect(text.size() >= 2 && text.startsWith(u'"') && text.endsWith(u'"'), u"not a text in quotes: "_s + text);
    return text.mid(1, text.size() - 2).replace(u"\"\""_s, u"\""_s);
}
