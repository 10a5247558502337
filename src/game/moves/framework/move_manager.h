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
    /// Returns null while the owner is idle.
    Move *GetCurrentMove() const { return mCurrent; }
    Move *FindMoveById(NameHash id) const;
    /// Queues the manager for RunMoveManagerUpdates, which follows in the same frame.
    virtual void Update();
    /// For messages to the owner. Returns true if the message was handled.
    virtual bool HandleMessage(const EntityMessage &message);
    /// Ends the move without telling other machines.
    virtual void AbortCurrentMove();

    /// Returns false if the move can't start; then nothing runs.
    bool StartMove(Move &move, const MoveRequestView &request);

    /// Returns the tree of the owner's model, or null without a model.
    virtual AnimationTree *FindAnimationTree() const { return nullptr; }

    /// Returns true for characters of this machine's player: it ignores its own announcements for them.
    virtual bool IsPlayerControlled(EntityId) const { return false; }
    /// Returns true if this machine announces the moves that begin by themselves. Only the one that controls the owner
    /// does.
    virtual bool IsAnnounced() const { return true; }
    /// Returns true if the host accepts announcements from this sender.
    virtual bool IsRecognisedSender(EntityId) const { return false; }

    MotionRecord mMotion;

protected:
    bool mReportsSequences = false; // reports when the owner becomes idle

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
    /// Returns the first of the moves that start by themselves that can do so now.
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
