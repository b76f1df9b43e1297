/*
 * Checks what a board does as its role in a redundant pair changes, with the platform's notices
 * played by device.Board(). The tests cover the role and stage the component keeps, the partners
 * it subscribes to, its silence as a standby, and the notice that the standby holds the whole
 * table. Time is simulated, so repeats and timers are reached by advancing it. TakeSent empties
 * what was recorded, and is therefore called before a quiet period whose silence is to be checked.
 */
#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/message.h"
#include "interface/arp_bas_ifm.h"
#include "lab.h"
#include "picture.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;

// OWN has to be the CID that a Device gets by default, because the steps compare it with what the
// component stores as its own.
constexpr uint32_t OWN = 0x08590002, OTHER = 0x08590102;

TEST(Roles, FollowThePlatformAndKeepTrackOfTheOtherBoard)
{
    using Tell = void (*)(board::Availability & platform);
    // One notice and what has to hold after it. Role 0 is primary and 1 standby; peer is compared
    // with MastCompCid, standby with SlaveCompCid, and ticks tells whether the timer runs.
    struct Step {
        Tell tell;
        uint32_t role, stage, peer, standby;
        bool ticks;
    };
    // The rows build on each other, as one device goes through all of them, so their order
    // matters. When the standby goes, the stage falls back to BEHIND and only the zero CID tells
    // that there is none. A notice of a new standby that reaches a standby changes nothing.
    const Step STEPS[] = {
        {[](auto &platform) { platform.NewStandby(OTHER); }, 0, ARP_HA_STANDBY_BEHIND, OWN, OTHER, true},
        {[](auto &platform) { platform.StandbyReady(); }, 0, ARP_HA_STANDBY_READY, OWN, OTHER, true},
        {[](auto &platform) { platform.StandbyGone(); }, 0, ARP_HA_STANDBY_BEHIND, OWN, 0, true},
        {[](auto &platform) { platform.NewStandby(OTHER); }, 0, ARP_HA_STANDBY_BEHIND, OWN, OTHER, true},
        {[](auto &platform) { platform.StopPrimary(); }, 1, ARP_HA_STANDBY_BEHIND, OTHER, OWN, false},
        {[](auto &platform) { platform.NewStandby(OTHER); }, 1, ARP_HA_STANDBY_BEHIND, OTHER, OWN, false},
        {[](auto &platform) { platform.BecomePrimary(); }, 0, ARP_HA_NO_STANDBY, OWN, 0, true},
    };
    Device device;
    const ARP_COMP_CB &ctx = *device.Context();
    device.Refuse({.call = "HAF_SendBackupReady", .times = board::ALWAYS});  // here only the platform decides
    for (const Step &step : STEPS) {
        step.tell(device.Board());
        // Read after the notice, so that only ticks in the new role count: 3000 ms give 3 on a
        // primary and 0 on a standby.
        const uint32_t ticks = ctx.timer->TimerCnt;
        board::Advance(3000);
        EXPECT_EQ(ctx.CompWorkMode, step.role);
        EXPECT_EQ(ctx.CompHaStage, step.stage);
        EXPECT_EQ(ctx.MastCompCid, step.peer);
        EXPECT_EQ(ctx.SlaveCompCid, step.standby);
        EXPECT_EQ(ctx.timer->TimerCnt - ticks, step.ticks ? 3u : 0u);
        // A known standby is enough for CanBackup, while CanRealBackup also needs the READY stage.
        // In the first row the former is true and the latter false; only the second row makes both
        // true.
        EXPECT_EQ(ARP_HA_CanBackup(&ctx), step.role == 0 && step.standby);
        EXPECT_EQ(ARP_HA_CanRealBackup(&ctx), step.role == 0 && step.standby && step.stage == ARP_HA_STANDBY_READY);
    }
}

// Runs the same course with and without memory. Without it, every allocation is refused from
// before the board starts work until the partner has been found, so neither subscribing nor noting
// the state may depend on one.
void ExpectPartnersToFollowThePlatform(bool hasMemory)
{
    constexpr uint32_t PID = 0x710001;
    // The device is constructed but not started, so that the partner is already in the list, as
    // GONE, when the board takes up work and subscribes.
    Device device({.starts = false});
    ASSERT_EQ(device.Construct(), 0u);
    const ARP_PARTNER_ITEM *partner = device.Run([](ARP_COMP_CB *ctx) {
        const ARP_PARTNER_INFO info = {.ComType = ARP_COMP_TYPE_RM, .Pid = PID, .CompStatus = ARP_PARTNER_GONE};
        return ARP_Partner_CreateNode(&info, ctx);
    });
    board::Endpoint &peer = device.Peer(PID);
    // At 4 seconds no repeat is due yet and the partner still counts as gone. Two refusals delay
    // the subscription to 10 seconds at the latest, which the 16 seconds in all cover.
    device.Refuse({.call = "HAF_Subscribe", .times = 2});
    if (!hasMemory) {
        device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});
    }
    device.Board().StartWork();
    board::Advance(4000);
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_GONE);
    board::Advance(12000);  // refused subscriptions are repeated every 5 seconds
    device.Allow();
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_AVAILABLE);
    peer.Leave();
    board::Run();
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_GONE);
    peer.Return();
    board::Run();
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_AVAILABLE);
    device.Board().StopPrimary();
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_GONE) << "it talks to the other board";
    device.Board().BecomePrimary();
    EXPECT_EQ(partner->CompStatus, ARP_PARTNER_AVAILABLE);
}

TEST(Roles, PartnersCountAsGoneUntilThePlatformReportsThem)
{
    ExpectPartnersToFollowThePlatform(true);
    ExpectPartnersToFollowThePlatform(false);
}

TEST(Roles, TheLastRequestForAPartnerHoldsHoweverOftenThePlatformRefuses)
{
    constexpr uint32_t FIRST = ARP_COMP_TYPE_RM, SECOND = ARP_COMP_TYPE_RBS;
    Device device({.partners = {FIRST}, .starts = false});
    // The item is read without a null check, so the type has to belong to a partner the component
    // already knows. Status 0 means available.
    const auto isThere = [&](uint32_t type) {
        return device.Run(
            [&](ARP_COMP_CB *ctx) { return ARP_Partner_GetItemByPid(Device::Pid(type), ctx)->CompStatus == 0; });
    };
    device.Refuse({.call = "HAF_Subscribe", .times = 2});
    device.Start();  // refused for those known so far, and then for one that is deployed
    device.Partner(SECOND);
    // Deploying the second partner while refusals are pending must not displace the first: after
    // the repeats both have to be subscribed.
    device.Management().Create(ARP_SETTING_LR_PARTNER, board::Record(36).U32(0, SECOND).U32(4, Device::Pid(SECOND)));
    device.Pass(10s);
    EXPECT_TRUE(isThere(FIRST) && isThere(SECOND));

    // The refused cancellation would be repeated later, but by then the board is primary and has
    // subscribed again. A late repeat must not undo this. That the first partner's leaving is
    // noticed at the end proves the subscription still stands.
    device.Refuse({.call = "HAF_UnSubscribe"});
    device.Board().StopPrimary();
    device.Board().BecomePrimary();
    device.Pass(10s);
    device.Partner(FIRST).Leave();
    board::Run();
    EXPECT_FALSE(isThere(FIRST));
}

TEST(Roles, ABoardThatBecomesPrimaryAgainKnowsItsInterfacesAndAnswers)
{
    const Host host = {"192.0.2.7", "02:00:00:00:00:07"}, moved = {"192.0.2.2", "02:00:00:00:00:01"};
    Device device;
    // Set before the interface is added, so that the questions about it stay unanswered and are
    // still open at StopPrimary.
    device.interfaces.answers = false;  // some questions are open when the board steps down
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    device.Board().StopPrimary();
    device.TakeSent();
    device.Pass(60s);
    EXPECT_TRUE(device.TakeSent().empty());
    device.interfaces.Restart();  // nobody tells a standby
    device.interfaces.SetAddresses(port.ifIndex, {moved.ip + "/24"});
    device.Board().BecomePrimary();
    device.Pass(5s);
    // Drops what the board sent of its own accord on becoming primary, so that the comparison
    // below sees the reply alone.
    port.TakeSent();
    port.Receive(Request(host, moved.ip));
    EXPECT_EQ(port.TakeSent(), std::vector{Reply(moved, host)});
    device.ExpectCleanEnd();
}

TEST(Roles, ABoardThatSteppedDownIsSilentAndLeavesNoAlarm)
{
    const Host own = {"192.0.2.1", "02:00:00:00:00:01"}, host = {"192.0.2.7", "02:00:00:00:00:07"};
    // The begin functions are plain function pointers and can't capture, which is why device, port
    // and both hosts are handed to them.
    const struct {
        const char *what;
        uint32_t alarm;
        void (*begin)(Device &device, Port &port, const Host &own, const Host &host);
    } cases[] = {
        {"a host claims its address", ARP_ALARM_ADDRESS_CLAIMED,
         [](Device &, Port &port, const Host &own, const Host &host) {
             port.Receive(Gratuitous({own.ip, host.mac}));
         }},
        {"a host has another MAC than configured", ARP_ALARM_STATIC_MAC_DIFFERS,
         [](Device &device, Port &port, const Host &own, const Host &host) {
             // The configured MAC ends in 09 while the host's own request carries one ending in
             // 07; this difference raises the alarm.
             device.Management().Create(ARP_SETTING_STATIC_HOST,
                                        settings::StaticHost{.ip = Ip(host.ip), .mac = Mac("02:00:00:00:00:09")});
             port.Receive(Request(host, own.ip));
         }},
    };
    for (const auto &[what, alarm, begin] : cases) {
        Device device;
        Port port = device.AddInterface({.address = own.ip + "/24", .mac = own.mac});
        device.Pass(5s);
        begin(device, port, own, host);
        device.Pass(1s);
        // Take removes the reports it returns, so each call shows only what came since the last
        // one. A raised alarm gives "+", any other report "-", and the three calls have to yield
        // "+", "-" and nothing.
        const auto trail = [&] {
            std::string trail;
            for (const board::Report &report : device.Journal().Take(alarm)) {
                trail += report.kind == board::Report::ALARM ? '+' : '-';
            }
            return trail;
        };
        EXPECT_EQ(trail(), "+") << what;
        device.Board().StopPrimary();
        // The alarm has to be cleared as part of stepping down: no time passes between StopPrimary
        // and this check.
        EXPECT_EQ(trail(), "-") << what;
        device.TakeSent();
        device.Pass(10min);
        EXPECT_EQ(trail(), "") << what;
        EXPECT_TRUE(device.TakeSent().empty()) << what;
        device.ExpectCleanEnd();
    }
}

TEST(Roles, AStandbyHearsNobody)
{
    constexpr uint8_t CHANNELS[] = {ARP_SUBINTF_RM,  ARP_SUBINTF_IFM,   ARP_SUBINTF_FES, ARP_SUBINTF_ARPI,
                                    ARP_SUBINTF_LDM, ARP_SUBINTF_L2VPN, ARP_SUBINTF_EUM, ARP_SUBINTF_RBS,
                                    ARP_SUBINTF_LLA, ARP_SUBINTF_VSTM,  ARP_SUBINTF_DFS};
    const std::vector<uint32_t> types = {ARP_COMP_TYPE_FES,   ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM,
                                         ARP_COMP_TYPE_RBS,   ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_LSC,  ARP_COMP_TYPE_VSM,
                                         ARP_COMP_TYPE_L2VPN, ARP_COMP_TYPE_DFS, ARP_COMP_TYPE_RM};
    // A board that started as standby and one that was primary before are both tried, as the
    // latter still has what it learned and set up in its former role.
    for (const bool wasPrimary : {false, true}) {
        Device device({.role = wasPrimary ? board::PRIMARY : board::STANDBY, .partners = types});
        const Port port = device.AddInterface();
        if (wasPrimary) {
            device.Board().StopPrimary();
        }
        // Interface questions stay unanswered from here on, so a late answer can't change the
        // state between the two pictures.
        device.interfaces.answers = false;
        Device::Pass(5s);
        device.TakeSent();
        const Picture before = LookAt(device);
        // A well-formed item that sets the state of the existing interface to 0. If a message were
        // heard after all, it could show as a difference in the picture.
        const Wire down = Wire().U16(ARP_IFM_KEY_IF).U16(0).U32(port.ifIndex).U16(ARP_IFM_ATTR_STATE).U16(4).U32(0);
        std::vector<uint32_t> senders = types;
        senders.push_back(ARP_COMP_TYPE_IFM);
        for (const uint32_t sender : senders) {
            for (const uint8_t channel : CHANNELS) {
                // Each of the 12 senders uses each of the 11 channels with 120 message types, less
                // the one probe: 12 * 1319 = 15828 messages a round. The length 36 is made of 2 +
                // 1 + 1 + 16 bytes of header and the 16 bytes of the item.
                for (uint8_t type = 0; type < 120; type++) {
                    if (channel != ARP_SUBINTF_ARPI || type != 0) {  // probes are answered: none is sent
                        device.Peer(Device::Pid(sender))
                            .Send(ARP_MSG_IID(channel), Wire().U16(36).U8(0).U8(type).Raw(board::Bytes(16)).Raw(down));
                    }
                }
            }
        }
        Device::Pass(1min);
        EXPECT_EQ(device.TakeSent().size(), 0u) << wasPrimary;
        EXPECT_EQ(Compare(before, LookAt(device)), "") << wasPrimary;
    }
}

TEST(Roles, AStandbyIsCalledReadyWhenItHasTheWholeTable)
{
    Device primary({.place = {.pid = 0x08590001, .cid = 0x08590002}});
    Device standby({.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY});
    // Both boards get the interface under the same index, so that an entry backed up from one
    // refers to an interface the other has too.
    const host::Interface wire = {.ifIndex = 5};
    Port port(primary, primary.host::Device::AddInterface(wire));
    standby.host::Device::AddInterface(wire);
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    ASSERT_TRUE(primary.Entry("192.0.2.7"));
    board::Endpoint &other = primary.Peer(standby.place.cid);
    // Only the way from the standby to the primary is connected here. The opposite one follows
    // further down, so until then nothing the primary sends arrives and it must not report the
    // standby as ready.
    standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);

    primary.Board().NewStandby(standby.place.cid);  // it doesn't answer yet
    primary.Pass(60s);
    EXPECT_EQ(primary.Board().readyNotices, 0u);
    // The first notice is refused, so it has to be repeated. The count of 1 also shows that it
    // isn't sent again once it was accepted.
    primary.Refuse({.call = "HAF_SendBackupReady"});
    other.Connect(standby, primary.place.cid);
    primary.Pass(60s);
    EXPECT_TRUE(standby.Entry("192.0.2.7"));
    EXPECT_EQ(primary.Board().readyNotices, 1u);
}

}  // namespace
