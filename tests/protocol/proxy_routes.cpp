// Answers for hosts behind a router, as far as the route manager knows a way to them.

#include <random>

#include "frame/message.h"
#include "lab.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_proxy.h"
#include "statistics/logs.h"

namespace {

using namespace lab;

const Host HOST{"192.0.2.7", "02:00:00:00:00:07"};
const std::string GATEWAY_MAC = "02:00:00:00:00:01", FAR = "203.0.113.9";

/// Route management: grants a VPN's service, answers subscriptions and tells subscribers every change.
class RouteManager {
public:
    explicit RouteManager(Device &device, uint32_t process = 1)
        : peer(device.Peer(Device::Pid(ARP_COMP_TYPE_RM, process)))
    {
        peer.onMessage = [this](const board::Message &message) { Answer(message); };
    }

    enum Block : uint8_t { APPLY = 12, RELEASE = 13, SUBSCRIBE = 14, UNSUBSCRIBE = 15, UPDATE = 19 };

    void Tell(const std::string &ip, uint32_t outIfIndex)
    {
        routes[Ip(ip)] = outIfIndex;
        Update(Ip(ip));
    }

    void Withdraw(const std::string &ip)
    {
        routes.erase(Ip(ip));
        Update(Ip(ip));
    }

    void Restart()
    {
        subscribed.clear();
        granted = 0;
        peer.Leave();
        board::Run();
        peer.Return();
        board::Run();
    }

    board::Endpoint &peer;
    std::map<uint32_t, uint32_t> routes;  // address to outgoing interface
    std::set<uint32_t> subscribed;
    uint32_t granted = 0, acknowledged = 0, asked = 0;
    uint16_t verdict = 0;  // on applications
    bool answers = true;   // while off, answers are held back
    std::vector<Wire> held;

    void Say(const Wire &block)
    {
        peer.Send(ARP_MSG_IID(ARP_SUBINTF_RM), block);
        board::Run();
    }

    Wire UpdateOf(uint32_t ip) const
    {
        Wire update = Head(UPDATE, 77, 0, Result(ip));
        update[ARP_MSG_AT_FLAG] = 0x04;
        return update;
    }

private:
    static Wire Head(uint8_t type, uint32_t transaction, uint16_t result, const Wire &body)
    {
        Wire block;
        block.U16(static_cast<uint16_t>(20 + body.size())).U8(ARP_MSG_FLAG_ACK).U8(type).U32(transaction);
        block.U16(0).U16(result).U32(0).U32(0).Raw(body);
        return block;
    }

    static Wire Prefix(uint32_t ip)
    {
        Wire item;
        item.U16(32).U16(20).U32(0).U32(0).U32(10).U32(32U << 24).U32(ip);
        return item;
    }

    static Wire Routes(const Wire &items)
    {
        Wire item;
        item.U16(48).U16(static_cast<uint16_t>(24 + items.size()));
        item.U32(0).U32(0).U32(4).U32(0).U32(1).U32(0).Raw(items);
        return item;
    }

    /// What is known of the way to an address; only its prefix when there is none.
    Wire Result(uint32_t ip) const
    {
        Wire value = Prefix(ip);
        if (const auto route = routes.find(ip); route != routes.end()) {
            value.U16(9).U16(0);
            value.U16(40).U16(40).U32(1).U8(2).U8(0).U16(0).U32(0).U32(0).U32(0).U32(0).U32(Ip("198.51.100.2"));
            value.U16(17).U16(8).U32(route->second).U32(0);
        }
        Wire item;
        item.U16(33).U16(static_cast<uint16_t>(value.size())).Raw(value);
        return Routes(item);
    }

    void Update(uint32_t ip)
    {
        if (subscribed.contains(ip)) {
            Say(UpdateOf(ip));
        }
    }

    void Answer(const board::Message &message)
    {
        WireReader block(message.bytes.data(), message.bytes.size());
        EXPECT_EQ(block.U16(0), block.Length());
        const uint8_t type = block.U8(ARP_MSG_AT_TYPE);
        const uint32_t transaction = block.U32(4), ip = block.U32(68);
        const auto send = [&](const Wire &answer) {
            if (answers) {
                peer.Send(ARP_MSG_IID(ARP_SUBINTF_RM), answer);
            } else {
                held.push_back(answer);
            }
        };
        switch (type) {
        case APPLY:
            asked++;
            granted += verdict == 0;
            send(Head(APPLY, transaction, verdict, Wire().U32(0).U32(0).U32(block.U32(28))));
            break;
        case RELEASE:
            granted--;
            break;
        case SUBSCRIBE:
            if (granted == 0) {
                break;
            }
            subscribed.insert(ip);
            if (routes.contains(ip)) {
                send(Head(SUBSCRIBE, transaction, 0, Result(ip)));
            }
            break;
        case UNSUBSCRIBE:
            subscribed.erase(ip);
            send(Head(UNSUBSCRIBE, transaction, 0, Routes(Prefix(ip))));
            break;
        case UPDATE:
            acknowledged++;
            EXPECT_EQ(message.kind, ZEL_SEND_ROUTE_ACK);
            EXPECT_EQ(message.bytes, Head(UPDATE, 77, 0, Routes(Prefix(block.U32(68)))));
            break;
        default:
            ADD_FAILURE() << int{type};
        }
    }
};

struct RoutedProxy : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_RM}}};
    RouteManager manager{device};
    Port port = device.AddInterface({.mac = GATEWAY_MAC}), other = device.AddInterface({.address = "198.51.100.1/24"});

    void SwitchOn(uint8_t kinds)
    {
        device.Management().Set(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = port.ifIndex,
                                                                    .routedProxy = (kinds & ARP_PROXY_ROUTED) != 0,
                                                                    .proxyForAny = (kinds & ARP_PROXY_ANYWAY) != 0});
        board::Run();
        port.TakeSent();
    }

    /// Who is told where the address is, oldest first.
    std::vector<std::string> Told()
    {
        std::vector<std::string> told;
        for (const Packet &packet : port.TakeSent()) {
            if (packet.operation == 2) {
                EXPECT_EQ(packet.sender.mac, GATEWAY_MAC);
                told.push_back(packet.target.ip);
            }
        }
        return told;
    }

    bool IsAnswered(const std::string &asked = FAR)
    {
        Told();
        port.Receive(Request(HOST, asked));
        return Told() == std::vector{HOST.ip};
    }

    void ExpectNoSubscription()
    {
        EXPECT_EQ(manager.subscribed.size(), 0u);
        EXPECT_EQ(device.Context()->rm->routes.count, 0u);
    }
};

TEST_F(RoutedProxy, AnswersWhileARouteLeadsOutElsewhere)
{
    SwitchOn(ARP_PROXY_ROUTED);
    EXPECT_FALSE(IsAnswered()) << "no route";
    manager.Tell(FAR, other.ifIndex);
    EXPECT_EQ(Told(), std::vector{HOST.ip}) << "the request has waited for it";
    EXPECT_TRUE(IsAnswered());
    manager.Tell(FAR, port.ifIndex);
    EXPECT_FALSE(IsAnswered()) << "the asker can reach it itself";
    manager.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(IsAnswered());
    manager.Withdraw(FAR);
    ExpectNoSubscription();
    EXPECT_FALSE(IsAnswered());
    EXPECT_EQ(manager.acknowledged, 4u);
    manager.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(IsAnswered());

    manager.Restart();
    EXPECT_TRUE(IsAnswered()) << "the service was asked for again by itself";
    SwitchOn(0);
    EXPECT_EQ(manager.granted, 0u);
    EXPECT_FALSE(IsAnswered());
    device.ExpectCleanEnd();
}

TEST_F(RoutedProxy, FollowsARouteWhileSomebodyAsks)
{
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    for (int i = 0; i < 3; i++) {
        EXPECT_TRUE(IsAnswered());
        device.Pass(29s);
        EXPECT_EQ(manager.subscribed.size(), 1u);
    }
    device.Pass(2s);
    ExpectNoSubscription();

    manager.answers = false;  // neither routes nor ends are confirmed
    IsAnswered();
    device.Pass(4s);
    EXPECT_EQ(manager.subscribed.size(), 0u);
    EXPECT_EQ(device.Context()->rm->routes.count, 1u);
    manager.answers = true;
    device.Pass(3s);
    ExpectNoSubscription();
}

TEST_F(RoutedProxy, LetsTenRequestsWaitForARoute)
{
    SwitchOn(ARP_PROXY_ROUTED);
    std::vector<std::string> expected;
    for (int i = 10; i <= 20; i++) {
        const std::string asker = "192.0.2." + std::to_string(i);
        port.Receive(Request({asker, "02:00:00:00:00:" + std::to_string(i)}, FAR));
        if (i < 20) {
            expected.insert(expected.begin(), asker);  // who asked last may still wait
        }
    }
    manager.Tell(FAR, other.ifIndex);
    EXPECT_EQ(Told(), expected);
}

TEST_F(RoutedProxy, DoesNotRelyOnARouteThatNobodyWatches)
{
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(IsAnswered());
    manager.answers = false;
    device.Pass(31s);
    manager.Say(manager.UpdateOf(Ip(FAR)));  // crossed our unsubscription
    EXPECT_TRUE(IsAnswered());
    manager.answers = true;
    manager.Say(manager.held.at(0));
    ExpectNoSubscription();
    EXPECT_TRUE(IsAnswered());
    EXPECT_EQ(manager.subscribed.size(), 1u);
}

TEST_F(RoutedProxy, MakesRoomAmongTheFirstRoutes)
{
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    manager.Tell("203.0.113.10", other.ifIndex);
    EXPECT_TRUE(IsAnswered());
    device.Context()->rm->routes.count += ARP_RM_MAX_ROUTES - 1;
    EXPECT_TRUE(IsAnswered("203.0.113.10"));
    EXPECT_EQ(manager.subscribed, std::set{Ip("203.0.113.10")});
    device.Context()->rm->routes.count -= ARP_RM_MAX_ROUTES - 1;
}

TEST_F(RoutedProxy, AsksForTheServiceUntilItIsGranted)
{
    constexpr uint16_t LATER = 13, NEVER = 1;
    device.Pass(10s);
    manager.verdict = NEVER;
    SwitchOn(ARP_PROXY_ROUTED);
    std::vector<uint32_t> seconds;
    for (uint32_t second = 1, asked = manager.asked; second <= 110; second++) {
        device.Pass(1s);
        if (manager.asked != asked) {
            asked = manager.asked;
            seconds.push_back(second);
        }
    }
    EXPECT_EQ(seconds, (std::vector<uint32_t>{5, 15, 30, 50, 75, 105}));
    EXPECT_EQ(device.Journal().Take(ARP_LOG_NOT_GRANTED).size(), 1u);
    manager.verdict = LATER;
    device.Pass(30s);
    manager.verdict = 0;
    device.Pass(5s);
    EXPECT_EQ(manager.granted, 1u) << "sooner than after another 30 seconds";
}

TEST_F(RoutedProxy, GoesByTheManagerThatServes)
{
    RouteManager second{device, 2}, third{device, 3};
    const auto isAnswered = [&] {
        Told();
        port.Receive(Request(HOST, FAR));
        Device::Pass(1s);
        return !Told().empty();
    };
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(isAnswered());
    device.AddPartner(ARP_COMP_TYPE_RM, 2);
    EXPECT_TRUE(isAnswered()) << "the second one knows no route, but doesn't serve";
    manager.peer.Leave();
    Device::Pass(10s);
    EXPECT_FALSE(isAnswered());
    second.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(isAnswered());
    device.RemovePartner(ARP_COMP_TYPE_RM, 1);
    EXPECT_TRUE(isAnswered()) << "a dead one was withdrawn";
    device.RemovePartner(ARP_COMP_TYPE_RM, 2);
    Device::Pass(20s);
    EXPECT_FALSE(isAnswered());
    third.Tell(FAR, other.ifIndex);
    device.AddPartner(ARP_COMP_TYPE_RM, 3);
    Device::Pass(10s);
    EXPECT_TRUE(isAnswered());
    device.ExpectCleanEnd();
}

TEST_F(RoutedProxy, BeginsAnewWhenItsBoardIsPrimaryAgain)
{
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    EXPECT_TRUE(IsAnswered());
    device.Board().StopPrimary();
    manager.granted = 0;  // the other board applies for itself
    manager.subscribed.clear();
    manager.peer.TakeSent();
    device.Pass(60s);
    EXPECT_EQ(manager.peer.TakeSent().size(), 0u);
    device.Board().BecomePrimary();
    IsAnswered();  // asks for the service
    EXPECT_TRUE(IsAnswered());
    EXPECT_EQ(manager.subscribed.size(), 1u);
}

TEST_F(RoutedProxy, AnswersAnythingWhereItIsTold)
{
    SwitchOn(ARP_PROXY_ANYWAY);
    EXPECT_TRUE(IsAnswered());
    EXPECT_TRUE(IsAnswered("198.51.100.77"));
    EXPECT_EQ(manager.asked, 0u);
}

TEST_F(RoutedProxy, SurvivesWhateverTheRouteManagerSays)
{
    SwitchOn(ARP_PROXY_ROUTED);
    manager.Tell(FAR, other.ifIndex);
    manager.peer.onMessage = nullptr;
    std::mt19937 random(5);
    for (int round = 0; round < 3000; round++) {
        IsAnswered();
        Wire block = manager.UpdateOf(Ip(FAR));
        block[ARP_MSG_AT_FLAG] = ARP_MSG_FLAG_ACK;
        block[ARP_MSG_AT_TYPE] = std::array<uint8_t, 5>{12, 13, 14, 15, 19}[random() % 5];
        WireWriter(block.data(), block.size()).At(4).U32(device.Context()->rm->transaction);
        for (uint32_t changes = random() % 3; changes > 0; changes--) {
            block[20 + random() % (block.size() - 20)] = static_cast<uint8_t>(random() % 64);
        }
        manager.Say(block);
    }
    EXPECT_EQ(device.Destroy(), 0u);
    EXPECT_EQ(device.Left(), std::vector<std::string>{});
}

}  // namespace
