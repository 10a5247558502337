#pragma once

// The player's microphone: 16-bit mono samples at kSpeechRate. Main thread.

#include "core/types.h"

namespace Kovra
{
/// True if there is a microphone. The system may search for devices: don't call it each frame.
bool HasMicrophone();
/// Starts recording, which the player's desktop indicates. The first call takes as long as the system needs to open the
/// microphone. Returns false if there is none, and searches again only after a few seconds. Also returns false while
/// the sound server hangs.
bool StartMicrophone();
/// Stops recording but keeps the microphone open, so that the next start is fast.
void StopMicrophone();
/// No effect if it isn't open.
void CloseMicrophone();

/// Reads the samples recorded since the last call and returns their number. A microphone that was unplugged is closed:
/// the next start uses another one, or the same if it is back.
u32 ReadMicrophone(Span<i16> samples);
}
