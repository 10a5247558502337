#include "flow/update_tasks.h"

#include "ai/control/ai_system.h"
#include "animation/animation.h"
#include "audio/audio.h"
#include "core/console/panel.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/input/pointer.h"
#include "core/time/step_watch.h"
#include "effects/effects.h"
#include "effects/world/affectors.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_lists.h"
#include "flow/flow_steps.h"
#include "flow/network_steps.h"
#include "frontend/hud/hud.h"
#include "frontend/match/match_end.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/cameras/view_driver.h"
#include "game/characters/characters.h"
#include "game/characters/last_friend.h"
#include "game/match/match.h"
#include "game/moves/moves.h"
#include "game/moves/player/player_step.h"
#include "game/objects/collision_sounds.h"
#include "game/objects/deferred_spawns.h"
#include "game/objects/objects.h"
#include "game/objects/pickup.h"
#include "game/weapons/placeable_item.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_trails.h"
#include "gui/draw2d/teleport_fade.h"
#include "gui/gui.h"
#include "physics/physics.h"
#include "physics/ragdoll_slots.h"
#include "play/screen_fade.h"
#include "render/core/view_drivers.h"
#include "render/decals/decals.h"
#include "render/environment/environment_zones.h"
#include "render/lights/light_tree.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/materials/texture_animation.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/world/instanced_meshes.h"
#include "render/world/occlusion.h"
#include "render/world/world_culling.h"
#include "scenes/cutscene_registry.h"
#include "scenes/films/movie_list.h"
#include "world/rules/delayed_responses.h"
#include "world/world_objects.h"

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
    void (*mRun)();
    Where mWhere = Where::Everywhere;
};

bool sIsInLevel;
}

static constexpr FlowStep kWorkerSteps[] = {
    {"screen fade", AdvanceScreenFade},
    {"plants in the old wind", WaitForInstanceCulling}, // still being bent when nothing draws them
    {"particle effects", UpdateAffectorStatistics},
    {"texture animations", AdvanceTextureAnimationClocks},
    {"environment settings", UpdateEnvironment},
    {"screen effect stacks", UpdateAllScreenEffectStacks},
};

/// For a task whose work is done elsewhere.
static void DoNothing() {}

static constexpr UpdateTask kTasks[] = {
    {"InputDevicesTask", UpdateInputDevices},
    {"PlayerPreUpdateTask: which controls count", SelectPlayerActionMaps, Where::Level},
    {"InputActionsTask", UpdateAllActionMaps},
    {"MaterialRemapTask", DoNothing}, // remaps are looked up when a material is used
    {"EmptyTask", DoNothing},
    {"FrameClockTask", NetworkMessageStep}, // received messages, which also set the game clock
    {"CutsceneRegistryTask", UpdateActiveCutscenes},
    {"VideoTask", UpdateMovies},
    {"ScreenFadeTask", UpdateScreenFade},                   // of teleporters
    {"PlayerControllerTask", RunPlayerSteps, Where::Level}, // the player's input
    {"BulletCamTask", UpdateShotMessages, Where::Level},
    {"RagdollTask", RagdollTask, Where::Level}, // frees unused ones
    {"SpawnCapTask", CapSpawnedObjects, Where::Level},
    {"characters: what waits", UpdateCharacters, Where::Level},
    {"EntityUpdateTask", UpdateEntities},
    {"TuningTask", DoNothing}, // values are applied when the level begins
    {"SpawnDrainTask", SpawnRequestedObjects, Where::Level},
    {"MoveManagerTask: moves and bodies of characters", UpdateMoves},
    {"WorldObjectTask", UpdateWorldObjects},
    {"delayed responses of rules", RunDueResponses},
    {"PhysicsWorldTask", DoNothing}, // the world does everything in its steps
    {"AiSystemTask", UpdateAiSystem, Where::Level},
    {"PhysicsStepTask", PhysicsFrameTask},
    {"objects whose bodies move", WakeMovedObjects, Where::Level},
    {"places of world objects", UpdateObjectPlaces},
    {"sounds of what collides", PlayCollisionSounds, Where::Level},
    {"WorkerTask", RunWorkerTask},
    {"ParticleLevelTask", UpdateShotTrails, Where::Level},
    {"glints of scopes", UpdateScopeGlints, Where::Level},
    {"PlayerUpdateTask", UpdatePlayerView, Where::Level},
    {"pickups that the player takes", TakePickupsInFront, Where::Level},
    {"fly camera", UpdateFlyCamera, Where::Level},
    {"what the player is shown", UpdateHUD, Where::Level},
    {"FrontEndCameraResumeTask", FrontEndCameraResumeTask, Where::FrontEnd},
    {"exposure and bloom of the menus", ApplyFrontEndTuning, Where::FrontEnd},
    {"GuiUpdateTask", UpdateGUI},
    {"InputFinishTask", UpdatePointerIdle},
    {"NetworkGameTask", NetworkSendStep},   // the state of entities, alone or with others
    {"GameFlowTickTask", ConsoleInputStep}, // what is typed on the console
    {"CameraShakeCommandTask", UpdateCameraShakeTimes},
    {"CameraShakeTask", UpdateCameraShakes},
    {"DecalTask", UpdateDecals},
    {"occlusion buffer", KickOcclusionBuffer},
    {"LightTask", RefreshMovingLights},
    {"EffectQueueTask", ProcessEffectQueues},
    {"LightTreeTask", UpdateLightTree},
    {"shadows of the sun", DoNothing}, // its maps are placed when they are drawn
    {"BoundsTreeTask", DoNothing},     // the trees follow their objects when they are first asked in a frame
    {"AudioTask", UpdateAllAudio},
    {"JobWaitTask", DoNothing}, // callers wait for the results that they need
    {"WorldGeometryTask", KickWorldInstanceCulling},
    {"instanced meshes", KickInstanceCulling},
    {"JobSubmitTask", DoNothing}, // owners submit their own
    {"ParticleTask", StartEffectUpdate},
    {"AnimationPlayerTask", UpdateAnimation},
    {"MaterialUpdateTask", UpdateMaterialFlags},
    {"ProfileSaveTask", DoNothing, Where::Level}, // RunFrame does it in every state
    {"MultiplayerMatchTask", UpdateMatch, Where::Level},
    {"whether all friends have fallen", UpdateLastFriend, Where::Level},
    {"scores of a match", UpdateMatchPages, Where::Level},
    {"PauseTask", UpdatePause, Where::Level},
};

static bool IsWanted(Where where)
{
    return where == Where::Everywhere || (where == Where::Level) == sIsInLevel;
}

void RunUpdateTasks()
{
    for (const UpdateTask &task : kTasks)
    {
        if (IsWanted(task.mWhere))
        {
            NoteStep(task.mName);
            task.mRun();
        }
    }
}

void SetLevelHooks(bool isInLevel)
{
    sIsInLevel = isInLevel;
    gAlbedoHook = isInLevel ? CarriedPlaceableItem::TintPreview : nullptr;
}

void RunWorkerTask()
{
    RunFlowSteps(kWorkerSteps);
}
}
