#include "audio/mixer/mixer_states.h"

#include "audio/engine/audio_engine.h"
#include "audio/mixer/mixer.h"
#include "core/maths/easing.h"
#include "core/maths/scalar.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct StackEntry
{
    const MixerState *mState;
    f32 mEndTime; // game time; 0: until it is popped
    bool mIsHeld; // who holds it will release it
    f32 mLevel = 1;
};

struct CompressorFade
{
    CompressorParameters mStart = kNeutralCompressor;
    CompressorParameters mTarget = kNeutralCompressor;
    f32 mDuration = 0;
    f32 mElapsed = 0;
};
}

static_assert(kDefaultMixerState == 0x5c13d641);

static constexpr u32 kMostPushedStates = 9;

// The states above the default one. The last one is on top.
static StackEntry sStack[kMostPushedStates];
static u32 sPushedCount;

static CompressorFade sCompressor;

static const MixerState *FindMixerState(NameHash name)
{
    if (gMixer)
    {
        for (const MixerState &state : gMixer->mStates)
        {
            if (state.mNameHash == name)
            {
                return &state;
            }
        }
    }
    return nullptr;
}

/// Returns null if nothing has been pushed and the data has no default state.
static const MixerState *GetTopState()
{
    return sPushedCount > 0 ? sStack[sPushedCount - 1].mState : FindMixerState(kDefaultMixerState);
}

/// level: how far they replace the settings of the states below. Switches only change at 1.
static void ApplyChanges(const MixerState &state, f32 fadeSeconds, f32 level = 1)
{
    for (const CategoryChange &change : state.mChanges)
    {
        SoundCategory *category = FindCategory(change.mCategory);
        if (category && !category->mCodeOnly)
        {
            CategorySettings settings = level < 1 ? category->mTarget : change.mSettings;
            for (f32 CategorySettings::*value :
                 {&CategorySettings::mVolume, &CategorySettings::mEnvironmentSend, &CategorySettings::mReverbSend})
            {
                settings.*value = BlendValue(settings.*value, change.mSettings.*value, level);
            }
            ApplyCategorySettings(*category, settings, fadeSeconds);
        }
    }
}

bool ApplyMixerState(NameHash name, f32 fadeSeconds)
{
    const MixerState *state = FindMixerState(name);
    if (state)
    {
        ApplyChanges(*state, fadeSeconds);
    }
    return state != nullptr;
}

/// Applies the effects of the state on top.
static void ApplyMixerEffects(f32 fadeSeconds)
{
    if (const MixerState *state = GetTopState())
    {
        SetCompressorSettings(state->mUseDataDucking ? gMixer->mDucking : kNeutralCompressor, fadeSeconds);
        SwitchEnvironmentEffects(state->mEnvironmentChain, fadeSeconds);
    }
}

static void ApplyAllChanges(f32 fadeSeconds)
{
    ApplyMixerState(kDefaultMixerState, fadeSeconds);
    for (u32 i = 0; i < sPushedCount; ++i)
    {
        ApplyChanges(*sStack[i].mState, fadeSeconds, sStack[i].mLevel);
    }
}

static void ApplyWholeStack(f32 fadeSeconds)
{
    ApplyAllChanges(fadeSeconds);
    ApplyMixerEffects(fadeSeconds);
}

/// Makes room for the state, or finds the entry that it replaces. Null when the stack is full.
static StackEntry *TakePlaceInStack(const MixerState &state)
{
    const bool isFull = sPushedCount == kMostPushedStates;
    u32 place = 0;
    for (; place < sPushedCount; ++place)
    {
        const MixerState &present = *sStack[place].mState;
        if (present.mPriority > state.mPriority && !isFull)
        {
            break;
        }
        if (present.mDuration != 0 && state.mDuration != 0)
        {
            return &sStack[place];
        }
    }
    if (isFull)
    {
        return nullptr;
    }
    std::copy_backward(sStack + place, sStack + sPushedCount, sStack + sPushedCount + 1);
    ++sPushedCount;
    return &sStack[place];
}

/// Returns an entry that is valid until the stack changes, or null if it was refused.
static StackEntry *PushEntry(NameHash name, f32 fadeSeconds, f32 level = 1)
{
    const MixerState *state = name != kDefaultMixerState ? FindMixerState(name) : nullptr;
    const MixerState *oldTop = GetTopState();
    StackEntry *entry = state ? TakePlaceInStack(*state) : nullptr;
    if (!entry)
    {
        return nullptr;
    }
    const f32 stay = std::max(state->mFadeIn, 0.0f) + state->mDuration;
    *entry = {state, state->mDuration > 0 ? gFrameTimer.mScaledTime + stay : 0, false, level};
    if (GetTopState() != oldTop)
    {
        const f32 fade = fadeSeconds >= 0 ? fadeSeconds : state->mFadeIn;
        ApplyChanges(*state, fade, level);
        ApplyMixerEffects(fade);
    }
    return entry;
}

bool PushMixerState(NameHash name, f32 fadeSeconds)
{
    return PushEntry(name, fadeSeconds) != nullptr;
}

bool HoldMixerState(NameHash name, f32 fadeSeconds)
{
    StackEntry *entry = PushEntry(name, fadeSeconds);
    if (entry)
    {
        entry->mIsHeld = entry->mState->mDuration <= 0;
    }
    return entry && entry->mIsHeld;
}

static void RemoveFromStack(u32 place, f32 fadeSeconds)
{
    const MixerState *oldTop = GetTopState();
    for (--sPushedCount; place < sPushedCount; ++place)
    {
        sStack[place] = sStack[place + 1];
    }
    if (GetTopState() != oldTop)
    {
        ApplyWholeStack(fadeSeconds >= 0 ? fadeSeconds : oldTop->mFadeOut);
    }
}

/// Removes the lowest entry of that name whose time is up. Returns false if there is none.
static bool PopEntry(NameHash name, f32 fadeSeconds, bool isHeld)
{
    for (u32 i = 0; i < sPushedCount; ++i)
    {
        const StackEntry &entry = sStack[i];
        if (entry.mState->mNameHash == name && entry.mEndTime <= gFrameTimer.mScaledTime && entry.mIsHeld == isHeld)
        {
            RemoveFromStack(i, fadeSeconds);
            return true;
        }
    }
    return false;
}

bool PopMixerState(NameHash name, f32 fadeSeconds)
{
    return PopEntry(name, fadeSeconds, false) || PopEntry(name, fadeSeconds, true);
}

void ReleaseMixerState(NameHash name)
{
    PopEntry(name, kOwnFadeTime, true);
}

bool IsMixerStateActive(NameHash name)
{
    return std::any_of(
        sStack, sStack + sPushedCount, [name](const StackEntry &entry) { return entry.mState->mNameHash == name; });
}

void SetMixerStateLevel(f32 level, NameHash name)
{
    constexpr f32 kFade = 0.1f; // seconds; the caller moves the level slowly
    StackEntry *end = sStack + sPushedCount;
    StackEntry *entry = std::find_if(sStack, end, [name](const StackEntry &e) { return e.mState->mNameHash == name; });
    level = ClampToUnit(level);
    if (entry == end && level > 0)
    {
        PushEntry(name, kOwnFadeTime, level);
    }
    else if (entry != end && level == 0)
    {
        PopMixerState(name);
    }
    else if (entry != end && entry->mLevel != level)
    {
        entry->mLevel = level;
        ApplyAllChanges(kFade);
    }
}

void SetMixerStateActive(bool active, NameHash name)
{
    SetMixerStateLevel(active ? 1 : 0, name);
}

void ResetMixerStates()
{
    sPushedCount = 0;
    ApplyWholeStack(0);
}

bool TopMixerStateUsesDucking()
{
    const MixerState *state = GetTopState();
    return state && state->mUseDataDucking;
}

void UpdateMixerStates()
{
    if (!gMixer)
    {
        return;
    }
    for (u32 i = sPushedCount; i-- > 0;)
    {
        if (sStack[i].mEndTime > 0 && sStack[i].mEndTime < gFrameTimer.mScaledTime)
        {
            RemoveFromStack(i, kOwnFadeTime);
        }
    }
    UpdateMixer(*gMixer, gFrameTimer.mFrameTime);
}

void InitMixerAndMute()
{
    if (!gMixer)
    {
        gMixer = new Mixer;
        StartMute();
    }
}

void ReleaseMixer()
{
    if (gMixer)
    {
        sPushedCount = 0;
        sCompressor = {};
        delete std::exchange(gMixer, nullptr);
    }
}

void SetCompressorSettings(const CompressorParameters &settings, f32 seconds)
{
    CompressorParameters heard;
    GetCompressorSettings(heard);
    sCompressor = {heard, settings, seconds};
}

void GetCompressorSettings(CompressorParameters &outSettings)
{
    const CompressorParameters &start = sCompressor.mStart;
    const CompressorParameters &target = sCompressor.mTarget;
    const f32 t = EaseFactor(sCompressor.mElapsed, sCompressor.mDuration, Easing::Linear);
    outSettings = {
        .mMode = t < 0.5f ? start.mMode : target.mMode,
        .mThreshold = BlendValue(start.mThreshold, target.mThreshold, t),
        .mRatioAmount = BlendValue(start.mRatioAmount, target.mRatioAmount, t),
        .mAttackMs = BlendValue(start.mAttackMs, target.mAttackMs, t),
        .mReleaseMs = BlendValue(start.mReleaseMs, target.mReleaseMs, t),
        .mKeyGain = BlendValue(start.mKeyGain, target.mKeyGain, t),
    };
}

void AdvanceCompressorFade(f32 gameSeconds)
{
    sCompressor.mElapsed = std::min(sCompressor.mElapsed + gameSeconds, sCompressor.mDuration);
}

void SaveMixerStates(Stream &stream)
{
    NameHash names[1 + kMostPushedStates] = {kDefaultMixerState};
    u32 count = 1;
    for (const StackEntry &entry : Span(sStack, sPushedCount))
    {
        if (!entry.mIsHeld)
        {
            names[count++] = entry.mState->mNameHash;
        }
    }
    BeginChunk(stream, ChunkCode("SMXG"), 0, 0);
    WriteStreamBytes(stream, sizeof(names), names);
    EndChunk(stream);
}

bool RestoreMixerStates(const ChunkHeader &header, Stream &stream)
{
    NameHash names[1 + kMostPushedStates];
    if (header.mVersion > 0 || !ReadStreamBytes(stream, sizeof(names), names))
    {
        return false;
    }
    const auto goes = [](const StackEntry &entry) { return !entry.mIsHeld; };
    sPushedCount = u32(std::remove_if(sStack, sStack + sPushedCount, goes) - sStack);
    ApplyWholeStack(0);
    for (const NameHash name : names)
    {
        if (name != 0 && name != kBulletCamMixerState) // nobody would pop that: no camera is restored
        {
            PushMixerState(name);
        }
    }
    return true;
}
}
