#include "data/level/hazards.h"

#include "core/text/name_hash.h"
#include "data/level/objectives.h"
#include "entity/core/entity_record.h"
#include "game/objects/damage_volume.h"

namespace Kovra
{
void WriteFlames(Stream &file, EntityId id, Span<const PlanLamp> lamps)
{
    constexpr f32 kRadius = 0.2f; // metres
    MultiDamageVolume flames(id);
    flames.mDamage = 8;
    flames.mInterval = 0.5f;
    flames.mDamageType = HashName("Fire");
    for (const PlanLamp &lamp : lamps)
    {
        if (lamp.mKind == LampKind::Brazier)
        {
            flames.mVolume.AddShape(new VolumeSphere(lamp.mPlace, kRadius));
        }
    }
    WriteEntityChunk(flames, 0, file);
}

void WriteRavine(Stream &file, EntityId id, const PlanBox &depth)
{
    MultiDamageVolume ravine(id);
    ravine.mShapeFlags |= MultiDamageVolume::IsLethal;
    ravine.mDamageType = HashName(kCrushing);
    ravine.mVolume.AddShape(MakeVolume(depth));
    WriteEntityChunk(ravine, 0, file);
}
}
