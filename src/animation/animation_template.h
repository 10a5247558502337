#pragma once

// Animation templates come from data. A template is a sequence of clips, or a pool from which one is picked now and
// then. Each clip is named, or chosen by tags, so that one template serves many characters.

#include "animation/animation_tree.h"
#include "core/maths/shuffled_sequence.h"
#include "resources/tags/tag_index.h"

namespace Kovra
{
inline constexpr u32 kNoTemplate = ~0u;

struct AnimTemplateEntry
{
    enum Flag : u32
    {
        Loops = 0x1,
        Reversed = 0x4,
        LastsSeconds = 0x8, // mRepeat is in seconds, else a number of repetitions
        Mirrored = 0x20,
        NamesClip = 0x40, // else its tags choose one
        MovesRoot = 0x80,
    };

    /// The transition from the previous entry. Values are stored.
    enum class Transition : u32
    {
        Cut,
        Waits, // held at its start during the fade-in
        CrossFade,
        Scaled, // cross-fades up to a random weight between mScaleMin and mScaleMax
    };

    u32 mFlags = MovesRoot;
    f32 mRepeat = 0; // repetitions or seconds of a loop; 0: endless
    Transition mTransition = Transition::CrossFade;
    f32 mTransitionTime = 0.2f; // seconds
    Easing mFadeInCurve = Easing::Linear;
    f32 mFadeOutTime = 0;
    Easing mFadeOutCurve = Easing::Linear;
    f32 mScaleMin = 1, mScaleMax = 1;
    NameHash mClip = 0;
    u32 mKept = 0;
    DynamicArray<Tag> mTags{};
    f32 mPickWeight = 1; // in a pool

    bool IsEndless() const { return mFlags & Loops && mRepeat == 0; }
    f32 GetTransitionTime() const { return mTransition == Transition::Cut ? 0 : mTransitionTime; }
    f32 GetFadeOutTime() const { return mTransition == Transition::Cut ? 0 : mFadeOutTime; }
};

/// A pool that plays on top of the template.
struct AnimTemplateLink
{
    u32 mTemplate = kNoTemplate; // else its tags choose one
    DynamicArray<Tag> mTags{};
};

struct AnimTemplate
{
    /// Values are stored.
    enum class PickMode : u32
    {
        ByWeight,
        Shuffled,
        InOrder,
    };

    AnimTemplate() = default;
    ~AnimTemplate() { delete mExitEntry; }
    AnimTemplate(const AnimTemplate &) = delete;
    AnimTemplate &operator=(const AnimTemplate &) = delete;

    bool mIsPool = false;
    u32 mId = kNoTemplate;
    DynamicArray<Tag> mTags{};
    DynamicArray<AnimTemplateEntry> mEntries;
    DynamicArray<AnimTemplateLink> mLayers;
    AnimTemplateEntry *mExitEntry = nullptr; // owned; played if the template is interrupted
    NameHash mBlueprint = 0;                 // further data

    // For pools.
    f32 mDelayMin = 10, mDelayMax = 30; // seconds between picks
    PickMode mPickMode = PickMode::ByWeight;
    bool mIsDistanceLimited = false;
    f32 mFadeNear = 58.90486f, mFadeFar = 70.685832f; // metres, by the field of view
};

/// Writes the "AXAT" chunk.
void WriteAnimTemplates(Stream &stream, Span<const AnimTemplate *const> templates);

/// A step of start-up.
void RegisterAnimTemplates();
/// A step of shut-down.
void ClearAnimTemplates();

/// Takes ownership. Deletes the template and returns false if its id is taken.
bool RegisterAnimTemplate(AnimTemplate *animTemplate);
/// Returns null if there is none.
const AnimTemplate *FindAnimationTemplate(u32 id);

TagIndex &GetTemplateTagIndex();

/// The tags of a character that affect the choice: its stance, its weapon.
using TagList = TagQuery;

/// Returns 0 if no clip matches, or more than one.
NameHash ResolveEntryClip(const AnimTemplateEntry &entry, const TagList &tags);
u32 ResolveLayerTemplate(const AnimTemplate &animTemplate, u32 layer, const TagList &tags);

/// Returns the duration in seconds: 1e30 if endless, 0 without a clip.
f32 GetTemplateDuration(const AnimTemplate &animTemplate, const TagList &tags);
/// Returns the entry that plays after so many seconds, and the time within it. Returns null if there is none.
const AnimTemplateEntry *TemplateEntryAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags,
                                         f32 &outTimeInEntry);
/// Computes the root's transform after so many seconds; 1e30 means the end. Returns false if asked for the end of an
/// endless template.
bool TemplateRootTransformAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags, BoneTransform &outPlace);

/// A player's progress through a pool.
struct PoolPickState
{
    i32 mLast = -1;
    ShuffledIndexSequence mSequence;
};
PoolPickState MakePoolPickState(const AnimTemplate &pool);
const AnimTemplateEntry *PickPoolEntry(const AnimTemplate &pool, PoolPickState &state);

/// Creates the link that fades an entry in over the previous one.
EnvelopeWeightModifier *MakeTransitionLink(const AnimTemplateEntry &entry, f32 fadeOutTime);
}
