// The HUD during the game.

#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/awareness_meter.h"
#include "frontend/hud/hud.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/shot_scores.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/result_statistics.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/firearm.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/text_element.h"
#include "platform/files/files.h"
#include "play/game_settings.h"
#include "render/core/renderer.h"
#include "render/draw2d/batch2d.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "saves/users/local_user.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"
#include "tests/support/count_allocations.h"

#include <fstream>

namespace Kovra
{
static constexpr EntityId kSelf = 2000, kEnemy = 2001;

static HUDCharacter MakeCharacter()
{
    HUDCharacter character;
    character.mId = kSelf;
    character.mHealth = 100;
    character.mMaximumHealth = 100;
    character.mWeapon = {.mExists = true,
                         .mIsFirearm = true,
                         .mName = "rifle",
                         .mType = 1,
                         .mClip = 5,
                         .mReserve = 25,
                         .mSpread = 0.17455f};
    character.mBreath = {.mExists = true, .mHeartRate = 90, .mCanHold = true};
    return character;
}

static void Step(PlayerHUD &hud, const HUDCharacter &character, f32 seconds, HUDFrame frame = {})
{
    frame.mTime = 0.05f;
    for (i32 frames = static_cast<i32>(std::lround(seconds / frame.mTime)); frames > 0; --frames)
    {
        hud.UpdatePlayerHUD(character, frame);
    }
}

TEST(HUD, ShowsTheStateOfACharacter)
{
    gHUDTuning = {};
    PlayerHUD hud(kSelf);
    gHUD.mIsEnabled = true;
    HUDCharacter character = MakeCharacter();

    Step(hud, character, 1, {.mIsPlaying = false});
    EXPECT_EQ(gHUD.mGlobalAlpha, 0) << "the loading screen is still up";
    Step(hud, character, 0.15f);
    EXPECT_NEAR(gHUD.mGlobalAlpha, 0.5f, 0.001f);
    Step(hud, character, 0.5f);
    EXPECT_EQ(gHUD.mGlobalAlpha, 1);
    EXPECT_EQ(gHUD.mHealth, 1);
    EXPECT_EQ(gHUD.mClipRounds, 5);
    EXPECT_EQ(gHUD.mReserveRounds, 25);
    EXPECT_FALSE(gHUD.mShowsReticule || gHUD.mShowsWeapon || gHUD.mIsLowOnAmmo);
    EXPECT_TRUE(gHUD.mIsStanding && !gHUD.mIsCrouched && !gHUD.mIsProne);

    character.mViewMode = ViewMode::Aim;
    character.mPosture = Posture::Crouch;
    character.mHealth = 30;
    Step(hud, character, 0.05f, {.mAspect = 21.0f / 9});
    EXPECT_TRUE(gHUD.mShowsReticule && gHUD.mIsCrouched && !gHUD.mIsStanding);
    EXPECT_NEAR(gHUD.mReticuleY, 0.5f, 0.001f);
    EXPECT_EQ(gHUD.mReticuleX, gHUD.mReticuleY) << "a page is no wider than 16:9";
    EXPECT_NEAR(gHUD.mHealth, 0.3f, 0.001f);
    EXPECT_EQ(gHUD.mHeartRate, 90);
    EXPECT_TRUE(gHUD.mCanHoldBreath);

    character.mWeapon.mIsUsed = true;
    Step(hud, character, 0.05f);
    character.mWeapon.mIsUsed = false;
    Step(hud, character, 5.9f);
    EXPECT_TRUE(gHUD.mShowsWeapon);
    Step(hud, character, 0.2f);
    EXPECT_FALSE(gHUD.mShowsWeapon);

    character.mWeapon.mClip = 0;
    Step(hud, character, 0.05f);
    EXPECT_TRUE(gHUD.mShowsWeapon) << "it must be loaded";
    EXPECT_TRUE(GetHUDPrompts().GetAction(0) && GetHUDPrompts().GetAction(0)->mId == PromptId::Reload);
    character.mWeapon.mIsReloading = true;
    Step(hud, character, 0.05f);
    EXPECT_FALSE(GetHUDPrompts().GetAction(0));

    character.mHealth = 0;
    Step(hud, character, 0.05f);
    EXPECT_FALSE(gHUD.mShowsReticule || gHUD.mIsAiming);
}

TEST(HUD, ShowsFromWhereHitsCome)
{
    gHUDTuning = {};
    PlayerHUD hud(kSelf);
    const HUDCharacter character = MakeCharacter();
    Step(hud, character, 0.05f);
    hud.TriggerNearMiss();
    EXPECT_TRUE(gHUD.mIsNearMiss);
    hud.AddHitIndicator(kEnemy, {10, 0, 0});
    Step(hud, character, 0.7f);
    EXPECT_TRUE(gHUD.mIsHit && gHUD.mIsHitInScope && !gHUD.mIsNearMiss);
    hud.AddHitIndicator(kEnemy, {0, 0, -10}); // once more, from behind
    Step(hud, character, 0.9f);
    ASSERT_EQ(hud.GetHits().Get().mCount, 1u);
    EXPECT_EQ(hud.GetHits().Get()[0].mPlace.z, -10);
    Step(hud, character, 0.2f);
    EXPECT_FALSE(gHUD.mIsHit || gHUD.mIsHitInScope);

    hud.AddHitIndicator(kSelf, {});
    EXPECT_TRUE(gHUD.mIsHit && !gHUD.mIsHitInScope) << "his own fault has no direction";
    for (EntityId enemy = 3000; enemy < 3017; ++enemy)
    {
        hud.AddHitIndicator(enemy, {1, 0, 1});
    }
    EXPECT_EQ(hud.GetHits().Get().mCount, 16u);

    // A player who looks along +z has +x on his right, and the arc turns clockwise.
    const std::pair<Vector3, f32> places[] = {
        {{0, 5, 9}, 0}, {{4, 0, 0}, kPi / 2}, {{-4, 0, 0}, -kPi / 2}, {{3, 1, 3}, kPi / 4}, {{0, 0, 0}, 0}};
    for (const auto &[place, angle] : places)
    {
        EXPECT_NEAR(GetHitDirectionAngle(place, {}, {0, 0.5f, 1}), angle, 0.0001f) << place.x << ' ' << place.z;
    }
}

TEST(HUD, TellsOfWindAndWhereShotsEnd)
{
    gHUDTuning = {.mLargestWind = 10};
    PlayerHUD hud(kSelf);
    HUDCharacter character = MakeCharacter();
    Step(hud, character, 0.05f);
    EXPECT_FALSE(gHUD.mShowsWind || gHUD.mShowsDrop);
    character.mIsWindy = true;
    struct Row
    {
        Vector3 mWind;
        f32 mStrength, mSide;
    };
    // He looks along +z, with +x on his right.
    for (const Row &row : {Row{{5, 0, 3}, 0.75f, 1}, {{-20, 0, 0}, 0, -1}, {{0, 0, 4}, 0.5f, 0}})
    {
        character.mWind = row.mWind;
        Step(hud, character, 0.05f);
        EXPECT_TRUE(gHUD.mShowsWind);
        EXPECT_NEAR(gHUD.mWindStrength, row.mStrength, 0.001f);
        EXPECT_EQ(gHUD.mWindSide, row.mSide);
    }
    character.mWeapon.mHits = character.mWeapon.mIsImpactHidden = true;
    Step(hud, character, 0.05f);
    EXPECT_FALSE(gHUD.mShowsDrop || gHUD.mIsDropHidden);
    character.mBreath.mIsHeld = true;
    Step(hud, character, 0.05f);
    EXPECT_TRUE(gHUD.mShowsDrop && gHUD.mIsDropHidden);
}

TEST(HUD, FollowsWhatEnemiesKnow)
{
    using enum AwarenessIndicator::State;
    gHUDTuning = {};
    AwarenessMeter meter;
    const auto step = [&](f32 doubt, f32 seconds)
    {
        for (; seconds > 0.01f; seconds -= 0.1f)
        {
            meter.FollowEnemy(kEnemy, {0, 0, 5}, doubt);
            meter.UpdateIndicators(0.1f);
        }
        return meter.Get().mCount > 0 ? &meter.Get()[0] : nullptr;
    };
    EXPECT_FALSE(step(2, 0.5f)) << "he knows of nobody";
    ASSERT_TRUE(step(0.5f, 0.3f));
    EXPECT_EQ(step(0.5f, 0.1f)->mState, Watching);
    EXPECT_NEAR(meter.Get()[0].mVision, 0.4f, 0.001f);
    EXPECT_EQ(step(2, 0.3f)->mState, Watching) << "a short look is still seen";
    EXPECT_EQ(step(0, 0.1f)->mState, Sees);
    EXPECT_EQ(step(2, 0.5f)->mState, Lost);
    EXPECT_EQ(step(0.9f, 0.1f)->mState, Watching) << "he looks again";
    EXPECT_FALSE(step(2, 1.5f));
    ASSERT_TRUE(step(0, 1.5f));
    meter.ForgetEnemy(kEnemy + 1);
    EXPECT_EQ(meter.Get().mCount, 1u);
    meter.ForgetEnemy(kEnemy);
    EXPECT_EQ(meter.Get().mCount, 0u) << "the dead have lost nobody";
    for (EntityId enemy = 3000; enemy < 3020; ++enemy)
    {
        meter.FollowEnemy(enemy, {}, 1);
    }
    EXPECT_EQ(meter.Get().mCount, 16u);
}

TEST(HUD, CountsWhatThePlayerDoes)
{
    StartGameStats();
    const u32 score = GetStatValue(1011);
    struct Bullet
    {
        i32 mShot;
        u32 mHits;
        f32 mPoints;
    };
    // The third shot has several pellets, of which one hit is enough.
    for (const Bullet &bullet :
         {Bullet{1, 0, 0}, {2, 1, 120.4f}, {3, 0, 0}, {3, 2, 50}, {3, 1, 30}, {3, 0, 0}, {4, 0, -5}})
    {
        NoteShot(bullet.mShot, bullet.mHits, bullet.mPoints);
    }
    const auto kill = [](f32 value, f32 distance, u32 flags) {
        NoteKill(
            {.mValue = value, .mDistance = distance, .mIsCharacterOrVehicle = 1, .mIsCharacter = 1, .mFlags = flags});
    };
    kill(10, 41.2f, KillReport::HitHead | KillReport::Scoped);
    kill(0, 7, 0);
    NoteKill({.mDistance = 90, .mFlags = KillReport::Scoped | KillReport::WasExplosion}); // a keg of powder
    NoteKill({.mShot = 3, .mValue = 60}); // what the pellets have ended is worth something for itself
    // An enemy goes down and is finished there. That is one kill.
    kill(20, 60, KillReport::Lies);
    EXPECT_EQ(GetStatValue(1004), 2u) << "he may rise again";
    kill(20, 1, KillReport::Lies | KillReport::LiesForGood);
    const std::pair<u32, u32> values[] = {{1004, 3},
                                          {1011, score + 290},
                                          {1012, 140},
                                          {1014, 42},
                                          {1015, 412},
                                          {1019, 1},
                                          {1020, 1},
                                          {1034, 50},
                                          {1037, 0},
                                          {1038, 1},
                                          {999, 0},
                                          {1018, 0},
                                          {1103, 0},
                                          {~0u, 0}};
    for (const auto &[id, value] : values)
    {
        EXPECT_EQ(GetStatValue(id), value) << id;
    }
    KeepGameStats();
    EXPECT_EQ(GetResultStatId(GameMode::Solo, 2), 1014u);
    EXPECT_EQ(GetResultStatId(GameMode::Solo, 3), 0u);
    EXPECT_EQ(GetResultStatId(GameMode{5}, 0), 0u);
}

TEST(HUD, KeepsPromptsInOrder)
{
    gHUDTuning = {};
    HUDPromptManager &prompts = GetHUDPrompts();
    prompts.ClearHUDPrompts();
    const auto get = [&](u32 index)
    { return prompts.GetAction(index) ? static_cast<i32>(prompts.GetAction(index)->mId) : -1; };
    for (const i32 id : {31, 32, 33, 32, 34, 75, 900})
    {
        prompts.AddPrompt({.mId = PromptId{id}, .mText = u"?"});
    }
    EXPECT_TRUE(get(0) == 31 && get(1) == 32 && get(2) == 34 && get(3) == -1) << "one too many replaces the newest";
    prompts.FinishPrompt(PromptId{31});
    EXPECT_TRUE(get(0) == 32 && get(1) == 34 && get(2) == -1);

    prompts.OfferAction({.mId = PromptId::UseTrigger, .mText = u"lever"}, true);
    prompts.AddPrompt({.mId = PromptId{35}, .mText = u"?"});
    EXPECT_TRUE(get(2) == 35 && get(3) == -1) << "the lever is pushed out";
    prompts.FinishPrompt(PromptId{35});
    prompts.OfferAction({.mId = PromptId::UseTrigger, .mText = u"other lever"}, true);
    ASSERT_EQ(get(2), static_cast<i32>(PromptId::UseTrigger)) << "it can still be used";
    EXPECT_EQ(std::u16string(GetPromptText(*prompts.GetAction(2))), u"other lever");
    prompts.OfferAction({.mId = PromptId::UseTrigger}, false);
    EXPECT_EQ(get(2), -1);

    for (const i32 id : {35, 36})
    {
        prompts.AddPrompt({.mId = PromptId{id}, .mList = HUDPrompt::List::Information, .mText = u"!"});
    }
    prompts.UpdatePromptTimers(2.9f);
    EXPECT_EQ(prompts.GetInformation()->mId, PromptId{35});
    prompts.UpdatePromptTimers(0.2f);
    ASSERT_TRUE(prompts.GetInformation()) << "the second only ages while it is seen";
    EXPECT_EQ(prompts.GetInformation()->mId, PromptId{36});
    prompts.UpdatePromptTimers(3.1f);
    EXPECT_FALSE(prompts.GetInformation());
    prompts.ClearHUDPrompts();
}

static bool BelongsToHUD(const std::u16string &name)
{
    for (const char16_t *prefix : {u"DV2.HUD.",
                                   u"Dravik2.HUD",
                                   u"HUD.",
                                   u"Dravik2.CMD.",
                                   u"Frontend.InGame.",
                                   u"FrontEnd.InGame.",
                                   u"Frontend.MapAndObjectives."})
    {
        if (name.starts_with(prefix))
        {
            return true;
        }
    }
    return false;
}

static u32 RunAllNames()
{
    std::vector<std::u16string> names;
    for (const ConsoleCommand *command : GetConsoleCommands())
    {
        if (command && command->mName && BelongsToHUD(command->mName))
        {
            names.push_back(command->mName);
        }
    }
    for (const std::u16string &name : names)
    {
        for (const char16_t *argument : {u"", u" 0", u" -1", u" 2147483647"})
        {
            RunConsoleLine((name + argument).c_str());
        }
    }
    return static_cast<u32>(names.size());
}

TEST(HUD, AnswersEveryNameAtAnyTime)
{
    Player game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd());
    EXPECT_GT(RunAllNames(), 25u) << "without a player";
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    RunAllNames();
    game.Wait(0.5f);
    EXPECT_TRUE(FindLocalPlayerActor() && GetPlayerHUD());
    EXPECT_TRUE(game.IsRunning());
}

/// Hurts the player as a shot would.
static void HurtPlayer(ActorClient &player, f32 share, const Vector3 &direction)
{
    player.SetHealth(player.GetMaximumHealth() * share);
    DamageRecord record;
    record.mInstigator = 1234; // who is gone
    record.mTarget = player.GetId();
    record.mAmount = 10;
    record.mPosition = player.GetPosition();
    record.mDirection = direction;
    player.OnDamageEvent(record, false);
}

static bool HasText(const GUIObject &object, const std::u16string &text)
{
    const TextElement *element =
        object.GetGUIObjectType() == GUIType::Text ? static_cast<const TextElement *>(&object) : nullptr;
    bool isFound = element && !IsStamp(object) && IsSeen(&object) && element->GetTextElementText() &&
                   element->GetTextElementText() == text;
    for (const GUIObject *child : object.GetOwnChildren())
    {
        isFound |= HasText(*child, text);
    }
    return isFound;
}

TEST(HUD, ALevelCanMarkSomebodyAgain)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const Actor &enemy = AddEnemy("Drudge", FindLocalPlayerActor()->GetPosition() + Vector3{9, 0, 0});
    FindActor(FindLocalPlayerActor()->GetId())->SetDamageable(false);
    const auto isMarked = [id = enemy.GetId()] { return FindTagMarker(id) != nullptr; };
    for (u32 i = 0; i < 2; ++i)
    {
        SendEntityMessage(enemy, CreateEntityMessage(MessageId::TagObject), enemy.GetId());
        game.Wait(0.2f);
        ASSERT_TRUE(isMarked()) << i;
        ASSERT_TRUE(game.WaitUntil([&] { return !isMarked(); }));
    }
}

TEST(HUD, NobodySeesHowLoudHeWasBeforeARestart)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const ActorClient &player = *FindLocalPlayerActor();
    AddEnemy("Drudge", player.GetPosition() + Vector3{0, 0, 16}).SetAiPaused(true);
    const bool &isHidden = *FindConsoleVariable(u"DV2.HUD.AllowNoise")->mStorage.mBool;
    game.PressKey('C');
    EXPECT_TRUE(game.WaitUntil([&] { return !isHidden; }));
    ResetHUD();
    EXPECT_TRUE(isHidden);
}

TEST(HUD, TakesNoMemoryInAFrame)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FeedMouseButton(1, true);
    game.Wait(2, 0.1f); // until all lines have had a text
    ActorClient *player = FindLocalPlayerActor();
    ASSERT_TRUE(player && gHUD.mShowsReticule);
    HurtPlayer(*player, 0.3f, player->GetFacing());
    game.Wait(0.1f, 0.05f);
    static_cast<Firearm *>(player->GetCurrentWeapon())->SetClipRounds(4);
    for (const ActorClient *enemy : GetActorClients())
    {
        AddTag(enemy->GetId(), kNoEntity, false, true);
    }
    game.Wait(0.1f, 0.05f);
    constexpr u32 kFrames = 200;
#ifdef CAN_COUNT_ALLOCATIONS
    const AllocationCounter counter;
#endif
    for (u32 i = 0; i < kFrames; ++i)
    {
        ++gFrameTimer.mFrameCounter;
        UpdateHUD();
        UpdateGUI();
        BeginFramePass();
        DrawOpenPages(false);
        FlushOverlayDrawing();
        EndFramePass();
    }
#ifdef CAN_COUNT_ALLOCATIONS
    EXPECT_EQ(counter.GetCount(), 0u);
#endif
    ShowHUDTemporarily();
    game.Wait(0.2f, 0.05f);
    EXPECT_TRUE(HasText(*FindMenuPage(HashName(Names::kHUDPage)), u"04")) << "the pages are not updated";
}

TEST(HUD, LeadsFromTheEndBackIntoTheLevel)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1);
    game.PressKey('4');
    game.Wait(0.5f);
    FeedKey('G', true); // he is about to throw
    game.Wait(1);
    EXPECT_TRUE(GetHUDPrompts().GetAction(0));
    ASSERT_TRUE(game.Run("Player.Die"));
    game.Wait(2.5f);
    FeedKey('G', false);
    EXPECT_FALSE(GetHUDPrompts().GetAction(0)) << "there is nothing that he can do now";
    EXPECT_GT(gHUD.mDeathFade, 0);
    EXPECT_NE(GetCurrentMenuPageName(), HashName(Names::kGameOverPage)) << "he must see what has happened";
    ASSERT_TRUE(game.Choose("GameOver.TryAgain"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay());
    game.Wait(0.5f);
    const ActorClient *player = FindLocalPlayerActor();
    EXPECT_TRUE(player && player->IsAlive() && gHUD.mIsEnabled);
    EXPECT_EQ(gHUD.mDeathFade, 0);
    EXPECT_EQ(gHUD.mGlobalAlpha, 1);
    EXPECT_EQ(GetCurrentMenuPageName(), 0u);
    EXPECT_EQ(gFrameTimer.mTimeScale, 1);
    EntityMessage *end =
        CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mWord = HashName("MissionComplete.Text")});
    end->mAddress = ToGameSystem;
    PostEntityMessage(end);
    ASSERT_TRUE(game.Choose("MissionComplete.Again"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Results; }) && game.ReachPlay());
    game.Wait(3); // nothing can hurt him yet
    game.Click(2);
    game.Wait(1, 0.05f);
    ASSERT_TRUE(gHUD.mIsInScope);
    ASSERT_TRUE(game.Run("Player.Die"));
    game.Wait(1);
    EXPECT_TRUE(IsMenuPageListedOpen(HashName(Names::kHUDPage))) << "it darkens the picture";
    ASSERT_TRUE(game.See(Names::kGameOverPage));
    EXPECT_FALSE(game.Run("FrontEnd.InGame.GameOver.PopulateSubtitleText"))
        << "these are the last words of another end";
    ASSERT_TRUE(game.Choose("GameOver.Leave"));
    EXPECT_TRUE(game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(HUD, DeathCountsAndHasAnEndWithoutABodyToo)
{
    constexpr u32 kDeaths = 1071;
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(3); // nothing can hurt him yet
    const u32 before = GetCareerValue(kDeaths, Career::Campaign);
    ASSERT_TRUE(game.Run("Player.Die"));
    game.Wait(2);
    EXPECT_EQ(GetCareerValue(kDeaths, Career::Campaign), before + 1) << "he may begin anew, or leave";
    DestroyEntityAndNotify(*FindActor(FindLocalPlayerActor()->GetId()));
    EXPECT_TRUE(game.See(Names::kGameOverPage));
}

TEST(HUD, ARestartTakesBackWhatHeReadOfParts)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalPlayerActor()->GetId())->mFlags.mParts = 1;
    game.Wait(0.5f);
    EXPECT_TRUE(gHUD.mShowsPartCollected);
    ASSERT_TRUE(game.Run("Core.Restart"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay());
    game.Wait(0.2f);
    EXPECT_FALSE(gHUD.mShowsPartCollected);
}

TEST(HUD, RewardsWaitUntilAShotWasRead)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const GUIObject &page = *FindMenuPage(HashName(Names::kHUDPage));
    const auto step = [&](f32 seconds) { game.Wait(seconds, 0.05f); };
    step(1);
    NoteShot(6, 1, 40);
    ShowKill({.mShot = 6, .mValue = 20}); // a barrel: nobody reads of it, and it's worth nothing to the next kill
    ShowKill({.mShot = 7, .mDistance = 20, .mIsCharacterOrVehicle = 1, .mFlags = KillReport::HitHead});
    ShowKill({.mShot = 7, .mDistance = 31, .mIsCharacterOrVehicle = 1});
    NoteShot(7, 2, 77);
    EXPECT_TRUE(QueueReward({HashName("Stat.1019"), 10, 25}));
    EXPECT_TRUE(QueueReward({HashName("Stat.1016"), 1.26f, 10, true}));
    step(0.5f);
    EXPECT_TRUE(HasText(page, u"2 with one shot, 31.0 m") && HasText(page, u"+75"));
    EXPECT_FALSE(HasText(page, u"10 / 25"));
    step(4);
    EXPECT_TRUE(HasText(page, u"10 / 25") && HasText(page, u"Headshots"));
    step(3);
    EXPECT_TRUE(HasText(page, u"1.3 / 10.0"));

    // The level ends with the shot that has earned it. After the next one it isn't news any more.
    step(1);
    ShowKill({.mShot = 8, .mDistance = 31, .mIsCharacterOrVehicle = 1});
    EXPECT_TRUE(QueueReward({HashName("Stat.1019"), 20, 25}));
    for (const bool isNews : {true, false})
    {
        ASSERT_TRUE(game.Run("Core.Restart"));
        ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay());
        step(0.5f);
        EXPECT_EQ(HasText(page, u"20 / 25"), isNews);
        step(1);
    }
    for (u32 i = 0; i < 8; ++i)
    {
        EXPECT_TRUE(QueueReward({}));
    }
    EXPECT_FALSE(QueueReward({}));
}

TEST(HUD, AWeaponThatNeverRunsDryHasNoReserve)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.TakeOutput();
    for (const auto &[key, reserve] : {std::pair{'1', "025\n"}, {'2', ""}})
    {
        game.PressKey(static_cast<u32>(key));
        game.Wait(2, 0.05f);
        EXPECT_TRUE(game.Run("DV2.HUD.RemainingAmmo 0"));
        EXPECT_EQ(game.TakeOutput(), reserve);
    }
}

TEST(HUD, TellsWhatThePlayerCanTake)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1);
    EXPECT_FALSE(GetHUDPrompts().GetInformation()) << "what he begins with is no news";
    gLogicHooks.mPlaceObject(
        FindLocalPlayerActor()->GetId(), At(-4.1f, 10.4f, 0), MatrixFromDirection(GetDirection(Heading::East)));
    const auto isOffered = []
    { return GetHUDPrompts().GetAction(0) && GetHUDPrompts().GetAction(0)->mId == PromptId::TakeThing; };
    ASSERT_TRUE(game.WaitUntil(isOffered, 0.05f));
    game.PressKey('E');
    ASSERT_TRUE(game.WaitUntil([] { return GetHUDPrompts().GetInformation(); }, 0.05f));
    game.Wait(0.5f, 0.05f);
    EXPECT_FALSE(isOffered());
    const MenuPage &page = *FindMenuPage(HashName(Names::kHUDPage));
    EXPECT_TRUE(HasText(page, u"+1  Shotgun"));

    // A hint of the level has the same place, and waits until the player has read this.
    GetHUDPrompts().AddPrompt(
        {.mId = PromptId{46}, .mList = HUDPrompt::List::Tutorial, .mText = u"Hint", .mTimeLeft = 0});
    game.Wait(0.5f, 0.05f);
    EXPECT_FALSE(HasText(page, u"Hint"));
    game.Wait(9, 0.05f);
    EXPECT_TRUE(HasText(page, u"Hint"));
}

/// Sends a message as a level's links would.
static void TellPlayers(MessageId id, std::initializer_list<u32> words = {})
{
    EntityMessage *message = CreateEntityMessage(id, static_cast<u32>(words.size() * sizeof(u32)));
    message->mAddress = ToGameSystem;
    std::copy(words.begin(), words.end(), static_cast<u32 *>(message->mPayload));
    PostEntityMessage(message);
}

TEST(HUD, KeepsWhatThePlayerHasAchieved)
{
    constexpr u32 kKills = 1040, kFarthest = 1086, kShots = 1044;
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    NoteShot(1, 1, 10);
    NoteKill({.mDistance = 41.2f, .mIsCharacterOrVehicle = 1, .mIsCharacter = 1});
    game.Wait(0.2f);
    ASSERT_TRUE(game.Run("Core.Restart") && game.Frame() && game.ReachPlay());
    EXPECT_EQ(GetGameStats().mCounters[u32(Statistic::Kills)], 0u);
    NoteKill({.mDistance = 7, .mIsCharacterOrVehicle = 1, .mIsCharacter = 1});
    game.Wait(0.2f);
    SaveProfile();
    LoadProfile();
    EXPECT_EQ(GetCareerValue(kKills, Career::Campaign), 2u);
    EXPECT_EQ(GetCareerValue(kFarthest, Career::All), 42u);
    EXPECT_EQ(GetCareerValue(kShots, Career::All), 1u);
    EXPECT_EQ(GetCareerValue(kKills, Career::Adversarial), 0u);

    char path[kLongestPath];
    ASSERT_TRUE(BuildUserPath("localstats.cld", path, sizeof(path)));
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekg(40);
    const char other = static_cast<char>(~file.get());
    file.seekp(40);
    file.put(other);
    file.close();
    LoadProfile();
    EXPECT_EQ(GetCareerValue(kKills, Career::All), 0u);
}

TEST(HUD, TellsOfWaves)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const GUIObject &page = *FindMenuPage(HashName(Names::kHUDPage));
    const ActorClient &player = *FindLocalPlayerActor();
    const auto kill = [&](u32 count)
    {
        for (const Actor *actor : GetActors())
        {
            if (count > 0 && actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
            {
                SendDamageEvent(MakeDamageEvent(HashName("Bullet"), actor->GetId(), 100000));
                --count;
            }
        }
        game.Wait(0.3f);
    };
    FindActor(player.GetId())->SetActorOptionByte(true);
    kill(1); // before the wave: doesn't count
    TellPlayers(MessageId::WaveStarts, {0, 3, 7, 9});
    game.Wait(1);
    EXPECT_TRUE(HasText(page, u"7"));
    game.Wait(5);
    EXPECT_TRUE(HasText(page, u"3 enemies left"));
    kill(2);
    EXPECT_TRUE(HasText(page, u"1 enemy left"));
    TellPlayers(MessageId::WaveEnds);
    game.Wait(1);
    EXPECT_FALSE(HasText(page, u"1 enemy left"));
    EXPECT_EQ(GetStatValue(1025), 1u);

    // The first waves mustn't end in a search for the last enemies.
    TellPlayers(MessageId::WaveStarts, {0, 3, 1, 9});
    game.Wait(110, GameDriver::kLongFrameTime);
    EXPECT_EQ(GetTagMarkers().mCount, 0u);
    game.Wait(12, GameDriver::kLongFrameTime);
    EXPECT_GT(GetTagMarkers().mCount, 0u);
}

TEST(HUD, SaysWhoNeedsHelp)
{
    constexpr EntityId kFriend = 1001;
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    gGameSettings.mIsCampaign = false; // now two play together
    StartPoint start(kNoEntity);
    start.mBlueprintName = FindActor(FindLocalPlayerActor()->GetId())->mBlueprintName;
    start.mPosition = At(4, -8.3f, 0);
    ASSERT_TRUE(CreatePlayerCharacter(kFriend, start, start.mPosition));
    SetPlayerClientName(*EnsurePlayerInfoRecord(kFriend), u"Marie");
    game.Wait(3.5f); // who has just come can't be hurt
    const GUIObject &page = *FindMenuPage(HashName(Names::kHUDPage));
    EXPECT_FALSE(HasText(page, u"Marie"));
    const EntityId character = FindPlayerCharacter(kFriend);
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), character, 1000));
    game.Wait(1, 0.05f);
    EXPECT_TRUE(HasText(page, u"Marie"));
    EXPECT_TRUE(FindActorClient(character)->IsDowned());
    game.Wait(5, 0.05f);
    EXPECT_FALSE(HasText(page, u"Marie"));
    ResetGameSettings();
}

TEST(HUD, TellsWhoLeadsAMatch)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const GUIObject &page = *FindMenuPage(HashName(Names::kHUDPage));
    gGameSettings.mIsCampaign = false;
    gGameSettings.mMode = GameMode::Deathmatch;
    ApplyGameModeFlags();
    ASSERT_TRUE(CreatePlayerInfo(1001, 0, kNoTeam, 0));
    game.Wait(0.3f);
    PlayerInfoRecord &other = *FindPlayerRecord(1001);
    SetPlayerClientName(other, u"Marie");
    gGameSettings.mMatchTimeLimit = 3;
    SetLevelTimer(gFrameTimer.mGameClock);
    other.mScore.mScore = 2;
    other.mScore.mLongestShot = 1234;
    game.Wait(0.5f);
    EXPECT_FALSE(HasText(page, u"Marie"));
    game.Wait(1);
    EXPECT_TRUE(HasText(page, u"Marie") && !HasText(page, u"123.4m"));
    EXPECT_TRUE(HasText(page, u"02:58"));
    game.Wait(4);
    EXPECT_TRUE(HasText(page, u"Marie") && HasText(page, u"123.4m"));
    game.Wait(6);
    EXPECT_FALSE(HasText(page, u"Marie"));

    // One of each team dies at the same moment.
    gGameSettings.mMode = GameMode::TeamDeathmatch;
    const auto leads = [&game](const char *team)
    {
        game.TakeOutput();
        game.Run(team);
        return game.TakeOutput().find("true") != std::string::npos;
    };
    for (const i32 blue : {5, 6})
    {
        other.mScore.mTeamScores[0] = 5;
        other.mScore.mTeamScores[1] = blue;
        game.Wait(1.5f);
        EXPECT_FALSE(leads("DV2.HUD.AxisHaveTakenTheLead"));
        EXPECT_EQ(leads("DV2.HUD.AlliesHaveTakenTheLead"), blue == 6);
    }
    ResetGameSettings();
}

TEST(HUD, FriendsPauseTogether)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    gGameSettings.mIsCampaign = false; // now two play together
    const PlayerInfo *other = CreatePlayerInfo(1001, 0, kNoTeam, 0);
    ASSERT_TRUE(other);
    game.Wait(0.3f);
    const auto ask = [](MessageId id, EntityId player)
    {
        EntityMessage *message = CreateEntityMessage(id);
        message->mAddress = message->mSecondId = player;
        PostEntityMessage(message);
    };
    ask(MessageId::PauseRequestOn, other->GetId());
    ASSERT_TRUE(game.See(Names::kPausePage)) << "he has asked for it on his machine";
    EXPECT_EQ(gFrameTimer.mTimeScale, 0);
    game.GoBack();
    game.Wait(1);
    EXPECT_TRUE(IsPauseMenuShown(true)) << "the other doesn't want to go on yet";
    EXPECT_EQ(gFrameTimer.mTimeScale, 0);
    ask(MessageId::PauseRequestOff, other->GetId());
    EXPECT_TRUE(game.WaitUntil([] { return !IsPauseMenuShown(); }));
    EXPECT_EQ(gFrameTimer.mTimeScale, 1);
    game.Wait(1);

    game.Pause();
    ASSERT_TRUE(game.See(Names::kPausePage));
    ask(MessageId::PauseRequestOff, other->GetId());
    game.Wait(0.5f);
    EXPECT_TRUE(IsPauseMenuShown(true)) << "it is his own now";
    game.GoBack();
    EXPECT_TRUE(game.WaitUntil([] { return !IsPauseMenuShown(); }));
    EXPECT_EQ(gFrameTimer.mTimeScale, 1);
}

/// The player and a guard face each other, or the guard turns his back. Distance in metres.
static EntityId MeetGuard(ActorClient &player, f32 distance, bool isSeen)
{
    const Vector3 north = GetDirection(Heading::North);
    const Vector3 place = At(0, -34, 0);
    for (const Actor *actor : GetActors())
    {
        if (actor->GetCurrentWeapon() && actor->GetCurrentWeapon()->GetId() == HashName("old_rifle"))
        {
            gLogicHooks.mPlaceObject(actor->GetId(), place, MatrixFromDirection(isSeen ? north : -north));
            gLogicHooks.mPlaceObject(player.GetId(), place + north * distance, MatrixFromDirection(-north));
            player.SetLookDirection(-north);
            player.GetCharacterCamera()->SetCameraLookDirection(-north);
            return actor->GetId();
        }
    }
    return kNoEntity;
}

/// Checks the pages on screens of three shapes. With pictures of each situation it takes minutes.
static void ReadEverySituation(i32 width, i32 height, bool takesPictures)
{
    constexpr f32 kFrame = 0.05f;
    Player game({.mWidth = width, .mHeight = height, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    gGameSettings.mOptions.mWeaponDifficulty = HashName("hard"); // where bullets feel the wind
    const auto show = [&](const char *name)
    {
        SCOPED_TRACE(name);
        if (takesPictures)
        {
            Look(game, (name + ("_" + std::to_string(height))).c_str());
        }
        for (const auto &[screenWidth, screenHeight] :
             {std::pair{1920.0f, 1080.0f}, {3440, 1440}, {1024, 768}, {1280, 800}, {1280, 720}})
        {
            SCOPED_TRACE(screenWidth);
            SetVirtualScreen(screenWidth, screenHeight);
            for (const OpenPageRecord &record : GetOpenPageRecords())
            {
                CheckTexts(*record.mPage, record.mPage->mPageFlags & kPauseGame || IsGamePaused());
            }
        }
        SetVirtualScreen(GetPictureSize().mWidth, GetPictureSize().mHeight);
        RefreshGuiPageLayout();
    };
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->SetActorOptionByte(true); // nothing can hurt him
    game.Wait(2.5f);
    show("hud_1_objective");
    gPlayerProfile.mOptions.mShowsObjectiveMarkers = false;
    game.Wait(9);
    EXPECT_FALSE(GetObjectivePanel().IsFlashing()) << "without markers only news and the key show places";
    game.PressKey(kKeyTab);
    EXPECT_TRUE(GetObjectivePanel().IsFlashing());
    gPlayerProfile.mOptions.mShowsObjectiveMarkers = true;
    game.Wait(6);
    FeedKey('W', true);
    game.Wait(1, kFrame);
    show("hud_2_walking");
    FeedKey('W', false);
    FeedMouseButton(1, true);
    game.Wait(0.8f, kFrame);
    show("hud_3_aiming");
    FeedMouseButton(1, false);
    game.Wait(0.5f, kFrame);

    game.Click(2);
    game.Wait(1, kFrame);
    game.PressKey(kKeyLeftShift);
    game.Wait(0.5f, kFrame);
    EXPECT_TRUE(gHUD.mIsInScope && gHUD.mShowsWind && gHUD.mHoldsBreath);
    show("hud_5_scope");
    KillReport report{.mShot = 9, .mDistance = 84.26f, .mIsCharacterOrVehicle = 1, .mFlags = KillReport::HitHead};
    NoteShot(9, 1, 122.4f);
    ShowKill(report);
    game.Wait(0.4f, kFrame);
    EXPECT_TRUE(HasText(*FindMenuPage(HashName(Names::kScopePage)), u"+120"));
    EXPECT_TRUE(HasText(*FindMenuPage(HashName(Names::kScopePage)), u"Headshot, 84.3 m"));
    show("hud_6_good_shot");
    game.Click(2);
    game.Wait(0.5f, kFrame);
    EXPECT_GT(GetGameStats().mHeldBreath, 0);

    HurtPlayer(player, 0.3f, player.GetFacing());
    game.Wait(0.2f, kFrame);
    EXPECT_TRUE(gHUD.mIsHitInScope);
    show("hud_7_hit_from_behind");
    player.SetHealth(player.GetMaximumHealth());
    game.Wait(0.8f, kFrame);
    MeetGuard(player, 1.2f, false);
    ASSERT_TRUE(game.WaitUntil([] { return GetHUDPrompts().GetAction(0); }, kFrame));
    show("hud_9_prompt");

    MeetGuard(player, 16, true);
    ASSERT_TRUE(game.WaitUntil([] { return GetAwarenessMeter().Get().mCount > 0; }, kFrame));
    game.Wait(0.4f, kFrame);
    show("hud_10_noticed");
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && Length3(actor->GetPosition() - player.GetPosition()) < 40)
        {
            AddTag(actor->GetId(), GetLocalPlayer()->GetId(), false, true);
        }
    }
    game.Wait(0.5f, kFrame);
    EXPECT_GT(GetTagMarkers().mCount, 1u);
    show("hud_11_marked");

    FeedKey(kKeyTab, true);
    game.Wait(0.8f, kFrame);
    show("hud_12_map");
    FeedKey(kKeyTab, false);
    game.Wait(0.5f, kFrame);
    game.PressKey('2');
    game.Wait(0.6f, kFrame);
    EXPECT_TRUE(gHUD.mShowsWheel);
    show("hud_8_other_weapon");
    game.Wait(2, kFrame);
    EXPECT_FALSE(gHUD.mShowsWheel);
    game.Pause();
    ASSERT_TRUE(game.See(Names::kPausePage));
    show("hud_13_pause");
    game.GoBack();
    game.Wait(1);
    FindActor(player.GetId())->SetActorOptionByte(false);
    ASSERT_TRUE(game.Run("Player.Die"));
    game.Wait(2.2f, kFrame);
    show("hud_14_down");
    ASSERT_TRUE(game.Choose("GameOver.TryAgain"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay());
    game.Wait(2);
    NoteShot(1, 1, 240);
    NoteShot(2, 0, 0);
    ASSERT_TRUE(game.Run("Dravik2.Cheat.SkipLevel") && game.See(Names::kMissionCompletePage));
    EXPECT_GT(GetStatValue(1023), 0u) << "the time";
    show("hud_15_result");
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(HUD, CanBeReadInEverySituation)
{
    ReadEverySituation(320, 180, false);
}

TEST(HUD, DISABLED_Looks)
{
    ReadEverySituation(1280, 720, true);
}

TEST(HUD, DISABLED_LooksOnALargeScreen)
{
    ReadEverySituation(1920, 1080, true);
}

TEST(HUD, DISABLED_LooksOnAWideScreen)
{
    ReadEverySituation(3440, 1440, true);
}
}
