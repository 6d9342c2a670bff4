// A workstation's connection to the master server. A thread of its own finds the server, connects, loads the
// project, takes every value once and then follows the changes; after a lost connection it does so again, for as long
// as the program runs. The window thread gets whole sessions, looks into them when it draws, and writes through here.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <thread>

#include <QObject>
#include <QPointer>

#include "exchange/link.h"
#include "exchange/messages.h"
#include "exchange/tag_session.h"

struct TClientOptions {
    QString Project;
    int BasePort = 19020;
    TPeerKind Kind = pkFollows;
    TMsec Refresh{1000};  // between two requests for all values when polling
    QString SearchAddress = u"255.255.255.255"_s;
    quint8 MsgShowMask = 112;  // messages of these levels get their text

    static TClientOptions FromSettings();
};

struct TWriteResult {
    bool Confirmed = false;  // the server has answered; its answer carries no verdict on a value
    QString Problem;         // otherwise a sentence for the operator
};

// Who wants to know how a write ended. Done is called once, by a later event of the window thread and with no lock
// held; not at all when Owner has been destroyed by then.
struct TWriteReply {
    QPointer<QObject> Owner;
    std::function<void(const TWriteResult&)> Done;
};

// What was edited of a block, by the numbers of its fields and references.
struct TFBEdits {
    std::map<int, TFieldValue> Fields;
    std::map<int, TFBAddr> Refs;
};

class TClientDataCache {
public:
    using TSessionPtr = std::shared_ptr<TTagSession>;

    explicit TClientDataCache(TClientOptions options);
    ~TClientDataCache();
    TClientDataCache(const TClientDataCache&) = delete;

    void Start();
    void Stop();  // ends the connection until the next Start

    // ── For the thread that made the cache
    // Called when a connection is complete, and with null when it is lost.
    std::function<void(const TSessionPtr&)> OnSession;
    const TSessionPtr& Session() const { return session; }

    // Called for writes without a reply of their own that the server has not confirmed, and for a failed save. The text
    // is for the operator, a line an order; orders that were lost with the connection come in one call, after
    // OnSession.
    std::function<void(const QString& text)> OnOrdersFailed;

    // These two collect what shall be written, a value in its tag's own kind; a tag that may not be written is left
    // alone.
    void WriteData(int tag, const TFieldValue& value);
    void WriteRef(const TFB& fb, int reference, TFBAddr value);
    // Sends what was collected and returns at once. A write that is not answered in time ends the connection, so that
    // it cannot be carried out later.
    void Send(TWriteReply reply = {});
    void SendFBCommand(TFB& fb, qint32 command, TWriteReply reply = {});

    // A property form was applied: sends its edits and, with save, asks the server to save the project. Nothing is sent
    // when one of them cannot be, or may not be at the present access level; the result names it.
    // Unlike an order, an apply that is not answered in time leaves the connection alone, and with it the form and its
    // edits; the server may then still carry it out.
    void ApplyFBChanges(bool save, const TFB& fb, const TFBEdits& edits, TWriteReply reply);
    int TagOfField(const TFB& fb, int field) const;  // -1: none that may be written
    // Whether the server has told the field's value in this connection. Needs no lock.
    bool HasCome(const TFB& fb, int field) const { return session && session->HasCome(fb, field); }

    // While set, every change of an alarm makes a message, and so does one of its level alone; alarms that stand
    // already make one at once.
    void CollectMessages(bool on);
    std::optional<TMessInfo> ExtractMessage();

private:
    struct TRequest {
        QByteArray Package;
        QString What;  // the name of the last tag in it
        TWriteReply Reply;
        bool MayComeLate = false;
    };
    struct TOutcome {
        TWriteReply Reply;
        TWriteResult Result;
    };
    struct TCall {  // what was asked and is not answered yet
        qint32 Command = 0;
        TMoment Until;
        TMsec Limit{};
    };

    void Publish(const TSessionPtr& s, const QString& masterHost);
    void Deliver(std::vector<TOutcome> outcomes);
    void Enqueue(TWriteReply reply, bool mayComeLate);
    void Refuse(TWriteReply reply, const QString& problem);
    void CollectEdits(const TFB& fb, const TFBEdits& edits);

    // The thread
    void Run();
    bool Connect();
    void Disconnect();
    void Step();
    void Open(qint32 command, QByteArrayView payload, TMsec limit);
    bool Call(qint32 command, QByteArrayView payload, TMsec limit);
    void Close(bool answer);
    TMoment CallEnds() const;
    void TakeRequest();
    TOutcome Fail(TRequest& failed, QStringView text);
    void OnFrame(const TNetFrame& frame);
    void TakeProject(QByteArrayView image);
    void ApplyPackage(QByteArrayView payload);
    quint8 SaysUnsaved() const;  // the last package: a TUnsaved
    void AwaitSaved();
    void TellUnsaved();
    TMoment NextSlice() const;
    void TellStandingAlarms();
    void JudgeStandingAlarms();
    void AddMessages(bool anew = false);

    const TClientOptions options;
    TWaker waker;
    std::atomic<bool> enabled{false}, ending{false}, collecting{false};

    // Of the thread alone
    std::optional<TNetLink> link;
    TSessionPtr live;  // the session that is being filled or followed
    TCall call;
    std::optional<TRequest> request;          // the write that call stands for
    std::deque<TMoment> overdue;              // until when the answers to applies that were given up may still come
    bool answered = false;                    // how the last call ended
    bool ready = false;                       // the server knows that we follow
    bool missed = false, complained = false;  // already in the log
    bool collected = false;                   // messages are being made
    TMoment lastSend, lastSlice;
    bool awaitsSlice = false;       // on a slow line the requests would pile up, and an order wait behind them
    TMoment allBy = Never;          // when every value must have come
    TMoment savedBy = Never;        // when the flag of a save that was asked for must have gone
    bool asksWhetherSaved = false;  // the next slice tells
    TFieldsDataBuff received;
    std::vector<int> alarms;
    struct TTold {
        quint32 Version = 0;
        quint8 Level = 0;
    };
    std::vector<TTold> told;  // by tag: what the last message said
    std::set<int> standing;   // the alarms that are on
    TMoment judgement;        // when their levels are asked for next

    // Between the threads
    std::mutex lock;
    const TTagSession* accepting = nullptr;  // the session whose writes are taken
    std::deque<TRequest> requests;
    TMessList messages;

    // Of the thread that made the cache
    QObject receiver;
    TSessionPtr session;
    TFieldsDataBuff outgoing;
    QString outgoingName, outgoingProblem;  // the last thing collected; why the package cannot be sent

    std::thread thread;
};
