// Every kind of enemy against a player who stands still. They find him, come around corners and through doors, and
// attack. Hits are random, so shooting at him counts as an attack. Prints their actions.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "audio/sounds/sound_events.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/weapons/firearm.h"
#include "game/weapons/weapon_attributes.h"
#include "render/models/model_resource.h"
#include "resources/blueprints/blueprints.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"
#include "tests/support/describe_mind.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
namespace
{
constexpr u32 kMost = 4;

struct Meeting
{
    const char *mKind;
    Vector3 mPlayer, mEnemies; // the first of them; the others stand beside him
    f32 mLongest;              // seconds until he is attacked
    bool mShoots = false;
};

class Enemies : public testing::TestWithParam<u32>
{
protected:
    void SetUp() override { ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel)); }

    static Actor &GetSoldier() { return *FindActor(FindLocalPlayerActor()->GetId()); }

    void Meet(const Meeting &meeting, u32 count);

    Player mGame{{.mDrawsWorld = false}};
};
}

void Enemies::Meet(const Meeting &meeting, u32 count)
{
    constexpr f32 kStep = 0.25f, kNearHim = 3; // seconds, metres
    SCOPED_TRACE(std::string(meeting.mKind) + " x " + std::to_string(count));
    EmptyTheFort(mGame);
    if (GetSoldier().GetHealth() <= 0) // a blast of the last ones may have killed him
    {
        ASSERT_TRUE(mGame.Run("Player.RequestRespawn"));
        ASSERT_TRUE(mGame.WaitUntil([] { return GetSoldier().GetHealth() > 0; }));
    }
    Actor &soldier = GetSoldier();
    gLogicHooks.mPlaceObject(soldier.GetId(), meeting.mPlayer, {});
    soldier.PhysicalObject::SetHealth(1000, 1000); // he outlives four kegs
    mGame.Wait(0.5f);
    ASSERT_LT(Length3(soldier.GetPosition() - meeting.mPlayer), 1) << "he isn't where they are to find him";
    EntityId enemies[kMost] = {};
    Vector3 before[kMost];
    f32 still[kMost] = {}, longestStill = 0;
    u32 rounds[kMost] = {};
    for (u32 i = 0; i < count; ++i)
    {
        before[i] = meeting.mEnemies + Vector3{1.2f * f32(i), 0, 0};
        enemies[i] = AddEnemy(meeting.mKind, before[i]).GetId();
    }
    mGame.Wait(0.1f);
    for (u32 i = 0; i < count; ++i)
    {
        GetCharacterBrain(*FindActor(enemies[i]))->AcquireNearestTarget(true);
        EXPECT_TRUE(FindActorClient(enemies[i])->GetModel()) << "nobody sees him";
    }
    const Item *weapon = FindActor(enemies[0])->GetCurrentWeapon();
    const Blueprint *data = weapon ? weapon->GetDataRecord() : nullptr;
    const NameHash model = GetBlueprintInt(data, WeaponAttribute::kModel, 0);
    EXPECT_TRUE(model == HashName("") || FindModelResource(model)) << "nobody sees his weapon";
    EXPECT_TRUE(!meeting.mShoots || FindSoundEvent(GetBlueprintInt(data, WeaponSound::kShot, 0)))
        << "nobody hears his weapon";
    f32 time = 0;
    bool isAttacked = false, isShaken = false;
    while (time < meeting.mLongest && !isAttacked)
    {
        mGame.Wait(kStep);
        time += kStep;
        isAttacked = soldier.GetHealth() < soldier.GetMaximumHealth() - 1;
        isShaken |= !isAttacked && CountCameraShakes() != 0;
        for (u32 i = 0; i < count; ++i)
        {
            const Actor *enemy = FindActor(enemies[i]);
            if (!enemy)
            {
                continue;
            }
            if (const Item *weapon = meeting.mShoots ? enemy->GetCurrentWeapon() : nullptr)
            {
                const u32 left = static_cast<const Firearm *>(weapon)->GetClipRounds();
                isAttacked |= left < rounds[i];
                rounds[i] = left;
            }
            const f32 way = Length3(enemy->GetPosition() - before[i]);
            const ActorClient *client = enemy->FindClient();
            const bool isBusy = enemy->mFlags.mAimsThroughSight || (client && client->IsInMove()) ||
                                Length3(enemy->GetPosition() - soldier.GetPosition()) < kNearHim;
            still[i] = way < 0.05f && !isBusy ? still[i] + kStep : 0;
            longestStill = std::max(longestStill, still[i]);
            before[i] = enemy->GetPosition();
        }
    }
    printf("%-9s x %u: attacked him after %5.2f s, stood still for %.2f s, the first is at %.1f %.1f %.1f\n",
           meeting.mKind,
           count,
           isAttacked ? time : -1.0f,
           longestStill,
           before[0].x,
           before[0].y,
           before[0].z);
    const Actor *first = FindActor(enemies[0]);
    EXPECT_TRUE(isAttacked) << (first ? DescribeMind(*first, &soldier) : "");
    EXPECT_LT(longestStill, 4.5f);
    EXPECT_TRUE(isShaken || HashName(meeting.mKind) != HashName("Captain")) << "his steps are felt";
}

TEST_P(Enemies, FindAndFight)
{
    const Vector3 yard = At(-1, 3, 0), hall = At(-5, 10, 0), far = At(-3, -11, 0), onCrate = At(0.8f, 5.3f, 1.2f);
    for (const Meeting &meeting : {Meeting{"Drudge", hall, far, 25},
                                   {"Drudge", onCrate, far, 15},
                                   {"Climber", yard, far, 15},
                                   {"Fuse", yard, far, 15},
                                   {"Captain", yard, far, 15},
                                   {"Rifleman", yard, far, 15, true},
                                   {"Marksman", At(0, -19, 0), At(3, -48, 0), 40, true}})
    {
        Meet(meeting, GetParam());
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}
INSTANTIATE_TEST_SUITE_P(AloneAndTogether, Enemies, testing::Values(1u, 4u));

/// Adds a marksman to the empty fort. He has heard where the player is.
static EntityId AddMarksman(Player &game, const Vector3 &place, const Vector3 &player)
{
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), player, {});
    game.Wait(0.5f);
    const EntityId id = AddEnemy("Marksman", place).GetId();
    game.Wait(0.1f);
    GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
    return id;
}

TEST(MarksmenInTheFort, LookForWhomTheyOnlyHear)
{
    Player game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const EntityId id = AddMarksman(game, At(3, -48, 0), At(-1.8f, 5.6f, 0)); // behind the walls
    const auto hasShot = [&, rounds = static_cast<const Firearm *>(FindActor(id)->GetCurrentWeapon())->GetClipRounds()]
    { return static_cast<const Firearm *>(FindActor(id)->GetCurrentWeapon())->GetClipRounds() != rounds; };
    f32 time = 0;
    for (; time < 75 && !hasShot(); time += 0.5f)
    {
        game.Wait(0.5f);
    }
    EXPECT_GT(time, 20) << "first he waits at his post";
    EXPECT_LT(time, 75);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(MarksmenInTheFort, DontRunUpToWhomTheyShootAt)
{
    Player game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const EntityId id = AddMarksman(game, At(0, -19, 0), At(3, -48, 0)); // where their posts are
    Actor &soldier = *FindActor(FindLocalPlayerActor()->GetId());
    const u32 rounds = static_cast<const Firearm *>(FindActor(id)->GetCurrentWeapon())->GetClipRounds();
    f32 nearest = 1e30f;
    bool hasShot = false;
    for (f32 time = 0; time < 15; time += 0.1f)
    {
        game.Wait(0.1f);
        soldier.SetHealth(soldier.GetMaximumHealth());
        const Actor *marksman = FindActor(id);
        ASSERT_TRUE(marksman);
        nearest = std::min(nearest, Length3(marksman->GetPosition() - soldier.GetPosition()));
        hasShot |= static_cast<const Firearm *>(marksman->GetCurrentWeapon())->GetClipRounds() != rounds;
    }
    EXPECT_GT(nearest, 14);
    EXPECT_TRUE(hasShot);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(MarksmenInTheFort, ChangeTheirPlace)
{
    Player game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    // Visible from his posts, and farther away than he shoots from elsewhere
    const EntityId id = AddMarksman(game, At(3, -48, 0), At(0, -9.9f, 0));
    Actor &soldier = *FindActor(FindLocalPlayerActor()->GetId());
    const auto getRounds = [&]
    { return static_cast<const Firearm *>(FindActor(id)->GetCurrentWeapon())->GetClipRounds(); };
    std::vector<Vector3> places; // that he has shot from
    u32 rounds = getRounds();
    for (f32 time = 0; time < 90 && places.size() < 2; time += 0.25f)
    {
        game.Wait(0.25f);
        soldier.SetHealth(soldier.GetMaximumHealth());
        ASSERT_TRUE(FindActor(id));
        const Vector3 place = FindActor(id)->GetPosition();
        if (getRounds() < rounds && (places.empty() || Length3(places.back() - place) > 3))
        {
            places.push_back(place);
        }
        rounds = getRounds();
    }
    EXPECT_EQ(places.size(), 2u);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(CaptainInTheFort, CallsOthers)
{
    Player game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    Actor &soldier = *FindActor(FindLocalPlayerActor()->GetId());
    gLogicHooks.mPlaceObject(soldier.GetId(), At(-1, 3, 0), {});
    soldier.PhysicalObject::SetHealth(1000, 1000);
    game.Wait(0.5f);
    const EntityId captain = AddEnemy("Captain", At(-3, -11, 0)).GetId();
    game.Wait(0.1f);
    GetCharacterBrain(*FindActor(captain))->AcquireNearestTarget(true);
    const auto countOthers = [&]
    {
        u32 count = 0;
        for (const Actor *actor : GetActors())
        {
            count += actor->GetId() != captain && actor->GetId() != soldier.GetId() && actor->GetHealth() > 0;
        }
        return count;
    };
    const u32 before = countOthers();
    EXPECT_TRUE(game.WaitUntil([&] { return countOthers() > before; })) << "nobody comes";
    game.Wait(5);
    printf("%u have come\n", countOthers() - before);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
