#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "render/core/view.h"
#include "render/world/visibility.h"
#include "tests/entity/entity_fixture.h"

#include <vector>

namespace Kovra
{
namespace
{
u32 sOcclusionTests = 0;

class Box : public PlacedClientObject
{
public:
    explicit Box(const Vector3 &centre) : PlacedClientObject(0x8030, kNoEntity), mCentre(centre) {}

    void GetBounds(Bounds &out) const override
    {
        out = {};
        out.IncludePoint(mCentre - Vector3{1, 1, 1});
        out.IncludePoint(mCentre + Vector3{1, 1, 1});
    }
    void UpdatePose() override { ++mDraws; }

    Vector3 mCentre;
    u32 mDraws = 0;
};

class Visibility : public EntityTest
{
protected:
    void SetUp() override
    {
        EntityTest::SetUp();
        InitConsole();
        InitVisibility();
        SetUpMainView();
        SetViewVerticalFov(1);
    }

    void TearDown() override
    {
        gTestBoxOcclusion = nullptr;
        ClearVisibility();
        ShutdownConsole();
        EntityTest::TearDown();
    }

    /// Returns how often the object is drawn in so many frames.
    static u32 CountDraws(const Box &object, u32 frames = 1)
    {
        const u32 before = object.mDraws;
        for (; frames > 0; --frames)
        {
            ++gFrameTimer.mFrameCounter;
            VisibilityPass();
        }
        return object.mDraws - before;
    }
};
}

TEST_F(Visibility, LetsOnlyWhatIsSeenDrawItself)
{
    // Deleted with the world.
    Box &front = *new Box({0, 0, 20});
    Box &back = *new Box({0, 0, -20});
    Box &side = *new Box({60, 0, 20});
    for (u32 i = 0; i < 20; ++i)
    {
        new Box({static_cast<f32>(i) * 3 - 30, 10, 40});
    }
    EXPECT_EQ(CountDraws(front), 1u);
    EXPECT_EQ(CountDraws(back) + CountDraws(side), 0u);
    back.mCentre = {0, 3, 15};
    EXPECT_EQ(CountDraws(back), 1u) << "the tree follows";
    front.SetHiddenBit0(true);
    EXPECT_EQ(CountDraws(front), 0u);
    front.SetHiddenBit0(false);
    EXPECT_EQ(CountDraws(front), 1u);
    back.MarkForDestroy();
    EXPECT_EQ(CountDraws(back), 0u);
    EXPECT_EQ(CountDraws(front, 150), 150u);
}

TEST_F(Visibility, AsksNowAndThenWhetherSomethingIsHidden)
{
    Box &object = *new Box({0, 0, 20});
    gTestBoxOcclusion = [](const Bounds &, bool isExact)
    {
        sOcclusionTests += isExact;
        return true;
    };
    sOcclusionTests = 0;
    EXPECT_EQ(CountDraws(object, 210), 210u);
    EXPECT_GE(sOcclusionTests, 10u);
    EXPECT_LE(sOcclusionTests, 21u);

    gTestBoxOcclusion = [](const Bounds &, bool) { return false; };
    CountDraws(object, 21);
    EXPECT_EQ(CountDraws(object, 5), 0u);
    ExecuteConsoleLine(u"Visibility.RenderEverything 1", ConsoleLineSource::Program);
    EXPECT_EQ(CountDraws(object), 1u);
    ExecuteConsoleLine(u"Visibility.RenderEverything 0", ConsoleLineSource::Program);
}

TEST_F(Visibility, KnowsSpheres)
{
    static constexpr struct
    {
        Vector3 mCentre;
        f32 mRadius;
        bool mIsSeen;
    } kCases[] = {{{0, 0, 10}, 0, true},
                  {{0, 0, -2}, 1, false},
                  {{0, 0, -2}, 3, true},
                  {{0, 5.3f, 10}, 0, true}, // tan(0.5) = 0.546
                  {{0, 5.6f, 10}, 0, false},
                  {{0, -6.4f, 10}, 1, true},
                  {{0, -6.8f, 10}, 1, false},
                  {{20, 0, 10}, 1, false}};
    for (const auto &[centre, radius, isSeen] : kCases)
    {
        EXPECT_EQ(IsSphereInView(centre, radius), isSeen) << centre.x << ", " << centre.y << ", " << centre.z;
    }
}
}
