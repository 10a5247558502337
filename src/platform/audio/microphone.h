#pragma once

// The player's microphone, in 16-bit mono samples of kSpeechRate. Main thread.

#include "core/types.h"

namespace Kovra
{
/// Whether the player could speak. The system may look for devices anew: not for each frame.
bool HasMicrophone();
/// From now on it's heard, which is seen on the player's desktop. The first time takes as long as the system needs to
/// open it. False when there is none; then it is looked for again after a minute.
bool StartMicrophone();
/// It stays open, so that the next start costs nothing.
void StopMicrophone();
/// Fine when it isn't open.
void CloseMicrophone();

/// What it has heard since the last call. How many samples there were. One that was unplugged is closed: the next start
/// takes another, or the same when it is back.
u32 ReadMicrophone(Span<i16> samples);
}
