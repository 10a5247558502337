/*
 * Checks the renderer against the collision world: for each pixel it casts a ray and compares
 * depth and material with what the G-buffer holds. Both come from one level file, so a fault in
 * the mesh, the culling or the collision shows up as wrong pixels. The views go round a heap of
 * rubble and a large city, where the culling's flags are compared with a direct test as well. The
 * last test loads levels with damaged bytes and draws whatever the reader lets through.
 */
#include "tests/render/world_fixture.h"

#include "benchmarks/city.h"
#include "core/threads/task_system.h"

namespace Kovra
{
namespace
{
/// Values of the G-buffer for the visible surface, after a frame.
struct SurfacePixel
{
    // The material's row in the lookup table as a texture coordinate, (row + 0.5) / 1024.
    f32 mRow;
    // Metres along the view's axis, not along the pixel's ray.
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
        // The row and the depth are the third and fourth channels of target 1.
        for (size_t texel = 0; texel < texels.size(); texel += 4)
        {
            pixels.push_back({HalfToFloat(texels[texel + 2]), HalfToFloat(texels[texel + 3])});
        }
        return pixels;
    }

    /// Casts a ray through a pixel's centre. It is one metre long along the view's axis, so that a hit's distance is
    /// its view depth.
    static RayHit CastPixelRay(f32 x, f32 y)
    {
        const RenderView &view = GetCurrentView();
        // Maps the pixel to -1 to 1 and then to the slope of its ray: x = 160 goes straight ahead.
        // The vector must not be normalised, or distances would no longer be depths.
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
            // Where the ray hits nothing, the pixel must hold the sky, which lies beyond the far
            // plane.
            return pixel.mDepth > GetCurrentView().mFar;
        }
        const f32 row = (static_cast<f32>(FindMaterial(hit.mSurface)->mLookupRow) + 0.5f) / 1024;
        // Allows for the rounding of half floats: at 100 m they are 0.0625 apart, and 0.201 is let
        // through. A fifth of a row still tells neighbouring materials apart.
        return std::fabs(pixel.mDepth - hit.mDistance) < 0.002f * hit.mDistance + 0.001f &&
               std::fabs(pixel.mRow - row) < 0.2f / 1024;
    }

    /// Counts pixels that don't show what their ray hits. On an edge either side is right.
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
            // Tries four more rays, 0.02 pixels to each side, since the card and the ray may
            // settle a shared edge differently.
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

/// Adds rotated boxes and ramps, both visible and with collision.
static void AddRubble(WorldMesh &mesh, u32 count, f32 size)
{
    // The fixed seed gives the same rubble in each run. The numbers are drawn inside braces, which
    // the language evaluates from left to right, so their order is fixed too.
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
        // The corner is the box's upper one, as y points down. The order of the two sides differs
        // from face to face so that side1 x side2 points out of the box: here x x z, which is up.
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
    // The colours are only for the eye. The comparison goes by the material's row.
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
        // Stands 20 m from the middle and turns by the same angle, so it always looks inwards:
        // view 0 is at (0, -5, -20), looking along +z. Roll and field of view grow with each view.
        ApplyCamera({.mPosition = {-20 * std::sin(angle), -5, -20 * std::cos(angle)},
                     .mOrientation = MatrixFromEulerAngles({-0.2f, angle, 0.1f * static_cast<f32>(view)}),
                     .mFov = 0.6f + 0.15f * static_cast<f32>(view)});
        // That is at most 2 of the 57600 pixels.
        EXPECT_LT(CountWrongPixels(), 3u) << "view " << view;
        ShowPicture(Capture(), ("rays" + std::to_string(view)).c_str());
    }
}

TEST_F(WorldRays, SeeALargeCityFromAnySide)
{
    MaterialRecord materials[kCityColours];
    MakeCityMaterials(materials);
    ChunkFileWriter file;
    WriteMaterialChunk(file, materials);
    WorldMesh mesh;
    AddCity(mesh);
    ASSERT_TRUE(WriteWorldMesh(file, mesh, materials, kCityLight));
    Load(file);
    const DynamicArray<u8> &visible = GetWorldInstances().mVisible;
    // Ensures that the city is large enough to be a real trial for the culling.
    ASSERT_GT(visible.GetCount(), 20000u);
    InitTaskSystem();
    for (u32 view = 0; view < 6; ++view)
    {
        const f32 angle = static_cast<f32>(view) * 1.05f;
        // Odd views stand low among the houses, even ones look down from 90 m up and far outside.
        const f32 distance = view % 2 ? 60.0f : 550.0f;
        ApplyCamera({.mPosition = {-distance * std::sin(angle), view % 2 ? -2.0f : -90.0f, -distance * std::cos(angle)},
                     .mOrientation = MatrixFromEulerAngles({view % 2 ? 0.1f : -0.2f, angle, 0}),
                     .mFov = 1});
        if (view < 4)
        {
            // The camera must be in place by now, as the culling works for the current view.
            KickWorldInstanceCulling(); // else the pass does it
        }
        EXPECT_LT(CountWrongPixels(), 30u) << "view " << view; // houses far away are thinner than a pixel
        ShowPicture(Capture(), ("city" + std::to_string(view)).c_str());
        u32 wrong = 0;
        for (u32 i = 0; i < visible.GetCount(); ++i)
        {
            // The flags that the frame left behind must agree with a direct test of each
            // instance's box for the same view.
            wrong += IsBoxVisible(GetWorldInstances().mInstances[i].mBox, true, false) != (visible[i] != 0);
        }
        EXPECT_EQ(wrong, 0u);
    }
    ShutdownTaskSystem();
}

/// The graphics card must survive everything that the reader accepts.
TEST_F(WorldRays, DamagedWorldsDoNoHarm)
{
    // Faults are expected here, and the fixture's observer would turn each into a failure.
    SetChunkFaultObserver(nullptr);
    const MaterialRecord material = MakeMaterial("default");
    ChunkFileWriter file;
    WriteMaterialChunk(file, {&material, 1});
    WorldMesh mesh;
    AddRubble(mesh, 12, 10);
    ASSERT_TRUE(WriteWorldMesh(file, mesh, {&material, 1}, {.mRays = 0, .mCellSize = 4}));
    const Span<const u8> bytes = file.Finish();
    ApplyCamera({.mPosition = {0, -2, -12}, .mFov = 1});
    u32 drawn = 0;
    for (u32 seed = 1; seed <= 60; ++seed)
    {
        // Starts from the whole file each time, so the damage doesn't add up and a seed alone is
        // enough to repeat a failure.
        std::vector<u8> damaged(bytes.begin(), bytes.end());
        RandomState random = {seed, 1};
        for (u32 i = 0; i < 40; ++i)
        {
            // The first 8 bytes are spared. The same place may be hit twice, so up to 40 bytes
            // change.
            damaged[RandomIntInRange(random, 8, static_cast<i32>(bytes.mCount) - 1)] = u8(StepRandom(random) >> 8);
        }
        MemoryStream stream(damaged.data(), bytes.mCount);
        // The result is ignored, because refusing the file is as good an answer as reading it.
        ReadChunks(stream, "damaged");
        drawn += !GetWorldInstances().mInstances.IsEmpty();
        RenderGameFrame();
        // Without this a refused file could leave the last world in place, and it would be counted
        // again.
        UnloadWorldGeometry();
    }
    // More than a third of the worlds must have been loaded, or the test would pass by refusing
    // them all and drawing nothing.
    EXPECT_GT(drawn, 20u);
}
}
