#include "world/blast_definition.h"

#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static f32 BlastValue(const BlastDefinition &blast, f32 inner, f32 outer, f32 distance)
{
    if (distance <= blast.mInnerDistance)
    {
        return inner;
    }
    if (distance >= blast.mOuterDistance)
    {
        return outer;
    }
    const f32 part = (distance - blast.mInnerDistance) / (blast.mOuterDistance - blast.mInnerDistance);
    return inner + (outer - inner) * part;
}

f32 BlastDefinition::GetDamage(f32 distance) const
{
    return BlastValue(*this, mInnerDamage, mOuterDamage, distance);
}

f32 BlastDefinition::GetImpulse(f32 distance) const
{
    return BlastValue(*this, mInnerImpulse, mOuterImpulse, distance);
}

// Attributes of blasts that only levels could set.
static constexpr NameHash kOuterDamage = 0x89C29598, kOuterImpulse = 0xE8A46C52;
static constexpr NameHash kWords[] = {0xE294E98E, 0x912F1E5B}, kFlag = 0x26650A5F; // read, but unused

bool ReadBlastDefinition(NameHash name, BlastDefinition &outDefinition)
{
    const Blueprint *blueprint = FindBlueprint(kBlastCategory, name);
    if (!blueprint)
    {
        return false;
    }
    const NameHash damageType = GetBlueprintInt(blueprint, BlastAttribute::kDamageType, 0);
    outDefinition = {.mInnerDamage = GetBlueprintFloat(blueprint, BlastAttribute::kInnerDamage, 0),
                     .mOuterDamage = GetBlueprintFloat(blueprint, kOuterDamage, 0),
                     .mInnerDistance = GetBlueprintFloat(blueprint, BlastAttribute::kInnerDistance, 0),
                     .mOuterDistance = GetBlueprintFloat(blueprint, BlastAttribute::kOuterDistance, 0),
                     .mInnerImpulse = GetBlueprintFloat(blueprint, BlastAttribute::kInnerImpulse, 0),
                     .mOuterImpulse = GetBlueprintFloat(blueprint, kOuterImpulse, 0),
                     .mDamageType = damageType == 1 ? 0 : damageType,
                     .mWords = {GetBlueprintInt(blueprint, kWords[0], 0), GetBlueprintInt(blueprint, kWords[1], 0)},
                     .mName = name,
                     .mFlag = GetBlueprintBool(blueprint, kFlag, false)};
    return true;
}
}
