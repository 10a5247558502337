/*
 * Fades effect sets in and out and draws those with a weight above zero. A stack holds one entry
 * for each started name, sorted by priority, and entries refer to sets by name, so each use looks
 * the set up again. UpdateAllScreenEffectStacks moves the fades on, then
 * ApplyAllScreenEffectStacks draws the stacks from the oldest to the youngest and copies the
 * result to the output. One stack is the current one, which level events use and checkpoints save.
 * An override set is drawn apart from the stacks, with its own weight.
 */
#include "render/screen/layers/effect_stacks.h"

#include "core/maths/scalar.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/screen/layers/motion_blur.h"
#include "render/screen/layers/volume_textures.h"
#include "render/screen/scene_copy.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr u32 kCurrentStackKey = 1;
static constexpr u32 kStateChunk = ChunkCode("FSXG");
static constexpr f32 kWholePicture[4] = {0, 0, 1, 1};

static DynamicArray<ScreenEffectStack *> sStacks; // by their age
// Also stands in sStacks, which is where it gets destroyed. Null before StartScreenEffects and
// after shut-down, so its users test it.
static ScreenEffectStack *sCurrentStack = nullptr;
// Not owned: whoever sets it must keep the set alive until another one or null takes its place.
static ScreenEffectSet *sOverride = nullptr;
static f32 sOverrideWeight = 0;

// Fades

void EffectFade::Step(f32 seconds)
{
    // A fade goes from the start weight to the peak until mInTime, holds the peak until mOutStart,
    // then goes to the end weight until mEndTime. With times 2, 5 and 6, an elapsed time of 1
    // blends start and peak at t = 0.5, 3 gives the peak, and 5.5 blends peak and end at t = 0.5.
    if (mElapsed >= mEndTime)
    {
        mWeight = mEndWeight;
        return;
    }
    mElapsed += seconds;
    // Zero when a fade has no way out, as those from StartScreenEffectSet. The test below then
    // prevents a division by zero and the fade goes straight to the last branch, which keeps the
    // present weight and makes the end weight the new goal.
    const f32 outTime = mEndTime - mOutStart;
    if (mElapsed < mInTime)
    {
        mWeight = BlendValue(mStartWeight, mPeakWeight, mElapsed / mInTime);
    }
    else if (mElapsed < mOutStart)
    {
        mWeight = mPeakWeight;
    }
    else if (outTime > 0 && outTime > mElapsed - mOutStart)
    {
        mWeight = BlendValue(mPeakWeight, mEndWeight, (mElapsed - mOutStart) / outTime);
    }
    else
    {
        *this = {.mWeight = mWeight, .mStartWeight = mWeight, .mPeakWeight = mEndWeight, .mEndWeight = mEndWeight};
    }
}

// A stack

static void SetRectangle(f32 (&rectangle)[4], f32 x, f32 y, f32 width, f32 height)
{
    rectangle[0] = std::min(x, 1.0f);
    rectangle[1] = std::min(y, 1.0f);
    // Cuts off what would reach past the right border: x = 0.75 with width 0.5 leaves a width of
    // 0.25. The height follows the same rule, and both need the limited x and y from above.
    rectangle[2] = std::min(width, 1 - rectangle[0]);
    rectangle[3] = std::min(height, 1 - rectangle[1]);
}

static void TakeRectangle(f32 (&rectangle)[4], const ScreenEffectSet &set)
{
    SetRectangle(rectangle, set.mRectangle[0], set.mRectangle[1], set.mRectangle[2], set.mRectangle[3]);
}

ScreenEffectStack::Entry *ScreenEffectStack::FindEntry(u32 name)
{
    for (Entry &entry : mEntries)
    {
        if (entry.mName == name)
        {
            return &entry;
        }
    }
    return nullptr;
}

ScreenEffectStack::Entry *ScreenEffectStack::FindOrAddEntry(u32 name, const ScreenEffectSet &set)
{
    // A known entry keeps its place and the rectangle it was given when it was added.
    if (Entry *known = FindEntry(name))
    {
        return known;
    }
    u32 place = 0;
    // Passing equal priorities puts a new entry behind them, so that sets of one priority are
    // drawn in the order in which they were added. Among 3, 5, 5 and 8, a new 5 goes to index 3.
    while (place < mEntries.GetCount() && mEntries[place].mPriority <= set.mPriority)
    {
        ++place;
    }
    Entry entry = {.mName = name, .mPriority = set.mPriority};
    TakeRectangle(entry.mRectangle, set);
    // Makes room before inserting. If the array can't grow, the result is null and the stack is
    // unchanged.
    const bool hasRoom = mEntries.GetCount() < mEntries.GetCapacity() || mEntries.GrowArray();
    return hasRoom ? mEntries.InsertArrayElement(place, entry) : nullptr;
}

bool ScreenEffectStack::StartScreenEffectSet(u32 name, f32 intensity, f32 fadeTime)
{
    const ScreenEffectSet *set = FindScreenEffectSet(name);
    Entry *entry = set ? FindOrAddEntry(name, *set) : nullptr;
    if (!entry)
    {
        return false;
    }
    // A set that is started with intensity 0 is being faded out, so it must not end the others.
    if (intensity > 0 && set->mIsExclusive)
    {
        for (Entry &other : mEntries)
        {
            const ScreenEffectSet *otherSet = FindScreenEffectSet(other.mName);
            if (&other != entry && otherSet && otherSet->mIsExclusive)
            {
                // Drops the whole fade at once instead of fading it out. The entry itself stays in
                // the list.
                other.mFade = {};
            }
        }
    }
    // Starts from the weight reached so far, so that a restart in the middle of a fade doesn't
    // jump: at 0.4, a start with intensity 1 goes from 0.4 to 1. The three equal times leave no
    // hold and no way out, so the set stays at its intensity until it is started again or ended.
    entry->mFade = {.mWeight = entry->mFade.mWeight,
                    .mStartWeight = entry->mFade.mWeight,
                    .mPeakWeight = intensity,
                    .mEndWeight = intensity,
                    .mInTime = fadeTime,
                    .mOutStart = fadeTime,
                    .mEndTime = fadeTime};
    return true;
}

f32 ScreenEffectStack::GetWeight(u32 name) const
{
    for (const Entry &entry : mEntries)
    {
        if (entry.mName == name)
        {
            return entry.mFade.mWeight;
        }
    }
    return 0;
}

void ScreenEffectStack::Update(f32 seconds)
{
    // Entries whose weight has reached zero are not removed; drawing passes over them.
    for (Entry &entry : mEntries)
    {
        entry.mFade.Step(seconds);
    }
}

// Saved stacks

static constexpr u32 kStackVersion = 1;
static constexpr u32 kFadeVersion = 2;

// Reading and writing share this list, so its order is the stored format of a fade. The template
// accepts a constant fade for writing and a changeable one for reading.
template <class Fade, class Action>
static void VisitFade(Fade &fade, Action &&action)
{
    for (auto *value : {&fade.mElapsed,
                        &fade.mWeight,
                        &fade.mStartWeight,
                        &fade.mPeakWeight,
                        &fade.mEndWeight,
                        &fade.mInTime,
                        &fade.mOutStart,
                        &fade.mEndTime})
    {
        action(*value);
    }
}

void ScreenEffectStack::Write(Stream &stream) const
{
    WriteStreamU32(stream, kStackVersion);
    u32 count = 0;
    for (const Entry &entry : mEntries)
    {
        // Counts with the same test as the loop below, since the count has to equal the number of
        // entries that follow.
        count += FindScreenEffectSet(entry.mName) != nullptr;
    }
    WriteStreamU32(stream, count);
    for (const Entry &entry : mEntries)
    {
        if (const ScreenEffectSet *set = FindScreenEffectSet(entry.mName))
        {
            WriteStreamU32(stream, set->mName);
            WriteStreamU32(stream, kFadeVersion);
            VisitFade(entry.mFade, [&stream](f32 value) { WriteStreamF32(stream, value); });
        }
    }
}

/// Converts an old fade, which has its end weight, its start weight and a rate.
static EffectFade ReadOldFade(Stream &stream)
{
    const f32 end = ReadStreamF32(stream);
    const f32 start = ReadStreamF32(stream);
    const f32 rate = ReadStreamF32(stream);
    const f32 time = end != start && rate != 0 ? std::abs((end - rate) / rate) : 0;
    return {.mWeight = start,
            .mStartWeight = start,
            .mPeakWeight = end,
            .mEndWeight = end,
            .mInTime = time,
            .mOutStart = time,
            .mEndTime = time};
}

void ScreenEffectStack::Read(Stream &stream)
{
    // Entries from before the load must not survive it, even if reading fails later.
    Clear();
    if (ReadStreamU32(stream) != kStackVersion)
    {
        stream.Fail("a screen effect stack of another version");
    }
    for (u32 left = ReadStreamCount(stream, 8); left > 0 && !stream.HasFailed(); --left)
    {
        const u32 name = ReadStreamU32(stream);
        EffectFade fade;
        // Any other number is taken for the old format with three values.
        if (ReadStreamU32(stream) == kFadeVersion)
        {
            VisitFade(fade, [&stream](f32 &value) { value = ReadStreamF32(stream); });
        }
        else
        {
            fade = ReadOldFade(stream);
        }
        // Looked up only after the fade was read, so that an entry whose set isn't loaded is
        // dropped without upsetting the ones behind it. Sets must therefore be loaded before a
        // stack is read.
        const ScreenEffectSet *set = FindScreenEffectSet(name);
        // Priority and rectangle are not saved; they come from the set as it is loaded now.
        if (Entry *entry = set ? FindOrAddEntry(name, *set) : nullptr)
        {
            entry->mFade = fade;
        }
    }
}

// All of them

ScreenEffectStack *CreateScreenEffectStack(u32 key)
{
    for (const ScreenEffectStack *stack : sStacks)
    {
        if (stack->GetKey() == key)
        {
            // A key belongs to one stack at a time. The caller gets null, not the stack that has
            // the key.
            return nullptr;
        }
    }
    auto *stack = new ScreenEffectStack(key);
    sStacks.GrowAndAppend(stack);
    return stack;
}

void DestroyScreenEffectStack(ScreenEffectStack *stack)
{
    for (u32 index = 0; index < sStacks.GetCount(); ++index)
    {
        // A pointer that isn't in the list, null included, is ignored and not deleted.
        if (sStacks[index] == stack)
        {
            sStacks.RemoveArrayElements(index);
            delete stack;
            return;
        }
    }
}

bool StartScreenEffectSetInCurrentStack(u32 name, f32 intensity, f32 fadeTime)
{
    return sCurrentStack && sCurrentStack->StartScreenEffectSet(name, intensity, fadeTime);
}

f32 GetScreenEffectSetWeight(u32 name)
{
    for (const ScreenEffectStack *stack : sStacks)
    {
        for (const ScreenEffectStack::Entry &entry : stack->GetEntries())
        {
            if (entry.mName == name)
            {
                // The oldest stack with such an entry decides, even if its weight is 0 and a
                // younger stack shows the set.
                return entry.mFade.mWeight;
            }
        }
    }
    return 0;
}

void VisitActiveScreenEffects(void (*visit)(void *user, u32 name, f32 weight, ScreenEffectSet &set), void *user,
                              u32 filter)
{
    for (u32 stack = 0; stack < sStacks.GetCount() && IsRenderFeatureOn(RenderFeature::FSFX); ++stack)
    {
        for (const ScreenEffectStack::Entry &entry : sStacks[stack]->GetEntries())
        {
            // A filter of 0 lets each name through. The lookup comes last, so it is spared for
            // entries that are faded out or filtered.
            ScreenEffectSet *set = entry.mFade.mWeight > 0 && (filter == 0 || entry.mName == filter)
                                       ? FindScreenEffectSet(entry.mName)
                                       : nullptr;
            if (set)
            {
                visit(user, entry.mName, entry.mFade.mWeight, *set);
            }
        }
    }
}

void SetScreenEffectOverride(ScreenEffectSet *set, f32 weight)
{
    sOverride = set;
    sOverrideWeight = weight;
}

void UpdateAllScreenEffectStacks()
{
    for (ScreenEffectStack *stack : sStacks)
    {
        // Fades run on scaled time, so they slow down or stop along with it.
        stack->Update(gFrameTimer.mScaledFrameTime);
    }
}

// Drawing

/// Limits what follows to a part of the picture, when it is another one.
static void UseRectangle(f32 (&current)[4], const f32 (&wanted)[4])
{
    // Spares a call when neighbouring entries share a rectangle. `current` must mirror the region
    // that is set, or a needed change would be missed.
    if (std::memcmp(current, wanted, sizeof(current)) != 0)
    {
        std::copy(wanted, wanted + 4, current);
        SetScreenEffectRegion(wanted[0], wanted[1], wanted[2], wanted[3]);
    }
}

void ApplyAllScreenEffectStacks()
{
    // Assumes that the region is the whole picture on entry, which is why the same state is
    // restored after the loop.
    f32 rectangle[4] = {0, 0, 1, 1};
    for (const ScreenEffectStack *stack : sStacks)
    {
        for (const ScreenEffectStack::Entry &entry : stack->GetEntries())
        {
            ScreenEffectSet *set = entry.mFade.mWeight > 0 ? FindScreenEffectSet(entry.mName) : nullptr;
            if (set)
            {
                UseRectangle(rectangle, entry.mRectangle);
                DrawScreenEffectSet(*set, entry.mFade.mWeight);
            }
        }
    }
    // Without this, the rectangle of the last set would still limit what is drawn afterwards.
    UseRectangle(rectangle, kWholePicture);
    ResetScissorRect();
    CopySceneToOutput();
}

void ApplyScreenEffectOverride()
{
    // Without an override nothing happens here, not even the copy to the output.
    if (sOverride && sOverrideWeight != 0)
    {
        f32 rectangle[4] = {0, 0, 1, 1};
        UseRectangle(rectangle, sOverride->mRectangle);
        DrawScreenEffectSet(*sOverride, sOverrideWeight);
        UseRectangle(rectangle, kWholePicture);
        ResetScissorRect();
        CopySceneToOutput();
    }
}

// Start and end

/// Saves the effects that events of the level have started in checkpoints.
static void WriteStackChunk(Stream &stream)
{
    if (sCurrentStack)
    {
        BeginChunk(stream, kStateChunk, 0, 0);
        sCurrentStack->Write(stream);
        EndChunk(stream);
    }
}

static bool ReadStackChunk(const ChunkHeader &, Stream &stream)
{
    if (sCurrentStack)
    {
        sCurrentStack->Read(stream);
    }
    return !stream.HasFailed();
}

void StartScreenEffects()
{
    SetStateChunkWriter(kStateChunk, WriteStackChunk);
    SetStateChunkReader(kStateChunk, ReadStackChunk);
    StartScreenEffectSets();
    StartVolumeTextures();
    // The chunk functions above test for null because this stack comes after them. It is also null
    // if the key is already taken.
    sCurrentStack = CreateScreenEffectStack(kCurrentStackKey);
}

void StartWorldScreenEffects()
{
    // A fade time of 0 is meant for a picture that is there from the start. Nothing is started if
    // the set isn't loaded yet.
    StartScreenEffectSetInCurrentStack(HashName(Names::kWorldPicture), 1, 0);
}

void EndLevelScreenEffects()
{
    ResetMotionBlur();
    if (sCurrentStack)
    {
        // Only the current stack is emptied; stacks that others created keep their entries.
        sCurrentStack->Clear();
    }
}

void ClearCurrentScreenEffectStack()
{
    EndLevelScreenEffects();
    ClearVolumeTextures();
}

void ShutdownScreenEffects()
{
    // Comes first because it still uses the current stack, which the loop below deletes.
    ClearCurrentScreenEffectStack();
    // The override may point to a set in the store, so it is dropped before the store is cleared.
    SetScreenEffectOverride(nullptr, 0);
    while (sStacks.GetCount() > 0)
    {
        DestroyScreenEffectStack(sStacks[0]);
    }
    sStacks.ClearBuffer();
    // DestroyScreenEffectStack doesn't reset this pointer, which would otherwise refer to a
    // deleted stack.
    sCurrentStack = nullptr;
    ClearScreenEffectSets();
}
}
