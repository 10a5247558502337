#include "game/achievements/achievements.h"

#include "entity/messages/achievement_triggers.h"
#include "flow/checkpoint.h"
#include "frontend/screens/career_statistics.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/characters/players.h"
#include "game/moves/locomotion/body_probe.h"
#include "game/objects/pickup.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/text_tables.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/statistics_table.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <map>

namespace Kovra
{
/// Returns the notices for the HUD, by number of the achievement.
static std::map<u32, std::pair<u32, u32>> TakeNotices()
{
    std::map<u32, std::pair<u32, u32>> notices;
    for (const AchievementNotice *notice; (notice = GetAchievementNotice()) != nullptr; RemoveAchievementNotice())
    {
        notices[notice->mAchievement] = {notice->mCurrent, notice->mTarget};
    }
    return notices;
}

TEST(Achievements, AreGivenForWhatIsDone)
{
    Player player(kQuick);
    ASSERT_TRUE(player.ReachFrontEnd());
    AchievementState state;
    for (u32 place = 0; GetOfferedAchievement(place, state); ++place)
    {
        for (const char *ending : {".Name", ".Text"})
        {
            const NameHash key = HashNameContinue(HashName(state.mName), ending);
            EXPECT_TRUE(FindText(HashName(Names::kMenuTexts), key)) << state.mName << ending;
        }
    }
    using Notices = std::map<u32, std::pair<u32, u32>>;
    const struct
    {
        u32 mStatistic, mBefore, mNow;
        Notices mTold;
    } kCases[] = {{0, 99, 100, {{1, {100, 1000}}}},
                  {0, 100, 150, {}},
                  {0, 999, 1000, {{1, {1000, 1000}}}},
                  {0, 1000, 1100, {{2, {1100, 5000}}}},
                  {59, 18, 19, {{20, {19, 20}}}},
                  {59, 19, 21, {{20, {20, 20}}}},
                  {59, 21, 22, {}},
                  {62, 0, 1, {{5, {1, 1}}}},
                  {63, 4, 5, {}}}; // not offered
    for (const auto &test : kCases)
    {
        CountForAchievements(test.mStatistic, test.mBefore, test.mNow);
        EXPECT_EQ(TakeNotices(), test.mTold) << test.mStatistic << ": " << test.mNow;
    }
    for (const u32 achievement : {1u, 5u, 20u})
    {
        EXPECT_TRUE(IsAchievementUnlocked(achievement));
    }
    EXPECT_FALSE(IsAchievementUnlocked(2));

    RaiseAchievementEvent(AchievementEvent::kBottleFound, 20);
    RaiseAchievementEvent(AchievementEvent::kBottleFound, 20);
    RaiseAchievementEvent(AchievementEvent::kBottleFound, 40);
    RaiseAchievementEvent(AchievementEvent::kGoldFound, 24);
    EXPECT_EQ(std::count(std::begin(gPlayerProfile.mFoundBottles), std::end(gPlayerProfile.mFoundBottles), true), 1);
    EXPECT_EQ(std::count(std::begin(gPlayerProfile.mFoundGold), std::end(gPlayerProfile.mFoundGold), true), 0);
    EXPECT_FALSE(gIsCollectibleFound(25));
    EXPECT_EQ(TakeNotices(), (Notices{{24, {1, 8}}}));
    for (i32 bar = 25; bar < 50; ++bar)
    {
        RaiseAchievementEvent(AchievementEvent::kGoldFound, bar);
    }
    EXPECT_TRUE(gIsCollectibleFound(25) && IsAchievementUnlocked(23));

    // The second mission with friends: it takes all four.
    const GameMode before = std::exchange(gGameSettings.mMode, GameMode::CoopCampaign);
    for (const u32 players : {3u, 4u})
    {
        NoteMissionWon(GetLevelNameHash(1, LevelList::Campaign), players);
        RaiseAchievementEvent(AchievementEvent::kLevelEnded, 0);
        EXPECT_EQ(IsAchievementUnlocked(11), players == 4);
    }
    EXPECT_FALSE(IsAchievementUnlocked(10) || gPlayerProfile.mChaptersTogetherElite[1]);
    gGameSettings.mMode = before;

    LoadProfile();
    EXPECT_TRUE(IsAchievementUnlocked(5) && gIsCollectibleFound(49));
    EXPECT_FALSE(IsAchievementUnlocked(2));
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(Achievements, ShowOnTheHUDAndOnTheirPage)
{
    Player player(kWithPictures);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const auto kill = [&player](i32 statistic)
    {
        for (Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 &&
                GetBlueprintInteger(FindObjectBlueprint(*actor), kKillStatistic, 0) == statistic)
            {
                DamageEvent event = MakeDamageEvent(HashName("Bullet"), actor->GetId(), 100000);
                event.mWeapon = HashName("shotgun");
                event.mInstigator = event.mSecondId = FindLocalCharacter();
                SendDamageEvent(event);
                player.Wait(0.3f);
                return;
            }
        }
        ADD_FAILURE() << "nobody counts for " << statistic;
    };
    kill(55);
    const u32(&counters)[GameStatistics::kCounterCount] = GetGameStats().mCounters;
    EXPECT_EQ(counters[55], 1u);
    EXPECT_EQ(counters[58], 0u);
    EXPECT_EQ(counters[u32(Statistic::ShotgunKills)], 1u);

    AddToStatistic(static_cast<Statistic>(59), 19);
    AddToStatistic(Statistic::HeadKills, 500);
    player.Wait(0.5f);
    player.TakePicture("achievement_near");
    player.Wait(9);
    player.TakePicture("achievement_won");

    const EntityId captain = AddEnemy("Captain", FindLocalPlayerActor()->GetPosition() + Vector3{0, 0, 3}).GetId();
    LootCorpse(*FindLocalPlayerActor(), captain);
    EXPECT_FALSE(IsAchievementUnlocked(29)) << "he is alive";
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, captain, 10000));
    player.Wait(0.3f);
    LootCorpse(*FindLocalPlayerActor(), captain);
    EXPECT_TRUE(IsAchievementUnlocked(29));

    // The checkpoint keeps them, even after a restart of the program.
    const StatisticsTable before = GetGameStatsTable();
    ASSERT_TRUE(player.ReachCheckpoint());
    player.Wait(1);
    KeepGameStats(StatisticsTable());
    ASSERT_TRUE(RestartFromCheckpoint(true));
    player.Wait(1);
    ASSERT_TRUE(player.ReachPlay());
    EXPECT_EQ(GetGameStatsTable().mCounters[59], before.mCounters[59]);

    ASSERT_TRUE(player.Run("Core.Quit") && player.Choose("MainMenuPage.Career") && player.See("Career"));
    player.TakePicture("career");
    ASSERT_TRUE(player.Choose("Career.Achievements") && player.See("Achievements"));
    player.Wait(0.5f);
    player.TakePicture("achievements");
    player.GoBack();
    EXPECT_TRUE(player.See("Career"));
    EXPECT_EQ(player.TakeOutput(), "");
}
}
