#pragma once

// Game events raise achievement events (MessageId::RaiseAchievementEvent), which reach every machine. Code that awards
// achievements registers a handler for each event:
//
//     SetAchievementTrigger(HashName("Exploded"), CountExplosion);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Events that the game raises by itself.
namespace AchievementEvent
{
inline constexpr NameHash kLevelBegins = 0x0D71BB5E, kLevelEnded = 0x13E508BD;
inline constexpr NameHash kItemUsed = 0x1D110663, kExplosiveUsed = 0x664C29C9;
inline constexpr NameHash kNoticed = 0x88DE0FD1; // by an enemy
inline constexpr NameHash kBlow = 0xCC8ECBE8;
inline constexpr NameHash kCaptainSearched = 0x1ACFE13C; // the captain's body
inline constexpr NameHash kScopedFromPlace = 0xA9A20669; // from a place that the level defines
inline constexpr NameHash kKillsOfShot = 0xB4D1595D, kMissed = 0xF2FAF815;
/// Sent with the number of the found item, by which levels know it (saves/profile/player_profile.h).
inline constexpr NameHash kBottleFound = 0x963521C0, kGoldFound = 0xFA2DB6E9;
}

using AchievementTrigger = void (*)(i32 value);

/// Returns false if the event already has a handler.
bool SetAchievementTrigger(NameHash event, AchievementTrigger trigger);
void ClearAchievementTriggers();

/// Does nothing if the event has no handler.
void RaiseAchievementEvent(NameHash event, i32 value);
}
