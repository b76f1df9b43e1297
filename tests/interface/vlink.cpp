#include "interface/arp_bas_vlink.h"

#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"

namespace {

using namespace lab;

/// The route-policy library as the component sees it: what it was asked, in words.
std::vector<std::string> asked;

uintptr_t Open(const RTP_PARA *parameter)
{
    asked.push_back("open " + std::to_string(parameter->vrId));
    return 1 + parameter->vrId;
}

void Close(uintptr_t instance)
{
    asked.push_back("close " + std::to_string(instance - 1));
}

uint32_t Create(uintptr_t, uint32_t, uint32_t policyId)
{
    asked.push_back("create " + std::to_string(policyId));
    return 0;
}

uint32_t Update(uintptr_t, uint32_t, uint32_t policyId, uint32_t)
{
    asked.push_back("update " + std::to_string(policyId));
    return 0;
}

uint32_t Destroy(uintptr_t, uint32_t, uint32_t policyId, uint32_t)
{
    asked.push_back("destroy " + std::to_string(policyId));
    return 0;
}

std::vector<std::string> Asked()
{
    return std::exchange(asked, {});
}

TEST(Vlink, APolicyLivesAsLongAsInterfacesReferToIt)
{
    constexpr uint32_t INTERFACE = 0x09B5B012, VR = 3, NONE = ARP_VLINK_NO_POLICY;
    using Calls = std::vector<std::string>;
    Device device;
    *device.Context()->routePolicy = {.Initialize = Open, .Deinitialize = Close, .DestroyConfig = Destroy,
                                      .CreateConfig = Create, .UpdateConfig = Update};
    const auto record = [](uint32_t ifIndex, uint32_t policyId) {
        return board::Record().U32(0, VR).U32(4, ifIndex).U32(8, policyId).U32(12, 1).U32(16, 0);
    };
    const uint32_t one = device.AddInterface({.vrId = VR}).ifIndex, two = device.AddInterface({.vrId = VR}).ifIndex;
    board::Management &management = device.Management();
    management.Create(INTERFACE, record(one, 7));
    management.Create(INTERFACE, record(two, 7));
    EXPECT_EQ(Asked(), (Calls{"open 3", "create 7"}));
    management.Set(INTERFACE, record(two, 8));
    EXPECT_EQ(Asked(), Calls{"create 8"});
    management.Set(INTERFACE, record(one, NONE));
    EXPECT_EQ(Asked(), Calls{"destroy 7"});
    management.Delete(INTERFACE, record(two, 7));  // not its policy
    EXPECT_EQ(Asked(), Calls{});
    management.Delete(INTERFACE, record(two, 8));
    EXPECT_EQ(Asked(), (Calls{"destroy 8", "close 3"}));
    management.Create(INTERFACE, record(one, 9));
    device.ExpectCleanEnd();
    EXPECT_EQ(Asked(), (Calls{"open 3", "create 9", "destroy 9", "close 3"}));
}

}  // namespace
