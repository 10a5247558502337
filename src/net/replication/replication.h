#pragma once

// Replicates the state of entities from the host to the others. Entities post their whole state repeatedly. Only
// changes are sent, to nearby players more often than to distant ones, and now and then a full update. The receiver
// rebuilds the whole state and posts it to the entity's client half.
//
// One message per player and tick carries the changes of all entities (MessageId::ReplicatedState):
//
//     u8 number of entries
//     entries, in bits: a time for all entries after it, or
//         message, class and entity; changed fields, each preceded by its number, and an end code; or all fields
//         one bit: the last update of this entity was empty
//
// A change is repeated in the player's next three updates, since these messages may get lost.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/maths/vector.h"
#include "core/streams/bit_stream.h"

namespace Kovra
{
struct EntityMessage;
class ReplicationDescriptor;

/// A player who receives the changes.
struct ReplicationPlayer
{
    EntityId mPlayer = kNoEntity;
    bool mHasPosition = false; // the dead have none, and get all updates equally often
    Vector3 mPosition;
};

/// The sender's interface to the game.
class ReplicationGame
{
public:
    /// Lists the players of other machines.
    virtual void ListPlayers(DynamicArray<ReplicationPlayer> &outPlayers) const = 0;
    /// Returns false if the entity's distance doesn't matter.
    virtual bool FindPosition(EntityId entity, Vector3 &outPosition) const = 0;
    virtual void SendToPlayer(EntityId player, const EntityMessage &message) = 0;

protected:
    ~ReplicationGame() = default;
};

class ReplicationSender
{
public:
    explicit ReplicationSender(ReplicationGame &game) : mGame(game) {}
    ~ReplicationSender() { Clear(); }
    ReplicationSender(const ReplicationSender &) = delete;
    ReplicationSender &operator=(const ReplicationSender &) = delete;

    /// Keeps an unreliable message's state for the next tick. Returns false if the message must be sent unchanged.
    bool ReplicateMessage(const EntityMessage &message);
    /// At each network tick: sends the changes.
    void SendChanges();
    /// For a player who has missed changes: sends each state in full when it is posted next.
    void SendAllAnew(EntityId player);

    void ForgetEntityReplicationState(EntityId entity);
    void Clear();

private:
    struct ReplicatedState;
    struct Slot;

    bool OpenSlots();
    ReplicatedState *FindOrCreate(const ReplicationDescriptor &descriptor, EntityId entity);
    void SelectSlots(ReplicatedState &state, bool isFull);
    void WriteState(ReplicatedState &state);
    void WriteHeader(Slot &slot, const ReplicatedState &state) const;
    void WriteFields(Slot &slot, const ReplicatedState &state, u32 ticksWithoutChange) const;
    void WriteChanges(ReplicatedState &state, bool isFull);
    void MakeRoom(const ReplicationDescriptor &descriptor);
    void SendSlot(Slot &slot);
    void BeginFullSends(ReplicatedState &state);

    ReplicationGame &mGame;
    HashTable<ReplicatedState *> mStates{1024}; // by entity; those of one entity are linked
    DynamicArray<ReplicatedState *> mPosted;    // since the last tick
    DynamicArray<Slot *> mSlots;
    f32 mBatchTime = 0; // game clock
    u32 mTick = 1;
    u32 mStaggerBits = 0;
    u32 mStagger = 0; // milliseconds
};

class ReplicationReceiver
{
public:
    ReplicationReceiver() = default;
    ~ReplicationReceiver() { Clear(); }
    ReplicationReceiver(const ReplicationReceiver &) = delete;
    ReplicationReceiver &operator=(const ReplicationReceiver &) = delete;

    /// Decodes MessageId::ReplicatedState. Passes the complete states to `deliver`, which posts them.
    void DecodeReplicationBatch(const EntityMessage &batch, void (*deliver)(EntityMessage &message));

    void ForgetEntityReplicationState(EntityId entity);
    void Clear();

private:
    struct ReplicatedStateRecord;

    ReplicatedStateRecord *Find(const ReplicationDescriptor &descriptor, EntityId entity) const;
    ReplicatedStateRecord *CreateReplicatedStateRecord(const ReplicationDescriptor &descriptor, EntityId entity);
    bool ReadReplicatedUpdate(BitReader &reader, f32 batchTime, f32 &time, void (*deliver)(EntityMessage &message));

    HashTable<ReplicatedStateRecord *> mRecords{1024}; // by entity; those of one entity are linked
};
}
