#include "core/time/frame_timer.h"
#include "physics/collision/static_world.h"
#include "render/core/view.h"
#include "render/materials/material.h"
#include "render/world/lamp_layers.h"
#include "render/world/world_culling.h"
#include "render/world/world_geometry.h"
#include "render/world/world_mesh.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeWorld(ChunkFileWriter &file)
{
    WorldMesh mesh;
    for (u32 i = 0; i < 6; ++i)
    {
        const f32 x = static_cast<f32>(i) * 20;
        mesh.AddQuad({x, 0, 5}, {0, 1, 0}, {1, 0, 0}, {.mMaterial = i});
    }
    const MaterialRecord material;
    const BakedLamp lamp[] = {{.mPlace = {10, 0.5f, 4}, .mColour = {1, 1, 1}, .mCanGoOut = true}};
    if (!WriteWorldMesh(file, mesh, {&material, 1}, {.mRays = 0, .mBounces = 0, .mLamps = lamp}))
    {
        file.Fail("there is no world");
    }
}

static void UseAndClear()
{
    ++gFrameTimer.mFrameCounter;
    ClassifyWorldInstances();
    FinishWorldInstanceCulling();
    DarkenLamps();
    UpdateLampLayers();
    UnloadWorldGeometry();
    FreeStaticCollisionQuads();
}

ReaderFixture Fixture_WorldGeometry()
{
    return {[]
            {
                SetUpMainView();
                StartResourceChunks();
                StartStaticWorld();
                StartWorldGeometry();
            },
            WriteSomeWorld,
            UseAndClear};
}
}
