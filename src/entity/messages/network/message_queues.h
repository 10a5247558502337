#pragma once

// Messages between machines. What goes out waits for the next network tick, so that one packet carries many; what has
// come waits until the frame posts it.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// What carries single messages.
class MessageCarrier
{
public:
    virtual void CarryMessage(i32 machine, const EntityMessage &message) = 0;

protected:
    ~MessageCarrier() = default;
};

inline constexpr u32 kQueueSize = 1168; // bytes

class MessageQueues
{
public:
    /// Machines by their slots; 0 is the host, for who has joined. The carrier outlives the queues.
    MessageQueues(MessageCarrier &carrier, u32 machines);
    ~MessageQueues();
    MessageQueues(const MessageQueues &) = delete;
    MessageQueues &operator=(const MessageQueues &) = delete;

    /// The message stays the caller's. Reliable and plain ones are kept apart, each in their order.
    void QueueForMachine(i32 machine, const EntityMessage &message);
    void FlushAllQueues();
    /// Somebody else takes the slot.
    void ForgetMachine(i32 machine);

private:
    struct Queue
    {
        u8 mBuffer[kQueueSize];
        u32 mUsed = 0;
        u32 mCount = 0;
    };

    void FlushMachineQueue(i32 machine, bool isReliable);
    void SendBundle(i32 machine, bool isReliable, Span<const u8> messages);

    MessageCarrier &mCarrier;
    const u32 mMachines;
    Queue *mQueues; // two for each machine: plain, reliable
};

/// What other machines have sent, in the order in which it came.
class ReceivedMessages
{
public:
    ReceivedMessages() = default;
    ~ReceivedMessages() { Clear(); }
    ReceivedMessages(const ReceivedMessages &) = delete;
    ReceivedMessages &operator=(const ReceivedMessages &) = delete;

    /// Takes the message over, and opens a bundle. A bundle in a bundle, what is damaged, and plain messages for which
    /// there is no room are dropped.
    void Receive(EntityMessage *message, i32 machine);
    /// For a packet of the machine. Reliable ones have to wait until there is.
    bool HasRoomFor(i32 machine, bool isReliable) const;

    /// Sets the game clock by what the host has sent, and posts everything that still counts; null: all does.
    /// `latency`: seconds from there to here.
    void Post(f32 latency, bool (*counts)(const EntityMessage &message, i32 machine) = nullptr);
    void Clear();
    /// Of a machine that has gone.
    void ForgetMachine(i32 machine);

private:
    struct Entry
    {
        EntityMessage *mMessage;
        i32 mMachine;
    };

    void FollowHostsClock(f32 latency) const;
    void OpenBundle(const EntityMessage &bundle, i32 machine);

    DynamicArray<Entry> mEntries;
};
}
