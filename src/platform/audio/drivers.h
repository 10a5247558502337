#pragma once

// What makes the mixer run. Private to this folder; main thread unless said otherwise.

#include "core/types.h"

namespace Kovra
{
// The sound card, which asks for each pass.

/// The channels of the card, 2, 6 or 8. It stays quiet until StartCard. 0 when there is none.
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
