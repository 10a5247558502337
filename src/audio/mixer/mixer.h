#pragma once

// The mixer's records. For the files of this folder only.

#include "audio/mixer/mixer_data.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"

namespace Kovra
{
struct MixerState : MixerStateSettings
{
    NameHash mNameHash = 0;
    DynamicArray<CategoryChange> mChanges;
};

/// Settings that duck nothing.
inline constexpr CompressorParameters kNeutralCompressor = {
    .mThreshold = 1, .mRatioAmount = 0, .mAttackMs = 1, .mReleaseMs = 500, .mKeyGain = 1};

struct Mixer
{
    f32 mMasterVolume = 1;
    DynamicArray<SoundCategory> mCategories; // parents before their children; never grows, so they can be pointed to
    HashTable<SoundCategory *> mCategoriesByName{128};
    DynamicArray<MixerState> mStates;
    CompressorParameters mDucking = kNeutralCompressor;
    DefaultCategories mDefaults;

    bool mDirty = true;    // the effective volumes must be recomputed
    bool mUpdated = false; // the last update has done that
};

/// Is null before InitMixerAndMute and after ReleaseMixer.
extern Mixer *gMixer;

/// Sets the switches at once, and fades volume, sends, mute and solo over so many real seconds.
void ApplyCategorySettings(SoundCategory &category, const CategorySettings &settings, f32 fadeSeconds);

/// Fades the categories by so many seconds and computes their effective volumes, if anything has changed.
void UpdateMixer(Mixer &mixer, f32 seconds);

/// Follows the window's focus from now on, and obeys the command line.
void StartMute();
}
