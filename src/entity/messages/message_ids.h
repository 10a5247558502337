#pragma once

// Every message and what it carries: the one place to look up a number. Payloads stand in level data and cross the
// network, so their layouts can't change. Ids from 0x8000 on are the game's.

#include "core/types.h"

namespace Kovra
{
enum class MessageId : u16
{
    None = 0,

    // All entities
    Destroy = 2,
    Activate = 3,
    Deactivate = 4,
    Trigger = 5,
    Untrigger = 10,
    Lock = 11,
    Unlock = 12,
    Reset = 14,
    Freeze = 141,
    Unfreeze = 142,
    PropertyRequest = 150,

    // Parts of logic entities, by index or key
    EnableOutput = 6,      // WordPayload: index
    DisableOutput = 7,     // WordPayload: index
    FireOutput = 114,      // WordPayload: index
    TriggerInput = 17,     // WordPayload: key
    TriggerOutput = 18,    // WordPayload: key
    SetInputOn = 20,       // WordPayload: key
    SetInputOff = 21,      // WordPayload: key
    EnableEvent = 22,      // WordPayload
    DisableEvent = 23,     // WordPayload
    EnableKey = 24,        // WordPayload: key of a timeline
    DisableKey = 25,       // WordPayload
    EnableThreshold = 49,  // WordPayload: key of a counter
    DisableThreshold = 50, // WordPayload

    // Client halves
    ClassState = 153,
    CreateClient = 154,
    Bundle = 155,
    ReplicatedState = 156,
    RequestState = 157,
    AssignMachineId = 158,
    PlayerObjectMade = 159, // WordPayload: player id
    PlayerDisconnected = 160,
};

/// One number: an entity, a key, an index or a hash.
struct WordPayload
{
    u32 mValue = 0;
};
}
