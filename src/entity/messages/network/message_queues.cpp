/*
 * Gathers outgoing messages into two buffers per machine, reliable and unreliable, and keeps
 * incoming ones until they can be posted together. QueueForMachine packs into a buffer, and a
 * flush hands its content to the carrier as one message or as a bundle. On the other side, Receive
 * unpacks bundles into a list, and Post gives that list to the router. Order is kept within one
 * buffer, but not between reliable and unreliable messages. ReceivedMessages owns each message in
 * its list until it posts or releases it.
 */
#include "entity/messages/network/message_queues.h"

#include "core/threads/main_thread.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "entity/messages/network/packed_message.h"

#include <new>

namespace Kovra
{
static constexpr u32 kCarriedHeader = 20; // of a message that travels alone

// Out

MessageQueues::MessageQueues(MessageCarrier &carrier, u32 machines)
    : mCarrier(carrier), mMachines(machines), mQueues(new (std::nothrow) Queue[machines * 2])
{
}

MessageQueues::~MessageQueues()
{
    delete[] mQueues;
}

void MessageQueues::SendBundle(i32 machine, bool isReliable, Span<const u8> messages)
{
    // Borrows the caller's bytes instead of copying them, so they must stay untouched until
    // CarryMessage returns.
    EntityMessage bundle; // needs none of the pool: it never waits anywhere
    bundle.mId = MessageId::Bundle;
    bundle.mSecondId = IsHost() ? 0 : 1;
    bundle.mReliable = isReliable;
    bundle.mPayload = const_cast<u8 *>(messages.mData);
    bundle.mPayloadSize = messages.mCount;
    mCarrier.CarryMessage(machine, bundle);
}

// Callers check mQueues and the machine first. Machine 3 has its unreliable queue at index 6 and
// its reliable one at 7.
void MessageQueues::FlushMachineQueue(i32 machine, bool isReliable)
{
    Queue &queue = mQueues[machine * 2 + isReliable];
    const Span<const u8> messages(queue.mBuffer, queue.mUsed);
    const u32 count = queue.mCount;
    // Only the counters are reset. The bytes stay in the buffer, and the span remains usable until
    // another message is packed there.
    queue.mUsed = 0;
    queue.mCount = 0;
    if (count > 1)
    {
        SendBundle(machine, isReliable, messages);
    }
    else if (count == 1)
    {
        u32 size;
        if (EntityMessage *message = UnpackMessage(messages, size))
        {
            message->mReliable = isReliable;
            mCarrier.CarryMessage(machine, *message);
            ReleaseEntityMessage(message);
        }
        else // all messages are in use; a bundle needs none
        {
            SendBundle(machine, isReliable, messages);
        }
    }
}

void MessageQueues::QueueForMachine(i32 machine, const EntityMessage &message)
{
    CheckMainThread();
    // The cast turns a negative machine into a huge number, so one comparison covers both ends of
    // the range.
    const bool isKnown = mQueues && u32(machine) < mMachines;
    if (!isKnown || (machine != 0 && GetMachine(machine).mPlayerCount == 0))
    {
        return;
    }
    // Such a message could not fit even into an empty queue, so it travels alone.
    if (message.mPayloadSize + kCarriedHeader > kQueueSize)
    {
        FlushMachineQueue(machine, message.mReliable); // so that it doesn't overtake the others
        mCarrier.CarryMessage(machine, message);
        return;
    }
    Queue &queue = mQueues[machine * 2 + message.mReliable];
    u32 size = PackMessage({queue.mBuffer + queue.mUsed, kQueueSize - queue.mUsed}, message);
    // 0 means that the message didn't fit behind the others. After the flush it gets the whole
    // buffer; if it fails again, it is dropped and the count stays right.
    if (size == 0)
    {
        FlushMachineQueue(machine, message.mReliable);
        size = PackMessage({queue.mBuffer, kQueueSize}, message);
    }
    queue.mUsed += size;
    queue.mCount += size != 0;
}

void MessageQueues::FlushAllQueues()
{
    for (u32 machine = 0; mQueues && machine < mMachines; ++machine)
    {
        FlushMachineQueue(i32(machine), false);
        FlushMachineQueue(i32(machine), true);
    }
}

// Discards what is waiting without sending it, so that it can't reach whoever uses the slot next.
void MessageQueues::ForgetMachine(i32 machine)
{
    for (u32 i = 0; mQueues && u32(machine) < mMachines && i < 2; ++i)
    {
        mQueues[machine * 2 + i].mUsed = 0;
        mQueues[machine * 2 + i].mCount = 0;
    }
}

// In

void ReceivedMessages::OpenBundle(const EntityMessage &bundle, i32 machine)
{
    Span<const u8> rest(static_cast<const u8 *>(bundle.mPayload), bundle.mPayloadSize);
    while (rest.mCount != 0)
    {
        u32 size;
        EntityMessage *message = UnpackMessage(rest, size);
        // Without a size the next message can't be found, so the rest is given up. Refusing a
        // bundle inside a bundle limits the recursion through Receive to one level.
        if (size == 0 || (message && message->mId == MessageId::Bundle))
        {
            ReleaseEntityMessage(message);
            return;
        }
        rest = {rest.mData + size, rest.mCount - size};
        // A size without a message skips just that one, and reading goes on behind it.
        if (message)
        {
            message->mReliable = bundle.mReliable;
            Receive(message, machine);
        }
    }
}

/// Waiting messages take up the pool that this machine needs too. After a standstill of seconds, each guest has sent
/// hundreds.
bool ReceivedMessages::HasRoomFor(i32 machine, bool isReliable) const
{
    constexpr u32 kMostOfGuest = 250, kMostPlain = 500, kMost = 700; // a reliable packet brings up to 194
    u32 count = 0;
    for (const Entry &entry : mEntries)
    {
        count += entry.mMachine == machine;
    }
    // With 300 waiting, 250 of them from guest 2, an unreliable message from guest 2 is refused
    // but one from guest 3 still fits. The host has no limit of its own, only the total.
    return mEntries.GetCount() < (isReliable ? kMost : kMostPlain) && (machine == 0 || count < kMostOfGuest);
}

// Takes ownership in every case. Unreliable messages are dropped when there is no room, reliable
// ones only if the list can't grow.
void ReceivedMessages::Receive(EntityMessage *message, i32 machine)
{
    if (!message)
    {
        return;
    }
    if (message->mId == MessageId::Bundle)
    {
        OpenBundle(*message, machine);
        ReleaseEntityMessage(message);
    }
    else if ((!message->mReliable && !HasRoomFor(machine, false)) || !mEntries.GrowAndAppend({message, machine}))
    {
        ReleaseEntityMessage(message);
    }
}

// Sets the clock to the earliest stamp plus the latency: stamps of 50.2 and 50.0 with a latency of
// 0.1 give 50.1. If no message counts, the clock is left alone.
void ReceivedMessages::FollowHostsClock(f32 latency) const
{
    constexpr f32 kNone = 1e30f;
    f32 earliest = kNone;
    for (const Entry &entry : mEntries)
    {
        // Reliable ones may have waited for others.
        const bool counts = !entry.mMessage->mReliable || !gFrameTimer.mGameClockSynchronised;
        if (counts && entry.mMessage->mTimeStamp < earliest)
        {
            earliest = entry.mMessage->mTimeStamp;
        }
    }
    if (earliest != kNone)
    {
        SyncGameClock(earliest + latency, false);
    }
}

void ReceivedMessages::Post(f32 latency, bool (*counts)(const EntityMessage &message, i32 machine))
{
    if (!RunsEntities())
    {
        FollowHostsClock(latency);
    }
    // A callback may end the game, and this list with it.
    DynamicArray<Entry> entries = static_cast<DynamicArray<Entry> &&>(mEntries);
    // Works on the local list alone, because this object may be gone after any post. Routing is
    // tested anew for each entry, so if a handler ends the game, the remaining messages are
    // released instead of posted.
    for (const Entry &entry : entries)
    {
        if (IsMessageRoutingSetUp() && (!counts || counts(*entry.mMessage, entry.mMachine)))
        {
            PostReceivedMessage(entry.mMessage, entry.mMachine);
        }
        else
        {
            ReleaseEntityMessage(entry.mMessage);
        }
    }
}

void ReceivedMessages::ForgetMachine(i32 machine)
{
    // Runs backwards, so a removal doesn't move entries that are still to be checked. An empty
    // list ends the loop at once.
    for (u32 i = mEntries.GetCount(); i-- != 0;)
    {
        if (mEntries[i].mMachine == machine)
        {
            ReleaseEntityMessage(mEntries[i].mMessage);
            mEntries.RemoveArrayElements(i);
        }
    }
}

void ReceivedMessages::Clear()
{
    for (const Entry &entry : mEntries)
    {
        ReleaseEntityMessage(entry.mMessage);
    }
    mEntries.ClearBuffer();
}
}
