#include "ports/controller_link.h"

#include "base/log.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "ports/link_records.h"

namespace {

constexpr int linkChunk = 1450;       // of one write; no further record is begun beyond it
constexpr int linkRecordSize = 1578;  // the longest record that either side must be able to take
const QString linkReceiveError = u"WLink Receive Error. Disconnect."_s;

}  // namespace

TTypeDesc TFBWLink::Describe() {
    using T = TFBWLink;
    return {{fkLink, 1},
            fbNoFlags,
            {F<&T::Period>(u"Period"_s, u"Минимальный промежуток между посылками"_s, dtTuning),
             F<&T::Connected>(u"Connected"_s, u"Состояние соединения НУ и СУ"_s, dtComputedBoth).Names(PortStates),
             F<&T::IsConnected>(u"IsConnected"_s, u"Соединены ли НУ и СУ"_s, dtComputedBoth),
             F<&T::MaxNoSend>(u"MaxNoSend"_s, u"Максимальный промежуток между передачами"_s, dtTuning),
             F<&T::MaxNoRecv>(u"MaxNoRecv"_s, u"Максимальный промежуток между приёмами данных"_s, dtTuning)},
            {PortRef<&T::Port>()}};
}

void TFBWLink::Start() {
    constexpr int forOnlineLink = 1;
    Assert(Device());
    IsConnected = false;
    Connected = psConnecting;
    CloseLink();
    Ok = true;
    streamMask = Device()->GetStreamMask(forOnlineLink);
    sinceLinked.Start();
}

void TFBWLink::CloseLink() {
    if (Connected == psClosed) return;
    Connected = psClosed;
    Ok = false;
    unsent.Cut(0);
    if (!Port) return;
    Port->DiscardInput();
    Port->Close();
}

// A controller with another project, or none at all, would fill the log with every attempt.
bool TFBWLink::Disconnect(const QString& why) {
    if (std::exchange(toldReason, why) != why) ShowEngineMessage(why);
    CloseLink();
    return false;
}

void TFBWLink::PresServe() {
    if (SimulateOnSU() || FBOnlyOnUpperLevel(this)) {
        Connected = psConnected;
        Device()->ClearChangeFlags();
    } else {
        bool finished = true;
        if (!Guarded(u"TFBWLink.PreServe Exception", this, [&] { finished = Exchange(); })) CloseLink();
        if (Connected == psConnected)
            sinceLinked.Start();
        else if (sinceLinked.Elapsed() >= MaxNoRecv)
            DropOrders();
        if (!finished) return;
    }
    Ok = Connected != psClosed;
    IsConnected = Connected == psConnected;
}

// Kept until the controller is back, an order would start a drive hours after it was given.
void TFBWLink::DropOrders() {
    Device()->ForEachFB([this](TFB& fb) {
        if (!fb.HasFlag(fbCommandsChanged) || !fb.RunsElsewhere()) return;
        auto* unit = dynamic_cast<TFBObj*>(&fb);
        if (!unit || unit->Command == 0) return;
        fb.Flags &= ~fbCommandsChanged;
        unit->Command = 0;
        LogMessageFmt(llWarning, u"%s: нет связи с НУ, команда отброшена", Project()->GetFullFBName(&fb));
    });
}

bool TFBWLink::Exchange() {
    if (!Port) {
        CloseLink();
        return true;
    }
    FollowOnlineLimit();
    if (Port->Connected == psConnecting) {
        Port->Advance();
        return true;
    }
    if (Port->Connected != psConnected) {
        CloseLink();
        Port->Open();
        return true;
    }
    const bool fresh = Connected == psClosed;
    if (fresh) BeginConnection();
    if (fresh || periodTimer.Elapsed() > Period) Send();
    if (Port->Connected != psConnected || !Receive()) return false;
    return noRecvTimer.Elapsed() < MaxNoRecv || Disconnect(u"WLink Timeout. Hard disconnect."_s);
}

// The controller sizes its buffers by this limit when a connection begins.
void TFBWLink::FollowOnlineLimit() {
    const int limit = Device()->QxcMaxOnlineData;
    if (limit != onlineLimit && Connected != psClosed)
        Disconnect(Format(u"WLink QxcMaxOnlineData NOT Equal. Disconnect. Old=%d New=%d", onlineLimit, limit));
    onlineLimit = limit;
}

void TFBWLink::BeginConnection() {
    for (TTickTimer* timer : {&periodTimer, &noSendTimer, &noRecvTimer}) timer->Start();
    Connected = psConnecting;
    firstPass = true;
    resumeAt = {};
    unparsed.clear();
    Device()->ForEachFB([](TFB& fb) {
        if (!FBOnlyOnUpperLevel(&fb)) MarkForFirstPass(fb);
    });
    WriteServiceRecord(unsent, lcOpened, Device()->QxcCrc32);
}

// ── Sending

void TFBWLink::Send() {
    const bool done = CollectChanges();
    if ((done && firstPass) || (unsent.Pos() == 0 && noSendTimer.Elapsed() >= MaxNoSend))
        WriteServiceRecord(unsent, std::exchange(firstPass, false) ? lcFirstPassDone : lcKeepAlive, Device()->QxcCrc32);
    if (unsent.Pos() == 0) return;
    periodTimer.Start();
    noSendTimer.Start();
    const QByteArray queued = unsent.Data(), chunk = queued.left(linkChunk);
    const int sent = Port->Write(chunk);
    if (Port->Connected != psConnected) return;
    if (sent != chunk.size())
        ShowEngineMessage(Format(u"WLink send overflow. Planning sended=%d Actual sended=%d", chunk.size(), sent));
    unsent.Cut(0);
    unsent.Bytes(queued.mid(sent));
}

// Goes on where the last call stopped, so that busy blocks at the front cannot starve the others. True when the end of
// the controller was reached.
bool TFBWLink::CollectChanges() {
    const TWalkPlace began = std::exchange(resumeAt, {});
    if (!Walk(began, {MaxAggregates + 1})) return false;
    Walk({}, began);
    return true;
}

// Asks the aggregate once for all its members, and not FBOnlyOnUpperLevel for each: this runs in every cycle.
bool TFBWLink::Walk(TWalkPlace from, TWalkPlace until) {
    for (TWalkPlace at = from; at < until; at = {at.Agr + 1}) {
        TAgr* agr = Device()->Agr(at.Agr);
        TFB* head = at.Agr == 0 ? static_cast<TFB*>(Device()) : agr;
        if (!head || (agr && agr->HasFlag(fbUpperOnly))) continue;
        for (const int last = agr ? agr->ChildCount() : 0; at.Member <= last && at < until; ++at.Member) {
            TFB* fb = at.Member == 0 ? head : agr->Member(at.Member);
            if (!fb || fb->HasFlag(fbUpperOnly) || !fb->HasFlag(LinkMarks)) continue;
            if (unsent.Pos() >= linkChunk) {
                resumeAt = at;
                return false;
            }
            WriteFB(*fb);
        }
    }
    return true;
}

void TFBWLink::WriteFB(TFB& fb) {
    if (fb.Index > MaxLinkMember) {  // its address would name another block
        fb.Flags &= ~LinkMarks;
        if (!std::exchange(toldOfHighMember, true))
            ShowEngineMessage(
                Format(u"WLink: ФБ с номером больше %d не передаются на НУ: %s", MaxLinkMember, DescribeFB(&fb)));
        return;
    }
    // Extra data goes only while the controller's buffer has room for the longest that it may be.
    const int longestOnline = onlineLimit + LinkHeaderSize + int(sizeof(quint16));
    constexpr int bufferMargin = 1024;
    const bool room = unsent.Pos() + onlineLimit <= std::max(longestOnline, linkChunk) + bufferMargin;
    WriteBlockRecord(unsent, fb, streamMask, room ? std::max(longestOnline, linkRecordSize) : 0);
}

// ── Receiving

bool TFBWLink::Receive() {
    const QByteArray piece = Port->Read(linkRecordSize - int(unparsed.size()));
    if (Port->Connected != psConnected) return false;
    if (piece.isEmpty()) return true;
    unparsed += piece;
    // The padding lets a record that is too short be read to its end, so that the message can tell by how much.
    const QByteArray padded = unparsed.leftJustified(linkRecordSize, '\0');
    TByteReader in(padded);
    qsizetype start = 0;
    while (start + LinkHeaderSize <= unparsed.size()) {
        in.Seek(start);
        const int length = in.U16();
        Assert(length >= LinkHeaderSize, Format(u"Запись длиной %d", length));
        if (length > linkRecordSize) return Disconnect(linkReceiveError);
        if (start + length > unparsed.size()) break;
        if (!ReceiveRecord(in, start, length)) return false;
        start += length;
    }
    unparsed.remove(0, start);
    noRecvTimer.Start();
    return true;
}

bool TFBWLink::ReceiveRecord(TByteReader& in, qsizetype start, int length) {
    const quint16 code = in.U16();
    if (length != LinkServiceSize || code < lcOpened || code > lcFirstPassDone)
        return ReceiveFB(in, start, length, code);
    if (const qint32 checksum = in.I32(); checksum != Device()->QxcCrc32)
        return Disconnect(Format(u"WLink QxCrc32 NOT Equal. Disconnect. Received Crc32=%d Our Side FDevice^.QxCrc32=%d",
                                 checksum, Device()->QxcCrc32));
    if (code == lcKeepAlive || code == lcKeepAlive2) {
        Connected = psConnected;
        toldReason.clear();
    }
    return true;
}

bool TFBWLink::ReceiveFB(TByteReader& in, qsizetype start, int length, quint16 address) {
    TFB* fb = Device();
    if (address != 0) {
        TAgr* agr = Device()->Agr(address > MaxLinkMember ? address >> LinkMemberBits : AgrNo);
        const int member = address & MaxLinkMember;
        fb = !agr || member > agr->ChildCount() ? nullptr : member == 0 ? agr : agr->Member(member);
    }
    if (!fb) return Disconnect(linkReceiveError);
    bool whole = false;
    if (!Guarded(u"TFBWLink.ReceiveFB Exception", fb,
                 [&] { whole = ReadBlockRecord(in, start + length, *fb, streamMask); })) {
        CloseLink();
        return false;
    }
    return whole ||
           Disconnect(Format(u"TFBWLink.ReceiveFB FBID=$%.4x %s Pos <> StartPos+Size Pos=%d StartPos=%d Size=%d",
                             address, Project()->GetFullFBName(fb), in.Pos(), start, length));
}
