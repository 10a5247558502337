#include "frontend/screens/result_pages.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/achievement_triggers.h"
#include "frontend/match/match_end.h"
#include "frontend/online/leaderboards_page.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/difficulty.h"
#include "frontend/screens/loading_page.h"
#include "frontend/screens/missions.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/result_statistics.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "gui/gui.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/selected_level.h"
#include "resources/data_names.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/text_tables.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <initializer_list>
#include <utility>

namespace Kovra
{
static constexpr NameHash kCompletePage = HashName(Names::kMissionCompletePage);
static constexpr NameHash kFailurePage = HashName(Names::kGameOverPage);

static bool sIsLastMission;    // in its list
static NameHash sReason;       // key of a text that the level has sent with its end, or 0
static NameHash sNextTogether; // the mission after the one that friends have won, until they are in their lobby

static const LevelEntry *FindNextLevel()
{
    const LevelList list = IsMultiplayerGame() ? LevelList::Campaign : LevelList::Solo;
    const i32 place = FindLevelIndex(GetCurrentLevelName(), list);
    return place >= 0 ? GetListedLevel(FindNextLevelIndex(place, list), list) : nullptr;
}

NameHash TakeNextLevelTogether()
{
    return std::exchange(sNextTogether, 0);
}

bool IsShowingResults()
{
    return IsMenuPageListedOpen(kCompletePage) || IsMenuPageListedOpen(kFailurePage) || IsMatchEndShown();
}

/// Returns whether this is a single mission that the player had won before. It doesn't affect the campaign's progress.
static bool IsMissionRepeated()
{
    const i32 mission = FindLevelIndex(GetCurrentLevelName(), LevelList::Solo);
    const bool wasWon = mission >= 0 && (mission < static_cast<i32>(GetCampaignProgressIndex(true)) ||
                                         gPlayerProfile.mBestScores[mission] != 0);
    return wasWon && GetSelectedMission() != kNoMission;
}

/// Stores the victory in the profile.
static void KeepSuccess()
{
    if (IsChallengeSelected())
    {
        return;
    }
    const bool isRepeated = IsMissionRepeated(); // check before the score is stored
    IsMultiplayerGame() ? NoteMissionWon(GetCurrentLevelName(), GetPlayerInfoClients().GetCount()) : KeepMissionScore();
    if (FindLevelEntry(GetCurrentLevelName()))
    {
        const LevelEntry *next = FindNextLevel();
        const NameHash name = next ? GetLevelEntryNameHash(*next) : 0;
        if (!isRepeated)
        {
            NoteNextLevel(name, static_cast<u32>(GetSelectedMission() + 1));
        }
        if (!isRepeated && !IsMultiplayerGame())
        {
            KeepDifficulty(gPlayerProfile.mNextDifficulty);
        }
        sNextTogether = IsMultiplayerGame() ? name : 0;
    }
    EnterGameOnBoards();
    CountCareerGame();
}

void OnLevelEnd()
{
    UpdateCareer(); // include the last shot
    DropConfirmBox();
    if (IsAdversarialGame())
    {
        if (GetGameStats().mCounters[static_cast<u32>(Statistic::PlayTime)] != 0) // else he joined after the end
        {
            EnterGameOnBoards();
            CountCareerGame();
        }
        SaveProfile();
        if (GetLevelResult().mOutcome != static_cast<u32>(GameOutcome::HostLeaves))
        {
            OpenMatchEnd();
        }
        return;
    }
    if (gGameSettings.mIsBenchmark)
    {
        return;
    }
    const EndGamePayload &result = GetLevelResult();
    for (const u32 silent : {3u, 4u, 8u}) // outcomes that the player knows about
    {
        if (result.mOutcome == silent)
        {
            return;
        }
    }
    if (IsMultiplayerGame())
    {
        TellResultStatistics();
        SetLocalPauseRequest(false); // his friends may still be in the last scene
    }
    const bool isCompleted = result.mKind != 0;
    if (isCompleted)
    {
        KeepSuccess();
    }
    RaiseAchievementEvent(AchievementEvent::kLevelEnded, 0);
    SaveProfile();
    // Friends follow their host.
    sIsLastMission = IsChallengeSelected() || !FindNextLevel() || (IsMultiplayerGame() && !GetLobby().IsLobbyActive());
    sReason = result.mWord;
    CloseAllMenuPages(true);
    OpenMenuPage(isCompleted ? kCompletePage : kFailurePage);
}

void OpenDeathPage()
{
    sReason = 0; // it may be left from an earlier end
    OpenMenuPage(kFailurePage);
}

// Console commands for the pages

/// Returns whether the player can go on to the next mission, and take his friends along.
static bool MayContinue()
{
    return IsMenuPageListedOpen(kCompletePage) && !sIsLastMission && (!IsMultiplayerGame() || CanGoOnTogether());
}

static bool ContinueToNext()
{
    const LevelEntry *next = MayContinue() ? FindNextLevel() : nullptr;
    if (next && IsMultiplayerGame())
    {
        GoOnTogether();
    }
    else if (next)
    {
        char path[96];
        FormatString(path, sizeof(path), "Envs\\%s\\%s.pc", GetLevelFolder(*next), GetLevelName(*next));
        SelectLevel(path);
        RequestBriefing();
        ContinueToNextLevel();
    }
    return true;
}

/// Prints the heading. Campaigns have their own page for failure. The reason can bring its own heading.
static bool PrintTitle()
{
    const char *key = gGameSettings.mIsCampaign || IsLevelComplete() ? "MissionComplete.Heading" : "GameOver.Heading";
    const char16_t *title = FindText(HashName(Names::kMenuTexts), HashNameContinue(sReason, ".Heading"));
    title = title ? title : FindText(HashName(Names::kMenuTexts), HashName(key));
    return ConsolePrintLine(title ? title : u"Mission Success / Failed");
}

/// Returns false if there is no reason. The page then keeps its own text.
static bool PrintReason()
{
    const char16_t *text = sReason != 0 ? FindText(HashName(Names::kMenuTexts), sReason) : nullptr;
    return text && ConsolePrintLine(text);
}

/// Returns false if the level has no heading of its own. The page then keeps its text.
static bool PrintFailureTitle()
{
    const NameHash key = HashNameContinue(GetCurrentLevelName(), ".GameOver");
    const char16_t *title = FindText(HashName(Names::kMenuTexts), key);
    return title && ConsolePrintLine(title);
}

/// Prints why the players have lost. Those who die again and again read how to make the game easier.
static bool PrintFailureNote()
{
    constexpr u32 kOften = 3;
    const bool isEasy = gGameSettings.mOptions.mAiDifficulty == HashName("easy");
    if (sReason != 0 || isEasy || CountDeathsSinceCheckpoint() < kOften)
    {
        return PrintReason();
    }
    return ConsolePrintLine(GetMenuText("GameOver.Easier"));
}

void StartResultPages()
{
    sReason = sNextTogether = 0;
    RegisterBoolVariable(u"Frontend.InGame.IsLastMission", &sIsLastMission);
    RegisterCommand(u"FrontEnd.InGame.MissionComplete.ContinueToNextLevel", ContinueToNext);
    RegisterCommand(u"Frontend.InGame.MissionComplete.ShouldDisplayContinue",
                    [] { return ConsolePrint(u"%d", MayContinue()); });
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateTitleText",
                            [](i32, bool noArgument) { return noArgument || PrintTitle(); });
    RegisterCommand(u"FrontEnd.InGame.GameOver.PopulateTitleText", PrintFailureTitle);
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateSubtitleText",
                            [](i32, bool noArgument) { return noArgument || PrintReason(); });
    RegisterCommand(u"FrontEnd.InGame.GameOver.PopulateSubtitleText", [] { return PrintFailureNote(); });
    RegisterResultStatistics();
}
}
