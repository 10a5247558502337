// A city of 20,000 instances: what it costs the main thread to find those that are seen, and to draw about 2,000 of
// them. The graphics card's work doesn't count.

#include "bench.h"
#include "city.h"
#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "render/materials/material_file.h"
#include "render/materials/materials.h"
#include "render/screen/scene_copy.h"
#include "render/world/world_culling.h"
#include "render/world/world_drawing.h"
#include "render/world/world_geometry.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
static constexpr u32 kFrames = 100;
// The shortest EnvPass so far. It starts at 1e30, so the first frame replaces it; the minimum
// leaves out frames that other work disturbed.
static f64 sPassTime;

/// Replaces the frame's own pass.
static void MeasureEnvPass()
{
    const f64 start = GetWorkedTime();
    EnvPass();
    sPassTime = std::min(sPassTime, GetWorkedTime() - start);
}

static void LoadCity()
{
    // The same records go into the material chunk and to the world mesh, and the materials are
    // written first. The result is read back from memory, so no disk is involved.
    MaterialRecord materials[kCityColours];
    MakeCityMaterials(materials);
    ChunkFileWriter file;
    WriteMaterialChunk(file, materials);
    WorldMesh mesh;
    AddCity(mesh);
    if (WriteWorldMesh(file, mesh, materials, kCityLight))
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "city");
    }
}

/// The job's own work, on one thread.
static void MeasureCulling()
{
    const f64 time = MeasureSeconds(kFrames,
                                    []
                                    {
                                        ++gFrameTimer.mFrameCounter;
                                        FinishWorldInstanceCulling();
                                    });
    ReportBenchmark("culling 20,000 instances", time, 0, 0.5e-3);
}

static void MeasureDrawing()
{
    sPassTime = 1e30;
    // The frame's own pass is turned off because MeasureEnvPass calls EnvPass itself; with both,
    // the world would be drawn twice.
    EnableRenderPass(kPassEnv, false);
    InsertRenderPassBefore(kPassEnv, 1, MeasureEnvPass);
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        RenderGameFrame();
    }
    const DynamicArray<u8> &visible = GetWorldInstances().mVisible;
    char name[64];
    // Only entries of exactly 255 count as drawn. The name is built after the frames, when the
    // flags belong to the last one.
    std::snprintf(name, sizeof(name), "drawing %d instances", i32(std::count(visible.begin(), visible.end(), 255)));
    ReportBenchmark(name, sPassTime, 0, 2e-3);
}

void Bench_world()
{
    InitConsole();
    ResizeWindowToClient(320, 180);
    InitRenderer();
    RegisterRenderPasses();
    StartResourceChunks();
    InitMaterials();
    StartWorldGeometry();
    LoadCity();
    // Both measurements use this camera, so what culling finds is also what gets drawn.
    ApplyCamera({.mPosition = {0, -5, -200}, .mFov = 0.2f});
    MeasureCulling();
    MeasureDrawing();
    // World instances and materials go before the renderer's resources, and the console, the first
    // to start, goes last.
    ShutdownWorldInstances();
    ShutdownMaterials();
    ReleaseScreenEffectResources();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
