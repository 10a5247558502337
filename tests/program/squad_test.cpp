// Riflemen who fight together, and one on patrol.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/squads/squad.h"
#include "data/fort/enemies.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_plan.h"
#include "data/fort/patrols.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/logic/logic_trigger.h"
#include "entity/classes/nodes/cover_point.h"
#include "flow/level_states.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/spawners/spawn_point.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
namespace
{
class SquadInTheFort : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        mGame.Wait(1);
        GetSoldier().SetActorOptionByte(true); // he only watches
    }

    static Actor &GetSoldier() { return *FindActor(FindLocalPlayerActor()->GetId()); }

    template <class Keep>
    static void RemoveAllBut(Keep keep)
    {
        for (Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && !keep(*actor))
            {
                DestroyEntityAndNotify(*actor);
            }
        }
    }

    void TakePictureFrom(const char *name, const Vector3 &eye, const Vector3 &target)
    {
        StartFlyCamera(eye, MatrixFromDirection(Normalised(target - eye)));
        ShowWorldPasses(true);
        mGame.Frame();
        mGame.TakePicture(name);
        ShowWorldPasses(false);
        gIsFlyCameraOn = false;
    }

    explicit SquadInTheFort(u32 seed = 1) : mGame({.mDrawsWorld = false, .mSeed = seed}) {}

    /// Puts the first of them away from the others.
    static void PutIntoYard(const Squad &squad)
    {
        for (u32 i = 0; i < squad.GetMembers().mCount; ++i)
        {
            const Vector3 place = At(-5 + 2.5f * f32(i), i == 0 ? -2.0f : -11.0f, 0);
            gLogicHooks.mPlaceObject(squad.GetMembers()[i].mEntity, place, {});
        }
    }

    /// latest: seconds by which somebody must have shot.
    void FightInTheYard(const Vector3 &goal, f32 latest);

    Player mGame;
};

class SquadInTheFortAgain : public SquadInTheFort
{
protected:
    SquadInTheFortAgain() : SquadInTheFort(5) {}
};

u32 GetRounds(const Actor &actor)
{
    const Item *weapon = actor.GetCurrentWeapon();
    return weapon ? static_cast<const Firearm *>(weapon)->GetClipRounds() : 0;
}
}

/// Fights from one end of the yard to the other, against a player who stands still. Prints their actions.
void SquadInTheFort::FightInTheYard(const Vector3 &goal, f32 latest)
{
    constexpr u32 kStepsPerSecond = 4, kSeconds = 14;
    constexpr u32 kLongest = 20; // seconds, until those who go round him are there
    Squad *squad = GetSquads().FindClassInstance(kGuardSquad);
    ASSERT_TRUE(squad);
    ASSERT_EQ(squad->GetMembers().mCount, 4u);
    RemoveAllBut([](const Actor &actor) { return actor.mSquad == kGuardSquad; });
    gLogicHooks.mPlaceObject(GetSoldier().GetId(), goal, {});
    struct Rifleman
    {
        Actor *mActor;
        Vector3 mBefore;
        f32 mWalked = 0, mFirstShot = 1e30f, mStill = 0, mLongestStill = 0; // metres, seconds
        bool mHasGoneAhead = false;
        u32 mShots = 0, mRounds = 0;
    } riflemen[4];
    for (u32 i = 0; i < 4; ++i)
    {
        riflemen[i].mActor = FindActor(squad->GetMembers()[i].mEntity);
        ASSERT_TRUE(riflemen[i].mActor);
        riflemen[i].mBefore = At(-5 + 2.5f * f32(i), -11, 0);
        gLogicHooks.mPlaceObject(riflemen[i].mActor->GetId(), riflemen[i].mBefore, {});
    }
    PerceptionRecord sighting;
    sighting.mEntity = GetSoldier().GetId();
    sighting.mOrigin = PerceptionOrigin::Seen;
    sighting.mKind = SeenKind::kAlive;
    sighting.mPerceivedPosition = sighting.mSourcePosition = goal;
    squad->ShareSquadSighting(sighting, kNoEntity);
    const auto haveMostShot = [&]
    { return std::ranges::count_if(riflemen, [](const Rifleman &rifleman) { return rifleman.mShots > 0; }) >= 3; };
    for (u32 step = 0; step < (haveMostShot() ? kSeconds : kLongest) * kStepsPerSecond; ++step)
    {
        u32 ahead = 0;
        const f32 time = f32(step) / kStepsPerSecond;
        std::string line;
        for (Rifleman &rifleman : riflemen)
        {
            const Actor &actor = *rifleman.mActor;
            const ActorClient *client = FindActorClient(actor.GetId());
            const Move *move =
                client && client->GetMoveManager() ? client->GetMoveManager()->GetCurrentMove() : nullptr;
            // A shot may go beside its target, but only one.
            EXPECT_GT(actor.GetHealth(), actor.GetMaximumHealth() - 25) << "they hit each other";
            const bool isAhead = SquadRole(GetCharacterMind(actor)->mMemory.mMode.mValue) == SquadRole::Rear;
            const f32 way = Length3(actor.GetPosition() - rifleman.mBefore);
            const u32 rounds = GetRounds(actor);
            const bool shoots = rounds < rifleman.mRounds;
            rifleman.mRounds = rounds;
            ahead += isAhead;
            rifleman.mHasGoneAhead |= isAhead && way > 0.5f;
            rifleman.mWalked += way;
            rifleman.mBefore = actor.GetPosition();
            rifleman.mShots += shoots;
            rifleman.mFirstShot = shoots ? std::min(rifleman.mFirstShot, time) : rifleman.mFirstShot;
            const bool isIdle = !shoots && way < 0.1f && !move;
            rifleman.mStill = isIdle ? rifleman.mStill + 1.0f / kStepsPerSecond : 0;
            rifleman.mLongestStill = std::max(rifleman.mLongestStill, rifleman.mStill);
            char text[64];
            snprintf(text,
                     sizeof(text),
                     " | %s%s%s %5.1f %5.1f",
                     isAhead ? "ahead " : "      ",
                     move         ? "cover "
                     : way > 0.1f ? "walks "
                                  : "      ",
                     shoots                           ? "FIRES"
                     : actor.mFlags.mAimsThroughSight ? "aims "
                                                      : "     ",
                     actor.GetPosition().x,
                     actor.GetPosition().z);
            line += text;
        }
        printf("%5.2f s%s\n", time, line.c_str());
        EXPECT_LE(ahead, 2u);
        if (step == 20)
        {
            TakePictureFrom(("squad_" + std::to_string(step)).c_str(), At(-9, -13, 4), At(-1, 2, 0));
        }
        mGame.Wait(1.0f / kStepsPerSecond);
    }
    f32 firstShot = 1e30f;
    for (const Rifleman &rifleman : riflemen)
    {
        printf("first shot after %.1f s, %u, walked %.0f m, still for %.1f s\n",
               rifleman.mFirstShot,
               rifleman.mShots,
               rifleman.mWalked,
               rifleman.mLongestStill);
        firstShot = std::min(firstShot, rifleman.mFirstShot);
        EXPECT_GT(rifleman.mWalked, 2) << "somebody stands still";
        EXPECT_LT(rifleman.mLongestStill, 7)
            << "somebody has nothing to do"; // he aims for 4, and friends may be in his way
        EXPECT_LT(Length3(rifleman.mActor->GetPosition() - goal), 25) << "somebody wanders off";
    }
    EXPECT_LT(firstShot, latest);
    EXPECT_TRUE(haveMostShot());
    EXPECT_EQ(mGame.TakeOutput(), "");
}

static const Vector3 kInTheOpen = At(3, 4.5f, 0), kInTheHall = At(-8, 12, 0);

TEST_F(SquadInTheFort, FightsInTheYard)
{
    FightInTheYard(kInTheOpen, 3);
}

TEST_F(SquadInTheFortAgain, FightsInTheYard)
{
    FightInTheYard(kInTheOpen, 3);
}

TEST_F(SquadInTheFortAgain, ComesIntoTheHall)
{
    FightInTheYard(kInTheHall, 10); // they have to get to its door first
}

/// The squad searches for a while. Then they return to their places, and the music stops.
TEST_F(SquadInTheFort, ForgetsWhoHides)
{
    const EntityId player = GetSoldier().GetId();
    const auto fights = [](const Actor &actor)
    {
        const CharacterAiController *mind = GetCharacterMind(actor);
        return mind && mind->GetAwareness() == Awareness::Fighting;
    };
    const auto doesAnybodyFight = [&](NameHash kind)
    { return FindWhoever([&](const Actor &actor) { return actor.mBlueprintName == kind && fights(actor); }); };
    const auto *fight = static_cast<const LogicTrigger *>(FindEntity(kFortMusicId + Fighting));
    for (const auto &[place, kind] :
         {std::pair(At(0, -24, 0), HashName("Rifleman")), {At(3, -9, 0), HashName("Sleeper")}})
    {
        gLogicHooks.mPlaceObject(player, place, {});
        ASSERT_TRUE(mGame.WaitUntil([&] { return doesAnybodyFight(kind); }));
    }
    EXPECT_TRUE(fight->GetResult());

    gLogicHooks.mPlaceObject(player, At(-9.5f, 9, -3.2f), {}); // in the cellar
    AgeMemories(50);
    const auto isElsewhere = [&](const Actor &actor)
    {
        constexpr f32 kPatrol = 25, kAround = 8; // metres
        const bool walks = actor.mGuidanceNode == kBridgePatrol || actor.mGuidanceNode == kSlotPatrol ||
                           actor.mGuidanceNode == kWallPatrol;
        const SpawnPoint *post = GetSpawnPoints().FindClassInstance(actor.mSpawnPoint);
        if (!post)
        {
            return false;
        }
        // Sleepers return to the others at the well, not each to his own post.
        const Vector3 place = actor.mGuidanceNode == kWellPlace ? kFortWell : post->mPosition;
        return fights(actor) || Length3(actor.GetPosition() - place) > (walks ? kPatrol : kAround);
    };
    EXPECT_TRUE(mGame.WaitUntil([&] { return !FindWhoever(isElsewhere); }));
    EXPECT_TRUE(mGame.WaitUntil([&] { return !fight->GetResult(); }));
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(SquadInTheFort, TheSentinelWalksUpAndDown)
{
    RemoveAllBut([](const Actor &actor) { return actor.mGuidanceNode == kWallPatrol; });
    const Actor *sentinel = nullptr;
    for (const Actor *actor : GetActors())
    {
        sentinel = actor->mPlayer == kNoEntity ? actor : sentinel;
    }
    ASSERT_TRUE(sentinel);
    const Vector3 start = sentinel->GetPosition();
    EXPECT_TRUE(mGame.WaitUntil([&] { return sentinel->GetPosition().x > start.x + 6; }));
    EXPECT_NEAR(sentinel->GetPosition().y, start.y, 0.5f) << "on the wall";
    TakePictureFrom("sentinel", sentinel->GetPosition() + At(-4, 0.3f, 2), sentinel->GetPosition() + kWorldUp);
}

TEST_F(SquadInTheFort, AGroupWalksUpAndDown)
{
    RemoveAllBut([](const Actor &) { return false; });
    constexpr u32 kCount = 3;
    const Actor *group[kCount];
    f32 farthest[kCount] = {}, back[kCount] = {}, nearest = 1e30f;
    for (u32 i = 0; i < kCount; ++i)
    {
        Actor &actor = AddEnemy("Rifleman", At(-5 + 1.5f * f32(i), 18.55f, 5));
        actor.mGuidanceNode = kWallPatrol;
        group[i] = &actor;
    }
    const f32 start = group[0]->GetPosition().x;
    const auto isBack = [](f32 way) { return way > 5; };
    // They stand at its end one after the other
    for (f32 time = 0; time < 60 && !std::ranges::all_of(back, isBack); time += 0.5f)
    {
        mGame.Wait(0.5f);
        for (u32 i = 0; i < kCount; ++i)
        {
            const f32 way = group[i]->GetPosition().x - start;
            farthest[i] = std::max(farthest[i], way);
            back[i] = std::max(back[i], farthest[i] - way);
            const Vector3 apart = group[i]->GetPosition() - group[(i + 1) % kCount]->GetPosition();
            nearest = std::min(nearest, Length3(apart));
        }
        if (time == 8)
        {
            TakePictureFrom("patrol", group[0]->GetPosition() + At(-4, 0.3f, 2), group[1]->GetPosition() + kWorldUp);
        }
    }
    for (u32 i = 0; i < kCount; ++i)
    {
        printf("went %.1f m along the wall, and %.1f m back\n", farthest[i], back[i]);
        EXPECT_GT(farthest[i], 8);
        EXPECT_GT(back[i], 5);
    }
    EXPECT_GT(nearest, 0.5f);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// A squad member comes, kneels beside the fallen one and gets him on his feet.
TEST_F(SquadInTheFort, HelpsWhoIsDown)
{
    RemoveAllBut([](const Actor &actor) { return actor.mSquad == kGuardSquad; });
    const Squad *squad = GetSquads().FindClassInstance(kGuardSquad);
    ASSERT_TRUE(squad);
    PutIntoYard(*squad);
    Actor &wounded = *FindActor(squad->GetMembers()[0].mEntity);
    mGame.Wait(1);
    wounded.SetActorConditionState(Posture::Down);
    wounded.StartDownTimer();
    ASSERT_TRUE(mGame.WaitUntil([&] { return wounded.IsBeingRevived(); }));
    mGame.Wait(1.5f);
    TakePictureFrom("help", wounded.GetPosition() + At(3, -3, 1.8f), wounded.GetPosition());
    EXPECT_TRUE(mGame.WaitUntil([&] { return wounded.GetPosture() != Posture::Down; }));
    EXPECT_GT(wounded.GetHealth(), 0);
    mGame.Wait(4);
    for (const SquadMember &member : squad->GetMembers())
    {
        const Actor *actor = FindActor(member.mEntity);
        EXPECT_TRUE(actor && actor->mPartner == kNoEntity && actor->mReviveTarget == kNoEntity);
        EXPECT_NE(member.mRole, SquadRole::Away);
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// The helper is killed. Then the game returns to a checkpoint at which the next one was helping.
TEST_F(SquadInTheFort, GoesOnHelping)
{
    RemoveAllBut([](const Actor &actor) { return actor.mSquad == kGuardSquad; });
    const auto getMembers = [] { return GetSquads().FindClassInstance(kGuardSquad)->GetMembers(); };
    const EntityId id = getMembers()[0].mEntity;
    PutIntoYard(*GetSquads().FindClassInstance(kGuardSquad));
    FindActor(id)->SetActorConditionState(Posture::Down);
    FindActor(id)->StartDownTimer();
    const auto isHelped = [&] { return FindActor(id) && FindActor(id)->IsBeingRevived(); };
    ASSERT_TRUE(mGame.WaitUntil(isHelped));
    FindActor(FindActor(id)->mRevive.mReviver)->Kill();
    mGame.Wait(0.2f);
    EXPECT_FALSE(isHelped());
    ASSERT_TRUE(mGame.WaitUntil(isHelped));
    const EntityId helper = FindActor(id)->mRevive.mReviver;
    ASSERT_TRUE(mGame.ReachCheckpoint());
    mGame.Wait(1);
    ASSERT_TRUE(mGame.Run("Dravik2.Checkpoint.Load") &&
                mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
    mGame.Wait(0.3f);
    ASSERT_TRUE(FindActor(id));
    EXPECT_EQ(FindActor(id)->mRevive.mReviver, helper) << "he doesn't leave him";
    EXPECT_TRUE(mGame.WaitUntil([&] { return FindActor(id) && FindActor(id)->GetPosture() != Posture::Down; }));
    EXPECT_GT(FindActor(id)->GetHealth(), 0);
    mGame.Wait(3);
    for (const SquadMember &member : getMembers())
    {
        const Actor *actor = FindActor(member.mEntity);
        EXPECT_TRUE(actor && actor->mPartner == kNoEntity && !actor->mFlags.mIsTaken);
        EXPECT_NE(member.mRole, SquadRole::Away);
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// Tested with rays, independently of the points' own tables.
TEST_F(SquadInTheFort, CoversHideWhoSitsThere)
{
    const auto isBlocked = [](const Vector3 &from, const Vector3 &to)
    {
        RayQuery query{.mStart = from, .mDirection = to - from};
        query.mLength = NormaliseVector3(query.mDirection);
        RayHit hit;
        return RayTestStaticWorld(query, hit);
    };
    u32 count = 0, good = 0, exposed = 0;
    for (const CoverpointNode *point : GetCoverPoints())
    {
        ++count;
        const Matrix3 orientation = MatrixFromQuaternion(point->GetRotation());
        for (const f32 side : {-0.5f, 0.0f, 0.5f})
        {
            const Vector3 threat =
                point->mPosition + Normalised(orientation.GetForward() + orientation.GetRight() * side) * 12;
            if (point->IsGoodCoverAgainst(threat))
            {
                ++good;
                exposed += !isBlocked(threat + kWorldUp * 1.5f, point->mPosition + kWorldUp * 0.7f);
            }
        }
    }
    printf("%u places of cover, good in %u of %u cases, %u exposed\n", count, good, 3 * count, exposed);
    EXPECT_GT(count, 15u);
    EXPECT_GT(good, count / 2);
    EXPECT_LE(exposed * 20, good);
}
}
