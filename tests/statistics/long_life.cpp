// Metrics, monitored next hops and address conflicts while interfaces come and go. ARP_TEST_SEED repeats a run,
// ARP_TEST_STEPS makes it longer.

#include "chance.h"
#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "pm_board.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_te.h"
#include "statistics/arp_cor_ipconflict.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

/// What doesn't fit together, or nothing.
std::string Check(ARP_COMP_CB *ctx)
{
    uint32_t metrics = 0;
    for (const uint32_t num : ctx->kpi->num) {
        metrics += num;
    }
    for (const ARP_KPI_IFNET &ifnet : ARP_RBT_Each<&ARP_KPI_IFNET::node>(ctx->kpi->ifnets)) {
        if (!ARP_IFNET_GetIfByIfIndex(ifnet.ifIndex, ctx)) {
            return "metrics of interface " + std::to_string(ifnet.ifIndex) + ", which is gone";
        }
    }
    if (metrics != ctx->kpi->ifnets.count) {
        return "the number of interfaces with metrics";
    }
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_TE_NODE &nextHop : ARP_RBT_Each<&ARP_TE_NODE::node>(vr.teNodes)) {
            const ARP_TBL_KEY key{.IpAddr = nextHop.ipAddr, .VrIndex = vr.vrId, .VrfIndex = nextHop.vrfIndex};
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(nextHop.ifIndex, ctx);
            const ARP_TBL_ENTRY *entry = ifnet ? ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx) : nullptr;
            const bool isKnown = entry && entry->IfIndex == nextHop.ifIndex && entry->DelFlag != 1 &&
                                 entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE &&
                                 !(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID);
            if (isKnown == nextHop.isAlarmed) {
                return isKnown ? "a next hop with an entry and an alarm" : "a next hop without an entry or an alarm";
            }
        }
    }
    const ARP_IP_CONFLICT_BLOCK &conflicts = *ctx->ipConflict;
    return conflicts.tracks.count > 200 || conflicts.traps.count > 80 ? "too much is kept of conflicts" : "";
}

class Life : Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
        for (const uint32_t vrId : {0, 1}) {
            device.Run([&](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(vrId, ctx)->remoteIpConflict = 1; });
        }
        Push(9);
        Push(11);
    }

    void Step()
    {
        const struct {
            int weight;
            void (Life::*happens)();
        } events[] = {{40, &Life::Hear},  {6, &Life::Add},          {5, &Life::Delete}, {8, &Life::Configure},
                      {4, &Life::Fail},   {20, &Life::Monitor},     {15, &Life::Pass},  {5, &Life::Collect},
                      {1, &Life::Change}, {2, &Life::FailSometimes}};
        (this->*Draw(events).happens)();
    }

    Device device{{.partners = {ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_FES}}};
    std::string last;  // what happened

private:
    uint32_t IfIndex()
    {
        return static_cast<uint32_t>(1 + Below(6));
    }

    std::string Address(uint32_t ifIndex)
    {
        return "10.0." + std::to_string(ifIndex) + "." + std::to_string(1 + Below(20));
    }

    void Push(uint8_t type, const board::Bytes &items = {})
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        device.Partner(ARP_COMP_TYPE_LSC)
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(0).U32(0).Raw(items));
    }

    void Hear()
    {
        last = "a host speaks";
        const uint32_t ifIndex = IfIndex();
        const std::string mac = "02:00:00:00:01:0" + std::to_string(Below(4));
        Port(device, ifIndex).Receive(Request({Address(ifIndex), mac}, Address(ifIndex)));
    }

    void Add()
    {
        last = "an interface is made";
        const uint32_t ifIndex = IfIndex();
        device.AddInterface({.address = "10.0." + std::to_string(ifIndex) + ".1/24",
                             .ifIndex = ifIndex,
                             .vrId = Sometimes(4) ? 1u : 0u});
        const std::string name = "Ethernet" + std::to_string(ifIndex);
        device.interfaces.facts[{.ifIndex = ifIndex}][ARP_IFM_ATTR_NAME] = board::Bytes(name.begin(), name.end());
    }

    void Delete()
    {
        last = "an interface or virtual router is deleted";
        if (Sometimes(5)) {
            device.Management().Delete(ARP_SETTING_VR, board::Record(8).U32(0, 1));
        } else {
            device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, IfIndex()));
        }
    }

    void Configure()
    {
        last = "a static host is configured, or no longer";
        const uint32_t ifIndex = IfIndex();
        const settings::StaticHost host{
            .ip = Ip(Address(ifIndex)), .mac = {{2, 0, 0, 0, 1, 9}}, .ifIndex = Sometimes(2) ? ifIndex : 0};
        if (Sometimes(2)) {
            device.Management().Create(ARP_SETTING_STATIC_HOST, host);
        } else {
            device.Management().Delete(ARP_SETTING_STATIC_HOST, host);
        }
    }

    void Fail()
    {
        last = "an interface goes down or comes up";
        Port port(device, IfIndex());
        Sometimes(2) ? port.Down() : port.Up();
    }

    void Monitor()
    {
        last = "traffic engineering speaks";
        const uint32_t ifIndex = IfIndex();
        if (Sometimes(20)) {
            Push(10);
            Push(9);
            Push(11);
            return;
        }
        Push(14, Wire()
                     .U16(Sometimes(3) ? 28 : 27)
                     .U16(24)
                     .U32(5)
                     .U32(Sometimes(4))
                     .U32(0)
                     .U32(Sometimes(5) ? IfIndex() : ifIndex)
                     .U32(Ip(Address(ifIndex)))
                     .U32(0));
    }

    void Pass()
    {
        last = "time passes";
        device.Pass(std::chrono::seconds(Sometimes(10) ? Below(1500) : Below(8)));
    }

    void Collect()
    {
        last = "metrics are collected, or no longer";
        auto &library = device.Part<board::Metrics>();
        library.supportsCounters = !Sometimes(4);
        library.Read(551, "Ethernet" + std::to_string(IfIndex()));
    }

    void Change()
    {
        last = "another board is the primary one for a while";
        device.Board().StopPrimary();
        Hear();
        Delete();
        device.Pass(1s);
        device.Board().BecomePrimary();
        device.Pass(1s);
        Push(9);
        Push(11);
    }

    void FailSometimes()
    {
        last = "the platform refuses something";
        constexpr const char *CALLS[] = {"ZEL_Malloc_F", "ZEL_MsgAlloc_F", "APPTMR_CreateOnceTimer"};
        device.Refuse({.call = CALLS[Below(3)], .skip = static_cast<uint32_t>(Below(10)), .times = 5});
    }

    Engine engine{device};
};

TEST(LongLife, KeepsNothingOfInterfacesThatAreGone)
{
    LiveThrough<Life>(3'000, Check);
}

}  // namespace
