#include "play/level_state.h"

#include "play/disconnect_reason.h"

#include <utility>

namespace Kovra
{
LevelProgress gLevelProgress;

static bool sHasLevelFailed; // the player hasn't been told yet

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
    gLevelProgress.mEndReason = reason;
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

bool TakeLevelFailure()
{
    return std::exchange(sHasLevelFailed, false);
}

void NoteLevelFailure()
{
    sHasLevelFailed = true;
}
}
