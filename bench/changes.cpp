// What a change of an entry costs on its way to the forwarding plane: nanoseconds for one, while as many wait as told,
// and when they leave.

#include <chrono>
#include <cstdio>
#include <vector>

#include "bench.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_table.h"

namespace {

// Queues changes of 1,000, 10,000 and 100,000 entries for one subscriber and times three things:
// queueing entries that are new, queueing the same ones while they still wait, and sending them
// all. Changes pass through the component's buffer, which is flushed after each hundred, into the
// subscriber's cache. Each size subscribes anew and ends its subscription, so no queue is carried
// over to the next.
constexpr uint32_t SUBSCRIBER = 0x6A0001;
constexpr uint32_t BATCH = 100;  // changes a call of the component

/// Subscribes to entries.
ARP_MSG_CACHE *Subscribe(board::Instance &arp, ARP_COMP_CB *ctx)
{
    const board::Inside inside(arp);
    arp.Peer(SUBSCRIBER);
    uint8_t item[6] = {};
    // One item of six bytes: code 8, a length of 2 and the two bytes of the value.
    HostWriter(item, sizeof item).U16(8).U16(2).U16(ARP_FES_DATA_ARP);
    ARP_FES_ProcFesSubMsg(HostReader(item, sizeof item), SUBSCRIBER, ctx);
    return ARP_CACHE_LookupMsgCache(SUBSCRIBER, ctx);
}

double SendNanoseconds(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    // Taken before the flush, which is what empties the table. It must not be zero, so entries
    // have to be queued first.
    const uint32_t count = cache->table.count;
    const auto start = std::chrono::steady_clock::now();
    ARP_FES_FlushTblSendTree(cache, ctx);
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    return taken.count() / count;
}

double Nanoseconds(std::vector<ARP_TBL_ENTRY> &entries, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const auto start = std::chrono::steady_clock::now();
    for (size_t i = 0; i < entries.size(); i++) {
        ARP_BUFFER_WriteTbl(&entries[i], ARP_CHANGE_ADD, ARP_TO_TABLES, ifnet, ctx);
        // The first flush comes at i = 99. The sizes are multiples of 100, so the last change is
        // flushed too and nothing stays in the buffer.
        if (i % BATCH == BATCH - 1) {
            ARP_BUFFER_Flush(ctx);
        }
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    return taken.count() / static_cast<double>(entries.size());
}

}  // namespace

int main()
{
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();
    const uint32_t ifIndex = 1;
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);

    for (const uint32_t count : {1'000, 10'000, 100'000}) {
        ARP_MSG_CACHE *cache = Subscribe(arp, ctx);
        std::vector<ARP_TBL_ENTRY> entries(count);
        for (uint32_t i = 0; i < count; i++) {
            // 7919 shares no factor with the sizes, so each host from 0 to count - 1 comes exactly
            // once, but out of order: for 1,000 they begin 0, 919, 838. The largest product, about
            // 792 million, fits in 32 bits.
            const uint32_t host = i * 7919 % count;  // as they come
            entries[i] = {.key = {.IpAddr = host, .ArpType = ARP_TBL_TYPE_DYNAMIC},
                          .IfIndex = ifIndex,
                          .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED};
        }
        // The two are evaluated from left to right, so the second run meets the entries that the
        // first one left waiting.
        const double first = Nanoseconds(entries, ifnet, ctx), again = Nanoseconds(entries, ifnet, ctx);
        const double sent = SendNanoseconds(cache, ctx);
        std::printf(
            "%7u waiting: %6.0f ns for a new entry, %6.0f ns for one that waits already, %6.0f ns to send one\n", count,
            first, again, sent);
        ARP_FES_DelSubNode(SUBSCRIBER, ctx);
    }
}
