// Second partners come and go, and take the place of the first ones.

#include "frame/message.h"
#include "user_manager.h"

namespace {

using namespace lab;

constexpr uint32_t FIRST = 1, SECOND = 2;

struct Successors : testing::Test {
    // Takes the partner out of the deployment. A partner that merely leaves stays deployed and may
    // return, and the tests rely on this difference.
    void Withdraw(uint32_t type, uint32_t number)
    {
        device.RemovePartner(type, number);
        board::Run();
    }

    /// True when the partner was sent something within some seconds.
    bool IsAsked(uint32_t type, uint32_t number)
    {
        // Counts everything not yet taken, including messages from before the call. Where those
        // would mislead, TakeSent has to be called first, as is done below before the first
        // partner returns.
        Device::Pass(7s);
        return !device.Peer(Device::Pid(type, number)).TakeSent().empty();
    }

    // The port is created from the device, so the device has to come first among the members.
    Device device{{.partners = {ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM,
                                ARP_COMP_TYPE_VSM}}};
    Port port = device.AddInterface();
    const std::string own = "192.0.2.1";
};

TEST_F(Successors, AreAskedWhenTheServingOneGoesAndNotBefore)
{
    for (const uint32_t type : {ARP_COMP_TYPE_IFM, ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM}) {
        SCOPED_TRACE(type);
        EXPECT_TRUE(IsAsked(type, FIRST));
        // The course for each type: the second partner is ignored while the first serves, asked
        // when that one leaves, and kept when it returns. Withdrawing the second brings the first
        // back into service, and with both withdrawn a newly deployed one is asked again.
        device.AddPartner(type, SECOND);
        EXPECT_FALSE(IsAsked(type, SECOND));
        device.Peer(Device::Pid(type, FIRST)).Leave();
        EXPECT_TRUE(IsAsked(type, SECOND));
        device.Peer(Device::Pid(type, FIRST)).TakeSent();
        device.Peer(Device::Pid(type, FIRST)).Return();
        EXPECT_FALSE(IsAsked(type, FIRST)) << "the other one serves";
        Withdraw(type, SECOND);
        EXPECT_TRUE(IsAsked(type, FIRST));
        Withdraw(type, FIRST);
        device.AddPartner(type, SECOND);
        EXPECT_TRUE(IsAsked(type, SECOND)) << "deployed when nobody was left";
    }
    device.ExpectCleanEnd();
}

TEST_F(Successors, OfTheAdapterCarryWhatTheDeviceSends)
{
    constexpr uint32_t ADAPTER = ARP_COMP_TYPE_LLA;
    const Host host{"192.0.2.7", "02:00:00:00:00:07"};
    // True when a request gets exactly one answer and the component has exactly one open pipe,
    // leading to that partner.
    const auto speaksThrough = [&](uint32_t number) {
        board::Run();
        port.TakeSent();
        port.Receive(Request(host, own));
        uint32_t open = 0;
        for (const auto &[id, pipe] : device.Pipes()) {
            if (pipe.byComponent && pipe.state == board::Pipe::OPEN) {
                // 0 stands for no open pipe and ~0U for more than one. A third keeps it at ~0U, so
                // an old pipe left open beside the new one is noticed.
                open = open ? ~0U : pipe.peer;
            }
        }
        return port.TakeSent().size() == 1 && open == Device::Pid(ADAPTER, number);
    };
    device.AddPartner(ADAPTER, SECOND);
    EXPECT_TRUE(speaksThrough(FIRST));
    // The partner in reserve may go and return without effect on the pipe in use. Only when the
    // first one leaves does the second take over, and withdrawing the first afterwards changes
    // nothing.
    device.Peer(Device::Pid(ADAPTER, SECOND)).Leave();
    EXPECT_TRUE(speaksThrough(FIRST));
    device.Peer(Device::Pid(ADAPTER, SECOND)).Return();
    device.Peer(Device::Pid(ADAPTER, FIRST)).Leave();
    EXPECT_TRUE(speaksThrough(SECOND));
    Withdraw(ADAPTER, FIRST);
    EXPECT_TRUE(speaksThrough(SECOND));
    Withdraw(ADAPTER, SECOND);
    device.AddPartner(ADAPTER, 3);
    EXPECT_TRUE(speaksThrough(3));
    device.ExpectCleanEnd();
}

TEST_F(Successors, OfUserManagementTakeOverByRegistering)
{
    using Hosts = std::set<std::string>;
    UserManager first{device}, second{device, Device::Pid(ARP_COMP_TYPE_EUM, SECOND)};
    // Both lists are emptied first, so afterwards they name only the manager that was asked about
    // this host. The last two digits of the address also end its MAC, so each host has its own.
    const auto appear = [&](const std::string &ip) {
        first.hosts.clear();
        second.hosts.clear();
        port.Receive(Request({ip, "02:00:00:00:01:" + ip.substr(ip.size() - 2)}, own));
        Device::Pass(0ms);
    };
    first.Start();
    first.Serve(UserManager::AUTHORISES, port.ifIndex);
    device.AddPartner(ARP_COMP_TYPE_EUM, SECOND);
    // The second one leaves before it ever registered. Its withdrawal must not end the service of
    // the first.
    second.endpoint.Leave();
    Withdraw(ARP_COMP_TYPE_EUM, SECOND);
    appear("192.0.2.11");
    EXPECT_EQ(first.hosts, Hosts{"192.0.2.11"}) << "a dead one was withdrawn";

    device.AddPartner(ARP_COMP_TYPE_EUM, SECOND);
    // Registering later takes the service over, although only the first one called Serve for this
    // port. When the second crashes, the first gets it back without registering again.
    second.Start();
    Device::Pass(1s);
    appear("192.0.2.12");
    EXPECT_EQ(first.hosts, Hosts{});
    EXPECT_EQ(second.hosts, Hosts{"192.0.2.12"});
    second.Crash();
    Device::Pass(10s);
    appear("192.0.2.13");
    EXPECT_EQ(first.hosts, Hosts{"192.0.2.13"}) << "who had registered before serves again";

    Withdraw(ARP_COMP_TYPE_EUM, FIRST);
    Withdraw(ARP_COMP_TYPE_EUM, SECOND);
    // With no manager left, hosts are still held back for a while. The same host is refused at
    // once and let in after 61 seconds.
    appear("192.0.2.14");
    EXPECT_FALSE(device.Entry("192.0.2.14")) << "a successor may still come";
    Device::Pass(61s);
    appear("192.0.2.14");
    EXPECT_TRUE(device.Entry("192.0.2.14")) << "nobody has to let it in any more";
    device.ExpectCleanEnd();
}

TEST_F(Successors, KeepTheAddressesThatTheyToldThemselves)
{
    enum : uint8_t { BEGIN = 11, END = 12, BATCH = 13, CHANGE = 14 };
    constexpr uint16_t ADD = 21, DELETE = 22;
    const auto tell = [&](uint32_t number, uint8_t type, const Wire &item, uint32_t sequence) {
        const auto length = static_cast<uint16_t>(20 + item.size());
        device.Peer(Device::Pid(ARP_COMP_TYPE_VSM, number))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(sequence).U32(0).Raw(item));
        board::Run();
    };
    // The value has 16 bytes and names one address as both first and last, so a range holds just
    // that one.
    const auto range = [](const std::string &ip, uint16_t what) {
        return Wire().U16(what).U16(16).U32(0).U32(0).U32(Ip(ip)).U32(Ip(ip));
    };
    // Sends a complete list from BEGIN to END. An address the partner told before and leaves out
    // now is no longer told by it.
    const auto push = [&](uint32_t number, const std::vector<std::string> &addresses) {
        uint32_t sequence = 1;
        tell(number, BEGIN, {}, sequence++);
        for (const std::string &ip : addresses) {
            tell(number, BATCH, range(ip, ADD), sequence++);
        }
        tell(number, END, {}, sequence);
    };
    // One sign for each of .51, .52 and .53 in this order: "+" when the device answers a request
    // for it. The old messages are dropped first so that none counts as an answer.
    const auto answered = [&] {
        std::string all;
        for (const char *ip : {"192.0.2.51", "192.0.2.52", "192.0.2.53"}) {
            port.TakeSent();
            port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, ip));
            all += port.TakeSent().empty() ? '-' : '+';
        }
        return all;
    };
    device.AddPartner(ARP_COMP_TYPE_VSM, SECOND);
    push(FIRST, {"192.0.2.51", "192.0.2.52"});
    push(SECOND, {"192.0.2.52", "192.0.2.53"});
    EXPECT_EQ(answered(), "+++");
    // The first partner no longer tells .52, but the second does, so it stays. Then the roles are
    // swapped: the first tells it again and the second deletes it.
    push(FIRST, {"192.0.2.51"});
    EXPECT_EQ(answered(), "+++");
    push(FIRST, {"192.0.2.51", "192.0.2.52"});
    tell(SECOND, CHANGE, range("192.0.2.52", DELETE), 0);
    EXPECT_EQ(answered(), "+++") << "the other one still tells it";
    Withdraw(ARP_COMP_TYPE_VSM, FIRST);
    // .51 and .52 were last told by the first partner alone and go with it, while .53 belongs to
    // the second.
    EXPECT_EQ(answered(), "--+");
    device.AddPartner(ARP_COMP_TYPE_VSM, FIRST);  // the same process again
    push(FIRST, {"192.0.2.51"});
    // Long enough for a delayed removal left from the withdrawal to show. It must take neither the
    // .51 that was told anew nor the second partner's .53.
    Device::Pass(2min);
    EXPECT_EQ(answered(), "+-+");
    device.ExpectCleanEnd();
}

}  // namespace
