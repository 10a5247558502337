#include "game/moves/locomotion/world_probes.h"

#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
i32 RunAtWallTest(const CharacterLocomotion &loco, const Vector3 &direction, i32 askedClass, f32 distance,
                  Vector3 *outSlide)
{
    constexpr u32 kMetBodies = 0xFFFFFF81;
    const PhysicsComponent *body = loco.GetOwner().GetPhysicsComponent();
    if (!body || !body->GetPhysicsComponentShape())
    {
        return 0;
    }
    SweepQuery query;
    query.mStart = loco.mPosition + kWorldUp * gLocomotionTuning.mProbeSkin;
    query.mDelta = direction * distance;
    query.mShape = MakeOrientedBox(body->GetPhysicsComponentShape()->GetBounds(),
                                   TransposeMatrix3ToRows(loco.GetOwner().GetOrientation()));
    query.mShapeKind = BodyShapeKind::Capsule;
    query.mFlags = SweepFixedBodies | SweepOwnerMovedBodies | SweepWorld | SweepFrontFaces;
    query.mExcludeMask = kProbeExcludeMask;
    query.mIgnoredBodies[0] = loco.mIgnoredBody;
    query.mCategory = body->GetPhysicsBodyCollisionCategory();
    query.mMask = kMetBodies;
    const SweepResult result = SweepPhysicsWorld(query);
    if (!result.HitSomething())
    {
        return askedClass;
    }
    constexpr f32 kNoWay = 0.0001f;
    constexpr f32 kShortWay = 0.01f;
    constexpr f32 kAhead = 0.7f;
    constexpr f32 kAside = 0.1f;
    Vector3 way = result.mTravel;
    const f32 length = NormaliseVector3(way);
    if (length < kNoWay || (length < kShortWay && Dot3(direction, way) >= kAhead))
    {
        return 0;
    }
    const f32 ahead = Dot3(direction, Normalised({way.x, 0, way.z}));
    if (ahead < kAhead)
    {
        return ahead < kAside ? 0 : 1;
    }
    if (outSlide)
    {
        *outSlide = way;
    }
    const bool isSteep = std::sqrt(std::fmax(1 - way.y * way.y, 0)) < gLocomotionTuning.mInputCos45;
    return isSteep ? 1 : askedClass;
}

bool CanSprintAhead(const CharacterLocomotion &loco)
{
    constexpr i32 kSprint = 3;
    const Vector3 &direction = loco.mSpeedClass == SpeedClass::Sprint ? loco.mIntentDirection : loco.mEntityForward;
    return RunAtWallTest(loco, direction, kSprint, gLocomotionTuning.mSprintProbeDistance, nullptr) == kSprint;
}

bool ProbeLieDown(CharacterLocomotion &loco)
{
    // The body lies along the way it looks, feet where it stands.
    constexpr Bounds kLyingBody = {{-0.3f, 0.3f}, {-0.6f, -0.3f}, {-0.3f, 1.3f}};
    constexpr f32 kGroundReach = 0.5f;
    loco.SetProbeDirection(loco.mModelForward);
    const Vector3 head = loco.mPosition + loco.mProbeDirection;
    const bool hasGround =
        ProbeDistance(head + kWorldUp * kGroundReach, 2 * kGroundReach, kWorldDown, 0, loco.mIgnoredBody) <
        2 * kGroundReach;
    if (!hasGround || !loco.IsBoxClear(kLyingBody, loco.mPosition, 0))
    {
        return false;
    }
    loco.mAction = LocomotionAction::ToProne;
    loco.mActionPosition = {};
    loco.mActionDirection = loco.mProbeDirection;
    return true;
}
}
