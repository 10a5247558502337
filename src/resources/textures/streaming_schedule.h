#pragma once

// Which texture is loaded next, and which one has to go. Private to this folder.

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
        Resident, // also without a view, when it can't be loaded: then the small picture stays
        Leaving,  // no longer drawn, but still there for a few updates
    };

    u32 mKey = 0; // of the name
    u32 mFile = 0;
    u32 mOffset = 0;
    u32 mSize = 0; // of the DDS image
    u32 mOptions = 0;
    i32 mTexture = kNoTexture; // as soon as there is one of that name
    u32 mMemory = 0;           // bytes on the device, 0 until they are known
    State mState = State::Absent;
    u8 mUpdatesLeft = 0;    // while it is leaving
    bool mIsStale = false;  // to be loaded anew, because the texture detail has changed
    Ref<TextureView> mView; // drawn while resident

    /// The frame in which it was last wanted, above the priority. Any thread raises it.
    u64 mWanted = 0;

    u32 GetWantedFrame() const { return static_cast<u32>(__atomic_load_n(&mWanted, __ATOMIC_RELAXED) >> 32); }
    u32 GetPriority(u32 frame) const;
    void RaisePriority(u32 frame, u32 priority);

    u32 GetMemory() const { return mMemory != 0 ? mMemory : mSize; }

    // These keep the picture of the texture in step.
    void Show();
    void StartLeaving();
    void Release();
};

/// What a load has to fit into.
struct StreamingRoom
{
    u32 mResidentCount = 0;
    i64 mUsedBytes = 0;
    i64 mFreeBytes = 0; // below 0 when the budget was lowered

    bool Fits(const StreamedTexture &texture) const;
};
StreamingRoom MeasureStreaming(Span<const StreamedTexture> textures, u32 budget);

/// The most wanted texture that isn't there. Null when none is wanted.
StreamedTexture *FindMostWanted(Span<StreamedTexture> textures, u32 frame, u32 budget);

/// Sends away, and calls back, what should be. The result is to be loaded now; null for none. `frame`: for which
/// priorities were raised. `now`: that of the clock.
StreamedTexture *ScheduleStreaming(Span<StreamedTexture> textures, u32 frame, u32 now, u32 budget);
}
