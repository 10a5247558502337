#pragma once

// Killed players drop a tag, which their rivals collect by walking over it or shooting it. Tags score when their
// collector reaches a base; if he dies before, he drops them again for others. Players who touch a tag of their own
// side only remove it.
//
// Runs on the host.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Actor;
class PickupObject;

/// Blueprint of the pickup.
inline constexpr NameHash kTagPickup = HashName("tag");
inline constexpr u32 kMostTags = 3; // that one player can carry

void ForgetTags();
void UpdateTags();
/// Drops the victim's tags. killer: null if he died by his own fault.
void LeaveTag(const Actor &victim, const Actor *killer);
/// Drops the tags that a character carries when it changes teams.
void DropTagsOf(const Actor &character);
void TouchTag(PickupObject &tag, const Actor &character);
}
