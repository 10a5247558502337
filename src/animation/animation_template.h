#pragma once

// Pieces of animation that data describes: a sequence of clips, or a pool from which one is picked now and then. Each
// clip is named, or chosen by tags, so that one template serves many characters.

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
        LastsSeconds = 0x8, // mRepeat is a time, else a number of rounds
        Mirrored = 0x20,
        NamesClip = 0x40, // else its tags choose one
        MovesRoot = 0x80,
    };

    /// How it follows the entry before it. Stored numbers.
    enum class Transition : u32
    {
        Cut,
        Waits, // stands at its start while it fades in
        CrossFade,
        Scaled, // up to a part, drawn anew each time
    };

    u32 mFlags = MovesRoot;
    f32 mRepeat = 0; // rounds or seconds of a loop; 0: no end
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

/// A further template that plays on top: a pool.
struct AnimTemplateLink
{
    u32 mTemplate = kNoTemplate; // else its tags choose one
    DynamicArray<Tag> mTags{};
};

struct AnimTemplate
{
    /// Stored numbers.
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
    AnimTemplateEntry *mExitEntry = nullptr; // owned; played when it is broken off
    NameHash mBlueprint = 0;                 // further data

    // Of pools.
    f32 mDelayMin = 10, mDelayMax = 30; // seconds between two picks
    PickMode mPickMode = PickMode::ByWeight;
    bool mIsDistanceLimited = false;
    f32 mFadeNear = 58.90486f, mFadeFar = 70.685832f; // metres, by the field of view
};

/// The "AXAT" chunk.
void WriteAnimTemplates(Stream &stream, Span<const AnimTemplate *const> templates);

/// A start-up step.
void RegisterAnimTemplates();
/// A step of shut-down.
void ClearAnimTemplates();

/// Takes it over. False when its id is taken; it is deleted then.
bool RegisterAnimTemplate(AnimTemplate *animTemplate);
/// Null when there is none.
const AnimTemplate *FindAnimationTemplate(u32 id);

TagIndex &GetTemplateTagIndex();

/// What a character brings into the choice: its stance, its weapon.
using TagList = TagQuery;

/// 0 when none fits, or more than one.
NameHash ResolveEntryClip(const AnimTemplateEntry &entry, const TagList &tags);
u32 ResolveLayerTemplate(const AnimTemplate &animTemplate, u32 layer, const TagList &tags);

/// Seconds. 1e30 without an end, 0 without a clip.
f32 GetTemplateDuration(const AnimTemplate &animTemplate, const TagList &tags);
/// What plays after a time, and how long it has. Null when nothing does.
const AnimTemplateEntry *TemplateEntryAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags,
                                         f32 &outTimeInEntry);
/// Where it will have carried the root after a time, 1e30 for its end. False when it has no end and that was asked.
bool TemplateRootTransformAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags, BoneTransform &outPlace);

/// Where a user stands in a pool.
struct PoolPickState
{
    i32 mLast = -1;
    ShuffledIndexSequence mSequence;
};
PoolPickState MakePoolPickState(const AnimTemplate &pool);
const AnimTemplateEntry *PickPoolEntry(const AnimTemplate &pool, PoolPickState &state);

/// The link with which an entry follows another.
EnvelopeWeightModifier *MakeTransitionLink(const AnimTemplateEntry &entry, f32 fadeOutTime);
}
