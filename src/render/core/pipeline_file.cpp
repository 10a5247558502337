#include "render/core/pipeline_file.h"

#include "core/memory/aligned.h"
#include "core/startup/user_files.h"
#include "platform/files/files.h"
#include "platform/graphics/graphics.h"
#include "render/core/render_lock.h"
#include "render/lights/shadow_maps.h"
#include "render/models/model_drawing.h"
#include "render/world/world_drawing.h"

namespace Kovra
{
static constexpr char kFile[] = "Corvane Velmoran 2/Pipelines.bin";

void LoadPipelineFile()
{
    constexpr u32 kLargest = 64u << 20;
    char path[kLongestPath];
    u32 size = 0;
    char *bytes = BuildSettingsPath(kFile, path, sizeof(path)) ? ReadWholeFile(path, kLargest, size) : nullptr;
    if (bytes)
    {
        GraphicsDevice::ReadPipelines({reinterpret_cast<const u8 *>(bytes), size});
    }
    FreeHeap(bytes);
}

/// Failures are ignored: without the file, the next start is only slower.
void SavePipelineFile()
{
    const u32 size = GraphicsDevice::IsLost() ? 0 : GraphicsDevice::WritePipelines(nullptr, 0);
    u8 *bytes = size != 0 ? static_cast<u8 *>(AllocHeap(size)) : nullptr;
    const u32 written = bytes ? GraphicsDevice::WritePipelines(bytes, size) : 0;
    if (written != 0 && written <= size)
    {
        (void)WriteSaveFile(written, bytes, kFile);
    }
    FreeHeap(bytes);
}

void PrepareSomePipelines()
{
    constexpr u32 kMilliseconds = 5;
    const RenderLockScope lock;
    if (gContext)
    {
        GraphicsDevice::PreparePipelines(kMilliseconds);
    }
}

void PrepareLevelPipelines()
{
    constexpr u32 kMost = 5000; // milliseconds
    const RenderLockScope lock;
    if (gContext)
    {
        const TargetScope targets;
        PrepareWorldDraws();
        PrepareModelDraws();
        ShadowMaps maps;
        maps.Prepare(1, 1, false);
        maps.PrepareDraws();
        gContext->SetDepth();
        gContext->SetRaster();
        gContext->SetBlend(nullptr);
        GraphicsDevice::PreparePipelines(kMost);
    }
}
}
