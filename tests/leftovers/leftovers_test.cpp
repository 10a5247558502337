// Leftovers of a level after a restart, and in the menus after it. All variables of the program must then be as
// if nobody had played, but for those in kMayLiveOn. Each test needs a process of its own.
//
// If this test names a variable of yours: give what a level leaves behind a row in kLevelParts (flow/flow_steps.cpp).
// If it may live on, enter it below, with its reason.

#include "animation/animation_clip.h"
#include "audio/dialogue/spoken_lines.h"
#include "audio/music/music.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/console/remote_requests.h"
#include "core/maths/random.h"
#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/console_var.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/point_registry.h"
#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"
#include "entity/values/variable_set.h"
#include "flow/flow_steps.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/hud/match_notices.h"
#include "game/cameras/bulletcam/guest_cams.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/objects/deferred_spawns.h"
#include "game/objects/impacts.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_trails.h"
#include "game/weapons/weapon_attributes.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/teleport_fade.h"
#include "physics/joints.h"
#include "play/screen_fade.h"
#include "render/decals/decals.h"
#include "render/environment/weather.h"
#include "render/glow/placed_coronas.h"
#include "render/materials/material_remaps.h"
#include "render/materials/texture_animation.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/layers/volume_textures.h"
#include "render/world/ground_cover.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"
#include "resources/tags/tag_index.h"
#include "resources/textures/texture_names.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_registry.h"
#include "scenes/films/fullscreen_movie.h"
#include "tests/leftovers/variables.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"
#include "world/object_events.h"
#include "world/rules/delayed_responses.h"
#include "world/rules/rule_responses.h"

#include <array>

namespace Kovra
{
namespace
{
struct Exceptions
{
    const char *mReason;
    std::initializer_list<const char *> mNames;
};
constexpr Exceptions kMayLiveOn[] = {
    {"Serials and chance go on",
     {"perception_record.cpp sLastSerial",
      "dialogue.cpp TakeEventPlayer()::sLast",
      "camera_shakes.cpp sNextId",
      "camera_shakes.cpp sRandom",
      "ai_system.cpp sRandom",
      "page_registry.cpp sIdUses"}},
    {"Lists of fixed size keep what stood behind their count",
     {"mixer_states.cpp sStack",
      "sound_nodes.cpp sNodes",
      "draw_buckets.cpp sSceneItems",
      "entity_lists.cpp gShownChanges",
      "state_requests.cpp sWindows",
      "state_requests.cpp sCurrentWindow",
      "entity_message.cpp sRecords",
      "entity_message.cpp sScratchPayload",
      "awareness_meter.cpp sMeter",
      "delayed_responses.cpp sWaiting",
      "objective_markers.cpp sLabels",
      "subtitle.cpp sSubtitle",
      "async_loader.cpp sLoad",
      "data_file.cpp sMemory",
      "selected_level.cpp sPath"}},
    {"Pools and trees keep room, and have their free places in another order",
     {"task_pools.cpp FindPool(unsigned int)::sPools",
      "voice_pool.cpp sPool",
      "sound_nodes.cpp sTakenNodes",
      "entity_lists.cpp sLists",
      "entity_message.cpp sRecordsEverUsed",
      "event_links.cpp sDelayed",
      "object_tree.cpp sTree",
      "object_tree.cpp sObjects",
      "object_tree.cpp sTreeCount",
      "object_tree.cpp sBoxes",
      "nearby_bodies.cpp CollectNearbyBodies(DynamicArray<NearbyBody>&, Bounds const&, unsigned int)::sFound",
      "physics_world.cpp sFirstFreeSlot",
      "physics_world.cpp sSlots",
      "visibility.cpp sTree",
      "texture_names.cpp sIndexOfPlace",
      "last_checkpoint.cpp sBuffers",
      "world_decals.cpp sList"}},
    {"Each frame of a level sets them",
     {"weight_modifier.cpp gAnimationView",
      "listeners.cpp sListeners",
      "listeners.cpp sTrackedPosition",
      "effect_instance.cpp gEffectFrame",
      "hud_names.cpp gHUD",
      "objective_markers.cpp sDrawn",
      "game_statistics.cpp sLastPlace",
      "view.cpp sViews",
      "model_drawing.cpp sViewProjection",
      "instanced_meshes.cpp sFrame",
      "occlusion.cpp sBuffer",
      "world_culling.cpp sCulling",
      "streaming.cpp sViews",
      "player_look.cpp gFirstPersonTurnSpeedX",
      "occlusion.cpp sCycleTime",
      "object_tree.cpp sTreeFrame",
      "noise_meter.cpp GetSenses(ActorClient const&)::sTimeRead",
      "effect_update.cpp FollowWindRange()::sRange",
      "physics.cpp sAwakeBodies",
      "draws.cpp sFrameTriangles",
      "view_drivers.cpp ApplyExposureTuning()::sWasChanged",
      "environment_zones.cpp sHasChangedPicture"}},
    {"Belongs to the player, or to his devices",
     {"profile_files.cpp sState",
      "profile_files.cpp gCareer",
      "player_profile.cpp gPlayerProfile",
      "checkpoint.cpp sCheckpoints",
      "last_checkpoint.cpp sLast",
      "devices.cpp sCursorShown",
      "pointer.cpp sPointer",
      "supplies.cpp sExplainedTypes",
      "frame_keys.cpp sKeyPresses",
      "frame_keys.cpp sCharacters",
      "page_frame.cpp sLastPointer",
      "simulated_window.cpp sDesktop"}},
    {"Chat is kept over a restart; its lists have a fixed size",
     {"chat_display.cpp sLobbyLines", "chat_display.cpp sGameLines"}},
    {"Pages are open in another order",
     {"object_types.cpp sWidgetCount",
      "object_types.cpp sElementCount",
      "open_pages.cpp sRecords",
      "page_registry.cpp sFocusMap",
      "gui_registration.cpp sLastActiveWidget",
      "menu_camera.cpp sCamera"}},
    {"Other threads are at work",
     {"random.cpp sThreadCount",
      "task_system.cpp sQueue",
      "effect_update.cpp sJob",
      "objects.cpp sReleased",
      "objects.cpp sHeld",
      "audio_output.cpp sRetired",
      "async_loader.cpp sReadProgress",
      "cloud_file.cpp sDone"}},
    {"The clock, the mixer and the graphics driver go on",
     {"frame_timer.cpp sFrameRates",
      "frame_timer.cpp gFrameTimer",
      "physics_world.cpp gPhysicsWorld",
      "moving_box_tree.cpp TakeTurn()::sLastFrame",
      "particle_drawing.cpp sCursor",
      "music.cpp sPlayers",
      "ambience.cpp sPlayers",
      "mixer.cpp sBatch",
      "mixer.cpp sUnfiltered",
      "mixer.cpp sInterleaved",
      "mixer.cpp gMixerChanges",
      "resampler.cpp sJoinedFrames",
      "frames.cpp sSlots",
      "frames.cpp sRecording",
      "context.cpp gRecording",
      "memory.cpp sBlocks",
      "batch2d.cpp sBatch",
      "uploads.cpp sStaging",
      "uploads.cpp sOpen"}},
};

bool MayLiveOn(const std::string &name)
{
    return std::ranges::any_of(kMayLiveOn,
                               [&](const Exceptions &group)
                               { return std::ranges::find(group.mNames, name) != group.mNames.end(); });
}

constexpr NameHash kScreenEffect = HashName(kSplatterPicture);
constexpr NameHash kRunningWater = HashName("fort_flowing");
constexpr char16_t kScoreLimit[] = u"Match.ScoreLimit";
constexpr char kTexture[] = "trace";
constexpr u32 kRemaps = 1, kRain = 2;

class Leftovers : public testing::Test
{
protected:
    Leftovers() { EXPECT_TRUE(CreateMaterialRemapSet(kRemaps, HashName("default"))); }

    using Answers = std::array<f32, 8>;
    /// Includes the data behind pointers.
    Answers Ask() const
    {
        TextureAnimationState water;
        return {GetScreenEffectSetWeight(kScreenEffect),
                f32(GetDelayedLinkCount()),
                f32(GetWorldDecalCount()),
                f32(GetTextureAnimationState(kRunningWater, nullptr, water)),
                f32(IsSoundPlaying(mSound)),
                f32(FindConsoleVariable(kScoreLimit)->mReadOnly),
                f32(GetTextureIndex(HashName(kTexture)) != kNoTexture),
                f32(AllocateEntityId())};
    }

    static void ReadFile(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "traces"));
    }

    /// Walks, fights and throws, beside an enemy.
    void PlayWildly(f32 seconds)
    {
        constexpr u32 kKeys[] = {
            'W', 'W', 'A', 'S', 'D', 'E', 'R', 'C', 'X', 'G', 'Q', 'B', '1', '2', '3', '4', kKeySpace};
        constexpr f32 kStep = 1.0f / 30;
        RandomState random{5, 7};
        const auto choose = [&](i32 count) { return static_cast<u32>(RandomIntInRange(random, 0, count - 1)); };
        GoIntoSiege(mGame, 30);
        const Actor *enemy =
            FindWhoever([](const Actor &actor) { return actor.mPlayer == kNoEntity && actor.IsAlive(); });
        ASSERT_TRUE(enemy);
        FindActor(FindLocalCharacter())->mDowned.mIsInvulnerable = true;
        gLogicHooks.mPlaceObject(FindLocalCharacter(), enemy->GetPosition() + Vector3{1.5f, 0, 0}, {});
        for (f32 time = 0; time < seconds; time += kStep)
        {
            FeedKey(kKeys[choose(std::size(kKeys))], choose(3) != 0);
            FeedMouseButton(choose(3), choose(2) != 0);
            FeedMouseMotion(RandomIntInRange(random, -100, 100), RandomIntInRange(random, -20, 20));
            mGame.Frame(kStep);
        }
        for (const u32 key : kKeys)
        {
            FeedKey(key, false);
        }
        for (u32 button = 0; button < 3; ++button)
        {
            FeedMouseButton(button, false);
        }
        mGame.Frame();

        KillReport blast;
        blast.mFlags = KillReport::WasExplosion;
        blast.mShot = 1;
        blast.mIsCharacterOrVehicle = true;
        NoteKill(blast);
    }

    /// The fort's zones always choose their own weather, which would therefore restart by itself.
    static void BringWeather()
    {
        const WeatherPreset presets[] = {{.mKey = 1}, {.mKey = kRain}};
        ChunkFileWriter file;
        WriteWeatherChunk(file, presets);
        ReadFile(file);
    }

    /// Starts one thing of each kind, in the middle of which the level ends.
    void LeaveTraces()
    {
        StartCameraShake(kLieDownShake, kNoEntity);
        NoteGuestCam(FindLocalCharacter(), 60);
        PushMatchNotice({});
        RequestSpawn({.mOwner = FindLocalCharacter()});
        SpeakLine(HashName("Closing.Night"));
        PlaySound({.mEvent = FindSoundEvent(HashName(Names::kLargeBlast)), .mOutHandle = &mSound});
        PauseMusic();
        SelectWeather(kRain);
        EXPECT_TRUE(SetTextureAnimationState(kRunningWater, 100, 9));
        for (const ActorClient *actor : GetActorClients())
        {
            ShowAnnouncedShot(*actor);
        }
        StartScreenFade(FadeMode::ToColour, 5, 0xFF0000FF);
        StartTeleportFade({.mSecondFadeTime = 60, .mFirstFadeTime = 60, .mColour = 0xFF000000});
        AssignJointId(mJoint, JointKind{});
        FireLinkSetByIndex(0, FindLocalCharacter(), 60);
        QueueDelayedResponse(60, mResponse, {.mEntity = FindLocalCharacter()});
        ScheduleObjectEvent(60, {FindLocalCharacter(), 0}, 1);
        AddSystemLine(u"This was said before");
        ShowChatBox(false); // a restart leaves it open
        EntityMessage *message = CreateEntityMessage(MessageId::LowerKillFactor);
        message->mAddress = ToAllMachines;
        PostEntityMessage(message);

        const Vector3 place = FindLocalPlayerActor()->GetPosition();
        SpawnSurfaceDecal(place, kWorldDown, kWorldUp, HashName(Names::kSmallBlast), 0, kNoEntity);
        StartShotTrail({.mPointCount = 2,
                        .mSplit = 2,
                        .mDirection = kWorldUp,
                        .mEffects = {HashName(Names::kTracerEffect)},
                        .mSpeed = 0.01f,
                        .mPoints = {place, place + kWorldUp}});
        EXPECT_GT(GetWorldDecalCount(), 0u);
        CutsceneObject *scene = FindCutscene(HashName("Opening"));
        ASSERT_TRUE(scene);
        scene->Start(false);
    }

    /// Adds what files, other machines and the console can bring, but no level here does.
    void LeaveMoreTraces()
    {
        LoadContext context;
        EXPECT_TRUE(OpenLoadSet("DLC", 3, context));
        PointRegistry points;
        points.mPoints.GrowAndAppend(RegisteredPoint());
        const VariableSet variables(1);
        const VariableSet *const sets[] = {&variables};
        const u32 texels[8] = {};
        const VolumeTextureData texture = {5, 2, texels};
        ChunkFileWriter file;
        WritePointChunk(points, file);
        WriteVariableSetsChunk(file, sets);
        WriteVolumeTextureChunk(file, {&texture, 1});
        const PlacedCorona coronas[1] = {};
        WritePlacedCoronas(file, coronas);
        ReadFile(file);

        MemoryStream record;
        ConsoleVar(4000).Write(record);
        MemoryStream input(record.GetData());
        ConsoleVarClient(4000).Read(input);

        BringWeather();
        EXPECT_TRUE(AddCutscene(new CutsceneObject("Trace")));
        EXPECT_TRUE(FindOrCreateItemDefinition(HashName("tank_cannon"), kWeaponCategory));
        EXPECT_NE(AcquireTextureIndex(kTexture), kNoTexture);
        GetGroundCover().mSwaySpeed = 7;
        ShowChatBox(true);
        GetClipTagIndex().KeepAnswer({}, {});
        EXPECT_TRUE(SelectMaterialRemapSet(kRemaps));
        FindConsoleVariable(kScoreLimit)->mReadOnly = true; // as in a match
        GetRemoteConsole().mAwaitedCommand[0] = 'M';
        SetConsoleOpenAllowed(false);
        EXPECT_TRUE(PlayFullscreenMovie({.mName = "Films\\Fort_LVL01.ogv", .mIsLooped = true}));
    }

    bool BeginAgain()
    {
        SeedRandom(3);
        return mGame.Run("Core.Restart") && mGame.WaitUntil([] { return GetLevelState() != LevelState::Play; }) &&
               mGame.WaitUntil([] { return GetLevelState() == LevelState::Play; });
    }

    /// Plays, leaves a trace of each kind, and restarts.
    void PlayAndBeginAgain()
    {
        PlayWildly(4);
        mGame.Pause();
        ASSERT_TRUE(mGame.See(Names::kPausePage));
        LeaveTraces();
        ASSERT_TRUE(BeginAgain());
    }

    struct Rest
    {
        Variables mUnloaded;
        Answers mAnswers;
        Variables mMenus;
    };
    /// Plays a level, and returns to the menus.
    Rest PlayToTheMenus(const char *level, bool leavesTraces = false)
    {
        EXPECT_TRUE(mGame.ReachFrontEnd() && mGame.Run(std::string("Core.StartGame ") + level) && mGame.ReachPlay());
        EXPECT_TRUE(!leavesTraces || StartScreenEffectSetInCurrentStack(kScreenEffect, 1, 0)); // has no weight at first
        mGame.Wait(0.5f);
        if (leavesTraces)
        {
            LeaveTraces();
            LeaveMoreTraces();
        }
        EXPECT_TRUE(mGame.Run("Core.Quit"));
        TearDownLevel(); // as the next frame does, which then loads the menus' world
        EXPECT_FALSE(IsFullscreenMoviePlaying());
        FinishFullscreenMovie(); // the menus would wait for it for ever
        Variables unloaded;
        const auto answers = Ask();
        EXPECT_TRUE(mGame.See(Names::kMainMenuPage));
        SeedRandom(3);
        mGame.Wait(3);
        return {std::move(unloaded), answers, Variables()};
    }

    static void ExpectSame(const Variables &before, const Variables &after, const Variables &quiet)
    {
        for (const auto &[name, values] : before.Compare(after, quiet))
        {
            EXPECT_TRUE(MayLiveOn(name)) << name << values;
        }
    }

    Player mGame{kQuick};
    JointId mJoint = kNoJoint;
    SoundHandle mSound = kNoSound;
    GroupResponse mResponse;
};
}

TEST_F(Leftovers, NothingOfALevelIsThereWhenItBeginsAgain)
{
    ASSERT_TRUE(mGame.ReachFrontEnd() && mGame.Run(kStartFort) && mGame.ReachPlay());
    BringWeather();
    mGame.Wait(1);
    ASSERT_TRUE(BeginAgain());
    const Variables quiet;
    mGame.Wait(1);
    ASSERT_TRUE(BeginAgain());
    const Variables before;
    const auto answers = Ask();
    PlayAndBeginAgain();
    ExpectSame(before, Variables(), quiet);
    EXPECT_EQ(Ask(), answers);
    EXPECT_FALSE(mGame.Run("Multiplayer.GetSpamMessageByIndex 0")) << "a line of chat is visible";
}

/// Each level's files differ, so anything that stays of them shows.
TEST_F(Leftovers, NothingOfALevelIsThereAfterItsEndAndInTheMenus)
{
    constexpr const char *kColumn = "Column/Column_LVL02";
    PlayToTheMenus(kColumn);
    PlayToTheMenus(Names::kFortLevel);
    const Rest quiet = PlayToTheMenus(kColumn);
    const Rest before = PlayToTheMenus(kColumn);
    const Rest after = PlayToTheMenus(Names::kFortLevel, true);
    ExpectSame(before.mUnloaded, after.mUnloaded, quiet.mUnloaded);
    EXPECT_EQ(after.mAnswers, before.mAnswers);
    ExpectSame(before.mMenus, after.mMenus, quiet.mMenus);
}
}
