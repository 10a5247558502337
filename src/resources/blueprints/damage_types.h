#pragma once

// Damage types are blueprints. Over the network each travels as a small number, the same on every machine.

#include "core/types.h"

namespace Kovra
{
/// Once the start-up data is loaded; later calls do nothing.
void BuildDamageTypeIndex();
void FreeDamageTypeIndex();

/// How many bits a number takes; 0 before the index is built.
u32 GetDamageTypeBits();

/// Both have a number for no damage type, whose name is 0. A type that isn't in the index travels as the first one.
u32 GetDamageTypeNumber(NameHash damageType);
NameHash GetDamageTypeByNumber(u32 number);
}
