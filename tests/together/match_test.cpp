// Matches from start to end, with simulated players who fight as people do.

#include "core/time/frame_timer.h"
#include "data/level/shapes.h"
#include "entity/messages/message_router.h"
#include "frontend/match/match_end.h"
#include "frontend/match/scoreboard.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor_client.h"
#include "game/characters/damage_event.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/match/flags.h"
#include "game/match/match.h"
#include "game/moves/player/player_object.h"
#include "game/objects/animation_entries.h"
#include "game/objects/model_client_object.h"
#include "game/objects/trap.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "tests/together/friends.h"
#include "tests/together/rival.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace Kovra
{
namespace
{
/// A machine's view of the match.
struct Standing
{
    i32 mTeamScores[2] = {};
    u32 mPlayers = 0;
    MemberScoreBlock mScores[4]; // in the order of their ids
    i32 mTeams[4] = {};
    i32 mWinner = 0;
    bool mIsOver = false;
};

Standing GetStanding(GameDriver &)
{
    Standing standing;
    standing.mTeamScores[0] = GetTeamScore(0);
    standing.mTeamScores[1] = GetTeamScore(1);
    standing.mWinner = ComputeTeamResult();
    standing.mIsOver = IsLevelComplete();
    for (EntityId id = kHostId; id < kHostId + 4; ++id)
    {
        if (const PlayerInfoRecord *record =
                GetPlayerInfoClients().FindClassInstance(id) ? FindPlayerRecord(id) : nullptr)
        {
            standing.mScores[standing.mPlayers] = record->mScore;
            standing.mTeams[standing.mPlayers++] = record->mTeamSlot;
        }
    }
    return standing;
}
}

class Match : public Together
{
protected:
    /// first: number of players at the start. The others join later.
    void Begin(u32 count, void (*rules)(), u32 first = ~0u, const char *level = Names::kFortLevel)
    {
        mParty = std::make_unique<Party>(count, kUsualLine);
        mParty->SetRules(rules);
        const char *place = std::getenv("PLACE");
        ASSERT_TRUE(mParty->Begin(place ? place : level, first));
        for (u32 i = 0; i < count; ++i)
        {
            Get(i).Do([i](GameDriver &) { GetRival().mSeed = i + 1; });
        }
        if (std::getenv("TELLS"))
        {
            Host().Do(
                [](GameDriver &)
                {
                    static auto sShow = gShowMatchKill;
                    gShowMatchKill = [](const MatchKillPayload &kill)
                    {
                        std::printf("%.0f s: %d kills %d, %.0f m, with %x\n",
                                    double(GetMatchTimeElapsed()),
                                    kill.mKiller,
                                    kill.mVictim,
                                    double(kill.mDistance),
                                    kill.mWeapon);
                        std::fflush(stdout);
                        sShow(kill);
                    };
                });
        }
    }

    /// Lets all of them fight. Returns false if the match isn't over by then.
    bool Fight(f32 seconds)
    {
        const char *pictures = std::getenv("PICTURES");
        const u32 interval = pictures ? static_cast<u32>(std::atoi(pictures)) : 0;
        const char *fighter = std::getenv("FIGHTER");
        for (u32 frame = 0; seconds > 0; seconds -= Party::kFrameTime, ++frame)
        {
            bool isOver = true;
            for (u32 i = 0; i < mParty->GetCount(); ++i)
            {
                isOver &= Get(i).Ask(
                    [fights = !fighter || i == static_cast<u32>(std::atoi(fighter))](GameDriver &game)
                    {
                        if (fights)
                        {
                            GetRival().Step(Party::kFrameTime);
                        }
                        game.Frame(Party::kFrameTime);
                        return IsMatchEndShown();
                    });
            }
            if (isOver)
            {
                return true;
            }
            if (interval && frame % interval == interval - 1)
            {
                TakePictures(("match_" + std::to_string(frame / interval)).c_str());
            }
        }
        return false;
    }

    void ExpectSameStanding()
    {
        const Standing host = Host().Ask(GetStanding);
        for (u32 i = 1; i < mParty->GetCount(); ++i)
        {
            const Standing guest = Get(i).Ask(GetStanding);
            EXPECT_EQ(guest.mPlayers, host.mPlayers);
            EXPECT_EQ(0, std::memcmp(guest.mScores, host.mScores, sizeof(host.mScores)));
            EXPECT_EQ(0, std::memcmp(guest.mTeams, host.mTeams, sizeof(host.mTeams)));
            EXPECT_EQ(guest.mWinner, host.mWinner);
        }
    }
};

TEST_F(Match, TwoTeamsPlayToTheLastPoint)
{
    Begin(2,
          []
          {
              gGameSettings.mMode = GameMode::TeamDeathmatch;
              gGameSettings.mMatchTimeLimit = 5;
              gGameSettings.mOptions.mScoreLimit = 1;
          });
    ExpectSilence(); // the host misses nothing of the mission
    const Standing start = Host().Ask(GetStanding);
    ASSERT_EQ(start.mPlayers, 2u);
    EXPECT_NE(start.mTeams[0], start.mTeams[1]);
    const auto hasMenu = [](GameDriver &) { return IsPauseMenuShown(true); };
    Hold(1, kKeyEscape, 0.05f);
    mParty->Wait(0.7f);
    EXPECT_TRUE(Guest().Ask(hasMenu));
    EXPECT_FALSE(Host().Ask(hasMenu)) << "he plays on";
    Hold(1, kKeyEscape, 0.05f);
    mParty->Wait(0.7f);
    EXPECT_FALSE(Guest().Ask(hasMenu));
    Guest().Do([](GameDriver &game) { game.Run("Core.Restart"); });
    mParty->Wait(0.5f);
    const auto readsWish = [](GameDriver &game)
    {
        game.Run("Multiplayer.GetSpamMessageByIndex 0");
        return game.TakeOutput().find("restart") != std::string::npos;
    };
    EXPECT_TRUE(Host().Ask(readsWish));
    EXPECT_FALSE(Host().Ask([](GameDriver &) { return GetFocusedPage() != nullptr; })) << "he can defend himself";
    Guest().Do([](GameDriver &) { CloseAllMessageBoxes(); });
    ASSERT_TRUE(Fight(120));
    const Standing end = Host().Ask(GetStanding);
    EXPECT_EQ(std::max(end.mTeamScores[0], end.mTeamScores[1]), 1);
    EXPECT_NE(end.mWinner, kNoTeam);
    ExpectSameStanding();
    for (u32 i = 0; i < 2; ++i)
    {
        const u32 deaths =
            Get(i).Ask([](GameDriver &) { return GetGameStats().mCounters[static_cast<u32>(Statistic::Deaths)]; });
        EXPECT_EQ(deaths, u32(end.mScores[i].mDeaths)) << i << ": the last death counts, later ones don't";
    }
    TakePictures("match_end");
    ExpectSilence();
}

/// Only the marksman sees it. For the others, and for the hit, it makes no difference.
TEST_F(Match, GoodShotsAreFollowedIfTheHostAllowsIt)
{
    Begin(2,
          []
          {
              gGameSettings.mMode = GameMode::Deathmatch;
              gGameSettings.mMatchTimeLimit = 10;
          });
    const auto isAlive = [](GameDriver &)
    {
        const ActorClient *player = FindLocalPlayerActor();
        return player && player->IsAlive();
    };
    const auto watches = [](GameDriver &)
    {
        EXPECT_EQ(gFrameTimer.mTimeScale, 1);
        return IsBulletCamActive();
    };
    const auto shoot = [&](u32 shooter, bool isAllowed)
    {
        ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isAlive) && Guest().Ask(isAlive); }));
        mParty->Wait(kTimeToLookRound); // nobody can hurt them before
        mCharacters.clear();
        for (u32 i = 0; i < 2; ++i)
        {
            mCharacters.push_back(Get(i).Ask([](GameDriver &) { return FindLocalCharacter(); }));
            Get(i).Do([isAllowed](GameDriver &) { gGameSettings.mOptions.mBulletCam = isAllowed; });
        }
        constexpr Vector3 kStand{-20, 0, -16}; // the meadow is level for 29 metres along +z
        Put(1 - shooter, kStand + kNorth * 27, kSouth);
        Put(shooter, kStand, kNorth);
        Click(shooter, 2);
        mParty->Wait(1);
        Get(shooter).Do(
            [victim = mCharacters[1 - shooter]](GameDriver &game)
            {
                EXPECT_TRUE(game.Run("Player.Controls.BulletCams 1"));
                const Vector3 chest = FindActorClient(victim)->GetPosition() + kWorldUp * 1.25f;
                FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
                    Normalised(chest - GetCurrentView().mPosition));
            });
        mParty->Frame();
        Click(shooter);
        mParty->Wait(0.25f);
        EXPECT_FALSE(Get(1 - shooter).Ask(isAlive)) << "the hit doesn't wait for the camera";
        EXPECT_FALSE(Get(1 - shooter).Ask(watches));
        EXPECT_EQ(Get(shooter).Ask(watches), isAllowed);
        TakePictures(isAllowed ? "match_bullet" : "match_no_bullet");
    };
    shoot(1, false);
    shoot(0, true);
    mParty->Wait(2);
    EXPECT_FALSE(Host().Ask(watches));
    EXPECT_TRUE(Host().Ask([victim = mCharacters[1]](GameDriver &)
                           { return FindActorClient(victim)->GetRagdoll() != nullptr; }))
        << "he has fallen";
    shoot(1, true);
    Host().Do([shooter = mCharacters[1]](GameDriver &)
              { SendDamageEvent(MakeDamageEvent(HashName("Bullet"), shooter, 20)); });
    mParty->Wait(0.25f);
    EXPECT_LT(See(1, 1).mHealth, 90) << "nothing protects him";
    EXPECT_FALSE(Guest().Ask(watches)) << "he can defend himself";
    ExpectSilence();
}

/// The guests walk off the bank. One of them has come when the canal was full.
TEST_F(Match, GuestsDrownInTheFlood)
{
    constexpr char kSluice[] = "Sluice/Sluice_LVL01";
    Begin(
        3,
        []
        {
            gGameSettings.mMode = GameMode::TeamDeathmatch;
            gGameSettings.mMatchTimeLimit = 10;
            gGameSettings.mOptions.mScoreLimit = 0;
            gGameSettings.mOptions.mSuddenDeath = true;
            gGameSettings.mOptions.mRespawnTime = 60;
        },
        2,
        kSluice);
    for (u32 i = 0; i < 2; ++i)
    {
        Get(i).Do([](GameDriver &) { SetLevelTimer(gFrameTimer.mGameClock - 10 * 60 - 0.1f); });
    }
    mParty->Wait(17);
    ASSERT_TRUE(mParty->Join(2, kSluice));
    mParty->Wait(4); // players who have just come can't be hurt
    for (u32 i = 0; i < 3; ++i)
    {
        mCharacters.push_back(Get(i).Ask([](GameDriver &) { return FindLocalCharacter(); }));
    }
    for (const u32 guest : {1u, 2u})
    {
        Put(guest, At(5.4f, guest == 1 ? 6 : -4, 0), -kEast);
        Hold(guest, 'W', 0.7f);
    }
    mParty->Wait(6);
    for (const u32 viewer : {0u, 1u, 2u})
    {
        EXPECT_GT(See(viewer, 0).mHealth, 0);
        EXPECT_LE(See(viewer, 1).mHealth, 0) << viewer;
        EXPECT_LE(See(viewer, 2).mHealth, 0) << viewer;
    }
    ExpectSilence();
}

TEST_F(Match, GuestsSeeALoweredBridgeWhereItIs)
{
    constexpr EntityId kLeaf = 2406;
    Begin(
        2, [] { gGameSettings.mMode = GameMode::TeamDeathmatch; }, 2, "Sluice/Sluice_LVL01");
    mCharacters.push_back(Host().Ask([](GameDriver &) { return FindLocalCharacter(); }));
    Put(0, At(-6.3f, -2.5f, 0), kEast);
    const auto getSlope = [](GameDriver &) { return FindModelClientObject(kLeaf)->GetOrientation().GetForward().y; };
    for (const f32 slope : {-0.978f, 0.0f})
    {
        Hold(0, 'E', 0.05f);
        mParty->Wait(6);
        EXPECT_NEAR(Host().Ask(getSlope), slope, 0.01f);
        EXPECT_NEAR(Guest().Ask(getSlope), slope, 0.01f);
    }
}

TEST_F(Match, DISABLED_WhoHasGoneAwayIsPutOut)
{
    Begin(3, [] { gGameSettings.mMode = GameMode::TeamDeathmatch; });
    Hold(1, kKeyEscape, 0.1f);
    mParty->Wait(1);
    Get(1).Do([](GameDriver &) { GetLocalPlayer()->mController.mAwayTime = 149.9f; });
    Get(2).Do([](GameDriver &) { GetLocalPlayer()->mController.mAwayTime = 179; });
    Host().Do([](GameDriver &) { FindActor(FindPlayerCharacter(kHostId + 2))->Kill(); }); // he is a good target
    mParty->Wait(0.5f);
    EXPECT_EQ(Host().Ask(GetStanding).mPlayers, 3u);
    mParty->Wait(3);
    EXPECT_EQ(Host().Ask(GetStanding).mPlayers, 2u);
    EXPECT_EQ(Get(1).Ask(GetStanding).mPlayers, 2u);
    EXPECT_NE(Get(2).TakeOutput(), "") << "he reads why";

    // Another one is in the pause menu, where he is warned, and moves the mouse.
    const auto isWarned = [](GameDriver &)
    { return GetFirstMessageBox() && GetFirstMessageBox()->mTextKey == HashName("Match.Away"); };
    EXPECT_TRUE(Get(1).Ask(isWarned));
    Get(1).Do([](GameDriver &game) { game.MoveMouse(20, 0); });
    mParty->Wait(0.5f);
    EXPECT_LT(Get(1).Ask([](GameDriver &) { return GetLocalPlayer()->mController.mAwayTime; }), 1);
    Hold(1, kKeyReturn, 0.1f);
    mParty->Wait(1);
    Hold(1, kKeyEscape, 0.1f);
    mParty->Wait(1);

    // While he writes, he sees the prompt, and no message box covers his line.
    const auto becomeNearlyAway = [](GameDriver &) { GetLocalPlayer()->mController.mAwayTime = 149.9f; };
    Hold(1, 'T', 0.1f);
    Get(1).Do(becomeNearlyAway);
    mParty->Wait(1);
    EXPECT_TRUE(Get(1).Ask([](GameDriver &) { return IsMenuPageOpen(kChatEntryPage); }));
    EXPECT_FALSE(Get(1).Ask(isWarned));
    Hold(1, kKeyEscape, 0.1f);
    mParty->Wait(1);

    // The results of the match replace the warning.
    Hold(1, kKeyEscape, 0.1f);
    mParty->Wait(1);
    Get(1).Do(becomeNearlyAway);
    mParty->Wait(0.5f);
    EXPECT_TRUE(Get(1).Ask(isWarned));
    Host().Do(
        [](GameDriver &)
        {
            EntityMessage *message = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mKind = 1});
            message->mAddress = ToGameSystem;
            PostEntityMessage(message);
        });
    EXPECT_TRUE(mParty->WaitUntil([this] { return Get(1).Ask([](GameDriver &) { return IsMatchEndShown(); }); }));
    mParty->Wait(0.5f);
    EXPECT_FALSE(Get(1).Ask(isWarned));
}

/// Chosen in the pause menu, while the others play on. He has the weapons from his next life on.
TEST_F(Match, DISABLED_WeaponsAreChosenForTheNextLife)
{
    Begin(2,
          []
          {
              gGameSettings.mMode = GameMode::Deathmatch;
              gGameSettings.mMatchTimeLimit = 5;
          });
    const auto press = [this](u32 key, u32 times = 1)
    {
        for (; times > 0; --times)
        {
            Hold(1, key, 0.05f);
            mParty->Wait(0.3f);
        }
    };
    press(kKeyEscape);
    mParty->Wait(1);
    TakePictures("match_pause");
    press(kKeyDown, 5);
    press(kKeyReturn);
    mParty->Wait(1);
    press(kKeyDown, 2);
    press(kKeyRight, 2);
    TakePictures("match_weapons");
    press(kKeyEscape, 2);
    const auto hasShotgun = [](GameDriver &)
    {
        const ActorClient *player = FindLocalPlayerActor();
        return player && player->IsAlive() && player->mItems.FindItem(kWeaponGroup, HashName("shotgun"));
    };
    EXPECT_FALSE(Guest().Ask(hasShotgun));
    const EntityId character = Guest().Ask([](GameDriver &) { return FindLocalCharacter(); });
    Host().Do([character](GameDriver &) { FindActor(character)->Kill(); });
    EXPECT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(hasShotgun); }));
    ExpectSilence();
}

/// A guest takes a flag, and lays a mine that stays after his death.
TEST_F(Match, DISABLED_FlagsAreSeenAndMinesKeepTheirOwner)
{
    constexpr EntityId kGuest = kHostId + 1;
    Begin(
        3,
        []
        {
            gGameSettings.mMode = GameMode::KeepTheFlag;
            gGameSettings.mMatchTimeLimit = 5;
        },
        2);
    const auto put = [this](EntityId player, const Vector3 &place)
    {
        Host().Do([player, place](GameDriver &)
                  { gLogicHooks.mPlaceObject(FindPlayerCharacter(player), place, MatrixFromDirection(kSouth)); });
        mParty->Wait(0.5f);
    };
    const Vector3 red = Host().Ask(
        [](GameDriver &)
        {
            Vector3 place;
            return GetTeamBase(0, place) ? place : Vector3();
        });
    put(kGuest, red);
    const auto seesFlag = [](GameDriver &)
    {
        ActorClient *carrier = FindActorClient(FindPlayerCharacter(kGuest));
        return carrier && carrier->GetAnimationEntries()->IsPlaying(kFlagPickups[0]);
    };
    EXPECT_TRUE(Host().Ask(seesFlag));
    EXPECT_TRUE(Guest().Ask(seesFlag));
    put(kGuest, kYard + kNorth * 5);
    put(kHostId, kYard);
    Host().Do([](GameDriver &) { FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(kNorth); });
    mParty->Wait(0.5f);
    TakePictures("match_flag");
    ASSERT_TRUE(mParty->Join(2, Names::kFortLevel));
    mParty->Wait(0.5f);
    EXPECT_TRUE(Get(2).Ask(seesFlag)) << "who comes late";

    const auto isAlive = [](GameDriver &)
    {
        const ActorClient *player = FindLocalPlayerActor();
        return player && player->IsAlive();
    };
    // The carrier dies beside the defender, who touches the flag at once.
    put(kHostId, kYard + kNorth * 5);
    Host().Do([](GameDriver &) { FindActor(FindPlayerCharacter(kGuest))->Kill(); });
    const auto reads = [](GameDriver &game)
    {
        game.TakeOutput();
        game.Run("DV2.HUD.RenderGameModesNotifications");
        return game.TakeOutput() == "The red flag is back at its base.\n";
    };
    EXPECT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(reads); }));
    ASSERT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(isAlive); }));
    mParty->Wait(3);

    const Vector3 mine = kYard + kEast * 4;
    Host().Do(
        [mine](GameDriver &)
        {
            Actor &placer = *FindActor(FindPlayerCharacter(kGuest));
            ChangeInventoryItem(placer.mItems, kItemGroup, HashName("mine"), 1);
            ASSERT_TRUE(PlaceExplosive({.mPosition = mine, .mItem = HashName("mine")}, placer));
            placer.Kill();
        });
    mParty->Wait(1);
    ASSERT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(isAlive); }));
    mParty->Wait(3);
    put(kHostId, mine);
    EXPECT_FALSE(Host().Ask(isAlive));
    mParty->Wait(0.3f);
    for (Program *program : {&Host(), &Guest()})
    {
        EXPECT_EQ(program->Ask([](GameDriver &) { return i32(FindPlayerRecord(kGuest)->mScore.mKills); }), 1);
    }
    ExpectSilence();
}

/// MODE=CTF PLACE=Sluice/Sluice_LVL01 PLAYERS=4 MINUTES=2 TELLS=1 PICTURES=150 shows a whole match, with a picture
/// every 5 seconds. With FIGHTER=1 the host only stands there, with 0 the guests.
TEST_F(Match, DISABLED_Whole)
{
    const char *players = std::getenv("PLAYERS");
    Begin(players ? static_cast<u32>(std::atoi(players)) : 2,
          []
          {
              const char *mode = std::getenv("MODE");
              gGameSettings.mMode = !mode             ? GameMode::TeamDeathmatch
                                    : std::atoi(mode) ? static_cast<GameMode>(std::atoi(mode)) // no list has it
                                                      : ParseGameTypeName(mode);
              const char *minutes = std::getenv("MINUTES");
              gGameSettings.mMatchTimeLimit = minutes ? static_cast<u32>(std::atoi(minutes)) : 4;
              gGameSettings.mOptions.mScoreLimit = IsDistanceKingGameType(gGameSettings.mMode) ? 150 : 3;
          });
    ASSERT_TRUE(Fight(300));
    ExpectSameStanding();
    const Standing end = Host().Ask(GetStanding);
    std::printf("Teams: %d and %d. Players:", end.mTeamScores[0], end.mTeamScores[1]);
    for (u32 i = 0; i < end.mPlayers; ++i)
    {
        std::printf(" %d", end.mScores[i].mScore);
    }
    std::printf("\n");
    TakePictures("match_end");
    ExpectSilence();
}
}
