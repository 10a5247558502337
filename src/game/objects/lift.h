#pragma once

// A platform that carries characters and objects along a path of LiftSplines, from one LiftNode to another. Messages
// start, stop and reverse it.
//
//     Lift lift(id);
//     lift.SetModelPartWord(HashName("platform"), 0);
//     lift.SetPath(firstSpline);
//     WriteEntityChunk(lift, 0, file);

#include "game/objects/game_physical_object.h"

namespace Kovra
{
class Lift : public GamePhysicalObject
{
public:
    static constexpr u16 kClass = 21;

    /// Stored bits.
    enum LiftFlag : u32
    {
        EnabledInOldRecords = 0x1,
        GoesBack = 0x2,
        TurnsWhenBlocked = 0x4, // and at the end of its path
        WaitsWhenBlocked = 0x8, // combined with TurnsWhenBlocked: only for a while
        // Obstacles that stop it.
        BlockedByWorld = 0x10,
        BlockedByThings = 0x20,
        BlockedByCharacters = 0x40, // and vehicles
        Moving = 0x80,
        JustStarted = 0x100, // may leave its current stop
        StartIsNews = 0x200, // still to be told to its client halves
        StopIsNews = 0x400,
        RestoresRest = 0x800, // when loaded at a stop, the lift blocks the characters' paths again
    };

    explicit Lift(EntityId id);

    /// Puts it on a path between two nodes. position: 0 at the start, 1 at the end.
    void SetPath(EntityId spline, f32 position = 0);
    void SetMoving(bool isMoving);
    void SetLiftDirection(bool goesBack);
    void SetOptions(u32 bits);
    void GoToNode(EntityId node);
    void PlaceLiftAtNode(EntityId node);

    u32 GetLiftFlags() const { return mFlags; }
    void SetLiftFlags(u32 flags) { mFlags = flags; }
    EntityId GetSegment() const { return mPlace.mSegment; }
    f32 GetPathPosition() const { return mPlace.mPosition; }

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;
    bool HasClientClass() const override { return false; } // its state message creates the client half
    void SendState() override;

    NameHash mStartSound = 0;
    NameHash mStopSound = 0;

private:
    /// A place on the path.
    struct PathPlace
    {
        EntityId mSegment = kNoEntity;
        f32 mPosition = 0; // 0 to 1
        bool mGoesBack = false;
    };
    /// Part of the distance travelled in one frame.
    struct Stretch
    {
        EntityId mSegment = kNoEntity;
        f32 mFrom = 0, mTo = 0;
        EntityId mReached = kNoEntity; // the node at its end
    };
    struct Trip
    {
        PathPlace mEnd;
        DynamicArray<Stretch> mStretches;
        bool mIsOver = false;
    };

    void StepLift();
    void FollowPath(Trip &trip, f32 time) const;
    bool EndsAt(EntityId node) const;
    void TellOfTrip(const Trip &trip);
    bool IsBlocked(const Vector3 &position, const Matrix3 &orientation) const;
    void EndTrip(EntityId lastNode);
    void PlaceOnPath(bool notify);
    void ApplyRestState();

    u32 mFlags = 0;
    PathPlace mPlace;
    EntityId mTarget = kNoEntity;
    f32 mBlockedTime = 0; // seconds that it has waited
};
}
