#pragma once

// Chooses the next texture to load, and which one to evict. Private to this folder.

#include "platform/graphics/graphics.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
struct StreamedTexture
{
    enum class State : u8
    {
        Absent,
        Loading,
        Resident, // has no view if it couldn't be loaded: the low resolution then stays
        Leaving,  // no longer drawn, but kept for a few updates
    };

    u32 mKey = 0; // hash of the name
    u32 mFile = 0;
    u32 mOffset = 0;
    u32 mSize = 0; // of the DDS image
    u32 mOptions = 0;
    i32 mTexture = kNoTexture; // set once a texture has that name
    u32 mMemory = 0;           // bytes on the device, 0 if not known yet
    State mState = State::Absent;
    u8 mUpdatesLeft = 0;    // until it is released, while Leaving
    bool mIsStale = false;  // must be reloaded because the texture detail has changed
    Ref<TextureView> mView; // drawn while resident

    /// The frame in which it was last wanted in the high word, the priority in the low word. Any thread raises it.
    u64 mWanted = 0;

    u32 GetWantedFrame() const { return static_cast<u32>(__atomic_load_n(&mWanted, __ATOMIC_RELAXED) >> 32); }
    u32 GetPriority(u32 frame) const;
    void RaisePriority(u32 frame, u32 priority);

    u32 GetMemory() const { return mMemory != 0 ? mMemory : mSize; }

    // These also update the texture's view in the texture table.
    void Show();
    void StartLeaving();
    void Release();
};

/// The limits that a load must fit into.
struct StreamingRoom
{
    u32 mResidentCount = 0;
    i64 mUsedBytes = 0;
    i64 mFreeBytes = 0; // below 0 if the budget was lowered

    bool Fits(const StreamedTexture &texture) const;
};
StreamingRoom MeasureStreaming(Span<const StreamedTexture> textures, u32 budget);

/// Returns the unloaded texture with the highest priority, or null if none is wanted.
StreamedTexture *FindMostWanted(Span<StreamedTexture> textures, u32 frame, u32 budget);

/// Evicts textures, and restores evicted ones that are wanted again. Returns the texture to load now, or null. `frame`:
/// the frame for which priorities were raised. `now`: the current frame.
StreamedTexture *ScheduleStreaming(Span<StreamedTexture> textures, u32 frame, u32 now, u32 budget);
}
