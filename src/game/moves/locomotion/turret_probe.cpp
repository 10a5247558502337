#include "game/moves/locomotion/turret_probe.h"

#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/objects/turret.h"
#include "physics/collision/collision_shape.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
static bool IsWayToTurretFree(const CharacterLocomotion &loco, const TurretClient &turret, const Vector3 &way)
{
    const f32 skin = gLocomotionTuning.mProbeSkin;
    const f32 half = 2 * skin;
    const PhysicsComponent *body = turret.GetPhysicsComponent();
    SweepQuery query;
    query.mStart = loco.mPosition + kWorldUp * (3 * skin);
    query.mDelta = way;
    query.mShape = MakeOrientedBox({{-half, half}, {-half, half}, {-half, half}});
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies;
    query.mExcludeMask = kProbeExcludeMask;
    query.mIgnoredBodies[0] = loco.mIgnoredBody;
    query.mIgnoredBodies[1] = body ? body->GetBodyId() : kNoBody;
    return !SweepPhysicsWorld(query).HitSomething();
}

/// Returns true if nobody stands in the gunner's place.
static bool IsPlaceFree(const CharacterLocomotion &loco, const TurretClient &turret, const Vector3 &forward)
{
    const PhysicsComponent *body = turret.GetPhysicsComponent();
    Bounds box = GetBodyShape(Posture::Stand).GetBounds();
    box.y.mMax -= 3 * gLocomotionTuning.mProbeSkin;
    SweepQuery query;
    query.mStart = turret.GetGunnerPlace(forward);
    query.mDelta = forward * 0.01f;
    query.mShape = MakeOrientedBox(box);
    query.mFlags = SweepStops | SweepFrameMovedBodies | SweepOwnerMovedBodies;
    query.mExcludeMask = kProbeExcludeMask;
    query.mIgnoredBodies[0] = loco.mIgnoredBody;
    query.mIgnoredBodies[1] = body ? body->GetBodyId() : kNoBody;
    return !SweepPhysicsWorld(query).HitSomething();
}

bool ProbeMountTurret(CharacterLocomotion &loco)
{
    constexpr f32 kAhead = 0.5f; // metres from the gunner's place to the gun
    const LocomotionTuning &tuning = gLocomotionTuning;
    for (const TurretClient *turret : GetTurretClients())
    {
        const Vector3 forward = turret->GetHomeRotation().GetForward();
        Vector3 way = turret->GetPosition() + forward * kAhead - loco.mPosition;
        const f32 distance = NormaliseVector3(way);
        if (turret->IsAlive() && turret->GetOperator() == kNoEntity && distance <= tuning.mMountReach + kAhead &&
            Dot3(way, forward) > tuning.mMountAngleCos && Dot3(way, loco.mModelForward) > tuning.mMountFacingCos &&
            IsWayToTurretFree(loco, *turret, way * std::fmax(distance - kAhead, 0)) &&
            IsPlaceFree(loco, *turret, forward))
        {
            loco.mAction = LocomotionAction::Mount;
            loco.mActionPosition = turret->GetPosition();
            loco.mActionDirection = forward;
            loco.mActionPartner = turret->GetId();
            return true;
        }
    }
    return false;
}
}
