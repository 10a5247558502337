#pragma once

// What makes the mixer run. Private to this folder; main thread unless said otherwise.

#include "core/types.h"

namespace Kovra
{
// The sound card, which asks for each pass.

/// The channels of the card, 2, 6 or 8; it stays quiet until StartCard. 2 when there is none yet: it is taken when it
/// comes. 0 when the system has no sound.
[[nodiscard]] u32 OpenCard();
void StartCard();
void CloseCard();

/// Passes that the card has asked for, ever. Any thread.
u32 GetCardPassCount();

/// For tests: the card stops asking, as when the sound server hangs.
void SetCardStalled(bool isStalled);

// The clock, which mixes a pass every 10 ms and drops it, whenever no card does.

[[nodiscard]] bool StartSilentOutput(bool standsInForCard);
void StopSilentOutput();
}
