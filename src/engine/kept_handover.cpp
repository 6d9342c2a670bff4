// How kept values come into a project that has just been started, perhaps another one than they were kept of.
#include <algorithm>

#include <QHash>
#include <QSet>

#include "base/format.h"
#include "base/log.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

std::vector<TBlockName> NamesIn(const TKeptValues& values) {
    std::vector<TBlockName> names;
    for (const TKeptBlock& block : values.Blocks) names.push_back(block.Block);
    return names;
}

QString Written(const QString& name, const TFieldValue& value, const QString& row = {}) {
    return name + u" = "_s + (row.isEmpty() ? value.ToText() : row);
}

class THandover {
public:
    const bool IsKnownText;  // the project says what it said then, but for what a server has saved with it

    THandover(const TKeptValues& from, TProject& to)
        : IsKnownText(std::ranges::count(from.Files, to.FileMark) > 0),
          from(from),
          project(to),
          same(NamesIn(from), NamesOfBlocks(to)) {
        for (const TKeptBlock& block : from.Blocks) before[block.Block.Id] = &block;
    }

    // now: what the project says of one block.
    void GiveSettings(TKeptBlock& now) {
        const TKeptBlock* source = before.value(same.Before(now.Block.Id));
        if (!source) return;
        TellNewName(source->Block, now.Block);
        TFB& fb = *project.FBByGlobalId(now.Block.Id);
        size_t i = 0;
        ForEachSetting(fb, [&](const TFieldInfo& info, void* field) {
            TKeptValue& own = now.Values[i];
            const TKeptValue* kept = Find(*source, i++, own);
            if (!kept) return;
            const TFieldValue value = Decide(fb, info.Number, *kept, own);
            if (value.Kind == fdtFB)
                *static_cast<TFB**>(field) = project.FBByGlobalId(int(value.Raw));
            else
                value.Write(field);
        });
        TByteWriter extra;
        for (; i < now.Values.size(); ++i) {
            const TKeptValue &own = now.Values[i], *kept = Find(*source, i, own);
            const quint32 raw = (kept ? kept->Value : own.Value).Raw;
            extra.Bytes({reinterpret_cast<const char*>(&raw), StorageSize[own.Value.Kind]});
        }
        if (extra.Pos() == 0) return;
        TByteReader file(extra.Data());
        fb.LoadSettingsExtra(file);
    }

    void GiveOrders(const TKeptBlock& block) {
        TFB* fb = project.FBByGlobalId(same.Now(block.Block.Id));
        for (const TKeptValue& order : block.Values) {
            if (!fb || order.Place == TKeptValue::Setting || taken.contains(&order)) continue;
            const bool isTrust = order.Place == TKeptValue::TrustMode;
            TKeptOrders::TPlace place{fb->GlobalId()};
            if (isTrust)
                place.TrustOf = TrustedRef(*fb, order.Name);
            else
                place.Field = fb->FieldNumberByName(order.Name);
            TKeptValue own{.Name = order.Name};
            own.Value = place.TrustOf ? TFieldValue{fdtByte, quint32(fb->PlantTrustMode(place.TrustOf))}
                                      : fb->FieldValue(place.Field);
            if (own.Value.Kind != order.Value.Kind) continue;
            taken.insert(&order);
            const TFieldValue value = Decide(*fb, place.Field, order, own);
            if (isTrust)
                fb->SetRefTrustMode(place.TrustOf, int(value.Raw));
            else
                value.Write(fb->FieldAddr(place.Field));
            project.Orders.Keep(place, own.Said);
        }
    }

    // False when something has found no place.
    bool Tell() {
        for (const TKeptBlock& block : from.Blocks)
            for (const TKeptValue& value : block.Values)
                if (!taken.contains(&value) && !value.Name.isEmpty() && IsEntered(value))
                    homeless << Written(block.Block.Name + u'.' + value.Name, value.Value, value.Row);
        const auto tell = [](const QString& what, const QStringList& names) {
            constexpr qsizetype mostLines = 100;  // of one value each: a system log cuts long ones
            const qsizetype inLine = names.size() / mostLines + 1;
            for (qsizetype i = 0; i < names.size(); i += inLine)
                LogMessage(what + u": "_s + names.mid(i, inLine).join(u", "_s), llWarning);
        };
        tell(u"В проекте нет места для уставок"_s, homeless);
        tell(u"Текст проекта изменился, но остаётся то, что введено людьми"_s, contested);
        tell(u"Сервер стоял дольше трёх минут. Само ничего не запускается, поэтому не возвращается"_s, leftOut);
        return homeless.isEmpty();
    }

private:
    static bool IsEntered(const TKeptValue& kept) {
        return kept.Said.Kind == fdtUnknown ? kept.Value != TFieldValue{kept.Value.Kind} : kept.Value != kept.Said;
    }

    static int TrustedRef(const TFB& fb, const QString& name) {
        constexpr int trustModes = 16;
        for (int ref = 1; ref <= std::min(fb.RefCount(), trustModes); ++ref)
            if (GetRefName(fb, ref) == name) return ref;
        return 0;
    }

    // What lies below a renamed aggregate or controller goes with it.
    void TellNewName(const TBlockName& was, const TBlockName& is) const {
        const qsizetype dot = was.Name.lastIndexOf(u'.');
        const bool sameEnd = SameText(was.Name.mid(dot + 1), is.Name.mid(is.Name.lastIndexOf(u'.') + 1));
        if (SameText(was.Name, is.Name) || (sameEnd && !project.FindFBByPath(was.Name.left(dot)))) return;
        LogMessage(Format(u"%s: раньше этот ФБ назывался %s, его уставки перешли", is.Name, was.Name));
    }

    const TKeptValue* Find(const TKeptBlock& source, size_t place, const TKeptValue& own) {
        if (own.Name.isEmpty()) return nullptr;
        const auto fits = [&own](const TKeptValue& v) { return SameText(v.Name, own.Name); };
        auto found = source.Values.begin() + qsizetype(std::min(place, source.Values.size()));
        if (found == source.Values.end() || !fits(*found)) found = std::ranges::find_if(source.Values, fits);
        if (found == source.Values.end() || found->Value.Kind != own.Value.Kind) return nullptr;
        taken.insert(&*found);
        return &*found;
    }

    // The same block, or the same row of a menu, by its present number. Nothing when it is gone.
    std::optional<TFieldValue> Today(const TFB& fb, int n, const TKeptValue& kept) const {
        if (kept.Row.isEmpty()) return kept.Value;
        const auto block = std::ranges::find(from.Blocks, kept.Row, [](const TKeptBlock& b) { return b.Block.Name; });
        const TFB* chosen = block == from.Blocks.end() ? project.FindFBByPath(kept.Row)
                                                       : project.FBByGlobalId(same.Now(block->Block.Id));
        int number = chosen ? chosen->GlobalId() : 0;
        if (kept.Value.Kind != fdtFB) {
            const QStringList rows = fb.ChoiceRows(n).value_or(QStringList());
            if (rows.join(QString()).isEmpty()) return kept.Value;  // they will come with the first cycle
            const QString row = chosen ? project.GetFullFBName(chosen) : kept.Row;
            // Two lines of text may be alike, and a program may have written them.
            const bool isText = !chosen && block == from.Blocks.end();
            if (isText && (IsKnownText || rows.value(kept.Value.Whole() - 1) == row)) return kept.Value;
            number = int(rows.indexOf(row)) + 1;
        }
        return number > 0 ? std::optional(TFieldValue{kept.Value.Kind, quint32(number)}) : std::nullopt;
    }

    // own: what the project says. It learns what counts as said from now on; the result is what shall stand.
    TFieldValue Decide(const TFB& fb, int n, const TKeptValue& kept, TKeptValue& own) {
        const bool knowsSaid = kept.Said.Kind == own.Value.Kind;
        const TFieldValue text = knowsSaid && IsKnownText ? kept.Said : own.Value;
        own.Said = text;
        if (kept.Value == kept.Said) return text;
        const std::optional<TFieldValue> value = Today(fb, n, kept);
        const auto written = [&] {
            return Written(project.GetFullFBName(&fb) + u'.' + own.Name, value.value_or(kept.Value), kept.Row);
        };
        if (!value) {
            homeless << written();
            return text;
        }
        if (*value == text) {  // an entry stays one when somebody writes it into the text
            if (knowsSaid) own.Said = kept.Said;
            return text;
        }
        if (project.StoodLong && fb.SetsGoing(n, *value)) {
            leftOut << written();
            return text;
        }
        if (knowsSaid && kept.Said != text) contested << Format(u"%s (в проекте %s)", written(), text.ToText());
        return *value;
    }

    const TKeptValues& from;
    TProject& project;
    const TSameBlocks same;
    QHash<int, const TKeptBlock*> before;  // by GlobalId
    QSet<const TKeptValue*> taken;
    QStringList homeless, contested, leftOut;
};

}  // namespace

bool TKeptValues::GiveTo(TProject& project) const {
    THandover handover(*this, project);
    for (const TKeptBlock& block : Blocks) handover.GiveOrders(block);  // the lines of menus are among them
    for (TKeptBlock& block : project.Kept.Blocks) handover.GiveSettings(block);
    project.IsNewBuild = !handover.IsKnownText;
    if (handover.IsKnownText) project.Kept.Files = Files;
    return handover.Tell();
}
