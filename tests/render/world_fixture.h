/*
 * Brings up the window, renderer, texture table, materials and static world for each test, and
 * takes them down again afterwards. A test writes textures, materials and a mesh into a chunk
 * writer and hands it to Load, which feeds the finished bytes to the chunk reader. Faults that the
 * reader reports on the way become test failures. The scene keeps just a tone-mapping shader,
 * since the level itself supplies what is drawn.
 */
#pragma once

#include "core/maths/half.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "physics/collision/static_world.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_file.h"
#include "render/materials/material_table.h"
#include "render/materials/materials.h"
#include "render/world/visibility.h"
#include "render/world/world_culling.h"
#include "render/world/world_drawing.h"
#include "render/world/world_mesh.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_loading.h"
#include "resources/textures/textures.h"
#include "tests/render/scene_fixture.h"

#include <algorithm>
#include <functional>

namespace Kovra
{
/// Levels written and read like the game's own, under a sky and without lamps.
class WorldTest : public SceneTest
{
protected:
    static constexpr i32 kPictureWidth = 320;
    static constexpr i32 kPictureHeight = 180;

    virtual bool WantsValidation() const { return kValidation; }

    // Neither this nor TearDown calls SceneTest's own version, so sScene is emptied here and again
    // at the end.
    void SetUp() override
    {
        InitConsole();
        ResizeWindowToClient(kPictureWidth, kPictureHeight);
        StartRenderer(WantsValidation());
        StartResourceChunks();
        ASSERT_TRUE(StartTextureTable());
        InitMaterials();
        StartStaticWorld();
        StartWorldGeometry();
        // A test that feeds damaged data on purpose has to take this observer away first, or each
        // fault fails it.
        SetChunkFaultObserver([](const ChunkFault &fault) { ADD_FAILURE() << fault.mReason << ", " << fault.mUnread; });

        sScene = {};
        sScene.mToneMap = GraphicsDevice::CreateShader(Shaders::SceneToneMapPixel);
        SetSkySettings({.mIsOn = true,
                        .mColour = {0.1f, 0.3f, 0.9f},
                        .mHazes = {{.mColour = {0.7f, 0.8f, 1}, .mPower = 4, .mIsOn = true}}});
        InsertRenderPassAfter(kPassLateScreen, 3, ToneMap);
    }

    void TearDown() override
    {
        SetChunkFaultObserver(nullptr);
        ShutdownWorldInstances();
        FreeStaticCollisionQuads();
        ShutdownMaterials();
        StopTextureTable();
        sScene = {};
        ResetSky();
        RenderTest::TearDown();
    }

    /// Writes a texture of 64 x 64 texels. colour(x, y) returns red, green, blue and alpha from 0 to 1.
    static void WriteTexture(Stream &file, const char *name, bool isSrgb,
                             const std::function<Vector4(f32 x, f32 y)> &colour)
    {
        constexpr u32 kSize = 64;
        std::vector<u8> pixels;
        for (u32 i = 0; i < kSize * kSize; ++i)
        {
            // Samples at texel centres, so x runs from 0.5 / 64 to 63.5 / 64 and never reaches 0
            // or 1.
            const Vector4 texel = colour((static_cast<f32>(i % kSize) + 0.5f) / kSize, (i / kSize + 0.5f) / kSize);
            // The bytes of a texel go out as blue, green, red, alpha.
            for (const f32 channel : {texel.z, texel.y, texel.x, texel.w})
            {
                pixels.push_back(static_cast<u8>(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255)));
            }
        }
        WriteTextureResource(
            file, name, {.mWidth = kSize, .mHeight = kSize, .mPixels = pixels}, isSrgb ? u32(kTextureIsSrgb) : 0);
    }

    // A failed assertion leaves this function but not the test that called it, which goes on
    // without a level.
    static void Load(ChunkFileWriter &file)
    {
        ASSERT_FALSE(file.HasFailed()) << file.GetFailure();
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "level"));
    }
};

// The key is hashed without the file extension. Without an albedo it is 0.
inline MaterialRecord MakeMaterial(const char *name, const char *albedo = nullptr)
{
    MaterialRecord material;
    material.mHash = HashName(name);
    material.mTextureKeys[0] = albedo ? HashNameNoExtension(albedo) : 0;
    return material;
}
}
