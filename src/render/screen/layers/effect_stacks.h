#pragma once

// Which sets of effect layers are seen, and how strongly. Whoever wants one starts it in a stack:
//
//     StartScreenEffectSetInCurrentStack(HashName("LowHealth"), 1, 0.5f);    comes up within half a second
//     StartScreenEffectSetInCurrentStack(HashName("LowHealth"), 0, 2);       and goes again
//
// Sets are drawn by their priority, each in its own part of the picture. Fades go by game time.
//
// Main thread.

#include "render/screen/layers/effect_sets.h"

namespace Kovra
{
class Stream;

/// How a weight changes: in, on, and out again. Seconds since the fade began.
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

    /// From the weight that it has to `intensity` within `fadeTime` seconds. False when there is no such set.
    bool StartScreenEffectSet(u32 name, f32 intensity, f32 fadeTime);

    /// At once. Null when it was never started here.
    ScreenEffectSet *StopScreenEffectSet(u32 name);

    /// Parts of the picture. The set stays dark until it is started again.
    void SetScreenEffectSetRect(u32 name, f32 x, f32 y, f32 width, f32 height);

    /// 0 when it isn't here.
    f32 GetWeight(u32 name) const;

    void Update(f32 seconds);
    void Clear() { mEntries.ClearBuffer(); }

    // The sets that are there, with their fades.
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

/// Null when there is one with this key.
ScreenEffectStack *CreateScreenEffectStack(u32 key);
void DestroyScreenEffectStack(ScreenEffectStack *stack);

bool StartScreenEffectSetInCurrentStack(u32 name, f32 intensity, f32 fadeTime);

/// In the first stack that has it.
f32 GetScreenEffectSetWeight(u32 name);

/// Those that are seen. filter: only this name; 0: all.
void VisitActiveScreenEffects(void (*visit)(void *user, u32 name, f32 weight, ScreenEffectSet &set), void *user,
                              u32 filter);

/// Drawn after all others, until it is null again. The set stays the caller's.
void SetScreenEffectOverride(ScreenEffectSet *set, f32 weight);

/// Each frame.
void UpdateAllScreenEffectStacks();

/// A pass: all stacks. A second one draws what overrides them.
void ApplyAllScreenEffectStacks();
void ApplyScreenEffectOverride();

// Start-up, the beginning and the end of a level, shut-down.
void StartScreenEffects();
void StartWorldScreenEffects();
/// Before a level begins anew, or goes on from a checkpoint, which brings its own.
void EndLevelScreenEffects();
void ClearCurrentScreenEffectStack();
void ShutdownScreenEffects();
}
