#pragma once

// How levels wire entities together. When something happens to an entity, it fires an event; its level data names a set
// of links for that event, and each link sends one message, at once or later.
//
//     StartEventLinks();       // start-up; from then on levels bring their link sets
//     UpdateDelayedLinks();    // each frame, as a part of UpdateEntities
//     ClearEventLinks();       // before the next level
//
// Messages are delivered inside the call, so whoever fires an event may be disabled, rewired or marked for destruction
// when it returns. Main thread.

#include "core/containers/dynamic_array.h"
#include "entity/messages/message_kinds.h"

namespace Kovra
{
class BaseEntity;
struct ChunkHeader;

enum EntityEvent : u16
{
    EventActivated = 0,
    EventDeactivated = 1,
    EventTriggered = 2,
    EventUntriggered = 4,
    EventFirstThreshold = 15, // a value fell to 0, to 1 and so on
    EventLastThreshold = 114,
    EventDestroyed = 119,
    EventGroupEnabled = 351, // together with its members
    EventGroupDisabled = 352,
};

/// One message that an event sends.
struct EventLink
{
    EventLink() = default;
    ~EventLink();
    EventLink(EventLink &&other) noexcept { *this = static_cast<EventLink &&>(other); }
    EventLink &operator=(EventLink &&other) noexcept;

    /// False without memory.
    [[nodiscard]] bool CopyFrom(const EventLink &source);

    LinkPayload mMessage;     // the payload belongs to the link
    u32 mAddress = kNoEntity; // MessageAddress or an entity
    f32 mDelay = 0;           // seconds
    f32 mProbability = 1;     // that the message is sent at all
    u32 mUnused = 0;          // travels with the link
};

/// What one event sends, in this order. Cutscenes have sets of their own.
struct EventLinkSet
{
    /// Adds a link with the payload that the message begins with. Returns null for a message that links can't carry, of
    /// which Write then fails, and without memory. The link is valid until the next one is added.
    EventLink *AddLink(MessageId message, u32 address, f32 delay = 0);
    /// The same with a payload. Returns null also if the message has one of another size.
    template <class Payload>
    requires(__is_class(Payload)) EventLink *AddLink(MessageId message, u32 address, const Payload &payload,
                                                     f32 delay = 0)
    {
        EventLink *link = AddLink(message, address, delay);
        if (link && link->mMessage.mSize != sizeof(Payload))
        {
            mLinks.TruncateArray(mLinks.GetCount() - 1);
            mRefused = message;
            link = nullptr;
        }
        if (!link)
        {
            return nullptr;
        }
        __builtin_memcpy(link->mMessage.mData, &payload, sizeof(Payload));
        return link;
    }

    void Read(Stream &stream);
    void Write(Stream &stream) const;

    DynamicArray<EventLink> mLinks;
    MessageId mRefused{}; // the last one that couldn't be added
};

/// Returns null for a number that no set of the level has.
const EventLinkSet *FindLinkSet(u16 linkSet);

/// Fires the links that the entity has for an event, then those of its active parents.
void FireEntityEvent(BaseEntity &entity, u16 event);
/// By its place among the level's sets. Nothing for a number that no set has, such as kNoLinkSet. `delay` comes on top
/// of that of each link.
void FireLinkSetByIndex(u16 linkSet, EntityId sender, f32 delay = 0);
void FireLinkSet(const EventLinkSet &linkSet, EntityId sender, f32 delay = 0);

/// A value went from `before` to `now`: fires the links for each whole number that it has fallen to or through. Not
/// those of parents.
void FireThresholdEvents(const BaseEntity &entity, f32 before, f32 now);
/// The same in percent of the value's maximum.
void FireScaledThresholdEvents(const BaseEntity &entity, f32 before, f32 now, f32 maximum);

void StartEventLinks();
void UpdateDelayedLinks();
u32 GetDelayedLinkCount();
/// Whether anything waits with this message.
bool IsLinkDelayed(MessageId message);
/// What waits with this message is sent with the next update. False when nothing does.
bool HastenDelayedLinks(MessageId message);
/// Before a checkpoint is read: the level keeps its sets.
void ClearDelayedLinks();
void ClearEventLinks();

/// The "SMSG" chunk of a level; it replaces the sets of an earlier one.
bool ReadLinkSetsChunk(const ChunkHeader &header, Stream &stream);
/// For those who build levels. A set is known by its place in the array.
void WriteLinkSetsChunk(Stream &stream, Span<const EventLinkSet> sets);

/// The "SMGM" chunk of a checkpoint: what is still to be sent. Nothing is written without any.
void WriteSavedMessages(Stream &stream);
bool ReadSavedMessages(const ChunkHeader &header, Stream &stream);
}
