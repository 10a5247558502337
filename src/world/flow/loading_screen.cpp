#include "world/flow/loading_screen.h"

#include "core/containers/dynamic_array.h"
#include "core/input/action_map.h"
#include "platform/graphics/graphics.h"
#include "render/core/renderer.h"
#include "render/core/targets.h"
#include "resources/chunks/chunk_file.h"
#include "resources/loading/load_sets.h"
#include "world/flow/flow_hooks.h"

namespace Kovra
{
static constexpr u32 kTextureGroup = 5;
static constexpr char kLoadSet[] = "LoadingScreen";

static NameHash sPage; // 0: none
static bool sIsShown;
static bool sPollsInput;
static bool sHasFile;
static DynamicArray<u32> sPages; // that the file has brought

static bool LoadScreenFile(const char *guiFile)
{
    sHasFile = true;
    LoadContext context;
    OpenLoadSet(kLoadSet, kTextureGroup, context);
    const LoadContextScope scope(context);
    CallHook(gFlowHooks.mTakeReadPages, sPages); // those of others
    sPages.TruncateArray(0);
    const bool isLoaded = LoadChunkFile(guiFile);
    CallHook(gFlowHooks.mTakeReadPages, sPages);
    return isLoaded;
}

bool ShowLoadingScreen(const char *guiFile, NameHash page, bool pollInput)
{
    CloseLoadingScreen();
    if (guiFile && !LoadScreenFile(guiFile))
    {
        CloseLoadingScreen();
        return false;
    }
    if (page == 0)
    {
        return true;
    }
    if (!CallHook(gFlowHooks.mOpenPage, page, true, false))
    {
        CloseLoadingScreen();
        return false;
    }
    sPage = page;
    sIsShown = true;
    sPollsInput = pollInput;
    return true;
}

static void FillPictureBlack()
{
    if (gContext)
    {
        gContext->ClearTarget(GetOutputTarget(), {0, 0, 0, 1});
    }
}

static void DrawBlackFrame()
{
    BeginFramePass();
    FillPictureBlack();
    EndFramePass();
}

void CloseLoadingScreen()
{
    if (sPage != 0)
    {
        // Both pictures of the swap chain: what comes next may not draw at once.
        DrawBlackFrame();
        DrawBlackFrame();
    }
    for (const u32 page : sPages)
    {
        CallHook(gFlowHooks.mClosePage, page, true);
        CallHook(gFlowHooks.mReleasePage, page);
    }
    sPages.ClearBuffer();
    if (sHasFile)
    {
        UnloadLoadSet(kLoadSet);
    }
    sHasFile = false;
    sPage = 0;
    sPollsInput = false;
    sIsShown = false;
}

void SetLoadingScreenShown(bool isShown)
{
    sIsShown = isShown;
}

bool IsLoadingScreenShown()
{
    return sIsShown;
}

void DrawLoadingScreen()
{
    FillPictureBlack();
    if (sIsShown)
    {
        CallHook(gFlowHooks.mDrawGUI);
    }
}

void DrawLoadingFrame()
{
    BeginFramePass();
    DrawLoadingScreen();
    EndFramePass();
}

void UpdateLoadingScreen()
{
    if (sPollsInput)
    {
        UpdateFrameInput();
    }
    if (sIsShown)
    {
        CallHook(gFlowHooks.mUpdateGUI);
    }
}

bool StartClosingLoadingScreen()
{
    if (sPage != 0)
    {
        CallHook(gFlowHooks.mClosePage, sPage, false);
    }
    return sPage != 0;
}

bool IsLoadingScreenClosing()
{
    return CallHook(gFlowHooks.mIsPageClosing, sPage);
}
}
