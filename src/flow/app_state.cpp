#include "flow/app_state.h"

#include "audio/audio.h"
#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "flow/async_loader.h"
#include "flow/flow_steps.h"
#include "flow/front_end_loading.h"
#include "flow/level_states.h"
#include "flow/startup_loading.h"
#include "frontend/frontend.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "play/game_settings.h"
#include "play/save_requests.h"

namespace Kovra
{
static ApplicationState sState;
static ApplicationState sRequestedState;
static bool sQuit;
static f32 sLetterboxAspect;
static bool sUsesGamePad;

void RequestApplicationState(ApplicationState state)
{
    sRequestedState = state;
}

ApplicationState GetApplicationState()
{
    return sState;
}

static void SwitchApplicationState()
{
    const ApplicationState state = sRequestedState;
    if (state != sState)
    {
        RunApplicationSteps(sState, Moment::Leave);
        sState = state;
        RunApplicationSteps(sState, Moment::Enter);
    }
}

static void RunStartupState()
{
    if (RunLoadStateMachine())
    {
        RequestApplicationState(ApplicationState::FrontEnd);
    }
}

static void RunStateStep()
{
    switch (sState)
    {
    case ApplicationState::Startup:
        RunStartupState();
        break;
    case ApplicationState::InLevel:
        RunLevelPlayState();
        break;
    case ApplicationState::LevelStartSync:
        RunLevelStartSync();
        break;
    case ApplicationState::Quit:
        sQuit = true;
        break;
    case ApplicationState::FrontEnd:
        UpdateFrontEnd();
        break;
    }
}

static void UpdateGamePadFlag()
{
    sUsesGamePad = IsPadInUse();
}

static void ShareMouseOutsidePlay()
{
    const bool isPlayed = sState == ApplicationState::InLevel && GetLevelState() == LevelState::Play;
    ShareMouseWithDesktop(!isPlayed || GetFocusedPage() || IsConsoleOpen());
}

/// Menus and loading screens have sounds too.
static void UpdateAudioWithoutTasks()
{
    const bool tasksRun = sState == ApplicationState::FrontEnd
                              ? IsLoaderIdle()
                              : sState == ApplicationState::InLevel && GetLevelState() == LevelState::Play;
    if (sState != ApplicationState::Startup && !tasksRun)
    {
        UpdateAudio(kUpdateMixer | kUpdateSounds);
    }
}

static constexpr FlowStep kFrameSteps[] = {
    {"state of the program", SwitchApplicationState},
    {"network game: state of the connection", nullptr},
    {"whether the player uses a pad", UpdateGamePadFlag},
    {"who has the mouse", ShareMouseOutsidePlay},
    {"audio, while no update tasks run", UpdateAudioWithoutTasks},
    {"network game: link", nullptr},
    {"checkpoints, profile", UpdateProfileSaves},
    {"what the state does", RunStateStep},
    {"clocks", UpdateFrameTimer},
    {"network game: session", nullptr},
    {"chat lines and kill feed grow old", ExpireChatLines},
};

bool RunFrame()
{
    RunFlowSteps(kFrameSteps);
    return !sQuit;
}

void ListUnbuiltFrameSteps()
{
    ListUnbuiltFlowSteps(u"Frame", kFrameSteps);
}

void ResetApplicationState()
{
    sState = ApplicationState::Startup;
    sRequestedState = ApplicationState::Startup;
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
    LeaveFrontEndWorld(); // what start-up may have loaded of it
    ShutdownAsyncLoader();
}

void SetLetterboxAspect(f32 aspect)
{
    sLetterboxAspect = aspect;
}

f32 GetLetterboxAspect()
{
    return sLetterboxAspect;
}

void RegisterGamePadFlag()
{
    RegisterBoolVariable(u"Player.UsingGamePad", &sUsesGamePad);
}
}
