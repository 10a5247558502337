/*
 * Renders a yard with one surface for each kind of material and reads single pixels back from the
 * render targets. The fixture draws textures from small functions, writes them with the materials
 * and the mesh into one chunk file, loads it and places the camera. The tests then name places in
 * the world, and ReadTarget projects them to pixels. By switching passes, fog and stencil marks
 * between frames they find out which pass a surface is drawn in and what it blends with.
 */
#include "render/materials/stencil_marks.h"
#include "render/screen/fog.h"
#include "tests/render/world_fixture.h"

namespace Kovra
{
namespace
{
// Returns 1 where the two field numbers add up to an odd number. With 2 fields, (0.6, 0.1) gives 1
// + 0, so 1. The casts cut towards zero, so x and y must not be negative.
f32 Chequer(f32 x, f32 y, f32 fields)
{
    return (static_cast<i32>(x * fields) + static_cast<i32>(y * fields)) % 2 ? 1.0f : 0.0f;
}

Vector4 Bricks(f32 x, f32 y)
{
    const f32 row = std::floor(y * 8);
    // Odd rows are shifted by half a brick. For (0.1, 0.2) the row is 1 and the place 0.4 + 0.5 =
    // 0.9, which is past the mortar's first 6 %.
    const f32 place = x * 4 + (static_cast<i32>(row) % 2 ? 0.5f : 0);
    const bool isMortar = y * 8 - row < 0.12f || place - std::floor(place) < 0.06f;
    // Varies the brightness from brick to brick, between 0.6 and 1, without any state.
    const f32 tone = 0.8f + 0.2f * std::sin(std::floor(place) * 2.1f + row * 1.7f);
    return isMortar ? Vector4{0.7f, 0.68f, 0.64f, 1} : Vector4{0.62f * tone, 0.3f * tone, 0.22f * tone, 1};
}

/// Relief that bulges in the middle of each of 4 x 4 fields.
Vector4 Knobs(f32 x, f32 y)
{
    const f32 u = x * 4 - std::floor(x * 4) - 0.5f;
    const f32 v = y * 4 - std::floor(y * 4) - 0.5f;
    // The knob is a disc of radius 0.4 in a field that is 1 wide. Outside it red and green stay at
    // 0.5, which is flat.
    const bool isOn = u * u + v * v < 0.16f;
    return {0.5f + (isOn ? u : 0), 0.5f + (isOn ? v : 0), 1, 1};
}

Vector4 Tiles(f32 x, f32 y)
{
    const f32 tone = 0.45f + 0.2f * Chequer(x, y, 2);
    return {tone, tone, tone * 0.95f, 1};
}

Vector4 Fence(f32 x, f32 y)
{
    // Wires take the first quarter of each period both ways. Alpha is 0 in the gaps, which is what
    // cuts the holes.
    const bool isWire = std::fmod(x * 8, 1.0f) < 0.25f || std::fmod(y * 8, 1.0f) < 0.25f;
    return {0.3f, 0.32f, 0.3f, isWire ? 1.0f : 0.0f};
}

/// A walled yard with a surface of each kind of material.
class WorldMaterials : public WorldTest
{
protected:
    void SetUp() override
    {
        WorldTest::SetUp();
        // The materials come before the mesh, because WriteWorldMesh takes the list that this
        // fills.
        WriteMaterials();
        AddGround();
        AddThings();
        ASSERT_TRUE(WriteWorldMesh(mFile, mMesh, mMaterials));
        Load(mFile);
        ApplyCamera(
            {.mPosition = {1, -2.2f, -6}, .mOrientation = MatrixFromEulerAngles({-0.12f, -0.05f, 0}), .mFov = 1});
    }

    /// Returns the target's value at the pixel that shows the place.
    static Vector3 ReadTarget(u32 target, const Vector3 &place)
    {
        const RenderView &view = GetCurrentView();
        // In the view's own axes z is the distance ahead. The place must lie in front of the
        // camera and inside the picture, as the index further down isn't checked.
        const Vector3 seen = ToLocal(view.mOrientation, place - view.mPosition);
        // The division by depth gives -1 to 1 across the picture: a place straight ahead lands on
        // x = 160. World and picture both have y running down, so the next line needs no flip.
        const f32 x = (1 + seen.x / seen.z * view.mHorizontal.mScale) / 2 * kPictureWidth;
        const f32 y = (1 + seen.y / seen.z * view.mVertical.mScale) / 2 * kPictureHeight;
        std::vector<u16> texels(kPictureWidth * kPictureHeight * 4);
        const RenderLockScope lock;
        Texture *texture = GetGBufferTarget(target)->GetTexture();
        // Four half floats make up a pixel, so the size in bytes is twice the number of texels'
        // channels.
        EXPECT_TRUE(gContext->ReadTexture(texture, texels.data(), static_cast<u32>(texels.size() * 2)));
        const u16 *texel = &texels[(static_cast<u32>(y) * kPictureWidth + static_cast<u32>(x)) * 4];
        return {HalfToFloat(texel[0]), HalfToFloat(texel[1]), HalfToFloat(texel[2])};
    }

private:
    // The reference points into the vector, and the next call may move its elements. Finish with
    // one material before adding another.
    MaterialRecord &AddMaterial(const char *name, const char *texture = nullptr)
    {
        mMaterials.push_back(MakeMaterial(name, texture));
        return mMaterials.back();
    }

    void WriteMaterials()
    {
        WriteTexture(mFile, "\\test\\bricks.dds", true, Bricks);
        WriteTexture(mFile, "\\test\\tiles.dds", true, Tiles);
        WriteTexture(mFile, "\\test\\fence.dds", true, Fence);
        // Holds slopes and not colours, so it must not go through the sRGB curve.
        WriteTexture(mFile, "\\test\\knobs.dds", false, Knobs);
        // Stored without the sRGB curve too, so that 0.8 and 0.2 arrive in the albedo unchanged
        // and the mix below can be worked out by hand.
        WriteTexture(mFile, "\\test\\red.dds", false, [](f32, f32) { return Vector4{0.8f, 0.2f, 0.2f, 1}; });
        const NameHash knobs = HashNameNoExtension("\\test\\knobs.dds");
        AddMaterial("default");
        AddMaterial("bricks", "\\test\\bricks.dds");
        AddMaterial("tiles", "\\test\\tiles.dds");
        AddMaterial("knobs").mTextureKeys[1] = knobs;
        AddMaterial("red", "\\test\\red.dds");
        MaterialRecord &fence = AddMaterial("fence", "\\test\\fence.dds");
        // The same texture gives colour and holes.
        fence.mTextureKeys[3] = fence.mTextureKeys[0];
        MaterialRecord &poster = AddMaterial("poster");
        poster.mFlags = kMaterialIsDecal;
        poster.mBlend = MaterialBlend::Alpha;
        poster.mAlbedoModifier = {0.9f, 0.8f, 0.1f};
        MaterialRecord &lamp = AddMaterial("lamp");
        // The red glow of 4 * 1 is what the test looks for; blue gets 4 * 0.2.
        lamp.mGlowStrength = 4;
        lamp.mGlowColourShare = 1;
        lamp.mGlowColour = {1, 0.6f, 0.2f, 0};
        MaterialRecord &glass = AddMaterial("glass");
        glass.mBlend = MaterialBlend::Alpha;
        glass.mAlbedoModifier = {0.3f, 0.8f, 0.9f};
        MaterialRecord &lens = AddMaterial("lens");
        lens.mBlend = MaterialBlend::Alpha;
        lens.mFlags = kMaterialRefracts;
        lens.mRefractivity = 1;
        lens.mTextureKeys[1] = knobs;
        MaterialRecord &water = AddMaterial("water");
        water.mIsWater = true;
        water.mTextureKeys[1] = knobs;
        water.mWater.mFogColour = {0.02f, 0.15f, 0.2f, 1};
        water.mWater.mRippleScale = 0.1f;
        WritePlainMaterials(mFile, mMaterials);
    }

    static WorldSurface Of(const char *name, f32 opacity = 1)
    {
        return {.mMaterial = HashName(name), .mOpacity = opacity};
    }

    // The four boxes leave a basin open at x from 0 to 12 and z from -2 to 2, with its bed at y =
    // 1.5. The water lies in it at 0.3, a little below the ground.
    void AddGround()
    {
        mMesh.AddBox({-12, 0, 2}, {12, 1, 20}, Of("tiles"));
        mMesh.AddBox({-12, 0, -10}, {12, 1, -2}, Of("tiles"));
        mMesh.AddBox({-12, 0, -2}, {0, 1, 2}, Of("tiles"));
        mMesh.AddBox({0, 1.5f, -2}, {12, 2, 2}, Of("tiles"));
        mMesh.AddQuad({0, 0.3f, -2}, {12, 0, 0}, {0, 0, 4}, Of("water"));
        mMesh.AddBox({-12, -4, 20}, {12, 0, 21}, Of("bricks"));
        mMesh.AddBox({-13, -4, -10}, {-12, 0, 21}, Of("bricks"));
    }

    void AddThings()
    {
        mMesh.AddBox({-6, -2, 8}, {-4, 0, 10}, Of("knobs"));
        // Two materials share this box: a quarter of red over white knobs gives 0.25 * 0.8 + 0.75
        // = 0.95 for red and 0.8 for the others.
        mMesh.AddBox({7, -3, 12},
                     {9, 0, 13},
                     {.mMaterial = HashName("red"), .mSecondMaterial = HashName("knobs"), .mOpacity = 0.25f});
        mMesh.AddBox({-1, -0.5f, 6}, {0, 0, 7}, Of("lamp"));
        mMesh.AddQuad({1.5f, -2, 6}, {0, 2, 0}, {3, 0, 0}, Of("fence"));
        mMesh.AddQuad({-3.5f, -2, 4}, {0, 2, 0}, {1.5f, 0, 0}, Of("glass", 0.5f));
        mMesh.AddQuad({-9, -3, 18}, {0, 2, 0}, {3, 0, 0}, Of("lens", 0.2f));
        // Lies exactly in the plane of the brick wall's front at z = 20, so it relies on being a
        // decal to show.
        mMesh.AddQuad({-2, -3, 20}, {0, 2, 0}, {3, 0, 0}, Of("poster"));
    }

    ChunkFileWriter mFile;
    WorldMesh mMesh;
    std::vector<MaterialRecord> mMaterials;
};

// The places must stay on the surfaces that AddGround and AddThings put up, on the side that the
// camera sees.
constexpr Vector3 kPoster = {-0.5f, -2, 20};
constexpr Vector3 kGlass = {-2.7f, -0.5f, 4};
constexpr Vector3 kWater = {4, 0.3f, 0};
constexpr Vector3 kLamp = {-0.5f, -0.25f, 6};
}

TEST_F(WorldMaterials, HaveTheirColours)
{
    RenderGameFrame();
    ShowPicture(Capture(), "world_materials");
    static constexpr struct
    {
        const char *mName;
        Vector3 mPlace;
        Vector3 mAlbedo;
    } kCases[] = {{"poster on the wall", kPoster, {0.9f, 0.8f, 0.1f}},
                  {"relief only", {-5, -1, 8}, {1, 1, 1}},
                  {"a quarter red", {8, -2, 12}, {0.95f, 0.8f, 0.8f}},
                  {"lamp", kLamp, {1, 1, 1}},
                  {"wire", {2.02f, -1.9f, 6}, {0.073f, 0.084f, 0.073f}}};
    for (const auto &[name, place, albedo] : kCases)
    {
        const Vector3 seen = ReadTarget(2, place);
        EXPECT_LT(Length3(seen - albedo), 0.02f) << name << ": " << seen.x << ", " << seen.y << ", " << seen.z;
    }
    for (const Vector3 &place : {Vector3{6, -3.1f, 20}, {2.16f, -1.84f, 6}}) // on the wall, and through the fence
    {
        const Vector3 bricks = ReadTarget(2, place);
        // Mortar would fail this, with a ratio of only about 1.2, so both places have to show
        // brick.
        EXPECT_GT(bricks.x, bricks.z * 1.5f);
    }
    const Vector3 glow = ReadTarget(0, kLamp);
    EXPECT_GT(glow.x, 4);
    EXPECT_GT(glow.x, glow.z * 2);
}

TEST_F(WorldMaterials, TranslucentOnesLieOverTheLitPicture)
{
    const Vector3 places[] = {kGlass, kWater, {-7.5f, -2, 18}, kPoster};
    const auto read = [&]
    {
        RenderGameFrame();
        std::vector<Vector3> seen;
        for (const Vector3 &place : places)
        {
            seen.push_back(ReadTarget(0, place));
        }
        return seen;
    };
    // The switches add up. Water stays off in the third picture, so that the second and third
    // differ by the forward pass alone.
    const std::vector<Vector3> all = read();
    ExecuteConsoleLine(u"Render.Enable.Water 0", ConsoleLineSource::Program);
    const std::vector<Vector3> dry = read();
    ExecuteConsoleLine(u"Render.Enable.EnvForward 0", ConsoleLineSource::Program);
    const std::vector<Vector3> opaque = read();
    const auto isSame = [](const Vector3 &a, const Vector3 &b) { return Length3(a - b) < 0.002f; };
    // Each surface may change only with the pass that draws it: glass and lens with the forward
    // pass, water with its own, and the poster with neither.
    EXPECT_TRUE(isSame(all[0], dry[0]) && !isSame(dry[0], opaque[0])) << "glass";
    EXPECT_TRUE(!isSame(all[1], dry[1]) && isSame(dry[1], opaque[1])) << "water";
    EXPECT_TRUE(isSame(all[2], dry[2]) && !isSame(dry[2], opaque[2])) << "lens";
    EXPECT_TRUE(isSame(all[3], opaque[3])) << "poster";

    // Half of the glass's own colour, half of what is behind.
    gGetLampsAt = [](const Vector3 &) { return AmbientLight{{0, 0, 0, 10}, {}, {}}; };
    ExecuteConsoleLine(u"Render.Enable.EnvForward 1", ConsoleLineSource::Program);
    // The added light is opacity 0.5 times the glass's red 0.3 times 10, so 1.5. The first picture
    // had water and this one hasn't, but the check above showed that the glass doesn't mind.
    EXPECT_NEAR(read()[0].x - all[0].x, 0.5f * 0.3f * 10, 0.01f);
    // The hook is global and would light the tests that follow.
    gGetLampsAt = nullptr;
}

TEST_F(WorldMaterials, VanishInThickFogWithTheGlowOfTheSun)
{
    constexpr Vector3 kHaze = {0.7f, 0.8f, 1};
    SetSkySettings({.mIsOn = true, .mColour = kHaze, .mSuns = {{{4, 2, 0.5f}, {0, 0.1f, -1}, 8, true}}});
    SetFogColour({kHaze.x, kHaze.y, kHaze.z, 0});
    SetFogStart(0);
    // The fog is complete after 1 m, and both places are farther away than that.
    SetFogEnd(1);
    SetFogSwitch(true);
    const auto read = [](const char16_t *line)
    {
        ExecuteConsoleLine(line, ConsoleLineSource::Program);
        RenderGameFrame();
        return std::pair(ReadTarget(0, kGlass), ReadTarget(0, kWater));
    };
    // First the picture without the forward pass, which shows the fogged background. Glass and
    // water in full fog have to match it, including the sun's glow.
    const auto [behindGlass, belowWater] = read(u"Render.Enable.EnvForward 0");
    const auto [glass, water] = read(u"Render.Enable.EnvForward 1");
    // Makes sure that the glow is really there. With the plain haze alone the comparisons below
    // would prove less.
    EXPECT_GT(behindGlass.x, 2 * kHaze.x);
    EXPECT_LT(Length3(glass - behindGlass), 0.05f);
    EXPECT_LT(Length3(water - belowWater), 0.05f);

    const Vector3 switchedOff = read(u"Render.Enable.Fog 0").first;
    ResetFog();
    // With the fog reset, the console switch must make no difference at all, hence the exact
    // comparison.
    EXPECT_EQ(read(u"Render.Enable.Fog 1").first, switchedOff);
}

TEST_F(WorldMaterials, CanLeaveMarksForLaterDraws)
{
    EnableRenderPass(kPassObjects, false); // the sky would cover what leaves no depth
    EnableRenderPass(kPassEnv, false);
    // Captures nothing and reads the choice from sScene.mWaterStart, which this fixture otherwise
    // leaves at 0.
    const auto draw = []
    {
        gMaterialDrawHook = StencilMarkHook;
        SetStencilMarkOverride(true);
        // This first pass only leaves marks. If it wrote colour as well, the lamp would show in
        // the round that draws where nothing is marked.
        EnvPass();
        SetStencilMarkOverride(false);
        SetStencilMarkMode(sScene.mWaterStart ? StencilMarkMode::WhereMarked : StencilMarkMode::WhereUnmarked);
        EnvPass();
        // Mode and hook go back, so that other draws of the frame aren't masked.
        SetStencilMarkMode(StencilMarkMode::Mark);
        gMaterialDrawHook = nullptr;
    };
    InsertRenderPassBefore(kPassEnv, 5, draw);
    for (const u32 whereMarked : {0u, 1u})
    {
        sScene.mWaterStart = whereMarked;
        RenderGameFrame();
        // The lamp is marked in both rounds, so it appears only when the second pass draws where
        // marks are.
        EXPECT_EQ(ReadTarget(2, kLamp).x > 0, whereMarked == 1);
    }
}
}
