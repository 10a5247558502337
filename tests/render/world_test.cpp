#include "tests/render/world_fixture.h"

#include "core/maths/half.h"

namespace Kovra
{
namespace
{
using World = WorldTest;

f32 Chequer(f32 x, f32 y, f32 fields)
{
    return (static_cast<i32>(x * fields) + static_cast<i32>(y * fields)) % 2 ? 1.0f : 0.0f;
}

Vector4 Bricks(f32 x, f32 y)
{
    const f32 row = std::floor(y * 8);
    const f32 place = x * 4 + (static_cast<i32>(row) % 2 ? 0.5f : 0);
    const bool isMortar = y * 8 - row < 0.12f || place - std::floor(place) < 0.06f;
    const f32 tone = 0.8f + 0.2f * std::sin(std::floor(place) * 2.1f + row * 1.7f);
    return isMortar ? Vector4{0.7f, 0.68f, 0.64f, 1} : Vector4{0.62f * tone, 0.3f * tone, 0.22f * tone, 1};
}

/// Relief that bulges in the middle of each of 4 x 4 fields.
Vector4 Knobs(f32 x, f32 y)
{
    const f32 u = x * 4 - std::floor(x * 4) - 0.5f;
    const f32 v = y * 4 - std::floor(y * 4) - 0.5f;
    const bool isOn = u * u + v * v < 0.16f;
    return {0.5f + (isOn ? u : 0), 0.5f + (isOn ? v : 0), 1, 1};
}

/// Of the surfaces, as they stand in the G-buffer after a frame.
struct SurfacePixel
{
    f32 mRow;
    f32 mDepth;
};

class WorldRays : public WorldTest
{
protected:
    static std::vector<SurfacePixel> ReadSurfaces()
    {
        std::vector<u16> texels(kPictureWidth * kPictureHeight * 4);
        const RenderLockScope lock;
        EXPECT_TRUE(gContext->ReadTexture(GetGBufferTarget(1)->GetTexture(), texels.data(), u32(texels.size() * 2)));
        std::vector<SurfacePixel> pixels;
        for (size_t texel = 0; texel < texels.size(); texel += 4)
        {
            pixels.push_back({HalfToFloat(texels[texel + 2]), HalfToFloat(texels[texel + 3])});
        }
        return pixels;
    }

    /// Through a pixel's centre; one metre long along the view's axis, so that a hit's distance is its view depth.
    static RayHit CastPixelRay(f32 x, f32 y)
    {
        const RenderView &view = GetCurrentView();
        const Vector3 way = {(x * 2 / kPictureWidth - 1) * view.mHorizontal.mTangent,
                             (y * 2 / kPictureHeight - 1) * view.mVertical.mTangent,
                             1};
        RayHit hit;
        RayTestStaticQuads({.mStart = view.mPosition, .mDirection = ToWorld(view.mOrientation, way)}, hit);
        return hit;
    }

    static bool IsSame(const SurfacePixel &pixel, const RayHit &hit)
    {
        if (!hit.HitSomething())
        {
            return pixel.mDepth > GetCurrentView().mFar;
        }
        const f32 row = (static_cast<f32>(FindMaterial(hit.mSurface)->mLookupRow) + 0.5f) / 1024;
        return std::fabs(pixel.mDepth - hit.mDistance) < 0.002f * hit.mDistance + 0.001f &&
               std::fabs(pixel.mRow - row) < 0.2f / 1024;
    }

    /// Pixels that show something else than their ray hits. On an edge either side may be right.
    static u32 CountWrongPixels()
    {
        RenderGameFrame();
        const std::vector<SurfacePixel> pixels = ReadSurfaces();
        u32 wrong = 0;
        for (u32 i = 0; i < pixels.size(); ++i)
        {
            const f32 x = static_cast<f32>(i % kPictureWidth) + 0.5f;
            const f32 y = static_cast<f32>(i / kPictureWidth) + 0.5f;
            bool isRight = IsSame(pixels[i], CastPixelRay(x, y));
            for (const auto &[aside, down] : {std::pair(0.02f, 0.0f), {-0.02f, 0.0f}, {0.0f, 0.02f}, {0.0f, -0.02f}})
            {
                isRight = isRight || IsSame(pixels[i], CastPixelRay(x + aside, y + down));
            }
            wrong += !isRight;
        }
        return wrong;
    }
};
}

/// Turned boxes and ramps, each seen and touched.
static void AddRubble(WorldMesh &mesh, u32 count, f32 size)
{
    RandomState random = {7, 3};
    for (u32 i = 0; i < count; ++i)
    {
        const Matrix3 turn = MatrixFromEulerAngles({RandomFloatInRange(random, -0.5f, 0.5f),
                                                    RandomFloatInRange(random, -3, 3),
                                                    RandomFloatInRange(random, -0.5f, 0.5f)});
        const Vector3 x = turn.GetRight() * RandomFloatInRange(random, 0.5f, 4);
        const Vector3 y = turn.GetDown() * RandomFloatInRange(random, 0.5f, 3);
        const Vector3 z = turn.GetForward() * RandomFloatInRange(random, 0.5f, 4);
        const Vector3 corner = {RandomFloatInRange(random, -size, size),
                                RandomFloatInRange(random, -4, 0),
                                RandomFloatInRange(random, -size, size)};
        const WorldSurface surface = {.mMaterial = HashName(i % 3 == 0 ? "red" : i % 3 == 1 ? "green" : "blue")};
        mesh.AddQuad(corner, x, z, surface);
        mesh.AddQuad(corner + y, z, x, surface);
        mesh.AddQuad(corner + z, x, y, surface);
        mesh.AddQuad(corner, y, x, surface);
        mesh.AddQuad(corner, z, y, surface);
        mesh.AddQuad(corner + x, y, z, surface);
    }
}

TEST_F(WorldRays, HitWhatEachPixelShows)
{
    MaterialRecord materials[] = {
        MakeMaterial("default"), MakeMaterial("red"), MakeMaterial("green"), MakeMaterial("blue")};
    materials[1].mAlbedoModifier = {0.8f, 0.2f, 0.2f};
    materials[2].mAlbedoModifier = {0.2f, 0.7f, 0.2f};
    materials[3].mAlbedoModifier = {0.2f, 0.3f, 0.8f};
    ChunkFileWriter file;
    WriteMaterialChunk(file, materials);
    WorldMesh mesh;
    mesh.AddQuad({-40, 0, -40}, {80, 0, 0}, {0, 0, 80}, {});
    AddRubble(mesh, 150, 25);
    ASSERT_TRUE(WriteWorldMesh(file, mesh, materials));
    Load(file);
    for (u32 view = 0; view < 6; ++view)
    {
        const f32 angle = static_cast<f32>(view) * 1.1f;
        ApplyCamera({.mPosition = {-20 * std::sin(angle), -5, -20 * std::cos(angle)},
                     .mOrientation = MatrixFromEulerAngles({-0.2f, angle, 0.1f * static_cast<f32>(view)}),
                     .mFov = 0.6f + 0.15f * static_cast<f32>(view)});
        EXPECT_LT(CountWrongPixels(), 3u) << "view " << view;
        ShowPicture(Capture(), ("rays" + std::to_string(view)).c_str());
    }
}

TEST_F(World, ShowsEveryKindOfMaterial)
{
    ChunkFileWriter file;
    WriteTexture(file, "\\test\\bricks.dds", true, Bricks);
    WriteTexture(file,
                 "\\test\\tiles.dds",
                 true,
                 [](f32 x, f32 y)
                 {
                     const f32 tone = 0.45f + 0.2f * Chequer(x, y, 2);
                     return Vector4{tone, tone, tone * 0.95f, 1};
                 });
    WriteTexture(file, "\\test\\knobs.dds", false, Knobs);
    WriteTexture(file,
                 "\\test\\fence.dds",
                 true,
                 [](f32 x, f32 y)
                 {
                     const bool isWire = std::fmod(x * 8, 1.0f) < 0.25f || std::fmod(y * 8, 1.0f) < 0.25f;
                     return Vector4{0.3f, 0.32f, 0.3f, isWire ? 1.0f : 0.0f};
                 });

    MaterialRecord materials[] = {MakeMaterial("default"),
                                  MakeMaterial("bricks", "\\test\\bricks.dds"),
                                  MakeMaterial("tiles", "\\test\\tiles.dds"),
                                  MakeMaterial("knobs"),
                                  MakeMaterial("fence", "\\test\\fence.dds"),
                                  MakeMaterial("poster"),
                                  MakeMaterial("glass"),
                                  MakeMaterial("lamp"),
                                  MakeMaterial("water")};
    materials[3].mTextureKeys[1] = HashNameNoExtension("\\test\\knobs.dds");
    materials[4].mTextureKeys[3] = materials[4].mTextureKeys[0];
    materials[5].mFlags = kMaterialIsDecal;
    materials[5].mBlend = MaterialBlend::Alpha;
    materials[5].mAlbedoModifier = {0.9f, 0.8f, 0.1f};
    materials[6].mBlend = MaterialBlend::Alpha;
    materials[6].mAlbedoModifier = {0.3f, 0.8f, 0.9f};
    materials[7].mGlowStrength = 4;
    materials[7].mGlowColourShare = 1;
    materials[7].mGlowColour = {1, 0.6f, 0.2f, 0};
    materials[8].mIsWater = true;
    materials[8].mTextureKeys[1] = HashNameNoExtension("\\test\\knobs.dds");
    materials[8].mWater.mFogColour = {0.02f, 0.15f, 0.2f, 1};
    materials[8].mWater.mRippleScale = 0.1f;
    WriteMaterialChunk(file, materials);

    WorldMesh mesh;
    const auto surface = [](const char *name) { return WorldSurface{.mMaterial = HashName(name)}; };
    mesh.AddBox({-12, 0, 2}, {12, 1, 20}, surface("tiles"));
    mesh.AddBox({-12, 0, -10}, {12, 1, -2}, surface("tiles"));
    mesh.AddBox({-12, 0, -2}, {0, 1, 2}, surface("tiles"));
    mesh.AddBox({0, 1.5f, -2}, {12, 2, 2}, surface("tiles"));
    mesh.AddQuad({0, 0.3f, -2}, {12, 0, 0}, {0, 0, 4}, {.mMaterial = HashName("water"), .mIsTouched = false});
    mesh.AddBox({-12, -4, 20}, {12, 0, 21}, surface("bricks"));
    mesh.AddBox({-13, -4, -10}, {-12, 0, 21}, surface("bricks"));
    mesh.AddBox({-6, -2, 8}, {-4, 0, 10}, surface("knobs"));
    mesh.AddBox({3, -3, 12}, {4, 0, 13}, surface("knobs"));
    mesh.AddBox({-1, -0.5f, 6}, {0, 0, 7}, surface("lamp"));
    mesh.AddQuad({1.5f, -2, 6}, {0, 2, 0}, {3, 0, 0}, surface("fence"));
    mesh.AddQuad({-3.5f, -2, 4}, {0, 2, 0}, {1.5f, 0, 0}, {.mMaterial = HashName("glass"), .mOpacity = 0.5f});
    mesh.AddQuad({-2, -3, 20}, {0, 2, 0}, {3, 0, 0}, {.mMaterial = HashName("poster"), .mIsTouched = false});
    ASSERT_TRUE(WriteWorldMesh(file, mesh, materials));
    Load(file);
    ApplyCamera({.mPosition = {1, -2.2f, -6}, .mOrientation = MatrixFromEulerAngles({-0.12f, -0.05f, 0}), .mFov = 1});
    RenderGameFrame();
    ShowPicture(Capture(), "world_materials");
}
}
