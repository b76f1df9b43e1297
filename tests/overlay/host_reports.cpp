// What the host-route service is told of this device's hosts.

#include "chance.h"
#include "frame/arp_bas_cache.h"
#include "frame/text.h"
#include "diagnostics/show_host_routes.h"
#include "host_collector.h"
#include "host_distributor.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/arp_vstm_producer.h"
#include "protocol/arp_bas_packet.h"
#include "qmb_board.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "user_manager.h"

namespace {

using namespace lab;
using Notes = std::vector<HostCollector::Note>;

constexpr uint32_t PORT = 101;
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};
constexpr uint8_t ACK = ARP_MSG_FLAG_ACK;

/// A bridge domain with a gateway whose hosts are collected.
struct Reporter : Bridge {
    // The gateway has to exist before Collect() can name it. The service is created but not
    // started: tests call Start() themselves, so that they can choose what the device already
    // knows by then.
    explicit Reporter(uint32_t productType = 0) : Bridge(productType), gateway(AddGateway()), service(*this)
    {
        AddMember(PORT);
        BindVni();
        Collect();
    }

    board::Record CollectRecord(bool on = true)
    {
        return board::Record(12).U32(0, gateway.ifIndex).U32(8, on);
    }

    // Passing no time still lets the device do the work that is due, so the setting has taken
    // effect when the call returns.
    void Collect(bool on = true)
    {
        EXPECT_EQ(Management().Set(ARP_SETTING_IF_HOST_ROUTES, CollectRecord(on)), 0u);
        Pass(0s);
    }

    // The request asks for the gateway's address and arrives on the gateway's interface, so the
    // gateway learns the sender.
    void Speak(const lab::Host &host)
    {
        Say(PORT, Request(host, "192.0.2.1"), gateway.ifIndex);
        Pass(0s);
    }

    /// Puts changes into the cache as if entries had changed.
    void Change(const std::vector<ARP_BUFF_TBL> &changes)
    {
        // Goes straight to the message cache that belongs to the service's endpoint and leaves the
        // ARP table alone. Tests can thus report fields and amounts of hosts that no entry stands
        // for; a later batch that is read from the table won't have them.
        Run([&](ARP_COMP_CB *ctx) {
            ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(service.endpoint.Id(), ctx);
            ARP_TBL_CACHE_StoreNodeBuff(changes.data(), static_cast<uint32_t>(changes.size()), cache, ctx);
        });
        Pass(0s);
    }

    Port gateway;
    HostCollector service;
};

// Does for a plain Bridge what Reporter::Collect() does, but passes no time: the caller has to do
// that before it looks at the result.
void Collect(Bridge &bridge, const Port &gateway, bool on)
{
    EXPECT_EQ(bridge.Management().Set(ARP_SETTING_IF_HOST_ROUTES, board::Record(12).U32(0, gateway.ifIndex).U32(8, on)),
              0u);
}

// Takes the gateway from the bridge domain first and then deletes the interface's own settings,
// which are a separate record.
void RemoveGateway(Bridge &bridge, const Port &gateway)
{
    bridge.RemoveGateway(gateway);
    bridge.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, gateway.ifIndex));
}

/// What the service should know of a gateway's hosts: all when it is up and collects.
std::set<std::string> HostsOf(Bridge &bridge, const Port &gateway)
{
    // Works out the expected hosts from the interface's entries, so it can be compared with what
    // the service has collected. Incomplete entries don't count, and nothing does while collection
    // is off.
    std::set<std::string> hosts;
    const ARP_IFNET *ifnet =
        bridge.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(gateway.ifIndex, ctx); });
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        // True only for the gateway's own addresses while it is down. Learnt hosts aren't affected
        // by the state of the gateway here.
        const bool isOurs = entry.key.ArpType == ARP_TBL_TYPE_IF && !(ifnet->IfStatus & ARP_IF_PROTOCOL_UP);
        const bool isElsewhere = entry.key.ArpType == ARP_TBL_TYPE_RD;
        if (ifnet->CollectHostFlag == 1 && !ARP_ENTRY_IsIncomplete(&entry) && !isOurs && !isElsewhere) {
            hosts.insert(HostCollector::Name(entry.key.IpAddr, entry.key.VrfIndex));
        }
    }
    return hosts;
}

/// The blocks that a partner was sent, without the acknowledgements.
std::vector<board::Bytes> TakeBlocks(board::Endpoint &endpoint)
{
    std::vector<board::Bytes> blocks;
    for (const board::Message &message : endpoint.TakeSent()) {
        const uint8_t type = message.bytes[ARP_MSG_AT_TYPE];
        // Two kinds of messages are left out: answers to the service, which have the ACK flag, and
        // types from ARP_VSTM_MSG_APPLY_SERVICE on, which aren't part of the exchange about hosts
        // that the tests compare.
        if (!(message.bytes[ARP_MSG_AT_FLAG] & ACK) && type < ARP_VSTM_MSG_APPLY_SERVICE) {
            blocks.push_back(message.bytes);
        }
    }
    return blocks;
}

TEST(HostReports, TellOfAConfiguredHostWhoseAddressTheGatewayGivesUp)
{
    Reporter device;
    const ARP_MAC mac = Mac(HOST.mac);
    device.interfaces.SetAddresses(device.gateway.ifIndex, {"192.0.2.1/24", HOST.ip + "/24"});
    // From here on .7 has two reasons to be known: it is an address of the gateway and a
    // configured host. The test takes away the first one and expects the second to hold it.
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip(HOST.ip), .mac = mac, .ifIndex = device.gateway.ifIndex});
    device.service.Start();
    EXPECT_EQ(device.service.Known(), ".1 .7");
    device.interfaces.SetAddresses(device.gateway.ifIndex, {"192.0.2.1/24", "192.0.2.9/24"});
    Device::Pass(1s);
    // The new address .9 is added and .7 stays, although the same change took it from the gateway.
    EXPECT_EQ(device.service.Known(), ".1 .7 .9");
    device.interfaces.SetAddresses(device.gateway.ifIndex, {"192.0.2.1/24"});
    Device::Pass(1s);
    // The counterpart: .9 had nothing but the gateway, so it goes together with the address.
    EXPECT_EQ(device.service.Known(), ".1 .7");
}

/// The address of a VRRP group may also be the gateway's own, or a configured host's: whichever goes, the other stays.
TEST(HostReports, KeepAnAddressAsLongAsSomethingHasIt)
{
    Reporter device;
    const uint32_t gateway = device.gateway.ifIndex;
    const board::Record host = settings::StaticHost{.ip = Ip("192.0.2.9"), .ifIndex = gateway};
    // A null pointer sends the attribute without any content, which takes the group's address
    // away.
    const auto setGroup = [&](const char *ip) {
        device.interfaces.Set({.ifIndex = gateway}, ARP_IFM_ATTR_VRRP_IP,
                              ip ? Wire().U32(Ip(ip)).U8(7).U8(0).U16(0) : Wire());
    };
    // The steps build on each other, so their order matters. For example, .1 is both the gateway's
    // and the group's until the gateway changes to .2; it then stays for the group alone, and goes
    // when the group moves to .9. From there on .9 belongs to the group, the configured host or
    // both, until the interface is deleted.
    const struct {
        std::function<void()> happens;
        const char *known;
    } steps[] = {
        {[&] { setGroup("192.0.2.1"); }, ".1"},
        {[&] { setGroup(nullptr); }, ".1"},
        {[&] { setGroup("192.0.2.1"); }, ".1"},
        {[&] { device.interfaces.SetState(gateway, false); }, ""},
        {[&] { device.interfaces.SetState(gateway, true); }, ".1"},
        {[&] { device.interfaces.SetAddresses(gateway, {"192.0.2.2/24"}); }, ".1 .2"},
        {[&] { device.Management().Create(ARP_SETTING_STATIC_HOST, host); }, ".1 .2 .9"},
        {[&] { setGroup("192.0.2.9"); }, ".2 .9"},
        {[&] { setGroup(nullptr); }, ".2 .9"},
        {[&] { setGroup("192.0.2.9"); }, ".2 .9"},
        {[&] { device.Management().Delete(ARP_SETTING_STATIC_HOST, host); }, ".2 .9"},
        {[&] { device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, gateway)); }, ""},
    };
    device.service.Start();
    for (const auto &step : steps) {
        // The distance from the start of the array is the number of the step, which a failure then
        // shows.
        SCOPED_TRACE(&step - steps);
        step.happens();
        Device::Pass(1s);
        EXPECT_EQ(device.service.Known(), step.known);
    }
}

/// User management may only look for hosts that use the virtual gateway there: it doesn't report the gateway itself.
TEST(HostReports, FollowAGatewayWhoseUsersAreLookedFor)
{
    Reporter device;
    const uint32_t gateway = device.gateway.ifIndex;
    device.AddPartner(ARP_COMP_TYPE_EUM);
    UserManager manager(device);
    manager.Start();
    // Set up before the service starts, so that user management already looks after the gateway
    // when its addresses are first reported.
    manager.Serve(UserManager::DETECTS, gateway);
    device.service.Start();
    const board::Record distributed = board::Record(10).U32(0, gateway).U8(4, 1);
    // The gateway's own address must follow each change although user management is involved: it
    // is replaced by .2, withdrawn while the gateway is a distributed one, and told again
    // afterwards.
    const struct {
        std::function<void()> happens;
        const char *known;
    } steps[] = {
        {[&] { device.interfaces.SetAddresses(gateway, {"192.0.2.2/24"}); }, ".2"},
        {[&] { device.Management().Create(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed); }, ""},
        {[&] { device.Management().Delete(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed); }, ".2"},
        {[&] { device.BindVni(VNI + 1); }, ".2"},
    };
    for (const auto &step : steps) {
        SCOPED_TRACE(&step - steps);
        step.happens();
        Device::Pass(1s);
        EXPECT_EQ(device.service.Known(), step.known);
    }
    // Known() only shows addresses, so .2 looks the same before and after the last step. That the
    // new VNI was told has to be read from the value.
    WireReader own(device.service.hosts["192.0.2.2"].data(), ARP_VSTM_HOST_VALUE);
    EXPECT_EQ(own.U32(ARP_VSTM_HOST_AT_VNI), VNI + 1);
}

/// The addresses of a distributed gateway are everywhere, a configured host isn't, also where a VRRP group has its
/// address.
TEST(HostReports, KeepAConfiguredHostWhoseGatewayBecomesADistributedOne)
{
    // Borrows a value of the same type to mean that user management isn't asked to serve the
    // gateway at all.
    constexpr auto NOBODY = UserManager::BRIDGE_DOMAIN;
    for (const auto service : {NOBODY, UserManager::AUTHORISES, UserManager::DETECTS}) {
        SCOPED_TRACE(service);
        Reporter device;
        const uint32_t gateway = device.gateway.ifIndex;
        device.AddPartner(ARP_COMP_TYPE_EUM);
        UserManager manager(device);
        manager.Start();
        if (service != NOBODY) {
            manager.Serve(service, gateway);
        }
        device.service.Start();
        // The configured host and the VRRP group share .9 on purpose: the group's address is one
        // that a distributed gateway stops reporting, the configured host's isn't, and the latter
        // has to win.
        device.Management().Create(ARP_SETTING_STATIC_HOST,
                                   settings::StaticHost{.ip = Ip("192.0.2.9"), .ifIndex = gateway});
        device.interfaces.Set({.ifIndex = gateway}, ARP_IFM_ATTR_VRRP_IP,
                              Wire().U32(Ip("192.0.2.9")).U8(7).U8(0).U16(0));
        Device::Pass(1s);
        EXPECT_EQ(device.service.Known(), ".1 .9");
        device.Management().Create(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, board::Record(10).U32(0, gateway).U8(4, 1));
        Device::Pass(1s);
        // .1 was the gateway's alone and goes. .9 remains for the configured host.
        EXPECT_EQ(device.service.Known(), ".9");
        // User management has to know the host exactly when it serves the gateway, whichever of
        // the two services that is.
        EXPECT_EQ(manager.hosts.contains("192.0.2.9"), service != NOBODY);
    }
}

TEST(HostReports, GoToASuccessorThatAskedBeforeItServed)
{
    Reporter device;
    device.Speak(HOST);
    device.service.Start();
    device.AddPartner(ARP_COMP_TYPE_VSTM, 2);
    HostCollector successor{device, Device::Pid(ARP_COMP_TYPE_VSTM, 2)};
    // The successor asks while the first service is still there. It gets nothing yet, but the
    // request must not be forgotten, as it isn't repeated below.
    successor.Start();
    // A host that appears between the request and the change of service: the successor must get it
    // too, so it can't be served from what was known when it asked.
    device.Speak(OTHER);
    EXPECT_EQ(successor.Known(), "");
    EXPECT_EQ(device.service.Known(), ".1 .7 .8");
    device.RemovePartner(ARP_COMP_TYPE_VSTM);
    Device::Pass(10s);
    // Without another Start(), the successor has all hosts within ten seconds of the first
    // service's end.
    EXPECT_EQ(successor.Known(), ".1 .7 .8");
    device.ExpectCleanEnd();
}

TEST(HostReports, BeginWhenTheServiceAsks)
{
    Reporter device;
    device.Speak(HOST);
    // Drops what was sent before the start, so that the blocks counted below are those of the
    // exchange alone.
    device.service.endpoint.TakeSent();
    device.service.Start();
    EXPECT_EQ(device.service.Known(), ".1 .7");
    // Builds a block as the device should send it. The header takes 2 + 1 + 1 + 4 * 4 = 20 bytes
    // and its length field includes the item: with the 16 bytes of the second block's item it says
    // 36. The code goes into the upper half of its word.
    const auto block = [](uint8_t type, uint32_t code, uint32_t number, const Wire &item = {}) {
        const auto length = static_cast<uint16_t>(20 + item.size());
        return Wire().U16(length).U8(0).U8(type).U32(0).U32(code << 16).U32(number).U32(0).Raw(item);
    };
    std::vector<board::Bytes> blocks = TakeBlocks(device.service.endpoint);
    // The types are 3, 4, 5, 9, 10 and 11, in this order. The fifth block carries the hosts and
    // isn't compared here, as Known() has already shown what arrived.
    ASSERT_EQ(blocks.size(), 6u);
    EXPECT_EQ(blocks[0], block(3, 0, 0));
    EXPECT_EQ(blocks[1], block(4, 7, 0, Wire().U16(33).U16(12).U32(2).U32(0).U32(0)));
    EXPECT_EQ(blocks[2], block(5, 0, 0));
    EXPECT_EQ(blocks[3], block(9, 7, 0));
    // The end of the batch has the number of the last update, here 1, once in the header and once
    // in its item.
    EXPECT_EQ(blocks[5], block(11, 7, 1, Wire().U16(28).U16(4).U32(1)));

    // The page has to tell the same story as the blocks: one batch with one update, its end
    // acknowledged, and no update outside a batch because no host changed after the start.
    const std::string page = device.Show(ARP_MNT_GetVstmInfo, {"producer"}).at(0);
    for (const char *line :
         {"Fsm State            :READY\n", "Last Flow Start Time :--\r\n", "Batch Sequence Num   :1\n",
          "   Receive Batch Add Producer End Ack     = 1\r\n", "   Send Batch Update                      = 1\r\n",
          "   Receive Batch Update End Ack           = 1\r\n", "   Send Real Update                       = 0\r\n"}) {
        EXPECT_NE(page.find(line), std::string::npos) << line << page;
    }

    // A request comes back as it was, marked as answered.
    const Wire request = Wire().U16(28).U8(0x04).U8(25).U32(11).U16(9).U16(5).U32(12).U32(13).U32(14).U32(15);
    Wire answer = request;
    // The flags keep their 0x04 and get 0x80 on top.
    answer[2] = 0x84;
    // Offsets 10 and 11 hold the 5 of the request. In the answer this field is 0; all other bytes
    // come back unchanged.
    answer[11] = 0;
    device.service.endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_VSTM), request);
    Device::Pass(0s);
    EXPECT_EQ(device.service.endpoint.TakeSent().front().bytes, answer);
    device.ExpectCleanEnd();
}

TEST(HostReports, RepeatWhatIsNotAnsweredLessAndLessOften)
{
    Reporter device;
    device.Speak(HOST);
    device.service.answers = false;
    device.service.Start();
    // In each step of the exchange: what is sent until the service agrees.
    for (const uint8_t type : {3, 4, 5, 9, 11}) {
        SCOPED_TRACE(int{type});
        std::vector<int> pauses;
        // Holds what the agreement to the step before has set off. The last note counts, since
        // updates may come before the end of the batch.
        Notes notes = device.service.TakeNotes();
        ASSERT_FALSE(notes.empty());
        EXPECT_EQ(notes.back().type, type);
        for (int second = 1, last = 0; pauses.size() < 7; second++) {
            Device::Pass(1s);
            if (!device.service.TakeNotes().empty()) {
                // Counts the seconds since the repetition before. Repetitions seen in seconds 4
                // and 14 give pauses of 4 and 10.
                pauses.push_back(second - std::exchange(last, second));
            }
            // Keeps the loop from running forever if the device stops repeating. The pauses
            // expected below add up to 130 seconds, so 200 leave room for the first one.
            ASSERT_LT(second, 200);
        }
        pauses.erase(pauses.begin());  // a second more or less went by before
        // Each pause is five seconds longer than the one before, up to 30, where it stays.
        EXPECT_EQ(pauses, (std::vector<int>{10, 15, 20, 25, 30, 30}));
        // Neither a refusal nor a message without the ACK flag may move the exchange on, or make
        // the device repeat at once. Only the clean agreement further down leads to the next step.
        device.service.Send(type, ACK, 1);  // refused
        device.service.Send(type);          // no answer
        Device::Pass(0s);
        EXPECT_EQ(device.service.TakeNotes(), Notes{});
        device.service.Send(type, ACK);
        if (type == 5) {
            // The batch begins when the service asks for it. As its answers are switched off, the
            // test asks in its place; without this the device would have no reason to send type 9.
            device.service.RequestSmoothing();
        }
        Device::Pass(0s);
    }
    // After the last agreement nothing is left to repeat. The minute is twice the longest pause,
    // so a repetition would show.
    Device::Pass(1min);
    EXPECT_EQ(device.service.TakeNotes(), Notes{});
}

TEST(HostReports, FollowTheHosts)
{
    Reporter device;
    HostCollector &service = device.service;
    service.Start();
    const auto known = [&] {
        Device::Pass(1s);
        return service.Known();
    };
    EXPECT_EQ(known(), ".1");
    device.Speak(HOST);
    EXPECT_EQ(known(), ".1 .7");
    // The same address with another MAC. The list of addresses can't show this, so the MAC is read
    // from the value below.
    device.Speak({HOST.ip, OTHER.mac});
    device.interfaces.Set({.ifIndex = device.gateway.ifIndex}, ARP_IFM_ATTR_VRRP_IP,
                          Wire().U32(Ip("192.0.2.100")).U8(7).U8(0).U16(0));
    // The names are sorted as text, which puts .100 before .7.
    EXPECT_EQ(known(), ".1 .100 .7");
    WireReader host(service.hosts[HOST.ip].data(), ARP_VSTM_HOST_VALUE);
    EXPECT_EQ(host.Mac(ARP_VSTM_HOST_AT_MAC), Mac(OTHER.mac));

    const auto vni = [&] {
        Device::Pass(1s);
        return WireReader(service.hosts[HOST.ip].data(), ARP_VSTM_HOST_VALUE).U32(ARP_VSTM_HOST_AT_VNI);
    };
    EXPECT_EQ(vni(), VNI);
    // Without a VNI the host isn't withdrawn: it is told again with VNI 0, and once more when the
    // domain gets a new one.
    EXPECT_EQ(device.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI}), 0u);
    EXPECT_EQ(vni(), 0u);
    device.BindVni(VNI + 1);
    EXPECT_EQ(vni(), VNI + 1);

    // The gateway's own address has a MAC too, and a change of it has to be told although no host
    // has spoken.
    device.interfaces.SetMac(device.gateway.ifIndex, Mac("02:00:00:00:00:99"));
    Device::Pass(1s);
    EXPECT_EQ(WireReader(service.hosts["192.0.2.1"].data(), ARP_VSTM_HOST_VALUE).Mac(ARP_VSTM_HOST_AT_MAC),
              Mac("02:00:00:00:00:99"));

    // The addresses of a distributed gateway are everywhere.
    const board::Record distributed = board::Record(10).U32(0, device.gateway.ifIndex).U8(4, 1);
    device.Management().Create(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed);
    // Both the gateway's address and the group's are withdrawn, while the learnt host stays.
    EXPECT_EQ(known(), ".7");
    device.Management().Delete(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed);
    EXPECT_EQ(known(), ".1 .100 .7");

    // Collection may be switched off by a value in the setting or by deleting the setting. Both
    // have to withdraw all hosts.
    const std::function<void()> ends[] = {
        [&] { device.Collect(false); },
        [&] { device.Management().Delete(ARP_SETTING_IF_HOST_ROUTES, device.CollectRecord()); }};
    for (const auto &end : ends) {
        end();
        EXPECT_EQ(known(), "");
        // Only the report ends: the device itself keeps the entry.
        EXPECT_NE(device.Entry(HOST.ip), nullptr);
        // A host that speaks while collection is off isn't told, but has to be among those told
        // when it is switched on again.
        device.Speak(OTHER);
        EXPECT_EQ(known(), "");
        device.Collect();
        EXPECT_EQ(known(), ".1 .100 .7 .8");
    }
    Device::Pass(20min);
    // The learnt hosts have aged out by now and were withdrawn. The gateway's addresses don't age.
    EXPECT_EQ(known(), ".1 .100");
    EXPECT_EQ(service.gaps, 0u);
    device.ExpectCleanEnd();
}

/// A learnt host stays while its gateway is down for a moment; a configured one is there when the gateway is.
TEST(HostReports, LeaveOutWhatIsConfiguredForAGatewayThatIsDown)
{
    Reporter device;
    device.Speak(HOST);
    device.service.Start();
    const ARP_MAC mac = Mac(HOST.mac);
    // Names no interface, unlike the records in the other tests, so the device has to find the
    // gateway by the address.
    const board::Record record = settings::StaticHost{.ip = Ip(HOST.ip), .mac = mac};
    device.interfaces.SetState(device.gateway.ifIndex, false);
    // Turns the learnt host into a configured one while the gateway is down. That takes away what
    // kept it known, so it has to be withdrawn as well.
    device.Management().Set(ARP_SETTING_STATIC_HOST, record);
    Device::Pass(1s);
    EXPECT_EQ(device.service.Known(), "");
    device.interfaces.SetState(device.gateway.ifIndex, true);
    Device::Pass(1s);
    // Nobody has spoken since: the configured host comes back with the gateway's state alone.
    EXPECT_EQ(device.service.Known(), ".1 .7");
}

/// A withdrawal is for the service alone: what others still wait for is told as it is.
TEST(HostReports, AreWithdrawnFromNobodyElse)
{
    Reporter device;
    device.service.Start();
    device.Speak(HOST);
    const auto *entry = device.Entry(HOST.ip);
    device.Run([&](ARP_COMP_CB *ctx) {
        auto *waiting = const_cast<ARP_TBL_ENTRY *>(entry);
        // Makes the entry wait for two receivers at once, as if neither had been told of its last
        // change.
        waiting->SendFlag |= ARP_TO_STANDBY | ARP_TO_VSTM;
        ARP_TABLE_LinkTbl2WaitList(waiting, 0, ctx);
        // Withdraws the gateway's hosts from the service. The entry must lose the service's flag
        // only: the standby board still has to be told of it, so it stays in the wait list and
        // isn't marked as deleted.
        ARP_P_LinkTable2VstmCache(ARP_IFNET_GetIfByIfIndex(device.gateway.ifIndex, ctx), 1, ctx);
        EXPECT_EQ(waiting->SendFlag & ARP_TO_ALL, ARP_TO_STANDBY);
        EXPECT_EQ(waiting->DelFlag, 0);
        EXPECT_TRUE(waiting->waitLink.Linked());
    });
    Device::Pass(1s);
    EXPECT_EQ(device.service.Known(), "");
    // The same entry as before, neither deleted nor made anew.
    EXPECT_EQ(device.Entry(HOST.ip), entry);
}

/// Hosts that a bridge domain's proxy has learnt, without a gateway.
TEST(HostReports, TellOfHostsBehindTheProxy)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.BindVni();
    HostCollector service(bridge);
    service.Start();
    // There is no gateway here, so the request goes from host to host and only the proxy can learn
    // the sender.
    bridge.Say(PORT, Request(HOST, OTHER.ip));
    Device::Pass(1s);
    // The proxy knows the host already, but the bridge domain hasn't been told to report its
    // hosts.
    EXPECT_EQ(service.Known(), "");
    bridge.SetHosts(900, true);
    Device::Pass(1s);
    EXPECT_EQ(service.Known(), ".7");
    bridge.Say(PORT, Request(OTHER, HOST.ip));
    // Asks for a verification just after a new host was learnt: the host must be known whether it
    // is told by itself or in the batch.
    service.RequestVerification();
    Device::Pass(1s);
    EXPECT_EQ(service.Known(), ".7 .8");
    bridge.SetHosts(900, false);
    Device::Pass(1s);
    EXPECT_EQ(service.Known(), "");
    // Switching the reports off withdraws the host from the service and leaves it in the bridge
    // domain.
    EXPECT_NE(bridge.Host(HOST.ip), nullptr);
}

/// A board that steps down leaves the service to the new primary, whatever it was about to repeat.
TEST(HostReports, AreThePrimaryBoardsAlone)
{
    const lab::Host gone{"192.0.2.9", "02:00:00:00:00:09"};
    Reporter device;
    device.Speak(HOST);
    device.Speak(gone);
    device.service.Start();
    // The request below now starts a batch that nobody agrees to, so the board has a message to
    // repeat at the moment it steps down.
    device.service.answers = false;
    device.service.RequestSmoothing();
    Device::Pass(1s);
    device.Board().StopPrimary();
    Device::Pass(0s);
    device.service.endpoint.TakeSent();
    device.Collect();  // settings reach both boards
    // Two minutes are far more than the longest pause between repetitions, 30 seconds. Neither the
    // open batch nor the new setting may cause a message in that time.
    Device::Pass(2min);
    EXPECT_EQ(device.service.endpoint.TakeSent().size(), 0u);
    // Deletes the host while the board isn't primary, so no withdrawal can be sent for it.
    device.Run(
        [&](ARP_COMP_CB *ctx) { ARP_TABLE_DelArpTable(const_cast<ARP_TBL_ENTRY *>(device.Entry(gone.ip)), ctx); });
    device.Part<board::WarmStore>().tables.clear();  // where the other board had deleted it too

    device.service.answers = true;
    device.Board().BecomePrimary();
    Device::Pass(1s);
    device.Speak(OTHER);
    device.service.Start();
    // .9 is gone although it was never withdrawn: the batch after the new start leaves it out, and
    // the service forgets what a batch lacks.
    EXPECT_EQ(device.service.Known(), ".1 .7 .8");
}

/// A service that comes back elsewhere is the only one from then on.
TEST(HostReports, FollowTheServiceToItsNewPlace)
{
    Reporter device;
    device.Speak(HOST);
    device.service.Start();
    device.service.Crash();
    device.AddPartner(ARP_COMP_TYPE_VSTM, 2);
    Device::Pass(1s);
    // Created only after its partner was added, under the process number of the new place.
    HostCollector moved(device, Device::Pid(ARP_COMP_TYPE_VSTM, 2));
    moved.Start();
    EXPECT_EQ(moved.Known(), ".1 .7");
    device.Speak(OTHER);
    // A change after the move goes to the new place as well, not only the batch at its start.
    EXPECT_EQ(moved.Known(), ".1 .7 .8");
    EXPECT_EQ(moved.gaps, 0u);
}

/// A host stays known while its bridge domain gets a gateway, and however that goes.
TEST(HostReports, KeepAHostWhoseGatewayComesAndGoes)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.BindVni();
    bridge.SetHosts(900, true);
    HostCollector service(bridge);
    service.Start();
    bridge.Say(PORT, Request(HOST, OTHER.ip));
    Device::Pass(1s);
    EXPECT_EQ(service.Known(), ".7");
    const struct {
        int minutes;  // that it is there: the bridge domain forgets a host after 15
        bool losesAddress;
    } gateways[] = {{5, false}, {40, false}, {5, true}, {40, true}};
    // The minutes lie on both sides of the 15 after which the bridge domain forgets a host: with 5
    // its own knowledge would last, with 40 it has to be kept up or handed back. Each is tried
    // with a gateway that is removed and with one that only loses its address.
    for (const auto &[minutes, losesAddress] : gateways) {
        SCOPED_TRACE(minutes);
        SCOPED_TRACE(losesAddress);
        const Port gateway = bridge.AddGateway();
        Collect(bridge, gateway, true);
        // The host speaks every five minutes, so 40 minutes are eight rounds. It speaks to the
        // gateway only, never again to another host.
        for (int minute = 0; minute < minutes; minute += 5) {
            bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
            Device::Pass(5min);
            EXPECT_EQ(service.Known(), ".1 .7") << minute;
        }
        if (losesAddress) {
            bridge.interfaces.SetAddresses(gateway.ifIndex, {});
        } else {
            RemoveGateway(bridge, gateway);
        }
        Device::Pass(1s);
        // The bridge domain has to know the host as soon as the gateway is gone, without hearing
        // from it again. Otherwise the service would lose it here.
        EXPECT_NE(bridge.Host(HOST.ip), nullptr);
        EXPECT_EQ(service.Known(), ".7");
    }
}

/// The bridge domain and its gateway both know a host: the service forgets it when neither tells of it any more.
TEST(HostReports, KeepAHostThatIsStillToldByOthers)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.BindVni();
    const Port gateway = bridge.AddGateway();
    HostCollector service(bridge);
    service.Start();
    // The host speaks twice, once to the gateway and once to another host, so that both the
    // gateway and the bridge domain have learnt it before either may report.
    bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
    bridge.Say(PORT, Request(HOST, OTHER.ip));
    // Who is switched on or off in a step.
    enum Teller { DOMAIN, GATEWAY };
    const struct {
        Teller teller;
        bool isOn;
        // While both tell of .7, either may stop without a withdrawal. It goes only in the last
        // step, when the second of them stops. .1 comes and goes with the gateway alone.
        const char *known;
    } steps[] = {{DOMAIN, true, ".7"},    {GATEWAY, true, ".1 .7"}, {DOMAIN, false, ".1 .7"},
                 {DOMAIN, true, ".1 .7"}, {GATEWAY, false, ".7"},   {DOMAIN, false, ""}};
    for (const auto &step : steps) {
        SCOPED_TRACE(&step - steps);
        if (step.teller == DOMAIN) {
            bridge.SetHosts(900, step.isOn);
        } else {
            Collect(bridge, gateway, step.isOn);
        }
        Device::Pass(1s);
        EXPECT_EQ(service.Known(), step.known);
    }
}

/// The service finds each field of a change in its place.
TEST(HostReports, DescribeEachHost)
{
    constexpr uint8_t ADD = ARP_BUFF_ADD, DELETE = ARP_BUFF_DELETE, MODIFY = ARP_BUFF_MODIFY;
    constexpr uint32_t ROUTER = 1, SWITCH = 5;
    // Nearly every field has a value of its own, so that two fields that changed places in the
    // message would show. It has both a port and a tunnel; each case changes only what it is
    // about.
    const ARP_BUFF_TBL plain = {.IfIndex = 1,
                                .IpAddr = Ip(HOST.ip),
                                .operation = ADD,
                                .ArpType = ARP_TBL_TYPE_DYNAMIC,
                                .receivers = ARP_TO_VSTM,
                                .MacAddr = Mac(HOST.mac),
                                .VrIndex = 2,
                                .VrfIndex = 3,
                                .WorkIfIndex = 101,
                                .BridgeID = BD,
                                .PeVid = 20,
                                .CeVid = 30,
                                .TunnelEncapId = VNI,
                                .TunnellDstIp = Ip("198.51.100.2")};
    const board::Bytes ipv6 = {0x20, 1, 0xd, 0xb8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9}, none(16);
    const struct {
        const char *what;
        uint32_t product;
        std::function<void(ARP_BUFF_TBL &)> change;
        uint8_t pathType;
        uint32_t path;
        // 49 tells of a host and 50 withdraws it.
        std::vector<uint16_t> items = {49};
        bool isIpv6 = false, isMoved = false;
    } cases[] = {
        {"behind a port", ROUTER, [](auto &) {}, 1, 101},
        {"behind a tunnel", ROUTER, [](auto &host) { host.WorkIfIndex = 0; }, 2, plain.TunnellDstIp},
        {"behind an IPv6 tunnel",
         ROUTER,
         [&](auto &host) {
             host.TunnelType = ARP_TUNNEL_VXLAN6;
             host.WorkIfIndex = host.TunnellDstIp = 0;
             std::copy(ipv6.begin(), ipv6.end(), host.TunnellDstIpv6);
         },
         2,
         0,
         {49},
         true},
        {"the gateway", ROUTER,
         [](auto &host) {
             host.ArpType = ARP_TBL_TYPE_IF;
             host.WorkIfIndex = host.TunnellDstIp = 0;
         },
         0, 0},
        {"static on a router", ROUTER, [](auto &host) { host.ArpType = ARP_TBL_TYPE_STATIC; }, 0, 0},
        {"static on a switch", SWITCH, [](auto &host) { host.ArpType = ARP_TBL_TYPE_STATIC; }, 1, 101},
        {"moved", ROUTER, [](auto &host) { host.moveFlag = 1; }, 1, 101, {49}, false, true},
        {"gone",
         ROUTER,
         [](auto &host) {
             // The host is marked as moved here, but a mere withdrawal must not pass that on:
             // isMoved stays false for this case.
             host.moveFlag = 1;
             host.operation = DELETE;
         },
         1,
         101,
         {50}},
        {"gone and back",
         ROUTER,
         [](auto &host) {
             // A change of this kind becomes two items in one message, the withdrawal before the
             // news. Here both of them carry the mark.
             host.moveFlag = 1;
             host.operation = MODIFY;
         },
         1,
         101,
         {50, 49},
         false,
         true},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        // Each case gets a new device, so the block expected has number 1 every time. The product
        // type matters for static hosts: a switch names their port, a router leaves the path
        // empty.
        Reporter device(test.product);
        device.service.Start();
        device.service.endpoint.TakeSent();
        ARP_BUFF_TBL host = plain;
        // The template's interface index is only a placeholder, as the gateway's is known once the
        // device exists.
        host.IfIndex = device.gateway.ifIndex;
        test.change(host);
        device.Change({host});
        // The value has 72 bytes. When a host has both a port and a tunnel end, the path names the
        // port, type 1, while the tunnel end still stands in its own field further up.
        const Wire value = Wire()
                               .U32(2)
                               .U32(VNI)
                               .U32(host.IpAddr)
                               .U32(host.TunnellDstIp)
                               .Raw({2, 0, 0, 0, 0, 7})
                               .U16(0)
                               .U32(3)
                               .U8(0)
                               .U8(test.isIpv6 ? 16 : 0)
                               .U16(0)
                               .U32(BD)
                               .U32(0)
                               .Raw({0, 1, test.pathType, 2})
                               .U32(test.path)
                               .Raw(test.isIpv6 ? ipv6 : none)
                               .Raw({0, test.isMoved, 0, 0})
                               .U16(20)
                               .U16(30);
        Wire expected;
        // Each item has 4 bytes of type and length before its 72 bytes of value, so one item makes
        // a block of 20 + 76 = 96 bytes and two make 172.
        expected.U16(static_cast<uint16_t>(20 + 76 * test.items.size())).U16(8).U32(0).U32(7 << 16).U32(1).U32(0);
        for (const uint16_t item : test.items) {
            expected.U16(item).U16(72).Raw(value);
        }
        const std::vector<board::Bytes> blocks = TakeBlocks(device.service.endpoint);
        ASSERT_EQ(blocks.size(), 1u);
        EXPECT_EQ(blocks[0], expected);
    }
}

/// A thousand hosts take three messages, and the end comes behind the last one, however long that takes.
TEST(HostReports, EndABatchWhenAllIsSent)
{
    constexpr uint8_t BATCH_BEGIN = 9, BATCH_UPDATE = 10, BATCH_END = 11, REAL_UPDATE = 8;
    std::vector<ARP_BUFF_TBL> changes(1000, {.operation = ARP_BUFF_ADD, .receivers = ARP_TO_VSTM});
    for (uint32_t i = 0; i < changes.size(); i++) {
        changes[i].IpAddr = Ip("10.0.0.0") + i;
    }
    // 429 + 429 + 143 are 1001: the thousand made up here and the gateway's own address, which the
    // device adds. The end carries the number of the last update, 3.
    const Notes batch = {{BATCH_UPDATE, 1, 429}, {BATCH_UPDATE, 2, 429}, {BATCH_UPDATE, 3, 143}, {BATCH_END, 3}};
    Reporter device;
    HostCollector &service = device.service;
    service.Start();
    // The test agrees to the beginning and the end by itself, to put trouble in between.
    service.answers = false;
    enum Trouble { NONE, HELD_BACK, HELD_BACK_LATER, SLOW };
    for (const Trouble trouble : {NONE, HELD_BACK, HELD_BACK_LATER, SLOW}) {
        SCOPED_TRACE(trouble);
        service.RequestSmoothing();
        Device::Pass(0s);
        // Stored after the request but before the service has agreed to begin, so these hosts
        // belong to the batch and aren't told one by one.
        device.Change(changes);
        service.TakeNotes();
        if (trouble == HELD_BACK) {
            // Nothing can be sent from the very first update on.
            service.endpoint.SetFlowControl(true);
        } else if (trouble == HELD_BACK_LATER) {
            // Lets two calls pass and refuses the next two, so the batch is interrupted between
            // its updates and again at the first retry.
            device.Refuse({.call = "ZEL_MsgFlowCtrlAlloc_F", .skip = 2, .times = 2});
        } else if (trouble == SLOW) {
            // Makes the jobs run in small portions, so the batch isn't gathered in one go.
            board::SetReadingTime(60'000);
        }
        service.Send(BATCH_BEGIN, ACK);
        Device::Pass(0s);
        if (trouble == HELD_BACK) {
            EXPECT_EQ(service.TakeNotes(), Notes{});
            service.endpoint.SetFlowControl(false);
            Device::Pass(0s);
        } else if (trouble == HELD_BACK_LATER) {
            Device::Pass(16s);  // the second time it waits longer
        }
        board::SetReadingTime(0);
        // The same messages in each case: trouble may delay the batch, but neither split it
        // differently nor let the end overtake an update.
        EXPECT_EQ(service.TakeNotes(), batch);

        // What changes before the service has agreed to the end is told behind it.
        device.Change({changes[0]});
        EXPECT_EQ(service.TakeNotes(), Notes{});
        service.Send(BATCH_END, ACK);
        Device::Pass(0s);
        // The update outside the batch starts at number 1 again, in each of the four rounds.
        EXPECT_EQ(service.TakeNotes(), (Notes{{REAL_UPDATE, 1, 1}}));
    }
    device.ExpectCleanEnd();
}

/// What found no memory, or was refused, is told without another change, and nothing is repeated before that can help.
TEST(HostReports, MakeUpForWhatThePlatformRefused)
{
    Reporter device;
    HostCollector &service = device.service;
    // Refuses memory from the cache's own store until Allow() is called; other memory can still be
    // had.
    const board::Refusal shortage = {.call = "ZEL_SimpleAlloc_F",
                                     .subject = device.MemoryHandle(0x08590000 + ARP_MEM_CACHE),
                                     .times = board::ALWAYS};
    const auto forget = [&](const lab::Host &host) {
        device.Run(
            [&](ARP_COMP_CB *ctx) { ARP_TABLE_DelArpTable(const_cast<ARP_TBL_ENTRY *>(device.Entry(host.ip)), ctx); });
    };
    service.Start();
    device.Speak(HOST);
    service.TakeNotes();

    device.Refuse(shortage);
    device.Speak(OTHER);
    // A new host and a withdrawal, both during the shortage: neither can be noted in the cache, so
    // the device has to find both by itself afterwards.
    forget(HOST);
    Device::Pass(5min);
    // Five minutes without a message: a device that tried in vain would show here with messages
    // that lack the two changes.
    EXPECT_EQ(service.TakeNotes(), Notes{});
    device.Allow();
    Device::Pass(10s);
    EXPECT_EQ(service.Known(), ".1 .8");

    device.Refuse(shortage);
    service.RequestVerification();
    Device::Pass(5min);
    EXPECT_EQ(service.Known(), ".1 .8");  // the batch is still open
    device.Allow();
    Device::Pass(10s);
    // Type 11 is the end of the batch. It may come only after the hosts that the shortage held
    // back.
    EXPECT_EQ(service.TakeNotes().back().type, 11);
    EXPECT_EQ(service.Known(), ".1 .8");

    service.gaps = 0;
    // One message is refused at the moment of sending, after it was built. The host is unknown at
    // first and must arrive by another attempt, without a new change.
    device.Refuse({.call = "ZEL_SEND_MSG", .subject = service.endpoint.Id()});
    device.Speak(HOST);
    EXPECT_EQ(service.Known(), ".1 .8");
    Device::Pass(6s);
    EXPECT_EQ(service.Known(), ".1 .7 .8");
    // The attempt that failed must not leave a gap in the numbers that the service sees.
    EXPECT_EQ(service.gaps, 0u);
    device.ExpectCleanEnd();
}

/// The service forgets what a batch leaves out, so hosts that are still on their way there hold up its end.
/// Somebody makes up hosts while nobody takes the news of them.
TEST(HostReports, OfHostsThatCameAndWentDoNotFillTheMemory)
{
    constexpr uint32_t ENTRIES = 20;
    for (const bool isGone : {true, false}) {
        Reporter device;
        device.service.Start();
        device.service.RequestSmoothing();
        device.Speak(OTHER);
        // A small limit for the table, so that the bound for the cache can be small as well.
        device.Run([](ARP_COMP_CB *ctx) { ctx->table->maxDynamic = ctx->table->maxStatic = ENTRIES; });
        // Two ways in which nobody takes the news: the service is gone, or it is there but its
        // messages are held back.
        isGone ? device.service.Crash() : device.service.endpoint.SetFlowControl(true);
        const uint32_t memory = device.MemoryHandle(0x08590000 + ARP_MEM_CACHE);
        size_t most = 0;
        for (int host = 10; host < 250; host++) {
            const std::string ip = "192.0.2." + std::to_string(host);
            device.Speak({ip, HOST.mac});
            device.Run([&](ARP_COMP_CB *ctx) {
                const ARP_TBL_KEY key = {.IpAddr = Ip(ip)};
                // Each host is deleted right after it has spoken, so the table stays nearly empty
                // while the news about its hosts piles up.
                ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
            });
            Device::Pass(0s);
            most = std::max(most, board::BytesInUse(memory));
        }
        // The bound is 100 nodes, but 240 hosts come and go. A cache that kept a node for each of
        // them would exceed it.
        EXPECT_LT(most, 5 * ENTRIES * sizeof(ARP_TBL_CACHE_NODE)) << isGone;
        isGone ? device.service.Start() : device.service.endpoint.SetFlowControl(false);
        // A service that starts again asks for a batch, while the one that was held back only has
        // to receive what waited.
        isGone ? device.service.RequestSmoothing() : void();
        Device::Pass(2min);
        EXPECT_EQ(device.service.Known(), ".1 .8") << isGone;
    }
}

TEST(HostReports, LeaveNoHostOutOfABatch)
{
    constexpr uint8_t BATCH_BEGIN = 9, BATCH_UPDATE = 10;
    Reporter device;
    for (int number = 10; number < 30; number++) {
        device.Speak({"192.0.2." + std::to_string(number), "02:00:00:00:00:" + std::to_string(number)});
    }
    device.interfaces.Set({.ifIndex = device.gateway.ifIndex}, ARP_IFM_ATTR_VRRP_IP,
                          Wire().U32(Ip("192.0.2.100")).U8(7).U8(0).U16(0));
    Device::Pass(1s);
    const auto hostsInBatch = [&] {
        int hosts = 0;
        for (const HostCollector::Note &note : device.service.TakeNotes()) {
            // Type 8, an update outside a batch, would fail here: all hosts have to come within
            // the batch.
            EXPECT_GE(note.type, BATCH_BEGIN);
            hosts += note.type == BATCH_UPDATE ? note.hosts : 0;
        }
        return hosts;
    };
    device.service.Start();
    // Drops the batch that the start has caused, so only the slow one is counted.
    device.service.TakeNotes();
    board::SetReadingTime(60'000);  // the jobs take few steps at a time
    device.service.RequestSmoothing();
    Device::Pass(0s);
    board::SetReadingTime(0);
    // The 20 hosts that have spoken, the gateway's address and the virtual one. A job that lost
    // its place between two portions would leave some out or tell them twice.
    EXPECT_EQ(hostsInBatch(), 22);

    device.interfaces.SetState(device.gateway.ifIndex, false);
    Device::Pass(1min);
    // The withdrawals of the last minute come outside a batch and would fail the check on types.
    device.service.TakeNotes();
    device.service.RequestVerification();
    Device::Pass(0s);
    EXPECT_EQ(hostsInBatch(), 1);  // the virtual address
}

/// Hosts and the service do what they like, and messages may get lost or come twice.
class Life : public Chance {
public:
    using Chance::Below, Chance::Sometimes;

    explicit Life(uint32_t seed) : Chance(seed)
    {
        device.service.Start();
    }

    // Lets one random event happen. In a safe round the events that can lose messages have weight
    // 0: refusals, a change of boards, and a crash or new start of the service.
    void Step(bool isSafe)
    {
        HostCollector &service = device.service;
        const std::string number = std::to_string(10 + Below(12));
        const struct {
            const char *what;
            int weight;
            std::function<void()> happen;
        } events[] = {
            {"speaks", 20,
             [&] {
                 // Twelve addresses share three MACs, so hosts often speak with a MAC other than
                 // before.
                 device.Speak({"192.0.2." + number, "02:00:00:00:00:" + std::to_string(10 + Below(3))});
             }},
            {"time", 5, [&] { Device::Pass(std::chrono::seconds(Below(30))); }},
            {"long time", 1, [&] { Device::Pass(std::chrono::seconds(Below(1500))); }},
            {"collect", 2, [&] { device.Collect(Below(3) != 0); }},
            {"gateway", 2, [&] { device.interfaces.SetState(device.gateway.ifIndex, Below(4) != 0); }},
            {"smooth", 3, [&] { service.RequestSmoothing(); }},
            {"verify", 3, [&] { service.RequestVerification(); }},
            {"flow control", 4, [&] { service.endpoint.SetFlowControl(Below(2)); }},
            {"slow", 1, [&] { board::SetReadingTime(Below(2) * 60'000); }},
            {"VNI", 2,
             [&] {
                 // Removes the VNI the domain has now, and in some cases leaves it without one.
                 // Otherwise it gets the same or the next one, so hosts are told again with and
                 // without a real change.
                 device.Management().Delete(ARP_SETTING_DOMAIN_VNI,
                                            settings::DomainVni{.domain = BD, .vni = device.Find()->VniId});
                 if (Below(3)) {
                     device.BindVni(VNI + Below(2));
                 }
             }},
            {"static", 3,
             [&] {
                 const ARP_MAC mac = Mac("02:00:00:00:00:" + std::to_string(10 + Below(3)));
                 const board::Record record = settings::StaticHost{
                     .ip = Ip("192.0.2." + number), .mac = mac, .ifIndex = Below(2) ? device.gateway.ifIndex : 0};
                 if (Below(2)) {
                     device.Management().Set(ARP_SETTING_STATIC_HOST, record);
                 } else {
                     device.Management().Delete(ARP_SETTING_STATIC_HOST, record);
                 }
             }},
            {"port", 2, [&] { device.interfaces.SetState(PORT, Below(3) != 0); }},
            {"distributed", 2,
             [&] {
                 const board::Record distributed = board::Record(10).U32(0, device.gateway.ifIndex).U8(4, 1);
                 if (Below(3)) {
                     device.Management().Delete(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed);
                 } else {
                     device.Management().Create(ARP_SETTING_IF_DISTRIBUTED_GATEWAY, distributed);
                 }
             }},
            {"refusal", isSafe ? 0 : 2,
             [&] {
                 const char *calls[] = {"ZEL_MsgAlloc_F", "ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG"};
                 device.Refuse({.call = calls[Below(3)], .times = static_cast<uint32_t>(1 + Below(3))});
             }},
            {"other board", isSafe ? 0 : 1,
             [&] {
                 device.Board().StopPrimary();
                 if (Below(2)) {
                     // A setting that reaches the board while it isn't primary, as in
                     // AreThePrimaryBoardsAlone.
                     device.Collect();
                 }
                 Device::Pass(std::chrono::seconds(Below(100)));
                 device.Board().BecomePrimary();
             }},
            {"crash", isSafe ? 0 : 1, [&] { service.Crash(); }},
            {"start", isSafe ? 0 : 3, [&] { service.Start(); }},
        };
        const auto &event = Draw(events);
        // The number is noted for each event, also for those that don't use it.
        story += std::string(" ") + event.what + " " + number;
        event.happen();
        // Without time in between, several events pile up before the device handles the first of
        // them.
        if (Below(2)) {
            Device::Pass(0s);
        }
    }

    // Ends all trouble and gives the device time to catch up, so that both sides can be compared.
    void CalmDown(bool isSafe)
    {
        HostCollector &service = device.service;
        board::SetReadingTime(0);
        // From now on each message arrives exactly once.
        service.arrivals = [] { return 1; };
        service.endpoint.SetFlowControl(false);
        device.Allow();
        // Longer than the longest pause between repetitions, 30 seconds, so whatever is still
        // unanswered is sent once more.
        Device::Pass(40s);
        // Messages may be lost for good in such a round, so the service starts anew and asks for
        // everything. After a safe round it doesn't: what was told along the way has to be enough.
        if (!isSafe) {
            service.Start();
            Device::Pass(2min);
            service.RequestSmoothing();
            Device::Pass(10s);
        }
    }

    /// What the service should know: all on the gateway, when it is up and collects.
    std::set<std::string> Hosts()
    {
        std::set<std::string> hosts;
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(device.gateway.ifIndex, ctx);
            for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
                // Applies to the gateway's own addresses: they count while it is up and isn't a
                // distributed one. Other entries are judged by the device's own check for
                // configured hosts.
                const bool isHere = (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) && ifnet->DistriEnable != 1;
                const bool isThere =
                    entry.key.ArpType == ARP_TBL_TYPE_IF ? isHere : ARP_QINQ_StaticTblCheck(ifnet, &entry, ctx);
                if (ifnet->CollectHostFlag == 1 && !ARP_ENTRY_IsIncomplete(&entry) && isThere) {
                    // Address, MAC and VNI go into one text, in the same form as in Known(), so a
                    // stale MAC or VNI shows as well as a missing host.
                    hosts.insert(ARP_IpText(entry.key.IpAddr).text + (" " + Text(entry.MacAddr)) + " " +
                                 std::to_string(device.Find()->VniId));
                }
            }
        });
        return hosts;
    }

    std::set<std::string> Known()
    {
        std::set<std::string> known;
        for (const auto &[ip, value] : device.service.hosts) {
            WireReader host(value.data(), value.size());
            known.insert(ip + " " + Text(host.Mac(ARP_VSTM_HOST_AT_MAC)) + " " +
                         std::to_string(host.U32(ARP_VSTM_HOST_AT_VNI)));
        }
        return known;
    }

    Reporter device;
    std::string story;
};

TEST(HostReports, AreTrueWhateverHappens)
{
    // One life for all rounds: what a round leaves behind, such as a gateway that is down, is
    // where the next one begins.
    Life life(Seed());
    for (uint32_t round = Setting("ARP_TEST_STEPS", 100); round > 0; round--) {
        // Safe and unsafe rounds take turns. With 100 rounds the first is an unsafe one.
        const bool isSafe = round % 2;
        life.story.clear();
        life.device.service.gaps = 0;
        if (!isSafe) {
            // Now and then a message arrives 0, 1 or 2 times, that is, gets lost or comes twice.
            life.device.service.arrivals = [&] { return life.Sometimes(8) ? life.Below(3) : 1; };
        }
        for (int step = 0; step < 30; step++) {
            life.Step(isSafe);
        }
        life.CalmDown(isSafe);
        ASSERT_EQ(life.Known(), life.Hosts()) << round << (isSafe ? " safe" : "") << life.story;
        // Only a safe round may demand that no number was missed; in the others, messages get lost
        // on purpose.
        ASSERT_TRUE(!isSafe || life.device.service.gaps == 0) << round << life.story;
    }
    life.device.ExpectCleanEnd();
}

/// Hosts that a bridge domain knows by itself, and through a gateway that comes and goes.
struct ProxyLife : Chance {
    explicit ProxyLife(uint32_t seed) : Chance(seed)
    {
        bridge.Set({.l2Proxy = true});
        bridge.AddMember(PORT);
        bridge.AddMember(PORT + 1);
        bridge.BindVni();
        bridge.SetHosts(900, true);
        service.Start();
    }

    void Step()
    {
        const Host host{"192.0.2." + std::to_string(10 + Below(6)), "02:00:00:00:00:" + std::to_string(10 + Below(3))};
        const uint32_t port = PORT + Below(2);
        const bool isOn = Below(3) != 0;
        // Serve as weights: events that need a gateway get 0 while there is none, which keeps them
        // from reading the empty optional, and no second gateway is added while there is one.
        const int without = !gateway, with = !without;
        const struct {
            const char *what;
            int weight;
            std::function<void()> happen;
        } events[] = {
            {"speaks", 20,
             [&] { bridge.Say(port, Request(host, "192.0.2.1"), gateway && Below(4) ? gateway->ifIndex : 0); }},
            {"is announced", 2, [&] { others->Tell(host.ip, {.mac = host.mac}); }},
            {"time", 5, [&] { Device::Pass(std::chrono::seconds(Below(30))); }},
            {"long time", 2, [&] { Device::Pass(std::chrono::seconds(Below(1500))); }},
            {"hosts", 2, [&] { bridge.SetHosts(900, isOn); }},
            {"proxy", 1, [&] { bridge.Set({.l2Proxy = isOn, .suppress = true}); }},
            {"port", 2, [&] { bridge.interfaces.SetState(port, isOn); }},
            {"smooth", 2, [&] { service.RequestSmoothing(); }},
            {"verify", 2, [&] { service.RequestVerification(); }},
            {"new gateway", 2 * without, [&] { gateway = bridge.AddGateway({.vrfIndex = 5u * isOn}); }},
            {"gateway", with, [&] { bridge.interfaces.SetState(gateway->ifIndex, isOn); }},
            {"collect", 3 * with, [&] { Collect(bridge, *gateway, isOn); }},
            {"no gateway", with,
             [&] {
                 // The gateway has to be removed before the optional is cleared, since that takes
                 // its interface index along.
                 RemoveGateway(bridge, *gateway);
                 gateway.reset();
             }},
        };
        const auto &event = Draw(events);
        story += "; " + host.ip + " at " + std::to_string(port) + " " + event.what + (isOn ? " on" : " off");
        event.happen();
        // The test compares after each step, so each one gets a second in which its news can
        // arrive.
        Device::Pass(1s);
    }

    std::set<std::string> Hosts()
    {
        std::set<std::string> hosts;
        const ARP_BD_NODE *bd = bridge.Find();
        // The bridge domain tells of hosts only while its proxy is on and it collects them.
        if ((bd->BdAttr & ARP_BD_L2_PROXY) && bd->collectHostEnable == 1) {
            for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
                // Hosts that were announced by other devices are in the same tree, but aren't
                // reported as this device's own.
                if (host.ucIsL2Local == 1) {
                    hosts.insert(ARP_IpText(host.uiHostIp).text);
                }
            }
        }
        if (gateway) {
            // A host known both to the bridge domain and to its gateway counts once. It has to
            // stay as long as either of them has it.
            hosts.merge(HostsOf(bridge, *gateway));
        }
        return hosts;
    }

    std::set<std::string> Known()
    {
        std::set<std::string> known;
        for (const auto &host : service.hosts) {
            known.insert(host.first);
        }
        return known;
    }

    Bridge bridge;
    // The order of the members matters: the service needs the bridge, and the distributor below
    // needs both.
    HostCollector service{bridge};
    std::unique_ptr<HostDistributor> others = DistributeToo(service, bridge);  // hosts of other devices
    std::optional<Port> gateway;
    std::string story;
};

TEST(HostReports, AreTrueWhoeverKnowsTheHosts)
{
    const uint32_t seed = Seed();
    // With 1000 steps these are 25 lives of 40 steps, each on a new bridge with its own seed.
    for (uint32_t number = 0; number < Setting("ARP_TEST_STEPS", 1000) / 40; number++) {
        SCOPED_TRACE("ARP_TEST_SEED=" + std::to_string(seed + number));
        ProxyLife life(seed + number);
        for (int step = 0; step < 40; step++) {
            life.Step();
            // Compared after each step and not only at the end, so the last event in the story is
            // the one that broke the match.
            ASSERT_EQ(life.Known(), life.Hosts()) << life.story;
        }
        life.bridge.ExpectCleanEnd();
    }
}

}  // namespace
