#include "play/program_state.h"

#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "play/game_rules.h"

namespace Kovra
{
static ApplicationState sState;
static ApplicationState sRequestedState;
static bool sHasFailed;

void RequestApplicationState(ApplicationState state)
{
    sRequestedState = state;
}

void EndWithFailure()
{
    sHasFailed = true;
    RequestApplicationState(ApplicationState::Quit);
}

bool HasFailed()
{
    return sHasFailed;
}

ApplicationState GetApplicationState()
{
    return sState;
}

/// Ends the game for the guests, who would else play on alone.
static void TellGuestsOfEnd()
{
    constexpr EndGamePayload kEnd = {.mOutcome = static_cast<u32>(GameOutcome::HostLeaves)};
    EntityMessage *message = IsNetworkGame() && IsHost() ? CreateEntityMessage(MessageId::EndGame, kEnd) : nullptr;
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void ReturnToFrontEnd()
{
    TellGuestsOfEnd();
    // At start-up the front end is on its way already.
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
