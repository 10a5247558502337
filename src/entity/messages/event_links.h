#pragma once

// How levels wire entities together. When something happens to an entity, it fires an event; its level data names a set
// of links for that event, and each link sends one message, at once or later.
//
//     StartEventLinks();       // start-up; from then on levels bring their link sets
//     UpdateDelayedLinks();    // each frame, as a part of UpdateEntities
//     ClearEventLinks();       // before the next level
//
// Messages are delivered inside the call, so an entity that fires an event may be disabled, rewired or marked for
// destruction when it returns. Main thread.

#include "core/containers/dynamic_array.h"
#include "entity/messages/message_kinds.h"

namespace Kovra
{
class BaseEntity;
class RecordFields;
struct ChunkHeader;

enum EntityEvent : u16
{
    EventActivated = 0,
    EventDeactivated = 1,
    EventTriggered = 2,
    EventUntriggered = 4,
    EventFirstThreshold = 15, // a value fell to 0; the next events are for 1, 2 and so on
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

    /// Returns false if out of memory.
    [[nodiscard]] bool CopyFrom(const EventLink &source);

    LinkPayload mMessage;     // the link owns the payload
    u32 mAddress = kNoEntity; // MessageAddress or an entity
    f32 mDelay = 0;           // seconds
    f32 mProbability = 1;     // chance that the message is sent
    u32 mUnused = 0;          // preserved in the link
};

/// The messages that one event sends, in this order. Cutscenes have sets of their own.
struct EventLinkSet
{
    /// Adds a link with the message's default payload. Returns null if out of memory, or if links can't carry this
    /// message; writing the set then fails. The link is valid until the next one is added.
    EventLink *AddLink(MessageId message, u32 address, f32 delay = 0);
    /// Adds a link with this payload. Also returns null if the message's payload has another size.
    EventLink *AddLink(MessageId message, u32 address, Span<const u8> payload, f32 delay);
    template <class Payload>
    requires(__is_class(Payload)) EventLink *AddLink(MessageId message, u32 address, const Payload &payload,
                                                     f32 delay = 0)
    {
        return AddLink(message, address, {reinterpret_cast<const u8 *>(&payload), sizeof(Payload)}, delay);
    }

    void TransferFields(RecordFields &fields) const;

    DynamicArray<EventLink> mLinks;
    MessageId mRefused{}; // the last one that couldn't be added
};

/// Returns null if the level has no set with this number.
const EventLinkSet *FindLinkSet(u16 linkSet);

/// Fires the links that the entity has for an event, then those of its active parents.
void FireEntityEvent(BaseEntity &entity, u16 event);
/// Fires a set by its index in the level. Does nothing if there is no such set, as for kNoLinkSet. `delay` is added to
/// that of each link.
void FireLinkSetByIndex(u16 linkSet, EntityId sender, f32 delay = 0);
void FireLinkSet(const EventLinkSet &linkSet, EntityId sender, f32 delay = 0);

/// Called when a value changes from `before` to `now`. Fires the links for each whole number that it has fallen to or
/// through, but not those of parents.
void FireThresholdEvents(const BaseEntity &entity, f32 before, f32 now);
/// Fires threshold events in percent of the value's maximum.
void FireScaledThresholdEvents(const BaseEntity &entity, f32 before, f32 now, f32 maximum);

void StartEventLinks();
void UpdateDelayedLinks();
u32 GetDelayedLinkCount();
/// Whether a delayed link with this message is waiting.
bool IsLinkDelayed(MessageId message);
/// Sends delayed links with this message at the next update. Returns false if there are none.
bool HastenDelayedLinks(MessageId message);
/// Called before a checkpoint is read. The level's link sets stay.
void ClearDelayedLinks();
void ClearEventLinks();

/// Reads the "SMSG" chunk of a level, which replaces the sets of an earlier one.
bool ReadLinkSetsChunk(const ChunkHeader &header, Stream &stream);
/// For building levels. A set is referred to by its index in the array.
void WriteLinkSetsChunk(Stream &stream, Span<const EventLinkSet> sets);

/// Writes the "SMGM" chunk of a checkpoint, which holds the delayed links. Writes nothing if there are none.
void WriteSavedMessages(Stream &stream);
bool ReadSavedMessages(const ChunkHeader &header, Stream &stream);
}
