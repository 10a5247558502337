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
    u8 mUnused[3] = {};
    u32 mState = 0; // bit 0: taken; from kTagCountBit on: how many tags lie there

    static constexpr u32 kTagCountBit = 24;
};
static_assert(sizeof(PickupStatePayload) == 76);

/// Reads the content that the blueprint defines; the rest stays unchanged.
void ReadPickupContent(PickupContent &content, const Blueprint &blueprint);

/// The first seven words of records and creation data.
void TransferPickupWords(RecordFields &fields, const PickupContent &content);
/// The whole content, for client halves.
void TransferFields(RecordFields &fields, const PickupContent &content);
}
