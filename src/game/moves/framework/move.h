#pragma once

// Everything that a character does beyond walking is a move: going to crouch, vaulting a wall, being carried. A move
// knows when it may start and when it is over. Meanwhile it drives its owner's animation, position and direction. One
// runs at a time; move_manager.h decides which.
//
// A move is created once for each owner, and can begin any number of times. Main thread.

#include "core/text/name_hash.h"
#include "game/moves/framework/motion_targets.h"
#include "game/moves/framework/move_animation.h"
#include "game/moves/framework/move_requests.h"

namespace Kovra
{
class MoveManager;
struct EntityMessage;

/// The part of its owner's motion that a move controls.
enum class PositionMode : u8
{
    Free,     // nothing: input and physics go on
    Velocity, // its speed
    Place,    // where it is; without a target it is held
};

class Move
{
public:
    /// Registers itself in the manager, which takes ownership.
    Move(MoveManager &manager, NameHash id);
    virtual ~Move() = default;
    Move(const Move &) = delete;
    Move &operator=(const Move &) = delete;

    NameHash GetId() const { return mId; }
    u32 GetBeginFrame() const { return mBeginFrame; }
    PositionMode GetPositionMode() const { return mPositionMode; }
    /// Returns true if it also decides where its owner looks.
    bool IsTurning() const { return mOrientation.mIsUsed; }
    /// Returns true if its owner's other animation rests during the move.
    bool HoldsPose() const { return mAnimation.IsStill(); }
    /// Returns true if it plays in place of its owner's other animation.
    bool ReplacesStance() const { return mAnimation.mIsUsed && mAnimation.mReplacesStance; }
    virtual const char *GetName() const { return "<UNKNOWN MOVE>"; }

    /// Lets another move begin by itself when this one is over. A second link to the same move does nothing.
    void LinkFollowOnMove(Move &next);
    /// Returns the first follow-on move that can start now, or null.
    Move *FindFollowOnMove();

    // Asked before it begins. Without a request it begins by itself.
    virtual bool CanBeInterruptedBy(const MoveRequestView &) { return true; }
    virtual bool CanStart(const MoveRequestView &) { return true; }
    virtual bool CanAutoStart() { return CanStart({}); }
    /// Returns true if the manager's other moves may end it when they want to start.
    virtual bool AllowAutoInterrupt() const { return false; }

    // Life cycle. End is called for a move that is cut short, also if its Begin has failed or never ran: it must be
    // harmless then.
    virtual bool Begin(const MoveRequestView &request);
    /// Returns the move that runs from now on: itself, another that has begun, or null.
    virtual Move *Update();
    virtual bool IsFinished();
    virtual void End();
    virtual void Finish();

    // Tells other machines that it has begun by itself.
    virtual void SendStartMessage();

protected:
    friend class MoveManager;

    // The requests, in each frame.
    virtual void ReleaseRequests();
    virtual void UpdateRequestTargets();
    virtual void Tick(f32 time);
    // Returns false once it has arrived.
    virtual bool GetPositionDelta(f32 time, Vector3 &outPosition);
    virtual bool GetOrientationDelta(f32 time, Quaternion &outOrientation);
    virtual bool GetMotionVelocity(f32 time, Vector3 &outVelocity);
    virtual bool StartAnimation();
    virtual bool TickAnimation(f32 time);
    virtual void OnAnimationDone();
    virtual void OnOrientationDone();
    virtual void OnPositionDone();

    bool IsRequestReady(const MoveRequestState &request) const;
    void AttachMovePositionTarget();
    void AttachMoveOrientationTarget();

    MoveManager &mManager;
    const NameHash mId;

    MoveAnimation mAnimation;
    PositionTarget mPosition;
    OrientationTarget mOrientation;

    f32 mStallLimit = 0;         // seconds for which its owner may be stuck, 0 for ever
    f32 mStallTolerance = 1e-6f; // squared metres a step
    PositionMode mPositionMode = PositionMode::Free;
    bool mIsContinuous = false;   // looks for the next move all the time
    bool mIsHolding = false;      // goes on after its end until another one takes over
    bool mHasSilentStart = false; // isn't announced
    bool mHasSilentFinish = false;

private:
    Move *FindNextMove(bool isFinished);
    bool IsStalled(f32 time);
    void PostAnnouncement(MessageId message) const;
    bool TickOrientation(f32 time);
    bool TickPosition(f32 time);

    DynamicArray<Move *> mFollowOnMoves;
    Move *mPreviousMove = nullptr;
    u32 mBeginFrame = 0;
    bool mHasFinished = false;
    bool mIsAborting = false;
};
}
