#include "ports/ipx_port.h"

#include <cerrno>

#include "base/format.h"

namespace {

quint64 IPXNumber(const QString& text, int digits) {
    const bool hex = std::ranges::all_of(text, [](QChar c) { return c.unicode() < 128 && isxdigit(c.unicode()); });
    Assert(hex && text.size() <= digits, u"Неверный IPX адрес: "_s + text);
    return text.toULongLong(nullptr, 16);
}

}  // namespace

TIPXAddress ParseIPXAddr(QString text, quint16 defaultSocket) {
    TIPXAddress address{.Socket = defaultSocket};
    if (text.contains(u':')) {
        address.Network = quint32(IPXNumber(text.section(u':', 0, 0), 8));
        text = text.section(u':', 1);
    }
    if (text.contains(u'/')) {
        const QString socket = text.section(u'/', 1);
        address.Socket = quint16(IPXNumber(socket.mid(socket.startsWith(u'$')), 4));
    }
    address.Node = IPXNumber(text.section(u'/', 0, 0), 12);
    return address;
}

TIPXAddressPair ParseIPXAddrPair(const QString& text, bool swap, quint16 defaultSocket) {
    constexpr quint64 everyNode = 0xFFFF'FFFF'FFFF;
    const TIPXAddress first = ParseIPXAddr(text.section(u',', 0, 0), defaultSocket);
    TIPXAddressPair pair{{first.Network, 0, first.Socket}, first};
    if (text.contains(u',')) {
        pair = {first, ParseIPXAddr(text.section(u',', 1), defaultSocket)};
        if (swap) std::swap(pair.Own, pair.Partner);
    }
    if (pair.Partner.Node == 0) pair.Partner.Node = everyNode;
    return pair;
}

TTypeDesc TIPXPort::Describe() {
    return {{fkPort, 6},
            fbNoFlags,
            {F<&TIPXPort::IPXAddr>(u"IPXAddr"_s, u"IPX адрес ([свой,]чужой)"_s, dtEditor),
             F<&TIPXPort::InvLowAddr>(u"InvLowAddr"_s, u"На НУ поменять адреса местами"_s, dtEditor),
             F<&TIPXPort::ServerMode>(u"ServerMode"_s, u"Ответ по адресу запроса"_s, dtEditor)}};
}

void TIPXPort::Open() {
    Close();
    ParseIPXAddrPair(IPXAddr, false, COMPort);
    throw EError(::Format(u"Ошибка открытия сокета %d", EAFNOSUPPORT));
}
