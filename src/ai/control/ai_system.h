#pragma once

// Runs the AI of all agents of a level, in a fixed order.
//
//     StartAi();                // start-up
//     UpdateAiSystem();         // each frame of a level, after the moves and before physics
//     ResetAiForLevel();        // before a level is read
//     ShutdownAi();
//
// Requests to a body take effect in the next frame, when its moves are updated. Main thread.

#include "core/types.h"

namespace Kovra
{
void StartAi();
void UpdateAiSystem();
void ResetAiForLevel();
void ShutdownAi();

/// Registers the console switch for whether agents without senses feel threatened.
void RegisterThreatSwitch();

/// Enemies only hear weapons while mTime is above the threshold, which comes from the data.
struct AlertTimer
{
    f32 mTime = 60;        // seconds, at most 60
    f32 mThreshold = 0.2f; // seconds
};
extern AlertTimer gAlertTimer;

/// Functions of other parts of the AI that run each frame. Their owners set them at start-up; null: none.
struct AiHooks
{
    void (*mUpdateStimuli)(); // after all have thought
};
extern AiHooks gAiHooks;
}
