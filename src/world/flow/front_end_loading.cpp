#include "world/flow/front_end_loading.h"

#include "core/text/name_hash.h"
#include "entity/core/machine_table.h"
#include "render/core/renderer.h"
#include "resources/data_names.h"
#include "resources/loading/load_sets.h"
#include "world/flow/async_loader.h"
#include "world/flow/flow_steps.h"
#include "world/flow/game_rules.h"
#include "world/flow/loading_screen.h"
#include "world/flow/update_tasks.h"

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
    QueueLoadFile("Envs\\3D_FrontEnd\\3D_FrontEnd.pc");
    QueueLoadFile("Envs\\3D_FrontEnd\\3D_FrontEnd.ts");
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

bool UpdateFrontEndWorld()
{
    if (!IsLoaderIdle())
    {
        GoOnLoading();
        return false;
    }
    if (sState == WorldState::Loading)
    {
        sState = WorldState::Running;
        FinishLoading();
        StartWorld();
    }
    RunUpdateTasks();
    RenderGameFrame();
    return true;
}

void LeaveFrontEndWorld()
{
    ResetMessageRouting();
    PrepareLevelLoad();
    UnloadLoadSet("Frontend");
    ResetFrontEndWorld();
}

void ResetFrontEndWorld()
{
    sState = WorldState::Missing;
}
}
