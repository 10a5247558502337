// Compares what the fort's walls hide with rays.

#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "render/core/view_drivers.h"
#include "render/world/occlusion.h"
#include "resources/data_names.h"
#include "tests/support/game_driver.h"

#include <random>

namespace Kovra
{
/// Returns how many of the rays to points on a box are free.
static u32 CountFreeRays(const Vector3 &eye, const Bounds &box)
{
    constexpr u32 kSteps = 8;
    u32 free = 0;
    for (u32 side = 0; side < 6; ++side)
    {
        for (u32 i = 0; i < kSteps * kSteps; ++i)
        {
            const f32 share[] = {static_cast<f32>(i % kSteps) / (kSteps - 1),
                                 static_cast<f32>(i / kSteps) / (kSteps - 1)};
            Vector3 place;
            for (u32 axis = 0, next = 0; axis < 3; ++axis)
            {
                const f32 part = axis == side / 2 ? static_cast<f32>(side % 2) : share[next++];
                place[axis] = box[axis].mMin + (box[axis].mMax - box[axis].mMin) * part;
            }
            RayHit hit(1);
            free += !RayTestStaticWorld({.mStart = eye, .mDirection = place - eye, .mLength = 0.999f}, hit);
        }
    }
    return free;
}

TEST(Occlusion, HidesNothingThatRaysReach)
{
    GameDriver game({.mWidth = 160, .mHeight = 90});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    std::minstd_rand random(7);
    const auto draw = [&](f32 from, f32 to) { return from + (to - from) * static_cast<f32>(random() % 10000) / 10000; };
    u32 hidden = 0, behindWalls = 0;
    for (u32 camera = 0; camera < 60; ++camera)
    {
        const Vector3 eye = At(draw(-15, 15), draw(-13, 17), draw(0.5f, 9));
        ApplyCamera({eye, MatrixFromEulerAngles({draw(-0.3f, 0.3f), draw(-3, 3), 0})});
        UpdateOcclusionBuffer();
        for (u32 i = 0; i < 50; ++i)
        {
            const Vector3 c = At(draw(-40, 40), draw(-40, 40), draw(0, 8));
            const f32 r = draw(0.3f, 1);
            const Bounds box = {{c.x - r, c.x + r}, {c.y - r, c.y + r}, {c.z - r, c.z + r}};
            if (!GetCurrentView().CanSee(c))
            {
                continue;
            }
            const u32 free = CountFreeRays(eye, box);
            const bool isHidden = !TestBoxOcclusion(box, true);
            behindWalls += free == 0;
            hidden += isHidden;
            EXPECT_FALSE(isHidden && free > 4) << "eye " << eye.x << ' ' << eye.y << ' ' << eye.z << ", box " << c.x
                                               << ' ' << c.y << ' ' << c.z << ", radius " << r;
        }
    }
    EXPECT_GT(hidden, behindWalls / 3);
}
}
