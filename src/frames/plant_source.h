// The plant of a running program: what its connection to the master server brings, as frames see it.
#pragma once

#include "exchange/data_cache.h"
#include "frames/kernel/data_source.h"

class TPlantSource final : public TDataSource {
public:
    using TSessionPtr = TClientDataCache::TSessionPtr;

    // From now on it tells the frames of each session (TTagNotify), and the operator of each order that was lost.
    explicit TPlantSource(TClientDataCache& cache);
    explicit TPlantSource(const TSessionPtr& session) : session(session) {}  // nobody writes to this one
    ~TPlantSource() override {
        if (cache) cache->OnOrdersFailed = {};
    }

    std::function<void(TFB&)> OnShowDetail;  // opens the property form of a block; without one a box says so

    bool IsConnected() const override { return session != nullptr; }
    bool IsSimulation() const override;
    int Find(QStringView path) const override;
    TStorage Kind(int tag) const override { return session->Info(tag).Kind; }
    bool IsWritable(int tag) const override { return cache && session->Info(tag).Writable(); }
    quint32 Version(int tag) const override { return session->Version(tag); }
    TFieldValue Value(int tag) const override { return session->Value(tag); }
    TDateTime Time(int tag) const override { return session->Time(tag); }
    TDateTime PlantTime() const override { return ServerTime > 0 ? TDateTime(ServerTime) : Now(); }

    bool HasProject() const override { return IsConnected(); }
    int FbNumber(QStringView name) const override;
    QString FbName(int number) const override;
    TFBKey FbType(int number) const override;
    QString FieldName(int number, QStringView field) const override;
    QStringList Commands(int number) const override;
    QString Unit(int number) const override;
    void ShowDetail(QStringView fbName) override;
    TProject* Project() const override { return IsConnected() ? &session->Project() : nullptr; }
    const TTagSession* Session() const override { return session.get(); }

private:
    void TellLostOrders(const QString& text);
    void Write(std::span<const TTagWrite> values, std::function<void()> confirmed) override;
    TFB* Block(int number) const { return IsConnected() ? Project()->FBByGlobalId(number) : nullptr; }

    const TSessionPtr& session;
    TClientDataCache* cache = nullptr;
    QObject receiver;  // of answers; none is delivered once the source is gone
};
