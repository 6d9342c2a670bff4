// The larger checks behind project_check.h. Each takes one block at a time, in the order of the project, and some
// remember the blocks before it.
#pragma once

#include <map>

#include <QHash>

#include "base/format.h"
#include "blocks/check/project_check.h"
#include "engine/original.h"

struct TFindings {
    std::vector<TFinding> List;    // an empty text stands between two kinds
    const TFB* Checked = nullptr;  // whom the next ones concern

    void Tell(const QString& text) { List.push_back({Checked, text}); }
    template <class... T>
    void Add(QStringView pattern, const T&... args) {
        Tell(Format(pattern, args...));
    }
    void Separate() {
        if (!List.empty() && !List.back().Text.isEmpty()) Tell({});
    }
};

// Calls fn(holder, n) for every field. A working copy has no grafted fields, so for those the holder is its block.
template <class Fn>
void ForEachCheckedField(const TFB& fb, Fn&& fn) {
    for (int n = 1; n <= fb.OwnFieldCount; ++n) fn(fb, n);
    const TFB& block = OriginalOf(fb);
    for (int n = block.OwnFieldCount + 1; n <= block.FieldCount(); ++n) fn(block, n);
}

// Whether the upper level gets the value of that field while the link to the controller is up.
bool ValueReachesSU(const TFB& fb, int field);

void CheckReferences(TFB& fb, TFindings& findings);

// A block is known by its full name, by that inside its controller and by its own, and each field by all three. So a
// large project has millions of names: they are kept as hashes, and spelled out only where two hashes meet.
class TNameCheck {
public:
    void operator()(TFB& fb, TFindings& findings);

private:
    enum TForm : quint8 { nfFull, nfRelative, nfBare };
    struct TOwner {
        const TFB* FB;
        quint8 Field;  // 0: the block itself
        TForm Form;

        QString Name() const;
        QString Describe() const;
    };
    void ForgetBelow(const TFB& fb);
    bool Register(quint64 hash, const TOwner& owner, TFindings& findings);  // false after a clash

    QHash<quint64, TOwner> names;
    std::vector<std::pair<quint64, TOwner>> lasting;  // those of controllers and aggregates
};

// A channel of a module has one reader and one writer.
class TChannelCheck {
public:
    void operator()(TFB& fb, TFindings& findings);

private:
    using TChannel = std::pair<const TFB*, int>;
    struct TUser {
        const TFB* FB;
        int Ref;
        const TFB* Container = nullptr;  // through whose field it writes ...
        int Field = 0;

        bool WritesThrough(const TUser& other) const;
    };
    void AddWriter(const TChannel& channel, const TUser& writer, TFindings& findings);

    std::map<TChannel, TUser> readers, writers;
};
