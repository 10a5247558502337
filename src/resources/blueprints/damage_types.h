#pragma once

// Damage types are blueprints. They are sent over the network as small numbers, which are the same on every machine.

#include "core/types.h"

namespace Kovra
{
/// Called once the start-up data is loaded. Later calls do nothing.
void BuildDamageTypeIndex();
void FreeDamageTypeIndex();

/// Returns the number of bits that a damage type takes. 0 before the index is built.
u32 GetDamageTypeBits();

/// Convert between a damage type's name and number. "No damage type", whose name is 0, also has a number. A type that
/// isn't in the index is sent as the first one.
u32 GetDamageTypeNumber(NameHash damageType);
NameHash GetDamageTypeByNumber(u32 number);
}
