#pragma once

// How pickups are stored and sent. Private to them.

#include "game/objects/object_states.h"
#include "game/objects/pickup.h"

namespace Kovra
{
inline constexpr NameHash kPickupCategory = 0xDD8C4577; // of their blueprints

/// Payload of MessageId::ClassState.
struct PickupStatePayload
{
    ObjectStatePayload mObject;
    u8 mIsAtHome = 0;
    u8 mTags = 0; // how many lie there
    u8 mUnused[2] = {};
    u32 mState = 0; // bit 0: taken
};
static_assert(sizeof(PickupStatePayload) == 76);

/// Reads the content that the blueprint defines; the rest stays unchanged.
void ReadPickupContent(PickupContent &content, const Blueprint &blueprint);

/// The first seven words of records and creation data.
void TransferPickupWords(RecordFields &fields, const PickupContent &content);
/// The whole content, for client halves.
void TransferFields(RecordFields &fields, const PickupContent &content);
}
