/*
 * Decides which streamed textures occupy the memory budget. Each scheduling call measures the
 * resident textures, finds the absent one wanted most and the resident one needed least, and
 * compares the two priorities. A texture that loses its place first goes to Leaving, keeping its
 * view, so it can be shown again without loading. Leaving textures aren't counted as used, so the
 * room an eviction makes is seen by the next call, not by the one that evicts.
 */
#include "resources/textures/streaming_schedule.h"

#include "resources/textures/texture_views.h"

#include <algorithm>

namespace Kovra
{
using State = StreamedTexture::State;

static constexpr u32 kMostResident = 1024;
static constexpr u8 kUpdatesToLeave = 3;
static constexpr u32 kFramesUnused = 100; // then a texture may go before all others
static constexpr f32 kFullEnough = 0.9f;  // of the budget, to let unused textures go
static constexpr i64 kNoLimit = 0x7FFFFFFF;

u32 StreamedTexture::GetPriority(u32 frame) const
{
    const u64 wanted = __atomic_load_n(&mWanted, __ATOMIC_RELAXED);
    return wanted >> 32 == frame ? static_cast<u32>(wanted) : 0;
}

void StreamedTexture::RaisePriority(u32 frame, u32 priority)
{
    // With the frame in the high word, one comparison orders by frame first: frame 6 with priority
    // 1 replaces frame 5 with priority 900. A failed exchange reloads `before`, so the loop ends
    // once another thread has stored something as high.
    const u64 wanted = u64{frame} << 32 | priority;
    u64 before = __atomic_load_n(&mWanted, __ATOMIC_RELAXED);
    while (before < wanted &&
           !__atomic_compare_exchange_n(&mWanted, &before, wanted, true, __ATOMIC_RELAXED, __ATOMIC_RELAXED))
    {
    }
}

void StreamedTexture::Show()
{
    mState = State::Resident;
    SetTextureTableView(mTexture, TexturePicture::Streamed, mView);
}

void StreamedTexture::StartLeaving()
{
    mState = State::Leaving;
    mUpdatesLeft = kUpdatesToLeave;
    SetTextureTableView(mTexture, TexturePicture::Streamed, nullptr);
}

void StreamedTexture::Release()
{
    SetTextureTableView(mTexture, TexturePicture::Streamed, nullptr);
    mView = nullptr;
    mState = State::Absent;
    mIsStale = false;
}

bool StreamingRoom::Fits(const StreamedTexture &texture) const
{
    return mResidentCount < kMostResident && texture.GetMemory() < mFreeBytes;
}

StreamingRoom MeasureStreaming(Span<const StreamedTexture> textures, u32 budget)
{
    StreamingRoom room;
    for (const StreamedTexture &texture : textures)
    {
        if (texture.mState == State::Resident)
        {
            ++room.mResidentCount;
            room.mUsedBytes += texture.GetMemory();
        }
    }
    // Signed 64 bits let this fall below 0 when more is resident than the budget allows.
    // ScheduleStreaming relies on that to notice it.
    room.mFreeBytes = budget != 0 ? budget - room.mUsedBytes : kNoLimit;
    return room;
}

StreamedTexture *FindMostWanted(Span<StreamedTexture> textures, u32 frame, u32 budget)
{
    StreamedTexture *best = nullptr;
    u32 bestPriority = 0;
    for (StreamedTexture &texture : textures)
    {
        const u32 priority = texture.GetPriority(frame);
        // One that never fits would send all others away.
        if (texture.mState == State::Absent && priority > bestPriority && (budget == 0 || texture.GetMemory() < budget))
        {
            best = &texture;
            bestPriority = priority;
        }
    }
    return best;
}

namespace
{
/// The resident texture that goes first, if one has to.
struct LeastNeeded
{
    StreamedTexture *mTexture = nullptr;
    u32 mPriority = ~0u;
};
}

static LeastNeeded FindLeastNeeded(Span<StreamedTexture> textures, u32 frame, u32 now, StreamedTexture *&outUnused)
{
    LeastNeeded least;
    for (StreamedTexture &texture : textures)
    {
        if (texture.mState != State::Resident)
        {
            continue;
        }
        const u32 priority = texture.GetPriority(frame);
        const u32 wantedFrame = texture.GetWantedFrame();
        // Last wanted in frame 50, a texture counts as unused from frame 151 on. The one unused
        // longest is handed out separately and doesn't compete for `least`.
        if (priority == 0 && wantedFrame + kFramesUnused < now)
        {
            outUnused = !outUnused || wantedFrame < outUnused->GetWantedFrame() ? &texture : outUnused;
        }
        else if (!least.mTexture || priority < least.mPriority)
        {
            least = {&texture, priority};
        }
    }
    return least;
}

StreamedTexture *ScheduleStreaming(Span<StreamedTexture> textures, u32 frame, u32 now, u32 budget)
{
    const StreamingRoom room = MeasureStreaming(textures, budget);
    StreamedTexture *best = FindMostWanted(textures, frame, budget);
    const u32 bestPriority = best ? best->GetPriority(frame) : 0;
    StreamedTexture *unused = nullptr;
    LeastNeeded least = FindLeastNeeded(textures, frame, now, unused);

    // A leaving texture comes back only if it is wanted more than both the best candidate for
    // loading and the least needed resident one. Otherwise it could be the next to be evicted
    // again.
    const u32 enough = best && least.mTexture ? std::max(bestPriority, least.mPriority) : bestPriority;
    for (StreamedTexture &texture : textures)
    {
        if (texture.mState == State::Leaving && !texture.mIsStale && texture.GetPriority(frame) > enough)
        {
            texture.Show();
        }
    }

    const f32 limit = static_cast<f32>(budget != 0 ? budget : kNoLimit);
    // Above 90% of the budget an unused texture leaves even if nothing needs its place. Below that
    // it only becomes the first choice, with priority 0, should room be needed.
    if (unused && static_cast<f32>(room.mUsedBytes) > limit * kFullEnough)
    {
        unused->StartLeaving();
    }
    else if (unused)
    {
        least = {unused, 0};
    }
    const bool isOverfull = room.mResidentCount > kMostResident || room.mFreeBytes < 0;
    if (least.mTexture && (isOverfull || (bestPriority > least.mPriority && !room.Fits(*best))))
    {
        least.mTexture->StartLeaving();
    }
    // `room` dates from before the evictions above, so a texture that didn't fit then has to wait
    // for a later call.
    return best && room.Fits(*best) ? best : nullptr;
}
}
