// What it costs to tell an interface's addresses apart, as a packet asks it: nanoseconds for one question.

#include <chrono>
#include <cstdio>

#include "bench.h"
#include "frame/arp_if_msg_proc.h"
#include "frame/interface_addresses.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_policy.h"

namespace {

// Times four questions about addresses on one interface while its list of records grows. The list
// is measured after the first address, after the tenth, after the last, and once more when a
// single update has brought the VRRP addresses. Each figure is a mean over the same run of asked
// addresses, so the rounds differ in the length of the list alone.
constexpr uint32_t NET = 0x0A000000;  // 10.0.0.0

template <class Step>
void Measure(const char *what, Step step)
{
    constexpr uint32_t TIMES = 200'000;
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < TIMES; i++) {
        // Asks across 272 networks and the hosts 2 to 251, so the own addresses, which end in 1,
        // are not among them. Turn 300 asks for 10.0.28.52. Networks 256 to 271 carry into the
        // second byte, as 10.1.0 to 10.1.15.
        step(NET | (i % 272) << 8 | (2 + i % 250));
        asm volatile("" ::: "memory");
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    std::printf("  %-40s %8.1f ns\n", what, taken.count() / TIMES);
}

void MeasureAll(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    std::printf("%u records\n", ifnet->policies.count);
    Measure("is it an own address", [&](uint32_t ip) { ARP_POLICY_IsIfIpAddr(ifnet, ip, ctx); });
    Measure("may a host have it", [&](uint32_t ip) { ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, ip, ctx); });
    Measure("what decides about it", [&](uint32_t ip) {
        ARP_IF_POLICY policy{.ipAddr = ip};
        ARP_POLICY_GetPolicyByIPAddr(ifnet->IfIndex, &policy, ctx);
    });
    Measure("the source towards it", [&](uint32_t ip) {
        ARP_IF_POLICY source{};
        ARP_POLICY_GetIpAddrByNet(ifnet->IfIndex, ip, &source, ctx);
    });
}

}  // namespace

int main()
{
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();
    const uint32_t ifIndex = 1;
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    if (!ifnet) {
        return 1;
    }
    for (uint32_t i = 0; i < ARP_IF_MAX_IP; i++) {
        // Each address gets a /24 of its own: i = 9 is 10.0.9.1.
        const ARP_IF_IPADDR address = {.ipAddr = NET | i << 8 | 1, .ipMask = 0xFFFFFF00};
        static_cast<void>(ARP_POLICY_AddPolicyByAddIpAddr(ifnet, &address, ctx));
        if (i == 0 || i == 9) {
            MeasureAll(ifnet, ctx);
        }
    }
    MeasureAll(ifnet, ctx);
    uint8_t told[ARP_IF_MAX_VRRP_IP * 8] = {};
    WireWriter list(told, sizeof told);
    for (uint32_t i = 0; i < ARP_IF_MAX_VRRP_IP; i++) {
        // A record takes eight bytes, as told is sized for. From i = 256 on the third byte starts
        // over and the last one becomes 201, so no address comes twice.
        list.U32(NET | (i % 256) << 8 | (200 + i / 256)).U8(static_cast<uint8_t>(i % 255 + 1)).U8(0).U16(0);
    }
    ARP_IFM_UPDATE_ITEM item = {.ifIndex = ifIndex, .value = WireReader(told, sizeof told)};
    const auto start = std::chrono::steady_clock::now();
    ARP_MSG_PUB_ProcVrrpIp(&item, ctx);
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
    std::printf("%u VRRP addresses more in %.1f ms\n", ARP_IF_MAX_VRRP_IP, taken.count());
    MeasureAll(ifnet, ctx);
}
