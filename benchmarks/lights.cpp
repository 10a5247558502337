// 2,000 lamps over a town, every fourth a spot: what it costs the main thread to keep them sorted and to find those
// that are seen.

#include "render/lights/lights.h"
#include "bench.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "render/core/view_drivers.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_tree.h"

#include <cstdio>

namespace Kovra
{
static constexpr u32 kLamps = 2000;
static constexpr u32 kFrames = 200;

static void AddLamps(u32 count)
{
    // The fixed state puts the lamps in the same places each time.
    RandomState random = {3, 9};
    for (u32 i = 0; i < count; ++i)
    {
        // When no light can be had, that lamp is left out and the loop goes on.
        if (RenderLight *light = AllocRenderLight())
        {
            light->Set(RenderLight::Projected, i % 4 == 0);
            light->mPosition = {RandomFloatInRange(random, -200, 200), -3, RandomFloatInRange(random, -200, 200)};
            light->mOrientation = MatrixFromDirection(RandomUnitVector(random));
            light->mRange = 8;
            light->mFadeStart = 100;
            light->mFadeLength = 10;
            light->mFadeEnabled = true;
            // Called after the fields are set, here and wherever else a lamp is moved, so that
            // what it derives fits the new values.
            UpdateRenderLightProjection(*light);
        }
    }
}

static void CullFrame()
{
    ++gFrameTimer.mFrameCounter;
    // The tree is brought up to date before the culling, which is to find lamps in their present
    // places.
    UpdateLightTree();
    LightCullingPass();
}

static void MoveAndCullFrame()
{
    for (const auto item : GetRenderLightPool())
    {
        // Of 2,000 lamps these are 200. Each shifts by 0.01 a frame, so even 200 frames move it by
        // only about 2 units.
        if (item.mIndex % 10 == 0)
        {
            item.mRecord.mPosition.x += 0.01f;
            UpdateRenderLightProjection(item.mRecord);
        }
    }
    CullFrame();
}

static void SwitchAndCullFrame()
{
    ThawLightSet();
    // The light is given back at once, so the number of lamps stays the same while the set has
    // still changed twice.
    ReleaseObjectLight(AllocRenderLight());
    CullFrame();
}

/// Moves a lamp as its owner does when it swings in the wind.
static void SwingOneFrame()
{
    // Needs at least eight lamps in the pool, so AddLamps comes first.
    RenderLight &light = *GetRenderLightPool().GetPoolItem(7);
    // Read before ResetRenderLight, after which position and range are set again.
    const f32 x = light.mPosition.x + 0.01f;
    ThawLightSet();
    ResetRenderLight(light);
    light.mPosition = {x, -3, 0};
    light.mRange = 8;
    UpdateRenderLightProjection(light);
    ++gFrameTimer.mFrameCounter;
    UpdateLightTree();
}

void Bench_lights()
{
    SetUpMainView();
    AddLamps(500);
    // The first swing takes the lamp from its random z to 0. Doing it beforehand leaves the
    // measured ones with nothing but the small step in x.
    SwingOneFrame();
    ReportBenchmark("light tree: one of 500 lamps moves", MeasureSeconds(kFrames, SwingOneFrame), 0, 50e-6);
    // Clears the 500 lamps, so that the next measurements have 2,000 and not 2,500.
    ResetLights();
    AddLamps(kLamps);
    const f64 time = MeasureSeconds(kFrames, CullFrame);
    // Read after the last CullFrame, so the number in the name belongs to the lamps before any of
    // them are moved.
    const VisibleLights &visible = GetVisibleLights();
    char name[64];
    std::snprintf(name,
                  sizeof(name),
                  "2,000 lamps, %u seen",
                  visible.mPointLights.GetCount() + visible.mProjectedLights.GetCount());
    ReportBenchmark(name, time, 0, 0.25e-3);
    ReportBenchmark("the same while 200 move", MeasureSeconds(kFrames, MoveAndCullFrame), 0, 0.5e-3);
    ReportBenchmark("the same when one is switched", MeasureSeconds(kFrames, SwitchAndCullFrame), 0, 2e-3);
    ResetLights();
}
}
