// Marks of shots on walls, wood, things and people, as the real program shows them.

#include "game/characters/actor_client.h"
#include "effects/effects.h"
#include "game/objects/impacts.h"
#include "game/weapons/shot_trails.h"
#include "data/level/fort_plan.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view_drivers.h"
#include "render/decals/decals.h"
#include "resources/data_names.h"
#include "core/text/name_hash.h"
#include "tests/program/fort_people.h"

namespace Kovra
{
static void LookAt(const Vector3 &eye, const Vector3 &target)
{
    ApplyCamera({eye, MatrixFromDirection(Normalised(target - eye))});
}

/// Shows what a bullet on this way does to the first thing that it hits.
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

TEST(MarksInTheFort, ShotsMarkWallsThingsAndPeople)
{
    GameDriver game({.mWidth = 640, .mHeight = 360});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    const auto shootAround = [&](const Vector3 &eye, const Vector3 &target, f32 spread, const char *picture)
    {
        LookAt(eye, target);
        game.Wait(0.2f);
        const Vector3 across = Normalised(Cross3(target - eye, kWorldUp));
        for (i32 shot = 0; shot < 6; ++shot)
        {
            ShowShot(eye, target + across * (f32(shot % 3 - 1) * spread) + kWorldUp * (f32(shot / 3) * spread));
        }
        game.Wait(2, 0.2f); // the dust settles
        game.TakePicture(picture);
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

    const Vector3 ground = At(-0.5f, -3, 0);
    LookAt(At(-2.5f, -7.5f, 2.2f), ground);
    SpawnSurfaceDecal(ground, kWorldDown, kWorldUp, HashName(Names::kSmallBlast), 0, kNoEntity);
    game.Wait(2, 0.2f);
    game.TakePicture("marks_burn");

    // A bullet flies past.
    const u32 effects = GetEffectCount();
    const Vector3 start = At(-6, 2, 1.4f), end = At(5, 2, 1.6f);
    StartShotTrail({.mPointCount = 2,
                    .mSplit = 2,
                    .mDirection = end - start,
                    .mEffects = {HashName(Names::kTracerEffect)},
                    .mSpeed = 300,
                    .mPoints = {start, end}});
    EXPECT_EQ(GetShotTrailCount(), 1u);
    for (i32 frame = 0; frame < 3; ++frame)
    {
        game.Frame(0.01f);
    }
    game.TakePicture("marks_tracer");
    game.Wait(0.5f, 0.05f);
    EXPECT_EQ(GetShotTrailCount(), 0u);
    EXPECT_EQ(GetEffectCount(), effects);

    ASSERT_TRUE(game.Run("Core.Quit"));
    ASSERT_TRUE(game.ReachFrontEnd());
    EXPECT_EQ(GetWorldDecalCount() + GetModelDecalCount(), 0u);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
