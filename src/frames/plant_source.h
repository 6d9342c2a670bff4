// The plant of a running program: what its connection to the master server brings, as frames see it.
#pragma once

#include "exchange/data_cache.h"
#include "frames/kernel/binding.h"

class TPlantSource final : public TDataSource {
public:
    explicit TPlantSource(TClientDataCache& cache);  // tells the frames (TTagNotify) of each session from now on

    std::function<void(TFB&)> OnShowDetail;  // opens the property form of a block; without one a box says so

    bool IsConnected() const override { return cache.Session() != nullptr; }
    bool IsSimulation() const override;
    int Find(QStringView path) const override;
    TStorage Kind(int tag) const override { return cache.Session()->Info(tag).Kind; }
    quint32 Version(int tag) const override { return cache.Session()->Version(tag); }
    TFieldValue Value(int tag) const override { return cache.Session()->Value(tag); }
    bool Write(int tag, const TFieldValue& v, bool send) override;

    bool HasProject() const override { return IsConnected(); }
    int FbNumber(QStringView name) const override;
    QString FbName(int number) const override;
    QString FieldName(int number, QStringView field) const override;
    QStringList Commands(int number) const override;
    QString Unit(int number) const override;
    void ShowDetail(QStringView fbName) override;
    TProject* Project() const override { return IsConnected() ? &cache.Session()->Project() : nullptr; }

private:
    TFB* Block(int number) const { return IsConnected() ? Project()->FBByGlobalId(number) : nullptr; }

    TClientDataCache& cache;
};
