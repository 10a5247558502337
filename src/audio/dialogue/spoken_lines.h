#pragma once

// What is said in a level. No voice is recorded: after a whistle each line can be read for as long as that takes, and
// the next one waits for its end. Levels ask for a line with MessageId::PlayLine.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
/// `line`: key of a text of the list Names::kSpokenTexts. Nothing is said when there is none.
void SpeakLine(NameHash line);
/// It is too late for the line, unless it has begun.
void ForgetLine(NameHash line);

void StartSpokenLines();
/// Once a frame. A pause of the game holds them up.
void UpdateSpokenLines();
/// When the level ends or begins anew.
void ResetSpokenLines();
}
