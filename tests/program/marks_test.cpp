// Marks of shots on walls, wood, things and people, as the real program shows them.

#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "effects/effects.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/characters/actor_client.h"
#include "game/objects/impacts.h"
#include "game/weapons/shot_trails.h"
#include "physics/collision/ray_cast.h"
#include "render/decals/decals.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

namespace Kovra
{
/// Shows the effect of a bullet on the first thing in its way.
static RayHit ShowShot(const Vector3 &from, const Vector3 &to)
{
    const Vector3 direction = Normalised(to - from);
    RayHit hit;
    EXPECT_TRUE(CastRay({.mStart = from, .mDirection = direction, .mLength = 60}, hit));
    const Vector3 place = from + direction * hit.mDistance;
    if (hit.mEntity == kNoEntity)
    {
        SpawnSurfaceDecal(place, direction, hit.mNormal, 0, hit.mSurface, kNoEntity);
    }
    else
    {
        const bool isPerson = GetActorClients().FindClassInstance(hit.mEntity) != nullptr;
        ShowImpact({.mPosition = place,
                    .mDirection = direction,
                    .mNormal = hit.mNormal,
                    .mEffect = isPerson ? HashName("Body") : 0,
                    .mMaterial = HashName("wood"),
                    .mStruck = hit.mEntity});
    }
    return hit;
}

/// The player shoots at the ground with his rifle.
static void ShootAtTheGround(GameDriver &game)
{
    game.Wait(1.5f); // he doesn't listen at first
    FeedMouseButton(1, true);
    game.Wait(0.5f, 0.05f);
    game.MoveMouse(0, 500);
    game.Wait(0.5f, 0.05f);
    EXPECT_EQ(GetWorldDecalCount(), 0u);
    FeedMouseButton(0, true);
    bool hasTracer = false;
    for (i32 frame = 0; frame < 20; ++frame)
    {
        game.Frame(0.02f);
        hasTracer = hasTracer || GetShotTrailCount() > 0;
    }
    Look(game, "marks_own_shot");
    FeedMouseButton(0, false);
    FeedMouseButton(1, false);
    game.Wait(0.3f);
    EXPECT_TRUE(hasTracer);
    EXPECT_GE(GetWorldDecalCount(), 1u);
}

TEST(MarksInTheFort, ShotsMarkWallsThingsAndPeople)
{
    GameDriver game({.mWidth = 480, .mHeight = 270, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ShootAtTheGround(game);
    ASSERT_TRUE(game.Run("Player.FlyCam 1"));
    const auto shootAround = [&](const Vector3 &eye, const Vector3 &target, f32 spread, const char *picture)
    {
        LookAt(eye, target);
        game.Wait(0.2f);
        const Vector3 across = Normalised(Cross3(target - eye, kWorldUp));
        for (i32 shot = 0; shot < 6; ++shot)
        {
            ShowShot(eye, target + across * (f32(shot % 3 - 1) * spread) + kWorldUp * (f32(shot / 3) * spread));
        }
        game.Wait(3.2f, 0.4f); // the dust settles
        Look(game, picture);
    };
    shootAround(At(11.2f, -11.6f, 1.7f), At(11.2f, -13.6f, 1.9f), 0.3f, "marks_wall");
    EXPECT_GE(GetWorldDecalCount(), 5u);
    shootAround(At(14.5f, -10.6f, 1.2f), At(14.5f, -13, 0.6f), 0.2f, "marks_crate");
    shootAround(At(11.9f, -38.2f, 1.2f), At(10.2f, -38.3f, 0.7f), 0.12f, "marks_barrel");
    EXPECT_GE(GetModelDecalCount(), 3u);

    const u32 before = GetModelDecalCount();
    ActorClient *person = FindLocalPlayerActor();
    ASSERT_NE(person, nullptr);
    const Vector3 chest = person->GetPosition() + kWorldUp * 1.25f;
    shootAround(chest + person->GetOrientation().GetForward() * 1.3f, chest, 0.1f, "marks_person");
    EXPECT_GE(GetModelDecalCount(), before + 4);

    // The marks move with the person.
    const Vector3 away = At(10.5f, -11, 0);
    gLogicHooks.mPlaceObject(person->GetId(), away, MatrixFromDirection({1, 0, 0}));
    game.Wait(0.5f);
    const Vector3 moved = person->GetPosition() + kWorldUp * 1.25f;
    LookAt(moved + person->GetOrientation().GetForward() * 1.4f, moved);
    game.Wait(0.2f);
    Look(game, "marks_person_moved");

    LookAt(At(-10.5f, -6.5f, 1.8f), At(-13.6f, -4.2f, 2.1f));
    game.Wait(1);
    Look(game, "effects_torch");

    const Vector3 ground = At(-0.5f, -3, 0);
    LookAt(At(-2.5f, -7.5f, 2.2f), ground);
    SpawnSurfaceDecal(ground, kWorldDown, kWorldUp, HashName(Names::kSmallBlast), 0, kNoEntity);
    game.Wait(0.8f, 0.4f);
    Look(game, "marks_burn");

    // A bullet flies past.
    const u32 effects = GetEffectCount();
    const Vector3 start = At(-6, 2, 1.4f), end = At(5, 2, 1.6f);
    for (const char *picture : {"marks_tracer", "marks_tracer_near"})
    {
        StartShotTrail({.mPointCount = 2,
                        .mSplit = 2,
                        .mDirection = end - start,
                        .mEffects = {HashName(Names::kTracerEffect)},
                        .mSpeed = 300,
                        .mPoints = {start, end}});
        EXPECT_EQ(GetShotTrailCount(), 1u);
        Look(game, picture);
        game.Wait(0.5f, 0.05f);
        EXPECT_EQ(GetShotTrailCount(), 0u);
        LookAt(At(-2.5f, 1.4f, 1.6f), At(0, 6, 1.6f)); // it passes half a metre before the eye
    }
    EXPECT_LE(GetEffectCount(), effects);

    ASSERT_TRUE(game.Run("Core.Quit"));
    ASSERT_TRUE(game.ReachFrontEnd());
    EXPECT_EQ(GetWorldDecalCount() + GetModelDecalCount(), 0u);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
