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

bool ReadBlastDefinition(NameHash name, BlastDefinition &outDefinition)
{
    const Blueprint *blueprint = FindBlueprint(kBlastCategory, name);
    if (!blueprint)
    {
        return false;
    }
    const NameHash damageType = GetBlueprintInt(blueprint, BlastAttribute::kDamageType, 0);
    outDefinition = {.mInnerDamage = GetBlueprintFloat(blueprint, BlastAttribute::kInnerDamage, 0),
                     .mOuterDamage = GetBlueprintFloat(blueprint, 0x89C29598, 0),
                     .mInnerDistance = GetBlueprintFloat(blueprint, BlastAttribute::kInnerDistance, 0),
                     .mOuterDistance = GetBlueprintFloat(blueprint, BlastAttribute::kOuterDistance, 0),
                     .mInnerImpulse = GetBlueprintFloat(blueprint, BlastAttribute::kInnerImpulse, 0),
                     .mOuterImpulse = GetBlueprintFloat(blueprint, 0xE8A46C52, 0),
                     .mDamageType = damageType == 1 ? 0 : damageType,
                     .mWords = {GetBlueprintInt(blueprint, 0xE294E98E, 0), GetBlueprintInt(blueprint, 0x912F1E5B, 0)},
                     .mName = name,
                     .mFlag = GetBlueprintBool(blueprint, 0x26650A5F, false)};
    return true;
}
}
