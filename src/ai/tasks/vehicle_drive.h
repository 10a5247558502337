#pragma once

// Drives whatever has wheels along the level's guidance splines, from node to node, for as long as one leads on. It
// slows down for bends, for the end of its way and for what stands on it. Its speed is level: the rest is the body's.
//
// Orders: StartDriving, BrakeVehicle, DriveToNode, SetVehicleSpeed, ForceNextSpline. Without a node to start at it
// waits for the first, and takes the way on which it stands. Level logic hears of its way by the events of nodes and
// splines.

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

    void TransferState(NodeFields &state) override;
    bool Start() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Think(f32 step) override;
    void OnTick(f32 step) override;

protected:
    // What a kind does in its own way.

    /// Level, towards a place, with mSpeed.
    virtual void Move(const Vector3 &target, f32 step);
    /// It comes to a stand there, and goes on from there if there is a way on.
    virtual bool EndsThere(const GuidanceSpline &way) const;
    /// Something else than driving takes its time.
    virtual bool IsHeldUp() const { return false; }

    /// Turns its front there. Level, of length 1.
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
    EntityId mForcedWay = kNoEntity; // that it takes as soon as it comes to where it begins
    f32 mDistance = 0;               // metres along its way
    f32 mTopSpeed = 15;              // metres a second
    f32 mClearSpeed = 1e30f;         // that what stands before it allows
    f32 mStandingTime = 0;           // seconds for which it has got hardly anywhere
    EntityId mHeldBy = kNoEntity;    // a player's character
    f32 mHeldTime = 0;               // seconds
    f32 mTimeToHorn = 0;             // seconds
    u32 mNextMarker = 0;
    bool mMayBrake = true, mBrakesSoon = false;
    bool mHasMoved = false; // since it was made or loaded
};
}
