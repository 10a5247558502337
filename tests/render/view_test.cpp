#include "render/core/view.h"

#include "core/maths/random.h"
#include "render/core/frame_constants.h"
#include "render/core/view_drivers.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Kovra
{
namespace
{
class View : public testing::Test
{
protected:
    void SetUp() override
    {
        SetDisplayAspect(16.0f / 9);
        SetUpMainView();
        ClearViewChanged();
    }

    void TearDown() override { SetDisplayAspect(4.0f / 3); }

    static bool TakeChange()
    {
        const bool isChanged = IsViewChanged();
        ClearViewChanged();
        return isChanged;
    }
};
}

// The planes accept exactly what the matrices bring onto the screen.
TEST_F(View, PlanesAgreeWithThePicture)
{
    RandomState random = {5, 6};
    constexpr f32 kMargin = 1e-3f;
    u32 seen = 0;
    for (u32 i = 0; i < 2000; ++i)
    {
        const Vector3 position = RandomUnitVector(random) * 50;
        SetViewPosition(position);
        SetViewOrientation(MatrixFromEulerAngles(RandomUnitVector(random) * 3));
        SetViewVerticalFov(RandomFloatInRange(random, 0.2f, 2));
        const RenderView &view = GetCurrentView();
        const FrameConstants constants = MakeFrameConstants(view, 1280, 720);
        const Vector3 point = position + RandomUnitVector(random) * RandomFloatInRange(random, 1, 100);
        const Vector4 clip = Vector4{point.x, point.y, point.z, 1} * constants.mViewProjection;
        const f32 edge = std::max(std::abs(clip.x), std::abs(clip.y)) / clip.w;
        if (std::abs(clip.w) < kMargin || std::abs(edge - 1) < kMargin)
        {
            continue; // too near to call
        }
        EXPECT_EQ(view.CanSee(point), clip.w > 0 && edge < 1) << i;
        if (!view.CanSee(point))
        {
            continue;
        }
        ++seen;
        const Vector3 local = ToLocal(view.mOrientation, point - position);
        EXPECT_GT(clip.x * local.x, -kMargin); // right is right
        EXPECT_LT(clip.y * local.y, kMargin);  // and down is down: clip space counts upwards
        const f32 depth = clip.z / clip.w;
        const f32 viewDepth = constants.mDepthUnpack.x / (constants.mDepthUnpack.y - depth);
        EXPECT_NEAR(viewDepth / local.z, 1, 0.02f);
        const Vector4 back = clip * constants.mInverseViewProjection;
        EXPECT_NEAR(back.x / back.w, point.x, 0.02f);
        EXPECT_NEAR(back.y / back.w, point.y, 0.02f);
    }
    EXPECT_GT(seen, 200u);
}

TEST_F(View, SmallChangesDontCount)
{
    SetViewPosition({0.0005f, 0, 0});
    EXPECT_FALSE(TakeChange());
    EXPECT_EQ(GetCurrentView().mPosition.x, 0);
    SetViewPosition({0.0005f, 0, 0}, true);
    EXPECT_TRUE(TakeChange());
    EXPECT_EQ(GetCurrentView().mPosition.x, 0.0005f);
    SetViewNear(GetCurrentView().mNear);
    SetViewViewport({});
    SelectView(0);
    EXPECT_FALSE(TakeChange());
    SetViewFar(100);
    EXPECT_TRUE(TakeChange());
    SelectView(2);
    EXPECT_TRUE(TakeChange());
    EXPECT_EQ(GetCurrentView().mFar, 2000);
    EXPECT_EQ(GetViewMask(), 4u);
}

TEST_F(View, KnowsItsAngles)
{
    const Vector3 angles[] = {{0.3f, -2, 0.5f}, {kPi / 2, 1, 0}, {-kPi / 2, -1, 0}};
    for (const Vector3 &expected : angles)
    {
        Matrix3 orientation = MatrixFromEulerAngles(expected);
        if (std::abs(expected.x) == kPi / 2)
        {
            orientation.m[1][2] = std::copysign(1.0f, -expected.x); // straight up and down, exactly
        }
        SetViewOrientation(orientation, true);
        EXPECT_NEAR(GetCurrentView().mPitch, expected.x, 1e-4f);
        EXPECT_NEAR(GetCurrentView().mYaw, expected.y, 1e-4f);
        EXPECT_NEAR(GetCurrentView().mRoll, expected.z, 1e-4f);
    }
}

TEST_F(View, FieldOfViewFollowsTheDisplay)
{
    SetViewHorizontalFov(kPi / 2);
    EXPECT_NEAR(GetCurrentView().mVertical.mTangent, 9.0f / 16, 1e-5f);
    EXPECT_EQ(GetCurrentView().mLodFactor, 1);
    SetViewVerticalFov(0.4f, 2);
    EXPECT_NEAR(GetCurrentView().mAspect, 32.0f / 9, 1e-5f);
    EXPECT_NEAR(GetCurrentView().mHorizontal.mTangent, std::tan(0.2f) * 32 / 9, 1e-5f);
    EXPECT_NEAR(GetCurrentView().mLodFactor, std::tan(0.2f) * 2.316845f, 1e-5f);
}

TEST_F(View, CutsceneCameraComesToItsTarget)
{
    ScriptedCamera camera = {.mTarget = {.mPosition = {8, 0, 0}, .mFov = 0.8f}, .mBlendTime = 4, .mElapsed = 1};
    camera.mStart.mFov = 0.4f;
    camera.mStart.mOrientation = MatrixFromEulerAngles({0, 1, 0});
    ApplyScriptedCamera(camera);
    constexpr f32 kPart = 0.15625f; // a quarter of the way, with slow ends
    EXPECT_NEAR(GetCurrentView().mPosition.x, 8 * kPart, 1e-5f);
    EXPECT_NEAR(GetCurrentView().mYaw, 1 - kPart, 1e-4f);
    EXPECT_NEAR(2 * GetCurrentView().mVertical.mAngle, 0.4f + 0.4f * kPart, 1e-5f);
    camera.mBlendTime = 0;
    camera.mLetterboxAspect = 2 * GetDisplayAspect(); // the picture covers half of the height
    ApplyScriptedCamera(camera);
    EXPECT_EQ(GetCurrentView().mPosition.x, 8);
    EXPECT_NEAR(GetCurrentView().mVertical.mTangent, 2 * std::tan(0.4f), 1e-5f);
}

TEST_F(View, ScriptedCamerasHaveTheUsualDepthRangeUnlessTheyAskForAnother)
{
    SetViewNear(0.4f); // the player was looking past an edge, through his sight
    ApplyCameraDepthRange(-1, -1);
    EXPECT_EQ(GetCurrentView().mNear, 0.1f);
    ApplyCameraDepthRange(0.5f, 90);
    EXPECT_EQ(GetCurrentView().mNear, 0.5f);
    EXPECT_EQ(GetCurrentView().mFar, 90);
    ApplyCameraDepthRange(-1, -1);
    EXPECT_EQ(GetCurrentView().mNear, 0.1f);
    EXPECT_EQ(GetCurrentView().mFar, 2000);
}
}
