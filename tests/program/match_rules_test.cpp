// The rules of matches, played on one machine. The second player stands there and does nothing by himself.

#include "core/time/frame_timer.h"
#include "data/characters/character_names.h"
#include "data/fort/fort_plan.h"
#include "data/fort/land.h"
#include "effects/world/affectors.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_lists.h"
#include "flow/app_state.h"
#include "flow/level_states.h"
#include "frontend/hud/match_notices.h"
#include "frontend/match/match_end.h"
#include "frontend/match/mode_notices.h"
#include "frontend/screens/confirm_box.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/game_statistics.h"
#include "game/characters/loadout.h"
#include "game/characters/match_score.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/match/flags.h"
#include "game/match/match.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "game/objects/animation_entries.h"
#include "game/objects/controlled_zone.h"
#include "game/objects/pickup.h"
#include "game/objects/trap.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_types.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/shot_trails.h"
#include "gui/gui.h"
#include "physics/collision/ray_cast.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/screen_fade.h"
#include "play/selected_level.h"
#include "tests/program/fort_people.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"
#include "tests/support/made_up_lobby.h"
#include "tests/support/thread_time.h"

#include <functional>

namespace Kovra
{
namespace
{
constexpr EntityId kOther = kHostId + 1; // the second player
constexpr char kNotice[] = "DV2.HUD.RenderGameModesNotifications";

class MatchRules : public testing::Test
{
protected:
    void Begin(GameMode mode, i32 scoreLimit)
    {
        ASSERT_TRUE(mGame.ReachFrontEnd());
        gGameSettings.mIsCampaign = false;
        gGameSettings.mMode = mode;
        gGameSettings.mMatchTimeLimit = 2;
        ApplyGameModeFlags();
        gGameSettings.mOptions.mScoreLimit = scoreLimit;
        gGameSettings.mOptions.mWarmupTime = mWarmupTime;
        gGameSettings.mOptions.mWindStrength = mWindStrength;
        gIsFlyCameraOn = true; // from a mission: a match takes it off
        SelectLevel(std::string("Envs/").append(Names::kFortLevel).append(".pc").c_str());
        RequestApplicationState(ApplicationState::InLevel);
        ASSERT_TRUE(mGame.ReachPlay());
        ASSERT_TRUE(SpawnPlayer(kOther));
        mGame.Wait(0.2f);
    }

    static Actor &Get(EntityId player) { return *FindActor(FindPlayerCharacter(player)); }
    static Actor &GetOwn() { return Get(kHostId); }
    static const MemberScoreBlock &GetScore(EntityId player) { return FindPlayerRecord(player)->mScore; }
    static u8 Count(EntityId player, ModeCounter counter) { return GetScore(player).mOfModes[u32(counter)]; }

    void Put(EntityId player, const Vector3 &place)
    {
        gLogicHooks.mPlaceObject(Get(player).GetId(), place, {});
        mGame.Wait(0.3f, GameDriver::kFrameTime);
    }

    /// Gives the player a new character with full equipment.
    void Renew(EntityId player)
    {
        RemovePlayerCharacter(Get(player));
        mGame.Wait(0.05f);
        SpawnPlayer(player); // unless he has come back by himself
        mGame.Wait(0.1f);
        ASSERT_GT(Get(player).GetHealth(), 0);
    }

    void Kill(EntityId victim, EntityId killer)
    {
        Get(victim).mDowned.mProtectionTime = 0; // he has just come
        SendDamageEvent(MakeDamageEvent(HashName("Bullet"), Get(victim).GetId(), 500, Get(killer).GetId()));
        mGame.Wait(0.3f, GameDriver::kFrameTime);
        EXPECT_LE(Get(victim).GetHealth(), 0);
    }

    /// Lays a mine of this machine's player.
    static EntityId LayMine(const Vector3 &place)
    {
        ChangeInventoryItem(GetOwn().mItems, kItemGroup, HashName("mine"), 1);
        const Trap *mine = PlaceExplosive({.mPosition = place, .mItem = HashName("mine")}, GetOwn());
        EXPECT_TRUE(mine);
        return mine ? mine->GetId() : kNoEntity;
    }

    static void Leave(EntityId player)
    {
        RemovePlayerCharacter(Get(player));
        DestroyEntityAndNotify(*GetPlayerInfos().FindClassInstance(player));
    }

    /// Returns a pickup of this kind on this machine.
    static const PickupObjectClient *Find(PickupKind kind, u32 team)
    {
        for (const PickupObjectClient *pickup : GetPickupClients())
        {
            const PickupContent &content = pickup->GetContent();
            if (content.mKind == kind && content.mTeam == team && !pickup->IsTaken())
            {
                return pickup;
            }
        }
        return nullptr;
    }

    std::string Ask(const char *command)
    {
        mGame.TakeOutput();
        mGame.Run(command);
        return mGame.TakeOutput();
    }

    void LeaveByThePage(const char *result)
    {
        EXPECT_TRUE(mGame.WaitUntil(IsMatchEndShown));
        EXPECT_EQ(Ask("Dravik2.Multiplayer.Pop.LocalWinLoseState"), result);
        mGame.Run("Dravik2.Multiplayer.MatchEndTimeOutSkip");
        EXPECT_TRUE(mGame.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
    }

    i32 mWarmupTime = 0; // seconds
    i32 mWindStrength = -1;
    static GameOptions GetOptions()
    {
        GameOptions options = kWithPictures;
        const char *shape = std::getenv("SHAPE"); // as in OnlinePages.DISABLED_Look
        std::sscanf(shape ? shape : "", "%dx%d", &options.mWidth, &options.mHeight);
        const char *language = std::getenv("LANGUAGE");
        options.mArguments = language ? std::string("-language=") + language : "";
        return options;
    }

    GameDriver mGame{GetOptions()};
};
}

TEST_F(MatchRules, FlagsAreTakenDroppedAndBroughtHome)
{
    Begin(GameMode::KeepTheFlag, 1);
    EXPECT_EQ(GetPlayerTeam(kHostId), 0);
    EXPECT_EQ(GetPlayerTeam(kOther), 1);
    EXPECT_EQ(CountLivingEnemies(), 0u) << "the dead of the mission";
    Vector3 red, blue;
    ASSERT_TRUE(GetTeamBase(0, red) && GetTeamBase(1, blue));
    EXPECT_LT(Length3(GetOwn().GetPosition() - red), Length3(GetOwn().GetPosition() - blue)) << "he begins at his base";
    EXPECT_LT(Length3(Get(kOther).GetPosition() - blue), Length3(Get(kOther).GetPosition() - red));
    ASSERT_TRUE(Find(PickupKind::Flag, 0) && Find(PickupKind::Flag, 1));
    EXPECT_TRUE(Find(PickupKind::Flag, 1)->GetContent().mIsAtHome);

    Put(kHostId, blue);
    EXPECT_TRUE(FindLocalPlayerActor()->mFlags.mCarriesFlag);
    EXPECT_TRUE(FindLocalPlayerActor()->GetAnimationEntries()->IsPlaying(kFlagPickups[1])) << "on his back";
    EXPECT_FALSE(Find(PickupKind::Flag, 1));
    const Vector3 way = blue + Vector3{2.5f, 0, 0};
    Put(kHostId, way);
    Kill(kHostId, kOther);
    ASSERT_TRUE(Find(PickupKind::Flag, 1)) << "it lies where he has fallen";
    EXPECT_FALSE(Find(PickupKind::Flag, 1)->GetContent().mIsAtHome);
    Put(kOther, way);
    ASSERT_TRUE(Find(PickupKind::Flag, 1));
    EXPECT_TRUE(Find(PickupKind::Flag, 1)->GetContent().mIsAtHome) << "its own team has touched it";
    EXPECT_EQ(Count(kOther, ModeCounter::FlagsReturned), 1);

    EXPECT_TRUE(mGame.WaitUntil([] { return GetOwn().GetHealth() > 0; })) << "he comes back by himself";
    EXPECT_LT(Length3(GetOwn().GetPosition() - red), 25);
    Put(kHostId, blue);
    Put(kHostId, red);
    EXPECT_EQ(GetTeamScore(0), 1);
    EXPECT_EQ(GetTeamScore(1), 0);
    EXPECT_EQ(Count(kHostId, ModeCounter::FlagsCaptured), 1);
    EXPECT_EQ(GetLevelResult().mOutcome, u32(GameOutcome::ScoreReached));
    LeaveByThePage("Victory\n");
}

TEST_F(MatchRules, TagsCountWhenTheyAreBroughtHome)
{
    Begin(GameMode::TeamTagHarvest, 0);
    Vector3 red;
    ASSERT_TRUE(GetTeamBase(0, red));
    const Vector3 place = red + Vector3{4, 0, 0};
    Put(kOther, place);
    FindPlayerRecord(kOther)->mScore.mOfModes[u32(ModeCounter::TagsInHand)] = 3;
    Kill(kOther, kHostId);
    EXPECT_EQ(GetTeamScore(0), 0) << "the kill alone is worth nothing";
    ASSERT_TRUE(Find(PickupKind::Tag, 1));
    EXPECT_NE(Find(PickupKind::Tag, 1)->GetMarker(), kNoEffect) << "nobody finds it under the body";
    Put(kHostId, place);
    EXPECT_EQ(Count(kHostId, ModeCounter::TagsInHand), 3);
    ASSERT_TRUE(Find(PickupKind::Tag, 1)) << "his own is left";
    EXPECT_EQ(Find(PickupKind::Tag, 1)->GetContent().mQuantity, 1);
    Put(kHostId, red);
    EXPECT_EQ(Count(kHostId, ModeCounter::TagsInHand), 0);
    EXPECT_EQ(GetTeamScore(0), 3);
    Put(kHostId, place);
    EXPECT_FALSE(Find(PickupKind::Tag, 1));
    Put(kHostId, red);
    EXPECT_EQ(GetTeamScore(0), 4);

    // Two players against none: he may change teams, and respawns there. That works once.
    EXPECT_LE(Get(kOther).GetHealth(), 0);
    FindPlayerRecord(kOther)->mTeamSlot = 0;
    mGame.Wait(0.1f);
    EXPECT_EQ(Ask("DV2.HUD.DisplayDiedNotification"), "DV2.HUD.DisplayDiedNotification: false\n")
        << "he was no friend when he fell";
    FindPlayerRecord(kHostId)->mScore.mOfModes[u32(ModeCounter::TagsInHand)] = 2;
    EXPECT_TRUE(CanChangeTeam(kHostId));
    const EntityId mine = LayMine(place);
    AskForOtherTeam();
    mGame.Wait(0.2f);
    EXPECT_FALSE(FindEntity(mine)) << "his friends would walk into it";
    EXPECT_EQ(GetPlayerTeam(kHostId), 1);
    EXPECT_EQ(Count(kHostId, ModeCounter::TagsInHand), 0) << "they were taken from those for whom he plays now";
    ASSERT_TRUE(Find(PickupKind::Tag, 0));
    EXPECT_EQ(Find(PickupKind::Tag, 0)->GetContent().mQuantity, 2);
    EXPECT_FALSE(CanChangeTeam(kHostId));
    EXPECT_LE(GetOwn().GetHealth(), 0) << "it doesn't save him from his rivals";
    EXPECT_TRUE(mGame.WaitUntil([] { return GetOwn().GetHealth() > 0; }));
    EXPECT_GT(Length3(GetOwn().GetPosition() - red), 30);

    SetLevelTimer(gFrameTimer.mGameClock - 119); // it has gone on for long
    mGame.Wait(1.5f);
    EXPECT_EQ(GetLevelResult().mOutcome, u32(GameOutcome::TimeIsUp));
    LeaveByThePage("Defeat\n");
}

TEST_F(MatchRules, KillsCountOnTheCareerPage)
{
    Begin(GameMode::TeamDeathmatch, 1);
    Kill(kOther, kHostId);
    Kill(kHostId, kOther); // too late
    LeaveByThePage("Victory\n");
    ASSERT_TRUE(mGame.ReachFrontEnd() && OpenMenuPage(HashName("Career")));
    mGame.Wait(1);
    std::vector<std::u16string> texts;
    VisitObjects(*GetFocusedPage(),
                 [&](GUIObject &object)
                 {
                     const TextElement *text = AsText(&object);
                     const char16_t *shown = text ? text->GetShownText() : nullptr;
                     texts.emplace_back(shown ? shown : u"");
                 });
    for (const auto &[statistic, value] : {std::pair(u"Enemies killed", u"1"), {u"Deaths", u"0"}})
    {
        const auto name = std::find(texts.begin(), texts.end(), statistic);
        ASSERT_LT(name + 1 - texts.begin(), i64(texts.size()));
        EXPECT_EQ(name[1], value);
    }
}

/// Beyond the border, where only loose things get, nobody could take them.
TEST_F(MatchRules, TagsStayWhereSomebodyCanTakeThem)
{
    constexpr f32 kBorder = kFortGround.x.mMax + 7, kNorth = -40; // metres
    Begin(GameMode::TeamTagHarvest, 0);
    const f32 x = kBorder - 1;
    Put(kOther, Vector3{x, -GetFortLand().mGetHeight(x, kNorth), kNorth} + kWorldUp * 0.3f);
    Kill(kOther, kHostId);
    const PickupObjectClient *tag = Find(PickupKind::Tag, 1);
    ASSERT_TRUE(tag);
    PhysicsComponent *body = FindPhysicalObject(tag->GetId())->GetPhysicsComponent();
    body->SetPhysicsComponentVelocities({8, 0, 0}, {});
    body->WakeComponentBody();
    mGame.Wait(1);
    EXPECT_LT(body->GetPhysicsBodyPosition().x, kBorder);
}

/// One start for all of these modes: a mode begins when its objects are placed.
TEST_F(MatchRules, TurnsZonesSuddenDeathAndBalance)
{
    Begin(GameMode::AttackDefend, 0);
    gGameSettings.mMatchTimeLimit = 0;
    const u32 defended = Find(PickupKind::Flag, 0) ? 0 : 1;
    ASSERT_TRUE(Find(PickupKind::Flag, defended));
    EXPECT_FALSE(Find(PickupKind::Flag, 1 - defended)) << "one at a time";
    Vector3 bases[2];
    ASSERT_TRUE(GetTeamBase(0, bases[0]) && GetTeamBase(1, bases[1]));
    const EntityId attacker = defended == 0 ? kOther : kHostId;
    Put(attacker, bases[defended]);
    EXPECT_TRUE(Get(attacker).mFlags.mCarriesFlag);
    DropFlagOf(Get(attacker));
    Put(attacker, bases[defended] + Vector3{9, 0, 0});
    mGame.Wait(1);
    EXPECT_EQ(Ask("DV2.HUD.RenderObjectiveTimer"), "00:03\n") << "until it goes home";
    EXPECT_NE(Ask("DV2.HUD.RenderObjectiveTimerReason").find("return"), std::string::npos);
    Put(attacker, bases[defended]);
    EXPECT_TRUE(Get(attacker).mFlags.mCarriesFlag);
    mGame.Wait(9);
    EXPECT_EQ(GetTeamScore(1 - defended), 0);
    EXPECT_NE(Ask("DV2.HUD.RenderObjectiveTimerReason").find("flag"), std::string::npos);
    mGame.Wait(1.5f);
    EXPECT_EQ(GetTeamScore(1 - defended), 1) << "he has held it";
    EXPECT_FALSE(Get(attacker).mFlags.mCarriesFlag);
    for (const bool carries : {true, false}) // guests may hear of the point first
    {
        Get(attacker).mFlags.mCarriesFlag = carries;
        Get(attacker).SendState();
        mGame.Wait(0.05f);
    }
    mGame.Wait(0.8f);
    EXPECT_EQ(Ask("DV2.HUD.ObjectiveIsTimed"), "0\n") << "nobody has a flag between the turns";
    const auto waits = []
    { return gRespawnDisplay.mShowsTimer && GetLocalPlayer()->mController.IsActionBlocked(PlayerAction::FireWeapon); };
    EXPECT_TRUE(waits());
    Put(kHostId + kOther - attacker, bases[1 - defended]);
    mGame.Wait(3.6f);
    ASSERT_TRUE(Find(PickupKind::Flag, 1 - defended)) << "the others' turn, and nobody can wait for the flag";
    EXPECT_TRUE(IsScreenFadeActive());
    EXPECT_FALSE(waits());
    EXPECT_TRUE(mGame.WaitUntil([this] { return Ask(kNotice).find("flag") != std::string::npos; })) << "what to do";
    gGameSettings.mFlags.mDefenceTime = 1;
    mGame.Wait(0.2f);
    gGameSettings.mFlags = {};
    EXPECT_EQ(GetTeamScore(1 - defended), 2) << "defended for long enough";
    ResetMatchNotices();
    ResetModeNotices(); // as for a player who has just joined
    mGame.Wait(1.2f);
    EXPECT_EQ(Ask(kNotice), "\n") << "that was before";
    EXPECT_TRUE(waits()) << "he has come between two turns";

    gGameSettings.mMode = GameMode::Domination;
    gGameSettings.mDomination.mCaptureTime = 1;
    PlaceMatchThings();
    const auto ownsZone = [](i32 team)
    {
        u32 count = 0;
        for (const ClientObject *object : WalkClientObjects())
        {
            count += object->GetClassId() == ControlledZone::kClass &&
                     static_cast<const ControlledZoneClient *>(object)->GetOwner() == team;
        }
        return count;
    };
    const i32 before = GetTeamScore(0);
    EXPECT_EQ(ownsZone(kNoTeam), 3u);
    Put(kOther, bases[0]);
    Put(kHostId, bases[0]);
    mGame.Wait(2);
    EXPECT_EQ(GetTeamScore(0), before) << "who isn't alone takes nothing";
    Put(kOther, bases[0] + Vector3{9, 0, 0});
    mGame.Wait(3.3f);
    EXPECT_GE(GetTeamScore(0), before + 2);
    EXPECT_EQ(ownsZone(0), 1u);
    ResetMatchNotices();
    ResetModeNotices(); // as for a player who has just joined
    mGame.Wait(1.2f);
    EXPECT_EQ(Ask(kNotice), "\n") << "the zone was taken earlier";
    EXPECT_EQ(Ask("DV2.HUD.ObjectiveIsTimed"), "0\n");
    for (BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() == ControlledZone::kClass)
        {
            static_cast<ControlledZone *>(entity)->SetOwner(0);
        }
    }
    mGame.Wait(1);
    EXPECT_EQ(Ask("DV2.HUD.RenderObjectiveTimer"), "00:19\n") << "until he has won";
    EXPECT_EQ(Ask("DV2.HUD.RenderObjectiveTimerReason").substr(0, 8), "Hold all");

    gGameSettings.mMode = GameMode::TeamDistanceKing;
    PlaceMatchThings();
    const i32 farBefore = GetTeamScore(0);
    Get(kOther).mDowned.mProtectionTime = 0;
    DamageEvent shot = MakeDamageEvent(HashName("Bullet"), Get(kOther).GetId(), 500, GetOwn().GetId());
    shot.mIsScoped = true;
    shot.mDistance = 10;
    SendDamageEvent(shot);
    mGame.Wait(0.3f);
    EXPECT_GE(GetTeamScore(0), farBefore + 10) << "its metres";
    EXPECT_GE(GetScore(kHostId).mLongestShot, 100u);

    gGameSettings.mMode = GameMode::RifleVersusMachineGun;
    const auto hasRifle = [](EntityId player)
    { return Get(player).FindClient()->GetInventoryWeapon(WeaponPlace::kRifle) != nullptr; };
    gGameSettings.mOptions.mSniperRifles = false; // the match is about one
    for (const i32 side : {1, 0})
    {
        Get(kOther).Kill();
        FindPlayerRecord(kOther)->mTeamSlot = FindPlayerRecord(kOther)->mSide = side;
        ASSERT_TRUE(SpawnPlayer(kOther));
        mGame.Wait(0.3f);
        EXPECT_EQ(hasRifle(kOther), side == 1) << "one against machine guns";
    }
    FindPlayerRecord(kHostId)->mTeamSlot = FindPlayerRecord(kHostId)->mSide = 1;
    const EntityId mine = LayMine(GetOwn().GetPosition());
    Kill(kHostId, kOther);
    EXPECT_EQ(GetPlayerTeam(kOther), 1) << "he has taken the rifleman's place";
    EXPECT_FALSE(FindEntity(mine)) << "its owner's new friends would walk into it";
    ASSERT_TRUE(SpawnPlayer(kOther));
    for (const EntityId player : {kOther + 1, kOther + 2})
    {
        ASSERT_TRUE(SpawnPlayer(player));
        EXPECT_EQ(GetPlayerTeam(player), 0) << "there is only one rifle";
    }
    FindPlayerRecord(kOther)->mTeamSlot = FindPlayerRecord(kOther)->mSide = 0; // as if he had left
    mGame.Wait(10.5f);
    EXPECT_EQ(CountTeamMembers(1), 1u) << "somebody else gets it";
    for (const EntityId player : {kHostId, kOther, kOther + 1, kOther + 2})
    {
        FindPlayerRecord(player)->mTeamSlot = player == kHostId ? 0 : kNoTeam;
    }
    mGame.Wait(10.5f);
    EXPECT_EQ(CountTeamMembers(0), 1u) << "who is alone isn't taken out of his game";

    // With a draw, the match goes on until somebody leads.
    gGameSettings.mMode = GameMode::TeamDeathmatch;
    gGameSettings.mOptions.mSuddenDeath = true;
    PlaceMatchThings();
    for (const EntityId player : {kHostId, kOther, kOther + 1, kOther + 2})
    {
        FindPlayerRecord(player)->mScore = {};
        FindPlayerRecord(player)->mTeamSlot = FindPlayerRecord(player)->mSide = player == kHostId;
    }
    mGame.Wait(10.5f);
    EXPECT_EQ(CountTeamMembers(0), 3u) << "nobody is taken out of a fight";
    Get(kOther + 1).Kill();
    mGame.Wait(0.2f);
    EXPECT_EQ(GetPlayerTeam(kOther + 1), 1) << "he plays for the others now";
    EXPECT_EQ(CountTeamMembers(0), 2u);
    gGameSettings.mMatchTimeLimit = 2;
    SetLevelTimer(gFrameTimer.mGameClock - 121);
    mGame.Wait(1);
    EXPECT_FALSE(IsLevelComplete());
    EXPECT_GT(GetSuddenDeathEnd(), gFrameTimer.mGameClock);
    EXPECT_EQ(Ask("DV2.HUD.IsInSuddenDeathMode"), "1\n");
    const std::string left = Ask("DV2.HUD.RenderSuddenDeathTimer");
    EXPECT_TRUE(left == "00:28\n" || left == "00:27\n") << left;
    EXPECT_EQ(Ask("DV2.HUD.RenderSuddenDeathText").substr(0, 4), "Sudd");
    mGame.TakePicture("match_sudden_death");
    Kill(kOther, kHostId);
    EXPECT_TRUE(IsLevelComplete());
    EXPECT_EQ(Ask("Dravik2.Multiplayer.MatchEndResultsMessage"), "Sudden death decided the match.\n");
}

/// Warm-up, and what goes wrong in matches.
TEST_F(MatchRules, GoOnWhateverHappens)
{
    mWarmupTime = 6;
    Begin(GameMode::KeepTheFlag, 0);
    gGameSettings.mMatchTimeLimit = 0;
    const Vector3 start = GetOwn().GetPosition();
    mGame.HoldKey('W', 0.5f);
    EXPECT_LT(Length3(GetOwn().GetPosition() - start), 0.1f) << "not yet";
    EXPECT_EQ(Ask("Dravik2.MP.IsWarmup"), "1\n");
    mGame.TakePicture("match_warmup");
    Vector3 red, blue;
    ASSERT_TRUE(GetTeamBase(0, red) && GetTeamBase(1, blue));
    EXPECT_TRUE(mGame.WaitUntil([] { return !IsMatchTimeRemaining(); }));
    mGame.HoldKey('W', 0.5f);
    EXPECT_GT(Length3(GetOwn().GetPosition() - start), 0.3f);

    // Nobody can see more than his rivals.
    const std::string other = std::to_string(FindPlayerCharacter(kOther));
    mGame.Run("Network.Chat.OutgoingMessage \"/Player.RemoteCam " + other + "\"");
    mGame.Run("Dravik2.Chat.SubmitChatText");
    EXPECT_FALSE(FindLocalPlayerActor()->GetCharacterCamera()->mIsSpectating);
    mGame.Run("Player.FlyCam 1");
    mGame.Wait(0.1f);
    EXPECT_FALSE(gIsFlyCameraOn);
    mGame.Run("Match.ScoreLimit 1");
    EXPECT_EQ(gGameSettings.mOptions.mScoreLimit, 0) << "he would have won with the next point";

    // Out of the world with a flag
    Put(kHostId, blue);
    EXPECT_TRUE(Get(kHostId).mFlags.mCarriesFlag);
    gLogicHooks.mPlaceObject(GetOwn().GetId(), blue + kWorldUp * -300, {});
    const auto isFlagAtHome = []
    { return Find(PickupKind::Flag, 1) && Find(PickupKind::Flag, 1)->GetContent().mIsAtHome; };
    EXPECT_TRUE(mGame.WaitUntil(isFlagAtHome)) << "somebody must be able to reach it";
    EXPECT_TRUE(mGame.WaitUntil([] { return GetOwn().GetHealth() > 0 && !GetOwn().mFlags.mCarriesFlag; }));

    // The flag's carrier leaves the game. The flag lies where he was.
    const EntityId third = kOther + 1, late = third + 1;
    ASSERT_TRUE(SpawnPlayer(third)); // or the match would be over
    ASSERT_EQ(GetPlayerTeam(third), 0);
    Put(kOther, red);
    ASSERT_TRUE(Get(kOther).mFlags.mCarriesFlag);
    const Vector3 way = blue + Vector3{4, 0, 0}; // none of his rivals is there
    Put(kOther, way);
    Leave(kOther);
    mGame.Wait(0.5f);
    ASSERT_TRUE(Find(PickupKind::Flag, 0));
    EXPECT_LT(Length3(Find(PickupKind::Flag, 0)->GetPosition() - way), 2);
    EXPECT_FALSE(IsLevelComplete());

    // Players who join late play for their team's score.
    AddTeamPoints(1, 5);
    ASSERT_TRUE(SpawnPlayer(late));
    ASSERT_EQ(GetPlayerTeam(late), 1);
    AddMatchPoints(*FindPlayerRecord(late), 1);
    EXPECT_EQ(GetTeamScore(1), 6);

    // He changes teams while he is dead.
    Kill(kHostId, late);
    EXPECT_TRUE(GetLocalPlayer()->mCamera.IsWatching());
    AskForOtherTeam();
    mGame.Wait(0.5f);
    EXPECT_EQ(GetPlayerTeam(kHostId), 1);
    EXPECT_LE(GetOwn().GetHealth(), 0);
    EXPECT_TRUE(mGame.WaitUntil([] { return GetOwn().GetHealth() > 0; }));
    EXPECT_EQ(GetOwn().GetActorTeam(), 1);
    EXPECT_LT(Length3(GetOwn().GetPosition() - blue), Length3(GetOwn().GetPosition() - red));

    // The match ends while he is dead and a page is open.
    gGameSettings.mOptions.mDeathCam = false;
    Kill(kHostId, third);
    EXPECT_FALSE(GetLocalPlayer()->mCamera.IsWatching());
    mGame.PressKey(kKeyEscape);
    mGame.Wait(0.5f);
    EXPECT_TRUE(IsPauseMenuShown(true));
    ShowConfirmBox(Names::kLeaveQuestion, [] {});
    mGame.Wait(0.2f);
    EXPECT_TRUE(IsMenuPageListedOpen(HashName(Names::kMessageBoxPage)));
    AddTeamPoints(0, 9);
    Leave(third);
    Leave(late);
    EXPECT_TRUE(mGame.WaitUntil(IsMatchEndShown));
    mGame.Wait(gGameSettings.mOptions.mRespawnTime + 1.0f);
    EXPECT_FALSE(IsPauseMenuShown(true));
    EXPECT_FALSE(IsMenuPageListedOpen(HashName(Names::kMessageBoxPage))) << "nobody has answered";
    EXPECT_TRUE(IsMatchEndShown());
    mGame.TakePicture("match_end_while_dead");
    EXPECT_LT(GetTeamScore(1), GetTeamScore(0)) << "but who is left has won";
    LeaveByThePage("Victory\n");
}

/// All have voted for a restart while they read the results.
TEST_F(MatchRules, BeginAgainFromNothingAndEndWhenOneTeamHasAllZones)
{
    Begin(GameMode::KeepTheFlag, 3);
    AddMatchPoints(*FindPlayerRecord(kHostId), 3);
    EXPECT_TRUE(mGame.WaitUntil(IsMatchEndShown));
    FindPlayerRecord(kHostId)->mTeamSlot = FindPlayerRecord(kHostId)->mSide = 1; // he had changed sides
    RequestLevelRestart(false);
    ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() != LevelState::Results; }) && mGame.ReachPlay());
    mGame.Wait(0.5f);
    EXPECT_FALSE(IsLevelComplete());
    EXPECT_EQ(GetTeamScore(0), 0);
    EXPECT_EQ(GetScore(kHostId).mScore, 0);
    u32 flags = 0;
    for (const PickupObject *pickup : GetPickups())
    {
        flags += pickup->GetContent().mKind == PickupKind::Flag;
    }
    EXPECT_EQ(flags, 2u);
    Vector3 red, blue;
    ASSERT_TRUE(GetTeamBase(0, red) && GetTeamBase(1, blue));
    EXPECT_LT(Length3(GetOwn().GetPosition() - blue), Length3(GetOwn().GetPosition() - red));

    // A team that has held all zones for a while wins, whatever the others' score.
    gGameSettings.mMode = GameMode::Domination;
    gGameSettings.mDomination.mCaptureTime = 1;
    gGameSettings.mOptions.mScoreLimit = 0;
    PlaceMatchThings();
    AddTeamPoints(0, 500);
    std::vector<Vector3> zones;
    for (const ClientObject *object : WalkClientObjects())
    {
        if (object->GetClassId() == ControlledZone::kClass)
        {
            zones.push_back(static_cast<const ControlledZoneClient *>(object)->GetData().mPosition);
        }
    }
    for (const Vector3 &zone : zones)
    {
        Put(kHostId, zone + kWorldUp * 0.5f);
        mGame.Wait(1.2f);
    }
    LeaveByThePage("Victory\n");
}

TEST_F(MatchRules, CanBeLeftAtAnyMoment)
{
    const auto takeFlag = [this]
    {
        Vector3 blue;
        ASSERT_TRUE(GetTeamBase(1, blue));
        Put(kHostId, blue);
        EXPECT_TRUE(GetOwn().mFlags.mCarriesFlag);
    };
    const std::function<void()> moments[] = {[&]
                                             {
                                                 takeFlag();
                                                 mGame.PressKey('T');
                                             },
                                             [&]
                                             {
                                                 takeFlag();
                                                 Kill(kHostId, kOther);
                                             },
                                             [&]
                                             {
                                                 takeFlag();
                                                 gGameSettings.mOptions.mScoreLimit = 1;
                                                 AddTeamPoints(1, 1);
                                                 EXPECT_TRUE(mGame.WaitUntil(IsMatchEndShown));
                                             }};
    for (const auto &come : moments)
    {
        Begin(GameMode::KeepTheFlag, 0);
        come();
        mGame.Wait(0.1f);
        mGame.TakeOutput();
        mGame.Run("Core.Quit");
        EXPECT_TRUE(mGame.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
        mGame.Wait(1);
        EXPECT_FALSE(IsMatchEndShown());
        EXPECT_EQ(mGame.TakeOutput(), "");
    }
}

/// Rules that the page offers and no other test covers: on and off, in one match.
TEST_F(MatchRules, EachRuleDoesWhatItSays)
{
    mWindStrength = 3;
    Begin(GameMode::TeamDeathmatch, 0);
    GameRuleOptions &options = gGameSettings.mOptions;
    options.mBalancesTeams = false;
    gGameSettings.mMatchTimeLimit = 0;
    const EntityId mate = kOther + 1;
    ASSERT_TRUE(SpawnPlayer(mate));
    ASSERT_EQ(GetPlayerTeam(mate), GetPlayerTeam(kHostId));

    // Wind, from strong to light
    const EntityId windId = 2096;
    const auto getDrift = []
    {
        const auto &rifle =
            *static_cast<const Firearm *>(GetOwn().FindClient()->GetInventoryWeapon(WeaponPlace::kRifle));
        Vector3 position = {0, -80, 0}, way = {0, 0, 1};
        f32 speed = 380;
        RayHit hit;
        for (u32 step = 0; step < 4; ++step)
        {
            StepBullet(rifle, GetOwn().GetId(), position, way, 15, speed, hit);
        }
        return std::fabs(position.x);
    };
    f32 before = 1e30f;
    for (const i32 strength : {3, 2, 1, 0})
    {
        options.mWindStrength = strength;
        if (strength < mWindStrength)
        {
            ApplyObjectBlueprint(*FindEntity(windId)); // as in a new level
            FindEntity(windId)->ReapplyState();
            FindEntity(windId)->SendState();
            SumWinds();
        }
        const f32 drift = getDrift();
        EXPECT_LT(drift, before * 0.7f) << strength;
        EXPECT_GT(drift, strength * 0.06f - 0.01f) << "metres, on 60";
        before = drift;
    }

    // Arms
    struct Thing
    {
        bool GameRuleOptions::*mRule;
        const char *mName;
    };
    const Thing things[] = {{&GameRuleOptions::mSniperRifles, "rifle"},
                            {&GameRuleOptions::mPistols, "pistol"},
                            {&GameRuleOptions::mSubMachineGuns, "submachine_gun"},
                            {&GameRuleOptions::mItems, "grenade"},
                            {&GameRuleOptions::mLandMines, "mine"},
                            {&GameRuleOptions::mTripMines, "tripmine"},
                            {&GameRuleOptions::mExplosives, "satchel"}};
    Loadout loadout = {.mWeapons = {HashName("rifle"), HashName("pistol"), HashName("submachine_gun")}};
    for (u32 i = 0; i < 4; ++i)
    {
        loadout.mThings[i] = {HashName(things[i + 3].mName), 1};
    }
    ChooseLoadout(loadout);
    for (const Thing &forbidden : things)
    {
        options.*forbidden.mRule = false;
        Renew(kHostId);
        for (const Thing &thing : things)
        {
            const NameHash name = HashName(thing.mName);
            const ItemHolder &items = GetOwn().mItems;
            EXPECT_EQ(items.FindItem(kWeaponGroup, name) || items.FindItem(kItemGroup, name), &thing != &forbidden)
                << thing.mName << " without " << forbidden.mName;
        }
        options.*forbidden.mRule = true;
    }
    Renew(kHostId);

    // Shots at an enemy in front of him
    Vector3 base;
    ASSERT_TRUE(GetTeamBase(0, base));
    Put(kHostId, base);
    const auto getGun = [](const char *name) -> Firearm &
    { return static_cast<Firearm &>(*GetOwn().FindClient()->mItems.FindItem(kWeaponGroup, HashName(name))); };
    const auto shoot = [&](EntityId player, const char *gun, f32 height)
    {
        Renew(player);
        Put(player, base + Vector3{9, 0, 0});
        Get(player).mDowned.mProtectionTime = 0;
        const ActorClient &client = *Get(player).FindClient();
        const Vector3 way = Normalised(client.GetPosition() - GetOwn().GetPosition());
        const Vector3 aside = Vector3{way.z, 0, -way.x} * 0.1f;
        FireShot(getGun(gun), client.GetPosition() + kWorldUp * height + aside - way * 3, way, 1);
    };
    constexpr f32 kShin = 0.35f, kChest = 1.2f;
    const auto getHealth = [](EntityId player)
    { return FindPlayerCharacter(player) != kNoEntity ? Get(player).GetHealth() : 0; };
    struct Shot
    {
        bool GameRuleOptions::*mRule;
        EntityId mVictim;
        const char *mGun;
        f32 mHeight;
        bool mHurts[2], mKills[2]; // without and with the rule
    };
    const Shot shots[] = {{&GameRuleOptions::mFriendlyFire, mate, "pistol", kChest, {false, true}, {false, false}},
                          {&GameRuleOptions::mOneShotKills, kOther, "rifle", kShin, {true, true}, {false, true}},
                          {&GameRuleOptions::mHeadShotsOnly, kOther, "pistol", kChest, {true, false}, {false, false}}};
    for (const Shot &shot : shots)
    {
        for (const bool isOn : {false, true})
        {
            options.*shot.mRule = isOn;
            shoot(shot.mVictim, shot.mGun, shot.mHeight);
            const f32 health = getHealth(shot.mVictim);
            EXPECT_EQ(health < 100, shot.mHurts[isOn]) << shot.mGun << shot.mHeight << isOn << health;
            EXPECT_EQ(health <= 0, shot.mKills[isOn]) << shot.mGun << shot.mHeight << isOn << health;
        }
        options.*shot.mRule = false;
    }
    EXPECT_EQ(GetGameStats().mCounters[u32(Statistic::Kills)], 1u) << "in his career, too";
    options.mFriendlyFire = true;
    FindPlayerRecord(kHostId)->mScore.mScore = 3;
    Kill(mate, kHostId);
    EXPECT_EQ(GetScore(kHostId).mScore, 2) << "a friend costs a point";
    options.mFriendlyFire = false;
    Renew(kHostId);
    mGame.Wait(1.5f); // he takes his weapon
    EXPECT_TRUE(GetOwn().IsInvulnerable()) << "he may look round";
    mGame.Click();
    mGame.Wait(0.2f);
    EXPECT_FALSE(GetOwn().IsInvulnerable()) << "but not shoot meanwhile";
    for (const EntityId victim : {mate, kOther})
    {
        Renew(victim);
        DamageEvent shot = MakeDamageEvent(HashName("Bullet"), FindPlayerCharacter(victim), 1023, GetOwn().GetId());
        shot.mDistance = 60;
        ShotScore score(getGun("rifle"), 1, true);
        score.NotePoint(GetOwn().GetPosition(), BulletPathSegment::Kind::Start, {});
        score.NoteHit(shot, nullptr);
        EXPECT_EQ(score.GetScore() > 0, victim == kOther) << "friends are worth nothing";
    }
    for (const bool isOn : {false, true})
    {
        ClearShotTrails();
        options.mBulletTrails = isOn;
        FireShot(getGun("rifle"), base + kWorldUp * 30, {0, 0, 1}, 1);
        EXPECT_EQ(GetShotTrailCount() != 0, isOn);

        options.mScopeGlint = isOn;
        EXPECT_EQ(AnnounceShot(*Get(kOther).FindClient()), isOn);

        options.mInfinitePistolAmmo = isOn;
        Firearm &pistol = getGun("pistol");
        pistol.SetClipRounds(0);
        pistol.GetWeaponAmmoRecord()->mCount = 0;
        EXPECT_EQ(pistol.CanReload(), isOn);

        options.mSingleBulletReload = isOn;
        ChangeInventoryItem(GetOwn().mItems, kWeaponGroup, HashName("shotgun"), 0);
        getGun("shotgun").LoadItemData();
        EXPECT_EQ(getGun("shotgun").GetTuning().mLoadsOneByOne, isOn);
    }

    // Through the binoculars
    Renew(kOther);
    Put(kHostId, base);
    Put(kOther, base + Vector3{9, 0, 0});
    constexpr f32 kStep = 0.1f;
    const auto look = [&](f32 seconds)
    {
        for (; seconds > 0; seconds -= kStep)
        {
            ThirdPersonCamera &camera = *FindLocalPlayerActor()->GetCharacterCamera();
            const Vector3 chest = GetCharacterMiddlePoint(*Get(kOther).FindClient());
            camera.SetCameraLookDirection(Normalised(chest - camera.mPosition));
            mGame.Frame(kStep);
        }
    };
    FeedKey('B', true);
    look(0.05f);
    FeedKey('B', false);
    look(2.5f);
    const EntityId rival = FindPlayerCharacter(kOther);
    for (const bool isOn : {false, true})
    {
        options.mTagging = isOn;
        look(1.2f);
        EXPECT_EQ(GetLocalPlayer()->mTagging.GetLookTarget(), isOn ? rival : kNoEntity);
        EXPECT_EQ(Ask("DV2.HUD.Tagging.PopulateTagInfo 1"), "") << "nobody tells what he is about";
        FeedMouseButton(0, true);
        look(0.2f);
        FeedMouseButton(0, false);
        look(0.5f);
        EXPECT_EQ(FindTagMarker(rival) != nullptr, isOn);
    }
    if (std::getenv("PICTURES"))
    {
        ShowWorldPasses(true);
        look(0.5f);
        mGame.TakePicture("match_marked");
        ShowWorldPasses(false);
    }
    RemoveTag(rival);
    // Markers of other players are visible to their own team.
    for (const bool isMates : {false, true})
    {
        const TagPayload tag{.mTarget = rival, .mTagger = isMates ? mate : kOther, .mFlags = 3};
        GetLocalPlayer()->mTagging.HandleTagMessage(tag, GetOwn().GetId());
        EXPECT_EQ(FindTagMarker(rival) != nullptr, isMates);
    }
    FeedKey('B', true);
    look(0.05f);
    FeedKey('B', false);
    look(1);

    // Loading with the scope before his eye
    ChangeInventoryItem(GetOwn().mItems, kWeaponGroup, HashName("rifle"), 0);
    look(1.5f);
    mGame.Click(2);
    look(1);
    for (const bool isOn : {false, true})
    {
        options.mZoomsOutToReload = isOn;
        getGun("rifle").SetClipRounds(1);
        mGame.PressKey('R');
        look(0.7f);
        EXPECT_EQ(GetLocalPlayer()->mController.mViewMode == ViewMode::Scope, !isOn);
        look(3);
    }

    // Two deaths
    options.mRespawnTime = 8;
    for (const bool isOn : {false, true})
    {
        options.mShowsPlayersKiller = options.mSpectatorCam = options.mForcesRespawn = isOn;
        Renew(kHostId);
        Put(kHostId, base);
        Kill(kHostId, kOther);
        bool hasSeenKiller = false, hasWatched = false;
        for (f32 time = 0; time < 9.5f; time += kStep)
        {
            mGame.Frame(kStep);
            const PlayerCamera &camera = GetLocalPlayer()->mCamera;
            const Vector3 way = Normalised(GetCharacterUpperPoint(*Get(kOther).FindClient()) - camera.mPosition);
            hasSeenKiller |= camera.IsWatching() && !camera.mIsSpectating && Dot3(way, camera.mLookDirection) > 0.99f;
            hasWatched |= camera.IsWatching() && camera.mIsSpectating;
        }
        EXPECT_EQ(hasSeenKiller, isOn);
        EXPECT_EQ(hasWatched, isOn) << "his friend";
        EXPECT_EQ(GetOwn().GetHealth() > 0, isOn) << "by himself";
    }

    // Time is up, and nobody leads.
    AddTeamPoints(0, 10 - GetTeamScore(0));
    AddTeamPoints(1, 10 - GetTeamScore(1));
    gGameSettings.mMatchTimeLimit = 2;
    SetLevelTimer(gFrameTimer.mGameClock - 121);
    LeaveByThePage("Draw\n");
}

/// Pictures of what players see: build/pictures/match_*.png.
TEST_F(MatchRules, DISABLED_Looks)
{
    for (const GameMode mode : {GameMode::Deathmatch, GameMode::TeamDeathmatch, GameMode::KeepTheFlag})
    {
        Begin(mode, 25);
        const std::string name = std::string("match_") + GetGameTypeShortName(mode);
        for (EntityId id = kOther + 1; id < kHostId + 12; ++id)
        {
            EXPECT_TRUE(SpawnPlayer(id));
            FindPlayerRecord(id)->mScore.mScore = static_cast<i32>(id * 7 % 5);
            FindPlayerRecord(id)->mScore.mKills = static_cast<u8>(id * 7 % 5);
        }
        Kill(kOther, kHostId);
        Kill(kHostId + 2, kHostId + 3);
        HearMadeUpTexts();
        ShowWorldPasses(true);
        mGame.Wait(0.3f);
        mGame.TakePicture(name);
        const auto measure = []
        {
            constexpr u32 kFrames = 400;
            f64 time = 0;
            for (u32 i = 0; i < kFrames; ++i)
            {
                TestClock::Advance(GameDriver::kFrameTime); // pages do nothing twice at one time
                UpdateFrameTimer();
                const f64 start = GetThreadTime();
                UpdateGUI();
                time += GetThreadTime() - start;
            }
            return time / kFrames;
        };
        const f64 without = measure();
        MadeUpLobby lobby({.mMode = mode, .mMembers = 12});
        for (u32 i = 0; i < 12; ++i)
        {
            lobby[i].mId = kHostId + i;
            lobby[i].mIsMuted = i % 5 == 1;
        }
        FeedKey(kKeyTab, true);
        mGame.Wait(0.6f);
        mGame.TakePicture(name + "_scores");
        std::printf("%s: the scoreboard takes %.3f ms a frame\n", name.c_str(), measure() - without);
        FeedKey(kKeyTab, false);
        mGame.Wait(0.3f);
        mGame.PressKey('T');
        mGame.Wait(0.5f);
        mGame.TakePicture(name + "_chat_empty");
        mGame.Type("To the gate, all of you who can still walk: they have a ladder there, ");
        mGame.Type("and the captain himself climbs it, sword in hand");
        mGame.Wait(0.3f);
        mGame.TakePicture(name + "_chat");
        mGame.PressKey(kKeyEscape);
        mGame.Wait(0.5f);
        const Vector3 before = GetOwn().GetPosition();
        mGame.HoldKey('W', 0.5f);
        EXPECT_GT(Length3(GetOwn().GetPosition() - before), 0.3f) << "he can walk again";
        mGame.Run("Core.Quit");
        EXPECT_TRUE(mGame.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
        ShowWorldPasses(false);
    }
}

TEST_F(MatchRules, PlayersWithoutATeamDontStartFacingAWall)
{
    Begin(GameMode::Deathmatch, 5);
    const EntityId characters[] = {GetOwn().GetId(), Get(kOther).GetId()};
    u32 count = 0;
    for (const BaseEntity *entity : WalkEntities())
    {
        const auto *point =
            entity->GetClassId() == StartPoint::kClass ? static_cast<const StartPoint *>(entity) : nullptr;
        if (!point || point->mBlueprintName != CharacterName::kAlone)
        {
            continue;
        }
        RayHit hit(6);
        const RayQuery look = {.mStart = point->mPosition + kWorldUp * 1.5f,
                               .mDirection = point->mRotation.GetForward(),
                               .mLength = hit.mDistance};
        EXPECT_FALSE(CastRay(look, hit, {.mExcludedEntities = characters}))
            << "x " << point->mPosition.x << ", z " << point->mPosition.z << ": " << hit.mDistance << " m";
        ++count;
    }
    EXPECT_GT(count, 0u);
}
}
