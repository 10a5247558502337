#include "tests/render/render_fixture.h"
#include "tests/support/count_allocations.h"

#ifdef CAN_COUNT_ALLOCATIONS
namespace Kovra
{
namespace
{
using SteadyFrame = RenderTest;
}

TEST_F(SteadyFrame, AllocatesNothing)
{
    // The validation layer borrows functions of ours, and would count too.
    StopRenderer();
    StartRenderer(false);
    EXPECT_TRUE(SetSupersamplingScale(1.5f));
    for (u32 frame = 0; frame < 8; ++frame)
    {
        RenderGameFrame();
    }
    const AllocationCounter counter;
    std::vector<u32> counted(1);
    RenderGameFrame();
    RenderGameFrame();
    EXPECT_EQ(counter.GetCount(), counted.size());
}
}
#endif
