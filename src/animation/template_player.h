#pragma once

#include "animation/animation_template.h"

namespace Kovra
{
/// Plays a template on a model: its sequence of entries, and on top of it occasional picks from its pools. The caller
/// passes in the clock, so that all machines show the same.
class TemplateLayerPlayer
{
public:
    explicit TemplateLayerPlayer(AnimationTree &tree) : mTree(tree) {}
    ~TemplateLayerPlayer() { FadeOutAllLayers(0); }
    TemplateLayerPlayer(const TemplateLayerPlayer &) = delete;
    TemplateLayerPlayer &operator=(const TemplateLayerPlayer &) = delete;

    /// Plays a template from a time of the clock. kNoTemplate fades out the current one.
    void Schedule(u32 animTemplate, f32 startTime);
    /// Once a frame. Times are in seconds.
    void Update(const TagList &tags, f32 clock, f32 dt);
    void FadeOutAllLayers(f32 time);

    bool IsPlaying() const { return mTemplate != nullptr; }
    u32 GetTemplateId() const { return mTemplateId; }
    const AnimTemplate *GetTemplate() const { return mTemplate; }
    /// Returns the ClipTag bits of all clips that it plays.
    u32 GetEventTags() const;

    u32 mPriority = 0x3400;  // of its nodes under the tree's root
    bool mEndsByTag = false; // the exit entry plays only while a clip has ClipTag::TemplateMayEnd

private:
    struct Layer
    {
        const AnimTemplate *mPool = nullptr;
        PoolPickState mPickState;
        const AnimTemplateEntry *mEntry = nullptr;
        f32 mDelay = 0;     // seconds until the next pick
        f32 mRemaining = 0; // of the current pick
        u32 mNode = 0;
    };

    void ApplySchedule(const TagList &tags);
    void UpdateSequence(const TagList &tags, f32 time);
    void UpdateLayer(u32 index, const TagList &tags, f32 dt);
    void PlayPick(Layer &layer, const TagList &tags);
    void FadeOut(u32 &node, const AnimTemplateEntry *entry, f32 time);
    u32 PlayEntry(const AnimTemplateEntry &entry, NameHash clip, EnvelopeWeightModifier *link, u32 flags, f32 position,
                  bool isPick = false);

    AnimationTree &mTree;
    bool mIsScheduled = false;
    u32 mScheduledId = kNoTemplate;
    f32 mScheduledTime = 0;

    u32 mTemplateId = kNoTemplate;
    const AnimTemplate *mTemplate = nullptr;
    f32 mStartTime = 0;
    const AnimTemplateEntry *mMainEntry = nullptr;
    u32 mMainNode = 0;
    u32 mOldNode = 0; // node of the previous entry, until the new one has faded in
    DynamicArray<Layer> mLayers;
};
}
