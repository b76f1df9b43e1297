#include "component.h"
#include "gresm.h"

namespace {

TEST(IdPool, GivesEachIdOnceAndRunsEmpty)
{
    Component component;
    component.Start();
    board::Inside inside(component);
    const uint32_t pool = GRESM_CreatePool(1, 4);
    EXPECT_EQ(GRESM_SpecifyAllocOneResID(pool, 2), GRESM_SPECIFY_OK);
    EXPECT_NE(GRESM_SpecifyAllocOneResID(pool, 2), GRESM_SPECIFY_OK);
    EXPECT_NE(GRESM_SpecifyAllocOneResID(pool, 5), GRESM_SPECIFY_OK);
    uint32_t id = 0;
    for (const uint32_t expected : {1, 3, 4}) {
        EXPECT_EQ(GRESM_AllocOneResID(pool, &id), GRESM_ALLOC_OK);
        EXPECT_EQ(id, expected);
    }
    EXPECT_NE(GRESM_AllocOneResID(pool, &id), GRESM_ALLOC_OK);
    EXPECT_EQ(GRESM_FreeOneResID(pool, 3), GRESM_FREE_OK);
    EXPECT_NE(GRESM_FreeOneResID(pool, 3), GRESM_FREE_OK);
    EXPECT_EQ(GRESM_AllocOneResID(pool, &id), GRESM_ALLOC_OK);
    EXPECT_EQ(id, 3u);
    GRESM_DestroyPool(pool);
}

}  // namespace
