// A link of DataLink: a named set of tags that one program writes and another reads. The writer describes its tags, and
// the reader finds its own among them by name and kind, so each side may have tags that the other lacks.
#pragma once

#include <array>
#include <deque>
#include <exception>

#include <QHash>

#include "blocks/datalink/packet.h"
#include "engine/declare.h"

class TDConf;

enum TDLinkState : quint8 {
    dlNoLink,
    dlConfiguring,  // the description is under way
    dlRequesting,   // the writer's tags have changed
    dlTagsMissing,
    dlKindsDiffer,
    dlOk,
    dlUnknown,
};
extern const TValueNames DLinkStates, DTagStates;

inline bool CarriesValues(TDLinkState state) {
    return state >= dlTagsMissing && state <= dlOk;
}

struct TDTag : TDTagEntry {
    void* Value = nullptr;
};

// What both ends of a port must know, or the writer announces.
struct TDFormat {
    int PacketSize = 1467;
    bool Real48 = false;  // floats travel in the form of controllers without a coprocessor
    bool operator==(const TDFormat&) const = default;
};

class TDLink {
public:
    QString Name;                   // a new one holds from the next TDConf::AddLink on
    const TBool* Enable = nullptr;  // while it is False, no values are sent or taken
    TDLinkState State = dlNoLink;

    TDLink() = default;
    TDLink(const TDLink&) = delete;
    virtual ~TDLink() = default;
    const std::vector<TDTag>& Tags() const { return tags; }
    // The same tags at other addresses leave the link as it is; other tags are described or matched anew.
    void SetTags(std::vector<TDTag> newTags);
    bool Enabled() const { return !Enable || *Enable; }

protected:
    friend class TDConf;
    virtual void TagsChanged() = 0;

    std::vector<TDTag> tags;
    TDConf* owner = nullptr;
    quint32 id = 0;
    TTickTimer timer;  // since its last packet
};

class TDLinkRead final : public TDLink {
public:
    bool DataReceived = false;  // set by each data packet that is taken; whoever asks clears it

    ~TDLinkRead() override;
    QString TagState(size_t i) const;
    QStringList MissingTags() const;  // the writer lacks them, or has them with another kind

    TDLinkState CheckConfig(const TDPage& page, quint32 checksum);
    bool ReadValues(QByteArrayView packet);  // false: it does not fit the description, and nothing was written
    void ClearOffsets();

private:
    // Any other slot is the position of the tag's value in a data packet.
    enum TUnmatchedSlot { Unknown, WrongName, WrongKind };

    void TagsChanged() override;
    bool Contradicts(const TDPage& page) const;
    void Match(const TDPage& page);
    TDLinkState Judge();
    bool Fits(QByteArrayView packet) const;
    template <class Fn>
    void ForEachOwnEntry(const TDPage& page, Fn&& fn) const;

    QHash<QByteArray, size_t> tagByName;
    std::vector<int> tagSlots;
    std::array<std::optional<quint32>, MaxDLinkPages> pageChecksums;  // of the pages that have come
    TDPage writer;                                                    // as the last of them told, without entries
    int slotsEnd = 0;                                                 // where the texts of a data packet begin
    std::vector<int> textSlots;                                       // of all its strings
};

// Writers of one name on one port form a chain, which is one link on the wire. Its first part speaks for all.
class TDLinkWrite final : public TDLink {
public:
    QString ProjectName;

    ~TDLinkWrite() override;
    bool IsFirstPart() const { return !chain.empty(); }
    int StringAreaStart(bool real48) const;  // the size of a data packet without its strings

    // The bodies of the chain's next packets. Tags that do not fit the format throw when they are described.
    QByteArray SendConfig(const TDFormat& format);  // the next page; after the last, the state is dlOk
    QByteArray WriteValues(const TDFormat& format);
    void DescribeAnew();

private:
    friend class TDConf;
    void TagsChanged() override;
    void CheckRoom(const TDFormat& format) const;

    std::vector<TDLinkWrite*> chain;  // in the first part alone, beginning with itself
    std::deque<QByteArray> unsentPages;
    int stringsSent = 0;              // strings that do not fit one packet go in turns
    std::vector<float> finiteValues;  // of each tag; sent where the 48-bit form cannot hold the present one
    std::exception_ptr fault;         // why its last packet could not be built
};
