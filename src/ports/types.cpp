#include "ports/types.h"

#include "engine/registry.h"
#include "ports/commutator.h"
#include "ports/controller_link.h"
#include "ports/error_port.h"
#include "ports/file_port.h"
#include "ports/ipx_port.h"
#include "ports/memory_port.h"
#include "ports/modbus_port.h"
#include "ports/modbus_request.h"
#include "ports/null_modem.h"
#include "ports/port_simulator.h"
#include "ports/port_users.h"
#include "ports/serial_port.h"
#include "ports/tcp_port.h"
#include "ports/transport.h"
#include "ports/udp_port.h"

void RegisterPortTypes() {
    RegisterFBTypes<TCOMPort, TCom0Port, TCom1Port, TCom2Port, TCom3Port, TCom4Port, TRS485Port>();
    RegisterFBTypes<TTCPClientPort, TTCP7188Port, TTCPServerPort, TUDPPort, TIPXPort, TTesselPort>();
    RegisterFBTypes<TCrossPort, TFilePort, TErrPort, TPortCommutator, TSavePort, TModBusPort>();
    RegisterFBTypes<TFBEcho, TFBEchoTest, TFBPortMonitor, TPortSimulator, TNolBus, TFBWLink>();
}
