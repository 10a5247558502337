#include "flow/loading_screen.h"

#include "core/input/action_map.h"
#include "flow/async_loader.h"
#include "gui/gui.h"
#include "platform/graphics/graphics.h"
#include "play/server_mode.h"
#include "render/core/pipeline_file.h"
#include "render/core/renderer.h"
#include "render/core/targets.h"
#include "resources/loading/load_sets.h"

namespace Kovra
{
static constexpr u32 kTextureGroup = 5;
static constexpr char kLoadSet[] = "LoadingScreen";

static NameHash sPage; // 0: none
static bool sIsShown;
static bool sPollsInput;
static bool sHasFile;

bool ShowLoadingScreen(const char *guiFile, NameHash page, bool pollInput)
{
    CloseLoadingScreen();
    sHasFile = guiFile != nullptr;
    if (sHasFile && !LoadChunkFileInGroup(guiFile, kLoadSet, kTextureGroup))
    {
        CloseLoadingScreen();
        return false;
    }
    if (page == 0)
    {
        return true;
    }
    if (!OpenMenuPage(page))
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
        // Clears both images of the swap chain: the next step may not draw at once.
        DrawBlackFrame();
        DrawBlackFrame();
    }
    CloseMenuPage(sPage, true);
    if (sHasFile)
    {
        UnloadLoadSet(kLoadSet); // with its pages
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
        DrawGUIOverlay();
    }
}

void DrawLoadingFrame()
{
    const bool isSeen = !IsDedicatedServer();
    if (isSeen)
    {
        PrepareSomePipelines();
    }
    BeginFramePass();
    if (isSeen)
    {
        DrawLoadingScreen();
    }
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
        UpdateGUI();
    }
}

bool StartClosingLoadingScreen()
{
    if (sPage != 0)
    {
        CloseMenuPage(sPage);
    }
    return sPage != 0;
}

bool IsLoadingScreenClosing()
{
    return IsMenuPageClosing(sPage);
}
}
