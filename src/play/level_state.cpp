#include "play/level_state.h"

#include "play/disconnect_reason.h"

#include <utility>

namespace Kovra
{
LevelProgress gLevelProgress;

// Kept until the player is told.
static bool sHasLevelFailed;
static DisconnectReason sEndReason;

void RequestLevelState(LevelState state)
{
    gLevelProgress.mRequested = state;
}

LevelState GetLevelState()
{
    return gLevelProgress.mState;
}

void EndLevel(DisconnectReason reason)
{
    gLevelProgress.mEndReason = sEndReason = reason;
    RequestLevelState(LevelState::End);
}

void ContinueToNextLevel()
{
    gLevelProgress.mHasNextLevel = true;
    EndLevel(DisconnectReason::None);
}

void SetLevelComplete(bool isComplete)
{
    gLevelProgress.mIsComplete = isComplete;
}

bool IsLevelComplete()
{
    return gLevelProgress.mIsComplete;
}

bool IsLevelRestored()
{
    return gLevelProgress.mOrigin != LevelOrigin::Files;
}

bool IsLevelFromCheckpoint()
{
    return gLevelProgress.mOrigin == LevelOrigin::Checkpoint;
}

bool IsLevelContinued()
{
    return IsLevelFromCheckpoint() && gLevelProgress.mIsContinued;
}

bool TakeLevelFailure()
{
    return std::exchange(sHasLevelFailed, false);
}

DisconnectReason TakeEndReason()
{
    return std::exchange(sEndReason, DisconnectReason::None);
}

void NoteLevelFailure()
{
    sHasLevelFailed = true;
}
}
