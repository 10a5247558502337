#pragma once

// The categories and mixer states in a file ("SDMX"). There is one for the whole game: a second is refused.

#include "audio/effects/effect_parameters.h"
#include "audio/mixer/categories.h"
#include "audio/mixer/mixer_states.h"

namespace Kovra
{
struct CategoryData
{
    const char *mName = "";
    const char *mParent = ""; // stands before it; "" for a root
    CategorySettings mSettings;
};

/// What a state makes of one category.
struct CategoryChange
{
    NameHash mCategory = 0;
    CategorySettings mSettings;
};

struct MixerStateSettings
{
    u8 mPriority = 1; // it stays above states of lower ones
    f32 mFadeIn = 1;  // real seconds
    f32 mFadeOut = 1;
    f32 mDuration = 0;              // game seconds that it stays after its fade-in; 0: until it is popped
    NameHash mEnvironmentChain = 0; // 0: no effects
    bool mUseDataDucking = true;    // else nothing is ducked
};

struct MixerStateData
{
    const char *mName = "";
    Span<const CategoryChange> mChanges;
    MixerStateSettings mSettings;
};

/// 0: see kCutsceneCategoryName and those beside it.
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
    /// A pop brings back only what the remaining states set. So the one named "default" lists every category that any
    /// other changes. Without it nothing ducks.
    Span<const MixerStateData> mStates;
    DefaultCategories mDefaults;
};

/// Enters the reader of "SDMX", the saved stack, and the entity messages that push and pop.
void RegisterMixerReaders();

/// Main thread, after InitMixerAndMute.
bool ReadMixerChunk(const ChunkHeader &header, Stream &stream);
void WriteMixerChunk(Stream &stream, const MixerData &data);
}
