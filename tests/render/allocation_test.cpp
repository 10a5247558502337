#include "tests/render/lighting_fixture.h"
#include "tests/support/count_allocations.h"

#ifdef CAN_COUNT_ALLOCATIONS
namespace Kovra
{
namespace
{
using SteadyFrame = RenderTest;

class SteadyLights : public Lighting
{
protected:
    bool WantsValidation() const override { return false; }
};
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

TEST_F(SteadyLights, AllocateNothingWhileTheyFlickerAndTheCameraTurns)
{
    LoadDarkYard();
    for (u32 i = 0; i < 20; ++i)
    {
        AddLight(
            [i](LightDefinition &light)
            {
                light.mKind = static_cast<LightKind>(i % 5);
                light.mFlags |= LightDefinition::Flickers;
                light.mPosition = {f32(i) - 10, -2, f32(i % 3) * 4 - 4};
                light.mShape.mRadius = 3;
            });
    }
    const auto turnRound = [this](u32 frames)
    {
        for (u32 frame = 0; frame < frames; ++frame)
        {
            const f32 angle = f32(frame % 12) * kPi / 6;
            Look({"", {0, -2, -3}, {9 * std::sin(angle), 0, 9 * std::cos(angle)}});
            Frame();
        }
    };
    turnRound(36);
    const AllocationCounter counter;
    turnRound(108); // longer than a tree of moving boxes is kept
    EXPECT_EQ(counter.GetCount(), 0u);
}
}
#endif
