#include "tests/render/lighting_fixture.h"

namespace Kovra
{
namespace
{
constexpr Vector3 kLampPlace = {0.5f, -2.5f, -1};
constexpr Vector3 kLampTarget = {-0.5f, 0, 2};

void PlaceLamp(LightDefinition &light, LightKind kind, u32 flags = 0)
{
    light.mKind = kind;
    light.mFlags |= flags;
    light.mPosition = kLampPlace;
    light.mOrientation = MatrixFromDirection(Normalised(kLampTarget - kLampPlace));
    light.mColour = {1, 0.7f, 0.4f};
    light.mIntensity = 1.5f;
    light.mFalloffStart = 0.2f;
    light.mFalloffPower = 1.5f;
    light.mShape = {.mRadius = 7,
                    .mClipBox = {{-1, 2}, {-1.5f, 2}, {1, 5}},
                    .mClipRotation = QuaternionFromMatrix3(MatrixFromEulerAngles({0, 0.4f, 0})),
                    .mInnerLimit = 0.6f,
                    .mOuterLimit = 1.3f};
    light.mProjection = {.mFar = 9, .mFieldOfView = 0.9f, .mInnerAngle = 0.4f, .mAspect = 1.5f};
}
}

TEST_F(Lighting, EveryKindLightsWhatItReachesFromOutsideAndInside)
{
    using Light = LightDefinition;
    const auto lamp = [](LightKind kind, u32 flags = 0)
    { return [=](Light &light) { PlaceLamp(light, kind, flags); }; };
    const std::pair<std::string, DescribeLight> kLights[] = {
        {"point", lamp(LightKind::Point)},
        {"oriented", lamp(LightKind::OrientedPoint)},
        {"cone", lamp(LightKind::Point, Light::LimitCone)},
        {"wide_cone",
         [](Light &light)
         {
             PlaceLamp(light, LightKind::Point, Light::LimitCone);
             light.mShape.mOuterLimit = 4.5f;
         }},
        {"hard_edge",
         [](Light &light)
         {
             PlaceLamp(light, LightKind::Point);
             light.mFalloffStart = 1;
             light.mShape.mRadius = 4;
         }},
        {"clipped_point", lamp(LightKind::Point, Light::ClipBox)},
        {"spot", lamp(LightKind::Spot)},
        {"clipped_spot", lamp(LightKind::Spot, Light::ClipBox)},
        {"projector", lamp(LightKind::Projector)},
        {"parallel", lamp(LightKind::Projector, Light::FixedSize)},
        {"sun", lamp(LightKind::Global)},
    };
    const Vector3 axis = Normalised(kLampTarget - kLampPlace);
    const ViewPoint kCameras[] = {
        {"outside", {5, -5, -7}, kLampTarget},
        {"opposite", {-4, -7, 5.5f}, kLampTarget},
        {"inside", kLampPlace + axis * 2, kLampTarget + Vector3{0.5f, 0, 0}},
        {"just_behind", kLampPlace - axis * 0.05f, kLampTarget + Vector3{1, 0, 0}},
        {"at_the_rim", kLampPlace - axis * 7.05f, kLampTarget},
    };
    LoadDarkYard();
    for (const auto &[name, describe] : kLights)
    {
        mLights.clear();
        const RenderLight &light = *AddLight(describe).GetRenderLight();
        for (const ViewPoint &camera : kCameras)
        {
            // Only the marks can tell what lies behind a clip box.
            gLightingSwitches.mUseStencilBuffer = light.Has(RenderLight::ClipBox) || &camera != &kCameras[1];
            Look(camera);
            Frame();
            const PixelCounts counts = ComparePixels([&](const Vector3 &place, const Vector3 &normal)
                                                     { return GetExpectedLight(light, place, normal); });
            EXPECT_GT(counts.mLit, 50u) << name << " " << camera.mName;
            EXPECT_LE(counts.mWrong, 3 + counts.mLit / 100) << name << " " << camera.mName;
            ShowPicture(Capture(), ("lamp_" + name + "_" + camera.mName).c_str());
        }
    }
}
}
