// Effects of the player's options for light and anti-aliasing, in one small yard.

#include "render/lights/shadow_cascades.h"
#include "render/screen/ambient_occlusion.h"
#include "render/screen/morphological.h"
#include "tests/render/lighting_fixture.h"
#include "tests/support/picture_sheet.h"
#include "tests/support/stored_picture.h"

namespace Kovra
{
namespace
{
class Quality : public Lighting
{
protected:
    void SetUp() override
    {
        Lighting::SetUp();
        RegisterSsaoVariables();
        RegisterMlaaVariables();
        gGraphicsOptions.mUseSSAO = false;
        const MaterialRecord materials[] = {MakeMaterial("default")};
        ChunkFileWriter file;
        WritePlainMaterials(file, materials);
        ASSERT_TRUE(WriteWorldMesh(
            file, MakeYard({}, {}, {}), materials, {.mSky = {0.25f, 0.3f, 0.4f}, .mGround = {}, .mRays = 0}));
        Load(file);
        Look({"yard", {5, -3.2f, -8}, {-0.5f, -0.8f, 2}});
    }

    void TearDown() override
    {
        SetSunShadowSettings({});
        gGraphicsOptions = {}; // or later tests would have them, as well as the dark corners
        EXPECT_TRUE(ExecuteConsoleLine(u"Render.SSAO.Mode 0", ConsoleLineSource::Program));
        Lighting::TearDown();
    }

    LightObject &AddCaster(LightKind kind, const Vector3 &place, const Vector3 &direction, const Vector3 &colour)
    {
        return AddLight(
            [&](LightDefinition &light)
            {
                light.mKind = kind;
                light.mPosition = place;
                light.mOrientation = MatrixFromDirection(Normalised(direction));
                light.mColour = colour;
                light.mShape.mRadius = 14;
                light.mProjection = {.mFar = 16, .mFieldOfView = 1.2f};
                light.mShadow.mFlags = LightShadow::AnyCasters;
            });
    }

    Picture Take()
    {
        Frame();
        return Capture();
    }
};
}

TEST_F(Quality, ShadowsAndEdgesLookAsStored)
{
    static constexpr struct
    {
        LightKind mKind;
        Vector3 mPlace, mDirection, mColour;
    } kLights[] = {{LightKind::Global, {}, {-1, 0.9f, 0.5f}, {0.9f, 0.8f, 0.6f}},
                   {LightKind::Point, {-1, -3.5f, 0.2f}, {0, 0, 1}, {1.6f, 1.1f, 0.7f}},
                   {LightKind::Spot, {6, -5, -5}, {-0.7f, 0.5f, 0.8f}, {1.4f, 1.4f, 1.6f}}};
    PictureSheet sheet(3);
    for (const auto &light : kLights)
    {
        AddCaster(light.mKind, light.mPlace, light.mDirection, light.mColour);
        gGraphicsOptions.mShadowFiltering = 0;
        const Picture hard = Take();
        gGraphicsOptions.mShadowFiltering = 4;
        const Picture soft = Take();
        ASSERT_TRUE(ExecuteConsoleLine(u"Render.Enable.Shadows 0", ConsoleLineSource::Program));
        SetSunShadowSettings({.mStrength = 0});
        sheet.Add(Take());
        sheet.Add(hard);
        sheet.Add(soft);
        ASSERT_TRUE(ExecuteConsoleLine(u"Render.Enable.Shadows 1", ConsoleLineSource::Program));
        SetSunShadowSettings({});
        mLights.clear();
    }
    gGraphicsOptions.mUseSSAO = true;
    sheet.Add(Take());
    gGraphicsOptions.mUseSSAO = false;
    for (const u32 level : {0, 1, 2, 3})
    {
        gGraphicsOptions.mAntiAliasing = level;
        sheet.AddDetail(Take(), 100, 40);
    }
    gGraphicsOptions.mUseComputeShaders = true;
    sheet.AddDetail(Take(), 100, 40);
    ExpectStoredPicture(sheet.GetPicture(), "quality");
}

TEST_F(Quality, ALevelMayWeakenTheShadowsOfItsSun)
{
    const RenderLight &sun = *AddCaster(LightKind::Global, {}, {-1, 0.9f, 0.5f}, {1, 1, 1}).GetRenderLight();
    Frame();
    EXPECT_EQ(GetSunShadowStrength(sun), 1);
    EXPECT_NEAR(1 / GetSunShadowParams().mCascades[5].w, 150 * 1.21f, 0.1f);
    SetSunShadowSettings({.mStrength = 0.4f, .mDistance = 100});
    Frame();
    EXPECT_EQ(GetSunShadowStrength(sun), 0.4f);
    EXPECT_NEAR(1 / GetSunShadowParams().mCascades[5].w, 75 * 1.21f, 0.1f);
}
}
