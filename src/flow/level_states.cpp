#include "flow/level_states.h"

#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "flow/checkpoint.h"
#include "flow/flow_steps.h"
#include "flow/loading_screen.h"
#include "flow/network_steps.h"
#include "flow/restarts.h"
#include "flow/update_tasks.h"
#include "frontend/screens/key_options.h"
#include "frontend/screens/level_pages.h"
#include "frontend/screens/loading_page.h"
#include "frontend/screens/result_pages.h"
#include "gui/core/open_pages.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/screen_fade.h"
#include "play/selected_level.h"
#include "render/core/renderer.h"
#include "resources/data_names.h"
#include "scenes/cutscene_registry.h"

namespace Kovra
{
namespace
{
constexpr f32 kEndFadeTime = 3;
constexpr u32 kBlack = 0xFF000000;
constexpr u32 kLevelGroup = 3; // of textures

f32 sTimer; // seconds left in a state that waits
bool sRestoresCheckpoint;
}

void RequestLevelRestart(bool fromCheckpoint)
{
    if (!HasStateToRestore(fromCheckpoint))
    {
        if (IsNetworkGame() && !IsHost())
        {
            return EndLevel(DisconnectReason::ServerReset); // the others have restarted, and would wait for him
        }
        // Reloads the level from its files. In a network game that would separate the player from the others.
        IsNetworkGame() ? ShowRestartNotice(false) : ContinueToNextLevel();
        return;
    }
    sRestoresCheckpoint = fromCheckpoint;
    RequestLevelState(LevelState::CloseMenus);
}

bool GoesBackToCheckpoint()
{
    return sRestoresCheckpoint && HasCheckpoint();
}

/// Queues the level's file with this extension.
static void QueueLevelFile(const char *extension, u8 *digest = nullptr)
{
    char path[96];
    if (GetLevelFilePath(extension, path, sizeof(path)))
    {
        QueueLoadFile(path, digest);
    }
}

/// Loads the map at once, as the loading page may show it.
static void LoadLevelMap()
{
    char path[96];
    if (GetLevelFilePath(".map", path, sizeof(path)))
    {
        LoadChunkFileInGroup(path, "InGame", kLevelGroup);
    }
}

static void QueuePlayerFiles()
{
    QueueLoadFile(Names::kLevelPagesFile);
    QueueLoadFile(Names::kOptionsPagesFile);
    QueueLoadFile(Names::kGlobalPagesFile);
}

void LoadLevelSet()
{
    ResetLoadQueue();
    ResetLoadingPage();
    if (gGameSettings.mIsBenchmark)
    {
        ShowLoadingScreen(Names::kLoadingPagesFile, HashName(Names::kBenchmarkLoadingPage), false);
    }
    else
    {
        LoadLevelMap();
        ShowLoadingScreen(Names::kLevelLoadingPagesFile, GetLevelPage(kPageLoadout), true);
        QueuePlayerFiles();
    }
    SetLoadingScreenShown(true);
    QueueLoadFile(Names::kLevelsFile);
    u8 *digest = IsMultiplayerGame() ? gLevelProgress.mDigest : nullptr;
    QueueLevelFile(".world", digest); // visible and solid parts, if the level shares them with another scene
    QueueNeededFile(GetCurrentLevelPath(), digest);
    if (!IsAdversarialGame())
    {
        QueueLevelFile(".ent", digest); // enemies and events
    }
    QueueLevelFile(".ts");
    if (IsMultiplayerGame())
    {
        QueueLoadFile("GUIMenu\\multiplayer.gui");
        QueueLoadFile("Chars\\MP.pc");
        QueueLoadFile("Chars\\MP.ts");
    }
    RequestLoadSet("InGame", kLevelGroup);
}

void ShowRestoreScreen()
{
    ResetLoadQueue();
    ShowLoadingScreen(Names::kLoadingPagesFile, GetLevelPage(kPageLevelChange), true);
    SetLoadingScreenShown(true);
    RequestLoadSet("InGame", kLevelGroup); // already loaded, but the loader closes the page
}

// Steps of a frame, one for each state

/// Returns false when the time is up.
static bool CountDown()
{
    sTimer -= gFrameTimer.mFrameTime;
    return sTimer > 0;
}

static bool IsGameReady()
{
    return !gFlowHooks.mIsGameReady || gFlowHooks.mIsGameReady();
}

static bool ArePlayersReady()
{
    return !gFlowHooks.mArePlayersReady || gFlowHooks.mArePlayersReady();
}

static void StepLoad()
{
    NetworkSendStep();
    if (IsLoading())
    {
        return;
    }
    if (IsLoadIncomplete())
    {
        NoteLevelFailure();
        EndLevel(DisconnectReason::None);
    }
    else
    {
        RequestLevelState(LevelState::CountDown);
    }
}

static void StepCountDown()
{
    if (!CountDown() || !IsMultiplayerGame() || IsGameReady())
    {
        RequestLevelState(RunsEntities() ? LevelState::Synchronise : LevelState::WaitForHost);
    }
}

/// Returns true if the player cancels the wait. On the loadout page the key only leads back.
static bool IsWaitBrokenOff()
{
    const NameHash weapons = HashName(Names::kLoadoutPage);
    const bool isPressed = IsInputButtonDown(kKeyboardMouse, kKeyEscape) || IsInputButtonDown(kFirstPad, kPadB);
    return isPressed && !IsMenuPageOpen(weapons);
}

static void StepWaitForHost()
{
    if (IsWaitBrokenOff())
    {
        EndLevel(DisconnectReason::Unknown);
    }
    else if (GetLocalMachineId() != kNoEntity)
    {
        RequestLevelState(LevelState::Synchronise);
    }
    else if (!CountDown())
    {
        EndLevel(DisconnectReason::Timeout);
    }
}

static void StepSynchronise()
{
    if (IsGameReady())
    {
        RequestLevelState(RunsEntities() ? LevelState::WaitForPlayers : LevelState::WaitForLevel);
    }
}

static void StepWaitForPlayers()
{
    if (ArePlayersReady() && IsBriefingOver())
    {
        RequestLevelState(LevelState::StartWorld);
    }
}

static void StepWaitForLevel()
{
    NetworkSendStep();
    if (CallHook(gFlowHooks.mIsHostReady) && GetLevelTimer() != 0)
    {
        RequestLevelState(LevelState::StartWorld);
    }
    else if (!CountDown())
    {
        EndLevel(DisconnectReason::Timeout);
    }
}

static void StepStartWorld()
{
    NetworkSendStep();
    if (IsLoaderIdle())
    {
        RequestLevelState(LevelState::FadeIn);
    }
}

static void StepFadeIn()
{
    RunWorkerTask();
    RequestLevelState(LevelState::Play);
}

static void StepPlay()
{
    UpdateLevel();
    if (!IsLevelComplete() || IsCutscenePlaying())
    {
        return;
    }
    if (!IsScreenFadeActive())
    {
        StartScreenFade(FadeMode::ToColour, kEndFadeTime, kBlack);
    }
    else if (IsScreenFadeSettled())
    {
        RequestLevelState(LevelState::Results);
    }
}

static void StepCloseMenus()
{
    if (!IsMenuPageClosing(GetCurrentMenuPageName()))
    {
        RequestLevelState(LevelState::Restore);
    }
}

static void StepRestore()
{
    if (RestoreLevel(sRestoresCheckpoint))
    {
        RequestLevelState(RunsEntities() ? LevelState::WaitForPlayers : LevelState::WaitForLevel);
    }
    else
    {
        NoteLevelFailure();
        EndLevel(DisconnectReason::Unknown);
    }
}

static void StepResults()
{
    UpdateLevel();
    if (!IsShowingResults())
    {
        ReturnToFrontEnd();
    }
}

static void RunLevelEnd()
{
    if (!CountDown() && !IsLoading())
    {
        RequestApplicationState(gLevelProgress.mHasNextLevel ? ApplicationState::LevelStartSync
                                                             : ApplicationState::FrontEnd);
    }
}

namespace
{
struct StateRow
{
    void (*mStep)();
    f32 mTime; // longest time in this state, in seconds
    /// The loader and network messages go on, and only the loading screen is drawn.
    bool mIsLoading;
    bool mIsUnguarded = false; // runs without a game
};
}

// Indexed by LevelState
static constexpr StateRow kStates[] = {
    {StepLoad, 0, true},
    {StepCountDown, 40, true},
    {StepWaitForHost, 60, true},
    {StepSynchronise, 0, true},
    {StepWaitForPlayers, 0, true},
    {StepWaitForLevel, 120, true},
    {StepStartWorld, 0, true},
    {StepFadeIn, 0, true},
    {StepPlay, 0, false},
    {StepCloseMenus, 0, true},
    {StepRestore, 0, true},
    {StepResults, 0, false},
    {RunLevelEnd, 1, true, true},
};

static void StopForGood()
{
    if (gLevelProgress.mEndReason != DisconnectReason::None)
    {
        ConsolePrint(u"connection terminated/failed, reason = %S", DisconnectReasonName(gLevelProgress.mEndReason));
    }
    SetReadyToContinue(true);
    AbortLoading();
}

static void EnterLevelState(LevelState state)
{
    gLevelProgress.mState = state;
    if (state != LevelState::None)
    {
        sTimer = kStates[static_cast<u32>(state)].mTime;
    }
    if (state == LevelState::End)
    {
        StopForGood();
    }
    RunLevelSteps(state, Moment::Enter);
}

/// Returns true if the level was won or lost before anybody left.
static bool HasResult()
{
    return IsLevelComplete() && GetLevelResult().mOutcome != static_cast<u32>(GameOutcome::HostLeaves);
}

static void SwitchLevelPlayState()
{
    // A state requested while another is entered starts in the next frame, but the end starts at once.
    const LevelState state = gLevelProgress.mRequested;
    if (state == gLevelProgress.mState)
    {
        return;
    }
    const bool isLeft = state == LevelState::None || state == LevelState::End;
    if (isLeft && gLevelProgress.mState == LevelState::Play && HasResult())
    {
        // A player who leaves before he has seen the results keeps what he has won.
        RunLevelSteps(LevelState::Play, Moment::Leave);
        EnterLevelState(LevelState::Results);
    }
    RunLevelSteps(gLevelProgress.mState, Moment::Leave);
    if (HasPendingRebind())
    {
        ResetPendingRebind();
    }
    EnterLevelState(state);
    const bool isLevelLeft = state == LevelState::None;
    if (!isLevelLeft && state != LevelState::End && gLevelProgress.mRequested == LevelState::End)
    {
        EnterLevelState(LevelState::End);
    }
}

void ResetLevelPlayState()
{
    gLevelProgress = {};
    RequestLevelState(LevelState::Load);
    SetLevelTimer(0);
}

void LeaveLevelStates()
{
    RequestLevelState(LevelState::None);
    SwitchLevelPlayState();
}

/// Returns true if the level can go on. Players who see or read how it has ended aren't disturbed if the host leaves.
static bool CanRunLevelStep()
{
    if (gLevelProgress.mState == LevelState::Results && IsShowingResults())
    {
        return true;
    }
    const bool hasGame = IsMessageRoutingSetUp();
    const DisconnectReason reason = hasGame ? CallHook(gFlowHooks.mGetSessionEnd) : DisconnectReason::Unknown;
    if (hasGame && HasResult() && reason != DisconnectReason::ClientQuit)
    {
        return true;
    }
    if (reason != DisconnectReason::None)
    {
        EndLevel(reason);
        return false;
    }
    return true;
}

static void DrawLevelFrame()
{
    if (kStates[static_cast<u32>(gLevelProgress.mState)].mIsLoading || IsLoading())
    {
        DrawLoadingFrame();
    }
    else
    {
        RenderGameFrame();
    }
}

void RunLevelPlayState()
{
    SwitchLevelPlayState();
    if (gLevelProgress.mState == LevelState::None)
    {
        return;
    }
    const StateRow &row = kStates[static_cast<u32>(gLevelProgress.mState)];
    if (row.mIsUnguarded || CanRunLevelStep())
    {
        if (row.mIsLoading)
        {
            ConsoleInputStep();
            ServiceLoader();
            NetworkMessageStep();
        }
        row.mStep();
        if (row.mIsLoading)
        {
            FlushNetworkSendQueues();
        }
    }
    DrawLevelFrame();
}
}
