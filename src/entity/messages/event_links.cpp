#include "entity/messages/event_links.h"

#include "core/maths/random.h"
#include "core/memory/aligned.h"
#include "core/streams/record_fields.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr u32 kSetVersion = 11;
constexpr u32 kOldestChunkVersion = 9;
constexpr u32 kSavedVersion = 2;
constexpr u32 kLeastLinkSize = 16; // bytes in a stream
constexpr u32 kLeastSavedSize = 28;
constexpr u32 kMostParents = 32;
constexpr u32 kMostDelayed = 100;

struct DelayedLink
{
    EventLink mLink;
    f32 mDue = 0; // seconds from now
    EntityId mSender = kNoEntity;
};

DynamicArray<EventLinkSet> sLinkSets;

// Waiting links are at the front, in the order in which they were fired. While due links are being sent, they are at
// the end, the next one first.
DelayedLink sDelayed[kMostDelayed];
u32 sWaitingCount;
u32 sDueCount;
}

EventLink::~EventLink()
{
    FreeHeap(mMessage.mData);
}

EventLink &EventLink::operator=(EventLink &&other) noexcept
{
    if (this != &other)
    {
        FreeHeap(mMessage.mData);
        mMessage = other.mMessage;
        mAddress = other.mAddress;
        mDelay = other.mDelay;
        mProbability = other.mProbability;
        mUnused = other.mUnused;
        other.mMessage = {};
    }
    return *this;
}

bool EventLink::CopyFrom(const EventLink &source)
{
    const u16 size = source.mMessage.mSize;
    void *payload = size ? AllocHeap(size) : nullptr;
    if (size)
    {
        if (!payload)
        {
            return false;
        }
        __builtin_memcpy(payload, source.mMessage.mData, size);
    }
    FreeHeap(mMessage.mData);
    mMessage = {source.mMessage.mId, size, payload};
    mAddress = source.mAddress;
    mDelay = source.mDelay;
    mProbability = source.mProbability;
    mUnused = source.mUnused;
    return true;
}

EventLink *EventLinkSet::AddLink(MessageId message, u32 address, f32 delay)
{
    EventLink link;
    if (!MakeDefaultPayload(message, link.mMessage) || !mLinks.GrowArray())
    {
        mRefused = message;
        return nullptr;
    }
    link.mAddress = address;
    link.mDelay = delay;
    mLinks.AppendToArray(static_cast<EventLink &&>(link));
    return &mLinks[mLinks.GetCount() - 1];
}

EventLink *EventLinkSet::AddLink(MessageId message, u32 address, Span<const u8> payload, f32 delay)
{
    const MessageKind *kind = FindMessagePayloadKind(message);
    void *data = kind && kind->TakesPayloadSize(payload.mCount) ? AllocHeap(payload.mCount) : nullptr;
    EventLink *link = data ? AddLink(message, address, delay) : nullptr;
    if (!link)
    {
        FreeHeap(data);
        mRefused = message;
        return nullptr;
    }
    __builtin_memcpy(data, payload.mData, payload.mCount);
    FreeHeap(link->mMessage.mData);
    link->mMessage = {message, static_cast<u16>(payload.mCount), data};
    return link;
}

// Firing

/// Returns true on guests for links that they leave to the host. It would otherwise get the message once from each
/// machine on which the trigger runs.
static bool IsFiredByHost(const EventLink &link)
{
    const bool isForHost =
        link.mAddress == ToGameSystem || link.mAddress == ToPlayer || link.mAddress > ToMachineOfPlayer;
    return isForHost && IsNetworkGame() && !IsHost();
}

static void PostLinkMessage(const EventLink &link, EntityId sender)
{
    if (IsFiredByHost(link))
    {
        return;
    }
    const LinkPayload &payload = link.mMessage;
    EntityMessage *message = payload.mId != MessageId::None ? CreateEntityMessage(payload.mId, payload.mSize) : nullptr;
    if (!message)
    {
        return;
    }
    if (payload.mSize)
    {
        __builtin_memcpy(message->mPayload, payload.mData, payload.mSize);
    }
    message->mAddress = link.mAddress;
    message->mSecondId = sender;
    message->mReliable = true; // what a level tells once must reach every machine
    PostEntityMessage(message);
}

static DelayedLink TakeWaitingLink(u32 place)
{
    DelayedLink taken = std::move(sDelayed[place]);
    for (--sWaitingCount; place < sWaitingCount; ++place)
    {
        sDelayed[place] = std::move(sDelayed[place + 1]);
    }
    return taken;
}

/// If the queue is full, sends the link that is due next at once, to make room.
static void DelayLink(const EventLink &link, f32 due, EntityId sender)
{
    DelayedLink delayed;
    if (!delayed.mLink.CopyFrom(link))
    {
        return;
    }
    delayed.mDue = due;
    delayed.mSender = sender;
    if (sWaitingCount + sDueCount < kMostDelayed)
    {
        sDelayed[sWaitingCount++] = std::move(delayed);
        return;
    }
    u32 next = sWaitingCount;
    for (u32 i = 0; i < sWaitingCount; ++i)
    {
        next = sDelayed[i].mDue < (next == sWaitingCount ? due : sDelayed[next].mDue) ? i : next;
    }
    if (next != sWaitingCount)
    {
        DelayedLink first = TakeWaitingLink(next);
        sDelayed[sWaitingCount++] = std::move(delayed);
        delayed = std::move(first);
    }
    PostLinkMessage(delayed.mLink, delayed.mSender);
}

static void FireLink(const EventLink &link, EntityId sender, f32 delay)
{
    if (link.mProbability != 1 && link.mProbability < RandomUnitFloat())
    {
        return;
    }
    const f32 due = link.mDelay + delay;
    due > 0 ? DelayLink(link, due, sender) : PostLinkMessage(link, sender);
}

void FireLinkSet(const EventLinkSet &linkSet, EntityId sender, f32 delay)
{
    for (u32 i = 0; i < linkSet.mLinks.GetCount(); ++i)
    {
        FireLink(linkSet.mLinks[i], sender, delay);
    }
}

const EventLinkSet *FindLinkSet(u16 linkSet)
{
    return linkSet < sLinkSets.GetCount() ? &sLinkSets[linkSet] : nullptr;
}

void FireLinkSetByIndex(u16 linkSet, EntityId sender, f32 delay)
{
    // A message may end the level, and its sets with it.
    for (u32 i = 0; linkSet < sLinkSets.GetCount() && i < sLinkSets[linkSet].mLinks.GetCount(); ++i)
    {
        FireLink(sLinkSets[linkSet].mLinks[i], sender, delay);
    }
}

/// Asks for the links anew each time, because any message may change them.
template <class IsMeant>
static void FireLinksOf(const BaseEntity &entity, IsMeant &&isMeant)
{
    for (u32 i = 0; i < entity.GetEventLinks().mCount; ++i)
    {
        const EventLinkRef link = entity.GetEventLinks()[i];
        if (isMeant(link.mEvent))
        {
            FireLinkSetByIndex(link.mLinkSet, entity.GetId());
        }
    }
}

void FireEntityEvent(BaseEntity &entity, u16 event)
{
    EntityId fired[kMostParents]; // entities can be each other's parents
    u32 count = 0;
    for (const BaseEntity *current = &entity; current && count < kMostParents;)
    {
        fired[count++] = current->GetId();
        FireLinksOf(*current, [event](u16 linked) { return linked == event; });
        current = FindEntity(current->mParent);
        for (u32 i = 0; i < count && current; ++i)
        {
            current = current->IsActive() && current->GetId() != fired[i] ? current : nullptr;
        }
    }
}

static void FireThresholds(const BaseEntity &entity, f32 before, f32 now, f32 maximum)
{
    FireLinksOf(entity,
                [=](u16 event)
                {
                    const f32 threshold = static_cast<f32>(event - EventFirstThreshold) * maximum / 100;
                    return event >= EventFirstThreshold && event <= EventLastThreshold && before > threshold &&
                           now <= threshold;
                });
}

void FireThresholdEvents(const BaseEntity &entity, f32 before, f32 now)
{
    FireThresholds(entity, before, now, 100);
}

void FireScaledThresholdEvents(const BaseEntity &entity, f32 before, f32 now, f32 maximum)
{
    FireThresholds(entity, before, now, maximum);
}

// Delayed links

/// Inserts the link behind those that are due at the same time. There must be a free place before the first one.
static void InsertDueLink(DelayedLink &&link)
{
    u32 place = kMostDelayed - ++sDueCount;
    for (; place + 1 < kMostDelayed && link.mDue >= sDelayed[place + 1].mDue; ++place)
    {
        sDelayed[place] = std::move(sDelayed[place + 1]);
    }
    sDelayed[place] = std::move(link);
}

void UpdateDelayedLinks()
{
    for (u32 i = 0; i < sWaitingCount;)
    {
        sDelayed[i].mDue -= gFrameTimer.mScaledFrameTime;
        if (sDelayed[i].mDue > 0)
        {
            ++i;
            continue;
        }
        InsertDueLink(TakeWaitingLink(i));
    }
    while (sDueCount != 0)
    {
        const DelayedLink due = std::move(sDelayed[kMostDelayed - sDueCount--]);
        PostLinkMessage(due.mLink, due.mSender);
    }
}

u32 GetDelayedLinkCount()
{
    return sWaitingCount + sDueCount;
}

bool IsLinkDelayed(MessageId message)
{
    return std::any_of(sDelayed,
                       sDelayed + sWaitingCount,
                       [message](const DelayedLink &delayed) { return delayed.mLink.mMessage.mId == message; });
}

bool HastenDelayedLinks(MessageId message)
{
    for (u32 i = 0; i < sWaitingCount; ++i)
    {
        sDelayed[i].mDue = sDelayed[i].mLink.mMessage.mId == message ? 0 : sDelayed[i].mDue;
    }
    return IsLinkDelayed(message);
}

void ClearDelayedLinks()
{
    for (DelayedLink &delayed : sDelayed)
    {
        delayed = {};
    }
    sWaitingCount = sDueCount = 0;
}

void ClearEventLinks()
{
    ClearDelayedLinks();
    sLinkSets.ClearBuffer();
}

// Level data

/// Everything but the message.
static void TransferDelivery(RecordFields &fields, const EventLink &link, u32 version = kSetVersion)
{
    fields(link.mAddress, link.mDelay, link.mProbability);
    fields.If(version >= 6, link.mUnused);
}

static void WriteSizedPayload(Stream &stream, const LinkPayload &message)
{
    const u32 start = stream.GetPosition();
    WriteStreamU32(stream, 0);
    WriteMessagePayload(stream, message);
    const u32 size = stream.GetPosition() - start - 4;
    stream.WriteAt(4, &size, start);
}

static void TransferLink(RecordFields &fields, const EventLink &link, u32 version, bool hasPadding)
{
    StoredPayloadInfo info;
    info.mLinkVersion = version;
    info.mId = fields.Value(link.mMessage.mId);
    info.mLength = fields.Value(link.mMessage.mSize);
    TransferDelivery(fields, link, version);
    fields.Unused(!hasPadding ? 0 : version >= 10 ? 8 : 4);
    if (fields.IsReading())
    {
        info.mStoredSize = version < 11 ? (info.mLength + 3u) & ~3u : info.mLength ? fields.Value(0u) : 0;
        fields.Edit(link).mMessage = ReadMessagePayload(fields.GetStream(), info);
    }
    else if (info.mLength)
    {
        WriteSizedPayload(fields.GetStream(), link.mMessage);
    }
}

void EventLinkSet::TransferFields(RecordFields &fields) const
{
    if (!fields.IsReading() && mRefused != MessageId::None)
    {
        static char sReason[80]; // streams don't copy it
        FormatString(sReason,
                     sizeof(sReason),
                     "event links can't send message %d, or not with such a payload",
                     static_cast<u32>(mRefused));
        fields.Fail(sReason);
    }
    const u32 form = fields.Value(0u);
    const u32 version = fields.Value(kSetVersion);
    const bool hasPadding = fields.Value(0u) & 1;
    fields.List(mLinks, [&](const EventLink &link) { TransferLink(fields, link, version, hasPadding); });
    fields.Unused(hasPadding && form >= 1 ? 4 : 0);
}

bool ReadLinkSetsChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion < kOldestChunkVersion)
    {
        return false;
    }
    RecordFields fields(stream, true);
    fields.Elements(CheckStreamCount(stream, header.mMore[0], kLeastLinkSize), sLinkSets);
    if (stream.HasFailed())
    {
        sLinkSets.ClearBuffer();
    }
    return !stream.HasFailed();
}

void WriteLinkSetsChunk(Stream &stream, Span<const EventLinkSet> sets)
{
    BeginChunk(stream, ChunkCode("SMSG"), kSetVersion, 0);
    WriteStreamU32(stream, sets.mCount);
    for (const EventLinkSet &linkSet : sets)
    {
        WriteRecord(stream, linkSet);
    }
    EndChunk(stream);
}

// Checkpoints. Payloads stand there as in memory.

/// Drops a message that can't have such a payload: its receivers would read past the end.
static void ReadSavedPayload(Stream &stream, LinkPayload &message)
{
    const u16 size = message.mSize;
    const MessageKind *kind = FindMessagePayloadKind(message.mId);
    const bool isRight = (kind ? kind->TakesPayloadSize(size) : size == 0) && CheckStreamCount(stream, size, 1) == size;
    message.mData = isRight && size ? AllocHeap(size) : nullptr;
    if (message.mData)
    {
        ReadStreamBytes(stream, size, message.mData);
    }
    else if (!isRight || size)
    {
        SkipStreamBytes(stream, size);
        message = {};
    }
}

static void TransferFields(RecordFields &fields, const DelayedLink &delayed)
{
    const EventLink &link = delayed.mLink;
    fields(link.mMessage.mId, link.mMessage.mSize);
    TransferDelivery(fields, link);
    fields.IsReading() ? ReadSavedPayload(fields.GetStream(), fields.Edit(link).mMessage)
                       : WriteStreamBytes(fields.GetStream(), link.mMessage.mSize, link.mMessage.mData);
    fields(delayed.mDue, delayed.mSender);
}

void WriteSavedMessages(Stream &stream)
{
    if (GetDelayedLinkCount() == 0)
    {
        return;
    }
    BeginChunk(stream, ChunkCode("SMGM"), kSavedVersion, 0);
    WriteStreamU32(stream, GetDelayedLinkCount());
    for (u32 i = 0; i < sWaitingCount; ++i)
    {
        WriteRecord(stream, sDelayed[i]);
    }
    for (u32 i = 1; i <= sDueCount; ++i)
    {
        WriteRecord(stream, sDelayed[kMostDelayed - i]);
    }
    EndChunk(stream);
}

bool ReadSavedMessages(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != kSavedVersion)
    {
        return false;
    }
    ClearDelayedLinks();
    for (u32 count = ReadStreamCount(stream, kLeastSavedSize); count != 0; --count)
    {
        DelayedLink delayed;
        ReadRecord(stream, delayed);
        if (!stream.HasFailed() && delayed.mLink.mMessage.mId != MessageId::None && sWaitingCount < kMostDelayed)
        {
            sDelayed[sWaitingCount++] = std::move(delayed);
        }
    }
    return !stream.HasFailed();
}

void StartEventLinks()
{
    SetChunkReader(ChunkCode("SMSG"), ReadLinkSetsChunk);
    SetStateChunkReader(ChunkCode("SMGM"), ReadSavedMessages);
}
}
