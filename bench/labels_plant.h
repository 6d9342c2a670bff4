// A plant of a thousand analog points, and the file of a frame with a label for each.
#pragma once

#include "engine/registry.h"
#include "frames/kernel/forms.h"
#include "frames/plant_source.h"

constexpr int aggregates = 10, members = 100;

class TPoint final : public TFBType<TPoint, TFB> {
public:
    float XI = 0;
    TBool XAHH, XALL, XAH, XAL;

    static TTypeDesc Describe() {
        return {{250, 1},
                fbUpperOnly,
                {F<&TPoint::XI>(u"XI"_s, u"Значение"_s, dtStatusSU), F<&TPoint::XAHH>(u"XAHH"_s, u""_s, dtStatusSU),
                 F<&TPoint::XALL>(u"XALL"_s, u""_s, dtStatusSU), F<&TPoint::XAH>(u"XAH"_s, u""_s, dtStatusSU),
                 F<&TPoint::XAL>(u"XAL"_s, u""_s, dtStatusSU)}};
    }
};

struct TLabelsPlant {
    TLabelsPlant() {
        if (static bool isRegistered = false; !std::exchange(isRegistered, true)) {
            RegisterFBType<TAgr>();
            RegisterFBType<TPoint>();
        }
        auto project = std::make_shared<TProject>();
        TDevice& dev = project->AddDevice(1);
        dev.SetName(u"K1"_s);
        QByteArray text = "object F: TForm_TechKadr ClientWidth = 1280 ClientHeight = 1000\n";
        for (int a = 1; a <= aggregates; ++a) {
            auto* agr = static_cast<TAgr*>(CreateRegisteredFB(dev, {a, 0}, {fkAggregate, 1}).release());
            dev.SetAgr(a, TFBOwner<TAgr>(agr));
            agr->InitFields();
            agr->SetName(u"Line"_s + QString::number(a));
            for (int m = 1; m <= members; ++m) {
                auto& point = static_cast<TPoint&>(*agr->AddMember(CreateRegisteredFB(dev, {a, m}, {250, 1})));
                point.InitFields();
                point.SetName(u"P"_s + QString::number(m));
                points.push_back(&point);
                text += "object TDataLabel Left = " + QByteArray::number((m - 1) % 20 * 64) +
                        " Top = " + QByteArray::number(((a - 1) * 5 + (m - 1) / 20) * 20) +
                        " Width = 60 Height = 17 ValueFormat = '0.00' FbName = 'K1.Line" + QByteArray::number(a) +
                        ".P" + QByteArray::number(m) + ' ' + QByteArray::number(point.GlobalId()) + "' end\n";
            }
        }
        session = std::make_shared<TTagSession>(project);
        file = WriteTextForm(ReadTextForm(text + "end"));  // as the designer writes it
    }
    void Step() {
        for (TPoint* p : points) p->XI += 1.1f;
        session->Refresh(0, [](int) {});
    }

    std::vector<TPoint*> points;
    std::shared_ptr<TTagSession> session;
    TPlantSource source{session};
    TDataSourceScope scope{&source};
    QByteArray file;
};
