#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/arp_bas_deploy_cfg.h"
#include "statistics/arp_bas_stat.h"

namespace {

using board::Record;
using lab::Device;

constexpr uint32_t ARP = 119, PID = 0x770001;

struct Naming {
    uint32_t classId;
    Record record;
    bool added, leaves;  // with the record's deletion
};

std::ostream &operator<<(std::ostream &out, const Naming &naming)
{
    return out << std::hex << "class " << naming.classId << " type " << naming.record.U32(0);
}

Record Component(uint32_t cid)
{
    return Record().U32(0, cid).U32(4, ARP_COMP_TYPE_LDM).U32(40, PID);
}

TEST(Deployment, TellsWhoseStatusCounts)
{
    Device device;
    const std::set<uint32_t> &followed = device.Board().subscribed;
    const Naming namings[] = {
        {ARP_SETTING_NODE_PARTNER, Record().U32(0, ARP_COMP_TYPE_FES).U32(4, PID).U32(16, 3), true, true},
        {ARP_SETTING_LR_PARTNER, Record().U32(0, ARP_COMP_TYPE_RBS).U32(4, PID), true, true},
        {ARP_SETTING_LR_PARTNER, Record().U32(0, ARP_COMP_TYPE_RM).U32(4, PID), false,
         false},  // serves a VR, no logical router
        {ARP_SETTING_LR_PARTNER, Record().U32(4, PID), false, false},
        {ARP_SETTING_VR_PARTNER, Record().U32(0, ARP_COMP_TYPE_RM).U32(4, PID).U32(16, 5), true, true},
        {ARP_SETTING_BOARD_PARTNER, Record().U32(0, ARP_COMP_TYPE_LLA).U32(4, PID).U32(20, 1), true, true},
        {ARP_SETTING_BOARD_PARTNER, Record().U32(0, ARP_COMP_TYPE_LLA).U32(4, PID).U32(20, 2), false,
         false},  // of another board
        {ARP_SETTING_PROCESS_PARTNER, Record().U32(0, ARP_COMP_TYPE_L2VPN).U32(16, PID), true, true},
        {ARP_SETTING_PARTNER_COMPONENT, Component(0x51), true, true},
        {ARP_SETTING_NODE_PARTNER, Record().U32(0, ARP_COMP_TYPE_LDM).U32(4, PID).U32(16, 3), true,
         false},  // until its last id goes
    };
    for (const Naming &naming : namings) {
        SCOPED_TRACE(naming);
        EXPECT_EQ(device.Management().Create(naming.classId, naming.record), 0u);
        EXPECT_EQ(followed.contains(PID), naming.added);
        EXPECT_EQ(device.Management().Delete(naming.classId, naming.record), 0u);
        EXPECT_EQ(followed.contains(PID), naming.added && !naming.leaves);
    }
    device.ExpectCleanEnd();
}

TEST(Deployment, APacketDelivererStaysUntilItsLastComponentGoes)
{
    Device device;
    const auto isKnown = [&] {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_Partner_GetItemByPid(PID, ctx) != nullptr; });
    };
    for (const uint32_t cid : {0x51, 0x52}) {
        device.Management().Create(ARP_SETTING_PARTNER_COMPONENT, Component(cid));
    }
    device.Management().Delete(ARP_SETTING_PARTNER_COMPONENT, Component(0x51));
    EXPECT_TRUE(isKnown());
    device.Management().Delete(ARP_SETTING_VR_PARTNER, Record().U32(0, ARP_COMP_TYPE_LDM).U32(4, PID));
    EXPECT_TRUE(isKnown());
    EXPECT_TRUE(device.Board().subscribed.contains(PID));  // or its pipe is refused when it comes back
    device.Management().Delete(ARP_SETTING_PARTNER_COMPONENT, Component(0x52));
    EXPECT_FALSE(isKnown());
}

TEST(Deployment, IsFollowedFromTheStartOfWorkOn)
{
    Device device({.starts = false});
    ASSERT_EQ(device.Construct(), 0u);
    EXPECT_TRUE(device.Board().subscribed.empty());
    device.Board().StartWork();
    EXPECT_TRUE(device.Board().subscribed.contains(Device::Pid(ARP_COMP_TYPE_IFM)));
}

TEST(Deployment, SaysSoWhenThereIsNoRoomForAPartner)
{
    Device device;
    device.Refuse({.call = "ZEL_Malloc_F"});
    EXPECT_NE(device.Management().Create(ARP_SETTING_LR_PARTNER, Record().U32(0, ARP_COMP_TYPE_RBS).U32(4, PID)), 0u);
    EXPECT_FALSE(device.Board().subscribed.contains(PID));

    board::Endpoint &tunnels = device.Peer(Device::Pid(ARP_COMP_TYPE_NVO3));
    const Record partner = Record().U32(0, ARP_COMP_TYPE_NVO3).U32(4, tunnels.Id());
    device.Refuse({.call = "ZEL_Malloc_F", .skip = 1});  // what is kept of its service
    EXPECT_NE(device.Management().Create(ARP_SETTING_VR_PARTNER, partner), 0u);
    EXPECT_EQ(device.Management().Create(ARP_SETTING_VR_PARTNER, partner), 0u);
    board::Run();
    EXPECT_FALSE(tunnels.TakeSent().empty());
}

/// A component that serves interface groups whose interfaces are in the database already.
struct Groups : testing::Test {
    static constexpr uint32_t GROUP = 7, OTHER_GROUP = 8, PORT_GROUP = 3;
    static constexpr uint32_t COUNT = 513;  // more than one reading gives

    Device device;
    board::Database &stored = device.Management().database;

    Groups()
    {
        for (uint32_t ifIndex = 1; ifIndex <= COUNT; ifIndex++) {
            stored.Put(ARP_SETTING_INTERFACE, Record(32).U32(0, ifIndex).U32(4, 1).U32(16, GROUP));
        }
        stored.Put(ARP_SETTING_INTERFACE, Record(32).U32(0, 1000).U32(16, OTHER_GROUP));
        stored.Put(ARP_SETTING_IF_ARP, lab::settings::IfArp{.ifIndex = COUNT, .lifetime = 77});
        stored.Put(ARP_SETTING_IF_ARP, lab::settings::IfArp{.ifIndex = 1000, .lifetime = 78});
        stored.Put(ARP_SETTING_IF_ANNOUNCEMENTS, Record(16).U32(4, COUNT).U32(8, 1).U32(12, 60));
    }

    uint32_t Deploy(uint32_t group, uint32_t portGroup, uint32_t type = ARP)
    {
        return device.Management().Create(
            ARP_SETTING_INTERFACE_GROUP,
            Record().U32(0, type).U32(4, device.place.pid).U32(16, portGroup).U32(20, group));
    }

    const ARP_IFNET *Find(uint32_t ifIndex)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); });
    }
};

TEST_F(Groups, BringTheirInterfacesWithAllThatIsSetOnThem)
{
    EXPECT_EQ(Deploy(GROUP, PORT_GROUP), 0u);
    for (uint32_t ifIndex = 1; ifIndex <= COUNT; ifIndex++) {
        ASSERT_NE(Find(ifIndex), nullptr) << ifIndex;
    }
    EXPECT_EQ(Find(COUNT)->detect.ArpExpireTime, 77u);
    EXPECT_TRUE(Find(COUNT)->announcements);
    EXPECT_EQ(Find(1000), nullptr);
    device.ExpectCleanEnd();
}

TEST_F(Groups, BringTheForwardingNodesOfTheirPortGroupOnce)
{
    const uint32_t environment = device.place.environment[ZEL_ENV_PORT_GROUP];
    stored.Put(0x065c, Record(16).U32(0, PORT_GROUP).U32(4, 21).U32(12, environment));
    stored.Put(0x065c, Record(16).U32(0, PORT_GROUP).U32(4, 22).U32(12, environment + 1));
    const auto nodes = [&] { return device.Context()->stat->feNodes.count; };
    Deploy(GROUP, PORT_GROUP);
    EXPECT_EQ(nodes(), 1u);
    stored.Put(0x065c, Record(16).U32(0, PORT_GROUP).U32(4, 23).U32(12, environment));
    Deploy(OTHER_GROUP, PORT_GROUP);
    EXPECT_EQ(nodes(), 1u);
    EXPECT_EQ(Deploy(9, PORT_GROUP, ARP_COMP_TYPE_LDM), 0u);  // somebody else's
    EXPECT_EQ(device.Context()->deploy->ifGroups.count, 3u);  // with the main board's own
}

}  // namespace
