#pragma once

// Queues for messages between machines. Outgoing messages wait for the next network tick, so that one packet carries
// many. Incoming ones wait until the frame posts them.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// Sends messages over the network.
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
    /// Machines are numbered by slot; on a machine that has joined, 0 is the host. The carrier must outlive the queues.
    MessageQueues(MessageCarrier &carrier, u32 machines);
    ~MessageQueues();
    MessageQueues(const MessageQueues &) = delete;
    MessageQueues &operator=(const MessageQueues &) = delete;

    /// Doesn't take ownership. Reliable and unreliable messages have separate queues, each in order.
    void QueueForMachine(i32 machine, const EntityMessage &message);
    void FlushAllQueues();
    /// Drops queued messages before another machine takes the slot.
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
    Queue *mQueues; // two for each machine: unreliable, reliable
};

/// Messages from other machines, in the order of their arrival.
class ReceivedMessages
{
public:
    ReceivedMessages() = default;
    ~ReceivedMessages() { Clear(); }
    ReceivedMessages(const ReceivedMessages &) = delete;
    ReceivedMessages &operator=(const ReceivedMessages &) = delete;

    /// Takes ownership of the message, and unpacks bundles. Drops nested bundles, damaged messages, and unreliable
    /// messages if there is no room.
    void Receive(EntityMessage *message, i32 machine);
    /// Whether there is room for a packet from the machine. Reliable packets have to wait until there is.
    bool HasRoomFor(i32 machine, bool isReliable) const;

    /// Synchronises the game clock with the host's messages, then posts the messages that `counts` accepts; null
    /// accepts all. `latency`: seconds from the host to this machine.
    void Post(f32 latency, bool (*counts)(const EntityMessage &message, i32 machine) = nullptr);
    void Clear();
    /// Drops the messages of a machine that has left.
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
