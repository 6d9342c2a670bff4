#include "blocks/architecture/architectures.h"

#include "ports/controller_link.h"

TTypeDesc TFBArchNoLow::Describe() {
    return {{fkArchitecture, 1},
            fbUpperOnly,
            {F<&TFBArchNoLow::OutputDelay>(u"OutputDelay"_s, u"Задержка локального вывода при запуске в сканах"_s,
                                           dtTuning)}};
}

void TFBArchNoLow::PresServe() {
    TDevice& controller = *Device();
    controller.IsMaster = true;
    if (controller.Ok && !controller.CanLocalOutput)
        for (int scans = OutputDelay; scans > 0; --scans) controller.ServeAggregates();
    controller.CanLocalOutput = controller.Ok;
}

void TArchGremt::Start() {
    constexpr TFBKey gateway{fkPort, 2}, tcpClient{fkPort, 4}, transport{fkPort, 7};
    channels.clear();
    Device()->ForEachFB([&](const TFB& fb) {
        if (!fb.HasFlag(fbLowerOnly) && (fb.Is(gateway) || fb.Is(tcpClient) || fb.Is(transport)))
            channels.emplace_back(fb.AgrNo, fb.Index);
    });
}

// The link's own port is left out here and not at the start, when the controller may not have met its link yet.
void TArchGremt::PresServe() {
    TDevice& controller = *Device();
    const auto* link = dynamic_cast<const TFBWLink*>(controller.LinkFB());
    bool anyChannel = false, anyConnected = false;
    for (const TFBAddr place : channels) {
        const auto* port = dynamic_cast<const TFBPort*>(controller.FBByAddr(place));
        if (!port || (link && port == link->Port)) continue;
        anyChannel = true;
        anyConnected |= port->Connected == psConnected;
    }
    const bool usesLink = link && !SimulateOnSU();
    const bool linkDown = usesLink && link->Connected != psConnected;
    controller.IsMaster = true;
    controller.NotLink = (usesLink ? linkDown : anyChannel) && !anyConnected;
    controller.CanRemoteOutput = !linkDown;
    controller.CanLocalOutput = controller.Ok;
}

TASCV::TASCV() {
    Calc.Text =
        u"IsMaster        := TRUE;\r\n"
        u"NotLink         := NOT WLink.IsConnected;\r\n"
        u"CanLocalOutput  := DevInited;\r\n"
        u"CanRemoteOutput := NOT NotLink;"_s;
}

TTypeDesc TASCV::Describe() {
    return {{fkArchitecture, 3},
            fbLink | fbInitRefsOnData,
            {FieldAt(u"WasInit"_s, u"Начальные действия выполнены"_s, dtComputed, fdtBool,
                     [](TFB& fb) -> void* { return &fb.Ok; })}};
}
