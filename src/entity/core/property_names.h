#pragma once

#include "core/types.h"

namespace Kovra
{
/// Properties that every object has (GetProperty). Keys are hashes whose names are only known to the data.
enum ObjectProperty : NameHash
{
    BlueprintProperty = 0x081975DD,
    BlueprintAttributeProperty = 0x139F0FAB, // the query names the attribute
    ActiveProperty = 0xB346D520,
    FrozenProperty = 0xBCA068BA,
    IdProperty = 0xC49CE204,
    ClassProperty = 0xCE76A1A1,
};
}
