#pragma once

#include "core/time/frame_timer.h"
#include "render/lights/light_object.h"
#include "render/lights/light_sampling.h"
#include "render/lights/light_tree.h"
#include "render/lights/lights.h"
#include "tests/render/world_fixture.h"

#include <deque>

namespace Kovra
{
using DescribeLight = std::function<void(LightDefinition &)>;

struct NamedView
{
    const char *mName;
    Vector3 mPosition;
    Vector3 mTarget;
};

/// A yard, with lights stored like those of light entities.
class Lighting : public WorldTest
{
protected:
    void SetUp() override
    {
        WorldTest::SetUp();
        StartLights();
    }

    void TearDown() override
    {
        mLights.clear();
        ResetLights();
        WorldTest::TearDown();
    }

    /// A floor, two walls and some blocks.
    static WorldMesh MakeYard(const WorldSurface &floor, const WorldSurface &wall, const WorldSurface &block)
    {
        WorldMesh mesh;
        mesh.AddBox({-14, 0, -14}, {14, 1, 14}, floor);
        mesh.AddBox({-9, -4, 6}, {7, 0, 7}, wall);
        mesh.AddBox({-7, -2.5f, -5}, {-6, 0, 6}, wall);
        mesh.AddBox({1.5f, -1, 1}, {3, 0, 2}, block);
        mesh.AddBox({-3, -3, 2.5f}, {-2.3f, 0, 3.2f}, block);
        mesh.AddBox({4, -0.6f, -3}, {6, 0, -1.5f}, block);
        return mesh;
    }

    /// White and unlit, so that G-buffer 0 only contains the light of the lamps.
    static void LoadDarkYard()
    {
        const MaterialRecord materials[] = {MakeMaterial("default")};
        ChunkFileWriter file;
        WritePlainMaterials(file, materials);
        ASSERT_TRUE(WriteWorldMesh(file, MakeYard({}, {}, {}), materials, {.mSky = {}, .mGround = {}, .mRays = 0}));
        Load(file);
    }

    LightObject &AddLight(const DescribeLight &describe)
    {
        LightDefinition definition;
        describe(definition);
        LightObject &light = mLights.emplace_back();
        light.ApplyLightSettings(definition);
        light.SetLive(true);
        return light;
    }

    static void Look(const NamedView &camera)
    {
        const Matrix3 orientation = MatrixFromDirection(Normalised(camera.mTarget - camera.mPosition));
        ApplyCamera({.mPosition = camera.mPosition, .mOrientation = orientation, .mFov = 1});
    }

    void Frame()
    {
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mScaledTime += 0.02f;
        for (LightObject &light : mLights)
        {
            light.TickDynamicLight();
            light.RefreshMovingLightObject();
        }
        UpdateLightTree();
        RenderGameFrame();
    }

    static std::vector<Vector3> ReadLight()
    {
        std::vector<u16> texels(kPictureWidth * kPictureHeight * 4);
        const RenderLockScope lock;
        EXPECT_TRUE(gContext->ReadTexture(GetGBufferTarget(0)->GetTexture(), texels.data(), u32(texels.size() * 2)));
        std::vector<Vector3> pixels;
        for (size_t i = 0; i < texels.size(); i += 4)
        {
            pixels.push_back({HalfToFloat(texels[i]), HalfToFloat(texels[i + 1]), HalfToFloat(texels[i + 2])});
        }
        return pixels;
    }

    /// Returns the colour of a white surface at this place.
    static Vector3 GetExpectedLight(RenderLight light, const Vector3 &place, const Vector3 &normal)
    {
        Vector3 colour = light.mColour;
        const bool isSun = light.Has(RenderLight::Global);
        if (!isSun && !LightIntensityAt(light, place, colour))
        {
            return {};
        }
        const Vector3 inBox = ToLocal(MatrixFromQuaternion(light.mClipRotation), place - light.mClipBox.GetCentre());
        for (u32 axis = 0; axis < 3 && light.Has(RenderLight::ClipBox); ++axis)
        {
            colour *= std::fabs(inBox[axis]) <= light.mClipBox.GetHalfExtents()[axis];
        }
        const bool isParallel = isSun || (light.Has(RenderLight::Projected) && light.Has(RenderLight::FixedSize));
        const Vector3 toLight = isParallel ? -light.GetDirection() : Normalised(light.mPosition - place);
        return colour * std::max(Dot3(toLight, normal), 0.0f);
    }

    struct PixelCounts
    {
        u32 mLit = 0;
        u32 mWrong = 0;
    };

    /// Compares every other pixel of every other row with the result of `expect` for the place that the pixel shows.
    static PixelCounts ComparePixels(const std::function<Vector3(const Vector3 &place, const Vector3 &normal)> &expect)
    {
        const std::vector<Vector3> pixels = ReadLight();
        const RenderView &view = GetCurrentView();
        PixelCounts counts;
        for (i32 y = 0; y < kPictureHeight; y += 2)
        {
            for (i32 x = 0; x < kPictureWidth; x += 2)
            {
                const Vector3 way = ToWorld(view.mOrientation,
                                            {((x + 0.5f) * 2 / kPictureWidth - 1) * view.mHorizontal.mTangent,
                                             ((y + 0.5f) * 2 / kPictureHeight - 1) * view.mVertical.mTangent,
                                             1});
                RayHit hit;
                if (RayTestStaticQuads({.mStart = view.mPosition, .mDirection = way}, hit))
                {
                    // The G-buffer's depth is a little off, which shows where a light has a hard edge.
                    const auto expectAt = [&](f32 part)
                    { return expect(view.mPosition + way * (hit.mDistance * part), hit.mNormal); };
                    const auto isShown = [&](f32 part)
                    { return Length3(pixels[y * kPictureWidth + x] - expectAt(part)) < 0.03f; };
                    counts.mLit += Length3(expectAt(1)) > 0.05f;
                    counts.mWrong += !isShown(1) && !isShown(0.999f) && !isShown(1.001f);
                }
            }
        }
        return counts;
    }

    std::deque<LightObject> mLights;
};
}
