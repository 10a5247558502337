/*
 * Builds a list of damage type names once and then uses the positions in it as their numbers. The
 * position after the last name stands for no damage type, so the list has to be complete before
 * numbers are converted.
 */
#include "resources/blueprints/damage_types.h"

#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprint_queries.h"

namespace Kovra
{
static constexpr NameHash kCategory = HashName("damagetype");
static constexpr NameHash kBase = HashName("Base"); // all others are derived from it

static DynamicArray<NameHash> sDamageTypes;

void BuildDamageTypeIndex()
{
    if (!sDamageTypes.IsEmpty() || !sDamageTypes.ReserveArray(CountMatchingBlueprints(kCategory, kBase, false) + 1))
    {
        return;
    }
    for (const Blueprint &blueprint : GetBlueprintsOfCategory(kCategory))
    {
        if (IsBlueprintDerivedFrom(blueprint, kBase, false))
        {
            sDamageTypes.AppendToArray(blueprint.mName);
        }
    }
    sDamageTypes.AppendToArray(kBase);
}

void FreeDamageTypeIndex()
{
    sDamageTypes.ClearBuffer();
}

u32 GetDamageTypeBits()
{
    u32 bits = 0;
    // Counts one number more than the list holds, for no damage type: 4 names make 5 numbers,
    // which take 3 bits.
    while (!sDamageTypes.IsEmpty() && (1u << bits) < sDamageTypes.GetCount() + 1)
    {
        ++bits;
    }
    return bits;
}

u32 GetDamageTypeNumber(NameHash damageType)
{
    if (damageType == 0)
    {
        return sDamageTypes.GetCount();
    }
    for (u32 i = 0; i < sDamageTypes.GetCount(); ++i)
    {
        if (sDamageTypes[i] == damageType)
        {
            return i;
        }
    }
    return 0;
}

NameHash GetDamageTypeByNumber(u32 number)
{
    return number < sDamageTypes.GetCount() ? sDamageTypes[number] : 0;
}
}
