// Collectibles in the missions can be reached, and count permanently.

#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/pickup.h"
#include "saves/profile/player_profile.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

namespace Kovra
{
static std::vector<PickupObject *> FindGold()
{
    std::vector<PickupObject *> gold;
    for (PickupObject *pickup : GetPickups())
    {
        if (pickup->GetContent().mKind == PickupKind::Event)
        {
            gold.push_back(pickup);
        }
    }
    return gold;
}

static std::vector<ContainerEntity *> FindBottles()
{
    std::vector<ContainerEntity *> bottles;
    for (EntityId id = 2670; ContainerEntity *bottle = FindContainer(id); ++id)
    {
        bottles.push_back(bottle);
    }
    return bottles;
}

/// Takes all four bottles and five gold bars of the mission.
static void TakeAll(const char *level, u32 mission)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(level));
    player.Wait(2);
    Actor &soldier = *FindActor(FindLocalCharacter());

    const std::vector<PickupObject *> gold = FindGold();
    ASSERT_EQ(gold.size(), PlayerProfile::kGoldInMission);
    for (u32 i = 0; i < gold.size(); ++i)
    {
        const EntityId id = gold[i]->GetId();
        const i32 number = gold[i]->GetContent().mEventValue;
        soldier.Teleport(gold[i]->GetPosition() + kWorldUp * 0.3f, {});
        player.Wait(0.5f);
        player.HoldKey('E', 0.3f);
        player.Wait(0.3f);
        const PickupObject *after = GetPickups().FindClassInstance(id);
        EXPECT_TRUE(!after || after->IsTaken()) << i << " can't be reached";
        EXPECT_EQ(number, static_cast<i32>(PlayerProfile::kFirstGold + mission * PlayerProfile::kGoldInMission + i));
        EXPECT_TRUE(gPlayerProfile.mFoundGold[number]) << i;
    }

    const std::vector<ContainerEntity *> bottles = FindBottles();
    ASSERT_EQ(bottles.size(), PlayerProfile::kBottlesInMission);
    for (u32 i = 0; i < bottles.size(); ++i)
    {
        const bool &isFound =
            gPlayerProfile.mFoundBottles[PlayerProfile::kFirstBottle + mission * PlayerProfile::kBottlesInMission + i];
        EXPECT_FALSE(isFound);
        SendDamageEvent(MakeDamageEvent(HashName("Bullet"), bottles[i]->GetId(), 50));
        player.Wait(0.3f);
        EXPECT_TRUE(isFound) << i;
    }
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(FoundThings, CountOnceTheyAreTakenOrShot)
{
    TakeAll(Names::kFortLevel, 0);
}

TEST(FoundThings, LieAtTheColumnsRoad)
{
    TakeAll("Column/Column_LVL02", 1);
}

TEST(FoundThings, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(2);
    u32 number = 0;
    const auto look = [&](const Vector3 &place)
    {
        const Vector3 middle = At(0, 3, 3);
        Vector3 way = middle - place;
        way.y = 0;
        LookFrom(game,
                 place + Normalised(way) * 2 + kWorldUp * 0.9f,
                 place + kWorldUp * 0.1f,
                 "found_" + std::to_string(number++));
    };
    for (const PickupObject *bar : FindGold())
    {
        look(bar->GetPosition());
    }
    for (const ContainerEntity *bottle : FindBottles())
    {
        look(bottle->GetPlace());
    }
}
}
