#pragma once

// Every sound is mixed through a tree of categories. A category's effective volume is the product of the volumes from
// the root down to it, with mute, solo and the master volume applied. The tree comes from data (mixer_data.h); mixer
// states change its settings (mixer_states.h).
//
//     const SoundCategory *category = FindCategory(DefaultMusicCategory()); // null is fine for every query
//     SetVoiceVolume(voice, GetCategoryVolume(category));
//
// Main thread. Pointers to categories stay valid until ReleaseMixer.

#include "core/types.h"

namespace Kovra
{
/// Mixer states don't change categories whose names begin with this.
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

/// The categories that the options set. No state may undo the player's choice, so what states change hangs below these.
inline constexpr const char *kOptionCategoryNames[kVolumeOptionCount] = {
    "code_Music", "code_Effects", "code_Speech", "code_Voice"};

// Used if the data names no others.
inline constexpr char kCutsceneCategoryName[] = "Cutscene";
inline constexpr char kMusicCategoryName[] = "Music";
inline constexpr char kAmbientCategoryName[] = "Ambient";
inline constexpr char kMovieCategoryName[] = "fmv";

/// The settings of a category that data and mixer states can change.
struct CategorySettings
{
    f32 mVolume = 1;
    f32 mEnvironmentSend = 1;
    f32 mReverbSend = 1;
    bool mMute = false; // with its children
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

    CategorySettings mSettings; // current values

    // A fade moves volume and sends from mStart to mTarget. Mute and solo continue from their current values.
    CategorySettings mStart, mTarget;
    f32 mFadeTime = 0; // real seconds; 0: none runs
    f32 mBlend = 1;    // 1: at the target
    f32 mSoloFade = 1; // 0: fully soloed
    f32 mMuteFade = 1; // 0: fully muted

    f32 mTreeVolume = 1; // without the master volume and the global mute: what its children build on
};

/// For records that may be read before the category they name.
struct CategoryRef
{
    SoundCategory *mCategory = nullptr;
    NameHash mNameHash = 0;
};

/// Returns null if there is none.
SoundCategory *FindCategory(NameHash name);
/// Looks the name up once; a miss is remembered too.
SoundCategory *ResolveCategory(CategoryRef &ref);

/// Returns the master volume if there is no category, and 0 while all sound is muted.
f32 GetCategoryVolume(const SoundCategory *category);

// Products from the root down. 0 without a category.
f32 GetCategoryEnvironmentSend(const SoundCategory *category);
f32 GetCategoryReverbSend(const SoundCategory *category);

/// Returns true if the category or any parent ignores the time scale: its sounds continue while game time stands still.
/// Returns false without a category.
bool CategoryIgnoresTimeScale(const SoundCategory *category);

// True if the category and all its parents allow it, or if there is no category.
bool CategoryAllowsDistanceFilter(const SoundCategory *category);
bool CategoryAllowsDoppler(const SoundCategory *category);
bool CategoryAllowsOcclusion(const SoundCategory *category);

NameHash DefaultCutsceneCategory();
NameHash DefaultMusicCategory();
NameHash DefaultAmbientCategory();
NameHash DefaultMovieCategory();

/// Sets the volumes, 0 to 1 each, without a fade. Skips options whose category isn't loaded.
void ApplyVolumeOptions(const f32 (&volumes)[kVolumeOptionCount]);
/// For the menu page of sound options, whose samples must be audible while the game is paused.
void SetOptionCategoriesIgnoreTimeScale(bool ignore);

/// Makes the next update recompute the effective volumes. Call it after changing a category.
void MarkMixerDirty();
/// Returns true if the last update recomputed the effective volumes. Voices whose volume depends on a category must
/// then be set again.
bool MixerUpdatedThisFrame();

bool IsSoundMuted();
/// The console's "Mute". Changes of the window's focus don't undo it.
bool MuteCommand();
/// Call it when the window has lost or gained the focus.
void MuteInBackground(bool inBackground);
}
