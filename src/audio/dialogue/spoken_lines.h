#pragma once

// The mission's messages to its player. One voice speaks them all, so they are queued by priority. Levels ask for a
// line with MessageId::PlayLine.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
/// Queues a dialogue event (dialogue_data.h). Does nothing if there is none of that name, or the queue is full.
void SpeakLine(NameHash line);
/// Removes the line from the queue. One that has begun plays on.
void ForgetLine(NameHash line);

void StartSpokenLines();
/// Once a frame, after UpdateDialogue. Lines wait while the game is paused and during cutscenes.
void UpdateSpokenLines();
/// Stops all dialogue and empties the queue. For the end or restart of a level.
void ResetSpokenLines();
}
