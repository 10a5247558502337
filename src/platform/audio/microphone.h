#pragma once

// The player's microphone, in 16-bit mono samples of kSpeechRate. Main thread.

#include "core/types.h"

namespace Kovra
{
/// Opens it, which is seen on the player's desktop. False when there is none.
bool StartMicrophone();
/// Fine when it isn't open.
void StopMicrophone();

/// What it has heard since the last call. How many samples there were.
u32 ReadMicrophone(Span<i16> samples);
}
