#include "flow/campaign_menu.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "flow/app_state.h"
#include "flow/checkpoint_head.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/difficulty.h"
#include "frontend/screens/loading_page.h"
#include "frontend/screens/missions.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/last_checkpoint.h"
#include "play/save_requests.h"
#include "play/selected_level.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/data_names.h"
#include "resources/files/data_id.h"
#include "resources/files/scan_files.h"
#include "resources/levels/file_paths.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/checkpoint_files.h"
#include "saves/profile/player_profile.h"

namespace Kovra
{
static bool sCanContinue; // console variable

void PlayAlone(const char *path)
{
    SelectLevel(path);
    gGameSettings.mIsHosting = true;
    RequestApplicationState(ApplicationState::InLevel);
}

void FetchCheckpoint()
{
    if (!HasCheckpoint())
    {
        PostSaveRequest(SaveRequest::LoadCheckpoint);
    }
    else if (IsCheckpointUnsaved())
    {
        PostSaveRequest(SaveRequest::StoreCheckpoint); // the disk may have room again
    }
}

void ForgetWonLevel()
{
    const bool isWon = GetLevelResult().mKind != 0;
    if (isWon && gGameSettings.mMode == GameMode::Solo && !IsMultiplayerGame() && !gGameSettings.mIsBenchmark)
    {
        GetCheckpointBuffer().Reset(false);
        PostSaveRequest(SaveRequest::StoreCheckpoint);
    }
}

/// Most levels aren't in the catalogue. A saved game only names its level, so nothing but a file of the game's own is
/// ever opened for it.
static bool FindLevelFile(NameHash level, char *path, u32 size)
{
    static struct
    {
        NameHash mLevel;
        char mPath[96];
    } sSearch;
    if (GetLevelPath(level, path, size))
    {
        return true;
    }
    sSearch = {level, {}};
    const auto compare = [](const char *file)
    {
        if (LevelPathNameHash(file) == sSearch.mLevel)
        {
            FormatString(sSearch.mPath, sizeof sSearch.mPath, "%s", file);
        }
        return true;
    };
    ScanFiles("Envs\\", ".pc", compare, true, false);
    return sSearch.mPath[0] != '\0' && FormatString(path, size, "%s", sSearch.mPath) != 0;
}

/// Returns the level of the checkpoint. Without one, returns the level after the mission that was won last.
static NameHash GetContinuedLevel()
{
    CheckpointHead head;
    return ReadCheckpointHead(head) ? head.mLevel : gPlayerProfile.mProgress.mContinuedAlone;
}

static void UpdateCanContinue()
{
    CheckpointHead head;
    PlayerProfile &profile = gPlayerProfile;
    const bool hasCheckpoint = ReadCheckpointHead(head);
    sCanContinue = hasCheckpoint || FindLevelEntry(profile.mProgress.mContinuedAlone);
    SavedDifficulty &saved = hasCheckpoint ? profile.mCheckpointDifficulty : profile.mNextDifficulty;
    SelectSavedGame(sCanContinue ? &saved : nullptr,
                    (hasCheckpoint ? head.mMission : profile.mProgress.mContinuedMission) != 0);
    for (const char *name : {Names::kMainMenuPage, Names::kCampaignPage})
    {
        if (MenuPage *page = FindMenuPage(HashName(name)))
        {
            page->ReapplyVisibility();
        }
    }
}

/// Prepares the menu from which the campaign continues.
static bool OpenCampaign()
{
    SelectMission(kNoMission);
    UpdateCanContinue();
    return true;
}

/// Prints the mission that the player would return to.
static bool PrintContinuedMission()
{
    const NameHash continued = GetContinuedLevel();
    const LevelEntry *level = FindLevelEntry(continued);
    const HeaderLevel *header = level ? nullptr : FindKeyedTextRecord(continued);
    const char16_t *name = level ? GetLevelDisplayName(*level) : header ? header->GetTitle() : nullptr;
    return ConsolePrintLine(name ? name : u"");
}

/// Starts the campaign from the beginning. The player chooses the difficulty next.
static bool BeginCampaign()
{
    SelectMission(kNoMission);
    gIsPrologue = true;
    return LeadToNewGame();
}

static void StartChosenGame()
{
    char path[96];
    if (GetSelectedLevelPath(path, sizeof path))
    {
        ResetGameSettings();
        gGameSettings.mMode = IsChallengeSelected() ? GameMode::CoopWaves : GameMode::Solo;
        ApplyDifficultySettings();
        RequestBriefing();
        PlayAlone(path);
    }
}

/// Asks first if there is a checkpoint: there is only one, which the new campaign or mission will overwrite.
static bool StartWithDifficulty()
{
    if (GetApplicationState() != ApplicationState::FrontEnd)
    {
        return true;
    }
    CheckpointHead head;
    if (ReadCheckpointHead(head) && !IsChallengeSelected())
    {
        ShowConfirmBox(Names::kNewGameQuestion, StartChosenGame, TakeBackDifficulty);
        return true;
    }
    StartChosenGame();
    return true;
}

/// Tells the player that the checkpoint was made with other data. Its file is kept, for that data.
static void RefuseCheckpoint()
{
    GetCheckpointBuffer().Reset(false);
    UpdateCanContinue();
    if (MenuPage *page = GetFocusedPage())
    {
        page->FocusInitialWidget(); // the line that had the focus is gone
    }
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, MessageBox::kUsualPriority, HashName(kForeignCheckpoint)),
                   true);
}

static bool FindContinuedLevelFile(char (&path)[96])
{
    CheckpointHead head;
    return ReadCheckpointHead(head) ? FindLevelFile(head.mLevel, path, sizeof path)
                                    : GetLevelPath(gPlayerProfile.mProgress.mContinuedAlone, path, sizeof path);
}

/// A checkpoint made with other data only tells which level to restart. Its file is kept until that level's first
/// checkpoint.
static void StartContinuedLevel()
{
    CheckpointHead head;
    char path[96];
    const bool hasCheckpoint = ReadCheckpointHead(head);
    if (!FindContinuedLevelFile(path))
    {
        return;
    }
    const u32 mission = hasCheckpoint ? head.mMission : gPlayerProfile.mProgress.mContinuedMission;
    SelectMission(mission <= kLevelsInList ? static_cast<i32>(mission) - 1 : kNoMission);
    ResetGameSettings();
    ApplyDifficultySettings();
    if (hasCheckpoint && head.mDataId == ReadDataId())
    {
        ContinueFromCheckpoint();
    }
    else
    {
        GetCheckpointBuffer().Reset(false);
        RequestBriefing();
    }
    PlayAlone(path);
}

static bool ContinueCampaign()
{
    if (GetApplicationState() != ApplicationState::FrontEnd)
    {
        return true;
    }
    CheckpointHead head;
    char path[96];
    const bool hasCheckpoint = ReadCheckpointHead(head);
    if (hasCheckpoint && !FindContinuedLevelFile(path))
    {
        RefuseCheckpoint();
    }
    else if (hasCheckpoint && head.mDataId != ReadDataId())
    {
        ShowConfirmBox(kOldCheckpointQuestion, StartContinuedLevel);
    }
    else
    {
        StartContinuedLevel();
    }
    return true;
}

void RegisterCampaignCommands()
{
    sCanContinue = false;
    RegisterCommand(u"Frontend.SinglePlayer.Campaign.OnInit", OpenCampaign);
    RegisterBoolVariable(u"FrontEnd.SinglePlayer.Campaign.CanContinue", &sCanContinue);
    RegisterCommand(u"FrontEnd.SinglePlayer.Campaign.OnContinuePressed", ContinueCampaign);
    RegisterCommand(u"FrontEnd.SinglePlayer.Campaign.PopulateContinuedMission", PrintContinuedMission);
    RegisterCommand(u"Frontend.SinglePlayer.Campaign.OnUpdate", [] { return true; });
    RegisterCommand(u"Frontend.SinglePlayer.Campaign.OnDeInit", [] { return true; });
    RegisterCommand(u"FrontEnd.SinglePlayer.Campaign.OnNewGamePressed", BeginCampaign);
    RegisterCommand(u"FrontEnd.SinglePlayer.Campaign.OnMissionSelectPressed",
                    [] { return LeadToPage(HashName(Names::kMissionsPage)); });
    RegisterCommand(u"Frontend.SinglePlayer.Difficulty.OnDifficultyPressed", StartWithDifficulty);
}
}
