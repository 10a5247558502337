#pragma once

// Runs the moves of one owner: one at a time. It starts those that messages ask for, lets others follow by themselves,
// and tells the other machines.
//
//     MoveManager manager(owner);
//     new LookAround(manager);     // a Move enters itself
//     manager.Update();            // each frame, from the owner's update
//     manager.HandleMessage(message);
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "game/moves/framework/move.h"

namespace Kovra
{
class PlacedClientObject;

class MoveManager
{
public:
    explicit MoveManager(PlacedClientObject &owner);
    virtual ~MoveManager();
    MoveManager(const MoveManager &) = delete;
    MoveManager &operator=(const MoveManager &) = delete;

    PlacedClientObject &GetOwner() const { return mOwner; }
    EntityId GetOwnerId() const { return mOwnerId; }
    /// Null while the owner is idle.
    Move *GetCurrentMove() const { return mCurrent; }
    Move *FindMoveById(NameHash id) const;
    /// Queued for RunMoveManagerUpdates, which follows in the same frame.
    virtual void Update();
    /// For messages to the owner. True: handled.
    virtual bool HandleMessage(const EntityMessage &message);
    /// Broken off without a word to other machines.
    virtual void AbortCurrentMove();

    /// False when it can't; then nothing runs.
    bool StartMove(Move &move, const MoveRequestView &request);

    /// Of the owner's model. Null without one.
    virtual AnimationTree *FindAnimationTree() const { return nullptr; }

    /// What this machine's player controls is announced, and doesn't listen to its own announcements.
    virtual bool IsPlayerControlled(EntityId) const { return false; }
    /// It says what it begins by itself. Only the machine that controls the owner does.
    virtual bool IsAnnounced() const { return true; }
    /// Whose announcements the host takes.
    virtual bool IsRecognisedSender(EntityId) const { return false; }

    MotionRecord mMotion;

protected:
    bool mReportsSequences = false; // tells when the owner falls idle

private:
    friend class Move;
    friend void RunMoveManagerUpdates();

    void RegisterMove(Move &move);
    void RunUpdate();
    void RunMoves();
    void RunParkedRequest();
    bool StartAutoMove(const Move *ran);
    bool IsFromStranger(const EntityMessage &message) const;
    void Abort(Move &move);
    void PostSequenceEnded(NameHash lastMove) const;
    /// Of those that start by themselves, the first that can.
    Move *FindAutoStartMove() const;

    PlacedClientObject &mOwner;
    const EntityId mOwnerId;
    EntityMessage *mParkedRequest = nullptr; // that came during an update
    Move *mCurrent = nullptr;
    DynamicArray<Move *> mAutoStartMoves;
    DynamicArray<Move *> mMoves; // owned
    f32 mStallTime = 0;          // seconds
    NameHash mFirstMove = 0;     // of the sequence that runs
    bool mIsUpdating = false;
    bool mIsQueued = false;
};

/// Each frame, between the entities' update and the step of physics.
void RunMoveManagerUpdates();
}
