/*
 * Starts and stops the whole program by running tables of steps, each a name paired with a
 * function. Three tables build the program up: the core, then what the loader needs, then the
 * subsystems. One fourth table takes down what all three have started. Small wrapper functions
 * join calls that belong to one step, or supply an argument that a table row has no place for.
 * Requests to quit from the window pass through a hook, so they end up as a change of the
 * application's state.
 */
#include "program/startup_lists.h"

#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_system.h"
#include "ai/navigation/navigation.h"
#include "animation/animation.h"
#include "audio/audio.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/maths/random.h"
#include "core/startup/flow_step.h"
#include "core/startup/settings_file.h"
#include "core/startup/shutdown_callbacks.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "effects/effects.h"
#include "entity/classes/places/point_registry.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/values/variable_set.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "frontend/frontend.h"
#include "frontend/screens/player_options.h"
#include "game/achievements/achievements.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/cameras/view_driver.h"
#include "game/characters/characters.h"
#include "game/moves/moves.h"
#include "game/objects/containers/containers.h"
#include "game/objects/marks.h"
#include "game/objects/objects.h"
#include "game/weapons/firearm.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/gui_overlay.h"
#include "gui/draw2d/teleport_fade.h"
#include "gui/gui.h"
#include "net/game/lobby_game.h"
#include "net/game/network_game.h"
#include "net/game/network_statistics.h"
#include "net/lobby/lobby_names.h"
#include "net/packets/sender_rules.h"
#include "net/service/join_request.h"
#include "net/service/online_layer.h"
#include "net/status/network_link.h"
#include "net/talk/chat.h"
#include "net/talk/remote_console.h"
#include "net/talk/votes.h"
#include "physics/physics.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "play/save_requests.h"
#include "render/core/display_settings.h"
#include "render/core/passes.h"
#include "render/core/render_textures.h"
#include "render/core/renderer.h"
#include "render/decals/decals.h"
#include "render/environment/weather.h"
#include "render/glow/placed_coronas.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/screen/ambient_occlusion.h"
#include "render/screen/fog.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/morphological.h"
#include "render/screen/scene_copy.h"
#include "render/sky/sky.h"
#include "render/world/ground_cover.h"
#include "render/world/instanced_meshes.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "render/world/world_culling.h"
#include "render/world/world_geometry.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"
#include "resources/files/content_packs.h"
#include "resources/files/data_file.h"
#include "resources/fonts/fonts.h"
#include "resources/levels/level_catalogue.h"
#include "resources/loading/load_sets.h"
#include "resources/text/languages.h"
#include "resources/text/text_tables.h"
#include "resources/textures/streaming.h"
#include "saves/profile/checkpoint_files.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/profile_files.h"
#include "scenes/cutscene_registry.h"
#include "scenes/films/movie_list.h"
#include "world/rules/delayed_responses.h"
#include "world/world_objects.h"

namespace Kovra
{
namespace
{
// Empty at first. The window callbacks that reach it through RequestQuit are set one step before
// it is filled, so its user has to check for null.
void (*sQuitHook)();

// Runs before the renderer step, so the window hooks are in place by the time that step begins.
void StartPlatformServices()
{
    // The process id keeps two copies of the program apart that start at the same moment: with the
    // date alone both would draw the same random numbers. The cast keeps the low 32 bits of the
    // date, the part that changes fastest.
    SeedRandom(GetProcessId() ^ static_cast<u32>(ReadSystemDate()));
    // Closing the window and ending the desktop session take the same path, which only asks for
    // the end. The shut-down steps aren't run from inside a window callback.
    gWindowHooks.mClose = RequestQuit;
    gWindowHooks.mEndSession = RequestQuit;
    gWindowHooks.mIsNetworkGame = IsNetworkGame;
}

void InstallQuitHook()
{
    // The lambda captures nothing, so it converts to the plain function pointer that the hook
    // holds.
    sQuitHook = [] { RequestApplicationState(ApplicationState::Quit); };
}

// One step for four calls, so that they stay together and in this order when the table is edited.
void StartEntities()
{
    InitEntityClasses();
    StartEventLinks();
    InitVariableSets();
    ResetEntityIdState();
}

// The tables are set up before a language is selected for them.
void StartTexts()
{
    InitTextTables();
    SelectMenuLanguage();
}

// Takes down the blueprints and the index of damage types in one shut-down step. It comes after
// the world, the entity classes and the AI have been shut down.
void FreeBlueprints()
{
    ClearBlueprints();
    FreeDamageTypeIndex();
}

void StartTextures()
{
    StartRenderTextures();
    StartFonts();
}

// StopGUI undoes these two calls in the opposite order. A call added here needs its counterpart
// there, at the mirrored place.
void StartGUI()
{
    InitialiseGUI();
    Start2dOverlay();
}

// The overlay was started after the GUI, so it goes before it.
void StopGUI()
{
    Shutdown2dOverlay();
    ShutdownGUI();
}

void StartSkyAndFog()
{
    StartSky();
    StartFog();
}

// A table row holds a name and a function but no arguments, so this wrapper supplies the one that
// the loader takes.
void StartLoader()
{
    InitAsyncLoader(false);
}

void RegisterRatingNoticeVariable()
{
    // Static, because its address goes to the console registry and has to outlive this call.
    static bool sShowsNotices; // for pages and scripts to read
    // A static keeps its value when the program is started a second time within one process, as
    // tests may do. The assignment makes each start begin with false.
    sShowsNotices = false;
    RegisterBoolVariable(u"Dravik2.DisplayESRBNotices", &sShowsNotices);
}

// The console comes ahead of the steps that register variables and commands, such as the remote
// console and the display settings. The renderer has to precede the display settings, because
// their defaults ask the graphics device for its feature level and whether it is a software one.
// The window callbacks are set before the quit hook; a close request that arrives between these
// two steps has no effect.
constexpr FlowStep kCoreSteps[] = {
    {"load sets", InitLoadSets},
    {"console", InitConsole},
    {"remote console", RegisterRemoteConsole},
    {"task system", InitTaskSystem},
    {"timers", StartTimers},
    {"file handles", InitDataFiles},
    {"platform services: random seed, online service, window callbacks", StartPlatformServices},
    {"quit hook", InstallQuitHook},
    {"renderer: options, device, constant buffers, screen resources", InitRenderer},
    {"display settings", StartDisplaySettings},
    {"sky and fog", StartSkyAndFog},
    {"blueprints", InitBlueprints},
    {"input devices", InitInputDevices},
    {"texture tables and streaming", StartTextures},
    {"materials", InitMaterials},
    {"models", StartModels},
    {"visibility", InitVisibility},
    {"occlusion", StartOcclusion},
    {"lights", StartLights},
    {"ambient occlusion", RegisterSsaoVariables},
    {"engine entity classes", StartEntities},
};

// The loader is started only when the level catalogue, the texts and the kinds of world objects
// are in place. A step that prepares something for the loader therefore belongs above its row,
// while one that merely registers a variable, like the last row, can follow it.
constexpr FlowStep kLoaderSteps[] = {
    {"level catalogue", StartLevelCatalogue},
    {"text language", StartTexts},
    {"kinds of world objects", StartObjectTypes},
    {"loader thread", StartLoader},
    {"rating notice variable", RegisterRatingNoticeVariable},
};

// The thread that saves the player's files is started before the profile and the checkpoint that
// use such files. The stored display settings are last for a reason: applying them can change the
// supersampling level, which makes all size-dependent targets again and then calls the resize
// listeners. At the end of the table the subsystems that own such listeners have been started, so
// a new subsystem belongs above that row.
constexpr FlowStep kSubsystemSteps[] = {
    {"player's files: thread that saves them", StartSavingThread},
    {"player's files: profile", StartProfileStore},
    {"player's files: checkpoint", StartCheckpointFiles},
    {"stored resolution", ApplyStartupResolution},
    {"network statistics", RegisterNetworkStatistics},
    {"fly camera", RegisterFlyCameraCommands},
    {"remote camera", RegisterRemoteCamera},
    {"GUI, 2D overlay and pointer cursor", StartGUI},
    {"behaviour trees", InitBehaviourTrees},
    {"animation", StartAnimation},
    {"audio", InitAudio},
    {"navigation", StartNavigation},
    {"AI", StartAi},
    {"particle effects", InitEffects},
    {"decals", StartMarks},
    {"world objects", InitWorldObjects},
    {"containers", StartContainers},
    {"physical objects", StartPhysicalObjects},
    {"network games", StartNetworkGames},
    {"lobbies", StartLobbyGames},
    {"screen copy", CreateScreenEffectResources},
    {"screen effects", StartScreenEffects},
    {"morphological anti-aliasing", RegisterMlaaVariables},
    {"point registry", CreatePointRegistry},
    {"physics world", InitPhysicsWorld},
    {"actor configuration", StartCharacters},
    {"weapons", StartWeapons},
    {"achievements", StartAchievements},
    {"what other machines may say", StartSenderRules},
    {"bullet cameras", StartBulletCams},
    {"moves and the player", StartMoves},
    {"screen fade", ResetScreenFade},
    {"network link commands", RegisterNetLinkCommands},
    {"chat display and kill feed", InitChatDisplay},
    {"lobby commands", RegisterLobbyConsoleFunctions},
    {"chat", StartChat},
    {"votes", StartVotes},
    {"joining from outside the menus", RegisterJoinCommand},
    {"camera shakes", StartCameraShakes},
    {"render passes", RegisterRenderPasses},
    {"cutscenes", StartCutscenes},
    {"films", StartMovies},
    {"world geometry", StartWorldGeometry},
    {"instanced meshes", StartInstancedMeshes},
    {"ground cover", StartGroundCover},
    {"weather", StartWeather},
    {"coronas without lamps", StartPlacedCoronas},
    {"stored display settings", LoadDisplaySettings},
};

/// Closing the window keeps the settings of an open page, but not a resolution that the player may not be able to see.
void CloseMenus()
{
    CloseAllMessageBoxes();
    CloseAllMenuPages(true);
    // Follows the closing of the pages, because closing is what keeps the settings of an open
    // page. Saved earlier, the options would lack them.
    SavePlayerOptions();
}

// The player's data goes first: menus close and store their options, a waiting checkpoint is
// handed on, and one that failed is tried again, all before the saving thread stops. Owners go
// before what they use: decals and effects before the dynamic lights, models, materials and
// textures before the device. The console ends midway, so the rows below it have to manage without
// one. The order isn't an exact mirror of the start, so a new row needs its place chosen by what
// it still uses.
constexpr FlowStep kShutdownSteps[] = {
    {"open menus, player's options", CloseMenus},
    {"checkpoint that is still to be stored", UpdateProfileSaves},
    {"loader and level", ShutdownGameFlow},
    {"checkpoint that couldn't be stored", RetryCheckpoint},
    {"player's files", StopSavingThread},
    {"world geometry", ShutdownWorldInstances},
    {"instanced meshes", ShutdownInstancedMeshes},
    {"texture streaming thread", StopTextureStreamingThread},
    {"front-end menus", ShutdownFrontEnd},
    {"camera shakes", ResetCameraShakes},
    {"chat", StopChat},
    {"lobbies", StopLobbyGames},
    {"screen effects", ShutdownScreenEffects},
    {"screen passes, under the render lock", ReleaseScreenEffectResources},
    {"pointer cursors, 2D overlay and GUI", StopGUI},
    {"2D drawing", ReleaseFonts},
    {"text tables", ClearTextTables},
    {"cutscenes", DestroyAllCutscenes},
    {"coronas without lamps", ClearPlacedCoronas},
    {"world and entities", TearDownWorld},
    {"films", ShutdownMovies},
    {"decals", ShutdownDecals},
    {"particle effects", ShutdownEffects},
    {"dynamic lights, after their owners", ResetLights},
    {"entity classes", ShutdownEntityClassTables},
    {"network games", StopNetworkGames},
    {"world objects", ShutdownWorldObjects},
    {"delayed responses", ClearDelayedResponses},
    {"notice of installed content", UnregisterDlcInstalledCallback},
    {"content packs and shut-down callbacks", RunShutdownCallbacks},
    {"animation", StopAnimation},
    {"AI", ShutdownAi},
    {"behaviour trees", ClearVariableSetDefinitions},
    {"blueprints", FreeBlueprints},
    {"navigation", StopNavigation},
    {"audio", ShutdownAudio},
    {"console", ShutdownConsole},
    {"occlusion", StopOcclusion},
    {"models", ClearModels},
    {"materials", ShutdownMaterials},
    {"texture names and tiles", StopRenderTextures},
    {"input devices", ShutdownInputDevices},
    {"file handles", CloseAllDataFiles},
    {"input action maps", ShutdownActionMaps},
    {"ground cover", FreeGroundCover},
    {"display settings", StopDisplaySettings},
    {"renderer: screen passes, constant buffers, device", ReleaseRendererResources},
    {"point registry", ResetPointRegistry},
    {"visibility", ClearVisibility},
    {"online service", ShutdownSteam},
    {"physics world", ShutdownPhysicsWorld},
    {"task workers", ShutdownTaskSystem},
    {"load sets", UnloadAllLoadSets},
    {"achievements", StopAchievements},
};
}

// Has to be the first of the three start functions, since the other two tables register console
// variables and use the renderer.
void RunCoreInitialisers()
{
    RunFlowSteps(kCoreSteps);
}
// Needs the core steps done. The subsystem steps come after it.
void RunLoaderInitialisers()
{
    RunFlowSteps(kLoaderSteps);
}
// Runs last of the start functions. When it returns, the stored display settings have been
// applied.
void RunSubsystemInitialisers()
{
    RunFlowSteps(kSubsystemSteps);
}
// Covers the steps of all three start tables, so one call is enough after a complete start.
void ShutdownSubsystems()
{
    RunFlowSteps(kShutdownSteps);
}

void RequestQuit()
{
    // Without a hook the request is dropped and not remembered: nothing asks again once the hook
    // is installed.
    if (sQuitHook)
    {
        sQuitHook();
    }
}
}
