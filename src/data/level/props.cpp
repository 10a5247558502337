#include "data/level/props.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "data/level/plan.h"
#include "data/people/people.h"
#include "data/sounds/game_sounds.h"
#include "entity/core/entity_record.h"
#include "game/objects/ammo_marker.h"
#include "game/objects/animation_entries.h"
#include "game/objects/pickup_records.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/physics_component.h"

#include <initializer_list>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPickupId = 2250;
constexpr EntityId kFirstStoreId = 2290;

struct PickupRow
{
    const char *mName; // of its blueprint
    i32 mQuantity;
    const char *mItem = nullptr;      // null: a weapon
    const char *mRoundsFor = nullptr; // weapon that uses these rounds, which respawn
};
constexpr PickupRow kKinds[] = {{"shotgun", 6},
                                {"submachine_gun", 32},
                                {"grenades", 2, "grenade"},
                                {"mines", 2, "mine"},
                                {"tripmines", 2, "tripmine"},
                                {"satchels", 1, "satchel"},
                                {"bandages", 2, "bandage"},
                                {"rifle_rounds", 10, nullptr, "rifle"},
                                {"submachine_gun_rounds", 32, nullptr, "submachine_gun"},
                                {"shells", 6, nullptr, "shotgun"}};
}

void WritePickups(Stream &file, const LevelPlan &plan)
{
    EntityId id = kFirstPickupId;
    for (const PlanPickup &pickup : plan.mPickups)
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
    for (const Vector3 &place : plan.mStores)
    {
        AmmoMarker store(storeId++);
        store.mPosition = place;
        WriteEntityChunk(store, 0, file);
    }
}

/// A pickup looks like its contents. Small things are in boxes.
static void AddPickupBlueprint(DataSet &data, const PickupRow &pickup)
{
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
        BlueprintAttributeData::Integer(PickupAttribute::kKind, i32(kind)),
        BlueprintAttributeData::Hash(pickup.mRoundsFor ? WeaponAttribute::kAmmoType
                                     : pickup.mItem    ? PickupAttribute::kItem
                                                       : PickupAttribute::kWeapon,
                                     thing),
        BlueprintAttributeData::Float(PickupAttribute::kRespawnInterval, pickup.mRoundsFor ? kRoundsReturn : 0),
        BlueprintAttributeData::Hash(PickupAttribute::kTakenSound,
                                     HashName(pickup.mRoundsFor ? kRoundsTakenSound : kThingTakenSound)),
        BlueprintAttributeData::Integer(PickupAttribute::kQuantity, pickup.mQuantity),
        BlueprintAttributeData::Float(PickupAttribute::kMass, 4)}; // kilograms
    data.AddBlueprint(kPickupCategory, {HashName(pickup.mName), 0, attributes});
}

/// These pickups disappear when taken: the match spawns new ones.
static void AddMatchPickup(DataSet &data, const char *name, PickupKind kind,
                           std::initializer_list<BlueprintAttributeData> more = {})
{
    std::vector<BlueprintAttributeData> attributes = {
        BlueprintAttributeData::Hash("Skin", HashName(name)),
        BlueprintAttributeData::Integer(PickupAttribute::kKind, static_cast<i32>(kind)),
        BlueprintAttributeData::Float(PickupAttribute::kMass, 4)}; // kilograms
    attributes.insert(attributes.end(), more);
    data.AddBlueprint(kPickupCategory, {HashName(name), 0, attributes});
}

/// A player who has taken a flag carries it on the back, visible to all.
static void AddFlag(DataSet &data, const char *name, const char *carried)
{
    AddMatchPickup(data, name, PickupKind::Flag);
    const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Hash("Model", HashName(carried)),
                                                 BlueprintAttributeData::Hash("Locator", HashName(kYokeLocator))};
    data.AddBlueprint(kCarriedSetCategory, {HashName(name), 0, attributes});
}

/// Adds the blueprints of all pickups.
void AddPropBlueprints(DataSet &data)
{
    AddFlag(data, "flag_red", "carried_flag_red");
    AddFlag(data, "flag_blue", "carried_flag_blue");
    AddMatchPickup(data,
                   "tag",
                   PickupKind::Tag,
                   {BlueprintAttributeData::Hash(PickupAttribute::kOwnLook, HashName("own_tag")),
                    BlueprintAttributeData::Hash(PickupAttribute::kOthersLook, HashName("tag")),
                    BlueprintAttributeData::Hash(PickupAttribute::kTagMarker, HashName(kTagMarkerEffect)),
                    BlueprintAttributeData::Float(PickupAttribute::kTagMarkerHeight, 0.3f)});
    for (const PickupRow &row : kKinds)
    {
        AddPickupBlueprint(data, row);
    }
}
}
