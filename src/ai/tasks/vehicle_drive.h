#pragma once

// Drives wheeled vehicles along the level's guidance splines, from node to node, until none leads on. It slows down for
// bends, for the end of its route and for obstacles. It only sets the horizontal speed: the body does the rest.
//
// Orders: StartDriving, BrakeVehicle, DriveToNode, SetVehicleSpeed, ForceNextSpline. If it has no node to start at, it
// waits for the first order, and takes the spline on which it stands. Level logic learns where it is by the events of
// nodes and splines.

#include "ai/tasks/task_families.h"

namespace Kovra
{
class GuidanceSpline;
class Vehicle;
struct NearbyBody;

class VehicleDriveTask : public TaskWithState<BehaviourTask, 5, 4>
{
public:
    explicit VehicleDriveTask(AiController &controller);

    void TransferState(RecordFields &state) const override;
    bool Start() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Think(f32 step) override;
    void OnTick(f32 step) override;

protected:
    // For kinds that drive differently.

    /// Moves horizontally towards a position, with mSpeed.
    virtual void Move(const Vector3 &target, f32 step);
    /// Returns true if it stops at the spline's end, even if it then goes on.
    virtual bool EndsThere(const GuidanceSpline &way) const;
    /// Returns true while something other than driving takes its time.
    virtual bool IsHeldUp() const { return false; }

    /// Turns its front to `heading`, a level unit vector.
    void Face(const Vector3 &heading);
    void StandStill();
    const GuidanceSpline *FindWay() const;

    Vehicle &mVehicle;
    EntityId mWay = kNoEntity, mNextWay = kNoEntity; // splines
    f32 mSpeed = 0;                                  // metres a second

private:
    enum class State : u32 // stored
    {
        Waits = 0, // for an order, or for a way on
        Drives = 2,
        Brakes = 7, // as it was told
    };

    void TakeWay(EntityId spline, f32 distance);
    void JoinNearestWay();
    void LeaveNode();
    EntityId ChooseWayOn(EntityId node) const;
    void Drive(f32 step);
    void Stop(State next);
    void Brake();
    void FollowWay();
    void FireMarkers(const GuidanceSpline &way);
    Vector3 FindPlaceAhead(f32 distance) const;
    f32 FindSpeedLimit(const GuidanceSpline &way) const;
    bool IsInTheWay(const NearbyBody &body) const;
    f32 FindFreeWay(const NearbyBody &body) const;
    void CallPlayer(f32 step);
    void SetPlayerAside() const;

    State mState = State::Waits;
    EntityId mGoal = kNoEntity;      // node
    EntityId mForcedWay = kNoEntity; // taken as soon as it gets to where it begins
    f32 mDistance = 0;               // metres along mWay
    f32 mTopSpeed = 15;              // metres a second
    f32 mClearSpeed = 1e30f;         // that obstacles ahead of it allow
    f32 mStandingTime = 0;           // seconds for which it has hardly moved
    EntityId mHeldBy = kNoEntity;    // a player's character
    f32 mHeldTime = 0;               // seconds
    f32 mTimeToHorn = 0;             // seconds
    u32 mNextMarker = 0;
    bool mMayBrake = true, mBrakesSoon = false;
    bool mHasMoved = false; // since it was made or loaded
};
}
