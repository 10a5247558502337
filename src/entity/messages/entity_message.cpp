#include "entity/messages/entity_message.h"

#include "core/memory/aligned.h"
#include "core/streams/packed_values.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"

namespace Kovra
{
namespace
{
constexpr u32 kMessageCount = 1000;
constexpr u32 kScratchSize = 1024;

struct MessageRecord
{
    EntityMessage mMessage; // first, so that a message leads to its record
    MessageRecord *mNextFree;
};

// They stay when a game ends: somebody may still hold a message.
MessageRecord sRecords[kMessageCount];
MessageRecord *sFreeRecords;
u32 sRecordsEverUsed;
u32 sInUse;
bool sIsOpen;

// One message at a time has its payload here, which saves most of them from the heap.
alignas(16) u8 sScratchPayload[kScratchSize];
bool sIsScratchLent;
}

void OpenMessagePool()
{
    SetPositionBitWidths({}); // whoever begins a game chooses others
    sIsOpen = true;
}

void CloseMessagePool()
{
    sIsOpen = false;
}

u32 GetMessagesInUse()
{
    return sInUse;
}

static MessageRecord *TakeRecord()
{
    if (!sIsOpen || sInUse == kMessageCount)
    {
        return nullptr;
    }
    ++sInUse;
    MessageRecord *record = sFreeRecords;
    if (!record)
    {
        return &sRecords[sRecordsEverUsed++];
    }
    sFreeRecords = record->mNextFree;
    return record;
}

static void *TakePayload(u32 size)
{
    void *payload;
    if (size <= kScratchSize && !sIsScratchLent)
    {
        sIsScratchLent = true;
        payload = sScratchPayload;
    }
    else
    {
        payload = AllocHeap(size);
    }
    if (payload)
    {
        __builtin_memset(payload, 0, size);
    }
    return payload;
}

EntityMessage *CreateEntityMessage(MessageId id, u32 payloadSize, u16 senderClass)
{
    MessageRecord *record = TakeRecord();
    if (!record)
    {
        return nullptr;
    }
    EntityMessage &message = record->mMessage;
    message = EntityMessage();
    message.mId = id;
    message.mSenderClass = senderClass;
    message.mTimeStamp = gFrameTimer.mGameClock;
    if (payloadSize != 0)
    {
        message.mPayload = TakePayload(payloadSize);
        if (!message.mPayload)
        {
            ReleaseEntityMessage(&message);
            return nullptr;
        }
        message.mPayloadSize = payloadSize;
    }
    return &message;
}

void ReleaseEntityMessage(EntityMessage *message)
{
    if (!message)
    {
        return;
    }
    if (message->mPayload == sScratchPayload)
    {
        sIsScratchLent = false;
    }
    else
    {
        FreeHeap(message->mPayload);
    }
    auto *record = reinterpret_cast<MessageRecord *>(message);
    record->mNextFree = sFreeRecords;
    sFreeRecords = record;
    --sInUse;
}

bool IsSentByHost(const EntityMessage &message)
{
    return message.mSenderMachine == 0;
}

bool MayActForPlayer(const EntityMessage &message, EntityId player)
{
    return IsSentByHost(message) || (player != kNoEntity && message.mSenderMachine != kNoMachine &&
                                     FindMachineOfPlayer(player) == message.mSenderMachine);
}

EntityMessage *CloneEntityMessage(const EntityMessage &source)
{
    EntityMessage *message = CreateEntityMessage(source.mId, source.mPayloadSize, source.mSenderClass);
    if (message)
    {
        message->mAddress = source.mAddress;
        message->mSecondId = source.mSecondId;
        message->mTimeStamp = source.mTimeStamp;
        message->mReliable = source.mReliable;
        message->mSenderMachine = source.mSenderMachine;
        message->mSenderPlayer = source.mSenderPlayer;
        if (source.mPayloadSize != 0)
        {
            __builtin_memcpy(message->mPayload, source.mPayload, source.mPayloadSize);
        }
    }
    return message;
}
}
