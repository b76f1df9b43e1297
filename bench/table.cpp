// What the ARP table costs as it grows: nanoseconds of processor time for each thing done with one host, the memory of
// a host, and the longest call while all hosts of an interface are let go.

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <malloc.h>
#include <numeric>
#include <random>
#include <vector>

#include "bench.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/removal_causes.h"

namespace {

constexpr uint32_t NET = 0x0A000000, OWN_IP = NET + 1, MASK = 0xFF000000;
constexpr uint32_t SUBSCRIBER = 0x6A0001;
constexpr uint32_t BATCH = 100;  // hosts a call of the component

// std::clock counts the processor time of this process, so time spent waiting for other processes
// is left out.
double Milliseconds(std::clock_t start)
{
    return 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Starts at NET + 2, past the network's own address and OWN_IP. The same number always gives the
// same key, which lets the later steps find what Learn has added.
ARP_TBL_KEY KeyOf(uint32_t host)
{
    return {.IpAddr = NET + 2 + host, .ArpType = ARP_TBL_TYPE_DYNAMIC};
}

ARP_TBL_DATA DataOf(uint32_t host, const ARP_IFNET *ifnet)
{
    ARP_TBL_DATA data{.IfIndex = ifnet->IfIndex, .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED, .FlowId = ARP_NO_FLOW};
    // The lower 24 bits of the number fill the last three bytes, so hosts below 2^24 have MACs of
    // their own: 70,000 is 0x011170 and ends in 01, 11, 70.
    data.MacAddr = {
        {2, 0, 0, static_cast<uint8_t>(host >> 16), static_cast<uint8_t>(host >> 8), static_cast<uint8_t>(host)}};
    return data;
}

/// Nanoseconds for one host, in an order of no kind.
template <class Step>
double EachHost(const std::vector<uint32_t> &hosts, ARP_COMP_CB *ctx, Step step)
{
    const std::clock_t start = std::clock();
    for (size_t i = 0; i < hosts.size(); i++) {
        step(hosts[i]);
        // True at indexes 99, 199 and so on. The counts in main are multiples of 100, so the last
        // batch is closed too, and the work at the end of a call is part of each host's figure.
        if (i % BATCH == BATCH - 1) {
            ARP_SH_DISPATCH_EndOfCall(ctx);
            ARP_CACHE_ProcJob(0, ctx);  // others take what they are told
        }
    }
    return 1e6 * Milliseconds(start) / static_cast<double>(hosts.size());
}

double Learn(const std::vector<uint32_t> &hosts, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return EachHost(hosts, ctx, [&](uint32_t host) {
        const ARP_TBL_KEY key = KeyOf(host);
        const ARP_TBL_DATA data = DataOf(host, ifnet);
        ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
    });
}

/// Lets the table job run until nothing waits; gives its longest run.
double RunJob(ARP_COMP_CB *ctx)
{
    double longest = 0;
    // The list of waiting entries must shrink for this to end. Only the table job and the end of
    // its call count as a run; the cache job comes after the clock was read.
    while (ctx->table->waitList.count != 0) {
        const std::clock_t start = std::clock();
        ARP_TABLE_ProcJob(0, ctx);
        ARP_SH_DISPATCH_EndOfCall(ctx);
        longest = std::max(longest, Milliseconds(start));
        ARP_CACHE_ProcJob(0, ctx);
    }
    return longest;
}

// Fills the table anew, times the flush and then the job that finishes it. What the flush has left
// is counted before a plain flush empties the table for the next user. The interface must outlive
// `flush`, since it is used again afterwards.
template <class Flush>
void LetGo(const char *what, const std::vector<uint32_t> &hosts, ARP_IFNET *ifnet, ARP_COMP_CB *ctx, Flush flush)
{
    Learn(hosts, ifnet, ctx);
    const std::clock_t start = std::clock();
    flush(ifnet, ctx);
    ARP_SH_DISPATCH_EndOfCall(ctx);
    const double call = Milliseconds(start);
    const double job = RunJob(ctx);
    std::printf("        %-26s %6.1f ms, longest run of the job %6.1f ms, %u left\n", what, call, job,
                ARP_TABLE_GetDynEntryNum(ctx));
    ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx);
    RunJob(ctx);
}

void Subscribe(board::Instance &arp, ARP_COMP_CB *ctx)
{
    arp.Peer(SUBSCRIBER);
    uint8_t item[6] = {};
    // The same item that an engine sends in its message, here without a header, as it goes to the
    // handler directly.
    HostWriter(item, sizeof item).U16(8).U16(2).U16(ARP_FES_DATA_ARP);
    ARP_FES_ProcFesSubMsg(HostReader(item, sizeof item), SUBSCRIBER, ctx);
}

void Measure(uint32_t count, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    std::vector<uint32_t> hosts(count);
    std::iota(hosts.begin(), hosts.end(), 0U);
    // Seeded with the count, so that both passes in main, without and with an engine, visit the
    // hosts in the same order and can be compared.
    std::shuffle(hosts.begin(), hosts.end(), std::mt19937(count));

    // Read after the vector of hosts was filled, so that its memory isn't counted. The difference
    // covers whatever else was allocated while learning, not only the entries themselves.
    const size_t before = mallinfo2().uordblks;
    const double learn = Learn(hosts, ifnet, ctx);
    const size_t memory = (mallinfo2().uordblks - before) / count;
    uint32_t found = 0;
    const double lookup = EachHost(hosts, ctx, [&](uint32_t host) {
        const ARP_TBL_KEY key = KeyOf(host);
        // Printed as the number of hosts, so entries that weren't learned show up there. Using the
        // result also keeps the compiler from dropping the lookup.
        found += ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx) != nullptr;
    });
    const double refresh = EachHost(hosts, ctx, [&](uint32_t host) {
        const ARP_TBL_KEY key = KeyOf(host);
        const ARP_TBL_DATA data = DataOf(host, ifnet);
        ARP_TABLE_UpdateBDArpEx(ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx), ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
    });
    std::printf("%7u hosts: learn %5.0f ns, look up %4.0f ns, refresh %5.0f ns, %zu bytes a host\n", found, learn,
                lookup, refresh, memory);
    ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx);
    RunJob(ctx);

    LetGo("flushed", hosts, ifnet, ctx, ARP_TABLE_DelTableByL3IfFlush);
    LetGo("flushed, asked first", hosts, ifnet, ctx, ARP_TABLE_TimeoutDynArpByL3IfFlush);
    LetGo("interface deleted", hosts, ifnet, ctx, ARP_TABLE_DelArpTableByDelIf);
}

}  // namespace

int main()
{
    // Comes before the component is made, so that it sees one clock from the start.
    board::UseMachineClock();  // the table job looks at it
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();
    ctx->spec->IfLimitSpec = 1;  // one interface may have them all
    ARP_VR_SearchOrCreateVrNode(0, ctx);
    const uint32_t ifIndex = 1;
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    ifnet->IfStatus = ARP_IF_PROTOCOL_UP;
    const ARP_IF_IPADDR address{.ipAddr = OWN_IP, .ipMask = MASK};
    static_cast<void>(ARP_POLICY_AddPolicyByAddIpAddr(ifnet, &address, ctx));
    for (const uint32_t count : {1'000, 10'000, 100'000}) {
        Measure(count, ifnet, ctx);
    }
    std::printf("with a forwarding engine, which learns every change\n");
    // The first pass is over by now, so the difference between both passes is the cost of telling
    // the engine.
    Subscribe(arp, ctx);
    for (const uint32_t count : {1'000, 10'000, 100'000}) {
        Measure(count, ifnet, ctx);
    }
}
