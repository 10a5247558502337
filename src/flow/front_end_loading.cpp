#include "flow/front_end_loading.h"

#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "entity/core/machine_table.h"
#include "flow/async_loader.h"
#include "flow/flow_steps.h"
#include "flow/loading_screen.h"
#include "flow/update_tasks.h"
#include "frontend/frontend.h"
#include "gui/draw2d/gui_overlay.h"
#include "platform/graphics/graphics.h"
#include "play/game_rules.h"
#include "play/server_mode.h"
#include "render/core/renderer.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/loading/load_sets.h"

namespace Kovra
{
namespace
{
enum class WorldState : u8
{
    Missing,
    Loading,
    Running,
};
WorldState sState;

bool sHasWorld; // behind the menus
}

static bool IsSceneWanted()
{
    return AreMenusBeforeWorld() && !IsDedicatedServer() && FileExists(kMenuSceneFile);
}

void LoadFrontEndSet(bool withLoadingScreen)
{
    if (!IsMessageRoutingSetUp())
    {
        StartGameSession(); // entities are only read in a game
    }
    ResetLoadQueue();
    if (withLoadingScreen)
    {
        ShowLoadingScreen(Names::kLoadingPagesFile, HashName(Names::kFrontEndLoadingPage), true);
    }
    sHasWorld = IsSceneWanted();
    if (sHasWorld)
    {
        QueueNeededFile(kFortWorldFile); // "Last Light" needs it, too
        QueueLoadFile(kMenuSceneFile);
    }
    QueueNeededFile(Names::kFrontEndPagesFile);
    QueueLoadFile(Names::kOptionsPagesFile);
    QueueLoadFile(Names::kGlobalPagesFile);
    RequestLoadSet("Frontend", 3);
    sState = WorldState::Loading;
}

void EnterFrontEndWorld()
{
    if (sState == WorldState::Missing)
    {
        LoadFrontEndSet(true);
    }
}

static void GoOnLoading()
{
    if (!IsLoading())
    {
        SetReadyToContinue(true);
    }
    ServiceLoader();
    DrawLoadingFrame();
}

/// Draws only the menus if there is no world. The first frame is drawn in full all the same, so that the driver
/// compiles what levels need.
static void DrawFrontEnd(bool isFirst)
{
    if (sHasWorld || isFirst)
    {
        RenderGameFrame();
    }
    else
    {
        BeginFramePass();
        if (gContext && !IsDedicatedServer())
        {
            DrawMenusAlone();
        }
        EndFramePass();
    }
}

bool UpdateFrontEndWorld()
{
    if (!IsLoaderIdle())
    {
        GoOnLoading();
        return false;
    }
    const bool isFirst = sState == WorldState::Loading;
    if (isFirst)
    {
        sState = WorldState::Running;
        FinishLoading();
        StartWorld();
    }
    RunUpdateTasks();
    DrawFrontEnd(isFirst);
    return true;
}

void LeaveFrontEndWorld()
{
    if (!IsNetworkGame()) // a lobby's game begins while the menus are shown
    {
        ResetMessageRouting();
    }
    PrepareLevelLoad();
    UnloadLoadSet("Frontend");
    ResetFrontEndWorld();
}

void ResetFrontEndWorld()
{
    sState = WorldState::Missing;
    sHasWorld = false;
}

void RegisterFrontEndWorld()
{
    RegisterBoolVariable(u"FrontEnd.HasScene", &sHasWorld)->mReadOnly = true;
}
}
