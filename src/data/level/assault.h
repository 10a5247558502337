#pragma once

#include "entity/classes/objectives/objective.h"

#include <vector>

namespace Kovra
{
class LinkSets;
struct EventLinkSet;

/// Who comes for the lamp once it burns. Returns the events of the clock that calls them.
std::vector<Objective::TimerEvent> WriteAssault(Stream &file, LinkSets &links);

/// Trigger plays the phonon.
void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon);

/// They wait in the cellar, and come when this entity is activated.
inline constexpr EntityId kCellarAmbush = 2819;
void WriteAmbush(Stream &file, LinkSets &links);

/// Nobody comes any more in this attack, whether it has begun or not.
void AddEndOfAttack(EventLinkSet &links, u32 objective);
/// Nobody comes up the road any more.
void AddCutRoad(EventLinkSet &links);

/// All of them fall.
void AddEndOfAssault(EventLinkSet &links);
}
