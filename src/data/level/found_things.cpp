#include "data/level/found_things.h"

#include "data/data_set.h"
#include "data/level/breakables.h"
#include "data/level/link_sets.h"
#include "data/level/shapes.h"
#include "data/level/stuff.h"
#include "data/sounds/game_sounds.h"
#include "entity/core/entity_record.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/entity_message.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/pickup_records.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/physics_component.h"
#include "saves/profile/player_profile.h"

#include <string>

namespace Kovra
{
static constexpr EntityId kFirstBottleId = 2670, kFirstGoldId = 2675;
static constexpr u16 kBroke = 302; // sent when a bottle breaks
static constexpr char kBottle[] = "Bottle";
static constexpr char kGold[] = "gold";

static BreakableModel MakeBottle()
{
    constexpr LatheRing kGlass[] = {{0, 0},
                                    {0.052f, 0},
                                    {0.055f, 0.17f},
                                    {0.045f, 0.21f},
                                    {0.018f, 0.25f},
                                    {0.017f, 0.32f},
                                    {0.022f, 0.325f},
                                    {0.022f, 0.34f},
                                    {0, 0.34f}};
    BreakableModel bottle{.mName = kBottle, .mHealth = 1, .mIsLoose = false, .mPieceKind = "Glass"};
    bottle.mBrokenEvent = kBroke;
    AddLathe(bottle.mWhole, {}, kGlass, 10, GetSurface(Stuff::BottleGlass));
    for (u32 shard = 0; shard < 5; ++shard)
    {
        const Vector3 corner = GetLevelDirection(1.26f * static_cast<f32>(shard)) * 0.05f;
        const Vector3 next = GetLevelDirection(1.26f * static_cast<f32>(shard + 1)) * 0.05f;
        const Vector3 up = kWorldUp * 0.12f;
        AddPrism(bottle.mPieces.emplace_back(),
                 {corner, next, next * 0.9f + up, corner + up * 0.6f},
                 (corner + next) * -0.06f,
                 GetSurface(Stuff::BottleGlass));
    }
    return bottle;
}

void WriteFoundThings(Stream &file, LinkSets &links, u32 mission, Span<const Vector3> bottles, Span<const Vector3> gold)
{
    using Profile = PlayerProfile;
    if (bottles.mCount != Profile::kBottlesInMission || gold.mCount != Profile::kGoldInMission)
    {
        return file.Fail("a mission must have four bottles and five bars of gold");
    }
    WriteBreakable(file, MakeBottle());
    for (u32 i = 0; i < bottles.mCount; ++i)
    {
        const i32 number = static_cast<i32>(Profile::kFirstBottle + mission * Profile::kBottlesInMission + i);
        EventLinkSet found;
        found.AddLink(
            MessageId::RaiseAchievementEvent, ToAllMachines, KeyValuePayload{AchievementEvent::kBottleFound, number});
        const EventLinkRef link = links.Add(kBroke, std::move(found));
        ContainerEntity bottle(kFirstBottleId + i);
        bottle.SetContent(HashName((std::string(kBottle) + ".Object").c_str()), {1, {kWhole}});
        bottle.SetPlace(bottles[i], {});
        bottle.SetFoundItem(number);
        if (bottle.SetEventLinks({&link, 1}))
        {
            WriteEntityChunk(bottle, 0, file);
        }
    }
    for (u32 i = 0; i < gold.mCount; ++i)
    {
        PickupObject bar(kFirstGoldId + i);
        const Vector3 place = gold[i] + kWorldUp * 0.2f;
        bar.mBlueprintName = HashName(kGold);
        bar.SetEventValue(static_cast<i32>(Profile::kFirstGold + mission * Profile::kGoldInMission + i));
        bar.SetPosition(place);
        bar.SetSpawnPlace(place, {});
        bar.GetPhysicsComponent()->WakeComponentBody();
        WriteEntityChunk(bar, 0, file);
    }
}

void AddFoundThingBlueprints(DataSet &data)
{
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Hash("Skin", HashName("gold_bar")),
        BlueprintAttributeData::Integer(PickupAttribute::kKind, i32(PickupKind::Event)),
        BlueprintAttributeData::Hash(PickupAttribute::kTakenSound, HashName(kThingTakenSound)),
        BlueprintAttributeData::Text(WeaponAttribute::kDisplayName, "Gold"),
        BlueprintAttributeData::Float(PickupAttribute::kMass, 8)}; // kilograms
    data.AddBlueprint(kPickupCategory, {HashName(kGold), 0, attributes});
}
}
