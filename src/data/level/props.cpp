#include "data/level/props.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/level/fort_plan.h"
#include "data/name_for_hash.h"
#include "entity/core/entity_record.h"
#include "game/objects/pickup_records.h"
#include "physics/physics_component.h"

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPickupId = 2250;
}

void WritePickups(Stream &file)
{
    EntityId id = kFirstPickupId;
    for (const FortPickup &pickup : GetFortPickups())
    {
        PickupObject object(id++);
        const Vector3 place = pickup.mPlace + kWorldUp * 0.4f;
        object.mBlueprintName = HashName(pickup.mName);
        object.SetPosition(place);
        object.SetSpawnPlace(place, {});
        object.GetPhysicsComponent()->WakeComponentBody();
        WriteEntityChunk(object, 0, file);
    }
}

/// It looks like what it holds.
static void AddPickupBlueprint(DataSet &data, const FortPickup &pickup)
{
    const auto named = [](NameHash name, BlueprintAttributeData attribute)
    {
        attribute.mName = name;
        return attribute;
    };
    const NameHash thing = HashName(pickup.mItem ? pickup.mItem : pickup.mName);
    const NameHash model = pickup.mItem && thing == HashName("tripmine") ? HashName("mine") : thing;
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Hash("Skin", model),
        named(0xC689FBB6,
              BlueprintAttributeData::Integer("", i32(pickup.mItem ? PickupKind::Item : PickupKind::Weapon))),
        named(pickup.mItem ? 0x86DFF4E0 : 0x9AB887F7, BlueprintAttributeData::Hash("", thing)),
        named(0xB368648B, BlueprintAttributeData::Integer("", pickup.mQuantity)),
        named(0x3306F4, BlueprintAttributeData::Float("", 4))}; // kilograms
    data.AddBlueprint(NameForHash("", kPickupCategory).mText, {HashName(pickup.mName), 0, attributes});
}

void AddPropBlueprints(DataSet &data)
{
    for (const FortPickup &pickup : GetFortPickups())
    {
        AddPickupBlueprint(data, pickup);
    }
}
}
