// Grenades, mines and consumables. Their models are in data/weapons/.

#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "data/people/people.h"
#include "data/weapons/weapons.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/thing_attributes.h"
#include "game/objects/trap.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/data_names.h"

#include <vector>

namespace Kovra
{
namespace
{
class ItemData
{
public:
    ItemData(const char *name, const char *model, i32 type, f32 count, f32 most) : mName(name)
    {
        Text(WeaponAttribute::kDisplayName, name); // text key
        Hash(ThrownAttribute::kModel, HashName(model));
        Integer(WeaponAttribute::kItemType, type);
        Float(WeaponAttribute::kCount, count);
        Float(WeaponAttribute::kMaximumCount, most);
    }
    /// Derives an item from another one.
    ItemData(const char *name, const char *base) : mName(name), mBase(HashName(base)) {}

    ItemData &Integer(NameHash name, i32 value) { return Add(BlueprintAttributeData::Integer(name, value)); }
    ItemData &Float(NameHash name, f32 value) { return Add(BlueprintAttributeData::Float(name, value)); }
    ItemData &Bool(NameHash name, bool value) { return Add(BlueprintAttributeData::Bool(name, value)); }
    ItemData &Text(NameHash name, const char *value) { return Add(BlueprintAttributeData::Text(name, value)); }
    ItemData &Hash(NameHash name, NameHash value) { return Add(BlueprintAttributeData::Hash(name, value)); }

    ItemData &Blast(f32 damage, f32 innerRadius, f32 outerRadius, f32 impulse)
    {
        return Hash(ThrownAttribute::kExplosionDamageType, kBlastDamage)
            .Float(ThrownAttribute::kExplosionDamage, damage)
            .Float(ThrownAttribute::kInnerRadius, innerRadius)
            .Float(ThrownAttribute::kOuterRadius, outerRadius)
            .Float(ThrownAttribute::kExplosionImpulse, impulse);
    }
    /// Goes off when stepped on or shot.
    ItemData &Trap(TrapKind kind, const char *blast, f32 health)
    {
        return Integer(TrapAttribute::kKind, static_cast<i32>(kind))
            .Hash(TrapAttribute::kEffect, HashName(blast))
            .Float(TrapAttribute::kHealth, health)
            .Float(TrapAttribute::kArmingDelay, 1.5f)
            .Float(1062940391, 0.8f) // metres ahead of the character who lays it
            .Hash(ThrownAttribute::kReleaseClip, HashName("soldier_place"));
    }

    void AddTo(DataSet &data) const { data.AddBlueprint(kItemCategory, {HashName(mName), mBase, mAttributes}); }

private:
    ItemData &Add(const BlueprintAttributeData &attribute)
    {
        mAttributes.push_back(attribute);
        return *this;
    }

    const char *mName;
    NameHash mBase = 0;
    std::vector<BlueprintAttributeData> mAttributes;
};

constexpr const char *kBlast = Names::kSmallBlast;
constexpr const char *kBigBlast = Names::kLargeBlast;
}

void AddItems(DataSet &data)
{
    const BlueprintAttributeData isExplosive = BlueprintAttributeData::Bool(DamageTypeAttribute::kIsExplosive, true);
    data.AddBlueprint("damagetype", {kBlastDamage, HashName("Base"), {&isExplosive, 1}});

    ItemData("grenade", "grenade", ItemType::kGrenade, 3, 5)
        .Blast(150, 2, 6, 150)
        .Hash(ThrownAttribute::kDetonationEffect, HashName(kBlast))
        .Hash(ThrownAttribute::kFlightEffect, HashName(Names::kFuseEffect))
        .Hash(ThrownAttribute::kHandLocator, HashName("LeftHand"))
        .Hash(WeaponAttribute::kStowedLocator, HashName(kBelt))
        .Hash(ScoreAttribute::kKillCamera, HashName("Powder"))
        .Hash(ThrownAttribute::kArcEffect, HashName(kThrowArcEffect))
        .Hash(ThrownAttribute::kLandingEffect, HashName("arc_marker"))
        .Hash(ThrownAttribute::kWindUpClip, HashName("soldier_throw_ready"))
        .Hash(ThrownAttribute::kHoldClip, HashName("soldier_throw_hold"))
        .Hash(ThrownAttribute::kReleaseClip, HashName("soldier_throw"))
        .Hash(ThrownAttribute::kLowReleaseClip, HashName("soldier_throw"))
        .Hash(ThrownAttribute::kReleaseDownClip, HashName("soldier_throw_down"))
        .Hash(ThrownAttribute::kReleaseUpClip, HashName("soldier_throw_up"))
        .Float(ThrownAttribute::kFuseTime, 4)
        .Float(ThrownAttribute::kLaunchSpeed, 14)
        .Float(ThrownAttribute::kPitchOffset, 12)
        .Float(ThrownAttribute::kRestitution, 0.3f)
        .Float(ThrownAttribute::kContactSpeedCap, 6)
        .Float(ThrownAttribute::kMass, 0.6f)
        .Float(ThrownAttribute::kShapeSize, 0.04f)
        .Float(ThrownAttribute::kCooldown, 0.5f)
        .Bool(ThrownAttribute::kIsFeared, true)
        .Bool(ItemAttribute::kFacesItsWay, false) // tumbles in flight
        .AddTo(data);

    // Grenades of the undead: their powder is old. A character in full health survives one.
    ItemData("old_grenade", "grenade").Blast(90, 2, 6, 150).AddTo(data);

    // Carried on the shoulders of a running suicide attacker.
    ItemData("keg", "keg", ItemType::kHeavy, 1, 1)
        .Blast(90, 1.5f, 5, 150)
        .Hash(ThrownAttribute::kDetonationEffect, HashName(kBlast))
        .Hash(ThrownAttribute::kHeldEffect, HashName(kKegFuseEffect))
        .Hash(ThrownAttribute::kHandLocator, HashName(kYokeLocator))
        .Float(ThrownAttribute::kMass, 12)
        .AddTo(data);

    ItemData mine("mine", "mine", ItemType::kMine, 2, 4);
    mine.Blast(180, 2, 5, 180).Trap(TrapKind::Mine, kBlast, 10).Bool(TrapAttribute::kHasBox, true);
    constexpr f32 kBox[6] = {-0.5f, 0.5f, -0.5f, 0.1f, -0.5f, 0.5f};
    for (u32 side = 0; side < 6; ++side)
    {
        mine.Float(TrapAttribute::kBox[side], kBox[side]);
    }
    mine.AddTo(data);

    ItemData("tripmine", "mine", ItemType::kTripMine, 2, 2)
        .Blast(180, 2, 5, 180)
        .Trap(TrapKind::Tripmine, kBlast, 10)
        .Hash(TrapAttribute::kWireModel, HashName("trip_wire"))
        .Hash(TrapAttribute::kPegModel, HashName("trip_peg"))
        .Float(ItemAttribute::kShortestWire, 0.5f) // metres
        .Float(ItemAttribute::kLongestWire, 8)
        .AddTo(data);

    ItemData("satchel", "satchel", ItemType::kSatchel, 1, 1)
        .Blast(400, 3, 7, 400)
        .Trap(TrapKind::Satchel, kBigBlast, 10)
        .AddTo(data);

    ItemData("bandage", "bandage", ItemType::kMedicine, 2, 3)
        .Float(ItemAttribute::kHealth, 50) // restored over kHealingTime seconds
        .Float(ItemAttribute::kHealingTime, 3)
        .AddTo(data);
}
}
