// Items that players take into a level, and others that they can choose. Enemies can't choose: add_characters.cpp lists
// their items.

#include "data/characters/character_names.h"
#include "data/data_set.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/loadout.h"
#include "resources/data_names.h"

#include <string>
#include <vector>

namespace Kovra
{
/// Default loadout. Players always have those of its items that aren't in the lists below.
static constexpr const char *kFirstThings[] = {"rifle", "pistol", "binoculars", "grenade", "mine", "bandage"};

static constexpr const char *kRifles[] = {"rifle"};
static constexpr const char *kPistols[] = {"pistol"};
static constexpr const char *kSecondWeapons[] = {"submachine_gun", "shotgun"};

void AddLoadouts(DataSet &data)
{
    std::vector<BlueprintAttributeData> attributes;
    const auto addList = [&attributes](NameHash list, Span<const char *const> things)
    {
        u32 index = 0;
        for (const char *thing : things)
        {
            const NameHash name = HashNameContinue(list, ("0" + std::to_string(index++)).c_str());
            attributes.push_back(BlueprintAttributeData::Hash(name, HashName(thing)));
        }
    };
    addList(ActorAttribute::kItemList, kFirstThings);
    addList(LoadoutAttribute::kWeapons[0], kRifles);
    addList(LoadoutAttribute::kWeapons[1], kPistols);
    addList(LoadoutAttribute::kWeapons[2], kSecondWeapons);
    addList(LoadoutAttribute::kThings, kThingsToTake);
    attributes.push_back(BlueprintAttributeData::Integer(LoadoutAttribute::kRoom, 7));
    data.AddBlueprint(kLoadoutCategory, {HashName(Names::kPlayerLoadout), 0, attributes});
}
}
