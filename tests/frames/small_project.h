// A real project with its tags, for what lists tags or reads blocks itself: K1.Mill.Level and K1.Mill.Flow.
#pragma once

#include "engine/declare.h"
#include "frames/plant_source.h"
#include "support/bench.h"

class TSmallProject {
public:
    struct TGauge final : TFBType<TGauge, TFB> {
        float XT = 0, XI = 0, Inner = 0;
        QString Note;

        static TTypeDesc Describe() {
            return {{251, 1},
                    fbUpperOnly,
                    {F<&TGauge::XT>(u"XT"_s, u"Текущее значение"_s, dtStatusSU),
                     F<&TGauge::XI>(u"XI"_s, u"Значение для архива"_s, dtStatusSU),
                     F<&TGauge::Inner>(u"Inner"_s, u"Промежуточный результат"_s, dtComputed),
                     F<&TGauge::Note>(u"Note"_s, u"Примечание"_s, dtStatusSU)}};
        }
    };

    TSmallProject() {
        bench->Dev.SetName(u"K1"_s);
        for (TGauge* gauge : {&Level, &bench->Add<TGauge>(u"Flow"_s)})
            for (const int n :
                 {TGauge::FieldNo<&TGauge::XT>(), TGauge::FieldNo<&TGauge::XI>(), TGauge::FieldNo<&TGauge::Note>()}) {
                gauge->States[size_t(n - 1)].Transfer = true;
                gauge->States[size_t(n - 1)].Archive = n == TGauge::FieldNo<&TGauge::XI>();
            }
        Connect(true);
    }
    void Connect(bool on) {
        session = on ? std::make_shared<TTagSession>(std::shared_ptr<TProject>(bench, &bench->Project)) : nullptr;
        NotifyTags(on);
    }

private:
    std::shared_ptr<TBench> bench = std::make_shared<TBench>();
    std::shared_ptr<TTagSession> session;
    TPlantSource source{session};
    TDataSourceScope scope{&source};

public:
    TGauge& Level = bench->Add<TGauge>(u"Level"_s);
};
