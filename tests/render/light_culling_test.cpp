#include "render/lights/light_culling.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "render/core/view_drivers.h"
#include "render/lights/light_sampling.h"
#include "render/lights/light_tree.h"
#include "render/lights/lights.h"
#include "render/world/visibility.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

namespace Kovra
{
namespace
{
class LightCulling : public testing::Test
{
protected:
    void SetUp() override
    {
        gLightingSwitches = {};
        SetUpMainView();
    }
    void TearDown() override
    {
        gTestBoxOcclusion = nullptr;
        ResetLights();
    }

    static RenderLight &AddLamp(const Vector3 &position, f32 range)
    {
        RenderLight &light = *AllocRenderLight();
        light.mPosition = position;
        light.mRange = range;
        return light;
    }

    /// Runs a frame. Returns the visible lights.
    static std::set<const RenderLight *> Cull()
    {
        ++gFrameTimer.mFrameCounter;
        UpdateLightTree();
        LightCullingPass();
        std::set<const RenderLight *> seen;
        for (const auto *list : {&GetVisibleLights().mPointLights, &GetVisibleLights().mProjectedLights})
        {
            for (const VisibleLight &visible : *list)
            {
                EXPECT_TRUE(seen.insert(visible.mLight).second);
            }
        }
        ThawLightSet();
        return seen;
    }

    f32 Random(f32 from, f32 to) { return RandomFloatInRange(mRandom, from, to); }
    Vector3 RandomPlace(f32 size) { return {Random(-size, size), Random(-size, size), Random(-size, size)}; }

    void PlaceAtRandom(RenderLight &light)
    {
        static constexpr u32 kKinds[] = {0,
                                         RenderLight::LimitCone,
                                         RenderLight::Projected,
                                         RenderLight::Projected | RenderLight::FixedSize,
                                         RenderLight::Projected | RenderLight::SpotCone};
        light.mFlags = (light.mFlags & RenderLight::Enabled) | kKinds[RandomIntInRange(mRandom, 0, 4)];
        light.mPosition = RandomPlace(50);
        light.mRange = Random(2, 20);
        light.mFadeStart = 1000;
        light.mFieldOfView = Random(0.2f, 2);
        light.mAspect = Random(0.5f, 2);
        SetRenderLightOrientation(light, MatrixFromEulerAngles(RandomPlace(3)));
        SetRenderLightCone(light, 0.1f, light.Has(RenderLight::Projected) ? light.mFieldOfView : Random(0.2f, 6));
        UpdateRenderLightProjection(light);
    }

    /// Tries random places, without any of the culling's own tests.
    bool IsSeenSomewhere(const RenderLight &light)
    {
        for (u32 attempt = 0; attempt < 100; ++attempt)
        {
            const Vector3 offset = RandomPlace(light.mRange);
            const f32 cosine = Dot3(Normalised(offset), light.GetDirection());
            const bool isLit = light.Has(RenderLight::Projected)
                                   ? PointInLightFrustum(light, light.mPosition + offset, 0)
                                   : Length3(offset) < light.mRange &&
                                         (!light.Has(RenderLight::LimitCone) || cosine + light.mConeOffset > 0);
            if (isLit && GetCurrentView().CanSee(light.mPosition + offset))
            {
                return true;
            }
        }
        return false;
    }

    RandomState mRandom = {11, 5};
};
}

TEST_F(LightCulling, AgreesWithALoopOverAllLightsWhileTheyMoveComeAndGo)
{
    std::vector<RenderLight *> lights(500);
    for (RenderLight *&light : lights)
    {
        PlaceAtRandom(*(light = AllocRenderLight()));
    }
    size_t seenInAll = 0;
    for (u32 frame = 0; frame < 150; ++frame)
    {
        RenderLight *&changed = lights[RandomIntInRange(mRandom, 0, 499)];
        if (frame < 10)
        {
            SetRenderLightEnabled(*changed, false);
        }
        else if (frame < 20)
        {
            ReleaseObjectLight(changed);
            changed = AllocRenderLight();
        }
        PlaceAtRandom(*changed);
        ApplyCamera({.mPosition = RandomPlace(40), .mOrientation = MatrixFromEulerAngles(RandomPlace(3)), .mFov = 1});

        const std::set<const RenderLight *> seen = Cull();
        seenInAll += seen.size();
        const VolumeCorners pyramid = BuildViewPyramid(GetCurrentView());
        const Vector3 place = GetCurrentView().mPosition + GetCurrentView().mOrientation.GetForward() * 5;
        f32 red = 0;
        for (RenderLight *light : lights)
        {
            const bool isOn = light->Has(RenderLight::Enabled);
            const bool passes =
                isOn && IsLightVisible(*light) &&
                (!light->Has(RenderLight::Projected) || VolumesOverlap(pyramid, light->mFrustumCorners));
            ASSERT_EQ(seen.contains(light), passes) << "frame " << frame;
            ASSERT_TRUE(passes || !isOn || !IsSeenSomewhere(*light)) << "frame " << frame;
            Vector3 colour;
            red += LightIntensityAt(*light, place, colour) ? colour.x : 0;
        }
        ASSERT_NEAR(AddDynamicLights(place).mRed.w, red * 4 / 17, 1e-4f);
    }
    EXPECT_GT(seenInAll, 150u * 20);
    EXPECT_LT(seenInAll, 150u * 150);
}

TEST_F(LightCulling, BeamThatPassesTheViewIsDroppedThoughItsBoxIsSeen)
{
    RenderLight &beam = AddLamp({-30, 0, 10}, 60);
    beam.mFlags |= RenderLight::Projected | RenderLight::FixedSize;
    beam.mFadeStart = 1000;
    SetRenderLightOrientation(beam, MatrixFromDirection(Normalised({1, 0, -1})));
    UpdateRenderLightProjection(beam);
    EXPECT_TRUE(IsLightVisible(beam));
    EXPECT_TRUE(Cull().empty());
}

TEST_F(LightCulling, ClipBoxTurnsAboutItsOwnCentre)
{
    RenderLight &lamp = AddLamp({}, 20);
    lamp.mClipBox = {{7, 13}, {-1, 1}, {-1, 1}};
    lamp.mClipRotation = QuaternionFromAxisAngle({0, 1, 0}, 1.5707964f);
    EXPECT_FALSE(IsPointInLightBox(lamp, {10, 0, 0}, 0));
    lamp.Set(RenderLight::ClipBox, true);
    EXPECT_TRUE(IsPointInLightBox(lamp, {10, 0, 2.5f}, 0));
    EXPECT_FALSE(IsPointInLightBox(lamp, {12, 0, 0}, 0));
    EXPECT_TRUE(IsPointInLightBox(lamp, {12, 0, 0}, 1.1f));
}

TEST_F(LightCulling, LightsAndTheirShadowsFadeWithTheDistance)
{
    RenderLight &lamp = AddLamp({0, 0, 24}, 24 * 0.1875f / GetCurrentView().mVertical.mScale);
    lamp.mShadow = {.mFlags = LightShadow::WorldCasters, .mStrength = 0.8f};
    lamp.mFadeEnabled = true;
    lamp.mFadeStart = 20;
    lamp.mFadeLength = 16;
    ASSERT_EQ(Cull().size(), 1u);
    EXPECT_NEAR(GetVisibleLights().mPointLights[0].mDistanceFade, 0.75f, 1e-4f);
    EXPECT_NEAR(GetVisibleLights().mPointLights[0].mShadowFade, 0.4f, 1e-4f);

    gLightingSwitches.mShadowFadeEnd = 0.5f;
    lamp.mFadeLength = 0;
    EXPECT_TRUE(Cull().empty());
    EXPECT_FLOAT_EQ(gLightingSwitches.mShadowFadeEnd, 0.249f);
}

TEST_F(LightCulling, DarkLightsShowInTheFrameInWhichTheyBrighten)
{
    RenderLight &lamp = AddLamp({0, 0, 10}, 3);
    RenderLight &sun = AddLamp({}, 0);
    sun.Set(RenderLight::Global, true);
    lamp.mColour = sun.mColour = {};
    EXPECT_TRUE(Cull().empty());
    EXPECT_EQ(GetVisibleLights().mSun, nullptr);
    lamp.mColour = sun.mColour = {1, 0, 0};
    EXPECT_EQ(Cull(), std::set<const RenderLight *>{&lamp});
    EXPECT_EQ(GetVisibleLights().mSun, &sun);
}

TEST_F(LightCulling, HiddenLampGoesWithinTwentyFramesAndComesBackAtOnce)
{
    static bool sIsSeen;
    sIsSeen = true;
    gTestBoxOcclusion = [](const Bounds &, bool) { return sIsSeen; };
    AddLamp({0, 0, 10}, 3);
    Cull();
    sIsSeen = false;
    for (u32 frame = 1; frame <= 20; ++frame)
    {
        const bool isDrawn = !Cull().empty();
        EXPECT_TRUE(frame < 10 ? isDrawn : frame < 20 || !isDrawn) << frame;
    }
    sIsSeen = true;
    EXPECT_EQ(Cull().size(), 1u);
}

TEST_F(LightCulling, ManyLampsAtOnePlaceAndNumbersThatAreNoneDoNoHarm)
{
    for (u32 i = 0; i < 300; ++i)
    {
        AddLamp({0, 0, 10}, 3);
    }
    AddLamp({NAN, 0, 10}, 3);
    AddLamp({0, 0, 10}, NAN);
    AddLamp({INFINITY, 0, 10}, 3);
    AddLamp({0, 0, 10}, -3);
    EXPECT_EQ(Cull().size(), 300u);
}

TEST_F(LightCulling, FrozenSetTakesNoNewLightAndFreesReleasedOnesAfterTheFrame)
{
    RenderLight &kept = AddLamp({0, 0, 10}, 3);
    RenderLight &released = AddLamp({0, 0, 10}, 3);
    const i32 index = released.mPoolIndex;
    UpdateLightTree();
    EXPECT_EQ(AllocRenderLight(), nullptr);
    SetRenderLightEnabled(kept, false);
    ReleaseObjectLight(&released);
    LightCullingPass();
    ASSERT_EQ(GetVisibleLights().mPointLights.GetCount(), 1u);
    EXPECT_EQ(GetVisibleLights().mPointLights[0].mLight, &kept);

    EXPECT_EQ(Cull().size(), 1u) << "the frame before was never ended";
    EXPECT_EQ(AllocRenderLight()->mPoolIndex, index);
}
}
