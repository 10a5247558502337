// Riflemen who fight together, and one who walks up and down.

#include "ai/characters/character_controller.h"
#include "ai/squads/squad.h"
#include "data/level/enemies.h"
#include "data/level/fort_plan.h"
#include "data/level/patrols.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/nodes/cover_point.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/fort_people.h"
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
        const auto draw = [](bool isOn)
        {
            for (const u32 pass : {kPassEnv, kPassObjects, kPassLightCulling, kPassDeferredLighting, kPassWaterForward})
            {
                EnableRenderPass(pass, isOn);
            }
        };
        StartFlyCamera(eye, MatrixFromDirection(Normalised(target - eye)));
        draw(true);
        mGame.Frame();
        mGame.TakePicture(name);
        draw(false);
        gIsFlyCameraOn = false;
    }

    Player mGame{{.mDrawsWorld = false, .mSeed = 2}};
};
}

/// From one end of the yard to the other. Prints who does what.
TEST_F(SquadInTheFort, GoesAheadTwoByTwo)
{
    Squad *squad = GetSquads().FindClassInstance(kGuardSquad);
    ASSERT_TRUE(squad);
    ASSERT_EQ(squad->GetMembers().mCount, 4u);
    RemoveAllBut([](const Actor &actor) { return actor.mSquad == kGuardSquad; });
    const Vector3 goal = At(-1, 9, 0);
    gLogicHooks.mPlaceObject(GetSoldier().GetId(), goal, {});
    Actor *riflemen[4] = {};
    Vector3 before[4];
    f32 walked[4] = {};
    bool hasGoneAhead[4] = {};
    for (u32 i = 0; i < 4; ++i)
    {
        riflemen[i] = FindActor(squad->GetMembers()[i].mEntity);
        ASSERT_TRUE(riflemen[i]);
        before[i] = At(-5 + 2.5f * f32(i), -11, 0);
        gLogicHooks.mPlaceObject(riflemen[i]->GetId(), before[i], {});
    }
    PerceptionRecord sighting;
    sighting.mEntity = GetSoldier().GetId();
    sighting.mOrigin = PerceptionOrigin::Seen;
    sighting.mKind = SeenKind::kAlive;
    sighting.mPerceivedPosition = sighting.mSourcePosition = goal;
    squad->ShareSquadSighting(sighting, kNoEntity);
    u32 shots = 0;
    for (u32 half = 0; half < 24; ++half)
    {
        u32 ahead = 0;
        printf("%4.1f s", f32(half) / 2);
        for (u32 i = 0; i < 4; ++i)
        {
            const Actor &actor = *riflemen[i];
            const ActorClient *client = FindActorClient(actor.GetId());
            const Move *move =
                client && client->GetMoveManager() ? client->GetMoveManager()->GetCurrentMove() : nullptr;
            EXPECT_GT(actor.GetHealth(), actor.GetMaximumHealth() - 1) << "they hit each other";
            const auto role = SquadRole(GetCharacterMind(actor)->mMemory.mDefaultMode.mValue);
            const f32 way = Length3(actor.GetPosition() - before[i]);
            ahead += role == SquadRole::Rear;
            hasGoneAhead[i] |= role == SquadRole::Rear && way > 0.5f;
            walked[i] += way;
            before[i] = actor.GetPosition();
            shots += actor.mFlags.mAimsThroughSight;
            printf(" | %-7s %s %5.1f %5.1f %08x",
                   role == SquadRole::Rear      ? "ahead"
                   : role == SquadRole::Support ? "support"
                                                : "",
                   way > 0.2f                       ? "walks"
                   : actor.mFlags.mAimsThroughSight ? "fires"
                                                    : "     ",
                   before[i].x,
                   before[i].z,
                   move ? move->GetId() : 0);
        }
        puts("");
        EXPECT_LE(ahead, 2u);
        if (half == 3 || half == 9)
        {
            TakePictureFrom(("squad_" + std::to_string(half / 2)).c_str(), At(-9, -13, 4), At(-1, 2, 0));
        }
        mGame.Wait(0.5f);
    }
    EXPECT_GE(std::count(hasGoneAhead, hasGoneAhead + 4, true), 3);
    EXPECT_GT(*std::min_element(walked, walked + 4), 2) << "somebody stands still";
    EXPECT_GT(shots, 0u);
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
    TakePictureFrom("sentinel", sentinel->GetPosition() + At(4, -3, 2), sentinel->GetPosition() + kWorldUp);
}

/// By rays that the tables of the points know nothing of.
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
