// The door from the frames to the forms: while it lives, an element's item "Детальная информация" opens the window of
// its block, and all such windows hear when the link is lost. A program with frames makes one beside its TPlantSource.
#pragma once

#include <QCoreApplication>

#include "forms/detail.h"
#include "frames/plant_source.h"

class TDetailDoor {
public:
    TDetailDoor(TPlantSource& source, TClientDataCache& cache) : source(source) {
        source.OnShowDetail = [this, &cache](TFB& fb) {
            if (!access) access = std::make_shared<TPlantAccess>(cache);
            // By an event of its own: the element that asks may be gone long before the form is closed.
            QTimer::singleShot(0, qApp, [plant = access, &fb] { ShowDetail(plant, fb); });
        };
    }
    ~TDetailDoor() {
        source.OnShowDetail = {};
        CloseMonitorForms();
        Close();
    }
    TDetailDoor(const TDetailDoor&) = delete;

private:
    void Close() {
        if (const TPlantAccessPtr old = std::exchange(access, nullptr)) old->Lose();
    }

    TPlantSource& source;
    TPlantAccessPtr access;                              // to the present session, once somebody has asked
    const TTagNotify notify{[this](bool) { Close(); }};  // a new session means another project too
};
