#pragma once

// The categories and mixer states in a file ("SDMX"). The whole game has one chunk; a second one is refused.

#include "audio/effects/effect_parameters.h"
#include "audio/mixer/categories.h"
#include "audio/mixer/mixer_states.h"

namespace Kovra
{
struct CategoryData
{
    const char *mName = "";
    const char *mParent = ""; // must come earlier in the list; "" for a root
    CategorySettings mSettings;
};

/// The settings that a state gives to one category.
struct CategoryChange
{
    NameHash mCategory = 0;
    CategorySettings mSettings;
};

struct MixerStateSettings
{
    u8 mPriority = 1; // states of higher priority stay on top
    f32 mFadeIn = 1;  // real seconds
    f32 mFadeOut = 1;
    f32 mDuration = 0;              // game seconds until it pops itself, after its fade-in; 0: never
    NameHash mEnvironmentChain = 0; // 0: no effects
    bool mUseDataDucking = true;    // else nothing is ducked
};

struct MixerStateData
{
    const char *mName = "";
    Span<const CategoryChange> mChanges;
    MixerStateSettings mSettings;
};

/// 0 selects kCutsceneCategoryName and the names below it.
struct DefaultCategories
{
    NameHash mCutscene = 0;
    NameHash mMusic = 0;
    NameHash mAmbient = 0;
    NameHash mMovie = 0;
};

struct MixerData
{
    f32 mMasterVolume = 1;
    LimiterParameters mLimiter;
    CompressorParameters mDucking;
    Span<const CategoryData> mCategories;
    /// Popping a state restores only settings that the remaining states contain. So the state "default" must list every
    /// category that any other one changes. Without it nothing ducks.
    Span<const MixerStateData> mStates;
    DefaultCategories mDefaults;
};

/// Registers the readers of "SDMX" and of the saved stack, and the entity messages that push and pop.
void RegisterMixerReaders();

/// Main thread, after InitMixerAndMute.
bool ReadMixerChunk(const ChunkHeader &header, Stream &stream);
void WriteMixerChunk(Stream &stream, const MixerData &data);
}
