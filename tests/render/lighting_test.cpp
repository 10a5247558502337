#include "core/input/pointer.h"
#include "gui/draw2d/gui_overlay.h"
#include "tests/render/lighting_fixture.h"

#include "tests/support/stored_picture.h"

namespace Kovra
{
namespace
{
constexpr u32 kEdgePixels = 20; // on the edges of things and of pictures, where ray and picture may differ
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
        {"sun",
         [](Light &light)
         {
             PlaceLamp(light, LightKind::Global);
             light.mShadow.mStrength = 0;
         }},
    };
    const Vector3 axis = Normalised(kLampTarget - kLampPlace);
    const NamedView kCameras[] = {
        {"outside", {5, -5, -7}, kLampTarget},
        {"opposite", {-4, -7, 5.5f}, kLampTarget},
        {"inside", kLampPlace + axis * 2, kLampTarget + Vector3{0.5f, 0, 0}},
        {"just_behind", kLampPlace - axis * 0.05f, kLampTarget},
        {"at_the_rim", kLampPlace - axis * 7.05f, kLampTarget},
    };
    LoadDarkYard();
    for (const auto &[name, describe] : kLights)
    {
        mLights.clear();
        const RenderLight &light = *AddLight(describe).GetRenderLight();
        for (const NamedView &camera : kCameras)
        {
            // Only the stencil marks can tell what is behind a clip box.
            gLightingSwitches.mUseStencilBuffer = light.Has(RenderLight::ClipBox) || &camera != &kCameras[1];
            Look(camera);
            Frame();
            const PixelCounts counts = ComparePixels([&](const Vector3 &place, const Vector3 &normal)
                                                     { return GetExpectedLight(light, place, normal); });
            EXPECT_GT(counts.mLit, 50u) << name << " " << camera.mName;
            EXPECT_LE(counts.mWrong, kEdgePixels) << name << " " << camera.mName;
            ShowPicture(Capture(), ("lamp_" + name + "_" + camera.mName).c_str());
        }
    }
}

TEST_F(Lighting, LampsAddUpAndReachBeyondTheFarPlane)
{
    LoadDarkYard();
    RandomState random = {7, 3};
    for (u32 i = 0; i < 24; ++i)
    {
        AddLight(
            [&](LightDefinition &light)
            {
                PlaceLamp(light, i % 2 ? LightKind::Point : LightKind::Spot);
                light.mPosition += RandomUnitVector(random) * 2 + Vector3{f32(i % 6) * 3 - 8, 0, f32(i / 6) * 3 - 6};
                light.mIntensity = 0.4f;
                light.mShape.mRadius = i == 1 ? 5000 : 5;
            });
    }
    Look({"", {6, -6, -12}, kLampTarget});
    Frame();
    const PixelCounts counts = ComparePixels(
        [&](const Vector3 &place, const Vector3 &normal)
        {
            Vector3 sum;
            for (const LightObject &light : mLights)
            {
                sum += GetExpectedLight(*light.GetRenderLight(), place, normal);
            }
            return sum;
        });
    EXPECT_GT(counts.mLit, 5000u);
    EXPECT_LE(counts.mWrong, kEdgePixels);
}

TEST_F(Lighting, PicturesAreThrownUprightAndCubesTurnWithTheirLamp)
{
    static constexpr Vector3 kFaces[6] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {0, 1, 1}, {1, 0, 1}};
    std::vector<u8> faces;
    for (u32 texel = 0; texel < 6 * 128 * 128; ++texel)
    {
        const Vector3 colour = kFaces[texel / (128 * 128)] * 255;
        faces.insert(faces.end(), {u8(colour.z), u8(colour.y), u8(colour.x), 255});
    }
    ChunkFileWriter file;
    WriteTexture(file, "slide.dds", false, [](f32 x, f32 y) { return Vector4{x, y, 1, 1}; });
    WriteTextureResource(
        file, "cube.dds", {.mWidth = 128, .mHeight = 128, .mLayers = 6, .mIsCube = true, .mPixels = faces});
    Load(file);
    LoadDarkYard();
    Look({"", {5, -5, -7}, kLampTarget});

    for (const LightKind kind : {LightKind::Projector, LightKind::Point})
    {
        const auto describe = [kind](LightDefinition &light)
        {
            PlaceLamp(light, kind);
            light.mProjection.mTexture = HashNameNoExtension("slide");
            light.mShape.mCubeTextures[0] = HashNameNoExtension("cube");
        };
        mLights.clear();
        const RenderLight &light = *AddLight(describe).GetRenderLight();
        const auto expect = [&](const Vector3 &place, const Vector3 &normal)
        {
            const Vector3 own = ToLocal(light.mOrientation, place - light.mPosition);
            const f32 height = 2 * own.z * std::tan(light.mFieldOfView / 2);
            const Vector3 size = {std::fabs(own.x), std::fabs(own.y), std::fabs(own.z)};
            const u32 axis = size.x > std::max(size.y, size.z) ? 0 : size.y > size.z ? 1 : 2;
            const Vector3 tint = kind == LightKind::Point
                                     ? kFaces[2 * axis + (own[axis] < 0)]
                                     : Vector3{own.x / height / light.mAspect + 0.5f, own.y / height + 0.5f, 1};
            const Vector3 plain = GetExpectedLight(light, place, normal);
            return Vector3{plain.x * tint.x, plain.y * tint.y, plain.z * tint.z};
        };
        Frame();
        const PixelCounts counts = ComparePixels(expect);
        EXPECT_GT(counts.mLit, 500u);
        EXPECT_LE(counts.mWrong, counts.mLit / 20) << "the cube's faces blend at their edges";
    }
}

TEST_F(Lighting, MenusThrownOntoAWallFollowThePointer)
{
    LoadDarkYard();
    Look({"wall", {0, -2, 0}, {0, -2, 6}});
    EXPECT_FALSE(PickProjectedGui());
    AcquireTextureIndex("/GUIMenu_Output.bmp");
    AddLight(
        [](LightDefinition &light)
        {
            light.mKind = LightKind::Projector;
            light.mPosition = {0, -2, 0};
            light.mProjection = {.mFar = 9, .mFieldOfView = 0.5f, .mAspect = 16.0f / 9};
            light.mProjection.mTexture = HashName("/GUIMenu_Output");
        });
    const f32 edge = std::tan(0.25f) / GetCurrentView().mVertical.mTangent; // of the menus in the picture
    for (const auto &[x, y] : {std::pair(0.0f, 0.0f), {-0.5f, 0.5f}, {0.9f, -0.9f}})
    {
        GetPointer().mX = 0.5f + x * edge / 2;
        GetPointer().mY = 0.5f + y * edge / 2;
        ASSERT_TRUE(PickProjectedGui());
        EXPECT_NEAR(GetPointer().mPixelX, (x + 1) * kPictureWidth / 2, 2);
        EXPECT_NEAR(GetPointer().mPixelY, (y + 1) * kPictureHeight / 2, 2);
    }
    GetPointer().mX = 0.5f + 1.1f * edge / 2;
    EXPECT_FALSE(PickProjectedGui());
    GetPointer() = {};
}

TEST_F(Lighting, YardAtDuskLooksAsStored)
{
    ChunkFileWriter file;
    WriteTexture(file,
                 "tiles.dds",
                 true,
                 [](f32 x, f32 y) {
                     return (x < 0.5f) == (y < 0.5f) ? Vector4{0.7f, 0.7f, 0.65f, 1} : Vector4{0.5f, 0.5f, 0.5f, 1};
                 });
    WriteTexture(file,
                 "brick.dds",
                 true,
                 [](f32, f32 y) {
                     return y < 0.1f ? Vector4{0.5f, 0.5f, 0.5f, 1} : Vector4{0.8f, 0.62f, 0.5f, 1};
                 });
    WriteTexture(file,
                 "window.dds",
                 true,
                 [](f32 x, f32 y)
                 {
                     const f32 pane = std::fabs(x - 0.35f) > 0.04f && std::fabs(y - 0.6f) > 0.04f;
                     return Vector4{pane, pane, pane, 1};
                 });
    const MaterialRecord materials[] = {
        MakeMaterial("default"), MakeMaterial("floor", "tiles.dds"), MakeMaterial("wall", "brick.dds")};
    LookupRow rows[3];
    for (u32 texel = 0; texel < kLookupRowTexels; ++texel)
    {
        rows[1].mTexels[texel][3] = 1 + std::pow(f32(texel) / kLookupRowTexels, 8.0f); // a wet floor
    }
    WriteMaterialChunk(file, materials);
    WriteMaterialLookupRows(file, rows);
    const WorldMesh mesh =
        MakeYard({.mMaterial = HashName("floor")}, {.mMaterial = HashName("wall"), .mTextureSize = 1}, {});
    ASSERT_TRUE(WriteWorldMesh(file, mesh, materials, {.mSky = {0.02f, 0.03f, 0.06f}, .mGround = {}, .mRays = 0}));
    Load(file);
    SetSkySettings({.mIsOn = true, .mColour = {0.02f, 0.04f, 0.12f}});

    const auto add = [this](LightKind kind, const Vector3 &position, const Vector3 &direction, const Vector3 &colour)
    {
        AddLight(
            [&](LightDefinition &light)
            {
                light.mKind = kind;
                light.mPosition = position;
                light.mOrientation = MatrixFromDirection(Normalised(direction));
                light.mColour = colour;
                light.mFalloffPower = kind == LightKind::Point ? 2 : 1;
                light.mShape.mRadius = 6;
                light.mProjection.mTexture = HashNameNoExtension("window");
            });
    };
    add(LightKind::Global, {}, {-1, 0.5f, 0.3f}, {0.05f, 0.07f, 0.14f});
    add(LightKind::Point, {-4.5f, -1.8f, 3.5f}, {0, 0, 1}, {3, 1.4f, 0.4f});
    add(LightKind::Spot, {4, -5, -4}, {-0.3f, 1, 0.3f}, {0.4f, 1.6f, 0.6f});
    add(LightKind::Projector, {1, -3, 2.5f}, {0.5f, 0.15f, 1}, {1, 1, 1.5f});

    const NamedView kSides[] = {
        {"yard_from_left", {-5, -1.7f, -4}, {2, -1, 4}},
        {"yard_from_above", {1, -14, -3}, {0, 0, 1}},
        {"yard_from_behind", {9, -6, 10}, {-2, 0, 0}},
        {"yard", {5, -3.2f, -8}, {-0.5f, -0.8f, 2}},
    };
    for (const NamedView &side : kSides)
    {
        Look(side);
        Frame();
        ShowPicture(Capture(), side.mName);
    }
    ExpectStoredPicture(Capture(), "yard");
}
}
