// The users and snooped hosts of VLANs in a random life: everything that can happen to them, with the books checked
// after every step. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it longer.

#include <random>

#include "access/user_items.h"
#include "chance.h"
#include "management/setting_classes.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/relay_users.h"
#include "switch.h"
#include "table/arp_bas_vr.h"
#include "management/command_classes.h"

namespace {

using namespace lab;

constexpr uint16_t VLANS[] = {10, 20, 30};

class Life {
public:
    explicit Life(uint32_t seed) : random(seed)
    {
        Configure();
        device.JoinPorts();
    }

    void Step()
    {
        constexpr void (Life::*EVENTS[])() = {
            &Life::Talk,         &Life::Talk,      &Life::Talk,           &Life::Talk,
            &Life::TellStatic,   &Life::TellUser,  &Life::ForgetUser,     &Life::TellUser,
            &Life::Push,         &Life::TellRelay, &Life::Move,           &Life::Configure,
            &Life::ConfigureEvn, &Life::Pass,      &Life::Snoop,          &Life::ForceForwarding,
            &Life::ReplyFast,    &Life::Trust,     &Life::RunOutOfMemory,
        };
        (this->*EVENTS[Below(std::size(EVENTS))])();
    }

    std::string Check()
    {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const std::string wrong = CheckHosts(ctx);
            return wrong.empty() ? CheckUsers(ctx) : wrong;
        });
    }

    void End()
    {
        device.Allow();
        device.ExpectCleanEnd();
    }

private:
    uint32_t Below(size_t limit)
    {
        return static_cast<uint32_t>(random() % limit);
    }

    uint16_t AnyVlan()
    {
        return VLANS[Below(std::size(VLANS))];
    }

    uint32_t AnyPort()
    {
        return Switch::FIRST_PORT + Below(4);
    }

    Host AnyHost()
    {
        return {"192.0.2." + std::to_string(1 + Below(8)), "02:00:00:00:00:0" + std::to_string(1 + Below(5))};
    }

    void Talk()
    {
        const Host from = AnyHost(), to = AnyHost();
        board::Packet &buffer = Port(device, AnyPort()).Queue(Below(2) ? Reply(from, to) : Request(from, to.ip));
        buffer.Common().vlanOrBdId = AnyVlan();
        board::Run();
    }

    void TellStatic()
    {
        const Host host = AnyHost();
        const ARP_USER_STA_USR user{.id = {.ipAddr = Below(5) ? Ip(host.ip) : 0,
                                           .portIfIndex = Below(2) ? AnyPort() : 0,
                                           .mac = Below(3) ? Mac(host.mac) : ARP_MAC_BROADCAST,
                                           .peVid = Below(4) ? AnyVlan() : uint16_t{0}},
                                    .version = version};
        device.Run([&](ARP_COMP_CB *ctx) {
            Below(3) ? void(ARP_USER_AddStaUsr(&user, ctx)) : void(ARP_USER_DelStaUsr(&user.id, ctx));
            return 0;
        });
    }

    ARP_EUM_USER_ITEM AnyUser()
    {
        const Host host = AnyHost();
        return {.mac = Mac(host.mac),
                .ifIndex = AnyPort(),
                .peVid = AnyVlan(),
                .ipAddr = Ip(host.ip),
                .gateways = {Below(4), 0, Below(4)}};
    }

    void TellUser()
    {
        const ARP_EUM_USER_ITEM item = AnyUser();
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AddOrRenewDynL2Usr(&item, version, ctx); });
    }

    void ForgetUser()
    {
        const ARP_EUM_DEL_USER_ITEM item{.ipAddr = Ip(AnyHost().ip), .peVid = AnyVlan()};
        device.Run([&](ARP_COMP_CB *ctx) {
            return Below(2) ? ARP_USER_DelDynL2Usr(&item, ctx) : ARP_USER_DelRelayUsr(&item, ctx);
        });
    }

    void TellRelay()
    {
        const ARP_EUM_USER_ITEM item = AnyUser();
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AddOrRenewRelayUsr(&item, version, ctx); });
    }

    void Push()
    {
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AgingUsrByVersion(version, ctx); });
        version += Below(2);
    }

    void Move()
    {
        const uint32_t port = AnyPort();
        const uint16_t vlanId = AnyVlan();
        Below(4) ? device.interfaces.JoinVlan(port, vlanId, ARP_PV_FORWARDING)
                 : device.interfaces.LeaveVlan(port, vlanId);
        board::Run();
    }

    void Configure()
    {
        const board::Record settings = board::Record(16)
                                           .U16(4, AnyVlan())
                                           .U16(6, static_cast<uint16_t>(Below(8)))
                                           .U32(8, Below(2))
                                           .U32(12, Below(2));
        Below(5) ? device.Management().Create(ARP_SETTING_INSPECTION, settings)
                 : device.Management().Delete(ARP_SETTING_INSPECTION, settings);
    }

    void ConfigureEvn()
    {
        board::Bytes bitmap(512);
        for (const uint16_t vlanId : VLANS) {
            bitmap[vlanId / 8] |= static_cast<uint8_t>(Below(2) << (vlanId % 8));
        }
        const board::Record vlans = board::Record(524).U32(4, 1 + Below(2)).Raw(12, bitmap);
        const board::Record cache = board::Record(16).U32(4, Below(4) == 0).U32(8, Below(3) * 100).U32(12, Below(2));
        switch (Below(6)) {
        case 0:
            device.Management().Delete(ARP_SETTING_EVN_VLANS, vlans);
            break;
        case 1:
            device.Management().Delete(ARP_SETTING_EVN_HOSTS, cache);
            break;
        case 2:
            device.Management().Act(ARP_COMMAND_RESET_SNOOPED, board::Record(42).U32(4, 1).U16(8, AnyVlan()));
            break;
        case 3:
            device.Management().Create(ARP_SETTING_EVN_VLANS, vlans);
            break;
        default:
            device.Management().Create(ARP_SETTING_EVN_HOSTS, cache);
        }
    }

    /// Creates a setting, or deletes it now and then.
    void Set(uint32_t classId, const board::Record &record)
    {
        Below(4) ? device.Management().Create(classId, record) : device.Management().Delete(classId, record);
    }

    void ForceForwarding()
    {
        board::Record settings = board::Record(32).U16(4, AnyVlan());
        settings.U32(12, Below(2)).U32(16, Below(2)).U32(20, Below(2)).U32(24, Below(3) * 2).U32(28, Ip(AnyHost().ip));
        Set(ARP_SETTING_MFF_VLAN, settings);
        Set(ARP_SETTING_MFF_SERVER, board::Record(12).U16(4, AnyVlan()).U32(8, Ip(AnyHost().ip)));
    }

    void ReplyFast()
    {
        board::Record settings = board::Record(24).U16(4, AnyVlan());
        Set(ARP_SETTING_FAST_REPLY_VLAN, settings.U32(12, Below(2)).U32(16, Below(3) * 100).U32(20, Below(3) * 2));
    }

    /// Packets of a VLAN whose hosts are known tell of some, also of those behind tunnels.
    void Snoop()
    {
        const ARP_VLAN_KEY key{AnyVlan(), 0};
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
            if (!vlan) {
                return 0;
            }
            for (int i = 0; i < 4; i++) {
                const Host host = AnyHost();
                const ARP_USER_MATCH_KEY sender{.ipAddr = Ip(host.ip),
                                                .mac = Mac(host.mac),
                                                .vlanId = key.vlanId,
                                                .tunnelFlag = static_cast<uint8_t>(Below(4) == 0),
                                                .portIfIndex = AnyPort()};
                ARP_SNP_AddHost(vlan, &sender, ctx);
            }
            return 0;
        });
    }

    void Trust()
    {
        const board::Record member = board::Record(10).U32(4, AnyPort()).U16(8, AnyVlan());
        Below(2) ? device.Management().Create(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member)
                 : device.Management().Delete(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member);
    }

    void Pass()
    {
        device.Pass(std::chrono::seconds(Below(100)));
    }

    void RunOutOfMemory()
    {
        device.Refuse({.call = "ZEL_Malloc_F", .skip = Below(20)});
    }

    static std::string CheckHosts(ARP_COMP_CB *ctx)
    {
        const ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
        if (!vr) {
            return "";
        }
        uint32_t inEvns = 0, forced = 0, forcedUsers = 0, fast = 0, fastUsers = 0;
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr->vlans)) {
            const bool isMember = (vlan.VlanAttr & ARP_VLAN_EVN) != 0;
            if (isMember != vlan.evnLink.Linked()) {
                return "a VLAN stands in an EVN without knowing, or knows without standing there";
            }
            const uint32_t users = ARP_USER_GetVlanUsrCnt(0, vlan.VlanID, ctx);
            forcedUsers += vlan.mff ? users : 0;
            fastUsers += vlan.fastReply ? users : 0;
            if (!vlan.snooping) {
                continue;
            }
            uint32_t hosts = 0, conflicts = 0, withMac = 0;
            for (const ARP_SNP_HOST &host : ARP_RBT_Each<&ARP_SNP_HOST::node>(vlan.snooping->hosts)) {
                hosts++;
                conflicts += host.conflict;
                withMac += host.macLink.Linked();
            }
            for (const ARP_SNP_MAC_NODE &mac : ARP_RBT_Each<&ARP_SNP_MAC_NODE::node>(vlan.snooping->macs)) {
                if (mac.hosts.count == 0) {
                    return "a MAC without hosts";
                }
                withMac -= mac.hosts.count;
            }
            if (hosts != vlan.snooping->hostCount || conflicts != vlan.snooping->conflictCount || withMac != 0) {
                return "hosts of a VLAN are miscounted";
            }
            const ARP_SNP_WISH *wishes = vlan.snooping->wishes;
            forced += wishes[ARP_SNP_MFF].isOn ? hosts : 0;
            fast += wishes[ARP_SNP_FAST_REPLY].isOn ? hosts : 0;
            inEvns += wishes[ARP_SNP_EVN].isOn ? hosts : 0;
            if ((wishes[ARP_SNP_MFF].isOn && !vlan.mff) || (wishes[ARP_SNP_FAST_REPLY].isOn && !vlan.fastReply) ||
                (wishes[ARP_SNP_EVN].isOn && !isMember)) {
                return "hosts are kept for a service that ended";
            }
        }
        if (forced != ctx->mff->snoopedHosts || forcedUsers != ctx->mff->dhcpUsers) {
            return "MAC-forced forwarding miscounts: " + std::to_string(ctx->mff->snoopedHosts) + " hosts for " +
                   std::to_string(forced) + ", " + std::to_string(ctx->mff->dhcpUsers) + " users for " +
                   std::to_string(forcedUsers);
        }
        if (fast != ctx->fastReply->snoopedHosts || fastUsers != ctx->fastReply->dhcpUsers) {
            return "fast reply miscounts: " + std::to_string(ctx->fastReply->snoopedHosts) + " hosts for " +
                   std::to_string(fast) + ", " + std::to_string(ctx->fastReply->dhcpUsers) + " users for " +
                   std::to_string(fastUsers);
        }
        return inEvns == ctx->evn->hostCount ? "" : "hosts of EVNs are miscounted";
    }

    static std::string CheckUsers(ARP_COMP_CB *ctx)
    {
        for (const ARP_USER_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_USER_VLAN_NODE::node>(ctx->user->vlans)) {
            uint32_t withGateway = 0;
            for (const ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(vlan.users)) {
                withGateway += user.gatewayNode.parent != nullptr;
            }
            for (const ARP_USER_GW_NODE &gateway : ARP_LIST_Each<&ARP_USER_GW_NODE::link>(vlan.gateways)) {
                if (gateway.users.count == 0) {
                    return "a gateway without users";
                }
                withGateway -= gateway.users.count;
            }
            if (vlan.users.count == 0 || withGateway != 0) {
                return "users of a VLAN are miscounted";
            }
        }
        return ctx->user->relays.count == ctx->user->relayLru.count ? "" : "relay users are miscounted";
    }

    std::mt19937 random;
    Switch device;
    uint32_t version = 1;
};

TEST(LongLife, KeepsTheBooksOfUsersAndHosts)
{
    const uint32_t steps = Setting("ARP_TEST_STEPS", 5'000);
    Life life(Seed());
    for (uint32_t step = 1; step <= steps; step++) {
        life.Step();
        ASSERT_EQ(life.Check(), "") << "at step " << step;
    }
    life.End();
}

}  // namespace
