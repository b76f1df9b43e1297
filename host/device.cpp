#include "device.h"

#include <algorithm>
#include <cstdio>

#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"

namespace host {

namespace {

// Classes of the configuration, with the records as their handlers read them.

/// The class that names partners of this type.
uint32_t DeploymentClass(uint32_t type)
{
    switch (type) {
    case ARP_COMP_TYPE_LDM:
    case ARP_COMP_TYPE_FES:
        return ARP_SETTING_NODE_PARTNER;
    case ARP_COMP_TYPE_LLA:
        return ARP_SETTING_BOARD_PARTNER;
    case ARP_COMP_TYPE_L2VPN:
        return ARP_SETTING_PROCESS_PARTNER;
    case ARP_COMP_TYPE_RM:
    case ARP_COMP_TYPE_VSM:
    case ARP_COMP_TYPE_LSC:
    case ARP_COMP_TYPE_NVO3:
    case ARP_COMP_TYPE_DFS:
        return ARP_SETTING_VR_PARTNER;
    default:
        return ARP_SETTING_LR_PARTNER;
    }
}

}  // namespace

uint32_t ParseIp(const std::string &text)
{
    unsigned byte[4] = {};
    std::sscanf(text.c_str(), "%u.%u.%u.%u", &byte[0], &byte[1], &byte[2], &byte[3]);
    return byte[0] << 24 | byte[1] << 16 | byte[2] << 8 | byte[3];
}

Device::Device(const board::Program &program, Plan plan)
    : Instance(program, plan.place), interfaces(*this, Pid(ARP_COMP_TYPE_IFM)), plan(std::move(plan))
{
    Deploy();
}

void Device::Deploy()
{
    board::Database &database = Management().database;
    std::vector<uint32_t> types = {ARP_COMP_TYPE_IFM, ARP_COMP_TYPE_LDM, ARP_COMP_TYPE_LLA};
    types.insert(types.end(), plan.partners.begin(), plan.partners.end());
    for (const uint32_t type : types) {
        AddPartner(type);
    }
    constexpr uint32_t MAIN_BOARD = 0xFFFFFFFF;  // a negative interface group
    database.Put(ARP_SETTING_INTERFACE_GROUP,
                 board::Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, place.pid).U32(16, 1).U32(20, MAIN_BOARD));
    database.Put(ARP_SETTING_PRODUCT, board::Record(65)
                                          .U32(0, 1)   // gratuitous packets when an address comes
                                          .U32(16, 1)  // entries are probed before they age
                                          .U32(20, plan.expireTime)
                                          .U32(24, 100)
                                          .U32(36, plan.productType));
}

board::Record Device::Deployment(uint32_t type, uint32_t number)
{
    const uint32_t pid = Pid(type, number);
    return DeploymentClass(type) == ARP_SETTING_PROCESS_PARTNER ? board::Record(28).U32(0, type).U32(16, pid)
                                                                : board::Record(36)
                                                                      .U32(0, type)
                                                                      .U32(4, pid)
                                                                      .U32(12, place.environment[ZEL_ENV_LR])
                                                                      .U32(20, place.environment[ZEL_ENV_LOCATION]);
}

void Device::AddPartner(uint32_t type, uint32_t number)
{
    partners.insert(type);
    Peer(Pid(type, number));
    Management().Create(DeploymentClass(type), Deployment(type, number));
}

void Device::RemovePartner(uint32_t type, uint32_t number)
{
    Management().Delete(DeploymentClass(type), Deployment(type, number));
}

uint32_t Device::Begin(board::Role role)
{
    if (const uint32_t result = Construct()) {
        return result;
    }
    Board().StartWork(role);
    board::Run();
    return 0;
}

void Device::OpenReceivePipe()
{
    receivePipe = OpenPipe(Pid(ARP_COMP_TYPE_LDM));
    board::Run();
}

void Device::EndVlans(uint32_t ifIndex, uint16_t outer, uint16_t inner)
{
    constexpr uint32_t ONE_TAG = 1, TWO_TAGS = 2;
    Management().Create(ARP_SETTING_SUB_VLAN_TYPE,
                        board::Record(20).U32(0, ifIndex).U32(12, inner ? TWO_TAGS : ONE_TAG));
    Management().Create(ARP_SETTING_IF_BROADCASTS, board::Record(12).U32(0, ifIndex).U32(8, 1));
    board::Record vlans = board::Record(inner ? 29 : 25).U32(4, ifIndex).U16(12, outer).U16(14, outer);
    if (inner) {
        vlans.U16(16, inner).U16(18, inner);
    }
    Management().Create(inner ? ARP_SETTING_SUB_QINQ : ARP_SETTING_SUB_DOT1Q, vlans);
}

uint32_t Device::AddInterface(const Interface &interface)
{
    const uint32_t ifIndex = interface.ifIndex ? interface.ifIndex : nextIfIndex;
    nextIfIndex = std::max(nextIfIndex, ifIndex + 1);
    Management().Create(ARP_SETTING_INTERFACE,
                        board::Record(32)
                            .U32(0, ifIndex)
                            .U32(4, interface.mainIfIndex ? uint32_t{ARP_IF_SUB} : interface.phyType)
                            .U32(8, interface.vrId)
                            .U32(12, interface.vrfIndex));
    if (interface.mainIfIndex) {
        Management().Create(ARP_SETTING_SUB_INTERFACE, board::Record(8).U32(0, ifIndex).U32(4, interface.mainIfIndex));
        EndVlans(ifIndex, interface.outerVlan, interface.innerVlan);
    }
    interfaces.SetMac(ifIndex, interface.mac);
    if (!interface.address.empty()) {
        interfaces.SetAddresses(ifIndex, {interface.address});
    }
    interfaces.SetState(ifIndex, interface.up);
    board::Run();
    return ifIndex;
}

void Device::Notice(uint16_t type, const Wire &value)
{
    if (!partners.contains(ARP_COMP_TYPE_FES)) {
        AddPartner(ARP_COMP_TYPE_FES);
        board::Run();  // until it is known, nobody listens to it
    }
    constexpr uint8_t NOTICE = 23;
    Wire message;
    message.U16(static_cast<uint16_t>(20 + value.size())).U8(0).U8(NOTICE).U32(1).U32(0).U32(0);
    message.U16(type).U16(static_cast<uint16_t>(value.size())).Raw(value);
    Partner(ARP_COMP_TYPE_FES).Send(ARP_MSG_IID(ARP_SUBINTF_FES), message);
}

void Device::Miss(uint32_t ifIndex, const std::string &address)
{
    constexpr uint16_t MISS = 1;
    Notice(MISS, Wire().U32(ParseIp(address)).U32(ifIndex).U32(0).U16(0).U8(0).U8(0).U16(0).U16(0));
}

}  // namespace host
