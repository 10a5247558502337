#pragma once

// How the host keeps the others up to date. Entities post their whole state again and again; of that only what has
// changed travels, to each player as often as his distance deserves, and now and then all of it. At the other end the
// whole state is put together again and posted to the entity's client half.
//
// One message for each player and tick carries the changes of all entities (MessageId::ReplicatedState):
//
//     u8 number of entries
//     entries, in bits: a time that counts for those behind it, or
//         message, class and entity; changed fields, each behind its number, and the end; or all fields
//         one bit: the last update of this entity had nothing to say
//
// A change is repeated in the next three updates that a player gets, since such messages may get lost.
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

/// Who gets the changes.
struct ReplicationPlayer
{
    EntityId mPlayer = kNoEntity;
    bool mHasPosition = false; // the dead have none, and see everything equally often
    Vector3 mPosition;
};

/// What the sender asks of the game.
class ReplicationGame
{
public:
    /// Players of other machines.
    virtual void ListPlayers(DynamicArray<ReplicationPlayer> &outPlayers) const = 0;
    /// False when its distance doesn't matter.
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

    /// Keeps a plain message's state for the next tick. False: it has to travel as it is.
    bool ReplicateMessage(const EntityMessage &message);
    /// At a network tick: writes and sends what has changed.
    void SendChanges();
    /// For a player who has missed changes: sends him each state whole when it is posted next.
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
    void WriteFields(Slot &slot, const ReplicatedState &state, bool hadNothingToSay) const;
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

    /// MessageId::ReplicatedState. The whole states are handed to `deliver`, which posts them.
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
