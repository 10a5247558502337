#include "flow/campaign_menu.h"

#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "flow/app_state.h"
#include "flow/checkpoint_head.h"
#include "gui/core/menu_page.h"
#include "gui/core/message_box.h"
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
#include "resources/levels/level_catalogue.h"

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
}

void ForgetWonLevel()
{
    const bool isWon = GetLevelResult().mKind != 0;
    if (isWon && !IsMultiplayerGame() && !gGameSettings.mIsBenchmark)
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

static void UpdateCanContinue()
{
    CheckpointHead head;
    sCanContinue = ReadCheckpointHead(head);
    if (MenuPage *page = FindMenuPage(HashName(Names::kMainMenuPage)))
    {
        page->ReapplyVisibility();
    }
}

/// The main menu opens.
static bool OpenCampaign(bool showHelp)
{
    if (!showHelp)
    {
        UpdateCanContinue();
    }
    return true;
}

/// It stays among the player's files, for the data that it was made with.
static void RefuseCheckpoint()
{
    constexpr i32 kPriority = 3;
    GetCheckpointBuffer().Reset(false);
    UpdateCanContinue();
    if (MenuPage *page = FindMenuPage(HashName(Names::kMainMenuPage)))
    {
        page->FocusInitialWidget(); // the line that had it has gone
    }
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, kPriority, HashName(kForeignCheckpoint)), true);
}

static bool ContinueCampaign(bool showHelp)
{
    CheckpointHead head;
    if (showHelp || GetApplicationState() != ApplicationState::FrontEnd || !ReadCheckpointHead(head))
    {
        return true;
    }
    char path[96];
    if (head.mDataId != ReadDataId() || !FindLevelFile(head.mLevel, path, sizeof path))
    {
        RefuseCheckpoint();
        return true;
    }
    ContinueFromCheckpoint();
    PlayAlone(path);
    return true;
}

void RegisterCampaignCommands()
{
    sCanContinue = false;
    RegisterCommand(u"Frontend.SinglePlayer.Campaign.OnInit", OpenCampaign);
    RegisterBoolVariable(u"FrontEnd.SinglePlayer.Campaign.CanContinue", &sCanContinue);
    RegisterCommand(u"FrontEnd.SinglePlayer.Campaign.OnContinuePressed", ContinueCampaign);
}
}
