#pragma once

// The player's microphone: 16-bit mono samples at kSpeechRate. Main thread. Needs the output to a sound card.

#include "core/types.h"

namespace Kovra
{
/// True if there is a microphone.
bool HasMicrophone();
/// Starts recording, which the player's desktop indicates, as soon as the system has opened the microphone.
void StartMicrophone();
/// Stops recording but keeps the microphone open, so that the next start is fast.
void StopMicrophone();
void CloseMicrophone();

/// Reads the samples recorded since the last call and returns their number. If the microphone was unplugged, another
/// one is used, or the same if it is back.
u32 ReadMicrophone(Span<i16> samples);
}
