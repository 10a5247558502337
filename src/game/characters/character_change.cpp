#include "game/characters/character_change.h"

#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static void GiveTree(const Actor &character, NameHash tree)
{
    constexpr u32 kAtOnce = 1;
    SendEntityMessage(
        character,
        CreateEntityMessage(MessageId::ReplaceBehaviourTree, KeyValuePayload{kAtOnce, static_cast<i32>(tree)}));
}

static void GiveSecondGun(const Actor &from, Actor &to)
{
    const InventoryCategory *weapons = from.mItems.FindInventoryCategory(kWeaponGroup);
    for (const Item *weapon : weapons ? weapons->GetItems() : Span<Item *const>())
    {
        if (weapon->mClassCode == WeaponPlace::kThird)
        {
            to.mItems.GiveItem(weapon->GetId());
            return;
        }
    }
}

bool ReplaceObjectByBlueprint(Actor &character, NameHash blueprint, NameHash tree)
{
    const i32 classId =
        GetBlueprintInteger(FindBlueprint(kActorCategory, blueprint), ActorAttribute::kClassId, 0) & 0xFFFF;
    BaseEntity *entity = classId != 0 ? CreateEntityOfClass(static_cast<u16>(classId)) : nullptr;
    if (!entity)
    {
        return false;
    }
    entity->mBlueprintName = blueprint;
    entity->mBlueprintCategory = kActorCategory;
    Actor *next = FindActor(entity->GetId());
    if (!next)
    {
        entity->MarkForDestroy();
        return false;
    }
    ApplyObjectBlueprint(*next);
    next->ChooseSkin();
    next->GiveFirstItems();
    GiveSecondGun(character, *next);
    next->SetTransform(character.GetPosition(), character.GetOrientation(), false);
    next->SetCharacterSquad(character.mSquad);
    next->mSpawner = character.mSpawner;
    next->mSpawnPoint = character.mSpawnPoint;
    (void)next->SetEventLinks(character.GetEventLinks()); // if out of memory, no other object hears of it
    next->ReapplyState();
    if (HasLevelStarted())
    {
        next->ReplicateState(kNoEntity, true);
    }
    if (tree != 0)
    {
        GiveTree(*next, tree);
    }
    // It goes looking for the attacker.
    SendEntityMessage(*next, CreateEntityMessage(MessageId::SetStance, StancePayload{i32(Awareness::Searching)}));
    NotifySpawnedReplaced(character.GetId(), next->GetId());
    character.SetHealth(0);
    DestroyEntityAndNotify(character);
    return true;
}

/// Turns it into another character, or only gives it another behaviour tree, as its blueprint says.
bool Actor::ChangeByBlast(NameHash damageType)
{
    constexpr NameHash kOther = 0xFBA58E20;
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, damageType);
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    const NameHash tree = GetBlueprintInt(blueprint, kChangedTree, 0);
    if (tree == 0 || IsPlayerSide() || GetHealth() <= 0 ||
        (IsDamageable() && GetBlueprintBool(type, DamageTypeAttribute::kHurtsOthers, true)))
    {
        return false;
    }
    if (const NameHash other = GetBlueprintInt(blueprint, kOther, 0))
    {
        return ReplaceObjectByBlueprint(*this, other, tree);
    }
    GiveTree(*this, tree);
    return true;
}
}
