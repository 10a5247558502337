#pragma once

// Whoever falls leaves a tag behind, which his rivals collect by walking over it or shooting it. It counts when it is
// brought to a base; who falls before has lost what he had in his hands, and it lies there for others. A tag of one's
// own side is only taken away.
//
// On the host.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Actor;
class PickupObject;

/// Blueprint of the pickup.
inline constexpr NameHash kTagPickup = HashName("tag");
inline constexpr u32 kMostTags = 3; // in one player's hands

void ForgetTags();
void UpdateTags();
/// He has fallen, by his own fault when there is no killer.
void LeaveTag(const Actor &victim, const Actor *killer);
/// He changes sides with what he had in his hands.
void DropTagsOf(const Actor &character);
void TouchTag(PickupObject &tag, const Actor &character);
}
