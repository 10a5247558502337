#include "render/core/renderer.h"

#include "core/console/print.h"
#include "core/startup/command_line.h"
#include "core/text/format.h"
#include "core/window/main_window.h"
#include "platform/graphics/graphics.h"
#include "platform/system/process.h"
#include "platform/window/window.h"
#include "render/core/frame_state.h"
#include "render/core/material_states.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/pipeline_file.h"
#include "render/core/render_lock.h"
#include "render/core/screenshot.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/draw2d/batch2d.h"
#include "render/draw2d/lines.h"
#include "render/glow/glow_quads.h"
#include "render/glow/light_shafts.h"
#include "render/lights/deferred_lighting.h"
#include "render/materials/material_shaders.h"
#include "render/models/model_drawing.h"
#include "render/screen/anti_aliasing.h"
#include "render/screen/tone_mapping.h"
#include "render/screen/world_shaders.h"
#include "render/world/ground_cover_drawing.h"
#include "render/world/instanced_drawing.h"

namespace Kovra
{
namespace
{
/// Shaders, buffers and states that live as long as the device.
struct ResourceSet
{
    const char *mName;
    void (*mCreate)();
    void (*mRelease)();
};
}

// Made from the first to the last and released the other way round.
static constexpr ResourceSet kResourceSets[] = {
    {"tone mapping", CreateToneMapResources, ReleaseToneMapResources},
    {"materials", CreateModelDrawStates, ReleaseModelDrawStates},
    {"shaders of materials", CreateMaterialShaders, ReleaseMaterialShaders},
    {"model drawing", InitModelRenderer, ReleaseModelRenderer},
    {"2D drawing", Create2DResources, Release2DResources},
    {"sky", CreateSkyShaderSet, ReleaseSkyShaderSet},
    {"fog", CreateFogShaderSet, ReleaseFogShaderSet},
    {"world", CreateWorldShaderSet, ReleaseWorldShaderSet},
    {"instanced meshes", CreateInstanceResources, ReleaseInstanceResources},
    {"ground cover", CreateGroundCoverResources, ReleaseGroundCoverResources},
    {"lights", CreateLightingResources, ReleaseLightingResources},
    {"glows", CreateGlowResources, ReleaseGlowResources},
    {"light shafts", CreateLightShaftResources, ReleaseLightShaftResources},
    {"lines", CreateLineBatch, ReleaseLineBatch},
    {"anti-aliasing", CreateAntiAliasing, ReleaseAntiAliasing},
};

static bool sValidate = false;

void ValidateRenderer(bool validate)
{
    sValidate = validate;
}

void ReportRenderInitFailure(i32 code)
{
    char text[1024];
    const char *reason = GraphicsDevice::GetFailure();
    if (!*reason && code == 2)
    {
        reason = "This resolution can't be used. Choose another one, such as -winsize=1280,720.";
    }
    FormatString(
        text, sizeof(text), "Failed to initialise D3D11; Error Code %d%s%s", code, *reason ? "\n\n" : "", reason);
    ReleaseRendererResources();
    ShowMessageBox(kProductTitle, text);
    EndProcess(1);
}

void EndIfDeviceIsLost()
{
    if (GraphicsDevice::IsLost())
    {
        if (Window *window = GetWindow())
        {
            window->SetFullScreen(false); // or the message might lie behind the last picture
        }
        ShowMessageBox(kProductTitle, "The graphics card has stopped working.");
        EndProcess(1);
    }
}

/// Returns null for a simulated window. The picture is drawn all the same, but not shown.
static void *GetWindowHandle()
{
    const Window *window = GetWindow();
    return window ? window->GetHandle() : nullptr;
}

static bool StartPicture()
{
    constexpr i32 kWidthWithoutWindow = 1280;
    constexpr i32 kHeightWithoutWindow = 720;
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    if (width < 1 || height < 1)
    {
        width = kWidthWithoutWindow;
        height = kHeightWithoutWindow;
    }
    return SwapChain::Start(GetWindowHandle(), static_cast<u32>(width), static_cast<u32>(height)) &&
           CreateFrameConstants() && CreateSharedStates() && CreateSizeDependentTargets(width, height, 1);
}

void InitRenderer()
{
    RegisterRenderFeatures();
    RegisterScreenshotCommand();
    RegisterGraphicsOptionVariables();
    if (GetStartupOptions().mNoStereo)
    {
        ConsolePrintLine(u"Found Disable 3D parameter.");
    }
    if (HasCommandLineSwitch("-RV6xx")) // for a driver that crashed if two materials on one surface were equal
    {
        ConsolePrintLine(u"Found RV6xx Driver crash workaround parameter.");
    }
    if (!GraphicsDevice::Start(sValidate || HasCommandLineSwitch("-validate"), GetWindowHandle()))
    {
        ReportRenderInitFailure(0);
    }
    const RenderLockScope lock;
    LoadPipelineFile();
    if (!StartPicture())
    {
        ReportRenderInitFailure(2);
    }
    SetUpMainView();
    CreateFrameQueries();
    for (const ResourceSet &set : kResourceSets)
    {
        if (set.mCreate)
        {
            set.mCreate();
        }
    }
    StartDisplay();
    LayOutForRenderSize();
}

void ReleaseRendererResources()
{
    const RenderLockScope lock;
    SavePipelineFile();
    StopDisplay();
    for (u32 index = sizeof(kResourceSets) / sizeof(kResourceSets[0]); index-- > 0;)
    {
        if (kResourceSets[index].mRelease)
        {
            kResourceSets[index].mRelease();
        }
    }
    if (gContext)
    {
        ReleaseSizeDependentTargets();
        ReleaseSharedStates();
        ReleaseFrameConstants();
        ReleaseFrameQueries();
        SwapChain::Stop();
    }
    GraphicsDevice::Stop();
}
}
