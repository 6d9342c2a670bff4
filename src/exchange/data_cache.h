// The road between a workstation and the master server. A thread of its own finds the server, connects, loads the
// project, takes every value once and then follows the changes; after a lost connection it does so again, for as long
// as the program runs. The window thread gets whole sessions, looks into them when it draws, and writes through here.
#pragma once

#include <functional>
#include <future>
#include <thread>

#include <QObject>

#include "exchange/link.h"
#include "exchange/messages.h"
#include "exchange/tag_session.h"

struct TClientOptions {
    QString Project;
    int BasePort = 19020;
    TPeerKind Kind = pkFollows;
    TMsec Refresh{1000};  // between two questions when polling
    QString SearchAddress = u"255.255.255.255"_s;
    quint8 MsgShowMask = 112;  // messages of these levels get their text

    static TClientOptions FromSettings();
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

    // Collects what shall be written, in the tag's own kind; a tag that may not be written is left alone.
    void WriteData(int tag, const TFieldValue& value);
    void WriteRef(const TFB& fb, int reference, TFBAddr value);
    // Sends it. The answer tells whether the server took it; nobody has to wait for it.
    std::future<bool> Send();

    // A property form was applied: sends what differs between the two copies, and asks the server to save the project.
    bool ApplyFBChanges(bool save, TFB& fb, TFB& edited, TFB& unedited);
    void SendFBCommand(TFB& fb, qint32 command);

    // While set, every change of an alarm makes a message; alarms that stand already make one at once.
    void CollectMessages(bool on);
    std::optional<TMessInfo> ExtractMessage();

private:
    struct TRequest {
        TSessionPtr Session;  // whose tags it means
        QByteArray Package;
        QString What;  // for the log
        std::promise<bool> Done;
    };
    struct TCall {  // what was asked and is not answered yet
        qint32 Command = 0;
        TMoment Until;
        TMsec Limit{};
    };

    void Publish(const TSessionPtr& s, const QString& masterHost);

    // The thread
    void Run();
    bool Connect();
    void Disconnect();
    void Step();
    void Open(qint32 command, QByteArrayView payload, TMsec limit);
    bool Call(qint32 command, QByteArrayView payload, TMsec limit);
    void Close(bool answer);
    void TakeRequest();
    void FinishRequest(bool ok);
    void OnFrame(const TNetFrame& frame);
    void TakeProject(QByteArrayView image);
    void ApplyPackage(QByteArrayView payload);
    void TellStandingAlarms();
    void AddMessages();

    const TClientOptions options;
    TWaker waker;
    std::atomic<bool> enabled{false}, ending{false}, collecting{false};

    // Of the thread alone
    std::optional<TNetLink> link;
    TSessionPtr live;  // the session that is being filled or followed
    TCall call;
    std::optional<TRequest> request;          // the write that call stands for
    bool answered = false;                    // how the last call ended
    bool ready = false;                       // the server knows that we follow
    bool missed = false, complained = false;  // already in the log
    bool collected = false;                   // messages are being made
    TMoment lastSend, lastSlice;
    TFieldsDataBuff received;
    std::vector<int> alarms;
    std::vector<quint32> toldVersions;  // by tag: the value that the last message told

    // Between the threads
    std::mutex lock;
    bool accepting = false;
    std::deque<TRequest> requests;
    TMessList messages;

    // Of the thread that made the cache
    QObject receiver;
    TSessionPtr session;
    TFieldsDataBuff outgoing;

    std::thread thread;
};
