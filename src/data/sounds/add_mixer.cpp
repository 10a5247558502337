#include "data/data_set.h"

#include "audio/mixer/mixer_data.h"
#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <array>

namespace Kovra
{
namespace
{
constexpr CategorySettings kDry = {.mReverbSend = 0};

/// Warnings lower all other sounds by up to 7 decibels.
constexpr CompressorParameters kDucking = {
    .mThreshold = 0.25f, .mRatioAmount = 0.75f, .mAttackMs = 5, .mReleaseMs = 350, .mKeyGain = 3.5f};

constexpr CategoryData kCategories[] = {
    {kOptionCategoryNames[kMusicVolume]},
    {kOptionCategoryNames[kEffectsVolume]},
    {kOptionCategoryNames[kSpeechVolume]},
    {kOptionCategoryNames[kVoiceChatVolume]},
    {kMusicCategoryName, kOptionCategoryNames[kMusicVolume], kDry},
    {kEffectsCategory, kOptionCategoryNames[kEffectsVolume]},
    {kSceneryCategory, kOptionCategoryNames[kEffectsVolume]},
    {kHeraldCategory, kOptionCategoryNames[kEffectsVolume]},
    {kAmbientCategoryName, kOptionCategoryNames[kEffectsVolume], kDry},
    {kMenuCategory,
     kOptionCategoryNames[kEffectsVolume],
     {.mEnvironmentSend = 0, .mReverbSend = 0, .mIgnoresTimeScale = true}},
    {"Speech", kOptionCategoryNames[kSpeechVolume]},
    {"Voice", kOptionCategoryNames[kVoiceChatVolume], kDry},
    {kCutsceneCategoryName, kOptionCategoryNames[kEffectsVolume], kDry},
    {kMovieCategoryName, kOptionCategoryNames[kEffectsVolume], kDry},
};

struct Volumes
{
    f32 mMusic = 1, mEffects = 1, mSurroundings = 1;
};

struct StateRow
{
    NameHash mName;
    Volumes mVolumes;
    MixerStateSettings mSettings;
};

/// The states that the game and its sounds request.
constexpr StateRow kStates[] = {
    {kCalmMixerState, {.mMusic = 0.6f}, {.mPriority = 1, .mFadeIn = 3, .mFadeOut = 1}},
    {kLowHealthMixerState, {0.6f, 0.7f, 0.4f}, {.mPriority = 2, .mFadeIn = 0.5f, .mFadeOut = 2}},
    {kPlayerMode3MixerState, {1, 1, 0.5f}, {.mPriority = 1, .mFadeIn = 0.5f, .mFadeOut = 0.3f}}, // with a scope
    {kPlayerMode4MixerState, {1, 1, 0.5f}, {.mPriority = 1, .mFadeIn = 0.5f, .mFadeOut = 0.3f}}, // with binoculars
    {kHeldBreathMixerState, {0.6f, 0.8f, 0.25f}, {.mPriority = 2, .mFadeIn = 0.5f, .mFadeOut = 0.5f}},
    {kBulletCamMixerState, {0.3f, 1, 0.15f}, {.mPriority = 3, .mFadeIn = 0.15f, .mFadeOut = 0.4f}},
    {HashName(kHeraldMixerState), {.mMusic = 0.06f}, {.mPriority = 1, .mFadeIn = 0.25f, .mFadeOut = 2.5f}},
    {kDeadMixerState, {1, 0.25f, 0.25f}, {.mPriority = 4, .mFadeIn = 1.5f, .mFadeOut = 1}},
};
}

/// Every state changes the same categories, so that none leaves a change behind.
static std::array<CategoryChange, 4> MakeChanges(const Volumes &volumes)
{
    return {{{HashName(kMusicCategoryName), {.mVolume = volumes.mMusic, .mReverbSend = 0}},
             {HashName(kEffectsCategory), {.mVolume = volumes.mEffects}},
             {HashName(kSceneryCategory), {.mVolume = volumes.mSurroundings}},
             {HashName(kAmbientCategoryName), {.mVolume = volumes.mSurroundings, .mReverbSend = 0}}}};
}

/// Must come before all other sounds.
void AddMixer(DataSet &data)
{
    constexpr u32 kCount = std::size(kStates);
    const auto usual = MakeChanges({});
    std::array<CategoryChange, 4> changes[kCount];
    HashedName names[kCount];
    MixerStateData states[kCount + 1] = {{"default", usual, {.mPriority = 0}}};
    for (u32 i = 0; i < kCount; ++i)
    {
        names[i] = NameForHash("", kStates[i].mName);
        changes[i] = MakeChanges(kStates[i].mVolumes);
        states[i + 1] = {names[i].mText, {changes[i].data(), usual.size()}, kStates[i].mSettings};
    }
    WriteMixerChunk(
        data.File(Names::kSoundsFile),
        {.mLimiter = {.mThreshold = 0.95f}, .mDucking = kDucking, .mCategories = kCategories, .mStates = states});
}
}
