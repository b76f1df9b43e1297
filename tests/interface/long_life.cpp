// Interfaces, VLANs and all that is set on them, configured, heard and deleted in any order. ARP_TEST_SEED repeats a
// run, ARP_TEST_STEPS makes it longer.

#include "chance.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/gateway_users.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// OWN lies among the addresses that Hear draws for hosts, so some hosts claim the device's own
// address; VIRTUAL lies outside them.
const std::string OWN = "192.0.2.1", VIRTUAL = "192.0.2.100";

// Returns the first thing wrong with the VLAN, or an empty string, which Check takes to mean that
// all fits.
std::string CheckVlan(const ARP_VLAN_NODE &vlan, ARP_COMP_CB *ctx)
{
    uint32_t before = 0;
    for (const ARP_PV &pv : ARP_LIST_Each<&ARP_PV::vlanLink>(vlan.pvs)) {
        const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(pv.key.ifIndex, ctx);
        // Starting from 0 and demanding a rise each time rules out index 0, duplicates and a list
        // out of order. The port must also exist in the VLAN's VR, and a search by key must find
        // this very object, not another with the same key.
        if (pv.key.ifIndex <= before || pv.vlan != &vlan || !port || port->VrIndex != vlan.VrId ||
            ARP_PV_GetPV(&pv.key, ctx) != &pv) {
            return "port " + std::to_string(pv.key.ifIndex);
        }
        before = pv.key.ifIndex;
    }
    for (const ARP_VLAN_NODE &sub : ARP_LIST_Each<&ARP_VLAN_NODE::superLink>(vlan.subVlans)) {
        if (sub.SuperVlanId != vlan.VlanID || &sub == &vlan) {
            return "sub-VLAN " + std::to_string(sub.VlanID);
        }
    }
    // The other direction of the check above: a VLAN that names a super VLAN must also hang in a
    // list of sub-VLANs.
    return vlan.SuperVlanId != 0 && !vlan.superLink.Linked() ? "its super VLAN" : "";
}

/// What doesn't fit together, or nothing.
std::string Check(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            const std::string wrong = CheckVlan(vlan, ctx);
            if (!wrong.empty()) {
                return "VLAN " + std::to_string(vlan.VlanID) + " of VR " + std::to_string(vr.vrId) + ": " + wrong;
            }
        }
    }
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.WaitSendNum != 0 && !ifnet.waitSendTimer) {
            return "interface " + std::to_string(ifnet.IfIndex) + " waits for ever to announce itself";
        }
    }
    return "";
}

// One random life of a device. Each Step draws one event and runs it, and the event leaves its
// description in `last`, so that a failed check can be traced to what happened just before.
class Life : Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed) {}

    void Step()
    {
        // The weights add up to 107. Deletions and refusals have 2 each, so the state has time to
        // grow between them.
        const struct {
            int weight;
            void (Life::*happens)();
        } events[] = {{40, &Life::Configure},  {15, &Life::BuildUp}, {15, &Life::Tell}, {20, &Life::Hear},
                      {3, &Life::DetectHosts}, {2, &Life::Delete},   {10, &Life::Pass}, {2, &Life::FailSometimes}};
        (this->*Draw(events).happens)();
    }

    Device device;
    std::string last;  // what happened

private:
    uint32_t IfIndex()
    {
        // One to eight: BuildUp makes VLAN interfaces of 1 and 2 and members of 5 to 8, so the
        // events keep meeting on the same few.
        return static_cast<uint32_t>(1 + Below(8));
    }

    uint32_t Vr()
    {
        return Sometimes(8) ? 1 : 0;
    }

    uint16_t Vlan()
    {
        // 0 and 4095 are no usable VLAN IDs and 4094 is the highest that is. The common values 10
        // and 11 are the VLANs that BuildUp makes.
        constexpr uint16_t RARE[] = {0, 1, 12, 13, 4094, 4095};
        return Sometimes(3) ? RARE[Below(6)] : static_cast<uint16_t>(10 + Below(2));
    }

    uint32_t Address()
    {
        return Sometimes(3) ? Ip(VIRTUAL) : Ip("192.0.2.0") + Below(16);
    }

    board::Bytes MacOfHost()
    {
        // The same two MACs that Hear uses, so that settings and heard packets speak of the same
        // hosts.
        return {2, 0, 0, 0, 0, static_cast<uint8_t>(1 + Below(2))};
    }

    board::Bytes VlanBits()
    {
        // One bit for each of 4096 VLANs: VLAN 10 is bit 2 of byte 1, and 4095 still fits into
        // byte 511. Fewer than three bits are set when a VLAN is drawn twice.
        board::Bytes bits(512);
        for (int i = 0; i < 3; i++) {
            const uint16_t vlanId = Vlan();
            bits[vlanId / 8] |= static_cast<uint8_t>(1 << vlanId % 8);
        }
        return bits;
    }

    void Configure()
    {
        using board::Record;
        // Drawn once and used by many rows. In some rows 0 has a meaning of its own: it turns the
        // virtual address into 0 and the ID of a route policy into ~0.
        const uint32_t on = Below(2), id = Below(3), either = Sometimes(2) ? IfIndex() : 0;
        // The whole table is built on each call though one row is used, so every row takes its
        // random draws. Adding or moving a row therefore changes what a given seed does.
        const struct {
            const char *what;
            uint32_t classId;
            Record record;
        } settings[] = {
            {"the VLAN of an interface", ARP_SETTING_VLANIF, Record().U32(0, IfIndex()).U32(4, Vr()).U16(8, Vlan())},
            {"sub-VLANs", ARP_SETTING_SUPER_VLAN, Record().U32(0, Vr()).U16(4, Vlan()).Raw(6, VlanBits())},
            {"an address pool", ARP_SETTING_SUB_VLAN_ADDRESSES,
             Record(20).U16(0, Vlan()).U32(4, Address()).U32(12, Vr())},
            {"a mux VLAN", ARP_SETTING_MUX_VLAN, Record(12).U32(0, Vr()).U16(4, Vlan()).U16(6, Vlan())},
            {"VLAN settings", ARP_SETTING_VLAN,
             Record().U32(0, Vr()).U16(4, Vlan()).U32(6, on).U32(10, id).U32(14, on)},
            {"fast deletion", ARP_SETTING_IF_VLAN_DELETION,
             Record(9).U32(0, IfIndex()).U8(8, static_cast<uint8_t>(on))},
            {"a MAC on several ports", ARP_SETTING_MULTI_PORT_MAC,
             Record(16).U32(0, Vr()).U16(4, Vlan()).Raw(6, MacOfHost())},
            {"a virtual address", ARP_SETTING_VRRP_ADDRESS,
             Record(16).U32(0, IfIndex()).U8(4, 7).U32(8, Address() * on)},
            {"a load-balancing group", ARP_SETTING_LOAD_GROUP,
             Record(5).U32(0, IfIndex()).U8(4, static_cast<uint8_t>(id))},
            {"its members", ARP_SETTING_LOAD_GROUP_MEMBER,
             Record(6).U32(0, IfIndex()).U8(4, 7).U8(5, static_cast<uint8_t>(id))},
            {"a route policy", ARP_SETTING_IF_VLINK,
             Record(20).U32(0, Vr()).U32(4, IfIndex()).U32(8, id ? id : ~0U).U32(12, 1)},
            {"virtual gateways", ARP_SETTING_VR_VLINK, Record(8).U32(0, Vr()).U32(4, 1)},
            {"VLAN pairs", ARP_SETTING_SUB_QINQ,
             Record(29).U32(4, IfIndex()).U16(12, Vlan()).U16(14, 4095).U16(16, 1).U16(18, Vlan()).U32(24, id)},
            {"untagged frames", ARP_SETTING_MEMBER_UNTAGGED, Record(16).U32(4, IfIndex()).U32(12, id)},
            {"terminated VLANs", ARP_SETTING_IF_VLAN_RANGE, Record(16).U32(0, IfIndex()).U16(4, Vlan()).U16(6, Vlan())},
            {"a static entry", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, Address())
                 .U32(4, Vr())
                 .Raw(12, MacOfHost())
                 .U32(18, either)
                 .U32(22, IfIndex())
                 .U16(26, Vlan())
                 .U32(32, ~0U)},
            {"announcements", ARP_SETTING_IF_ANNOUNCEMENTS,
             Record(16).U32(4, IfIndex()).U32(8, 1 + 2 * on).U32(12, 5 + id)},
        };
        const auto &setting = settings[Below(std::size(settings))];
        // A deletion draws its record afresh, so it may well name something that was never set,
        // and the device must bear that.
        const bool creates = !Sometimes(3);
        last = (creates ? "configured: " : "not configured any more: ") + std::string(setting.what);
        (device.Management().*(creates ? &board::Management::Create : &board::Management::Delete))(setting.classId,
                                                                                                   setting.record);
    }

    void Member(uint32_t port, uint16_t vlanId, uint32_t vrId, int state, bool isMember)
    {
        // The last field packs the VLAN into the upper 12 bits, the state above bit 0 and the
        // membership into bit 0. VLAN 10 with state 3 as a member gives 160 + 6 + 1 = 167.
        device.interfaces.Notify(
            {.type = ARP_IFM_KEY_VLAN, .vlanId = vlanId, .vrId = vrId}, ARP_IFM_ATTR_PV_MEMBER,
            Wire().U32(port).U16(0).U16(static_cast<uint16_t>(vlanId << 4 | state << 1 | isMember)));
    }

    /// A VLAN interface with four ports and a virtual address, whatever became of it.
    void BuildUp()
    {
        last = "a VLAN is built up";
        const auto ifIndex = static_cast<uint32_t>(1 + Below(2));
        // Interface 1 gets VLAN 10 and interface 2 gets VLAN 11; Hear reckons its packets' VLAN in
        // the same way.
        const auto vlanId = static_cast<uint16_t>(9 + ifIndex);
        device.AddInterface({.address = OWN + "/24", .phyType = ARP_IF_VLANIF, .ifIndex = ifIndex});
        device.Management().Create(ARP_SETTING_VLANIF, board::Record().U32(0, ifIndex).U32(4, 0).U16(8, vlanId));
        // Lets the device work off the interface and its VLAN before it is told of the members.
        device.Pass(0ms);
        for (uint32_t port = 5; port <= 8; port++) {
            Member(port, vlanId, 0, ARP_PV_FORWARDING, true);
        }
        device.interfaces.Notify({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                                 Wire().U32(Ip(VIRTUAL)).U8(24).U8(7).U16(0));
        device.Pass(0ms);
    }

    void Tell()
    {
        const uint32_t ifIndex = IfIndex();
        // Draws 3 and 4 both end in the default branch, so membership changes twice as often as
        // each of the others.
        const int change = Below(5);
        last = "interface " + std::to_string(ifIndex) + " changes, " + std::to_string(change);
        switch (change) {
        case 0:
            device.interfaces.SetState(ifIndex, !Sometimes(3));
            break;
        case 1:
            device.interfaces.SetMac(ifIndex, {{2, 0, 0, 0, 1, static_cast<uint8_t>(Below(3))}});
            break;
        case 2:
            device.interfaces.SetAddresses(ifIndex, {OWN + "/24", "192.0.2." + std::to_string(2 + Below(3)) + "/24"});
            break;
        default:
            Member(ifIndex, Vlan(), Vr(), Below(4), !Sometimes(3));
        }
        device.Pass(0ms);
    }

    void Hear()
    {
        last = "a packet";
        // Nothing makes sure that the interface exists at this moment; a packet for one that is
        // gone is part of the test.
        Port port(device, static_cast<uint32_t>(1 + Below(2)));
        const Host host{"192.0.2." + std::to_string(Below(16)),
                        Sometimes(2) ? "02:00:00:00:00:01" : "02:00:00:00:00:02"};
        board::Packet &packet = port.Queue(Sometimes(3) ? Gratuitous(host) : Request(host, OWN));
        packet.Common().vlanOrBdId = 9 + port.ifIndex;
        // Drawn apart from the VLAN, so the frame may name an interface that is no member of it.
        packet.info[MBUF_INFO_LINK].U32(20, IfIndex());
        board::Run();
    }

    void DetectHosts()
    {
        last = "hosts are asked for their gateway, or no more";
        device.Run([&](ARP_COMP_CB *ctx) {
            // Interface 1 may not have been built yet or may be deleted again; then there is
            // nothing to do.
            if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(1, ctx)) {
                ifnet->AuthFlag = ARP_IF_AUTH_VLINK;
                // Both branches of the conditional must have the same type, hence the cast of the
                // second result to void.
                Sometimes(3) ? ARP_VLINK_VIPDETCT_DelInit(ifnet, ctx)
                             : static_cast<void>(ARP_VLINK_VIPDETCT_Init(ifnet, ctx));
                ARP_VLINK_VIPDETCT_ProcPortDetctEn(ifnet, ctx);
            }
            return 0;
        });
    }

    void Delete()
    {
        last = "an interface or virtual router is deleted";
        if (Sometimes(4)) {
            // Only VR 1 can go; VR 0, where BuildUp puts its interfaces, stays for the whole run.
            device.Management().Delete(ARP_SETTING_VR, board::Record(8).U32(0, 1));
        } else {
            // Only management deletes it. The interface manager is not told, so later events may
            // still speak of this interface.
            device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, IfIndex()));
        }
    }

    void Pass()
    {
        last = "time passes";
        // Short waits leave timers pending for the next events; the rare long ones, up to almost
        // 25 minutes, let slow timers run out.
        device.Pass(std::chrono::seconds(Sometimes(10) ? Below(1500) : Below(8)));
        device.TakeSent();
    }

    void FailSometimes()
    {
        last = "the platform refuses something";
        constexpr const char *CALLS[] = {"ZEL_SimpleAlloc_F", "ZEL_MsgAlloc_F", "APPTMR_CreateOnceTimer",
                                         "APPTMR_CreatePeriodTimer"};
        // Only arranges the refusals. They strike calls made in later events, so `last` then names
        // the event that ran into them and not this one.
        device.Refuse({.call = CALLS[Below(4)], .skip = static_cast<uint32_t>(Below(10)), .times = 5});
    }
};

TEST(LongLife, KeepsInterfacesAndVlansTogether)
{
    LiveThrough<Life>(5'000, Check);
}

}  // namespace
