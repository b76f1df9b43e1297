/*
 * Checks that the device's picture of its interfaces agrees with what management and the interface
 * manager hold. Truth and Belief bring both sides into the same form, and ExpectTruth compares
 * them interface by interface. Between comparisons the tests disturb the exchange with restarts,
 * silence, flow control and late or shortened messages, and let time pass for the device to
 * recover. Other tests look at what the device sends, because hearing known facts again must not
 * make it ask hosts or bother its other partners.
 */
#include <algorithm>
#include <bit>

#include "backup/backup_service.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "mlag/pair.h"
#include "table/arp_bas_policy.h"

namespace {

using namespace lab;

constexpr uint32_t IFM_MESSAGES = 0x0309;

/// What can be known of an interface. The addresses are sorted, with their prefix lengths.
struct Known {
    uint32_t vrId = 0;
    bool up = false, linkUp = false;
    std::vector<std::string> addresses = {};
    // Compares the addresses in order, which is why Truth and Belief both sort them.
    bool operator==(const Known &) const = default;
};

std::ostream &operator<<(std::ostream &out, const Known &known)
{
    out << "VR " << known.vrId << (known.up ? " up" : " down") << (known.linkUp ? " link" : " no-link");
    for (const std::string &address : known.addresses) {
        out << ' ' << address;
    }
    return out;
}

std::string Network(uint32_t ip, uint32_t prefix)
{
    // Room for the longest dotted address, 15 characters, and its terminating null.
    char text[16];
    return std::string(DUX_IpAddrToStr(ip, text, sizeof text)) + '/' + std::to_string(prefix);
}

/// What management and the interface manager hold to be true.
std::map<uint32_t, Known> Truth(Device &device)
{
    std::map<uint32_t, Known> result;
    // Management decides which interfaces exist and in which VR; the state and the addresses come
    // from the interface manager's facts.
    for (const board::Record &interface : device.Management().database.Records(ARP_SETTING_INTERFACE)) {
        auto &facts = device.interfaces.facts[{.ifIndex = interface.U32(0)}];
        const auto fact = [&](uint16_t attribute) {
            const board::Bytes &value = facts[attribute];
            return WireReader(value.data(), value.size());
        };
        Known &known = result[interface.U32(0)];
        known.vrId = interface.U32(8);
        known.up = fact(ARP_IFM_ATTR_STATE).U32(0) == 1;
        known.linkUp = fact(ARP_IFM_ATTR_PORT_STATE).U32(0) == 1;
        WireReader addresses = fact(ARP_IFM_ATTR_IP);
        // Each address takes 12 bytes, with the prefix length at its fifth: two addresses are read
        // at 0 and 12, their lengths at 4 and 16.
        for (size_t at = 0; at < addresses.Length(); at += 12) {
            known.addresses.push_back(Network(addresses.U32(at), addresses.U8(at + 4)));
        }
        std::ranges::sort(known.addresses);
    }
    return result;
}

std::map<uint32_t, Known> Belief(Device &device)
{
    std::map<uint32_t, Known> result;
    const DUX_RBT_TREE &interfaces = device.Context()->ifnet->interfaces;
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(interfaces)) {
        Known &known = result[ifnet.IfIndex];
        known = {.vrId = ifnet.VrIndex,
                 .up = (ifnet.IfStatus & ARP_IF_PROTOCOL_UP) != 0,
                 .linkUp = (ifnet.IfStatus & ARP_IF_LINK_UP) != 0};
        ARP_IF_IPADDR address[ARP_IF_MAX_IP];
        uint32_t count = 0;
        ARP_POLICY_GetAllIpByIfnet(&ifnet, address, &count);
        for (uint32_t i = 0; i < count; i++) {
            known.addresses.push_back(
                Network(address[i].ipAddr, static_cast<uint32_t>(std::popcount(address[i].ipMask))));
        }
        std::ranges::sort(known.addresses);
    }
    return result;
}

/// Fails with the first few interfaces that the component sees otherwise than they are.
void ExpectTruth(Device &device)
{
    const std::map<uint32_t, Known> truth = Truth(device), belief = Belief(device);
    // The loop below walks the truth only, so an interface that is believed in but gone shows up
    // in this comparison alone.
    EXPECT_EQ(belief.size(), truth.size());
    int shown = 0;
    for (const auto &[ifIndex, known] : truth) {
        const auto believed = belief.find(ifIndex);
        if (believed != belief.end() && believed->second == known) {
            continue;
        }
        ADD_FAILURE() << ifIndex << " is " << known << ", and believed "
                      << (believed == belief.end() ? "not to exist" : ::testing::PrintToString(believed->second));
        if (++shown == 5) {
            return;
        }
    }
}

Interface Plain(uint32_t ifIndex)
{
    return {.address = Network(0x0A000001 + (ifIndex << 8), 24), .ifIndex = ifIndex};
}

void Remove(Device &device, uint32_t ifIndex)
{
    // Both sides have to drop it: management its record, the interface manager its facts, which
    // would otherwise be waiting for the next interface with this index.
    device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, ifIndex));
    device.interfaces.Forget(ifIndex);
}

/// Some of everything that happens to interfaces, among those from `first` on.
void Change(Device &device, uint32_t first)
{
    // Six groups of fifty, so one call touches 300 indexes. The callers start at 1, 1001 and 2001,
    // which keeps their ranges apart and the renumbered ones, from 10,001 on, clear of all others.
    for (uint32_t ifIndex = first; ifIndex < first + 50; ifIndex++) {
        Remove(device, ifIndex);
        // The same interface under another index: its address stays.
        Interface renumbered = Plain(ifIndex);
        renumbered.ifIndex += 10'000;
        device.AddInterface(renumbered);
    }
    for (uint32_t ifIndex = first + 50; ifIndex < first + 100; ifIndex++) {
        // The index exists already, so this changes the record in place; the interface moves to VR
        // 3, the field that Truth reads at offset 8.
        device.Management().Create(ARP_SETTING_INTERFACE,
                                   board::Record(32).U32(0, ifIndex).U32(4, 1).U32(8, 3).U32(12, ifIndex));
    }
    for (uint32_t ifIndex = first + 100; ifIndex < first + 150; ifIndex++) {
        Remove(device, ifIndex);
    }
    for (uint32_t ifIndex = first + 150; ifIndex < first + 200; ifIndex++) {
        device.interfaces.SetState(ifIndex, false);
    }
    for (uint32_t ifIndex = first + 200; ifIndex < first + 250; ifIndex++) {
        device.interfaces.SetAddresses(ifIndex, {Network(0xAC100001 + (ifIndex << 8), 25), "192.168.0.1/16"});
    }
    for (uint32_t ifIndex = first + 250; ifIndex < first + 300; ifIndex++) {
        // An empty list takes the last address away; the interface itself stays.
        device.interfaces.SetAddresses(ifIndex, {});
    }
    board::Run();
}

TEST(InterfaceManager, TellsTheDeviceOfItsInterfaces)
{
    Device device;
    EXPECT_EQ(device.Context()->ifm->RegisterIfm, 1u);
    const Port port = device.AddInterface({.mac = "02:00:00:00:00:11"});
    const ARP_IFNET *ifnet = device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });
    ASSERT_TRUE(ifnet);
    EXPECT_GT(device.interfaces.Subscriptions(), 10u);
    device.Pass(60s);
    // After a minute every subscription must have its answer; what is left in this count is still
    // waiting for one.
    EXPECT_EQ(device.Context()->ifm->subscriptions.count, 0u);
    device.ExpectCleanEnd();
}

TEST(InterfaceManager, IsBelievedThroughChangesAndItsOwnRestarts)
{
    constexpr uint32_t INTERFACES = 4000;
    Device device;
    device.recordsSent = false;
    // Measured rather than written down: what is subscribed without an interface, and what one
    // interface adds. The total to expect after each disturbance follows from the number of
    // interfaces that exist.
    const size_t withNone = device.interfaces.Subscriptions();
    device.AddInterface(Plain(1));
    const size_t perInterface = device.interfaces.Subscriptions() - withNone;
    EXPECT_GT(perInterface, 0u);
    const auto expectAllSettled = [&] {
        ExpectTruth(device);
        // It is asked about what exists and nothing else, and no answer is outstanding.
        EXPECT_EQ(device.interfaces.Subscriptions(), withNone + perInterface * Truth(device).size());
        EXPECT_EQ(device.Context()->ifm->subscriptions.count, 0u);
    };

    for (uint32_t ifIndex = 2; ifIndex <= INTERFACES; ifIndex++) {
        device.AddInterface(Plain(ifIndex));
    }
    EXPECT_EQ(Truth(device).size(), INTERFACES);
    expectAllSettled();

    Change(device, 1);
    expectAllSettled();

    {
        SCOPED_TRACE(
            "it comes back, falls silent while it tells of the interfaces, and much happens before it returns");
        device.interfaces.Restart();
        // Silence sets in while the device is still being told of thousands of interfaces, so it
        // knows some anew and others only from before.
        device.interfaces.batchesLeft = 4;
        board::Run();
        Device::Pass(3s);
        // Makes sure the silence has really begun; otherwise the changes below would simply be
        // heard.
        EXPECT_FALSE(device.interfaces.answers);
        Change(device, 1001);
        device.interfaces.Restart();
        Device::Pass(60s);
        expectAllSettled();
    }
    {
        SCOPED_TRACE("it loses requests without ever going away");
        device.interfaces.Restart();
        device.interfaces.batchesLeft = 4;
        Device::Pass(20s);
        // Shows that requests were in fact lost. There is no restart this time, so the device has
        // to ask again by itself.
        EXPECT_GT(device.Context()->ifm->subscriptions.count, 0u);
        device.interfaces.answers = true;
        device.interfaces.batchesLeft = -1;
        Device::Pass(60s);
        expectAllSettled();
    }
    {
        SCOPED_TRACE("it takes no messages for a while");
        device.Partner(ARP_COMP_TYPE_IFM).SetFlowControl(true);
        Change(device, 2001);
        // The requests that the changes call for cannot be delivered and must be kept until the
        // flow is free again.
        EXPECT_GT(device.Context()->ifm->subscriptions.count, 0u);
        device.Partner(ARP_COMP_TYPE_IFM).SetFlowControl(false);
        Device::Pass(60s);
        expectAllSettled();
    }
    device.ExpectCleanEnd();
}

/// An update of the interface manager as it travels, with its length filled in.
board::Bytes Update(uint8_t type, const board::Bytes &body, size_t length)
{
    // The length field always agrees with the bytes that travel, also when these are cut or filled
    // up. The device therefore gets a message that is consistent but short, and below 20 even the
    // head is incomplete.
    Wire message;
    message.U16(static_cast<uint16_t>(length)).U8(0).U8(type);
    message.resize(20);
    message.Raw(body);
    message.resize(length);
    return message;
}

TEST(InterfaceManager, IsAskedAnewThoughItsLastWordCameLate)
{
    constexpr uint8_t REAL_TIME = 10;
    Device device;
    Port port = device.AddInterface();
    device.interfaces.Leave();
    // An update with a head and nothing else, sent after the manager has left. It must not make
    // the device think that the manager is still there and skip subscribing once it returns.
    device.Partner(ARP_COMP_TYPE_IFM).Send(IFM_MESSAGES, Update(REAL_TIME, {}, 20));
    device.Pass(10s);
    device.Partner(ARP_COMP_TYPE_IFM).Return();
    device.Pass(5s);
    // The device hears of this only if it has subscribed anew, so the check below stands for the
    // subscription.
    port.Down();
    EXPECT_FALSE(Belief(device).at(port.ifIndex).up);
}

TEST(InterfaceManager, IsAskedWhenItTakesAnothersPlace)
{
    const board::Record record = board::Record(36).U32(0, ARP_COMP_TYPE_IFM).U32(4, Device::Pid(ARP_COMP_TYPE_IFM));
    for (const bool onStandby : {false, true}) {  // it leaves while the board is no primary
        Device device;
        Port port = device.AddInterface();
        if (onStandby) {
            device.Board().StopPrimary();
        }
        // Removing the partner and naming the same one again is what must lead to new
        // subscriptions. The restart in between lets the manager begin afresh, so the old ones are
        // of no use.
        device.Management().Delete(ARP_SETTING_LR_PARTNER, record);
        device.interfaces.Restart();
        if (onStandby) {
            device.Board().BecomePrimary();
        }
        device.Management().Create(ARP_SETTING_LR_PARTNER, record);
        device.Pass(5s);
        port.Down();
        EXPECT_FALSE(Belief(device).at(port.ifIndex).up) << onStandby;
    }
}

/// Every twenty minutes it tells all that it knows. A flush is nothing to know: no host is asked whether it is there.
TEST(InterfaceManager, TellsAllAnewAndFlushesNothing)
{
    Device device;
    Port port = device.AddInterface();
    Device::Pass(1min);  // it announces itself at first
    // Rounds of five minutes over 45 minutes take in two of the full tellings, at about 20 and 40
    // minutes.
    for (int minute = 0; minute < 45; minute += 5) {
        // The host is heard in each round, which keeps its entry fresh. A request to it in the
        // next five minutes would thus come from a flush and not from age.
        port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        port.TakeSent();
        Device::Pass(5min);
        EXPECT_EQ(port.TakeSent().size(), 0u) << minute;
    }
}

/// What it tells again is no news either for hosts of bridge domains, NAT, remote backup and the M-LAG's other device.
TEST(InterfaceManager, TellsAllAnewAndNobodyElseHearsOfIt)
{
    constexpr uint32_t NAT_SERVICE = ARP_COMP_TYPE_VSM;
    DomainDevice device(SUB_INTERFACE, "1", 10, {.partners = {NAT_SERVICE, ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}});
    DomainDevice other(SUB_INTERFACE, "2", 10,
                       {.place = {.pid = 0x08590011, .cid = 0x08590012}, .partners = {ARP_COMP_TYPE_RBS}});
    BackupService backup(device), peer(other);
    const Port port = device.AddInterface({.address = "10.0.0.1/24"});
    backup.Cover(port.ifIndex);
    peer.Cover(other.AddInterface({.address = "10.0.0.2/24"}).ifIndex);
    device.other = &other;
    other.other = &device;
    device.Open();
    other.Open();
    backup.Connect(peer);
    backup.SetRole(BackupService::EQUAL);
    device.Management().Create(ARP_SETTING_IF_NAT_ANNOUNCEMENTS, board::Record(9).U32(0, port.ifIndex).U8(8, 1));
    const auto push = [&](uint8_t type, uint32_t number, const Wire &items) {
        // The 20 is the head written below: 2 + 1 + 1 and four fields of 4 bytes.
        const auto length = static_cast<uint16_t>(20 + items.size());
        device.Partner(NAT_SERVICE)
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
    };
    // The three messages are numbered 1 to 3 in the order they are sent; only the middle one
    // carries an item.
    push(11, 1, {});
    push(13, 2, Wire().U16(21).U16(16).U32(0).U32(0).U32(Ip("10.0.0.50")).U32(Ip("10.0.0.50")));
    push(12, 3, {});

    /// Whom it told something within five minutes, and how much at once; packets count as one.
    const auto said = [&] {
        // Both hosts speak at the start of each round, so that every round begins with the same
        // fresh entries.
        device.HearInDomain({"198.51.100.7", "02:00:00:00:00:07"});
        device.Hear(MlagDevice::MLAG_PORT, Request({"192.0.2.7", "02:00:00:00:00:08"}, "192.0.2.1"));
        // Gives the reactions to these two packets time to leave and then drops them, so that they
        // don't count.
        Device::Pass(2s);
        device.TakeSent();
        device.Part<board::Packets>().TakeSent();
        Device::Pass(5min);
        std::set<std::pair<uint32_t, size_t>> kinds;
        for (const board::Message &message : device.TakeSent()) {
            // Talk with the interface manager is left out, as the repeated telling itself runs
            // over it.
            if (message.destination != Device::Pid(ARP_COMP_TYPE_IFM)) {
                // A set of destination and size: how often something is said doesn't matter, only
                // that a new partner or another amount turns up.
                kinds.emplace(message.destination, message.bytes.size());
            }
        }
        if (!device.Part<board::Packets>().TakeSent().empty()) {
            kinds.emplace(0, 0);
        }
        return kinds;
    };
    Device::Pass(5min);
    const auto usually = said();
    // The usual round is taken from about 5 to 10 minutes. These four run on to about 30 minutes,
    // so the telling at 20 minutes falls among them and must leave no trace.
    for (int minute = 10; minute < 30; minute += 5) {
        EXPECT_EQ(said(), usually) << minute;
    }
}

TEST(InterfaceManager, AnUpdateThatIsCutTellsWhatCameWhole)
{
    constexpr uint8_t BATCH = 8, REAL_TIME = 10;
    Device device;
    const Port first = device.AddInterface({}), second = device.AddInterface({.address = "198.51.100.1/24"});
    // Four bytes of type and length and four of value, so 8; with the interface index in front,
    // each interface takes 12.
    const Wire down = Wire().U16(ARP_IFM_ATTR_STATE).U16(4).U32(0);
    const Wire firstDown = Wire().U32(first.ifIndex).Raw(down), secondDown = Wire().U32(second.ifIndex).Raw(down);
    const Wire key = Wire().U16(ARP_IFM_KEY_IF).U16(0);
    // `firstEnds` is the length at which the first interface is complete: 20 + 4 + 4 + 12 = 40 in
    // a batch, and 20 + 4 + 12 = 36 in a real-time update. With the second one either message is
    // 52 long.
    const struct {
        uint8_t type;
        board::Bytes body;
        size_t firstEnds;
    } cases[] = {{BATCH, Wire().U16(2).U8(1).U8(0).Raw(key).Raw(firstDown).Raw(secondDown), 40},
                 {REAL_TIME, Wire().Raw(key).Raw(firstDown).Raw(key).Raw(secondDown), 36}};
    const auto up = [&](const Port &port) { return Belief(device).at(port.ifIndex).up; };
    for (const auto &update : cases) {
        const size_t whole = 20 + update.body.size();
        // Starts with no bytes at all, goes through every cut and ends with up to three bytes too
        // many, which must not spoil the update.
        for (size_t length = 0; length <= whole + 3; length++) {  // some senders fill up
            device.Partner(ARP_COMP_TYPE_IFM).Send(IFM_MESSAGES, Update(update.type, update.body, length));
            board::Run();
            // An interface goes down as soon as its own part is whole, even if the rest is
            // missing: a batch of 45 bytes takes down the first and leaves the second up.
            EXPECT_EQ(up(first), length < update.firstEnds) << "type " << +update.type << " cut to " << length;
            EXPECT_EQ(up(second), length < whole) << "type " << +update.type << " cut to " << length;
            // Both are brought up again, as the next length could otherwise pass on the state left
            // by this one.
            device.interfaces.SetState(first.ifIndex, true);
            device.interfaces.SetState(second.ifIndex, true);
            board::Run();
        }
    }
    device.ExpectCleanEnd();
}

}  // namespace
