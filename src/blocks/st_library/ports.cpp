// Programs that talk through a port by themselves. Their strings hold one character for each byte.
#include "base/arithmetic.h"
#include "blocks/st_library/library.h"
#include "ports/controller_link.h"

namespace {

TFBPort& PortArg(TStCall& call) {
    return BlockArg<TFBPort>(call, 1);
}

void DisconnectPort(TStCall& call) {
    if (auto* link = dynamic_cast<TFBWLink*>(call.FB(1)))
        link->CloseLink();
    else
        PortArg(call).Close();
}

void SendPort(TStCall& call) {
    const QByteArray bytes = To1251(call.Str(2));
    call.Ret(Narrow<quint16>(bytes.size()) == 0 ? 0 : PortArg(call).Write(bytes));
}

void RecvPort(TStCall& call) {
    constexpr int longest = 255;
    const QByteArray bytes = PortArg(call).Read(longest);
    call.SetStr(2, From1251(bytes));
    call.Ret(qint32(bytes.size()));
}

}  // namespace

TStRows PortProcedures() {
    const QString module = u"QXSTPort"_s, data = u"Передаваемые данные"_s;
    const TStParam port{rkFB, u"Port"_s, u"ФБ порт"_s, pmRef, fkPort},
        portOrLink{rkFB, u"APort"_s, u"ФБ порт или WLink"_s, pmRef, fkTypeGroup, grLinksAndPorts};
    return {
        TStRow(11, u"Disconnect"_s, module, u"Выполнить Disconnect"_s, rkNone, {portOrLink}, DisconnectPort),
        TStRow(63, u"Connect"_s, module, u"Стартовать выполнение Connect"_s, rkNone, {port},
               [](TStCall& call) { PortArg(call).Open(); }),
        TStRow(64, u"Connecting"_s, module, u"Соединить. Если соединено, то TRUE"_s, rkBool, {port},
               [](TStCall& call) { call.Ret(PortArg(call).EnsureConnected()); }),
        TStRow(65, u"SendPort"_s, module, u"Стартовать посылку данных в порт"_s, rkInt,
               {port, {rkStr, u"Str"_s, data, pmValue}}, SendPort),
        TStRow(66, u"RecvPort"_s, module, u"Принять данные из порта"_s, rkInt, {port, {rkStr, u"Str"_s, data}},
               RecvPort),
    };
}
