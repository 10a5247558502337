// Friends in the fort: how they see each other, and what they do together.

#include "animation/character/animation_controller.h"
#include "audio/music/layer_player.h"
#include "audio/music/music.h"
#include "audio/space/phonons.h"
#include "core/console/registry.h"
#include "data/characters/character_names.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/sounds/game_sounds.h"
#include "effects/data/effect_stores.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/awareness_meter.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/result_pages.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/turret.h"
#include "game/weapons/item.h"
#include "game/weapons/scope_glint.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "render/models/light_probes.h"
#include "resources/data_names.h"
#include "tests/together/friends.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Contents of a program's world, for comparison. The sum of the ids tells worlds apart.
struct World
{
    u32 mClients = 0;
    u64 mIds = 0;
    f32 mLevelTimer = 0;

    bool operator==(const World &) const = default;
};

World Look(GameDriver &)
{
    World world;
    world.mLevelTimer = GetLevelTimer();
    for (const ClientObject *object : WalkClientObjects())
    {
        ++world.mClients;
        world.mIds += object->GetId();
    }
    return world;
}

/// Returns the light of everything that moves.
f32 MeasureLight(GameDriver &)
{
    f32 light = 0;
    for (const LightProbe &probe : GetLightProbes())
    {
        light += probe.mLight[0][0];
    }
    return light;
}

EntityId BuryAttacker(GameDriver &)
{
    return AddEnemy((std::string(CharacterName::kBuried) + kAttackerEnding).c_str(), kYard + kNorth * 8).GetId();
}

/// Returns whether the viewer sees the enemy dig himself out.
bool IsSeenToDig(Program &viewer, EntityId buried)
{
    return viewer.Ask(
        [buried](GameDriver &)
        {
            const ActorClient *client = FindActorClient(buried);
            const Move *move = client ? client->GetMoveManager()->GetCurrentMove() : nullptr;
            return move && move->GetId() == MoveId::kAnimTemplate;
        });
}

u32 CountPlayers(GameDriver &)
{
    u32 count = 0;
    for ([[maybe_unused]] const PlayerInfoClient *info : GetPlayerInfoClients())
    {
        ++count;
    }
    return count;
}
}

TEST_F(Together, GuestsMoveLikeTheHost)
{
    Begin(2);
    EXPECT_EQ(Host().Ask(Look), Guest().Ask(Look));
    for (const f32 delay : {0.15f, kUsualLine.mDelay})
    {
        for (u32 i = 0; i < 2; ++i)
        {
            Get(i).Do([=](GameDriver &) { SetWire({.mDelay = delay, .mLoss = kUsualLine.mLoss}, i + 1); });
        }
        Put(1, kYard, kNorth);
        const auto isThereFor = [&](u32 viewer) { return Length3(See(viewer, 1).mPlace - kYard) < 0.3f; };
        EXPECT_TRUE(mParty->WaitUntil([&] { return isThereFor(0) && isThereFor(1); })) << "even if a packet is lost";
        const Vector3 start = See(1, 1).mPlace;
        constexpr u32 kFrames = 60;
        f32 longest = 0; // step of a frame, as the host sees it
        Get(1).Do([](GameDriver &) { FeedKey('S', true); });
        for (u32 frame = 0; frame < kFrames; ++frame)
        {
            const Vector3 before = See(0, 1).mPlace;
            mParty->Frame();
            longest = std::max(longest, Length3(See(0, 1).mPlace - before));
        }
        Get(1).Do([](GameDriver &) { FeedKey('S', false); });
        mParty->Wait(0.8f);
        const f32 way = Length3(See(1, 1).mPlace - start);
        EXPECT_GT(way, 2);
        EXPECT_LT(longest, 2 * way / kFrames) << "he goes evenly over a line of " << delay << " s";
        ExpectSameSight(1, "after a walk");
    }
    Hold(1, 'X', 0.1f);
    mParty->Wait(1.5f);
    EXPECT_EQ(See(0, 1).mPosture, Posture::Prone);
    ExpectSameSight(1, "on the ground");
    Hold(1, 'X', 0.1f);
    mParty->Wait(1.5f);
    EXPECT_EQ(See(0, 1).mPosture, Posture::Stand);

    EXPECT_TRUE(IsSeenToStep(0, 1, kEast)) << "he turns on the spot";

    // He runs 5 metres a second, and the guest's information about him is a fifth of a second old.
    Put(0, kYard + kEast * 2, kNorth);
    Host().Do([](GameDriver &) { FeedKey('W', true); });
    f32 distance = 0;
    for (u32 frame = 0; frame < 45; ++frame)
    {
        mParty->Frame();
        distance += frame < 15 ? 0 : Length3(See(0, 0).mPlace - See(1, 0).mPlace) / 30;
    }
    Host().Do([](GameDriver &) { FeedKey('W', false); });
    EXPECT_LT(distance, 0.7f) << "as he runs, even if a packet is lost";
    mParty->Wait(0.5f);
    ExpectSameSight(0, "after a run");

    Put(1, {8.2f, 0, 2.2f}, kNorth);
    Hold(1, kKeySpace, 0.1f);
    EXPECT_EQ(See(1, 1).mMove, i32(MoveKind::Vault));
    EXPECT_TRUE(mParty->WaitUntil([&] { return See(0, 1).mMove == i32(MoveKind::Vault); }))
        << "even if a packet is lost";
    mParty->Wait(1.8f);
    EXPECT_GT(See(1, 1).mPlace.z, 3.5f) << "he is over the wall";
    ExpectSameSight(1, "after a vault");

    // A fall lasts as long for his friends as for him, and then they see him land.
    Host().Do([id = mCharacters[1]](GameDriver &)
              { gLogicHooks.mPlaceObject(id, kYard + kWorldUp * 3.4f, MatrixFromDirection(kNorth)); });
    f32 landsAt = -1;
    for (u32 frame = 0; frame < 90 && landsAt < 0; ++frame)
    {
        mParty->Frame();
        landsAt = Host().Ask(
            [id = mCharacters[1]](GameDriver &)
            {
                const ActorClient *friendOfHis = FindActorClient(id);
                const Move *move = friendOfHis->GetMoveManager()->GetCurrentMove();
                return move && move->GetId() == HashName("Dravik2_Move_Impact") ? -friendOfHis->GetPosition().y : -1;
            });
    }
    EXPECT_GE(landsAt, 0);
    EXPECT_LT(landsAt, 0.4f) << "above the ground";

    // From this height he lands too hard for that, but nothing can hurt him.
    Host().Do(
        [id = mCharacters[1]](GameDriver &)
        {
            FindActor(id)->mDowned.mProtectionTime = 10;
            gLogicHooks.mPlaceObject(id, kYard + kWorldUp * 14, MatrixFromDirection(kNorth));
        });
    mParty->Wait(1.2f);
    EXPECT_EQ(See(0, 1).mMove, i32(MoveKind::Fall));
    ASSERT_TRUE(mParty->WaitUntil([&] { return -See(1, 1).mPlace.y < 0.1f; }));
    mParty->Wait(1);
    EXPECT_GT(See(1, 1).mHealth, 0);
    EXPECT_EQ(See(0, 1).mMove, See(1, 1).mMove) << "he stands again";
    const f32 health = See(0, 1).mHealth;
    Host().Do(
        [id = mCharacters[1]](GameDriver &)
        {
            FindActor(id)->mDowned.mProtectionTime = 0;
            gLogicHooks.mPlaceObject(id, kYard + kWorldUp * 9, MatrixFromDirection(kNorth));
        });
    EXPECT_TRUE(mParty->WaitUntil([&] { return See(0, 1).mHealth < health; })) << "a fall hurts guests, too";
    mParty->Wait(2);

    Put(1, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    Hold(1, 'E', 0.1f);
    mParty->Wait(1.7f);
    EXPECT_NE(See(1, 1).mTurret, kNoEntity);
    ExpectSameSight(1, "at the gun");
    EXPECT_TRUE(IsSeenToStep(0, 1, Normalised(kSouth + kEast * 0.7f))) << "he follows his gun";
    Hold(1, 'E', 0.1f);
    mParty->Wait(1.7f);
    EXPECT_EQ(See(1, 1).mTurret, kNoEntity);
    ExpectSilence();
}

/// The first player has gone on before his friend arrives.
TEST_F(Together, TheyHaveGotInWhereverTheyStandBehindTheGate)
{
    Begin(2);
    const auto areIn = [](GameDriver &)
    { return GetObjectives().FindClassInstance(GetInObjective)->mContent.mState == ObjectiveState::Completed; };
    Put(0, {0, 0, -12.5f}, kNorth);
    Put(0, {9, 0, -12}, kNorth);
    EXPECT_FALSE(Host().Ask(areIn));
    Put(1, {0, 0, -12.5f}, kNorth);
    EXPECT_TRUE(Host().Ask(areIn));
}

/// Guests receive his position only five times a second.
TEST_F(Together, WhoSprintsFarOffIsSeenToGoEvenly)
{
    Begin(2, {.mDelay = 0.05f});
    Put(0, {-20, 0, -16}, kNorth); // the meadow is level for 29 metres
    Host().Do([](GameDriver &) { FeedKey('W', true), FeedKey(kKeyLeftShift, true); });
    mParty->Wait(1.7f);
    f32 shortest = 1, longest = 0; // step of a frame, in metres
    for (u32 frame = 0; frame < 30; ++frame)
    {
        const Vector3 before = See(1, 0).mPlace;
        mParty->Frame();
        const f32 step = Length3(See(1, 0).mPlace - before);
        shortest = std::min(shortest, step);
        longest = std::max(longest, step);
    }
    EXPECT_GT(longest, 0.2f);
    EXPECT_GT(shortest, 0.6f * longest);
}

TEST_F(Together, FriendsHelpEachOtherUp)
{
    Begin(2);
    for (const u32 fallen : {1u, 0u})
    {
        const u32 helper = 1 - fallen;
        Put(fallen, kYard, kNorth);
        Put(helper, kYard + kNorth * 1.5f, kSouth);
        Host().Do([id = mCharacters[fallen]](GameDriver &)
                  { SendDamageEvent(MakeDamageEvent(HashName("Bullet"), id, 1000)); });
        mParty->Wait(1);
        ExpectSameSight(fallen, "down", 0.5f);
        const f32 health = See(fallen, fallen).mHealth;
        EXPECT_EQ(See(0, fallen).mPosture, Posture::Down);
        mParty->Wait(5.5f); // after which it would begin
        EXPECT_EQ(See(0, fallen).mHealth, health) << "who waits for help doesn't heal";
        EXPECT_EQ(See(0, fallen).mPosture, Posture::Down);
        Get(helper).Do([](GameDriver &) { FeedKey('E', true); });
        mParty->Wait(2.5f);
        EXPECT_NE(See(helper, helper).mMove, 0);
        EXPECT_EQ(See(fallen, helper).mMove, See(helper, helper).mMove) << "he sees who helps him";
        ExpectSameWorld("while he is helped");
        mParty->Wait(2.8f);
        Get(helper).Do([](GameDriver &) { FeedKey('E', false); });
        mParty->Wait(2);
        EXPECT_EQ(See(fallen, fallen).mPosture, Posture::Stand);
        ExpectSameSight(fallen, "helped up");
    }
    ExpectSilence();
}

/// Guests are warned of a marksman's shot like the host, even if they look elsewhere.
TEST_F(Together, MarksmenGiveThemselvesAwayToAll)
{
    Begin(2);
    Put(0, kYard, kSouth);
    Put(1, kYard + Vector3{1, 0, 0}, kSouth);
    const auto flashes = [](GameDriver &)
    {
        const EffectTemplate *glint = FindEffectTemplate(HashName(Names::kGlintEffect));
        const auto &effects = GetEffects();
        return std::any_of(effects.begin(),
                           effects.end(),
                           [glint](const EffectInstance *effect) { return effect->GetTemplate() == glint; });
    };
    const EntityId marksman = Host().Ask(
        [](GameDriver &)
        {
            Actor &actor = AddEnemy("Marksman", kYard + kNorth * 20);
            actor.SetAiPaused(true);
            return actor.GetId();
        });
    mParty->Wait(2);
    EXPECT_FALSE(Guest().Ask(flashes));
    Host().Do([marksman](GameDriver &) { EXPECT_TRUE(AnnounceShot(*FindActorClient(marksman))); });
    bool hasSeen[2] = {};
    for (u32 frame = 0; frame < 20; ++frame)
    {
        mParty->Frame();
        hasSeen[0] |= Host().Ask(flashes);
        hasSeen[1] |= Guest().Ask(flashes);
    }
    EXPECT_TRUE(hasSeen[0]);
    EXPECT_TRUE(hasSeen[1]);
    ExpectSilence();
}

/// Guests see as well as the host how loud they are, and which enemies are about to notice them.
TEST_F(Together, GuestsCanCreepUpOnSomebody)
{
    Begin(2);
    Put(0, kYard + kSouth * 4, kNorth);
    Put(1, kYard, kNorth);
    Host().Do([](GameDriver &) { AddEnemy("Drudge", kYard + kNorth * 16).SetAiPaused(true); });
    mParty->Wait(0.5f);
    Hold(1, 'W', 1);
    const auto isNoiseShown = [](GameDriver &)
    {
        return !*FindConsoleVariable(u"DV2.HUD.AllowNoise")->mStorage.mBool &&
               *FindConsoleVariable(u"DV2.HUD.CurrentNoiseLevel")->mStorage.mFloat > 0;
    };
    EXPECT_TRUE(Guest().Ask(isNoiseShown)) << "he runs";
    EXPECT_EQ(Guest().Ask([](GameDriver &) { return GetAwarenessMeter().Get().mCount; }), 0u);
    const EntityId rifleman =
        Host().Ask([](GameDriver &) { return AddEnemy("Rifleman", kYard + kNorth * 12).GetId(); });
    EXPECT_TRUE(mParty->WaitUntil(
        [&]
        {
            return Guest().Ask(
                [rifleman](GameDriver &)
                {
                    const Span<const AwarenessIndicator> signs = GetAwarenessMeter().Get();
                    return std::any_of(signs.begin(),
                                       signs.end(),
                                       [rifleman](const AwarenessIndicator &sign) {
                                           return sign.mEnemy == rifleman &&
                                                  sign.mState == AwarenessIndicator::State::Sees;
                                       });
                });
        }));
    ExpectSilence();
}

TEST_F(Together, WorldIsTheSameAfterARestart)
{
    Begin(2);
    const World before = Guest().Ask(Look);
    const f32 light = Host().Ask(MeasureLight);
    EXPECT_NEAR(Guest().Ask(MeasureLight), light, 0.01f * light) << "the same lamps burn";
    Host().Do([](GameDriver &) { RequestLevelRestart(false); });
    const auto isPlayed = [&](LevelState state)
    {
        const auto ask = [state](GameDriver &) { return GetLevelState() == state; };
        return Host().Ask(ask) && Guest().Ask(ask);
    };
    mParty->Wait(0.5f);
    ASSERT_TRUE(mParty->WaitUntil([&] { return isPlayed(LevelState::Play); }));
    mParty->Wait(1);
    const World host = Host().Ask(Look), guest = Guest().Ask(Look);
    EXPECT_EQ(host, guest);
    EXPECT_GT(guest.mClients, before.mClients) << "the dead are back";
    EXPECT_NEAR(Guest().Ask(MeasureLight), light, 0.01f * light);
    ExpectSilence();
}

/// The guest's program hears of both in the same frame: of the world that it has waited for, and of the restart.
TEST_F(Together, WhoComesWhileTheHostRestartsFindsTheNewWorld)
{
    mParty = std::make_unique<Party>(2);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 1));
    Host().Do(
        [](GameDriver &)
        {
            for (const ContainerClient *container : GetContainerClients())
            {
                SendDamageEvent(MakeDamageEvent(kBlastDamage, container->GetId(), 1000));
            }
        });
    mParty->Wait(2);
    mParty->EnterLevel(1, Names::kFortLevel);
    ASSERT_TRUE(mParty->WaitUntil(
        [&] { return Guest().Ask([](GameDriver &) { return GetLevelState() == LevelState::WaitForLevel; }); }));
    mParty->Frame();
    Host().Do(
        [](GameDriver &game)
        {
            game.Wait(0.3f);
            RequestLevelRestart(false);
            game.Wait(0.3f);
        });
    ASSERT_TRUE(mParty->WaitUntil(
        [&] { return Guest().Ask([](GameDriver &) { return GetLevelState() == LevelState::Play; }); }));
    mParty->Wait(1);
    ExpectSameWorld("after the restart");
    ExpectSilence();
}

TEST_F(Together, WhoLeavesLeavesNothingBehind)
{
    Begin(3);
    EXPECT_EQ(Host().Ask(Look), Get(2).Ask(Look));
    Put(1, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    Hold(1, 'E', 0.1f);
    mParty->Wait(1.7f);
    ExpectSameSight(1, "at the gun");
    Guest().Kill();
    mParty->Wait(1);
    for (const u32 viewer : {0u, 2u})
    {
        EXPECT_FALSE(See(viewer, 1).mIsThere);
        EXPECT_EQ(Get(viewer).Ask(CountPlayers), 2u);
    }
    Put(2, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    Hold(2, 'E', 0.1f);
    mParty->Wait(1.7f);
    EXPECT_NE(See(2, 2).mTurret, kNoEntity) << "the gun is free";

    Host().Do(
        [](GameDriver &game)
        {
            SetWire({}, 1); // delayed packets are lost with the socket, and so would be the host's goodbye
            EXPECT_TRUE(game.Run("Core.Quit"));
        });
    EXPECT_TRUE(mParty->WaitUntil(
        [&] { return Get(2).Ask([](GameDriver &) { return GetApplicationState() == ApplicationState::FrontEnd; }); },
        0.1f))
        << "nobody plays on alone";
    EXPECT_EQ(Get(2).TakeOutput(), "connection terminated/failed, reason = KOVRA_NDR_SERVERQUIT\n");
    ExpectSilence();
}

/// By a crash, and by quitting, while he holds the trigger.
TEST_F(Together, AMountedGunStopsWhenItsGunnerLeaves)
{
    Begin(3);
    for (const u32 gunner : {1u, 2u})
    {
        Put(gunner, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
        Hold(gunner, 'E', 0.1f);
        mParty->Wait(1.7f);
        const auto countRounds = [gun = See(gunner, gunner).mTurret](GameDriver &)
        { return FindTurretClient(gun)->GetCurrentWeapon()->GetUnits(); };
        const auto full = Host().Ask(countRounds);
        Get(gunner).Do([](GameDriver &) { FeedMouseButton(0, true); });
        mParty->Wait(1);
        EXPECT_LT(Host().Ask(countRounds), full);
        gunner == 1 ? Get(gunner).Kill() : Get(gunner).Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Quit")); });
        mParty->Wait(1);
        const auto left = Host().Ask(countRounds);
        mParty->Wait(2);
        EXPECT_EQ(Host().Ask(countRounds), left) << gunner;
    }
    EXPECT_EQ(Host().TakeOutput(), "");
}

TEST_F(Together, WhoHasLeftDoesntComeBackWithACheckpoint)
{
    Begin(2);
    Host().Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
    Guest().Kill();
    mParty->Wait(1);
    Host().Do([](GameDriver &) { RequestLevelRestart(true); });
    mParty->Wait(0.5f);
    ASSERT_TRUE(mParty->WaitUntil(
        [&] { return Host().Ask([](GameDriver &) { return GetLevelState() == LevelState::Play; }); }));
    mParty->Wait(1);
    EXPECT_TRUE(See(0, 0).mIsThere);
    EXPECT_FALSE(See(0, 1).mIsThere);
    EXPECT_EQ(Host().Ask(CountPlayers), 1u);
    ExpectSilence();
}

/// Also true if the layer starts with the next bar: sound takes its time, while a test's frames fly past.
static bool HearsFirstLayer(GameDriver &)
{
    const LayerPlayer *music = GetCurrentMusic();
    return music && (IsMusicCueActive(u32(MusicMood::Search)) || music->mLayerVolumes[0] == 1);
}

static void StartSearchMusic(GameDriver &)
{
    constexpr EntityId kCue = kFortMusicId + SearchCue;
    SendEntityMessage(*FindEntity(kCue), CreateEntityMessage(MessageId::Trigger), kCue);
}

static void SoundLampLit(GameDriver &)
{
    for (BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() == SoundController::kClass &&
            static_cast<SoundController *>(entity)->mPhonon == kLampLitPhonon)
        {
            SendEntityMessage(*entity, CreateEntityMessage(MessageId::Trigger), entity->GetId());
            return;
        }
    }
}

static bool HasHeardLampLit(GameDriver &)
{
    return FindPhonon(kLampLitPhonon)->mLastStart >= 0;
}

TEST_F(Together, WhoComesLateFindsTheSameWorld)
{
    mParty = std::make_unique<Party>(2, kUsualLine);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 1));
    Host().Do([](GameDriver &game) { EmptyTheFort(game); });
    mParty->Wait(3);
    Host().Do(StartSearchMusic);
    Host().Do(SoundLampLit);
    const EntityId buried = Host().Ask(BuryAttacker);
    ASSERT_TRUE(mParty->Join(1, Names::kFortLevel));
    mParty->Wait(0.5f);
    EXPECT_TRUE(IsSeenToDig(Host(), buried) && IsSeenToDig(Guest(), buried));
    Host().Do([buried](GameDriver &) { DestroyEntityAndNotify(*FindActor(buried)); });
    mParty->Wait(2);
    EXPECT_EQ(Host().Ask(Look), Guest().Ask(Look));
    EXPECT_TRUE(Host().Ask(HearsFirstLayer));
    EXPECT_TRUE(Guest().Ask(HearsFirstLayer));
    EXPECT_TRUE(Host().Ask(HasHeardLampLit));
    EXPECT_FALSE(Guest().Ask(HasHeardLampLit)) << "that was before";
    ExpectSilence();
}

TEST_F(Together, ACheckpointBringsMusicAndKillsBackForAll)
{
    Begin(2);
    const auto countKill = [](GameDriver &) { AddToStatistic(Statistic::Kills, 1); };
    Host().Do(StartSearchMusic);
    Guest().Do(countKill);
    mParty->Wait(1);
    Host().Do(
        [](GameDriver &) {
            SendEntityMessage(*FindLocalPlayerActor(), CreateEntityMessage(MessageId::RequestCheckpoint), ToGameSystem);
        });
    ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask([](GameDriver &) { return HasCheckpoint(); }); }));
    mParty->Wait(0.5f);
    EXPECT_TRUE(Guest().Ask(
        [](GameDriver &game)
        {
            game.Run("Profile.CMD.IsSaving"); // he reads it, too
            return game.TakeOutput() == "1\n" &&
                   *FindConsoleVariable(u"FrontEnd.InGame.Pause.DoesCheckpointSaveExist")->mStorage.mBool;
        }));
    Guest().Do(countKill);
    Host().Do([](GameDriver &) { RequestLevelRestart(true); });
    mParty->Wait(0.5f);
    const auto isPlayed = [](GameDriver &) { return GetLevelState() == LevelState::Play; };
    ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isPlayed) && Guest().Ask(isPlayed); }));
    mParty->Wait(1);
    EXPECT_TRUE(Host().Ask(HearsFirstLayer));
    EXPECT_TRUE(Guest().Ask(HearsFirstLayer));
    EXPECT_EQ(Guest().Ask([](GameDriver &) { return GetGameStats().mCounters[u32(Statistic::Kills)]; }), 1u);
    ExpectSilence();
}

TEST_F(Together, TheHostsEndIsTheEndForAll)
{
    Begin(2);
    Host().Kill();
    const auto isInMenus = [&]
    { return Guest().Ask([](GameDriver &) { return GetApplicationState() == ApplicationState::FrontEnd; }); };
    for (u32 frame = 0; frame < 400 && !isInMenus(); ++frame)
    {
        mParty->Frame();
    }
    EXPECT_TRUE(isInMenus());
    EXPECT_EQ(Guest().TakeOutput(), "connection terminated/failed, reason = KOVRA_NDR_TIMEOUT\n");
}

/// After all have died, a player who wants to try again has to ask the others.
TEST_F(Together, FriendsTryAgain)
{
    Begin(2);
    const auto isIn = [this](LevelState state)
    {
        return Host().Ask([state](GameDriver &) { return GetLevelState() == state; }) &&
               Guest().Ask([state](GameDriver &) { return GetLevelState() == state; });
    };
    for (u32 time = 0; time < 2; ++time)
    {
        for (u32 i = 0; i < 2; ++i)
        {
            const EntityId character = Get(i).Ask([](GameDriver &) { return FindLocalCharacter(); });
            Host().Do([character](GameDriver &) { FindActor(character)->Kill(); });
        }
        ASSERT_TRUE(mParty->WaitUntil([&] { return isIn(LevelState::Results); }));
        mParty->Wait(1);
        Guest().Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
        mParty->Wait(1.5f);
        TakePictures("again");
        EXPECT_TRUE(Host().Ask([](GameDriver &) { return GetFirstMessageBox() != nullptr; }));
        Host().Do([](GameDriver &game) { game.PressKey(kKeyReturn); }); // he was about to choose "Try again", too
        ASSERT_TRUE(mParty->WaitUntil([&] { return isIn(LevelState::Play); }));
        mParty->Wait(1);
    }
    ExpectSilence();
}

/// As long as one player stands, the others respawn.
TEST_F(Together, WhenAllHaveFallenItIsTheEndForAll)
{
    Begin(2);
    for (const u32 victim : {1u, 0u})
    {
        Host().Do([character = mCharacters[victim]](GameDriver &) { FindActor(character)->Kill(); });
        mParty->Wait(1);
        EXPECT_TRUE(Guest().Ask([](GameDriver &) { return GetLevelState() == LevelState::Play; }));
    }
    const auto readsIt = [](GameDriver &) { return GetLevelState() == LevelState::Results && IsShowingResults(); };
    EXPECT_TRUE(mParty->WaitUntil([&] { return Host().Ask(readsIt) && Guest().Ask(readsIt); }));
    EXPECT_EQ(Guest().Ask([](GameDriver &) { return GetLevelResult().mOutcome; }), u32(GameOutcome::AllDead));
    mParty->Wait(1);
    TakePictures("end");
    Host().Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Quit")); });
    mParty->Wait(2);
    EXPECT_TRUE(Guest().Ask(readsIt)) << "in peace";
    EXPECT_EQ(Guest().Ask([](GameDriver &) { return GetLevelResult().mOutcome; }), u32(GameOutcome::AllDead));
    ExpectSilence();
}

/// Each player sees everybody's results. A player who has only just joined returns to the lobby.
TEST_F(Together, TheEndIsForThoseWhoHavePlayed)
{
    mParty = std::make_unique<Party>(3, kUsualLine);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 2));
    for (const u32 player : {0u, 1u})
    {
        Get(player).Do([player](GameDriver &) { AddToStatistic(Statistic::Score, 1200 + player); });
    }
    const auto getState = [&](u32 who) { return Get(who).Ask([](GameDriver &) { return GetLevelState(); }); };
    Host().Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Dravik2.Cheat.SkipLevel")); });
    ASSERT_TRUE(
        mParty->WaitUntil([&] { return getState(0) == LevelState::Results && getState(1) == LevelState::Results; }));
    mParty->Wait(0.5f);
    for (const u32 player : {0u, 1u})
    {
        Get(player).Do(
            [player](GameDriver &game)
            {
                EXPECT_TRUE(IsShowingResults());
                game.TakeOutput();
                game.Run("Frontend.InGame.MissionComplete.PopulateStat1 0");
                game.Run("Frontend.InGame.MissionComplete.PopulateStat1 1");
                game.Run("Frontend.InGame.MissionComplete.PopulateCombinedStat1");
                const std::string text = game.TakeOutput();
                for (const char *value : {"1200\n", "1201\n", "2401\n"})
                {
                    EXPECT_NE(text.find(value), std::string::npos) << player << " reads " << text;
                }
            });
    }
    TakePictures("won");
    mParty->EnterLevel(2, Names::kFortLevel);
    ASSERT_TRUE(mParty->WaitUntil([&] { return getState(2) == LevelState::Play; }, 0.1f));
    EXPECT_TRUE(mParty->WaitUntil(
        [&]
        {
            return Get(2).Ask(
                [](GameDriver &)
                {
                    EXPECT_FALSE(IsShowingResults());
                    return GetApplicationState() == ApplicationState::FrontEnd;
                });
        }));
    ExpectSilence();
}

/// Otherwise his friends would have played for nothing.
TEST_F(Together, WhatIsWonStaysWhenTheHostGoes)
{
    Begin(2);
    Host().Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Dravik2.Cheat.SkipLevel")); });
    mParty->Wait(1);
    Host().Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Quit")); });
    EXPECT_TRUE(mParty->WaitUntil([&] { return Guest().Ask([](GameDriver &) { return IsShowingResults(); }); }));
    EXPECT_TRUE(Guest().Ask([](GameDriver &) { return IsMenuPageListedOpen(HashName(Names::kMissionCompletePage)); }));
    ExpectSilence();
}

TEST_F(Together, OnlyTheHostChoosesTheDifficulty)
{
    Begin(2);
    for (const u32 who : {0u, 1u})
    {
        Hold(who, kKeyEscape, 0.05f);
        mParty->Wait(0.7f);
        for (u32 step = 0; step < 2; ++step) // to "Options"
        {
            Hold(who, kKeyDown, 0.05f);
            mParty->Wait(0.1f);
        }
        Hold(who, kKeyReturn, 0.05f);
        mParty->Wait(0.7f);
        const auto hasFocus = [](const char *widget)
        { return GetFocusedPage() && GetFocusedPage()->GetFocusedWidgetId() == HashName(widget); };
        EXPECT_TRUE(
            Get(who).Ask([=](GameDriver &) { return hasFocus(who == 0 ? "Options.Difficulty" : "Options.Game"); }));
    }
    ExpectSilence();
}

TEST_F(Together, PauseEndsWhenAllWantToGoOn)
{
    Begin(2);
    const auto isPaused = [&](u32 whom) { return Get(whom).Ask([](GameDriver &) { return IsGamePaused(); }); };
    const auto request = [&](u32 who, bool isOn)
    {
        Get(who).Do([isOn](GameDriver &) { SetLocalPauseRequest(isOn); });
        mParty->Wait(1); // a message may get lost on the way there and back
    };
    const EntityId buried = Host().Ask(BuryAttacker);
    const auto doAllSeeHimDig = [&] { return IsSeenToDig(Host(), buried) && IsSeenToDig(Guest(), buried); };
    mParty->Wait(1.5f);
    EXPECT_TRUE(doAllSeeHimDig());
    request(1, true);
    EXPECT_TRUE(isPaused(0) && isPaused(1));
    mParty->Wait(4);
    request(1, false);
    EXPECT_TRUE(isPaused(0) && isPaused(1)) << "the host hasn't said so";
    constexpr char kWhomTheyWaitFor[] = "Frontend.InGame.Pause.GetWaiting";
    for (const u32 who : {0u, 1u})
    {
        Get(who).Do([kWhomTheyWaitFor](GameDriver &game) { EXPECT_TRUE(game.Run(kWhomTheyWaitFor)); });
    }
    EXPECT_EQ(Host().TakeOutput(), "Everyone has to choose ?Resume?. Waiting for Player 1.\n"); // quotes in plain text
    EXPECT_EQ(Guest().TakeOutput(), "You are ready to resume. Waiting for Player 1.\n");
    request(0, false);
    EXPECT_TRUE(mParty->WaitUntil([&] { return !isPaused(0) && !isPaused(1); }));
    mParty->Wait(1);
    EXPECT_TRUE(doAllSeeHimDig());
    EXPECT_TRUE(Host().Ask([buried](GameDriver &)
                           { return FindActor(buried)->GetPhysicsComponent()->IsPhysicsBodyInactive(); }))
        << "he fights no sooner than he is out of the earth";
    ExpectSilence();
}

/// He once agreed to resume, when the pause was requested by a player who has since left.
TEST_F(Together, WhoWantedToEndOnePauseIsAskedAboutTheNext)
{
    Begin(3);
    const auto request = [&](u32 who, bool isOn)
    {
        Get(who).Do([isOn](GameDriver &) { SetLocalPauseRequest(isOn); });
        mParty->Wait(0.5f);
    };
    const auto isPaused = [&] { return Host().Ask([](GameDriver &) { return IsGamePaused(); }); };
    request(1, true);
    request(0, false);
    EXPECT_TRUE(isPaused());
    Get(1).Kill();
    EXPECT_TRUE(mParty->WaitUntil([&] { return !isPaused(); }));
    request(2, true);
    request(2, false);
    EXPECT_TRUE(isPaused());
    request(0, false);
    EXPECT_FALSE(isPaused());
}
}
