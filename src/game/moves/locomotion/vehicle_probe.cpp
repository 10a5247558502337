#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/world_probes.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"

#include <algorithm>

// Vehicles move, and their sides have all heights: the probes for walls don't find them.

namespace Kovra
{
static bool IsVehicle(EntityId id)
{
    const PhysicalObjectClient *object = id != kNoEntity ? FindPhysicalObjectClient(id) : nullptr;
    return object && object->IsDrivenObject();
}

static bool IsVehicleNear(const Vector3 &place)
{
    constexpr f32 kReach = 1.5f; // metres
    DynamicArray<NearbyBody> bodies;
    CollectNearbyBodies(bodies, GrowBounds({{place.x, place.x}, {place.y, place.y}, {place.z, place.z}}, kReach), ~0u);
    return std::any_of(bodies.begin(), bodies.end(), [](const NearbyBody &body) { return IsVehicle(body.mEntity); });
}

/// Probes the way with a tiny sphere, which every body stops.
static SweepResult ProbeWay(const CharacterLocomotion &loco, const Vector3 &start, const Vector3 &way)
{
    constexpr f32 kRadius = 0.001f;
    return SweepPhysicsWorld({.mStart = start,
                              .mDelta = way,
                              .mShape = MakeUniformOrientedBox(kRadius),
                              .mShapeKind = BodyShapeKind::Sphere,
                              .mFlags = SweepStops | SweepWorld | SweepBodies,
                              .mExcludeMask = kProbeExcludeMask,
                              .mIgnoredBodies = {loco.mIgnoredBody, kNoBody}});
}

namespace
{
/// The side of a vehicle in front of him.
struct VehicleBoards
{
    Vector3 mFront;      // at the height of his feet
    Vector3 mNormal;     // out of them, level
    bool mIsAny = false; // whether it belongs to a vehicle
};
}

static VehicleBoards FindBoards(const CharacterLocomotion &loco)
{
    const f32 reach = gLocomotionTuning.mWallProbeDistance + gLocomotionTuning.mWallReachExtra;
    VehicleBoards boards;
    f32 nearest = reach;
    for (const f32 height : {0.3f, 0.7f, 1.1f, 1.6f})
    {
        const SweepResult hit = ProbeWay(loco, loco.mPosition + kWorldUp * height, loco.mProbeDirection * reach);
        const Vector3 normal = {hit.mNormal.x, 0, hit.mNormal.z};
        const f32 distance = Length3(hit.mTravel);
        if (hit.HitSomething() && distance < nearest && Length3(normal) > 0.9f)
        {
            nearest = distance;
            boards = {loco.mPosition + loco.mProbeDirection * distance,
                      Normalised(normal),
                      hit.mBody != kNoBody && IsVehicle(FindBodyOwner(hit.mBody))};
        }
    }
    return boards;
}

/// Returns true if he stands on a vehicle that would drive on through him if he climbed off.
static bool IsOnFastVehicle(const CharacterLocomotion &loco)
{
    constexpr f32 kFast = 2; // metres per second
    const PhysicalObjectClient *vehicle = FindVehicleBelow(loco.GetOwner());
    return vehicle && Length3(vehicle->GetVelocity()) > kFast;
}

void ProbeVehicle(CharacterLocomotion &loco)
{
    if (!IsVehicleNear(loco.mPosition))
    {
        return;
    }
    if (IsOnFastVehicle(loco))
    {
        loco.mSkipsVault = loco.mSkipsClimb = true;
        return;
    }
    const VehicleBoards boards = FindBoards(loco);
    if (!boards.mIsAny || Dot3(boards.mNormal, loco.mProbeDirection) > -0.7f)
    {
        return;
    }
    // Measures the height at each step behind the front, to find where he could stand.
    constexpr f32 kHighest = 2.3f, kDeepest = 3, kStep = 0.1f;
    constexpr u32 kOnIt = 5, kBeyond = 13, kCount = kBeyond + 1; // steps
    f32 tops[kCount], edge = -kDeepest, ridge = -kDeepest;
    for (u32 i = 0; i < kCount; ++i)
    {
        const Vector3 place = boards.mFront - boards.mNormal * (0.03f + kStep * static_cast<f32>(i));
        const SweepResult down = ProbeWay(loco, place + kWorldUp * kHighest, kWorldDown * (kHighest + kDeepest));
        tops[i] = down.HitSomething() ? kHighest - Length3(down.mTravel) : -kDeepest;
        edge = i <= kOnIt ? std::max(edge, tops[i]) : edge;
        ridge = i < kBeyond ? std::max(ridge, tops[i]) : ridge;
    }
    constexpr f32 kLeastEdge = 0.3f, kMostVault = 1.35f, kMostMantle = 1.5f, kMostClimb = 2.25f, kGap = 0.05f;
    const auto hasRoom = [&](f32 height, f32 inside, f32 from)
    {
        const Bounds room = {{-0.28f, 0.28f}, {-height - 1.7f, -from - kGap}, {inside - 0.25f, inside + 0.25f}};
        return loco.IsBoxClear(room, boards.mFront, 0);
    };
    loco.SetProbeDirection(-boards.mNormal);
    const f32 beyond = tops[kBeyond];
    const bool isBarrier = ridge > beyond + kLeastEdge && ridge >= kLeastEdge && ridge <= kMostVault;
    if (isBarrier && beyond > -kDeepest && hasRoom(beyond, kStep * kBeyond, beyond + 0.3f) &&
        hasRoom(ridge - 0.7f, 0.5f, ridge))
    {
        loco.mAction = LocomotionAction::Vault;
        loco.mActionPosition = boards.mFront + kWorldUp * std::max(beyond, 0.1f);
    }
    else if (edge >= kLeastEdge && edge <= kMostClimb && hasRoom(edge, kStep * kOnIt, edge))
    {
        const bool isLow = edge <= kMostMantle;
        loco.mAction = isLow ? LocomotionAction::Mantle : LocomotionAction::ClimbUp;
        loco.mActionPosition = boards.mFront + kWorldUp * (edge - (isLow ? gLocomotionTuning.mVaultHeight
                                                                         : gLocomotionTuning.mClimbHeightLow));
    }
    loco.mActionDirection = boards.mNormal;
    loco.mSkipsVault = loco.mSkipsClimb = true;
}
}
