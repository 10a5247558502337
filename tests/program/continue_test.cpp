// Continues a game after a restart of the program.

#include "audio/dialogue/dialogue.h"
#include "core/containers/dynamic_array.h"
#include "core/startup/user_files.h"
#include "data/fort/fort_objectives.h"
#include "entity/messages/message_router.h"
#include "flow/campaign_menu.h"
#include "frontend/screens/confirm_box.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/players.h"
#include "game/weapons/firearm.h"
#include "gui/core/message_box.h"
#include "platform/files/files.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/last_checkpoint.h"
#include "play/save_requests.h"
#include "play/selected_level.h"
#include "play/subtitle.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/files/data_id.h"
#include "resources/text/text_tables.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "saves/users/local_user.h"
#include "tests/program/player.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <fstream>
#include <set>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace Kovra
{
// The focus in the main menu tells the tests whether there is a game to continue: they expect it
// on kContinue if there is one and on kPlay if there is none.
static constexpr char kContinue[] = "MainMenuPage.Continue";
static constexpr char kPlay[] = "MainMenuPage.Play";

/// All files of the player.
static std::filesystem::path GetSaves()
{
    // EXPECT_ is used because ASSERT_ can't leave a function that returns a value. The result is a
    // path with its own copy of the characters, so the local array may go.
    char path[kLongestPath];
    EXPECT_TRUE(BuildSettingsPath("Corvane Velmoran 2", path, sizeof path));
    return path;
}

// Counts each actor without a player that still has health. Ids are kept instead of pointers, so a
// set taken before a restart can be compared with one taken after it. The set is sorted, so its
// first element is the smallest id.
static std::set<EntityId> FindLivingEnemies()
{
    std::set<EntityId> living;
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
        {
            living.insert(actor->GetId());
        }
    }
    return living;
}

// Needs a running level in which the local player has a character, because the result of the
// search is dereferenced at once. Call it after ReachPlay().
static Actor &GetSoldier()
{
    return *FindActor(FindLocalCharacter());
}

// The cast isn't checked at run time: the soldier must hold a firearm when this is called.
static u32 CountRounds()
{
    return static_cast<const Firearm *>(GetSoldier().GetCurrentWeapon())->GetClipRounds();
}

/// Things that a player would miss if they weren't restored.
struct Game
{
    Vector3 mPlace;
    std::set<EntityId> mEnemies;
    u32 mRounds = 0;
};

// Taken at the start of the level, at the checkpoint and after continuing, so that the three
// states can be compared. Like its helpers it needs a level in play.
static Game Describe()
{
    return {GetSoldier().GetPosition(), FindLivingEnemies(), CountRounds()};
}

// Tests that restart the program call PlayUntilThePowerGoes() or EndProgram() first, which fill
// mKept, then create a new Player, and then call GiveBackSave() before they leave the title page.
// mBegin and mSaved outlive the first Player, so the continued game can be measured against both.
class ContinuedGame : public testing::Test
{
protected:
    /// An enemy falls, a shot is fired, the player has moved on, and the power fails.
    void PlayUntilThePowerGoes()
    {
        // This player is destroyed at the end of the function, so the test can create another one
        // as the next start of the program.
        Player player(kQuick);
        ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
        EXPECT_EQ(Player::GetFocus(), kPlay) << "nothing to continue yet";
        ASSERT_TRUE(player.Choose(kPlay) && player.Choose("Campaign.Missions") && player.See(Names::kMissionsPage));
        player.PressKey(kKeyReturn); // the first card
        ASSERT_TRUE(player.Choose("StartDifficulty.hard") && player.ReachPlay());
        player.Wait(1);
        mBegin = Describe();
        // With at least two, one can fall and there is still somebody left to compare after the
        // restore.
        ASSERT_GT(mBegin.mEnemies.size(), 1u);
        // Walking, the shot and the fallen enemy each change one member of Game, so that the
        // checkpoint differs from the start of the level in all three.
        player.HoldKey('W', 1);
        player.Click();
        SendDamageEvent(MakeDamageEvent(HashName("Base"), *mBegin.mEnemies.begin(), 10000));
        player.Wait(1);
        // The continued game is expected to show exactly this number, so the enemy who fell above
        // must not add to the counter.
        AddToStatistic(Statistic::Kills, kKills);
        // Sent before the checkpoint, so that the saved state includes it. The test of the
        // restored game expects the subtitle that belongs to this stage of the level.
        SendEntityMessage(GetSoldier(), CreateEntityMessage(MessageId::ReadyObjective), WallAttackObjective);
        ASSERT_TRUE(player.ReachCheckpoint());
        mSaved = Describe();
        // Without these differences a level that merely began again would pass for a restored one.
        ASSERT_GT(Length3(mSaved.mPlace - mBegin.mPlace), 1);
        ASSERT_LT(mSaved.mEnemies.size(), mBegin.mEnemies.size());
        ASSERT_LT(mSaved.mRounds, mBegin.mRounds);
        player.HoldKey('W', 1); // is lost
        EndProgram(player);
    }

    /// Ends the program, and keeps its files for the next start.
    void EndProgram(Player &player) const
    {
        // Saving goes on in the background, so a copy made earlier could miss files or catch half
        // of one. The copy is made before the player stops, so nothing that is written while
        // stopping gets into it, just as if the power had failed.
        WaitForSavedFiles();
        std::filesystem::copy(GetSaves(), mKept.GetPath(), std::filesystem::copy_options::recursive);
        player.Stop();
        EXPECT_EQ(player.TakeOutput(), "");
    }

    /// Restores the files for the next start of the program.
    void GiveBackSave() const
    {
        // The order matters: the user is stopped before the folder is exchanged and started again
        // on the new files. The old folder has to go first, since a copy without an overwrite
        // option fails on files that exist. LoadProfile() comes last, to replace what the new
        // program has already read.
        StopLocalUser();
        std::filesystem::remove_all(GetSaves());
        std::filesystem::copy(mKept.GetPath(), GetSaves(), std::filesystem::copy_options::recursive);
        ASSERT_EQ(StartLocalUser(), UserStart::Ready);
        LoadProfile();
    }

    // Not zero, so that a counter that was lost or reset is noticed.
    static constexpr u32 kKills = 7;
    TestFolder mKept;
    Game mBegin;
    Game mSaved;
};

TEST_F(ContinuedGame, IsKeptIfTheDiskHadNoRoomAtTheFirstStart)
{
    Player player(kQuick);
    StopLocalUser();
    const std::filesystem::path saves = GetSaves();
    std::filesystem::remove_all(saves);
    // A plain file with the folder's name keeps the folder from being created, so nothing can be
    // stored. Starting the user must succeed nevertheless.
    std::ofstream(saves) << "a file in place of the folder";
    ASSERT_EQ(StartLocalUser(), UserStart::Ready);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.BeginCampaign() && player.ReachPlay());
    ASSERT_TRUE(player.ReachCheckpoint());
    player.Wait(1);

    // From here on the folder can be created. The messages about the failed writes are dropped, so
    // that the check at the end covers just what happens afterwards.
    std::filesystem::remove(saves);
    player.TakeOutput();
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Leave") && player.Choose("MessageBox.Yes"));
    // The checkpoint was reached while nothing could be written, so it has to be continued from
    // memory. The file expected below can only have been written after the obstacle was gone.
    ASSERT_TRUE(player.Choose(kContinue) && player.ReachPlay());
    WaitForSavedFiles();
    EXPECT_TRUE(HasCloudFile("checkpoint4.cld"));
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST_F(ContinuedGame, IsAsItWasAfterANewStartOfTheProgram)
{
    PlayUntilThePowerGoes();
    Player player(kWithPictures);
    GiveBackSave();
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    EXPECT_EQ(Player::GetFocus(), kContinue);
    player.Wait(0.5f);
    player.TakePicture("continue_menu");
    player.PressKey(kKeyReturn);
    // Passing through the Restore state shows that the checkpoint is loaded and that the level
    // doesn't simply begin.
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    const Game now = Describe();
    // The saved place is more than 1 away from the start of the level, so a soldier at the start
    // would fail this limit of 0.3.
    EXPECT_LT(Length3(now.mPlace - mSaved.mPlace), 0.3f);
    EXPECT_EQ(now.mEnemies, mSaved.mEnemies);
    EXPECT_EQ(now.mRounds, mSaved.mRounds);
    EXPECT_EQ(GetGameStats().mCounters[u32(Statistic::Kills)], kKills);
    // Still 7 and not 14: the kills of the restored game must not be added to the career a second
    // time.
    EXPECT_EQ(gCareer[0].mCounters[u32(Statistic::Kills)], kKills) << "of all games: the same ones";
    EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName("hard")) << "as that mission was chosen";
    EXPECT_TRUE(player.WaitUntil([] { return IsSpeakerTalking(kNoEntity) && GetSubtitle()[0] != 0; }));
    EXPECT_EQ(std::u16string(GetSubtitle()), FindText(HashName(Names::kSpokenTexts), HashName("GetIn")))
        << "he is told once more what to do, but not of an earlier attack";

    // Players who change their mind continue with the old difficulty, and so do players who are called away by friends.
    ASSERT_TRUE(player.Run("Core.Quit") && player.Choose(kPlay) && player.Choose("Campaign.Missions") &&
                player.See(Names::kMissionsPage));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.Choose("StartDifficulty.easy") && player.Choose("MessageBox.No"));
    EXPECT_EQ(gPlayerProfile.mMissionDifficulty.mPreset, HashName("hard"));
    // Here the question is taken away without an answer, while above it was answered with no.
    // Neither may change the stored difficulty.
    ASSERT_TRUE(player.Choose("StartDifficulty.easy") && player.WaitUntil([] { return GetFirstMessageBox(); }));
    DropConfirmBox();
    EXPECT_EQ(gPlayerProfile.mMissionDifficulty.mPreset, HashName("hard"));
    // Walks back page by page in the reverse order of opening, which ends in the main menu, where
    // the next step begins.
    for (const char *page : {Names::kStartDifficultyPage, Names::kMissionsPage, Names::kCampaignPage})
    {
        ASSERT_TRUE(player.See(page));
        player.GoBack();
    }

    // Players who start a new game and leave before the next checkpoint still have the old one.
    ASSERT_TRUE(player.BeginCampaign() && player.ReachPlay());
    player.Wait(1);
    // As many enemies as at the first start, so this is a new game and not the restored one, which
    // has fewer.
    EXPECT_EQ(FindLivingEnemies().size(), mBegin.mEnemies.size());
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    EXPECT_EQ(Player::GetFocus(), kContinue);

    // After a victory the mission is over and the next one is offered, now and after the next start.
    ASSERT_TRUE(player.Choose(kContinue) && player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) &&
                player.ReachPlay());
    // The result of the command doesn't matter as long as the page of the completed mission
    // appears.
    ASSERT_TRUE(player.Run("Dravik2.Cheat.SkipLevel") || player.See(Names::kMissionCompletePage));
    ASSERT_TRUE(player.See(Names::kMissionCompletePage));
    EXPECT_EQ(Player::GetFocus(), "MissionComplete.Continue");
    player.Wait(0.5f);
    player.TakePicture("continue_won");
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    // Reads the profile from its files again, so the progress checked below has been stored and
    // isn't just left in memory.
    LoadProfile();
    EXPECT_EQ(GetCampaignProgressIndex(true), 1u) << "its card is open";
    EXPECT_EQ(Player::GetFocus(), kContinue);
    player.Wait(0.5f);
    player.TakePicture("continue_next");
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.WaitUntil([] { return GetApplicationState() == ApplicationState::InLevel; }));
    EXPECT_EQ(GetCurrentLevelName(), HashName("Column_LVL02"));
    EXPECT_EQ(player.TakeOutput(), "");
}

/// For pages where left and right change a line.
static void GoUpTo(Player &player, const char *widget)
{
    // The focus is checked before each press, so nothing is pressed if it is already there. The
    // limit of 16 ends the search for a widget that isn't on the page, and the check below then
    // reports it.
    for (u32 step = 0; step < 16 && Player::GetFocus() != widget; ++step)
    {
        player.PressKey(kKeyUp);
    }
    EXPECT_EQ(Player::GetFocus(), widget);
}

/// Expects "Continue" to load this level with this difficulty.
static void ExpectContinued(Player &player, const char *level, const char *difficulty, i32 players)
{
    // Starts in the main menu and ends in play, so callers have to quit before they call it again.
    // Level and options are checked as soon as the level is entered.
    ASSERT_TRUE(player.Choose(kContinue) &&
                player.WaitUntil([] { return GetApplicationState() == ApplicationState::InLevel; }));
    EXPECT_EQ(GetCurrentLevelName(), HashName(level));
    EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName(difficulty));
    EXPECT_EQ(gGameSettings.mOptions.mSimulatedPlayers, players);
    ASSERT_TRUE(player.ReachPlay());
}

TEST_F(ContinuedGame, KeepsItsDifficulty)
{
    {
        Player player(kWithPictures);
        ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose(kPlay) && player.Choose("Campaign.New") &&
                    player.See(Names::kStartDifficultyPage));
        GoUpTo(player, "StartDifficulty.Players");
        // Presses right four times, for 1, 2, 3 and 4. The continued game is then expected to have
        // 4 simulated players, and 3 after a single press of left.
        for (u32 players = 1; players < 5; ++players)
        {
            player.PressKey(kKeyRight);
        }
        player.TakePicture("difficulty_players");
        GoUpTo(player, "StartDifficulty.hard");
        player.PressKey(kKeyReturn);
        ASSERT_TRUE(player.ReachPlay() && player.ReachCheckpoint() && player.Run("Core.Quit"));

        // It isn't changed by a new campaign that is left before its first checkpoint, nor by a challenge.
        ASSERT_TRUE(player.BeginCampaign("easy") && player.ReachPlay());
        // The easy game really ran with its own setting, so "hard" can later come only from what
        // was kept for the checkpoint.
        EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName("easy"));
        ASSERT_TRUE(player.Run("Core.Quit") && player.Choose(kPlay) && player.Choose("Campaign.Challenge") &&
                    player.Choose("Challenge.Start") && player.Choose("StartDifficulty.medium") && player.ReachPlay());
        // The challenge even reaches a checkpoint of its own, and still the campaign's checkpoint
        // and its difficulty have to stay.
        ASSERT_TRUE(player.ReachCheckpoint() && player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
        EndProgram(player);
    }
    // The first player has ended with the block above, so this one is a new start. It must get the
    // difficulty from the files.
    Player player(kWithPictures);
    GiveBackSave();
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    ExpectContinued(player, "Fort_LVL01", "hard", 4);

    // The main menu's options change it, and so do those of the pause menu.
    ASSERT_TRUE(player.Run("Core.Quit") && player.Choose("MainMenuPage.Options") &&
                player.Choose("Options.Difficulty") && player.See(Names::kDifficultyPage));
    EXPECT_EQ(Player::GetFocus(), "Difficulty.hard");
    GoUpTo(player, "Difficulty.Players");
    player.PressKey(kKeyLeft);
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Back"));
    ExpectContinued(player, "Fort_LVL01", "hard", 3);
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Difficulty") &&
                player.See(Names::kDifficultyPage));
    GoUpTo(player, "Difficulty.medium");
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.See(Names::kOptionsPage) && player.Run("Core.Quit"));
    ExpectContinued(player, "Fort_LVL01", "medium", 3);

    // Playing a mission again doesn't change where the campaign continues.
    ASSERT_TRUE(player.Run("Dravik2.Cheat.SkipLevel") && player.See(Names::kMissionCompletePage) &&
                player.Run("Core.Quit") && player.Choose(kPlay) && player.Choose("Campaign.Missions") &&
                player.See(Names::kMissionsPage));
    // Plays the first mission again up to its end, with a checkpoint and another difficulty. The
    // campaign must still go on with the second mission, on medium and with 3 players.
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.Choose("StartDifficulty.easy") && player.ReachPlay() && player.ReachCheckpoint() &&
                player.Run("Dravik2.Cheat.SkipLevel") && player.See(Names::kMissionCompletePage) &&
                player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    ExpectContinued(player, "Column_LVL02", "medium", 3);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST_F(ContinuedGame, OfAnOlderVersionIsAsHardAsTheProfileSays)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.BeginCampaign("hard") && player.ReachPlay() &&
                player.ReachCheckpoint());
    gPlayerProfile.mCheckpointDifficulty = {}; // as its files are read
    // A checkpoint without a difficulty of its own takes the one from the profile. Beginning an
    // easy game changes the profile's choice, so the "hard" has to be kept for the checkpoint
    // before that.
    ASSERT_TRUE(player.Run("Core.Quit") && player.BeginCampaign("easy") && player.ReachPlay() &&
                player.Run("Core.Quit"));
    ExpectContinued(player, "Fort_LVL01", "hard", 1);
    ASSERT_TRUE(player.Run("Core.Quit") && player.BeginCampaign("easy") && player.ReachPlay() &&
                player.ReachCheckpoint() && player.Run("Core.Quit"));
    ExpectContinued(player, "Fort_LVL01", "easy", 1); // it has replaced the other
}

TEST_F(ContinuedGame, BeginsItsLevelAgainWithOtherData)
{
    PlayUntilThePowerGoes();
    TestFolder data;
    GameDriver::LinkDataWithoutLevels();
    // Just the folders are linked. The files beside them are left out, so Data.id can be written
    // here with other content and not through a link into the built data.
    for (const auto &entry : std::filesystem::directory_iterator(GameDriver::GetBuiltDataFolder() + "/Envs"))
    {
        if (entry.is_directory())
        {
            std::filesystem::create_directory_symlink(entry, "Envs" / entry.path().filename());
        }
    }
    const u32 otherId = 12345;
    ASSERT_TRUE(WriteWholeFile("Envs/Data.id", &otherId, sizeof otherId));
    Player player({.mWidth = 960, .mHeight = 540, .mDataFolder = data.GetPath(), .mDrawsWorld = false});
    // The id is the number in the file plus the version of the saved state, so a change of either
    // one makes older checkpoints foreign. The checkpoint was made above with the usual data and
    // carries another id.
    EXPECT_EQ(ReadDataId(), otherId + kSavedStateVersion);
    GiveBackSave();
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose(kContinue));
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName(kOldCheckpointQuestion));
    player.TakePicture("continue_other_data");
    // Declining must leave the checkpoint alone: choosing to continue again brings up the same
    // question.
    ASSERT_TRUE(player.Choose("MessageBox.No") && player.See(Names::kMainMenuPage));
    ASSERT_TRUE(player.Choose(kContinue) && player.Choose("MessageBox.Yes") && player.ReachPlay());
    EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName("hard"));
    // Compared with mBegin, not mSaved: the level starts afresh with all enemies and rounds, and
    // just the difficulty is kept.
    EXPECT_EQ(FindLivingEnemies(), mBegin.mEnemies);
    EXPECT_EQ(CountRounds(), mBegin.mRounds);
    EXPECT_TRUE(HasCloudFile("checkpoint4.cld")) << "the other data may come back";
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(DamagedFiles, AreToldInTheMainMenu)
{
    Player player({.mWidth = 960, .mHeight = 540, .mArguments = "-language=german", .mDrawsWorld = false});
    char path[kLongestPath];
    // The 7 bytes are the word without its terminating zero.
    ASSERT_TRUE(BuildUserPath("localstats.cld", path, sizeof path) && WriteWholeFile(path, "damaged", 7));
    LoadProfile();
    // Taking the output here also empties it, so the check after the main menu sees only later
    // messages.
    EXPECT_NE(player.TakeOutput().find("It was renamed to"), std::string::npos);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMessageBoxPage));
    player.Wait(0.5f);
    player.TakePicture("damaged_files");
    player.PressKey(kKeyReturn);
    EXPECT_TRUE(player.See(Names::kMainMenuPage));
    EXPECT_EQ(player.TakeOutput(), "");

    // A write error is also reported, once.
    std::filesystem::remove_all(GetSaves());
    std::ofstream(GetSaves()) << "a file in place of the folder";
    // Both rounds fail to save in the same way. The first must show a message box, the second must
    // stay in the main menu, while the output reports the error each time.
    for (const char *page : {Names::kMessageBoxPage, Names::kMainMenuPage})
    {
        ChangeProfile(ProfileFile::Settings);
        SaveProfile();
        WaitForSavedFiles();
        player.Wait(0.5f);
        EXPECT_TRUE(player.See(page));
        player.TakePicture(std::string("unsaved_files_") + page);
        EXPECT_NE(player.TakeOutput().find("can't be written"), std::string::npos);
        CloseAllMessageBoxes();
        player.Wait(0.5f);
    }

    // The player can play all the same.
    EXPECT_EQ(StartLocalUser(), UserStart::Ready);
    EXPECT_EQ(GetUserId(), 0u);
    ASSERT_TRUE(player.Choose("MainMenuPage.Together") && player.See(Names::kMessageBoxPage));
    EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName("Notice.NoUserFolder"));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel) && player.ReachCheckpoint());
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Load") && player.Frame() && player.ReachPlay());
    StopLocalUser();
}

TEST(FullDisk, KeepsNoCheckpointFromItsPlace)
{
    Player player(kQuick);
    char path[kLongestPath];
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.BeginCampaign() && player.ReachPlay() &&
                player.ReachCheckpoint() && player.Frame());
    WaitForSavedFiles();
    // Checkpoints are written to a draft first. A folder with the draft's name can't be opened as
    // a file, so the new checkpoint fails while the first one stays in its place.
    ASSERT_TRUE(BuildUserPath("checkpoint4.cld.draft", path, sizeof path) && CreateFolder(path)); // prevents writing
    // Moves the soldier, so that the second checkpoint differs from the one that is already
    // stored.
    player.HoldKey('W', 1);
    ASSERT_TRUE(player.ReachCheckpoint() && player.Frame());
    WaitForSavedFiles();
    player.Wait(0.5f);
    EXPECT_NE(player.TakeOutput().find("The checkpoint can't be written"), std::string::npos);

    // In the main menu it is stored if there is room by then, and nobody reads that it will be lost.
    std::filesystem::remove(path);
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    WaitForSavedFiles();
    DynamicArray<u8> payload;
    ASSERT_TRUE(ReadCloudFile("checkpoint4.cld", payload));
    const Span<const u8> checkpoint = GetCheckpointBuffer().GetData();
    // The file must hold the checkpoint that is in memory, which is the second one and not the one
    // stored before the disk was full.
    EXPECT_TRUE(std::equal(checkpoint.begin(), checkpoint.end(), payload.begin()));

    // A victory leads to the next mission, not back to the checkpoint.
    ASSERT_TRUE(player.Choose(kContinue) && player.ReachPlay() && CreateFolder(path));
    ASSERT_TRUE(player.Run("Dravik2.Cheat.SkipLevel") && player.See(Names::kMissionCompletePage) &&
                player.Run("Core.Quit") && player.Choose("MessageBox.Confirm"));
    ExpectContinued(player, "Column_LVL02", "medium", 1);
}

TEST(FullDisk, CheckpointIsStoredByQuittingOnceThereIsRoom)
{
    Player player(kQuick);
    char path[kLongestPath];
    ASSERT_TRUE(player.Choose("TitlePage.Start") && BuildUserPath("checkpoint4.cld", path, sizeof path));
    const std::string draft = std::string(path) + ".draft";
    ASSERT_TRUE(CreateFolder(draft.c_str())); // prevents writing
    ASSERT_TRUE(player.BeginCampaign() && player.ReachPlay() && player.ReachCheckpoint() && player.Frame());
    WaitForSavedFiles();
    player.Wait(0.5f);
    // Makes sure that the write was really prevented. Otherwise the file found at the end would
    // prove nothing about quitting.
    EXPECT_FALSE(PathExists(path));

    std::filesystem::remove(draft);
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Quit") && player.Choose("MessageBox.Yes"));
    // A frame returns false once the program is about to end. The file is looked for after Stop(),
    // when saving is over.
    EXPECT_FALSE(player.Frame());
    player.Stop();
    EXPECT_TRUE(PathExists(path));
}

// The checkpoint has to stay first: the code below uses kFiles[0] to ask whether there is a game
// to continue.
static constexpr const char *kFiles[] = {
    "checkpoint4.cld", "playerprofile.cld", "generalgamesettings.cld", "localstats.cld", "achievements.cld"};

/// Continues from where the last process was killed, and saves all the time. The first byte it writes says that it has
/// begun.
[[noreturn]] static void PlayUntilKilled(const std::string &folder, int pipe)
{
    Player player(kQuick);
    // The player has started with another folder, so the user is stopped, pointed to the shared
    // one and started again.
    StopLocalUser();
    SetUserFolder(UserFolder::Data, folder.c_str());
    // Each step runs only if the ones before it succeeded. After a failure no byte is written and
    // the process exits, which the parent notices as the end of the pipe.
    bool isFine = StartLocalUser() == UserStart::Ready && player.ReachFrontEnd();
    LoadProfile();
    const bool canContinue = HasCloudFile(kFiles[0]);
    isFine = isFine && player.Choose("TitlePage.Start") &&
             (canContinue ? player.Choose(kContinue) : player.BeginCampaign()) &&
             (!canContinue || player.WaitUntil([] { return GetLevelState() == LevelState::Restore; })) &&
             player.ReachPlay();
    player.Wait(1);
    isFine = isFine && player.ReachCheckpoint() && player.Frame();
    WaitForSavedFiles(); // the first one is there: from now on there always is one
    // Sends the terminating zero of the empty string. Then it goes on saving the profile and
    // checkpoints without waiting, so that the kill is likely to hit a write.
    while (isFine && write(pipe, "", 1) == 1)
    {
        for (const u32 file : {1u, 2u, 4u, 8u})
        {
            ChangeProfile(static_cast<ProfileFile>(file));
        }
        SaveProfile();
        isFine = player.ReachCheckpoint();
    }
    // Leaves without destructors and exit handlers, since this is a copy of the test process and
    // must not go on with its tests.
    _exit(1);
}

/// Takes minutes.
TEST(KilledGame, DISABLED_CanAlwaysBeContinued)
{
    // Shared by all rounds, so each game continues from the files that the previous kill has left.
    const TestFolder saves;
    for (u32 round = 0; round < 20; ++round)
    {
        SCOPED_TRACE(round);
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        // A fork copies just the calling thread, so the child creates its own Player afterwards
        // instead of using one of the parent.
        const pid_t game = fork();
        if (game == 0)
        {
            PlayUntilKilled(saves.GetPath(), ends[1]);
        }
        // The parent must close its copy of the writing end. Otherwise read() would wait forever
        // for a child that has ended without writing, instead of returning 0.
        close(ends[1]);
        char byte;
        ASSERT_EQ(read(ends[0], &byte, 1), 1) << "it couldn't be played";
        // Varies the moment of the kill from round to round but repeatably: 1000 microseconds in
        // round 0, 8919 in round 1, and 4352 in round 8, where 63352 % 60000 leaves 3352.
        usleep(1000 + round * 7919 % 60000);
        kill(game, SIGKILL);
        // Waits until the process is really gone, so that nothing writes to the files while they
        // are checked.
        waitpid(game, nullptr, 0);
        close(ends[0]);

        SetUserFolder(UserFolder::Data, saves.GetPath().c_str());
        ASSERT_EQ(StartLocalUser(), UserStart::Ready);
        for (const char *file : kFiles)
        {
            DynamicArray<u8> payload;
            // A file may be missing, but one that is there must be readable. The checkpoint alone
            // must exist, since the child stored one before it sent its first byte.
            EXPECT_TRUE(!HasCloudFile(file) || ReadCloudFile(file, payload)) << file;
        }
        EXPECT_TRUE(HasCloudFile(kFiles[0]));
        StopLocalUser();
        SetUserFolder(UserFolder::Data, nullptr);
    }
}

TEST(Checkpoint, DISABLED_HowLongSavingTakes)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    using Clock = std::chrono::steady_clock;
    std::vector<f64> written, stored;
    const auto count = [](std::vector<f64> &times, Clock::time_point start)
    { times.push_back(std::chrono::duration<f64, std::milli>(Clock::now() - start).count()); };
    for (u32 i = 0; i < 30; ++i)
    {
        player.Wait(0.1f);
        const Clock::time_point start = Clock::now();
        ASSERT_TRUE(SaveCheckpoint());
        count(written, start);
        // A second start time, so that adding the first result to its list isn't measured.
        const Clock::time_point middle = Clock::now();
        ChangeProfile(ProfileFile::Statistics);
        ChangeProfile(ProfileFile::Achievements);
        ChangeProfile(ProfileFile::Settings);
        SaveProfile();
        PostSaveRequest(SaveRequest::StoreCheckpoint);
        UpdateProfileSaves();
        // Measured before waiting for the files, so this is the time the game loses and not that
        // of the disk. The wait below keeps one round's writes out of the next measurement.
        count(stored, middle);
        WaitForSavedFiles();
    }
    // Of the 30 sorted times the one at index 15 is printed, about the median, so a few slow
    // rounds don't distort the result.
    std::ranges::sort(written);
    std::ranges::sort(stored);
    std::printf("state of the level: %.3f ms, handed to the saving thread: %.3f ms (%u bytes)\n",
                written[15],
                stored[15],
                GetCheckpointBuffer().GetWrittenSize());
}
}
