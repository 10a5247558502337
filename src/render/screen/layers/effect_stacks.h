#pragma once

// Controls which sets of effect layers are visible, and how strongly. To show a set, start it in a stack:
//
//     StartScreenEffectSetInCurrentStack(HashName("LowHealth"), 1, 0.5f);    fades in within half a second
//     StartScreenEffectSetInCurrentStack(HashName("LowHealth"), 0, 2);       and out again
//
// Sets are drawn by their priority, each in its own part of the picture. Fades go by game time.
//
// Main thread.

#include "render/screen/layers/effect_sets.h"

namespace Kovra
{
class Stream;

/// How a weight fades in, stays, and fades out again. Times are in seconds since the fade began.
struct EffectFade
{
    void Step(f32 seconds);

    f32 mElapsed = 0;
    f32 mWeight = 0;
    f32 mStartWeight = 0;
    f32 mPeakWeight = 0;
    f32 mEndWeight = 0;
    f32 mInTime = 0;
    f32 mOutStart = 0;
    f32 mEndTime = 0;
};

class ScreenEffectStack
{
public:
    explicit ScreenEffectStack(u32 key) : mKey(key) {}

    /// Fades the set from its current weight to `intensity` within `fadeTime` seconds. Returns false if there is no
    /// such set.
    bool StartScreenEffectSet(u32 name, f32 intensity, f32 fadeTime);

    /// Returns 0 if the set isn't in this stack.
    f32 GetWeight(u32 name) const;

    void Update(f32 seconds);
    void Clear() { mEntries.ClearBuffer(); }

    // Save and restore the current sets with their fades.
    void Write(Stream &stream) const;
    void Read(Stream &stream);

    struct Entry
    {
        u32 mName;
        i32 mPriority;
        EffectFade mFade;
        f32 mRectangle[4];
    };
    const DynamicArray<Entry> &GetEntries() const { return mEntries; } ///< In the order in which they are drawn.
    u32 GetKey() const { return mKey; }

private:
    Entry *FindEntry(u32 name);
    Entry *FindOrAddEntry(u32 name, const ScreenEffectSet &set);

    DynamicArray<Entry> mEntries;
    u32 mKey;
};

/// Returns null if there already is one with this key.
ScreenEffectStack *CreateScreenEffectStack(u32 key);
void DestroyScreenEffectStack(ScreenEffectStack *stack);

bool StartScreenEffectSetInCurrentStack(u32 name, f32 intensity, f32 fadeTime);

/// Returns the weight in the first stack that has the set.
f32 GetScreenEffectSetWeight(u32 name);

/// Visits the sets that are visible. filter: only this name; 0: all.
void VisitActiveScreenEffects(void (*visit)(void *user, u32 name, f32 weight, ScreenEffectSet &set), void *user,
                              u32 filter);

/// Draws this set after all others, until it is reset to null. The caller keeps ownership.
void SetScreenEffectOverride(ScreenEffectSet *set, f32 weight);

/// Each frame.
void UpdateAllScreenEffectStacks();

/// Render passes: the first draws all stacks, the second the override.
void ApplyAllScreenEffectStacks();
void ApplyScreenEffectOverride();

// Start-up, the beginning and the end of a level, shut-down.
void StartScreenEffects();
void StartWorldScreenEffects();
/// Call it before a level restarts, or continues from a checkpoint, which has its own effects.
void EndLevelScreenEffects();
void ClearCurrentScreenEffectStack();
void ShutdownScreenEffects();
}
