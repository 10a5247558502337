#pragma once

// The drivers that run the mixer. Private to this folder; main thread unless stated otherwise.

#include "core/time/clock.h"

namespace Kovra
{
class Semaphore;

/// Taken by the thread that starts, ends or asks SDL's sound, which isn't thread-safe: it is restarted in the
/// background until there is a card.
extern Semaphore gSdlSound;

enum class SoundServer
{
    Usable,
    Missing,   // or it hangs and refuses further connections. The system's own sound is used
    LacksCard, // not even a silent one: SDL's sound crashes if it is started then
    Hangs,     // SDL would wait for it without end, even to close a card
};

/// Returns true if SDL's sound can be started.
constexpr bool IsSoundUsable(SoundServer server)
{
    return server == SoundServer::Usable || server == SoundServer::Missing;
}

/// Waits no longer than the patience if the server hangs. Thread-safe.
SoundServer CheckSoundServer(u64 patience = kTicksPerSecond);

// The sound card, which requests each pass

/// Returns the card's number of channels, 2, 6 or 8; it stays silent until StartCard. Returns 2 if there is none yet: a
/// card that is plugged in later is used. Returns 0 if the system has no sound.
[[nodiscard]] u32 OpenCard();
void StartCard();
void CloseCard();

/// Number of passes that the card has requested since the program started. Thread-safe.
u32 GetCardPassCount();

/// Returns true while the card is open and its sound server hangs, as far as is known: it is checked once a second.
/// Doesn't wait. Thread-safe.
bool IsCardHanging();

/// For tests: the card stops requesting passes, as if the sound server hung.
void SetCardStalled(bool isStalled);

// The clock, which mixes a pass every 10 ms and drops it while no card does

[[nodiscard]] bool StartSilentOutput(bool standsInForCard);
void StopSilentOutput();
}
