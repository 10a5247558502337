/*
 * Carries one frame from taking the render lock to releasing it. RenderGameFrame opens the frame,
 * lets either the menu or the pass list draw, then flushes queued work, copies the scene to the
 * back buffer and presents it. gFrameState tells the passes in between whether the scene is still
 * HDR and whether supersampling is already resolved. After SetRenderSize, LayOutForRenderSize has
 * to run so that the shader constants and GUI pages follow the new size.
 */
#include "render/core/frame_state.h"
#include "render/core/renderer.h"

#include "core/time/frame_timer.h"
#include "core/time/step_watch.h"
#include "effects/effects.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/gui_overlay.h"
#include "play/server_mode.h"
#include "render/core/frame_constants.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/render_textures.h"
#include "render/core/screenshot.h"
#include "render/core/states.h"
#include "render/core/stereo.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/draw2d/batch2d.h"
#include "render/draw2d/lines.h"
#include "render/lights/render_light.h"

namespace Kovra
{
namespace
{
struct Step
{
    const char *mName;
    void (*mRun)();
};

// Before the picture is shown.
constexpr Step kDrawingSteps[] = {
    {"queued 2D quads", Flush2DBatch},
    {"end of the particle job", WaitEffectUpdate},
    {"queued lines", FlushLines},
};

// After it was shown.
constexpr Step kEndSteps[] = {
    {"the menu texture's own picture", DeactivateGuiRenderTexture},
    {"lights may change again", ThawLightSet},
    {"a screenshot without the console", SaveDueScreenshot},
};

// Layouts that depend on the size of the picture.
constexpr Step kSizeSteps[] = {
    {"places of the GUI pages", RefreshGuiPageLayout},
};
}

FrameState gFrameState;

static Ref<EventQuery> sPictureQuery;

// Runs a table from top to bottom, so the order of its rows is the order of the work.
template <u32 N>
static void RunSteps(const Step (&steps)[N])
{
    for (const Step &step : steps)
    {
        step.mRun();
    }
}

/// Binds only the output target, with the viewport covering all of it.
static void BindOutputTarget()
{
    gContext->SetTarget(GetOutputTarget());
    SetWholeViewport();
    ResetScissorRect();
}

// Leaves the viewport as it is; BeginRenderFrame and ResolveSupersampling set it afterwards
// through BindOutputTarget.
void LayOutForRenderSize()
{
    RefreshFrameConstantsIfDirty();
    ResetScissorRect();
    RunSteps(kSizeSteps);
}

// The initialisers save the old size and aspect before the body replaces them. The height must not
// be 0; 512 by 256 gives an aspect of 2.
RenderSizeScope::RenderSizeScope(i32 width, i32 height)
    : mWidth(GetFrameSize().mWidth), mHeight(GetFrameSize().mHeight), mAspect(GetDisplayAspect())
{
    SetRenderSize(width, height);
    SetDisplayAspect(static_cast<f32>(width) / static_cast<f32>(height));
    LayOutForRenderSize();
}

RenderSizeScope::~RenderSizeScope()
{
    SetRenderSize(mWidth, mHeight);
    SetDisplayAspect(mAspect);
    LayOutForRenderSize();
}

/// Waits until the GPU has finished the frame. Otherwise the next frame is prepared meanwhile, and its input is one
/// frame older when it is shown.
static void WaitForGpuFrame()
{
    if (gGraphicsOptions.mSyncToGpu)
    {
        gContext->EndQuery(sPictureQuery);
        gContext->WaitForQuery(sPictureQuery);
    }
}

static void BeginRenderFrame()
{
    NoteStep("the driver takes back what an older picture needed");
    // Comes before the size is read below, because it reacts to a resized window.
    FollowWindow();
    FollowStereoOption();
    gFrameState.mIsResolved = false;
    const FrameSize &size = GetFrameSize();
    const i32 width = GetScaledSize(size.mWindowWidth);
    const i32 height = GetScaledSize(size.mWindowHeight);
    // ResolveSupersampling leaves the render size equal to the window's, so with supersampling
    // this switches back to the larger size in the next frame.
    if (width != size.mWidth || height != size.mHeight)
    {
        SetRenderSize(width, height);
        LayOutForRenderSize();
    }
    gContext->ClearDepth(GetDepthTarget(), 1, 0);
    UpdateFrameConstants();
    BindFrameConstants();
    BindOutputTarget();
}

static void EndRenderFrame()
{
    CopySceneToBackBuffer();
    NoteStep("the driver shows the picture");
    SwapChain::Present(gGraphicsOptions.mUseVSync);
    // A lost device is reported by presenting, so the check follows it directly.
    EndIfDeviceIsLost();
    WaitForGpuFrame();
    gFrameState.mSceneCopy = nullptr;
}

/// Nobody sees a dedicated server's picture, but the driver needs about one frame a second to free what is no longer
/// used.
static bool IsPictureMade()
{
    constexpr u32 kServersInterval = 60; // frames
    // On a dedicated server frames 60 and 120 make a picture, 61 to 119 do not.
    return gContext && (!IsDedicatedServer() || gFrameTimer.mFrameCounter % kServersInterval == 0);
}

void BeginFramePass()
{
    EnterRenderLock();
    gFrameState.mIsHdrScene = true;
    if (IsPictureMade())
    {
        BeginRenderFrame();
    }
}

// The step tables also run in frames for which a dedicated server makes no picture. The lock is
// released even without a context, because BeginFramePass has taken it in that case too.
void EndFramePass()
{
    if (gContext)
    {
        RunSteps(kDrawingSteps);
        if (IsPictureMade())
        {
            EndRenderFrame();
        }
        RunSteps(kEndSteps);
    }
    LeaveRenderLock();
}

void RenderGameFrame()
{
    BeginFramePass();
    // DrawMenuFrame is asked only if there is a context, and returning true replaces the pass
    // list. A dedicated server runs neither.
    if (!IsDedicatedServer() && (!gContext || !DrawMenuFrame()))
    {
        RunPassList();
    }
    EndFramePass();
}

void BindGBufferPass()
{
    // The sky covers all of it. Without one the lights would add up from frame to frame.
    TextureView *const targets[] = {GetGBufferTarget(0), GetGBufferTarget(1), GetGBufferTarget(2)};
    gContext->SetTargets(targets, 3, GetDepthTarget());
    SetWholeViewport();
    gContext->ClearTarget(targets[0], {0, 0, 0, 0});
    // Alpha holds the view depth here, so an empty pixel counts as being at the far distance and
    // not at the camera.
    gContext->ClearTarget(targets[1], {0, 0, 0, GetCurrentView().mFar});
    gContext->ClearTarget(targets[2], {0, 0, 0, 0});
}

void EndHdrScenePass()
{
    BindOutputTarget();
    gFrameState.mIsHdrScene = false;
}

// Brings the picture to the window's size once a frame; mIsResolved keeps a later call from
// copying again. If BuildEyePair returns true, the plain copy is left out.
void ResolveSupersampling()
{
    const FrameSize size = GetFrameSize();
    const bool hasEyes = BuildEyePair();
    if (hasEyes && size.mScale == 1)
    {
        BindOutputTarget();
    }
    if (size.mScale != 1 && !gFrameState.mIsResolved)
    {
        gFrameState.mIsResolved = true;
        if (!hasEyes)
        {
            CopyTextureToTarget(GetSceneColourView(), GetOutputTarget(), size.mWindowWidth, size.mWindowHeight);
        }
        // The size changes before the target is bound, since the viewport is set from it.
        SetRenderSize(size.mWindowWidth, size.mWindowHeight);
        LayOutForRenderSize();
        BindOutputTarget();
    }
}

void CreateFrameQueries()
{
    sPictureQuery = GraphicsDevice::CreateQuery();
}

void ReleaseFrameQueries()
{
    sPictureQuery = nullptr;
}
}
