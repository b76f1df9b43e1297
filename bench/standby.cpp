// What it takes to bring a standby board up to date: milliseconds for a whole table, on both boards together.

#include <chrono>
#include <cstdio>

#include "backup/arp_cor_ha.h"
#include "board.h"
#include "context.h"
#include "frame/arp_core.h"
#include "haf_board.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_table_add.h"

namespace {

constexpr uint32_t INTERFACES = 4;

struct Half : board::Instance {
    Half(uint32_t pid, board::Role role)
        : Instance({Arp_Construct, Arp_MsgProcessor, Arp_Destroy}, {.pid = pid, .cid = pid + 1})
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

double BringUpToDate(Half &primary, Half &standby)
{
    const auto start = std::chrono::steady_clock::now();
    primary.Part<board::Availability>().NewStandby(standby.place.cid);
    while (primary.Context()->backup->batchState != ARP_HA_BATCH_DONE) {
        board::Advance(10);
    }
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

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
                const ARP_TBL_KEY key = {.IpAddr = i * 7919 % count + 1, .ArpType = ARP_TBL_TYPE_DYNAMIC};
                const ARP_TBL_DATA data = {.IfIndex = i % INTERFACES + 1, .MacAddr = {{2, 0, 0, 0, 0, 7}}};
                ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(data.IfIndex, primary.Context());
                ARP_TABLE_AddBDTable(&key, ifnet, &data, primary.Context());
            }
        }
        const double first = BringUpToDate(primary, standby), again = BringUpToDate(primary, standby);
        std::printf("%7u entries: %6.1f ms for an empty standby, %6.1f ms for one that has them\n",
                    standby.Context()->table->dynamicCount, first, again);
    }
}
