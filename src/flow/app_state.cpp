#include "flow/app_state.h"

#include "audio/audio.h"
#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/time/frame_timer.h"
#include "flow/async_loader.h"
#include "flow/benchmark.h"
#include "flow/content_box.h"
#include "flow/dedicated_server.h"
#include "flow/flow_steps.h"
#include "flow/front_end_loading.h"
#include "flow/level_states.h"
#include "flow/network_steps.h"
#include "flow/startup_loading.h"
#include "frontend/frontend.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/screen_bars.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "net/talk/chat.h"
#include "net/talk/remote_console.h"
#include "net/talk/votes.h"
#include "play/game_settings.h"
#include "play/save_requests.h"
#include "saves/profile/cloud_file.h"
#include "scenes/films/fullscreen_movie.h"

namespace Kovra
{
static bool sQuit;
static bool sUsesGamePad;

static void SwitchApplicationState()
{
    const ApplicationState state = GetRequestedApplicationState();
    if (state != GetApplicationState())
    {
        RunApplicationSteps(GetApplicationState(), Moment::Leave);
        SetApplicationState(state);
        RunApplicationSteps(state, Moment::Enter);
    }
}

static void RunStartupState()
{
    if (RunLoadStateMachine())
    {
        RequestApplicationState(ApplicationState::FrontEnd);
    }
}

static void RunFrontEnd()
{
    UpdateFrontEnd(UpdateFrontEndWorld);
    if (GetFeSubState() == FeMainMenu)
    {
        ShowBenchmarkResult();
    }
    UpdateDedicatedServer();
}

/// Runs the film in place of the game. The game stands still, but others still hear from this machine.
static void ShowFullscreenMovie()
{
    NetworkMessageStep();
    StepFullscreenMovie();
    NetworkSendStep();
}

static void RunStateStep()
{
    if (IsFullscreenMoviePlaying())
    {
        return ShowFullscreenMovie();
    }
    switch (GetApplicationState())
    {
    case ApplicationState::Startup:
        RunStartupState();
        break;
    case ApplicationState::InLevel:
        RunLevelPlayState();
        break;
    case ApplicationState::LevelStartSync:
        RequestApplicationState(ApplicationState::InLevel); // the level is chosen already
        break;
    case ApplicationState::Quit:
        sQuit = true;
        break;
    case ApplicationState::FrontEnd:
        RunFrontEnd();
        break;
    }
}

static void UpdateGamePadFlag()
{
    sUsesGamePad = IsPadInUse();
}

static void ShareMouseOutsidePlay()
{
    const bool isPlayed = GetApplicationState() == ApplicationState::InLevel && GetLevelState() == LevelState::Play;
    ShareMouseWithDesktop(!isPlayed || GetFocusedPage() || IsConsoleOpen());
}

/// Menus and loading screens have sounds too.
static void UpdateAudioWithoutTasks()
{
    const bool tasksRun =
        GetApplicationState() == ApplicationState::FrontEnd
            ? IsLoaderIdle()
            : GetApplicationState() == ApplicationState::InLevel && GetLevelState() == LevelState::Play;
    if (GetApplicationState() != ApplicationState::Startup && !tasksRun)
    {
        UpdateAudio(kUpdateMixer | kUpdateSounds);
    }
}

static constexpr FlowStep kFrameSteps[] = {
    {"state of the program", SwitchApplicationState},
    {"lobby", UpdateLobbies},
    {"whether the player uses a pad", UpdateGamePadFlag},
    {"who has the mouse", ShareMouseOutsidePlay},
    {"audio, while no update tasks run", UpdateAudioWithoutTasks},
    {"checkpoints, profile", UpdateProfileSaves},
    {"files that have been saved", ReportSavedFiles},
    {"content that is installed meanwhile", LookForNewContent},
    {"server: its log, and what is typed for it", RunServerConsole},
    {"what the state does", RunStateStep},
    {"clocks", UpdateFrameTimer},
    {"chat", UpdateChat},
    {"votes", UpdateVotes},
    {"remote console", [] { UpdateRemoteConsole(GetLobby()); }},
    {"chat lines and kill feed grow old", ExpireChatLines},
};

bool RunFrame()
{
    RunFlowSteps(kFrameSteps);
    return !sQuit;
}

void ResetApplicationState()
{
    SetApplicationState(ApplicationState::Startup);
    RequestApplicationState(ApplicationState::Startup);
    sQuit = false;
    SetLetterboxAspect(16.0f / 9);
    ResetGameSettings();
    ResetStartupLoading();
    ResetFrontEndWorld();
}

void ShutdownGameFlow()
{
    RequestApplicationState(ApplicationState::Quit);
    SwitchApplicationState();
    LeaveFrontEndWorld(); // start-up may have loaded parts of it
    ShutdownAsyncLoader();
}

void RegisterGamePadFlag()
{
    RegisterBoolVariable(u"Player.UsingGamePad", &sUsesGamePad);
}
}
