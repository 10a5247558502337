#include "world/flow/update_tasks.h"

#include "audio/audio.h"
#include "core/console/panel.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/input/pointer.h"
#include "entity/core/entity_lists.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/fly_camera.h"
#include "gui/draw2d/teleport_fade.h"
#include "physics/physics.h"
#include "gui/gui.h"
#include "render/core/view_drivers.h"
#include "render/materials/material_table.h"
#include "render/materials/texture_animation.h"
#include "render/world/world_culling.h"
#include "world/flow/deferred_spawns.h"
#include "world/flow/flow_steps.h"
#include "world/flow/network_steps.h"
#include "world/flow/screen_fade.h"
#include "render/lights/light_tree.h"
#include "entity/classes/effects/dynamic_light.h"

namespace Kovra
{
namespace
{
enum class Where : u8
{
    Everywhere,
    Level,
    FrontEnd,
};

struct UpdateTask
{
    const char *mName;
    void (*mRun)(); // null: not built yet
    Where mWhere = Where::Everywhere;
};

bool sIsInLevel;
}

static constexpr FlowStep kWorkerSteps[] = {
    {"screen fade", AdvanceScreenFade},
    {"menu actions", nullptr},
    {"particle effects", nullptr},
    {"named animated tracks", nullptr},
    {"decals", nullptr},
    {"environment settings", nullptr},
    {"screen effect stacks: UpdateAllScreenEffectStacks", nullptr},
};

static constexpr UpdateTask kTasks[] = {
    {"input devices", UpdateInputDevices},
    {"input of the players", nullptr, Where::Level},
    {"action maps", UpdateAllActionMaps},
    {"texture animations: AdvanceTextureAnimationClocks", AdvanceTextureAnimationClocks},
    {"network messages, tick", NetworkMessageStep},
    {"cutscene registry: UpdateActiveCutscenes", nullptr},
    {"video players: UpdateAllMoviePlayers", nullptr},
    {"transition between places", UpdateScreenFade},
    {"player controllers", nullptr, Where::Level},
    {"materials of the level", nullptr, Where::Level},
    {"bullet camera", nullptr, Where::Level},
    {"ragdolls: impulses, budget", nullptr, Where::Level},
    {"number of spawned objects", CapSpawnedObjects, Where::Level},
    {"entities", UpdateEntities},
    {"model states of animated client objects", nullptr},
    {"poses of characters and vehicles: StaggeredPoseRefresh", nullptr, Where::Level},
    {"tuning values", nullptr, Where::Level},
    {"spawned objects", SpawnRequestedObjects, Where::Level},
    {"moves: RunMoveManagerUpdates", nullptr},
    {"world objects: UpdateWorldObjects", nullptr},
    {"typed nodes, vision cones", nullptr},
    {"AI: UpdateAiSystem", nullptr},
    {"physics steps", PhysicsFrameTask},
    {"screen fade, effects, surroundings", RunWorkerTask},
    {"particle effects of the level", nullptr, Where::Level},
    {"appearance of characters", nullptr},
    {"players", nullptr, Where::Level},
    {"players, after all others", nullptr, Where::Level},
    {"fly camera", UpdateFlyCamera, Where::Level},
    {"exposure and bloom of the menus", ApplyFrontEndTuning, Where::FrontEnd},
    {"camera of the menus goes on", nullptr, Where::FrontEnd},
    {"GUI", UpdateGUI},
    {"pointer", UpdatePointerIdle},
    {"network: states of entities", NetworkSendStep},
    {"remote console: time-outs", nullptr},
    {"console", ConsoleInputStep},
    {"camera shakes: commands", nullptr},
    {"camera shakes", nullptr},
    {"decal jobs", nullptr},
    {"lights that move", RefreshMovingLights},
    {"particle effects: ProcessEffectQueues", nullptr},
    {"light tree", UpdateLightTree},
    {"shadows of the sun: UpdateShadowCascades", nullptr},
    {"object bounds tree", nullptr},
    {"audio", UpdateAllAudio},
    {"end of the frame's jobs", nullptr},
    {"world geometry: KickWorldInstanceCulling", KickWorldInstanceCulling},
    {"instanced meshes: KickInstanceCulling", nullptr},
    {"start of the frame's jobs", nullptr},
    {"particle effects: StartEffectUpdate", nullptr},
    {"animation players", nullptr},
    {"materials: UpdateMaterialFlags", UpdateMaterialFlags},
    {"profile and saves", nullptr, Where::Level},
    {"multiplayer match", nullptr, Where::Level},
    {"pause", UpdatePause, Where::Level},
    {"sounds of the world rest while IsGamePaused", nullptr, Where::Level},
    {"HUD", nullptr, Where::Level},
};

static bool IsWanted(Where where)
{
    return where == Where::Everywhere || (where == Where::Level) == sIsInLevel;
}

void RunUpdateTasks()
{
    for (const UpdateTask &task : kTasks)
    {
        if (task.mRun && IsWanted(task.mWhere))
        {
            task.mRun();
        }
    }
}

void SetLevelHooks(bool isInLevel)
{
    sIsInLevel = isInLevel;
}

void RunWorkerTask()
{
    RunFlowSteps(kWorkerSteps);
}

void ListUnbuiltUpdateTasks()
{
    ListUnbuiltFlowSteps(u"Update task", kWorkerSteps);
    for (const UpdateTask &task : kTasks)
    {
        if (!task.mRun)
        {
            const FlowStep step = {task.mName, nullptr};
            ListUnbuiltFlowSteps(u"Update task", {&step, 1});
        }
    }
}
}
