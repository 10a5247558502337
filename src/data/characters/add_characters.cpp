#include "data/characters/character_names.h"
#include "data/data_set.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/character_types.h"
#include "world/flow/game_settings.h"

namespace Kovra
{
static BlueprintAttributeData Integer(NameHash name, i32 value)
{
    BlueprintAttributeData attribute = BlueprintAttributeData::Integer("", value);
    attribute.mName = name;
    return attribute;
}

static BlueprintAttributeData Float(NameHash name, f32 value)
{
    BlueprintAttributeData attribute = BlueprintAttributeData::Float("", value);
    attribute.mName = name;
    return attribute;
}

static BlueprintAttributeData Hash(NameHash name, NameHash value)
{
    BlueprintAttributeData attribute = BlueprintAttributeData::Hash("", value);
    attribute.mName = name;
    return attribute;
}

void AddCharacters(DataSet &data)
{
    const BlueprintAttributeData soldier[] = {
        Integer(ActorAttribute::kClassId, kActorClass),
        Integer(ActorAttribute::kCharacterType, static_cast<i32>(CharacterType::Ordinary)),
        Float(ActorAttribute::kMaximumHealth, 100),
        Float(ActorAttribute::kDownedHealth, 50),
        Float(ActorAttribute::kDownedProtection, 5),
        Hash(ActorAttribute::kTeam, HashName("Allies")),
        Hash(ActorAttribute::kAppearance, CharacterName::kSoldier),
        Hash(ActorAttribute::kPoseTable, HashName("soldier")),
        Hash(ActorAttribute::kFirstWeapon, HashName("rifle")),
        Hash(HashNameContinue(ActorAttribute::kItemList, "00"), HashName("pistol")),
        Hash(ActorAttribute::kRagdoll, HashName("soldier")),
    };
    data.AddBlueprint("Actor", {CharacterName::kSoldier, 0, soldier});
    // The first skin is the model.
    const BlueprintAttributeData soldierLooks[] = {Hash(HashName("Skin0"), HashName("Soldier"))};
    data.AddBlueprint("Appearance", {CharacterName::kSoldier, 0, soldierLooks});

    for (const char *difficulty : {"easy", "medium", "hard"})
    {
        const NameHash name = HashName(difficulty);
        const BlueprintAttributeData aspects[] = {Hash(DifficultyAttribute::kAi, name),
                                                  Hash(DifficultyAttribute::kWeapons, name),
                                                  Hash(DifficultyAttribute::kTactics, name)};
        data.AddBlueprint("Difficulty", {name, 0, aspects});
    }
}
}
