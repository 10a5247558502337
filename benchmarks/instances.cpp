// 20,000 tufts of grass in view: what they cost the main thread, and the worker that looks for them.

#include "bench.h"
#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "render/core/passes.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_file.h"
#include "render/materials/materials.h"
#include "render/screen/scene_copy.h"
#include "render/world/instanced_drawing.h"
#include "render/world/instanced_meshes.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <vector>

namespace Kovra
{
static constexpr u32 kTufts = 20000;
static constexpr u32 kFrames = 50;
// A static, because MeasurePass is handed over as a plain pass function and has no other way to
// return its time.
static f64 sPassTime;

/// Replaces the frame's own pass.
static void MeasurePass()
{
    const f64 start = GetWorkedTime();
    InstancesPass();
    sPassTime = std::min(sPassTime, GetWorkedTime() - start);
}

static void LoadMeadow()
{
    MaterialRecord material;
    material.mHash = kDefaultMaterial;
    // A tuft is a single triangle, 0.1 wide and 0.3 high, with up being negative y. The fourth
    // component is 1 at the tip and 0 at the two base corners.
    const InstancedVertex vertices[3] = {{.mPosition = {0, 0, 0, 0}},
                                         {.mPosition = {FloatToHalf(0.1f), 0, 0, 0}},
                                         {.mPosition = {0, FloatToHalf(-0.3f), 0, FloatToHalf(1)}}};
    const u16 indices[] = {0, 1, 2};
    const InstancedPart part = {.mIndexCount = 3};
    const InstancedModel tuft = {
        vertices, indices, {&part, 1}, {.mFlags = InstancedMesh::kBends, .mDrawDistance = 1000}};
    std::vector<MeshInstance> instances;
    for (u32 i = 0; i < kTufts; ++i)
    {
        // Rows of 200, half a unit apart, run from x = -50 to 49.5, while z grows from 60 to just
        // under 110. Tuft 200 starts the second row at x = -50, z = 60.5. All of them are well
        // within the draw distance of 1000.
        instances.push_back(MakeMeshInstance(
            0, {static_cast<f32>(i % 200) * 0.5f - 50, 2, 60 + static_cast<f32>(i) / 400}, {}, AmbientLight()));
    }
    ChunkFileWriter file;
    WriteMaterialChunk(file, {&material, 1});
    // The meadow goes through the chunk format and ReadChunks, as a file would, so the stores must
    // be started before. Nothing is read if the meshes can't be written.
    if (WriteInstancedMeshes(file, {&tuft, 1}, {instances.data(), kTufts}))
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "meadow");
    }
}

void Bench_instances()
{
    InitConsole();
    ResizeWindowToClient(320, 180);
    InitRenderer();
    RegisterRenderPasses();
    StartResourceChunks();
    InitMaterials();
    StartInstancedMeshes();
    LoadMeadow();
    ApplyCamera({.mPosition = {0, 0, 0}, .mFov = 1.2f});
    gFrameTimer.mScaledFrameTime = 1.0f / 60;
    const auto cull = []
    {
        // A new frame number for each call, so that the culling is done for a new frame and not
        // taken as finished.
        ++gFrameTimer.mFrameCounter;
        FinishInstanceCulling();
    };
    // Runs the worker's part directly on this thread, which makes its cost measurable by itself.
    ReportBenchmark("finding and bending 20,000 tufts, on a worker", MeasureSeconds(kFrames, cull), 0, 5e-3);
    // Without this the static would still be 0, and std::min would keep that for good.
    sPassTime = 1e30;
    // MeasurePass calls InstancesPass itself, so the frame's own pass is switched off, or the
    // tufts would be drawn twice.
    EnableRenderPass(kPassInstances, false);
    InsertRenderPassBefore(kPassInstances, 1, MeasurePass);
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        // Comes before the frame is rendered, so that the pass has found tufts to draw.
        cull(); // as the job does
        RenderGameFrame();
    }
    ReportBenchmark("drawing 20,000 tufts", sPassTime, 0, 0.5e-3);
    ShutdownInstancedMeshes();
    ShutdownMaterials();
    ReleaseScreenEffectResources();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
