#include "data/level/props.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fort/fort_plan.h"
#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "entity/core/entity_record.h"
#include "game/objects/ammo_marker.h"
#include "game/objects/pickup_records.h"
#include "physics/physics_component.h"

#include <set>
#include <string>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPickupId = 2250;
constexpr EntityId kFirstStoreId = 2290;

// Where there are rounds again after a while: the shed, the gun room, the hall, the top of the tower.
constexpr Vector3 kStores[] = {At(11.5f, -10.9f, 0.3f), At(0, -14.4f, 5.3f), At(-2, 10.4f, 1), At(13.5f, 14.6f, 17.3f)};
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
    EntityId storeId = kFirstStoreId;
    for (const Vector3 &place : kStores)
    {
        AmmoMarker store(storeId++);
        store.mPosition = place;
        WriteEntityChunk(store, 0, file);
    }
}

/// It looks like what it holds. Small things lie in boxes.
static void AddPickupBlueprint(DataSet &data, const FortPickup &pickup)
{
    const auto named = [](NameHash name, BlueprintAttributeData attribute)
    {
        attribute.mName = name;
        return attribute;
    };
    constexpr f32 kRoundsReturn = 45; // seconds
    const NameHash thing = HashName(pickup.mRoundsFor ? pickup.mRoundsFor : pickup.mItem ? pickup.mItem : pickup.mName);
    const NameHash model = pickup.mRoundsFor               ? HashName("rounds")
                           : thing == HashName("bandage")  ? HashName("bandages")
                           : thing == HashName("grenade")  ? HashName("grenades")
                           : thing == HashName("tripmine") ? HashName("mine")
                                                           : thing;
    const PickupKind kind = pickup.mRoundsFor ? PickupKind::Rounds
                            : pickup.mItem    ? PickupKind::Item
                                              : PickupKind::Weapon;
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Hash("Skin", model),
        named(0xC689FBB6, BlueprintAttributeData::Integer("", i32(kind))),
        named(pickup.mRoundsFor ? 0xA2AC3708
              : pickup.mItem    ? 0x86DFF4E0
                                : 0x9AB887F7,
              BlueprintAttributeData::Hash("", thing)),
        named(0x98A44BF5, BlueprintAttributeData::Float("", pickup.mRoundsFor ? kRoundsReturn : 0)),
        named(0x98322A24,
              BlueprintAttributeData::Hash("", HashName(pickup.mRoundsFor ? kRoundsTakenSound : kThingTakenSound))),
        named(0xB368648B, BlueprintAttributeData::Integer("", pickup.mQuantity)),
        named(0x3306F4, BlueprintAttributeData::Float("", 4))}; // kilograms
    data.AddBlueprint(NameForHash("", kPickupCategory).mText, {HashName(pickup.mName), 0, attributes});
}

void AddPropBlueprints(DataSet &data)
{
    std::set<std::string> names;
    for (const FortPickup &pickup : GetFortPickups())
    {
        if (names.insert(pickup.mName).second)
        {
            AddPickupBlueprint(data, pickup);
        }
    }
}
}
