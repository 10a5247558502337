#pragma once

// Every sound is mixed through a tree of categories. A category's effective volume is the product of the volumes from
// the root down to it, with mute, solo and the master volume applied. The tree comes from data (mixer_data.h); mixer
// states change its settings (mixer_states.h).
//
//     const SoundCategory *category = FindCategory(DefaultMusicCategory()); // null is fine for every query
//     SetVoiceVolume(voice, GetCategoryVolume(category));
//
// Main thread. Categories stay where they are until ReleaseMixer.

#include "core/types.h"

namespace Kovra
{
/// Mixer states leave categories alone whose names begin like this.
inline constexpr char kCodeOnlyPrefix[] = "code_";

/// The player's volume options.
enum VolumeOption : u32
{
    kMusicVolume,
    kEffectsVolume,
    kSpeechVolume,
    kVoiceChatVolume,
    kVolumeOptionCount
};

/// The categories that they set. No state may undo the player's choice, so what states change hangs below these.
inline constexpr const char *kOptionCategoryNames[kVolumeOptionCount] = {
    "code_Music", "code_Effects", "code_Speech", "code_Voice"};

// For when the data names no others.
inline constexpr char kCutsceneCategoryName[] = "Cutscene";
inline constexpr char kMusicCategoryName[] = "Music";
inline constexpr char kAmbientCategoryName[] = "Ambient";
inline constexpr char kMovieCategoryName[] = "fmv";

/// What data and mixer states set in a category.
struct CategorySettings
{
    f32 mVolume = 1;
    f32 mEnvironmentSend = 1;
    f32 mReverbSend = 1;
    bool mMute = false; // with all below it
    bool mSolo = false;
    bool mIgnoresTimeScale = false;
    bool mDistanceFilterAllowed = true;
    bool mDopplerAllowed = true;
    bool mOcclusionAllowed = true;

    // For the sound designers' tools.
    bool mCarriedFlag = false;
    f32 mCarriedA = 0.5f;
    f32 mCarriedB = 1;
};

struct SoundCategory
{
    NameHash mNameHash = 0;
    SoundCategory *mParent = nullptr;
    bool mCodeOnly = false;
    f32 mEffectiveVolume = 1;

    CategorySettings mSettings; // as they are heard now

    // A fade takes volume and sends from mStart to mTarget. Mute and solo go on from wherever they stand.
    CategorySettings mStart, mTarget;
    f32 mFadeTime = 0; // real seconds; 0: none runs
    f32 mBlend = 1;    // 1: at the target
    f32 mSoloFade = 1; // 0: fully soloed
    f32 mMuteFade = 1; // 0: fully muted

    f32 mTreeVolume = 1; // without the master volume and the global mute: what its children build on
};

/// For records that name a category which may not be loaded yet when they are read.
struct CategoryRef
{
    SoundCategory *mCategory = nullptr;
    NameHash mNameHash = 0;
};

/// Null when there is none.
SoundCategory *FindCategory(NameHash name);
/// Looks the name up once; a miss is remembered too.
SoundCategory *ResolveCategory(CategoryRef &ref);

/// Without a category the master volume. 0 while all is muted.
f32 GetCategoryVolume(const SoundCategory *category);

// Products from the root down. 0 without a category.
f32 GetCategoryEnvironmentSend(const SoundCategory *category);
f32 GetCategoryReverbSend(const SoundCategory *category);

/// Whether it or any above it does: its sounds go on while the game's time stands still. False without a category.
bool CategoryIgnoresTimeScale(const SoundCategory *category);

// Whether it and all above it do. True without a category.
bool CategoryAllowsDistanceFilter(const SoundCategory *category);
bool CategoryAllowsDoppler(const SoundCategory *category);
bool CategoryAllowsOcclusion(const SoundCategory *category);

NameHash DefaultCutsceneCategory();
NameHash DefaultMusicCategory();
NameHash DefaultAmbientCategory();
NameHash DefaultMovieCategory();

/// 0 to 1 each, at once. Options whose category isn't loaded are skipped.
void ApplyVolumeOptions(const f32 (&volumes)[kVolumeOptionCount]);
/// For the page of sound options, whose samples must be heard while the game is paused.
void SetOptionCategoriesIgnoreTimeScale(bool ignore);

/// After a change to a category: the next update computes the effective volumes again.
void MarkMixerDirty();
/// Whether the last update did. Whoever has set a voice's volume from a category sets it again then.
bool MixerUpdatedThisFrame();

bool IsSoundMuted();
/// The console's "Mute". Changes of the window's focus don't undo it.
bool MuteCommand(bool showHelp);
/// The window has lost or won the focus.
void MuteInBackground(bool inBackground);
}
