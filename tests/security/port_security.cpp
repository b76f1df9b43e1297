// How many hosts of bridge domains an interface takes.

#include "diagnostics/inner_data.h"
#include "management/setting_classes.h"
#include "security/arp_bas_port_sec.h"

namespace {

using namespace inner_data;

constexpr uint32_t PORT = 5, OTHER_PORT = 6;

struct PortSecurity : InnerData {
    // Returns 0 when the limit was taken on.
    uint32_t Limit(uint8_t learnSetting, uint32_t maximum)
    {
        return device.Management().Set(ARP_SETTING_PORT_SECURITY,
                                       board::Record(13).U32(0, PORT).U8(8, learnSetting).U32(9, maximum));
    }

    bool Add()
    {
        // Checking and counting are separate calls: the check admits a host without counting it,
        // so the count is raised only after it agreed. The 0 adds one, and the 1 in Remove takes
        // one away.
        return device.Run([](ARP_COMP_CB *ctx) {
            const bool admitted = ARP_Port_Sec_CheckAddBdUser(PORT, ctx);
            if (admitted) {
                ARP_Port_Sec_UpdBdLearnUserNum(PORT, 0, ctx);
            }
            return admitted;
        });
    }

    void Remove()
    {
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_Port_Sec_UpdBdLearnUserNum(PORT, 1, ctx);
            return 0;
        });
    }

    bool MayMove(uint32_t from, uint32_t to)
    {
        // This only asks; no host changes its port in the count.
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_Port_Sec_CheckUpdBdUser(from, to, ctx) == 1; });
    }
};

TEST_F(PortSecurity, RefusesHostsBeyondTheLimitAndCountsThem)
{
    device.Refuse({.call = "ZEL_Malloc_F"});
    EXPECT_NE(Limit(0, 2), 0u);  // nobody may believe in a limit that isn't kept
    EXPECT_EQ(Limit(0, 2), 0u);
    EXPECT_TRUE(Add());
    EXPECT_TRUE(Add());
    EXPECT_FALSE(Add());
    EXPECT_FALSE(MayMove(OTHER_PORT, PORT));
    EXPECT_TRUE(MayMove(PORT, PORT));
    // The third Add and the refused move both count in AddFailNum, and the move in UpdFailNum as
    // well.
    EXPECT_EQ(Show({"port-sec", "5"}),
              Words{"  IfIndex          = 0x5 \r\n  LearnUserEn      = 0x0 \r\n  UserMax          = 0x2 \r\n"
                    "  CurUserNum       = 0x2 \r\n  AddFailNum       = 0x2 \r\n  UpdFailNum       = 0x1 \r\n  \r\n"});
    Remove();
    EXPECT_TRUE(Add());

    // A maximum of 0 admits nobody, even though two hosts are counted already.
    Limit(1, 0);
    EXPECT_FALSE(Add());
    // Without a setting there is no limit, but hosts are still counted. This one is the third, so
    // the fourth removal below finds nothing left and must not take the count below zero.
    device.Management().Delete(ARP_SETTING_PORT_SECURITY, board::Record(13).U32(0, PORT));
    EXPECT_TRUE(Add());
    for (int i = 0; i < 4; i++) {
        Remove();  // one more than there are
    }
    EXPECT_EQ(Show({"port-sec", "5"}), Words{"Info: The data does not exist.\r\n\r\n"});
    Limit(0, 1);
    device.ExpectCleanEnd();
}

}  // namespace
