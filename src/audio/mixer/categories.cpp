#include "audio/mixer/categories.h"

#include "audio/mixer/mixer.h"
#include "core/console/print.h"
#include "core/maths/easing.h"
#include "core/maths/scalar.h"
#include "core/startup/command_line.h"
#include "core/window/main_window.h"

#include <algorithm>

namespace Kovra
{
Mixer *gMixer;

static bool sMuted;
static bool sAutoUnmute = true; // the player hasn't asked for the mute

SoundCategory *FindCategory(NameHash name)
{
    SoundCategory **category = gMixer ? gMixer->mCategoriesByName.FindHashEntry(name) : nullptr;
    return category ? *category : nullptr;
}

SoundCategory *ResolveCategory(CategoryRef &ref)
{
    if (!ref.mCategory && ref.mNameHash != 0)
    {
        ref.mCategory = FindCategory(ref.mNameHash);
        ref.mNameHash = ref.mCategory ? ref.mNameHash : 0;
    }
    return ref.mCategory;
}

static f32 GetMasterVolume()
{
    return sMuted ? 0 : gMixer ? gMixer->mMasterVolume : 1;
}

f32 GetCategoryVolume(const SoundCategory *category)
{
    return category ? category->mEffectiveVolume : GetMasterVolume();
}

static f32 MultiplyUpToRoot(const SoundCategory *category, f32 CategorySettings::*level)
{
    f32 product = category ? 1 : 0;
    for (; category; category = category->mParent)
    {
        product *= category->mSettings.*level;
    }
    return product;
}

static bool IsFoundUpToRoot(const SoundCategory *category, bool CategorySettings::*option, bool value)
{
    while (category && category->mSettings.*option != value)
    {
        category = category->mParent;
    }
    return category != nullptr;
}

f32 GetCategoryEnvironmentSend(const SoundCategory *category)
{
    return MultiplyUpToRoot(category, &CategorySettings::mEnvironmentSend);
}

f32 GetCategoryReverbSend(const SoundCategory *category)
{
    return MultiplyUpToRoot(category, &CategorySettings::mReverbSend);
}

bool CategoryIgnoresTimeScale(const SoundCategory *category)
{
    return IsFoundUpToRoot(category, &CategorySettings::mIgnoresTimeScale, true);
}

bool CategoryAllowsDistanceFilter(const SoundCategory *category)
{
    return !IsFoundUpToRoot(category, &CategorySettings::mDistanceFilterAllowed, false);
}

bool CategoryAllowsDoppler(const SoundCategory *category)
{
    return !IsFoundUpToRoot(category, &CategorySettings::mDopplerAllowed, false);
}

bool CategoryAllowsOcclusion(const SoundCategory *category)
{
    return !IsFoundUpToRoot(category, &CategorySettings::mOcclusionAllowed, false);
}

static NameHash GetDefaultCategory(NameHash DefaultCategories::*role, const char *fallback)
{
    const NameHash name = gMixer ? gMixer->mDefaults.*role : 0;
    return name ? name : HashName(fallback);
}

NameHash DefaultCutsceneCategory()
{
    return GetDefaultCategory(&DefaultCategories::mCutscene, kCutsceneCategoryName);
}

NameHash DefaultMusicCategory()
{
    return GetDefaultCategory(&DefaultCategories::mMusic, kMusicCategoryName);
}

NameHash DefaultAmbientCategory()
{
    return GetDefaultCategory(&DefaultCategories::mAmbient, kAmbientCategoryName);
}

NameHash DefaultMovieCategory()
{
    return GetDefaultCategory(&DefaultCategories::mMovie, kMovieCategoryName);
}

void ApplyVolumeOptions(const f32 (&volumes)[kVolumeOptionCount])
{
    for (u32 option = 0; option < kVolumeOptionCount; ++option)
    {
        if (SoundCategory *category = FindCategory(HashName(kOptionCategoryNames[option])))
        {
            category->mSettings.mVolume = ClampToUnit(volumes[option]);
            MarkMixerDirty();
        }
    }
}

void SetOptionCategoriesIgnoreTimeScale(bool ignore)
{
    for (const char *name : kOptionCategoryNames)
    {
        if (SoundCategory *category = FindCategory(HashName(name)))
        {
            category->mSettings.mIgnoresTimeScale = ignore;
            MarkMixerDirty();
        }
    }
}

void MarkMixerDirty()
{
    if (gMixer)
    {
        gMixer->mDirty = true;
    }
}

bool MixerUpdatedThisFrame()
{
    return gMixer && gMixer->mUpdated;
}

/// `step`: the part of a whole fade that has passed.
static void FadeCategory(SoundCategory &category, f32 step)
{
    const CategorySettings &start = category.mStart;
    const CategorySettings &target = category.mTarget;
    const f32 soloFade = target.mSolo ? 0 : 1;
    const f32 muteFade = target.mMute ? 0 : 1;
    category.mSoloFade = MoveTowards(category.mSoloFade, soloFade, step);
    category.mMuteFade = MoveTowards(category.mMuteFade, muteFade, step);
    category.mBlend = MoveTowards(category.mBlend, 1, step);

    CategorySettings &now = category.mSettings;
    now.mSolo = category.mSoloFade == 0;
    now.mMute = category.mMuteFade == 0;
    now.mVolume = BlendValue(start.mVolume, target.mVolume, category.mBlend);
    now.mEnvironmentSend = BlendValue(start.mEnvironmentSend, target.mEnvironmentSend, category.mBlend);
    now.mReverbSend = BlendValue(start.mReverbSend, target.mReverbSend, category.mBlend);

    if (category.mSoloFade == soloFade && category.mMuteFade == muteFade && category.mBlend == 1)
    {
        category.mFadeTime = 0;
    }
}

void ApplyCategorySettings(SoundCategory &category, const CategorySettings &settings, f32 fadeSeconds)
{
    category.mStart = category.mSettings;
    category.mTarget = settings;
    category.mSettings = settings;
    category.mBlend = 0;
    category.mFadeTime = fadeSeconds;
    FadeCategory(category, fadeSeconds > 0 ? 0 : 1); // puts what fades back to its start, or ends the fade
    MarkMixerDirty();
}

void UpdateMixer(Mixer &mixer, f32 seconds)
{
    mixer.mUpdated = std::exchange(mixer.mDirty, false);
    if (!mixer.mUpdated)
    {
        return;
    }
    f32 leastSoloFade = 1;
    for (SoundCategory &category : mixer.mCategories)
    {
        if (category.mFadeTime > 0)
        {
            FadeCategory(category, seconds / category.mFadeTime);
            mixer.mDirty |= category.mFadeTime > 0;
        }
        leastSoloFade = std::min(leastSoloFade, category.mSoloFade);
    }
    for (SoundCategory &category : mixer.mCategories)
    {
        // The category that is soloed most keeps its volume, the others lose as much as it is ahead of them.
        const f32 solo = 1 - category.mSoloFade + leastSoloFade;
        const f32 above = category.mParent ? category.mParent->mTreeVolume : 1;
        category.mTreeVolume = category.mSettings.mVolume * above * category.mMuteFade * solo;
        category.mEffectiveVolume = category.mTreeVolume * GetMasterVolume();
    }
}

static void SetMuted(bool muted)
{
    sMuted = muted;
    MarkMixerDirty();
}

bool IsSoundMuted()
{
    return sMuted;
}

bool MuteCommand()
{
    sAutoUnmute = sMuted;
    SetMuted(!sMuted);
    ConsolePrint(u"Mute %s", sMuted ? "on" : "off");
    return true;
}

void MuteInBackground(bool inBackground)
{
    if (inBackground || sAutoUnmute)
    {
        SetMuted(inBackground);
    }
}

void StartMute()
{
    sMuted = HasCommandLineSwitch("-mute");
    sAutoUnmute = !sMuted;
    gWindowHooks.mMuteInBackground = MuteInBackground;
}
}
