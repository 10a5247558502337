#include "world/flow/app_state.h"

#include "core/time/frame_timer.h"

namespace Kovra
{
static ApplicationState sState;
static ApplicationState sRequestedState;
static bool sQuit;

void RequestApplicationState(ApplicationState state) { sRequestedState = state; }

ApplicationState GetApplicationState() { return sState; }

void ResetApplicationState()
{
    sState = ApplicationState::Startup;
    sRequestedState = ApplicationState::Startup;
    sQuit = false;
}

static void RunStateStep()
{
    switch (sState)
    {
    case ApplicationState::Startup:
        RequestApplicationState(ApplicationState::FrontEnd);
        break;
    case ApplicationState::Quit:
        sQuit = true;
        break;
    default:
        break;
    }
}

bool RunFrame()
{
    sState = sRequestedState;
    RunStateStep();
    UpdateFrameTimer();
    return !sQuit;
}
}
