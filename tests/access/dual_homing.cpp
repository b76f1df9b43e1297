// The ARP packets of a site that is attached to two devices go over both pseudowires to its far end, and on demand
// again.

#include "access/arp_bas_dual_inst.h"
#include "frame/message.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "sock_board.h"

namespace {

using namespace lab;

enum Role : uint8_t { ACTIVE = 0, STANDBY = 1 };
constexpr uint32_t SETTINGS = 0x0859b327, SAVED = 0x08592132, RESET = 0x08596215;
constexpr uint32_t INSTANCE = 7;

struct Pseudowire {
    uint32_t index;
    Role role;
    bool up = true;
    uint32_t instance = INSTANCE;

    Wire Item(uint16_t type) const
    {
        return Wire().U16(type).U16(20).U32(instance).U32(0).U32(3).U32(index).U8(5).U8(up).U8(role).U8(0);
    }
};

constexpr Pseudowire ONE = {11, ACTIVE}, OTHER = {12, STANDBY};

struct Edge : Device {
    explicit Edge(Plan plan = {}) : Device(With(std::move(plan)))
    {
        AddInterface({.ifIndex = 1});
    }

    static Plan With(Plan plan)
    {
        plan.partners = {ARP_COMP_TYPE_L2VPN};
        return plan;
    }

    void Tell(uint8_t type, uint32_t number = 0, const board::Bytes &items = {}, uint32_t teller = 1)
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        Peer(Pid(ARP_COMP_TYPE_L2VPN, teller))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
        board::Run();
    }

    /// All pseudowires there are.
    void Push(const std::vector<Pseudowire> &all, uint32_t teller = 1)
    {
        constexpr uint8_t BEGIN = 11, END = 12, BATCH = 13;
        Wire items;
        for (const Pseudowire &pseudowire : all) {
            items.Raw(pseudowire.Item(23));
        }
        Tell(BEGIN, 1, {}, teller);
        Tell(BATCH, 2, items, teller);
        Tell(END, 3, {}, teller);
    }

    void Change(const Pseudowire &pseudowire, bool isDeleted = false)
    {
        Tell(14, 0, pseudowire.Item(isDeleted ? 24 : 23));
    }

    /// A host of the site asks for an address at the far end.
    void Hear(int host, uint32_t ifIndex = 1, uint8_t mac = 1)
    {
        const std::string ip = "10.0." + std::to_string(host / 250) + "." + std::to_string(host % 250 + 1);
        Packet packet = Request({ip, Text({{2, 0, 0, 0, 1, mac}})}, "10.9.9.9");
        packet.outerVlan = 100;
        packet.innerVlan = 200;
        Port(*this, ifIndex).Queue(packet).info[MBUF_INFO_L2VPN] =
            board::Record(24).U32(4, INSTANCE).U8(22, ARP_LINK_KIND_DUAL);
        board::Run();
    }

    /// How many packets left over each pseudowire.
    std::map<uint32_t, int> Sent()
    {
        std::map<uint32_t, int> count;
        for (const board::Packet &packet : Part<board::Packets>().TakeSent()) {
            if (board::IsSocket(packet.pipe)) {
                count[packet.socketControl.U32(16)]++;
            }
        }
        return count;
    }

    std::map<uint32_t, int> SentWithin(std::chrono::seconds time)
    {
        Sent();
        Pass(time);
        return Sent();
    }

    std::vector<board::Record> Saved(uint32_t ifIndex = 1)
    {
        return Management().Read(SAVED, {{1, ifIndex}});
    }

    uint32_t Configure(uint32_t expireTime, uint8_t enable, uint32_t ifIndex = 1)
    {
        return Management().Create(SETTINGS, board::Record(13).U32(4, ifIndex).U8(8, enable).U32(9, expireTime));
    }
};

using Count = std::map<uint32_t, int>;

TEST(DualHoming, SendsTheSitesPacketsOverThePseudowires)
{
    Edge edge;
    edge.Hear(1);
    EXPECT_TRUE(edge.Saved().empty());
    edge.Push({ONE, OTHER});
    edge.Hear(1);
    EXPECT_EQ(edge.Entry("10.0.0.2"), nullptr);
    EXPECT_EQ(edge.SentWithin(400s), (Count{{12, 5}}));
    EXPECT_EQ(edge.SentWithin(400s), Count{});
    edge.Hear(1);
    EXPECT_EQ(edge.Sent(), (Count{{12, 1}}));

    edge.Change({11, STANDBY});
    edge.Change({12, ACTIVE});
    EXPECT_EQ(edge.SentWithin(400s), (Count{{11, 5}, {12, 5}}));
    edge.ExpectCleanEnd();
}

}  // namespace
