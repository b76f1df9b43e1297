// The talk with the tunnel service.

#include "frame/message.h"
#include "overlay/arp_bas_vxlan.h"
#include "diagnostics/show_tunnels.h"
#include "tunnel_service.h"

namespace {

using namespace lab;

// Plays the tunnel service against a device and checks that the device's tunnels follow what it is
// told. The fixture's `service` sends blocks of numbered messages, `Known` reads the resulting
// tunnels straight from the device's memory, and `Asked` lists what the device sent back. `Asked`
// also empties the queue, so tests call it to discard earlier traffic before the part they look
// at. While `service.answers` is false the device's requests stay unanswered, which brings out its
// repeats.
constexpr uint32_t VNI = 5010;
// The device sends APPLY, SUBSCRIBE and GAP. The others come from the service, and the device
// answers BEGIN and END with messages of the same type.
constexpr uint8_t APPLY = 1, SUBSCRIBE = 3, BEGIN = 8, DATA = 9, END = 10, CHANGE = 11, GAP = 14;
const Tunnel TUNNEL{"198.51.100.1", "198.51.100.2", {VNI}}, OTHER{"198.51.100.1", "198.51.100.3"};

struct Tunnels : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_NVO3}}};
    TunnelService service{device};

    /// The device's tunnels by the last byte of their far end, and their VNIs: "2: 5010", "3 down: ".
    std::vector<std::string> Known()
    {
        std::vector<std::string> known;
        for (const ARP_VXLAN_TNL &tunnel : ARP_RBT_Each<&ARP_VXLAN_TNL::node>(device.Context()->vxlan->tunnels)) {
            std::string text = std::to_string(tunnel.key.destination[0] & 0xFF) + (tunnel.status ? ":" : " down:");
            for (const ARP_VXLAN_TNL_VNI &vni : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel.vnis)) {
                text += " " + std::to_string(vni.vni);
            }
            known.push_back(text);
        }
        return known;
    }

    /// The types of the messages that the service got since the last call.
    std::vector<int> Asked()
    {
        std::vector<int> types;
        for (const board::Message &message : service.endpoint.TakeSent()) {
            types.push_back(message.bytes.at(ARP_MSG_AT_TYPE));
        }
        return types;
    }
};

using Texts = std::vector<std::string>;
using Types = std::vector<int>;

TEST_F(Tunnels, AreAskedForUntilTheServiceAnswers)
{
    service.answers = false;
    // Drops what was sent while the device started, so that the restart's application is the only
    // message counted below.
    service.endpoint.TakeSent();
    service.Restart();
    // The leading 40 is the size of the whole message: 2+1+1+4+2+10+2+2 bytes, and then 16 for the
    // four words at the end. The number is the one field that differs between repeats.
    const auto apply = [&](uint32_t number) {
        return Wire()
            .U16(40)
            .U8(0)
            .U8(APPLY)
            .U32(number)
            .U16(6)
            .Raw(board::Bytes(10))
            .U16(2)
            .U16(16)
            .U32(device.place.cid)
            .U32(0)
            .U32(1)
            .U32(3);
    };
    std::vector<board::Message> sent = service.endpoint.TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].bytes, apply(1));
    uint32_t number = 1;
    // Each wait is three seconds longer than the one before, up to 18, where it stays. Looking 10
    // ms early and again on time pins down the moment.
    for (const int seconds : {3, 6, 9, 12, 15, 18, 18}) {
        Device::Pass(1s * seconds - 10ms);
        EXPECT_EQ(service.endpoint.TakeSent().size(), 0u) << seconds;
        if (seconds == 6) {
            // The lost application still uses up its number and its turn: after 2 at three
            // seconds, 3 is never seen and the next one carries 4, nine seconds later.
            device.Refuse({.call = "ZEL_MsgAlloc_F"});  // one that can't be made is one that got lost
        }
        Device::Pass(10ms);
        sent = service.endpoint.TakeSent();
        number++;
        ASSERT_EQ(sent.size(), seconds == 6 ? 0u : 1u) << seconds;
        if (!sent.empty()) {
            EXPECT_EQ(sent[0].bytes, apply(number));
        }
    }
    service.answers = true;
    Device::Pass(18s);
    EXPECT_EQ(Asked(), (Types{APPLY, SUBSCRIBE, BEGIN, END}));  // the last two are answers
    Device::Pass(1min);
    EXPECT_EQ(Asked(), Types{});
    device.ExpectCleanEnd();
}

TEST_F(Tunnels, AreAskedForAgainWhenTheyFoundNoMemory)
{
    // Each round lets one more allocation succeed before the rest are refused, so memory runs out
    // at a different point while tunnels and VNIs are stored.
    for (uint32_t allocation = 0; allocation < 4; allocation++) {
        device.Refuse({.call = "ZEL_Malloc_F", .skip = allocation, .times = 100});
        service.Add(TUNNEL);
        service.Add(OTHER);
        device.Allow();
        // Time for the device to ask anew. Nothing else would bring the tunnels, as the service
        // has already told them.
        Device::Pass(20s);
        EXPECT_EQ(Known(), (Texts{"2: 5010", "3:"})) << allocation;
        service.Remove(TUNNEL);
        service.Remove(OTHER);
        EXPECT_EQ(Known(), Texts{});
    }
    service.endpoint.TakeSent();
    // Once everything is known the device must fall silent, and not go on asking because of an
    // earlier failure.
    Device::Pass(30min);
    EXPECT_EQ(Asked(), Types{});
}

TEST_F(Tunnels, FollowTheService)
{
    EXPECT_EQ(Known(), Texts{});
    service.Add(TUNNEL);
    service.Add(OTHER);
    EXPECT_EQ(Known(), (Texts{"2: 5010", "3:"}));
    service.RemoveVni(TUNNEL, VNI);
    service.Remove(OTHER);
    EXPECT_EQ(Known(), Texts{"2:"});

    // What it has after a restart is all that there is, but only of its own VR.
    service.Send(
        TunnelService::Block(CHANGE, 5, TunnelService::TunnelItem({"198.51.100.1", "198.51.100.9", {}, true, 1, 7})));
    // Setting the list directly tells the device nothing; it learns of it through the restart. Far
    // end 2 is then gone because it wasn't repeated, while far end 9, told with 7 as its VR,
    // stays.
    service.tunnels = {{"198.51.100.1", "198.51.100.4", {1, 2}, false}};
    service.Restart();
    EXPECT_EQ(Known(), (Texts{"4 down: 1 2", "9:"}));
    service.tunnels.clear();
    service.Restart();
    EXPECT_EQ(Known(), Texts{"9:"});
    device.ExpectCleanEnd();
}

TEST_F(Tunnels, AreToldAnewWhenAMessageWasLost)
{
    service.Add(TUNNEL);
    service.tunnels.push_back(OTHER);  // which is what the lost message told
    service.LoseChange();
    Asked();
    // This change arrives with a number that shows the gap. The device reports it and gets
    // everything again, including far end 3, whose own message never came.
    service.Add({"198.51.100.1", "198.51.100.4"});
    EXPECT_EQ(Asked(), (Types{GAP, SUBSCRIBE, BEGIN, END}));
    EXPECT_EQ(Known(), (Texts{"2: 5010", "3:", "4:"}));
    service.Remove(OTHER);
    EXPECT_EQ(Known(), (Texts{"2: 5010", "4:"}));

    for (const uint8_t lost : {DATA, END}) {
        SCOPED_TRACE(int{lost});
        service.answers = false;
        // What follows this BEGIN should carry 10 as well. A DATA or END with 11 means that
        // something in between was missed.
        service.Send(TunnelService::Block(BEGIN, 10));
        service.Send(TunnelService::Block(lost, 11));
        EXPECT_EQ(Asked(), (Types{BEGIN, GAP}));
        service.Send(TunnelService::Block(END, 10));  // comes too late
        service.answers = true;
        // The first GAP found no answer, so the device repeats it after three seconds, and this
        // time the whole exchange runs.
        Device::Pass(3s);
        EXPECT_EQ(Asked(), (Types{GAP, SUBSCRIBE, BEGIN, END}));
        EXPECT_EQ(Known(), (Texts{"2: 5010", "4:"}));
    }
}

TEST_F(Tunnels, ThatAreToldWrongAreLeftOut)
{
    // Types and lengths are two bytes with the low one last, so setting the byte at `at + 1`
    // changes either. Some rows use it to change a type.
    const auto withLength = [](Wire item, size_t at, uint8_t length) {
        item[at + 1] = length;
        return item;
    };
    // The item's own length, which excludes its 4-byte head, is corrected after the cut. The item
    // is too short for its content, but what follows it can still be found.
    const auto cut = [&](Wire item, uint8_t bytes) {
        item.resize(item.size() - bytes);
        return withLength(item, 2, static_cast<uint8_t>(item.size() - 4));
    };
    constexpr size_t ENDS = 24;  // within a tunnel's item
    const Wire tunnel = TunnelService::TunnelItem(OTHER);
    const struct {
        const char *what;
        Wire item;
    } cases[] = {
        {"without its state", cut(tunnel, 1)},
        {"without its ends", cut(tunnel, 13)},
        {"with ends that pass its own end", withLength(tunnel, ENDS + 2, 10)},
        {"with ends of another kind", withLength(tunnel, ENDS, 58)},
        {"with an IPv4 address for an IPv6 one", withLength(tunnel, ENDS, 60)},
        {"a VNI without its state", cut(TunnelService::VniItem(OTHER, VNI), 1)},
        {"an item of another type", withLength(tunnel, 0, 58)},
    };
    uint32_t number = 0;
    for (const auto &row : cases) {
        SCOPED_TRACE(row.what);
        const uint32_t vni = VNI + number;
        // A sound VNI item follows each bad one in the same block, with a VNI of its own: 5010 in
        // the first row, 5011 in the second. Finding it proves that the device skipped one item
        // and read on.
        service.Send(TunnelService::Block(CHANGE, ++number, Wire(row.item).Raw(TunnelService::VniItem(TUNNEL, vni))));
        EXPECT_EQ(Known().size(), 1u);
        EXPECT_EQ(device.Context()->vxlan->tunnels.count, 1u);
        EXPECT_NE(Known()[0].find(std::to_string(vni)), std::string::npos) << "what follows it counts";
    }
    Wire tooLong = TunnelService::Block(CHANGE, ++number, tunnel);
    // Raises a length within the block by one, so that it claims a byte more than there is.
    tooLong[23]++;
    service.Send(tooLong);
    service.Send(Wire().U16(8).U8(0).U8(CHANGE).U32(0));  // no number
    EXPECT_EQ(Known().size(), 1u);
    Asked();
    // No GAP follows this number, so the block before it counted as received although its content
    // was left out.
    service.Send(TunnelService::Block(CHANGE, ++number, tunnel));
    EXPECT_EQ(Known().size(), 2u);
    EXPECT_EQ(Asked(), Types{});
}

TEST_F(Tunnels, AreShownWithTheirVnis)
{
    std::set<uint32_t> vnis;
    for (uint32_t vni = 1; vni <= 100; vni++) {
        vnis.insert(vni);
    }
    // The VNI makes an entry for a tunnel not yet described; `Add` then has to complete that entry
    // and not make a second one.
    service.Send(TunnelService::Block(CHANGE, 1, TunnelService::VniItem(TUNNEL, 1)));  // before the tunnel itself
    service.Add({"198.51.100.1", "198.51.100.2", vnis});
    service.Add({TunnelEnd(1), TunnelEnd(2), {VNI}, false, 78, 0, 9});
    const std::vector<std::string> pages = device.Show(ARP_MNT_VxlanInfo);
    EXPECT_GE(pages.size(), 3u);
    std::string all;
    for (const std::string &page : pages) {
        // Keeps what comes after a page's last heading rule, whose text is 4 characters long, so
        // that the pages join into one unbroken list.
        all += page.substr(page.rfind("---\n") == std::string::npos ? 0 : page.rfind("---\n") + 4);
    }
    std::string expected =
        "0   0     77         39   198.51.100.1        198.51.100.2        1    NoOn   100     0     \n";
    for (const uint32_t vni : vnis) {
        expected += std::string(34, ' ') + "vni = " + std::to_string(vni) + ",  arpTblList = 0 \n";
    }
    expected += "0   9     78         42   2001:db8::1         2001:db8::2         0    On     1       0     \n";
    expected += std::string(34, ' ') + "vni = 5010,  arpTblList = 0 \n\r\n";
    EXPECT_EQ(all, expected);
    const std::string numbers = device.Show(ARP_MNT_VxlanTnlInfo).at(0);
    EXPECT_NE(numbers.find("\n0   9     2001:db8::1            2001:db8::2            1     1           \n\r\n"),
              std::string::npos)
        << numbers;
}

}  // namespace
