#pragma once

// The drivers that run the mixer. Private to this folder; main thread unless stated otherwise.

#include "core/types.h"

namespace Kovra
{
/// Returns true if a sound server runs that has no card, not even a silent one. SDL's sound crashes if it is started
/// then. Waits for the server, so call it only on the sound card's thread.
bool IsSoundServerWithoutCard();

// The sound card, which requests each pass

/// Returns the card's number of channels, 2, 6 or 8; it stays silent until StartCard. Returns 2 if there is none yet: a
/// card that is plugged in later is used.
[[nodiscard]] u32 OpenCard();
void StartCard();
void CloseCard();

/// Number of passes that the card has requested since the program started. Thread-safe.
u32 GetCardPassCount();

/// For tests: the card stops requesting passes, as if the sound server hung.
void SetCardStalled(bool isStalled);

/// Does what was asked of the microphone. Call it often, on the sound card's thread. looks: also looks for one.
void UpdateMicrophone(bool looks);

// The clock, which mixes a pass every 10 ms and drops it while no card does

[[nodiscard]] bool StartSilentOutput(bool standsInForCard);
void StopSilentOutput();
}
