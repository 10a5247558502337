#pragma once

// What happens in the game raises events (MessageId::RaiseAchievementEvent), which reach every machine. Whoever gives
// achievements for them enters a handler for each:
//
//     SetAchievementTrigger(HashName("Exploded"), CountExplosion);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
using AchievementTrigger = void (*)(i32 value);

/// False when the event has one already.
bool SetAchievementTrigger(NameHash event, AchievementTrigger trigger);
void ClearAchievementTriggers();

/// Events that nobody waits for do nothing.
void RaiseAchievementEvent(NameHash event, i32 value);
}
