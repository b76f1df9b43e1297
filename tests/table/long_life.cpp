// A table's whole life in one run: everything that can happen to entries, in any order, with the books checked after
// every step. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it longer.

#include <deque>

#include "bookkeeping.h"
#include "chance.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_limits.h"
#include "lab.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_cyclecheck.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/removal_causes.h"
#include "table/reset.h"
#include "table/validity.h"

namespace {

using namespace lab;

// Draws random events against one device and compares the table with its books after each of them.
// Life owns the device, four interfaces and two ports; Step picks an event by weight, and the
// event notes its name and acts on interfaces, addresses and data drawn at random. The interfaces
// share one network and hosts come from eight addresses, so events keep meeting the entries that
// others left. An event that deletes or readdresses an interface puts things back before it
// returns, so the next one finds four again. The test keeps the latest names and prints them with
// the first mismatch.
constexpr uint16_t VLANS[] = {10, 20};
constexpr int ADDRESSES = 8;  // few, so that they meet

// Choices come from Chance and its seed, so a draw added, removed or moved changes all that follow
// it, and an old seed then tells another story.
class Life : Chance {
public:
    Life(uint32_t seed) : Chance(seed)
    {
        // The interfaces of the VLANs come first, so that interfaces[0] belongs to VLANS[0] and
        // interfaces[1] to VLANS[1]; ReplaceInterface relies on these places.
        for (const uint16_t vlanId : VLANS) {
            AddVlanIf(vlanId);
        }
        for (int i = 0; i < 2; i++) {
            ports.push_back(device.AddInterface({.address = ""}).ifIndex);
            interfaces.push_back(device.AddInterface({.address = "192.0.2.1/24"}).ifIndex);
        }
        Device::Pass(30s);
        for (const uint32_t port : ports) {
            for (const uint16_t vlanId : VLANS) {
                Join(port, vlanId, 1, ARP_PV_FORWARDING);
            }
        }
    }

    void Step()
    {
        struct Event {
            int weight;
            void (Life::*happens)();
        };
        // The weights add up to 1460, so a host is heard in about 27 of 100 steps, while memory
        // gets short in fewer than one.
        constexpr Event EVENTS[] = {
            {400, &Life::Learn},    {40, &Life::LearnFromPeer},  {90, &Life::Redirect},         {100, &Life::Ask},
            {60, &Life::Configure}, {60, &Life::HearStatic},     {30, &Life::BecomeStatic},     {60, &Life::Delete},
            {60, &Life::Queue},     {40, &Life::InterfaceEvent}, {40, &Life::PortEvent},        {60, &Life::Move},
            {30, &Life::Limit},     {30, &Life::Command},        {10, &Life::ReplaceInterface}, {100, &Life::Pass},
            {60, &Life::RunJobs},   {10, &Life::RunOutOfMemory}, {10, &Life::HoldBack},         {30, &Life::Pin},
            {60, &Life::Manage},    {30, &Life::Reset},          {30, &Life::ConfigureOverlay}, {20, &Life::Readdress},
        };
        (this->*Draw(EVENTS).happens)();
    }

    std::string Check()
    {
        return device.Run(CheckBookkeeping);
    }

    void End()
    {
        // Withdraws a refusal of memory that RunOutOfMemory may have left waiting, so it can't
        // strike during the clean-up.
        device.Allow();
        device.ExpectCleanEnd();
    }

    std::string last;  // what happened

private:
    template <class T>
    const T &One(const std::vector<T> &of)
    {
        return of[Below(static_cast<int>(of.size()))];
    }

    ARP_IFNET *Interface(ARP_COMP_CB *ctx)
    {
        // Looked up by index each time: ReplaceInterface deletes interfaces, and a pointer kept
        // from an earlier step could lead to one that is gone.
        return ARP_IFNET_GetIfByIfIndex(One(interfaces), ctx);
    }

    ARP_TBL_KEY Key(uint8_t type = ARP_TBL_TYPE_DYNAMIC)
    {
        return {Ip("192.0.2.10") + Below(ADDRESSES), 0, 0, type};
    }

    /// Any entry on an interface, or null.
    ARP_TBL_ENTRY *Entry(const ARP_IFNET *ifnet)
    {
        // Starts at a random address and type and takes the first entry at or after it in key
        // order, so a hit doesn't need an exact match. Null means that nothing follows, though
        // entries may stand before it.
        const ARP_TBL_KEY from = {Ip("192.0.2.10") + Below(ADDRESSES), 0, 0, static_cast<uint8_t>(Below(9))};
        return ARP_TBL_IF_TREE::AtOrAfter(ifnet->entries, from);
    }

    ARP_TBL_DATA Data(const ARP_IFNET *ifnet)
    {
        ARP_TBL_DATA data{.IfIndex = ifnet->IfIndex, .BridgeID = ifnet->IfVlanID, .FlowId = ARP_NO_FLOW};
        // The MAC is one of three, so that hearing a host again is sometimes a change and
        // sometimes a plain refresh.
        data.MacAddr = {{2, 0, 0, 0, 0, static_cast<uint8_t>(Below(3))}};
        data.ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
        // Hosts of a VLAN's interface sit behind a port, with that VLAN in PeVid or 0; on the
        // other interfaces they have no port, and at times a VLAN alone.
        if (ifnet->IfPhyType == ARP_IF_VLANIF) {
            data.WorkIfIndex = One(ports);
            data.PeVid = Sometimes(2) ? static_cast<uint16_t>(ifnet->IfVlanID) : 0;
        } else if (Sometimes(3)) {
            data.PeVid = VLANS[Below(2)];
        }
        data.UnAgeing = Sometimes(20);
        data.UpdSuppFlag = Sometimes(2);
        data.Source = Sometimes(10) ? 0x2 : 0;
        data.syncFlags = Sometimes(10) ? static_cast<uint8_t>(Below(0x20)) : 0;
        if (Sometimes(10)) {
            constexpr uint8_t TUNNELS[] = {23, 39, 42};
            data.TunnelType = TUNNELS[Below(3)];
            // Three numbers and two destinations give six combinations for each type, so that
            // entries often meet at the same tunnel.
            data.TunnelEncapId = static_cast<uint32_t>(Below(3));
            data.TunnellDstIp = Below(2);
        }
        return data;
    }

    void Hear(ARP_IFNET *ifnet, const ARP_TBL_KEY &key, const ARP_TBL_DATA &data, uint32_t type, ARP_COMP_CB *ctx)
    {
        ARP_TBL_KEY typed = key;
        typed.ArpType = static_cast<uint8_t>(type);
        // An entry that is found gets updated and may turn into the given type; otherwise one is
        // added under that type. The type goes into a copy, as the key belongs to the caller.
        if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx)) {
            ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, type, ctx);
        } else {
            ARP_TABLE_AddBDTable(&typed, ifnet, &data, ctx);
        }
    }

    void Learn()
    {
        last = "a host is heard";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            Hear(ifnet, Key(), Data(ifnet), ARP_TBL_TYPE_DYNAMIC, ctx);
        });
    }

    void LearnFromPeer()
    {
        last = "the backup peer tells of a host";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            const ARP_TBL_KEY key = Key();
            const ARP_TBL_DATA data = Data(ifnet);
            ARP_TABLE_AddOrUpdateBackupTbl(&key, ifnet, &data, ctx);
        });
    }

    void Redirect()
    {
        last = "another device has a host";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            ARP_TBL_KEY key = Key();
            key.CplxType = ARP_TBL_CPLX_SUPP_HOST;
            const uint32_t type = Sometimes(3) ? ARP_TBL_TYPE_CTL : ARP_TBL_TYPE_RD;
            // Added without a lookup, a second type can stand at an address that has an entry
            // already; a later update that makes the types equal then has to leave just one of
            // them.
            if (Sometimes(2)) {
                key.ArpType = static_cast<uint8_t>(type);
                const ARP_TBL_DATA data = Data(ifnet);
                ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);  // beside the entry that is there
            } else {
                Hear(ifnet, key, Data(ifnet), type, ctx);
            }
        });
    }

    void Ask()
    {
        last = "an address is asked for";
        device.Run([&](auto *ctx) {
            const ARP_TBL_KEY key = Key();
            ARP_TABLE_AddFakeTable(&key, Interface(ctx), ctx);
        });
    }

    void Configure()
    {
        last = "a static entry is configured";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            const ARP_TBL_KEY key = Key(ARP_TBL_TYPE_STATIC);
            ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateStaticTable(&key, ifnet, ctx);
            // Null is possible here, since a refusal left by RunOutOfMemory can hit the new entry.
            if (!entry) {
                return;
            }
            // The entry may be an old one, still linked to another interface and port. It is
            // released from them while its data still names them, and untied from its tunnel
            // before the new data overwrites the tunnel fields; only then can it be tied to the
            // new one.
            ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
            const ARP_TBL_DATA data = Data(ifnet);
            ARP_ENTRY_UntieFromTunnel(entry, ctx);
            ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
            ARP_ENTRY_TieToTunnel(entry, ctx);
            entry->FixFlag = static_cast<uint8_t>(Below(4));
            entry->IfIndex = 0;
            // Without this bit the entry has no interface until HearStatic finds its host on one.
            if (entry->FixFlag & ARP_TBL_FIX_INTERFACE) {
                ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
            }
        });
    }

    void HearStatic()
    {
        last = "the host of a static entry is heard";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            const ARP_TBL_KEY key = Key();
            ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
            // Where its host is heard must not move an entry that the configuration binds to an
            // interface, so just the unbound ones go on.
            if (!entry || (entry->FixFlag & ARP_TBL_FIX_INTERFACE)) {
                return;
            }
            const ARP_TBL_DATA data = Data(ifnet);
            Sometimes(2) ? ARP_TABLE_UpdateShortStaticTblWithIf(entry, ifnet, &data, ctx)
                         : ARP_TABLE_UpdateTableWithIf(entry, ifnet, ctx);
        });
    }

    void BecomeStatic()
    {
        last = "a learnt entry is configured";
        device.Run([&](auto *ctx) {
            const ARP_IFNET *ifnet = Interface(ctx);
            ARP_TBL_KEY key = Key();
            ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
            if (!entry) {
                return;
            }
            // Takes MAC, port and VLAN from the learnt entry, so that the configuration agrees
            // with it and the entry can turn static instead of being ended.
            ARP_TBL_ENTRY image = {.key = key, .IfIndex = ifnet->IfIndex, .MacAddr = entry->MacAddr};
            image.WorkIfIndex = entry->WorkIfIndex;
            image.PeVid = entry->PeVid;
            image.FlowId = ARP_NO_FLOW;
            image.FixFlag = static_cast<uint8_t>(Below(4));
            ARP_TABLE_SetStaticByDyn(entry, &image, ctx);
        });
    }

    void Delete()
    {
        last = "an entry is deleted";
        device.Run([&](auto *ctx) {
            ARP_TBL_ENTRY *entry = Entry(Interface(ctx));
            if (!entry || entry->key.ArpType == ARP_TBL_TYPE_IF) {
                return;
            }
            switch (Below(4)) {
            case 0:
                entry->key.ArpType == ARP_TBL_TYPE_STATIC ? ARP_TABLE_DelStaticTable(entry, ctx)
                                                          : ARP_TABLE_DelArpTable(entry, ctx);
                break;
            case 1:
                ARP_TABLE_DelArpTableNoFresh(entry, ctx);
                break;
            case 2:
                ARP_TABLE_ExpireTable(entry, ctx);
                break;
            default:
                ARP_TABLE_DelFirstFakeArp(Sometimes(2) ? Interface(ctx) : nullptr, ctx);
            }
        });
    }

    void Queue()
    {
        last = "an entry waits for the job";
        device.Run([&](auto *ctx) {
            ARP_TBL_ENTRY *entry = Entry(Interface(ctx));
            // Nothing here leaves out an entry that waits already, so queueing it a second time
            // must not upset the books.
            if (entry && !ARP_ENTRY_IsIncomplete(entry)) {
                ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
                ARP_TABLE_LinkTbl2WaitList(entry, Below(2), ctx);
            }
        });
    }

    void InterfaceEvent()
    {
        // Drawn first, so that the number stands in the story of a failure. The values 0 to 10
        // have a case, and 11 falls to the last branch.
        const int event = Below(12);
        last = "interface event " + std::to_string(event);
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            const ARP_TBL_FLUSH_COND flush = {static_cast<uint16_t>(Below(4)), VLANS[Below(2)], 0, 0};
            // The shift by 0, 1 or 2 makes the mask /24, /23 or /22, so it can be wider than the
            // interface's usual network.
            const ARP_IF_IPADDR address = {Ip("192.0.2.1"), 0xFFFFFF00u << Below(3)};
            switch (event) {
            case 0:
                return ARP_TABLE_DelTableByIfnet(ifnet, ARP_TBL_REASON_IF_DOWN, ctx);
            case 1:
                return ARP_TABLE_DelTableUnderIfnetSlowly(ifnet, ctx);
            case 2:
                return ARP_TABLE_DelArpTableByDelIfIp(ifnet, {&address, 1}, ctx);
            case 3:
                return ARP_TABLE_DelTableByIfnetAndType(ifnet, ARP_TBL_TYPE_CTL, ctx);
            case 4:
                return ARP_TABLE_DelTblByEnDistribut(ifnet, ctx);
            case 5:
                return ARP_TABLE_DelTableByFlush(ifnet, VLANS[Below(2)], ctx);
            case 6:
                return ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx);
            case 7:
                // The range covers VLAN 10 and not VLAN 20.
                return ARP_TABLE_DelTblByDot1q(ifnet, 10, 15, ctx);
            case 8:
                return ARP_TABLE_DelByEumMsg(ifnet, ARP_NO_FLOW, ctx);
            case 9:
                return ARP_TABLE_DelTableByVrrpIp(ifnet, Key().IpAddr, ctx);
            case 10:
                ARP_TABLE_TimeoutDynArpByL3IfFlush(ifnet, ctx);
                return;
            default:
                return ARP_TABLE_IF_FlushByCond(ifnet, &flush, ctx);
            }
        });
    }

    void PortEvent()
    {
        last = "a port changes in a VLAN";
        const uint32_t port = One(ports);
        const uint16_t vlanId = VLANS[Below(2)];
        if (Sometimes(4)) {
            device.Run(
                [&](auto *ctx) { return ARP_TABLE_DelTableUnderPort(ARP_IFNET_GetIfByIfIndex(port, ctx), ctx); });
        } else {
            // Joins more often than it leaves, so the ports don't drift out of the VLANs for good.
            Join(port, vlanId, !Sometimes(3), static_cast<uint8_t>(Below(3)));
        }
    }

    void Move()
    {
        last = "a host moves to another port";
        device.Run([&](auto *ctx) {
            ARP_TBL_ENTRY *entry = Entry(Interface(ctx));
            if (!entry || entry->key.ArpType == ARP_TBL_TYPE_IF) {
                return;
            }
            const ARP_PV_KEY key = {One(ports), VLANS[Below(2)]};
            // A host that moves is one that was heard, so a learnt entry of another type turns
            // dynamic first. Such an entry may have had no timer, since control and redirect
            // entries don't age, and is given one below.
            if (entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
                ARP_TABLE_UpdateBDTableType(entry, ARP_TBL_TYPE_DYNAMIC, entry->ifnet, ctx);
            }
            ARP_TABLE_UpdateTableWithPVKey(entry, &key, ctx);
            if (!entry->timer.Running()) {
                ARP_TABLE_UpdateTableTimer(entry, 100, 0, ctx);
            }
        });
    }

    void Limit()
    {
        last = "a limit is set or removed";
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(Sometimes(2) ? One(ports) : One(interfaces), ctx);
            // VLAN 0 stands for the interface as a whole.
            const uint16_t vlanId = Sometimes(2) ? 0 : VLANS[Below(2)];
            if (Sometimes(3)) {
                ARP_IFNET_DelIfTblLimit(ifnet, vlanId, vlanId, ctx);
            } else {
                // From 1 to 30, so the limit can lie below the number of entries already there.
                ARP_IFNET_SetIfTblLimit(ifnet, 1 + Below(30), vlanId, vlanId, 0, ctx);
            }
            ARP_TABLE_SetMaxComponentEntryNum(Sometimes(2) ? 0 : 60, ctx);
        });
    }

    void Command()
    {
        last = "a command removes entries";
        device.Run([&](auto *ctx) {
            switch (Below(4)) {
            case 0:
                return ARP_TABLE_SetDelFlagByType(0, 0xFFFFFFFF, ARP_TBL_TYPE_DYNAMIC, ctx);
            case 1:
                return ARP_TABLE_DelStaticEntryByPort(0, One(ports), VLANS[Below(2)], ctx);
            case 2:
                // Taking away all static entries at once is made rarer than the other commands, or
                // hardly any would be left to meet.
                if (Sometimes(4)) {
                    ARP_TABLE_DelAllStaticTable(0, 0, ctx);
                }
                // A lambda has one return type, so this has to match the other branches, whose
                // calls return an unsigned number.
                return 0u;
            default:
                // At 1800 the check looks at the entries at once; from a lower value it would
                // first let calls pass.
                ctx->table->cycleDelay = 1800;
                return ARP_TABLE_ProcCycleChkTimeout(ctx, 0);
            }
        });
    }

    void ReplaceInterface()
    {
        last = "an interface is deleted and comes back";
        const size_t which = static_cast<size_t>(Below(static_cast<int>(interfaces.size())));
        device.Run([&](auto *ctx) { ARP_IFNET_DelIfnet(ARP_IFNET_GetIfByIfIndex(interfaces[which], ctx), ctx); });
        // Checked here as well, because after the step the new interface is in place and could
        // hide what the deletion left behind.
        EXPECT_EQ(Check(), "") << "after the deletion";
        device.interfaces.Forget(interfaces[which]);
        // The new interface takes the slot of the old one and gets an index of its own. Slots 0
        // and 1 need the binding to their VLAN again, slots 2 and 3 just the address.
        if (which < std::size(VLANS)) {
            interfaces[which] = VlanIf(VLANS[which]);
        } else {
            interfaces[which] = device.AddInterface({.address = "192.0.2.1/24"}).ifIndex;
        }
    }

    void Pass()
    {
        last = "time passes";
        // Mostly under 20 s, now and then up to 1499 s, which is long enough for the timer of a
        // learnt entry to run out.
        Device::Pass(std::chrono::seconds(Sometimes(10) ? Below(1500) : Below(20)));
    }

    void RunJobs()
    {
        last = "the jobs run";
        board::Run();
    }

    void RunOutOfMemory()
    {
        last = "memory gets short";
        // Lets up to 19 allocations through before one is refused, so the failure can strike in
        // the middle of a later event.
        device.Refuse({.call = "ZEL_SimpleAlloc_F", .skip = static_cast<uint32_t>(Below(20))});
    }

    void HoldBack()
    {
        last = "a consumer holds its messages back or goes on";
        device.Partner(ARP_COMP_TYPE_FES).SetFlowControl(Sometimes(2));
        board::Run();
    }

    void Pin()
    {
        last = "an entry is pinned";
        device.Run([&](auto *ctx) {
            ARP_TBL_ENTRY *entry = Entry(Interface(ctx));
            if (entry && entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsIncomplete(entry)) {
                ARP_TABLE_RemoveTableTimer(entry, ctx);
                entry->UnAgeing = 1;
            }
        });
    }

    void Manage()
    {
        const int command = Below(8);
        last = "management changes the configuration, " + std::to_string(command);
        constexpr uint32_t FIELD_VR = 2, FIELD_VRF = 3, FIELD_PORT = 6;
        const board::Bytes mac = {2, 0, 0, 0, 0, static_cast<uint8_t>(Below(3))};
        const uint16_t vlanId = VLANS[Below(2)];
        const uint32_t ifIndex = One(interfaces);
        board::Record entry(40);
        entry.U32(0, Key().IpAddr).Raw(12, mac).U32(18, Sometimes(2) ? ifIndex : 0).U32(32, ARP_NO_FLOW);
        if (Sometimes(2)) {
            entry.U32(22, One(ports)).U16(26, vlanId);
        }
        const board::Record several = board::Record(16).U16(4, vlanId).Raw(6, mac);
        board::Bytes subVlans(512);
        // One bit for each of 4096 VLANs: VLAN 20 is bit 4 of byte 2, as 20 / 8 is 2 and 20 % 8 is
        // 4. The draw sets it or leaves the map empty, so VLAN 20 is put under VLAN 10 or taken
        // out.
        subVlans[VLANS[1] / 8] = static_cast<uint8_t>(Below(2) << VLANS[1] % 8);
        board::Management &management = device.Management();
        const auto batch = [&](board::Operation operation, std::vector<board::Record> records, uint32_t field) {
            management.Send(board::CONFIGURATION, {{.classId = ARP_SETTING_STATIC_HOST,
                                                    .operation = operation,
                                                    .records = std::move(records),
                                                    .marked = {FIELD_VR, field}}});
        };
        switch (command) {
        default:
            management.Create(ARP_SETTING_STATIC_HOST, entry);
            break;
        case 3:
            management.Delete(ARP_SETTING_STATIC_HOST, entry);
            break;
        case 4:
            Sometimes(2) ? management.Create(ARP_SETTING_MULTI_PORT_MAC, several)
                         : management.Delete(ARP_SETTING_MULTI_PORT_MAC, several);
            break;
        case 5:
            // By port, a batch picks out few entries; by VRF it can take far more, so that is
            // drawn less often.
            batch(board::BATCH_DELETE, {entry}, Sometimes(10) ? FIELD_VRF : FIELD_PORT);
            break;
        case 6:
            // The second record carries nothing but the VRF, 0 or 1, at offset 8.
            batch(board::BATCH_SET, {entry, board::Record(40).U32(8, Below(2))}, FIELD_VRF);
            break;
        case 7:
            management.Set(ARP_SETTING_SUPER_VLAN, board::Record().U32(0, 0).U16(4, VLANS[0]).Raw(6, subVlans));
        }
    }

    void ConfigureOverlay()
    {
        const bool isIpv6 = Sometimes(3), isDeleted = Sometimes(3);
        last = isDeleted ? "an overlay host's static entry is deleted" : "an overlay host is configured";
        board::Record entry;
        entry.U32(0, Key().IpAddr).Raw(12, {2, 0, 0, 0, 0, static_cast<uint8_t>(Below(3))});
        if (isIpv6) {
            // In this layout the 32 bytes from 22 reach up to 53, so the interface follows at 54;
            // in the other one it stands at 18.
            entry.U32(18, Below(3)).Raw(22, board::Bytes(32, static_cast<uint8_t>(Below(3)))).U32(54, One(interfaces));
        } else if (Sometimes(2)) {
            // The number at 22 goes with the layout of the rest: with 1 come small numbers at 26,
            // 42 and 46, with 2 a port at 26 and a VLAN at 34.
            entry.U32(18, One(interfaces)).U32(22, 1).U32(26, Below(3)).U32(42, Below(3)).U32(46, Below(3));
        } else {
            entry.U32(18, One(interfaces)).U32(22, 2).U32(26, One(ports)).U32(34, VLANS[Below(2)]);
        }
        board::Management &management = device.Management();
        const uint32_t classId = isIpv6 ? ARP_SETTING_STATIC_IPV6_TUNNEL_HOST : ARP_SETTING_STATIC_DOMAIN_HOST;
        // A deletion draws its own record, so it may name an entry that was never created.
        isDeleted ? management.Delete(classId, entry) : management.Create(classId, entry);
    }

    void Readdress()
    {
        last = "an interface gets other addresses";
        const std::vector<std::string> lists[] = {
            {"192.0.2.1/24"}, {"192.0.2.1/28"}, {"198.51.100.1/24", "192.0.2.1/24"}, {"192.0.2.20/24"}, {}};
        const uint32_t ifIndex = One(interfaces);
        device.interfaces.SetAddresses(ifIndex, lists[Below(std::size(lists))]);
        board::Run();
        EXPECT_EQ(Check(), "") << "before the usual ones are back";
        device.interfaces.SetAddresses(ifIndex, lists[0]);
        board::Run();
    }

    void Reset()
    {
        const int command = Below(10);
        last = "entries are reset or renewed, " + std::to_string(command);
        device.Run([&](auto *ctx) {
            ARP_IFNET *ifnet = Interface(ctx);
            const ARP_VLAN_KEY vlan = {VLANS[Below(2)], 0};
            switch (command) {
            case 0:
                return ARP_TABLE_ResetAllDynTable(0, 0, ctx);
            case 1:
                return ARP_TABLE_ResetAllShortStaticTable(0, Sometimes(2) ? 0 : 0xFFFFFFFF, ctx);
            case 2:
                return ARP_TABLE_ResetTableByIf(ifnet, 0xFFFFFFFF, ctx);
            case 3:
                return ARP_TABLE_ResetBackupTblByIf(ifnet, ctx);
            case 4:
                ARP_TABLE_RenewExpireTime(ctx);
                return;
            case 5:
                ARP_TABLE_FlushArpTblExpireTimeByIfnet(ifnet, ARP_TABLE_TO_MAIN_WHEEL, ctx);
                return;
            case 6:
                ARP_TABLE_ProcByEthTagChg(ifnet, static_cast<uint16_t>(Below(20)), ctx);
                return;
            case 7:
                return ARP_TABLE_ResumeTableBySpoofing(&vlan, ctx);
            case 8:
                return ARP_VLAN_TimeoutDynArpTable(&vlan, ARP_TBL_TIMEOUT_FLUSH, ctx);
            default:
                // Stands in the last branch, because a label after an initialised variable in the
                // same scope wouldn't compile. Null when the draw finds nothing.
                ARP_TBL_ENTRY *entry = Entry(ifnet);
                if (entry) {
                    ARP_TABLE_ResetArpTable(entry, ctx);
                }
            }
        });
    }

    void Join(uint32_t port, uint16_t vlanId, uint8_t add, uint8_t state)
    {
        const ARP_PV_KEY key = {port, vlanId};
        const ARP_PV_MEMBER member = {add, state, 0};
        // Goes through the handler of port messages, so that the entries on the port are dealt
        // with as for a real change; add 0 takes the port out.
        device.Run([&](auto *ctx) { return ARP_PV_ProcPVMsg(&key, &member, ctx); });
    }

    uint32_t VlanIf(uint16_t vlanId)
    {
        // The interface has to exist first, because the setting refers to it by index.
        const uint32_t ifIndex = device.AddInterface({.address = "192.0.2.1/24", .phyType = ARP_IF_VLANIF}).ifIndex;
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = ifIndex, .vlan = vlanId});
        return ifIndex;
    }

    void AddVlanIf(uint16_t vlanId)
    {
        interfaces.push_back(VlanIf(vlanId));
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    std::vector<uint32_t> interfaces, ports;  // first those of the VLANs
};

TEST(LongLife, KeepsTheBooksOfTheTable)
{
    const uint32_t steps = Setting("ARP_TEST_STEPS", 10'000);
    Life life(Seed());
    ASSERT_EQ(life.Check(), "") << "at the start";
    std::deque<std::string> before;
    for (uint32_t step = 1; step <= steps; step++) {
        life.Step();
        before.push_back(life.last);
        // Eight events are kept, the failing one included.
        if (before.size() > 8) {
            before.pop_front();
        }
        const std::string wrong = life.Check();
        if (!wrong.empty()) {
            std::string story;
            for (const std::string &happened : before) {
                story += "\n  " + happened;
            }
            // Leaves the test at the first mismatch, as later checks could go on reporting the
            // same damage; End is then not reached.
            FAIL() << wrong << "\nat step " << step << " after" << story;
        }
    }
    life.End();
}

}  // namespace
