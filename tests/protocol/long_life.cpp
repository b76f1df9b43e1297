// Packets that wait, hosts that claim our addresses and MACs, and all that ends under them, in any order.
// ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it longer.

#include "chance.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"
#include "statistics/arp_bas_log.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr uint32_t INTERFACES = 4, VRS = 2;

/// What doesn't fit together, or nothing.
std::string Check(ARP_COMP_CB *ctx)
{
    uint32_t queues = 0;
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        queues += ifnet.sndQueue != nullptr;
        for (const ARP_IP_CONFLICT_NODE &conflict : ARP_RBT_Each<&ARP_IP_CONFLICT_NODE::node>(ifnet.ipConflicts)) {
            if (!conflict.timer || conflict.ifIndex != ifnet.IfIndex) {
                return "a conflict that never ends";
            }
        }
    }
    if (queues != ctx->sendQueue->active.count || (queues != 0 && !ctx->sendQueue->timer)) {
        return "queues that nobody sends";
    }
    const ARP_CONFLICT_ALARM *alarms = ctx->log->conflicts;
    if (alarms[0].records.count + alarms[1].records.count != ctx->log->conflictsByKey.count) {
        return "conflicts in one list only";
    }
    return ctx->dupMac->nodes.count == ctx->dupMac->byKey.count ? "" : "duplicate MACs in one list only";
}

class Life : Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        device.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                                settings::ProductItem{.item = settings::ProductItem::CARRIED_VLANS, .value = 8});
    }

    void Step()
    {
        const struct {
            int weight;
            void (Life::*happens)();
        } events[] = {{30, &Life::Ask},       {25, &Life::Hear},         {10, &Life::Set},
                      {5, &Life::BuildUp},    {2, &Life::Delete},        {25, &Life::Pass},
                      {2, &Life::ChangeRole}, {2, &Life::FailSometimes}, {5, &Life::Readdress}};
        (this->*Draw(events).happens)();
    }

    Device device;
    std::string last;  // what happened

private:
    uint32_t IfIndex()
    {
        return static_cast<uint32_t>(1 + Below(INTERFACES));
    }

    static uint32_t VrOf(uint32_t ifIndex)
    {
        return ifIndex % VRS;
    }

    void BuildUp()
    {
        const uint32_t ifIndex = IfIndex();
        last = "interface " + std::to_string(ifIndex) + " is built up";
        constexpr uint8_t TYPES[] = {1, ARP_IF_VLANIF, ARP_IF_SUB, ARP_IF_VBDIF};
        device.AddInterface(
            {.address = "192.0.2.1/24", .phyType = TYPES[Below(4)], .ifIndex = ifIndex, .vrId = VrOf(ifIndex)});
        device.Pass(0ms);
    }

    void Readdress()
    {
        const uint32_t ifIndex = IfIndex();
        last = "interface " + std::to_string(ifIndex) + " has another address, MAC or state";
        switch (Below(3)) {
        case 0:
            device.interfaces.SetAddresses(ifIndex, {"192.0.2." + std::to_string(1 + Below(3)) + "/24"});
            break;
        case 1:
            device.interfaces.SetMac(ifIndex, {{2, 0, 0, 0, 0, static_cast<uint8_t>(1 + Below(3))}});
            break;
        default:
            device.interfaces.SetState(ifIndex, !Sometimes(3));
        }
        device.Pass(0ms);
    }

    void Set()
    {
        last = "settings change";
        const uint32_t ifIndex = IfIndex();
        device.Management().Set(
            ARP_SETTING_PRODUCT_ITEM,
            settings::ProductItem{.item = settings::ProductItem::SHORT_LIVES, .value = Sometimes(2)});
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(VrOf(ifIndex), ctx);
            if (!vr) {
                return;
            }
            vr->BcstSndMax = static_cast<uint16_t>(Below(3) * 15);
            vr->DupMacEnable = !Sometimes(4);
            vr->constSendRate = static_cast<uint16_t>(Below(3) * 5);
            ARP_ConstantSend_SetEnable(vr, Sometimes(2), ctx);
            if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
                ifnet->SubIfVlanType = static_cast<uint8_t>(Below(3));
                ifnet->PktSndRate = static_cast<uint16_t>(Below(3) * 7);
                ifnet->HWMCFlag = Sometimes(8);
            }
            const uint16_t pe = static_cast<uint16_t>(10 + Below(3));
            const ARP_QINQ_MATCH range{.peFirst = pe,
                                       .peLast = static_cast<uint16_t>(pe + Below(3)),
                                       .ceFirst = static_cast<uint16_t>(Below(2)),
                                       .ceLast = static_cast<uint16_t>(Below(2) * 40)};
            ARP_QINQ_IFNET *pairs = ARP_QINQ_IFNET_GetIfnetByIfKey(&ifIndex, ctx);
            if (!Sometimes(3)) {
                ARP_QINQ_AddQinqMatch(ifIndex, 0, range, ctx);
            } else if (pairs && ARP_QINQ_MATCH_TREE::First(pairs->matches)) {
                const ARP_QINQ_MATCH first = *ARP_QINQ_MATCH_TREE::First(pairs->matches);
                ARP_QINQ_DeleteQinqMatch(pairs, first, ctx);
            }
        });
    }

    void Ask()
    {
        last = "packets that may wait";
        const uint32_t ifIndex = IfIndex();
        for (int count = Below(30); count > 0; count--) {
            device.Run([&](ARP_COMP_CB *ctx) {
                ARP_PKT_HDR packet;
                ARP_PACKET_Build(&packet, ARP_OP_REQUEST, Ip("192.0.2.0") + static_cast<uint32_t>(Below(9)),
                                 Ip("192.0.2.1"), {}, {{2}});
                ARP_LINK_INFO link{.uiIfIndex = ifIndex,
                                   .uiVrId = VrOf(ifIndex),
                                   .uiFlowId = ARP_NO_FLOW,
                                   .ucSendFlags = static_cast<uint8_t>(Below(8)),
                                   .ucSendType = static_cast<uint8_t>(Below(11)),
                                   .ucPayloadLen = 4};
                return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx);
            });
        }
    }

    void Hear()
    {
        last = "packets";
        Port port(device, IfIndex());
        for (int count = 1 + Below(8); count > 0; count--) {
            const Host host{"192.0.2." + std::to_string(Below(6)), "02:00:00:00:00:0" + std::to_string(1 + Below(5))};
            port.Queue(Sometimes(2) ? Gratuitous(host) : Request(host, "192.0.2." + std::to_string(Below(6))));
        }
        board::Run();
    }

    void Delete()
    {
        last = "an interface or virtual router is deleted";
        if (Sometimes(3)) {
            device.Management().Delete(ARP_SETTING_VR, board::Record(8).U32(0, static_cast<uint32_t>(Below(VRS))));
        } else {
            device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, IfIndex()));
        }
        board::Run();
    }

    void Pass()
    {
        last = "time passes";
        device.Pass(Sometimes(20)  ? std::chrono::minutes(Below(12))
                    : Sometimes(3) ? std::chrono::seconds(Below(9))
                                   : std::chrono::milliseconds(Below(120)));
        device.TakeSent();
        device.Part<board::Packets>().TakeSent();
        device.Journal().Take();
    }

    void ChangeRole()
    {
        last = "the board steps down and becomes primary again";
        device.Board().StopPrimary();
        board::Run();
        Sometimes(2) ? Ask() : Pass();
        device.Board().BecomePrimary();
        board::Run();
    }

    void FailSometimes()
    {
        last = "the platform refuses something";
        constexpr const char *CALLS[] = {
            "ZEL_Malloc_F",           "ZEL_SimpleAlloc_F", "ZEL_MsgAlloc_F", "APPTMR_CreateOnceTimer",
            "Qmb_SmoothSpeed_Create", "FM_Alarm",          "MBUF_Send_fl",   "MBUF_CreateForControlPacket_fl"};
        device.Refuse({.call = CALLS[Below(8)], .skip = static_cast<uint32_t>(Below(10)), .times = 5});
    }
};

TEST(LongLife, EndsWhatWaitsAndWhatIsFoughtOver)
{
    LiveThrough<Life>(800, Check);
}

}  // namespace
