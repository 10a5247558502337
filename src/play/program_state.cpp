#include "play/program_state.h"

namespace Kovra
{
static ApplicationState sState;
static ApplicationState sRequestedState;

void RequestApplicationState(ApplicationState state)
{
    sRequestedState = state;
}

ApplicationState GetApplicationState()
{
    return sState;
}

void ReturnToFrontEnd()
{
    // At start-up it is on its way already.
    if (sState != ApplicationState::Startup)
    {
        RequestApplicationState(ApplicationState::FrontEnd);
    }
}

ApplicationState GetRequestedApplicationState()
{
    return sRequestedState;
}

void SetApplicationState(ApplicationState state)
{
    sState = state;
}
}
