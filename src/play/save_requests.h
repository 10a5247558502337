#pragma once

// Requests to save or load the player's data. They take time, so only one is handled in a frame, at its beginning.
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
    ReadCheckpoint,  // the player's progress in it
    StoreProfile,
    LoadProfile,
};

/// Returns false and does nothing while another request waits.
bool PostSaveRequest(SaveRequest request);
SaveRequest GetSaveRequest();

/// Owner: saves/, the store of profiles. Start-up only; null removes the handler.
void SetSaveRequestHandler(SaveRequest request, void (*handler)());

/// Handles the waiting request. Once a frame.
void UpdateProfileSaves();
}
