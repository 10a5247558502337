#pragma once

// What the mission says to its player. All of it comes from the same voice, so the lines wait for each other: the most
// important one is next. Levels ask for a line with MessageId::PlayLine.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
/// `line`: an event of dialogue (dialogue_data.h). Nothing is said when there is none.
void SpeakLine(NameHash line);
/// It is too late for the line, unless it has begun.
void ForgetLine(NameHash line);

void StartSpokenLines();
/// Once a frame, after UpdateDialogue. A pause of the game holds them up, and so does a scene.
void UpdateSpokenLines();
/// When the level ends or begins anew: nobody says anything any more.
void ResetSpokenLines();
}
