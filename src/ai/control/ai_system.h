#pragma once

// All minds of a level, and the order in which they work.
//
//     StartAi();                // start-up
//     UpdateAiSystem();         // each frame of a level, after the moves and before physics
//     ResetAiForLevel();        // before a level is read
//     ShutdownAi();
//
// What a mind asks of its body in this frame, the moves do in the next one. Main thread.

#include "core/types.h"

namespace Kovra
{
void StartAi();
void UpdateAiSystem();
void ResetAiForLevel();
void ShutdownAi();

/// A console name, for agents without senses.
void RegisterThreatSwitch();

/// Orders how enemies hear weapons: while it stays below the threshold of the data, they don't.
struct AlertTimer
{
    f32 mTime = 60;        // seconds, at most 60
    f32 mThreshold = 0.2f; // seconds
};
extern AlertTimer gAlertTimer;

/// What other parts of the AI do in a frame. Each owner enters its functions at start-up; null: not there.
struct AiHooks
{
    void (*mUpdateStimuli)(); // when all have thought
};
extern AiHooks gAiHooks;
}
