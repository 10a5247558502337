#include "flow/flow_steps.h"

#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_system.h"
#include "ai/navigation/navigation.h"
#include "animation/animation.h"
#include "audio/audio.h"
#include "audio/dialogue/spoken_lines.h"
#include "audio/sounds/play_sound.h"
#include "core/console/panel.h"
#include "core/console/remote_requests.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "effects/world/affectors.h"
#include "entity/classes/logic/console_var.h"
#include "entity/classes/nodes/node_tree.h"
#include "entity/classes/places/point_registry.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/state_requests.h"
#include "entity/messages/event_links.h"
#include "entity/values/variable_set.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "flow/benchmark.h"
#include "flow/campaign_menu.h"
#include "flow/checkpoint.h"
#include "flow/front_end_loading.h"
#include "flow/level_check.h"
#include "flow/level_commands.h"
#include "flow/level_states.h"
#include "flow/loading_screen.h"
#include "flow/match_commands.h"
#include "flow/network_steps.h"
#include "flow/restarts.h"
#include "flow/update_tasks.h"
#include "frontend/frontend.h"
#include "frontend/hud/hud.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/level_pages.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/profile_options.h"
#include "frontend/screens/result_pages.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/guest_requests.h"
#include "game/characters/players.h"
#include "game/match/match.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/objects/deferred_spawns.h"
#include "game/weapons/firearm.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_trails.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/draw2d/teleport_fade.h"
#include "net/game/joining_players.h"
#include "net/game/lobby_game.h"
#include "net/game/network_game.h"
#include "physics/collision/static_world.h"
#include "physics/joints.h"
#include "physics/physics.h"
#include "platform/system/process.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/screen_fade.h"
#include "play/selected_level.h"
#include "render/core/pipeline_file.h"
#include "render/core/render_textures.h"
#include "render/core/view.h"
#include "render/decals/decals.h"
#include "render/environment/environment_zones.h"
#include "render/environment/weather.h"
#include "render/glow/placed_coronas.h"
#include "render/lights/lights.h"
#include "render/materials/material_table.h"
#include "render/materials/texture_animation.h"
#include "render/models/models.h"
#include "render/screen/fog.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/layers/volume_textures.h"
#include "render/screen/tone_mapping.h"
#include "render/sky/sky.h"
#include "render/world/ground_cover.h"
#include "render/world/instanced_meshes.h"
#include "render/world/lamp_layers.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "render/world/world_geometry.h"
#include "resources/blueprints/damage_types.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/scan_files.h"
#include "resources/levels/level_catalogue.h"
#include "resources/loading/load_sets.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_names.h"
#include "scenes/cutscene_registry.h"
#include "scenes/films/movie_list.h"
#include "world/rules/delayed_responses.h"
#include "world/world_objects.h"

namespace Kovra
{
namespace
{
template <class State>
struct StateStep
{
    State mState;
    Moment mMoment;
    FlowStep mStep;
};

constexpr u32 kBlack = 0xFF000000;
}

// Functions that a table calls with arguments of its own.

static void SetFrontEndSettings()
{
    gGameSettings.mLocalPlayerCount = 1;
    gGameSettings.mIsHosting = true;
    gGameSettings.mIsNetworked = false;
    SetLetterboxAspect(16.0f / 9);
}

static void SetLevelAspect()
{
    SetLetterboxAspect(2.35f);
}

static void ClearLevelComplete()
{
    SetLevelComplete(false);
}

static void AllowToContinue()
{
    SetReadyToContinue(true);
}

static void BeginLevelFadeIn()
{
    FinishLoading();
    StartScreenFade(FadeMode::FromColour, 1, kBlack);
}

/// Starts the match's timer: nobody moves while it is 0. Guests hear of it when they are let in.
static void StartMatch()
{
    if (GetLevelTimer() == 0 && (RunsEntities() || !IsAdversarialGame()))
    {
        const i32 warmup = IsAdversarialGame() ? gGameSettings.mOptions.mWarmupTime : 0;
        SetLevelTimer(gFrameTimer.mGameClock + static_cast<f32>(warmup));
    }
}

/// Reapplies the states of all entities. Restored ones have their tuning values already, and saved values in place of
/// some.
static void ApplyEntityStates()
{
    if (!IsLevelRestored())
    {
        ReapplyAllEntityStates();
        return;
    }
    for (BaseEntity *entity : WalkEntities())
    {
        entity->ReapplyState();
    }
}

/// Opens the game to new players, except in cutscenes and once the level is complete.
static void UpdateLobbyGame()
{
    const bool isOpen = GetLevelState() == LevelState::Play && !IsLevelComplete() && !IsCutscenePlaying();
    isOpen ? OpenLobbyGame() : CloseLobbyGame();
}

static void CloseAllPages()
{
    CloseAllMessageBoxes();
    CloseAllMenuPages();
}

/// Does nothing on guests: the host's lamps have told them while they waited for their level.
static void DarkenOwnLamps()
{
    if (RunsEntities())
    {
        DarkenLamps();
    }
}

/// Hides the world behind a black screen, with the menus that are still closing.
static void HideWorld()
{
    SetLoadingScreenShown(true);
}

static void PrefetchTextures()
{
    WaitForInstanceCulling(); // after a restart the level has just been drawn
    PrefetchLevelTextures(GetStreamingView(GetCurrentView()));
}

static void ReadLocomotionTuning()
{
    LoadLocomotionTuning(false);
}

static void StartLevelTasks()
{
    SetLevelHooks(true);
}

static void StopLevelTasks()
{
    SetLevelHooks(false);
}

static void ForgetEffects()
{
    WaitForInstanceCulling(); // culling still bends plants in their winds
    ResetEffectsForLevel();
}

static void ClearLevelMaterials()
{
    ClearMaterials(false);
}

static void ResetEntitySync()
{
    ResetEntityIdState();
    ResetStateRequests();
}

/// Loads what packs bring for games of players against each other. Other games don't need it. It is unloaded with the
/// level, so a restart finds it still there.
static void LoadMatchContent()
{
    if (IsAdversarialGame() && gLevelProgress.mOrigin == LevelOrigin::Files)
    {
        LoadContext context;
        OpenLoadSet("DLC", 3, context);
        const LoadContextScope scope(context);
        ScanFiles("DLCData\\", ".rsrc", LoadChunkFile, true, false);
    }
}

static void UnloadExtraContent()
{
    UnloadLoadSet("DLC");
}

static void UnloadLevelFiles()
{
    UnloadLoadSet("InGame");
}

// The program

static constexpr StateStep<ApplicationState> kApplicationSteps[] = {
    {ApplicationState::Startup, Moment::Leave, {"level lists", BuildLevelLists}},
    {ApplicationState::Startup, Moment::Leave, {"damage types", BuildDamageTypeIndex}},
    {ApplicationState::Startup, Moment::Leave, {"options of sound and controls", ApplyProfileOptions}},
    {ApplicationState::Startup, Moment::Leave, {"exposure and bloom", LoadViewTuning}},

    {ApplicationState::InLevel, Moment::Enter, {"game session", EnsureGameSession}},
    {ApplicationState::InLevel, Moment::Enter, {"first state", ResetLevelPlayState}},
    {ApplicationState::InLevel, Moment::Leave, {"last state", LeaveLevelStates}},
    {ApplicationState::InLevel, Moment::Leave, {"back to the lobby", LeaveLobbyGame}},
    {ApplicationState::InLevel, Moment::Leave, {"pages", CloseLevelPages}},
    {ApplicationState::InLevel, Moment::Leave, {"pending restart from a checkpoint", StopContinuing}},
    {ApplicationState::InLevel, Moment::Leave, {"level", TearDownLevel}},
    {ApplicationState::InLevel, Moment::Leave, {"game session", ResetMessageRouting}},
    {ApplicationState::InLevel, Moment::Leave, {"benchmark", LeaveBenchmark}},

    {ApplicationState::Quit, Moment::Enter, {"benchmark whose level hasn't begun", LeaveBenchmark}},

    {ApplicationState::FrontEnd, Moment::Enter, {"settings", SetFrontEndSettings}},
    {ApplicationState::FrontEnd, Moment::Enter, {"checkpoint of an earlier game", FetchCheckpoint}},
    {ApplicationState::FrontEnd, Moment::Enter, {"world", EnterFrontEndWorld}},
    {ApplicationState::FrontEnd, Moment::Enter, {"menus: EnterFrontEnd", EnterFrontEnd}},
    {ApplicationState::FrontEnd, Moment::Leave, {"shape of cutscenes", SetLevelAspect}},
    {ApplicationState::FrontEnd, Moment::Leave, {"menus: LeaveFrontEnd", LeaveFrontEnd}},
    {ApplicationState::FrontEnd, Moment::Leave, {"world", LeaveFrontEndWorld}},
};

static constexpr FlowStep kStartupDataSteps[] = {
    {"materials: EndStartupMaterials", EndStartupMaterials},
};

// The start of a world, for levels and the front end

static constexpr FlowStep kStartSteps[] = {
    {"effects over the picture", StartWorldScreenEffects},
    {"lamps, until they say that they burn", DarkenOwnLamps},
    {"entities: tuning values, first states", ApplyEntityStates},
    {"node points", BuildNodePointTree},
    {"character of the local player, at the first start point", SpawnLocalPlayer},
    {"client halves of the entities", BeginNetworkPlay},
    {"client objects: the level begins", StartClientObjects},
};

// The states of a level

static constexpr StateStep<LevelState> kLevelSteps[] = {
    {LevelState::Load, Moment::Enter, {"network game: nobody is ready", ForgetJoiningPlayers}},
    {LevelState::Load, Moment::Enter, {"lobby: nobody comes while it loads", CloseLobbyGame}},
    {LevelState::Load, Moment::Enter, {"end of the world before", PrepareLevelLoad}},
    {LevelState::Load, Moment::Enter, {"pending restart: head of the checkpoint", CheckContinuedLevel}},
    {LevelState::Load, Moment::Enter, {"files of the level", LoadLevelSet}},

    {LevelState::WaitForPlayers, Moment::Enter, {"goal isn't reached", ClearLevelComplete}},
    {LevelState::WaitForPlayers, Moment::Enter, {"player object", CreateLocalPlayerObject}},
    {LevelState::WaitForPlayers, Moment::Enter, {"match: what content packs bring", LoadMatchContent}},
    {LevelState::WaitForPlayers, Moment::Leave, {"loading screen may close", AllowToContinue}},
    {LevelState::WaitForLevel, Moment::Enter, {"checkpoints: the host may restart now", KeepLevelStart}},
    {LevelState::WaitForLevel, Moment::Enter, {"goal isn't reached", ClearLevelComplete}},
    {LevelState::WaitForLevel, Moment::Enter, {"lamps, until the host's say that they burn", DarkenLamps}},
    {LevelState::WaitForLevel, Moment::Enter, {"player object", CreateLocalPlayerObject}},
    {LevelState::WaitForLevel, Moment::Enter, {"match: what content packs bring", LoadMatchContent}},
    {LevelState::WaitForLevel, Moment::Leave, {"loading screen may close", AllowToContinue}},

    {LevelState::StartWorld, Moment::Enter, {"wind", StartLevelWind}},
    {LevelState::StartWorld, Moment::Enter, {"tuning of movement", ReadLocomotionTuning}},
    {LevelState::StartWorld, Moment::Enter, {"AI: schedulers, settings", ResetAiForLevel}},
    {LevelState::StartWorld, Moment::Enter, {"statistics of the player", StartGameStats}},
    {LevelState::StartWorld, Moment::Enter, {"career: counts from here on", BeginCareerLevel}},
    {LevelState::StartWorld, Moment::Enter, {"world", StartWorld}},
    {LevelState::StartWorld, Moment::Enter, {"tasks of a level", StartLevelTasks}},
    {LevelState::StartWorld, Moment::Enter, {"match: flags, if it has any", PlaceMatchThings}},
    {LevelState::StartWorld, Moment::Enter, {"match: its limits stay", LockMatchNumbers}},
    {LevelState::StartWorld, Moment::Leave, {"pages of the loading screen", CloseLevelPages}},

    {LevelState::FadeIn, Moment::Enter, {"textures that are seen first", PrefetchTextures}},
    {LevelState::FadeIn, Moment::Enter, {"what its pictures need of the driver", PrepareLevelPipelines}},
    {LevelState::FadeIn, Moment::Enter, {"what its entities name", CheckLevelNames}},
    {LevelState::FadeIn, Moment::Enter, {"checkpoints: state at the start", KeepLevelStart}},
    {LevelState::FadeIn, Moment::Enter, {"memory: what only loading has needed", ReturnFreeMemory}},
    {LevelState::FadeIn, Moment::Enter, {"match timer", StartMatch}},

    {LevelState::Play, Moment::Enter, {"loading screen closes, fade from black", BeginLevelFadeIn}},
    {LevelState::Play, Moment::Leave, {"checkpoints: pending save", ForgetCheckpointRequest}},

    {LevelState::CloseMenus, Moment::Enter, {"lobby: nobody comes while it begins anew", CloseLobbyGame}},
    {LevelState::CloseMenus, Moment::Enter, {"network game: nobody is ready", ForgetJoiningPlayers}},
    {LevelState::CloseMenus, Moment::Enter, {"network game: the others begin anew, too", TellOthersToRestart}},
    {LevelState::CloseMenus, Moment::Enter, {"pages", CloseAllPages}},
    {LevelState::CloseMenus, Moment::Enter, {"picture", HideWorld}},

    {LevelState::Restore, Moment::Enter, {"loading screen", ShowRestoreScreen}},
    {LevelState::Restore, Moment::Leave, {"network game: players who have left meanwhile", DismissAbsentPlayers}},

    {LevelState::Results, Moment::Enter, {"lobby: who finishes his games", FinishLobbyGame}},
    {LevelState::Results, Moment::Enter, {"results of the level", OnLevelEnd}},
    {LevelState::Results, Moment::Enter, {"checkpoint of a level that is won", ForgetWonLevel}},
    {LevelState::Results, Moment::Leave, {"goal isn't reached", ClearLevelComplete}},

    {LevelState::End, Moment::Leave, {"loader", FinishLoading}},
};

static constexpr FlowStep kPlaySteps[] = {
    {"update tasks", RunUpdateTasks},
    {"lobby: who may come", UpdateLobbyGame},
    {"benchmark", UpdateBenchmarkFrame},
    {"checkpoints: requests, whether there is one", UpdateCheckpoints},
    {"\"Dravik2.MP.WarmupTime\"", UpdateWarmup},
};

// Clean-up after a level

namespace
{
struct LevelPart
{
    const char *mName;
    /// Forgets what has happened in the level. Runs before a restart, before a checkpoint is read, and before mUnload.
    void (*mForget)();
    /// Drops what the level's files have brought. Runs before other files are loaded.
    void (*mUnload)() = nullptr;
};
}

/// Everything that a level leaves behind has a row here. It is forgotten before a saved state is read, so a row can't
/// remove what a checkpoint restores. Rows run from top to bottom: first all mForget, then all mUnload.
static constexpr LevelPart kLevelParts[] = {
    {"cutscenes", StopAllCutscenes, DestroyAllCutscenes},
    {"films", StopAllMovies},
    {"transition between places", ResetScreenFade},
    {"screen effects", EndLevelScreenEffects, ClearVolumeTextures},
    {"zones of the surroundings", ClearEnvironmentZones},
    {"weather", RestartWeather, ClearWeather},
    {"bullet camera", ResetBulletCam},
    {"camera shakes", ResetCameraShakes},
    {"entities", TearDownWorld}, // before particle effects and physics, which they use
    {"characters", ResetCharacters, ReleaseCharacterLevelData},
    {"world objects", ResetWorldObjects},
    {"links between events", ClearDelayedLinks, ClearEventLinks},
    {"delayed responses of rules", ClearDelayedResponses},
    {"spawn requests", ForgetSpawnRequests},
    {"numbers of entities", ResetEntitySync},
    {"physics constraints", ClearJointTables},
    {"decals", ClearDecals},
    {"numbers of shots", ResetShotSerials},
    {"shot trails", ClearShotTrails},
    {"flashes of sights", ForgetScopeGlints},
    {"particle effects, winds", ForgetEffects},
    {"dynamic lights", ResetLights},
    {"texture animations", ResetTextureAnimationClocks},
    {"spoken lines", ResetSpokenLines},
    {"sounds", StopPassingSounds, UnloadLevelAudio},
    {"HUD", ResetHUD},
    {"chat", HideSystemLines, ClearGameLines},
    {"pause", ResetPauseForLevel},

    {"world geometry", nullptr, UnloadWorldGeometry},
    {"instanced meshes", nullptr, UnloadInstancedMeshes},
    {"sky", nullptr, ResetSky},
    {"fog", nullptr, ResetFog},
    {"coronas without lamps", nullptr, ClearPlacedCoronas},
    {"console", nullptr, ResetConsole},
    {"remote console", nullptr, ClearRemoteConsoleRequests},
    {"node points", nullptr, FreeNodePointTree},
    {"console variables of the level", nullptr, EndVariablesOfLevel},
    {"prologue", nullptr, [] { gIsPrologue = false; }},
    {"navigation", nullptr, ResetNavigation},
    {"behaviour trees", nullptr, ClearBehaviourTrees},
    {"variables of behaviour trees", nullptr, ClearVariableSetDefinitions},
    {"point registry", nullptr, ResetPointRegistry},
    {"animation", nullptr, ResetAnimationForLevel},
    {"materials", nullptr, ClearLevelMaterials},
    {"textures of the level", nullptr, ReleaseLevelTextures},
    {"ground cover", nullptr, FreeGroundCover},
    {"limits of the next match", nullptr, UnlockMatchNumbers},
    {"physics world", nullptr, ResetPhysicsWorld},
    {"static collision", nullptr, FreeStaticCollisionQuads},
    {"visibility", nullptr, ClearVisibility},
    {"occluders", nullptr, ReleaseOcclusionData},
    {"light of models", nullptr, ResetModels},
    {"extra content", nullptr, UnloadExtraContent},
};

/// The player leaves the level.
static constexpr FlowStep kTearDownSteps[] = {
    {"network game: nobody is ready", ForgetJoiningPlayers},
    {"tasks of a level", StopLevelTasks},
    {"player object", DestroyLocalPlayerObject},
    {"fly camera", StopFlyCamera},
    {"world", PrepareLevelLoad},
    {"files of the level", UnloadLevelFiles},
    {"questions to the player", CloseAllMessageBoxes},
    {"screen fade", StopScreenFade},
    {"checkpoints", LeaveCheckpoints},
    {"network game: replication", ForgetReplicatedStates},
};

template <class State, u32 N>
static void RunStateSteps(const StateStep<State> (&steps)[N], State state, Moment moment)
{
    for (const StateStep<State> &step : steps)
    {
        if (step.mState == state && step.mMoment == moment)
        {
            RunFlowSteps({&step.mStep, 1});
        }
    }
}

void RunApplicationSteps(ApplicationState state, Moment moment)
{
    RunStateSteps(kApplicationSteps, state, moment);
}

void RunLevelSteps(LevelState state, Moment moment)
{
    RunStateSteps(kLevelSteps, state, moment);
}

void KeepStartupData()
{
    RunFlowSteps(kStartupDataSteps);
}

void StartWorld()
{
    RunFlowSteps(kStartSteps);
}

void UpdateLevel()
{
    RunFlowSteps(kPlaySteps);
}

static void RunParts(void (*LevelPart::*step)())
{
    for (const LevelPart &part : kLevelParts)
    {
        if (part.*step)
        {
            (part.*step)();
        }
    }
}

void ForgetLevelPlay()
{
    RunParts(&LevelPart::mForget);
}

void PrepareLevelLoad()
{
    StopLoading();
    ForgetLevelPlay();
    RunParts(&LevelPart::mUnload);
    RestartGameTime();
}

void TearDownLevel()
{
    RunFlowSteps(kTearDownSteps);
}
}
