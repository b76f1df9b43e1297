// What it takes to send a whole table to a standby board and to a forwarding engine: entries a second with both sides'
// work, and the longest time that the component did nothing else.

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "backup/arp_cor_ha.h"
#include "board.h"
#include "context.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_core.h"
#include "frame/wire.h"
#include "haf_board.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_table_add.h"

namespace {

// The shift binds before the OR: the component type lies in the upper 16 bits and 1 in the lower
// ones. The same value serves as the engine's peer and as its Pid.
constexpr uint32_t INTERFACES = 4, ENGINE = ARP_COMP_TYPE_FES << 16 | 1;

using Clock = std::chrono::steady_clock;

double Milliseconds(Clock::time_point since)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - since).count();
}

// Shared by both boards: Timed raises it for whichever of them handles a message, and Measure sets
// it back to 0 before each push.
double longest = 0;  // milliseconds in one call of a component

uint32_t Timed(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const auto start = Clock::now();
    const uint32_t result = Arp_MsgProcessor(message, ctx);
    longest = std::max(longest, Milliseconds(start));
    return result;
}

// One of the two boards. Timed stands in for the component's message handler, so the messages
// given to that handler are timed. Both halves create the same interface indexes, so that an
// entry's interface is known on the other side too, and their limits of a million lie well above
// the largest count.
struct Half : board::Instance {
    Half(uint32_t pid, board::Role role) : Instance({Arp_Construct, Timed, Arp_Destroy}, {.pid = pid, .cid = pid + 1})
    {
        Construct();
        Part<board::Availability>().StartWork(role);
        const board::Inside inside(*this);
        for (uint32_t ifIndex = 1; ifIndex <= INTERFACES; ifIndex++) {
            ARP_IFNET_SearchOrCreateIfnet(&ifIndex, Context());
        }
        Context()->table->maxDynamic = Context()->table->maxComponent = 1'000'000;
        recordsSent = false;
    }
};

/// Runs until the push is over and tells how it went.
template <class Begin, class IsOver>
void Measure(const char *what, uint32_t count, Begin begin, IsOver isOver)
{
    longest = 0;
    const auto start = Clock::now();
    begin();
    // The board's clock goes on in steps of 10, while the rate is taken from the machine's clock.
    // Nothing else ends this loop, so isOver has to become true at some time.
    while (!isOver()) {
        board::Advance(10);
    }
    const double total = Milliseconds(start);
    std::printf("%7u entries to %-28s %9.0f a second, longest call %5.1f ms\n", count, what, count * 1000.0 / total,
                longest);
}

/// An engine that takes all and acknowledges its batches.
class Engine {
public:
    explicit Engine(Half &arp) : endpoint(arp.Peer(ENGINE))
    {
        // The handler keeps `this`, so an engine must stay where it was made for as long as
        // messages can come.
        endpoint.onMessage = [this](const board::Message &message) {
            // Byte 3 is where Send puts the type too, after two bytes of length and one of flags.
            // The start and the end of a batch go back with the same type and 0x80 as flags.
            const uint8_t type = message.bytes[3];
            if (type == ARP_FES_BATCH_BEGIN || type == ARP_FES_BATCH_END) {
                Send(type, 0x80);
            }
            hasAll = type == ARP_FES_BATCH_END;
        };
        const board::Inside inside(arp);
        const ARP_PARTNER_INFO info = {.ComType = ARP_COMP_TYPE_FES, .Pid = ENGINE};
        ARP_Partner_CreateNode(&info, arp.Context())->ServiceState = 0;
    }

    void Subscribe()
    {
        hasAll = false;
        constexpr uint8_t SUBSCRIBE = 2;
        Send(SUBSCRIBE, 0);
        board::Run();
    }

    bool hasAll = false;

private:
    void Send(uint8_t type, uint8_t flags)
    {
        // The 22 bytes are 16 of header and 6 of item. The header is in network order and the item
        // in the host's own, hence two writers on one buffer.
        board::Bytes bytes(22);
        WireWriter(bytes.data(), bytes.size()).U16(22).U8(flags).U8(type);
        HostWriter(bytes.data(), bytes.size()).At(16).U16(8).U16(2).U16(ARP_FES_DATA_ARP);
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_FES), bytes);
    }

    board::Endpoint &endpoint;
};

}  // namespace

int main()
{
    for (const uint32_t count : {1'000, 10'000, 100'000}) {
        Half primary(0x08590001, board::PRIMARY), standby(0x08590101, board::STANDBY);
        primary.Peer(standby.place.cid).Connect(standby, primary.place.cid);
        standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
        {
            const board::Inside inside(primary);
            for (uint32_t i = 0; i < count; i++) {
                // 7919 is prime and divides none of the counts, so each address from 1 to count
                // comes once, but scattered: with 1000 entries, i = 1 gives 920 and i = 2 gives
                // 839. The largest product, 99,999 * 7919, still fits 32 bits.
                const ARP_TBL_KEY key = {.IpAddr = i * 7919 % count + 1, .ArpType = ARP_TBL_TYPE_DYNAMIC};
                const ARP_TBL_DATA data = {.IfIndex = i % INTERFACES + 1, .MacAddr = {{2, 0, 0, 0, 0, 7}}};
                ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(data.IfIndex, primary.Context());
                ARP_TABLE_AddBDTable(&key, ifnet, &data, primary.Context());
            }
        }
        for (const char *what : {"an empty standby", "a standby that has them"}) {
            Measure(
                what, count, [&] { primary.Part<board::Availability>().NewStandby(standby.place.cid); },
                [&] { return primary.Context()->backup->batchState == ARP_HA_BATCH_DONE; });
        }
        // Made only now, so that the pushes to the standby above don't carry the work for an
        // engine as well.
        Engine engine(primary);
        Measure(
            "an engine", count, [&] { engine.Subscribe(); }, [&] { return engine.hasAll; });
    }
}
