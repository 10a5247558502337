// The campaign in the menus: missions, difficulty, and what the player has found and won.

#include "core/streams/memory_stream.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/objectives/objective.h"
#include "entity/core/class_instance_table.h"
#include "frontend/screens/loading_page.h"
#include "frontend/screens/missions.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "game/spawners/spawn_controller.h"
#include "gui/core/page_registry.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/list_box.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/files/compressed.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/player_profile.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
static std::u16string AskDetail(u32 line)
{
    GUICommandBinding command;
    SetBindingName(command, "Frontend.SinglePlayer.MissionSelect.PopulateDetail");
    CommandAnswer answer;
    RunForAnswer(command, std::to_string(line).c_str(), answer);
    return answer.mText;
}

class CampaignMenuWith : public testing::TestWithParam<Device>
{
};

TEST_P(CampaignMenuWith, StartsTheMissionOfACard)
{
    Player player(kWithPictures, GetParam());
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    gPlayerProfile.mFoundBottles[PlayerProfile::kFirstBottle + 2] = true;
    gPlayerProfile.mFoundGold[PlayerProfile::kFirstGold] = gPlayerProfile.mFoundGold[PlayerProfile::kFirstGold + 4] =
        true;
    gPlayerProfile.mBestScores[0] = 4200;
    ASSERT_TRUE(player.Choose("MainMenuPage.Play") && player.See(Names::kCampaignPage));
    player.TakePicture("campaign");
    ASSERT_TRUE(player.Choose("Campaign.Missions") && player.See(Names::kMissionsPage));
    player.Wait(0.5f);
    player.TakePicture("missions");
    EXPECT_EQ(AskDetail(0), u"Last Light");
    EXPECT_EQ(AskDetail(2), u"1 / 4");
    EXPECT_EQ(AskDetail(3), u"2 / 5");
    EXPECT_EQ(AskDetail(4), u"4200");

    const ListBox *cards = AsListBox(FindGUIWidget(HashName("Missions.Cards")));
    ASSERT_TRUE(cards && cards->GetFilledCount() > 0);
    if (GetParam() == Device::Mouse)
    {
        const Rect card = cards->GetItem(0)->GetRect();
        player.PointAt((card.mMin.x + card.mMax.x) / 2, (card.mMin.y + card.mMax.y) / 2);
        player.Click();
    }
    else
    {
        GetParam() == Device::Pad ? player.PressPad(kPadA) : player.PressKey(kKeyReturn);
    }
    ASSERT_TRUE(player.See(Names::kStartDifficultyPage));
    EXPECT_EQ(GetSelectedMission(), 0);
    const i32 *line = FindConsoleVariable(u"FrontEnd.SinglePlayer.Campaign.SelectedDifficultyButton")->mStorage.mInt;
    EXPECT_EQ(*line, 1) << "pages can show what the preset with the focus means";
    player.TakePicture("difficulty");
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMissionsPage)) << "one can think again";
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kCampaignPage));
    EXPECT_EQ(GetSelectedMission(), kNoMission);
    player.GoBack();
    ASSERT_TRUE(player.Choose("MainMenuPage.Play") && player.Choose("Campaign.New") &&
                player.Choose("StartDifficulty.easy") && player.WaitUntil(IsWaitingForPlayer));
    player.Wait(0.5f);
    player.TakePicture("briefing");
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMainMenuPage)) << "also when the briefing is read";
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST_P(CampaignMenuWith, MixesADifficulty)
{
    Player player(kWithPictures, GetParam());
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Play") &&
                player.Choose("Campaign.New"));
    ASSERT_TRUE(player.Choose("StartDifficulty.own") && player.See(Names::kStartMixPage));
    gPlayerProfile.mSpawnerPlayers = 4; // as the line does
    player.GoBack();
    ASSERT_TRUE(player.Choose("StartDifficulty.own") && player.See(Names::kStartMixPage));
    EXPECT_EQ(gPlayerProfile.mSpawnerPlayers, 1) << "it hasn't been taken";
    player.Wait(0.3f);
    const auto change = [&player](const char *line, u32 key, u32 button, i32 expected)
    {
        ListBox *list = AsListBox(FindGUIWidget(HashName(line)));
        ASSERT_TRUE(list);
        EXPECT_EQ(list->GetSelection(), 1) << "as it was before: medium";
        if (GetParam() == Device::Mouse)
        {
            const u32 arrow = expected > 1 ? list->mControls.mDownArrowId : list->mControls.mUpArrowId;
            const Rect place = list->FindChildById(arrow)->GetRect();
            player.PointAt((place.mMin.x + place.mMax.x) / 2, (place.mMin.y + place.mMax.y) / 2);
            player.Click();
        }
        else
        {
            for (u32 step = 0; step < 8 && Player::GetFocus() != line; ++step)
            {
                GetParam() == Device::Pad ? player.PressPad(kPadDown) : player.PressKey(kKeyDown);
            }
            GetParam() == Device::Pad ? player.PressPad(button) : player.PressKey(key);
        }
        player.Wait(0.2f);
        EXPECT_EQ(list->GetSelection(), expected) << line;
    };
    change("StartMix.Enemies", kKeyLeft, kPadLeft, 0);
    change("StartMix.Signs", kKeyRight, kPadRight, 2);
    player.TakePicture("difficulty_mix");
    ASSERT_TRUE(player.Choose("StartMix.Start"));
    ASSERT_TRUE(player.WaitUntil([] { return GetApplicationState() == ApplicationState::InLevel; }));
    const GameRuleOptions &options = gGameSettings.mOptions;
    EXPECT_EQ(options.mDifficulty, 0u);
    EXPECT_EQ(options.mAiDifficulty, HashName("easy"));
    EXPECT_EQ(options.mWeaponDifficulty, HashName("medium"));
    EXPECT_EQ(options.mTacticalDifficulty, HashName("hard"));
    EXPECT_EQ(gPlayerProfile.mDifficulty.mPreset, 0u);
    EXPECT_EQ(gPlayerProfile.mMissionDifficulty, DifficultyChoice()) << "missions by themselves have their own";
    EXPECT_EQ(GetCurrentLevelName(), HashName("Fort_LVL01"));
    EXPECT_EQ(gPlayerProfile.mProgress.mFarthestAlone, HashName("Fort_LVL01"));
    EXPECT_EQ(player.TakeOutput(), "");
}

/// Adds a fourth mission, for one player and for friends, to the data in the working folder. There is no third one.
static void AddFourthMission()
{
    ChunkFileWriter file;
    for (const char *mode : {"solo", "coop_campaign"})
    {
        const NameHash name = HashName(mode);
        const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Text("Mission", "Mill_LVL04"),
                                                     BlueprintAttributeData::Text("Environment", "Mill"),
                                                     BlueprintAttributeData::Hash("gamemode", name)};
        const BlueprintData mission = {name, 0, attributes};
        const BlueprintCategoryData category = {name, {&mission, 1}};
        WriteBlueprintsChunk(file, {&category, 1});
        WriteLevelEntryChunk(file, {name, 0, name, name});
    }
    std::filesystem::create_directory("DLCData");
    ASSERT_TRUE(WriteDataFile("DLCData/Mill.mdat", file.Finish(), DataFileMode::Zlb));
}

TEST(Campaign, GoesOnWithAndWithoutTheMissionsOfContentPacks)
{
    const TestFolder data;
    GameDriver::LinkDataWithoutLevels();
    std::filesystem::remove("Envs");
    std::filesystem::create_symlink(GameDriver::GetBuiltDataFolder() + "/Envs", "Envs");
    AddFourthMission();
    Player player({.mWidth = 320, .mHeight = 240, .mDataFolder = data.GetPath(), .mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel("Column/Column_LVL02"));
    player.Run("Dravik2.Cheat.SkipLevel");
    ASSERT_TRUE(player.See(Names::kMissionCompletePage));
    EXPECT_EQ(Player::GetFocus(), "MissionComplete.Continue") << "though there is no third mission";
    EXPECT_EQ(GetCampaignProgressIndex(true), 3u);

    constexpr NameHash kGone = HashName("Gone_LVL05");
    gPlayerProfile.mProgress.mFarthestAlone = kGone;
    EXPECT_EQ(GetCampaignProgressIndex(true), 3u) << "he has played all that are left";
    NoteCampaignLevel(HashName("Fort_LVL01"));
    EXPECT_EQ(gPlayerProfile.mProgress.mFarthestAlone, kGone) << "the pack may come back";

    gGameSettings.mIsCampaign = false;
    gPlayerProfile.mProgress.mFarthestAlone = 0;
    gPlayerProfile.mProgress.mFarthestTogether = HashName("Column_LVL02");
    NoteCampaignLevel(HashName("Mill_LVL04"));
    EXPECT_EQ(gPlayerProfile.mProgress.mFarthestTogether, HashName("Mill_LVL04"));
}

/// A challenge starts at the decisive part of the mission, and doesn't affect the campaign.
TEST(Challenge, BeginsAtTheLamp)
{
    Player player(kWithPictures);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Play") &&
                player.Choose("Campaign.Challenge") && player.See(Names::kChallengePage));
    player.PressKey(kKeyRight);
    player.Wait(0.3f);
    player.TakePicture("challenge");
    player.Run("Frontend.SinglePlayer.Challenge.PopulateMapList 0");
    EXPECT_EQ(player.TakeOutput(), "Last Light\n") << "no other mission has one";
    ASSERT_TRUE(player.Choose("Challenge.Start") && player.Choose("StartDifficulty.easy") &&
                player.WaitUntil(IsWaitingForPlayer));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Play; }, GameDriver::kFrameTime));
    for (u32 frame = 0; frame < 5; ++frame)
    {
        player.Frame(0.1f);
        const bool isAtLamp = Length3(FindLocalPlayerActor()->GetPosition() - kFortLamp) < 4;
        EXPECT_GT(GetScreenFadeColour() >> 24, isAtLamp ? 128u : 254u) << frame;
    }
    ASSERT_TRUE(player.ReachPlay());
    const auto isHolding = []
    {
        const Objective *hold = GetObjectives().FindClassInstance(HoldLampObjective);
        return hold && hold->mContent.mState == ObjectiveState::Ready;
    };
    ASSERT_TRUE(player.WaitUntil(isHolding));
    player.Wait(2);
    EXPECT_LT(Length3(FindLocalPlayerActor()->GetPosition() - kFortLamp), 4);
    EXPECT_EQ(CountLivingEnemies(), 0u) << "the first attack hasn't been heard yet";
    for (const u32 id : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        EXPECT_EQ(GetObjectives().FindClassInstance(id)->mContent.mState, ObjectiveState::Skipped)
            << id << ": the HUD would report it as complete";
    }
    EXPECT_TRUE(player.WaitUntil([] { return GetGateHeight() < 0.05f; })) << "though he hasn't come through it";
    ASSERT_TRUE(player.ReachCheckpoint() && player.Frame());
    WaitForSavedFiles();
    EXPECT_FALSE(HasCloudFile("checkpoint4.cld"));

    FeedFocus(false); // he does something else while it loads
    ASSERT_TRUE(player.Run("Core.Restart") && player.See(Names::kPausePage));
    EXPECT_EQ(GetScreenFadeColour() >> 24, 255u) << "he still stands on the bridge";
    FeedFocus(true);
    player.GoBack();
    ASSERT_TRUE(player.ReachPlay());
    EXPECT_LT(Length3(FindLocalPlayerActor()->GetPosition() - kFortLamp), 4);
    ASSERT_TRUE(player.Run("Dravik2.Cheat.SkipLevel") && player.See(Names::kMissionCompletePage));
    player.Wait(0.5f);
    player.TakePicture("challenge_won");
    EXPECT_EQ(player.TakeOutput(), "");
    player.Run("FrontEnd.InGame.MissionComplete.PopulateStatHeaders 1");
    EXPECT_EQ(player.TakeOutput(), "Best shot\n") << "as of a mission";
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    EXPECT_FALSE(IsChallengeSelected());
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(Challenge, OffersLevelsOfContentPacks)
{
    Player player;
    HeaderLevel header;
    header.mKey = HashName("Column_LVL02");
    header.mFolder.AssignText("Column");
    header.mFileName.AssignText("Column_LVL02");
    header.mLoadouts[0] = HashName(Names::kPlayerLoadout);
    const HeaderLevelText texts[] = {{0, u"Extra", u"What to do there"}};
    ChunkFileWriter file;
    WriteHeaderLevelChunk(file, header, texts);
    const Span<const u8> bytes = file.Finish();
    MemoryStream stream(bytes.mData, bytes.mCount);
    ASSERT_TRUE(ReadChunks(stream, "extra.hdr"));

    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Play") &&
                player.Choose("Campaign.Challenge") && player.See(Names::kChallengePage));
    player.PressKey(kKeyDown);
    player.PressKey(kKeyRight);
    player.Wait(0.3f);
    player.Run("Frontend.SinglePlayer.Challenge.PopulateMapList 0");
    player.Run("Frontend.SinglePlayer.Challenge.PopulateGameTypeList 0");
    EXPECT_EQ(player.TakeOutput(), "Extra\nExtra mission\n");
    Loadout own = GetDefaultLoadout();
    own.mThings[0].mCount = 1;
    ChooseLoadout(own);
    ASSERT_TRUE(player.Choose("Challenge.Start") && player.Choose("StartDifficulty.easy") &&
                player.WaitUntil(IsWaitingForPlayer));
    EXPECT_EQ(GetOwnLoadout(), GetDefaultLoadout()) << "the level brings one";
    ChooseLoadout({});
    EXPECT_EQ(GetPreferredLoadout(), Loadout()) << "not his own if he leaves all of it";
    EXPECT_EQ(gPlayerProfile.mLoadout, own) << "which he will have in others";
    EXPECT_STREQ(GetCurrentLevelPath(), "envs\\Column\\Column_LVL02.pc");
    EXPECT_FALSE(IsChallengeSelected()) << "the whole level is played";
    const auto *briefing = AsText(
        FindMenuPage(HashName(Names::kLevelLoadingPage))->FindChildByNameHash(HashName("Loadout.Briefing"), true));
    ASSERT_TRUE(briefing);
    EXPECT_EQ(std::u16string(briefing->GetTextElementText()), u"What to do there");
}

INSTANTIATE_TEST_SUITE_P(Devices, CampaignMenuWith, testing::Values(Device::Keyboard, Device::Mouse, Device::Pad),
                         [](const auto &test) {
                             return test.param == Device::Keyboard ? "Keyboard"
                                    : test.param == Device::Mouse  ? "Mouse"
                                                                   : "Pad";
                         });
}
