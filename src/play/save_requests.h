#pragma once

// What is to be stored for the player or fetched from there. It takes time, so only one thing is done in a frame, at
// its beginning.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class SaveRequest : u8
{
    None,
    StoreCheckpointInFirstSlot,
    LoadCheckpointOfFirstSlot,
    StoreCheckpoint, // in the profile's slot
    LoadCheckpoint,  // and a frame later ReadCheckpoint
    ReadCheckpoint,  // what it says of the player's progress
    StoreProfile,
    LoadProfile,
};

/// False, and nothing is done, while another request waits.
bool PostSaveRequest(SaveRequest request);
SaveRequest GetSaveRequest();

/// Owner: saves/, the store of profiles. Start-up only; null takes the function out again.
void SetSaveRequestHandler(SaveRequest request, void (*handler)());

/// Once a frame.
void UpdateProfileSaves();
}
