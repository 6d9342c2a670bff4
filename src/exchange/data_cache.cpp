// The half of the window thread; the connection itself is in data_client.cpp.
#include "exchange/data_cache.h"

#include "base/format.h"
#include "exchange/plant_settings.h"

TClientOptions TClientOptions::FromSettings() {
    const TPlantSettings& s = PlantSettings;
    TClientOptions o;
    o.Project = s.Project;
    o.BasePort = s.PartnerPort;
    o.Kind = s.EnableCurrData ? pkFollows : pkPolls;
    o.Refresh = std::chrono::seconds(std::max(s.RefreshInterval, 1));
    o.SearchAddress = s.SearchAddress;
    o.MsgShowMask = s.MsgShowMask;
    return o;
}

TClientDataCache::TClientDataCache(TClientOptions options) : options(std::move(options)) {
    NodeRole = nrClient;
    thread = std::thread([this] { Run(); });
}

TClientDataCache::~TClientDataCache() {
    ending = true;
    waker.Wake();
    thread.join();
    if (session) BindThreadToProject(nullptr);
}

void TClientDataCache::Start() {
    enabled = true;
    waker.Wake();
}
void TClientDataCache::Stop() {
    enabled = false;
    waker.Wake();
}

// Called by the thread; the session reaches its users with their next event.
void TClientDataCache::Publish(const TSessionPtr& s, const QString& masterHost) {
    const auto deliver = [this, s, masterHost] {
        session = s;
        outgoing.Clear();
        SetMasterHost(masterHost);
        BindThreadToProject(s ? &s->Project() : nullptr);
        if (OnSession) OnSession(s);
    };
    QMetaObject::invokeMethod(&receiver, deliver, Qt::QueuedConnection);
}

void TClientDataCache::WriteData(int tag, const TFieldValue& value) {
    if (!session) return;
    Assert(tag >= 0 && tag < session->Count(), Format(u"Тег с индексом %d отсутствует в кэше", tag));
    if (!session->Info(tag).Writable()) return;
    Assert(value.Kind == session->Info(tag).Kind);
    outgoing.AddField(session->Addr(tag), value, Now());
}

void TClientDataCache::WriteRef(const TFB& fb, int reference, TFBAddr value) {
    Assert(reference > 0 && reference <= 255);
    if (session) outgoing.AddRaw(fb.GlobalId(), quint8(reference), value.Raw());
}

std::future<bool> TClientDataCache::Send() {
    TRequest request;
    std::future<bool> done = request.Done.get_future();
    if (session && outgoing.Count() > 0) {
        const int tag = outgoing.Item(outgoing.Count() - 1).Addr.Tag;
        if (tag >= 0) request.What = session->FullName(tag);
        request.Session = session;
        request.Package = outgoing.Pack().toByteArray();
    }
    outgoing.Clear();

    const std::scoped_lock guard(lock);
    if (accepting && !request.Package.isEmpty()) {
        requests.push_back(std::move(request));
        waker.Wake();
    } else {
        request.Done.set_value(false);
    }
    return done;
}

// The edits are collected while nobody changes the blocks, and sent when that lock is free again: the server's answer
// is applied under it.
bool TClientDataCache::ApplyFBChanges(bool save, TFB& fb, TFB& edited, TFB& unedited) {
    if (!session || fb.Project() != &session->Project()) return false;
    {
        const TProjectDataLock locked;
        Assert(edited.GlobalId() == fb.GlobalId() && unedited.GlobalId() == fb.GlobalId());
        const auto [first, count] = session->TagsOf(fb);
        for (int tag = first; tag < first + count; ++tag) {
            const TTagInfo& info = session->Info(tag);
            if (info.Field == 0 || !info.Writable()) continue;
            const TTarget now = edited.Field(info.Field), before = unedited.Field(info.Field);
            Assert(now.Value && before.Value && now.Storage == info.Kind && before.Storage == info.Kind);
            if (!FieldValuesEqual(now.Value, before.Value, info.Kind))
                WriteData(tag, TFieldValue::Read(info.Kind, now.Value));
        }
        if (edited.RefCount() == fb.RefCount() && unedited.RefCount() == fb.RefCount())
            for (int n = 1; n <= fb.RefCount(); ++n)
                if (edited.RefAt(n) != unedited.RefAt(n)) WriteRef(fb, n, edited.RefAt(n));
    }
    if (!Send().get()) return false;
    if (save) {
        WriteData(stSavePrj, TFieldValue::Of(fdtBool, true));
        Send();
    }
    return true;
}

void TClientDataCache::SendFBCommand(TFB& fb, qint32 command) {
    const TFieldInfo* info = fb.CommandFieldInfo();
    if (!info || !session || fb.Project() != &session->Project()) return;
    const auto [first, count] = session->TagsOf(fb);
    for (int tag = first; tag < first + count; ++tag)
        if (session->Info(tag).Field == info->Number) WriteData(tag, {info->Storage, quint32(command)});
    Send();
}

void TClientDataCache::CollectMessages(bool on) {
    collecting = on;
    waker.Wake();
}

std::optional<TMessInfo> TClientDataCache::ExtractMessage() {
    const std::scoped_lock guard(lock);
    if (messages.empty()) return {};
    TMessInfo message = std::move(messages.front());
    messages.pop_front();
    return message;
}
