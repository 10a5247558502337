#include "game/moves/locomotion/world_probes.h"

#include "core/text/name_hash.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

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

bool FindWallAhead(const CharacterLocomotion &loco, f32 height, f32 reach, f32 &outDistance, Vector3 &outNormal)
{
    constexpr f32 kAside = 0.2f;
    constexpr f32 kDeeper = 0.2f; // a wall may stand askew
    const f32 length = reach + gLocomotionTuning.mWallReachExtra;
    const Vector3 start = loco.mPosition + kWorldUp * height;
    const auto probe = [&](const Vector3 &from, f32 along, Vector3 *normal)
    { return ProbeDistance(from, along, loco.mProbeDirection, loco.mProbeMask, loco.mIgnoredBody, 0, normal); };
    outDistance = probe(start, length, &outNormal);
    const Vector3 side = loco.mProbeFrame.GetRight() * kAside;
    return outDistance < length && probe(start + side, length + kDeeper, nullptr) < length + kDeeper &&
           probe(start - side, length + kDeeper, nullptr) < length + kDeeper;
}

f32 MeasureLedgeHeight(const CharacterLocomotion &loco, f32 top, f32 bottom, const Vector3 &point)
{
    const f32 gone =
        ProbeDistance(point + kWorldUp * top, top - bottom, kWorldDown, loco.mProbeMask, loco.mIgnoredBody);
    return gone < top - bottom ? top - gone : kNothingHit;
}

Vector3 FitBetweenSides(CharacterLocomotion &loco, const Vector3 &point, const Vector3 &side, f32 negativeExtent,
                        f32 positiveExtent)
{
    const f32 left = ProbeDistance(point, negativeExtent, -side, 0, loco.mIgnoredBody);
    const f32 right = ProbeDistance(point, positiveExtent, side, 0, loco.mIgnoredBody);
    const f32 fromLeft = left < negativeExtent ? negativeExtent - left : 0;
    const f32 fromRight = right < positiveExtent ? positiveExtent - right : 0;
    loco.mIsSideVariant = loco.mIsSideVariant || fromRight > 0;
    return side * (fromLeft - fromRight);
}

bool ReadRangeRecord(NameHash name, Bounds &outBox)
{
    const Blueprint *box = FindBlueprint(kLocomotionTuningCategory, name);
    const auto read = [box](const char *attribute) { return GetBlueprintFloat(box, HashName(attribute), 0); };
    outBox = {{read("MinX"), read("MaxX")}, {read("MinY"), read("MaxY")}, {read("MinZ"), read("MaxZ")}};
    return outBox.x.mMin < outBox.x.mMax && outBox.z.mMin < outBox.z.mMax;
}
}
