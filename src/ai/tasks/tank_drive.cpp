#include "ai/tasks/tank_drive.h"

#include "ai/control/vehicle_controller.h"
#include "ai/guidance/guidance_entities.h"
#include "core/maths/scalar.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void TankDriveTask::TransferState(RecordFields &state) const
{
    VehicleDriveTask::TransferState(state);
    state(mTurns, mTurnRate, mHelpsSecondGun);
}

/// Also stops where the next spline begins at an angle, to turn on the spot.
bool TankDriveTask::EndsThere(const GuidanceSpline &way) const
{
    constexpr f32 kStraight = 0.95f; // cosine
    const GuidanceSpline *next = GetGuidanceSplines().FindClassInstance(mNextWay);
    const auto getLevel = [](const Vector3 &tangent) { return Normalised({tangent.x, 0, tangent.z}); };
    const bool isBent = next && Dot3(getLevel(GetSplineTangent(way.mSpline, way.mSpline.GetLength())),
                                     getLevel(GetSplineTangent(next->mSpline, 0))) < kStraight;
    return isBent || VehicleDriveTask::EndsThere(way);
}

/// Finds whom it fights, as long as the crew knows of him: the first gun's target, or else the second's. Null if none.
const PerceptionRecord *TankDriveTask::FindFoe() const
{
    const auto &mind = static_cast<const VehicleAiController &>(GetController());
    const PerceptionRecord &first = mind.GetPrimaryTargetRecord(), &second = mind.GetSecondaryTargetRecord();
    return first.mEntity != kNoEntity ? &first : second.mEntity != kNoEntity ? &second : nullptr;
}

/// It turns to tanks that the first gun aims at. It turns to others only if the second gun alone has a target, and the
/// gunner doesn't see it.
bool TankDriveTask::TurnsTo(const PerceptionRecord &foe) const
{
    const bool isForFirst = &foe == &static_cast<const VehicleAiController &>(GetController()).GetPrimaryTargetRecord();
    return isForFirst ? foe.mClass == Tank::kClass : mHelpsSecondGun && foe.mState != PerceptionState::Perceived;
}

bool TankDriveTask::IsHeldUp() const
{
    const bool fights = GetBlueprintBool(FindObjectBlueprint(mVehicle), VehicleAttribute::kStopsToFight, false);
    return mVehicle.GetSpeedOnRims() == 0 || (fights && FindFoe());
}

void TankDriveTask::Move(const Vector3 &target, f32 step)
{
    constexpr f32 kBegins = 0.3f, kEnds = 0.04f;                         // radians to the side
    constexpr f32 kFastest = 0.8f, kSlowest = 0.12f, kQuickening = 0.5f; // radians a second, and a second squared
    constexpr HostRequest kRequest = {false, 2};
    const PhysicsComponent *body = mVehicle.GetPhysicsComponent();
    if (!body)
    {
        return;
    }
    const Vector3 ahead = mVehicle.GetOrientation().GetForward(), heading = Normalised({ahead.x, 0, ahead.z});
    const Vector3 right = Cross3(kWorldDown, heading), here = mVehicle.GetPosition();
    const PerceptionRecord *foe = mSpeed == 0 && IsHeldUp() ? FindFoe() : nullptr;
    const bool facesFoe = foe && TurnsTo(*foe);
    const Vector3 way = (facesFoe ? foe->mPerceivedPosition : target) - here;
    const f32 angle = std::atan2(Dot3(way, right), Dot3(way, heading));
    const bool mayTurn = mVehicle.GetSpeedOnRims() > 0 && (facesFoe || !IsHeldUp());
    mTurns = mayTurn && std::fabs(angle) > (mTurns ? kEnds : kBegins);
    // Slows down towards the end of the turn.
    const f32 most = mTurns ? std::min(kFastest, kSlowest + std::fabs(angle)) : std::min(0.15f * mSpeed, 0.5f);
    const f32 wanted = mayTurn ? ClampValue(2 * angle, -most, most) : 0;
    mTurnRate = ClampValue(wanted, mTurnRate - kQuickening * step * 2, mTurnRate + kQuickening * step * 2);
    constexpr f32 kCreep = 0.8f; // metres a second: stops at once from here
    mSpeed = !mTurns ? mSpeed : mSpeed > kCreep ? mSpeed - 4 * step : 0;
    const f32 turn = mTurnRate * step;
    const Vector3 velocity = heading * mSpeed;
    GetController().RequestVelocity({velocity.x, body->GetFrameVelocity().y, velocity.z}, kRequest);
    if (turn != 0)
    {
        Face(heading * std::cos(turn) + right * std::sin(turn));
    }
    mVehicle.mTurn = ClampValue(mTurnRate, -1, 1);
    mVehicle.mSpeed = mSpeed;
    if (mTurns && mSpeed == 0 && step > 0)
    {
        mVehicle.mDriveState = DriveState::TurningOnSpot;
    }
    else if (mVehicle.mDriveState == DriveState::TurningOnSpot)
    {
        mVehicle.mDriveState = IsHeldUp() ? DriveState::Stopped : DriveState::Driving;
    }
}
}
