// A basin that is only a shape: it turns an emptiness into a volume or the other way round, and warns when it is full.
#pragma once

#include "blocks/cement/vessel_shape.h"
#include "engine/fb.h"

class TRawSilo2 final : public TFBType<TRawSilo2, TFBObj> {
public:
    enum TMode : quint8 { noConversion = 1, volumeFromEmptiness = 3, emptinessFromVolume = 5 };

    quint16 ID = 0;
    float DCell = 0, DCon = 0, HBas = 0, TowerDiam = 0, LTube = 0;
    float HWarn = 0, HAlarm = 0;  // as emptiness
    float LCur = 0, Vnet = 0;
    TMode Mode = noConversion;
    TBool Fill, OverFill;

    static TTypeDesc Describe();
    void Constructed() override { Ok = true; }
    void Start() override { shape = {HBas, LTube, DCell, DCon, TowerDiam}; }
    void Serve() override;
    QString CheckConfig() override;

    float VolumeAt(float emptiness) const;
    float LevelByVolume(float volume) const;

private:
    TVesselShape shape;  // as it was at the start
};
