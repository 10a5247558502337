#include "audio/sounds/sound_nodes.h"

#include "audio/engine/sound_voice.h"
#include "audio/mixer/categories.h"
#include "audio/sounds/sound_events.h"
#include "audio/space/listeners.h"
#include "core/maths/easing.h"
#include "core/memory/index_pool.h"

#include <algorithm>

namespace Kovra
{
enum class SoundNodeState : u8
{
    Delay,
    FadeIn,
    Play,
    FadeOut,
    Done,
};

/// The way of a volume or pitch to the value that was drawn for it last.
struct SoundDrift
{
    f32 mTarget = 0;
    f32 mRate = 0;  // per second
    f32 mTimer = 0; // until the next draw
};

struct SoundNode
{
    SoundTree *mTree = nullptr;
    SoundEvent *mEvent = nullptr; // whose child it plays
    u32 mChildIndex = 0;          // of All and Sequence
    SoundPlayParams mInherited;   // from above
    SoundPlayParams mParams;      // with the event's own draws
    SoundNodeState mState = SoundNodeState::Done;

    // Seconds.
    f32 mDelayLeft = 0;
    f32 mLifetimeLeft = 0; // over all restarts, if the event has a lifetime
    f32 mLengthLeft = 0;   // if the sample has a play length
    f32 mFadeTime = 0;
    f32 mFadeProgress = 0; // 0 is silent, mFadeTime fully heard

    // When the child is an event.
    SoundBranches mChildren;

    // When it is a sample.
    const SoundSample *mSample = nullptr;
    VoiceHandle mVoice = kNoVoice;
    f32 mVolume = 0;
    f32 mPitch = 0;
    Vector3 mDirection; // for VoicePanMode::ListenerRelative; the same over all restarts
    SoundDrift mVolumeDrift, mPitchDrift;
};

static constexpr f32 kSpeedOfSound = 340; // units per second

static SoundNode sNodes[kSoundNodeCount];
static IndexStack sTakenNodes(kSoundNodeCount);

static void StartSoundNode(SoundNode &node, SoundItem *child);

static bool PlaysAllChildren(const SoundEvent &event)
{
    return event.mSelection == ChildSelection::All || event.mSelection == ChildSelection::AllDrifting;
}

static bool HasLifetime(const SoundNode &node)
{
    return node.mEvent->mLifetime.mMax != 0;
}

static bool IsLifetimeOver(const SoundNode &node)
{
    return HasLifetime(node) && node.mLifetimeLeft <= 0;
}

/// Returns the volume factor of the fade, 0 to 1.
static f32 GetFadeFactor(const SoundNode &node)
{
    const bool isFading = node.mState == SoundNodeState::FadeIn || node.mState == SoundNodeState::FadeOut;
    return isFading ? node.mFadeProgress / node.mFadeTime : 1;
}

static void ApplyVolume(const SoundNode &node, SoundVoice &voice)
{
    const f32 ofTree = node.mTree->mFadeLevel * node.mTree->mVolume;
    voice.SetVoiceVolume(GetCategoryVolume(node.mParams.mCategory) * ofTree * node.mVolume * GetFadeFactor(node));
}

/// Applies everything that may change while the voice plays, except its position.
static void ApplySoundNodeParams(const SoundNode &node)
{
    if (SoundVoice *voice = GetSoundVoice(node.mVoice))
    {
        const SoundCategory *category = node.mParams.mCategory;
        const u32 options = node.mParams.mOptions;
        ApplyVolume(node, *voice);
        voice->SetVoicePitch(node.mTree->mPitch * node.mPitch);
        voice->SetFollowsTimeScale(!CategoryIgnoresTimeScale(category));
        voice->SetReverbSend(options & kSoundReverb ? GetCategoryReverbSend(category) : 0);
        voice->SetEnvironmentSend(options & kSoundEnvironment ? GetCategoryEnvironmentSend(category) : 0);
    }
}

static void SetVoiceOptions(SoundVoice &voice, const SoundPlayParams &params, bool hasFilter)
{
    const SoundCategory *category = params.mCategory;
    const u32 options = params.mOptions;
    voice.SetDopplerEnabled(options & kSoundDoppler && CategoryAllowsDoppler(category));
    voice.SetDistanceFilterEnabled(hasFilter && options & kSoundDistanceFilter &&
                                   CategoryAllowsDistanceFilter(category));
    voice.SetOcclusionEnabled(hasFilter && options & kSoundOcclusion && CategoryAllowsOcclusion(category));
    voice.mKeyRouted = options & kSoundDucksOthers && TopMixerStateUsesDucking();
    voice.mNearFloorEnabled = !(options & kSoundNoNearFloor);
}

static void SetVoiceRegion(SoundVoice &voice, const SoundRegion &region)
{
    if (region.mIsBox)
    {
        voice.SetVoiceBox(region.mInnerHalfExtents, region.mOuterHalfExtents, region.mRotation);
    }
    else
    {
        voice.SetVoiceRange(region.mMinDistance, region.mMaxDistance);
    }
    voice.SetZoneShapeSet(region.mZoneShapes);
    voice.SetZoneInvert(region.mZoneInverted);
    voice.SetZoneFadeDistance(region.mZoneFadeDistance);
}

static void PlaceVoice(SoundVoice &voice, const SoundNode &node)
{
    const SoundTree &tree = *node.mTree;
    const SoundEvent &event = *node.mEvent;
    if (tree.mPositioned)
    {
        voice.mPositioned = true;
        voice.mEmitter = tree.mOwner;
        voice.mDistanceTable = event.mFlags & kSoundHasDistanceTable ? &event.mDistanceTable : nullptr;
        voice.SetVoicePosition(tree.mPosition);
        tree.mHasRegion ? SetVoiceRegion(voice, tree.mRegion)
                        : voice.SetVoiceRange(event.mMinDistance, event.mMaxDistance);
    }
    voice.mOutputMode = event.mOutputMode;
    if (event.mOutputMode == VoiceOutputMode::DistanceOnly)
    {
        voice.SetRearLevel(event.mOnRearSpeakers);
    }
    else if (event.mPanMode == VoicePanMode::Fixed)
    {
        voice.ApplyFixedPan(event.mPanX, event.mPanY);
    }
    else
    {
        voice.SetListenerOffset(node.mDirection);
        voice.SetPanMode(event.mPanMode);
    }
}

static void StartSoundNodeVoice(SoundNode &node, bool fadesIn)
{
    node.mFadeTime = fadesIn ? node.mEvent->mFadeInTime : 0;
    node.mFadeProgress = 0;
    node.mState = node.mFadeTime > 0 ? SoundNodeState::FadeIn : SoundNodeState::Play;
    ApplySoundNodeParams(node);
    if (SoundVoice *voice = GetSoundVoice(node.mVoice))
    {
        voice->Play();
    }
}

/// Leaves the node done if there is no free voice.
static void CreateLeafVoice(SoundNode &node, const SoundSample &sample)
{
    const SoundEvent &event = *node.mEvent;
    const bool hasFilter = event.mOutputMode == VoiceOutputMode::Panned;
    node.mVoice = sample.mStreamed ? CreateStreamedVoice(sample.mWave, hasFilter, false, 0, event.mEffectChain)
                                   : CreateBufferedVoice(sample.mWave, hasFilter, false, event.mEffectChain);
    SoundVoice *voice = GetSoundVoice(node.mVoice);
    if (!voice)
    {
        return;
    }
    SetVoiceOptions(*voice, node.mParams, hasFilter);
    PlaceVoice(*voice, node);

    const bool isFirst = node.mSample == nullptr;
    node.mSample = &sample;
    node.mLengthLeft = sample.mPlayLength;
    if (isFirst || event.mSelection != ChildSelection::AllDrifting) // a drift goes on over restarts
    {
        node.mVolume = node.mVolumeDrift.mTarget = node.mParams.mVolume * sample.mVolume;
        node.mPitch = node.mPitchDrift.mTarget = node.mParams.mPitch * sample.mPitch;
    }
    node.mDelayLeft = node.mParams.mDelay;
    if (node.mDelayLeft != 0)
    {
        node.mState = SoundNodeState::Delay;
        return;
    }
    // After a sample that was played to its end, the next one doesn't fade in again.
    StartSoundNodeVoice(node, isFirst || node.mFadeTime != 0);
}

/// Returns how many seconds the sound takes to reach the listener.
static f32 GetTravelTime(const Vector3 &position)
{
    for (u32 i = 0; i < kListenerCount; ++i)
    {
        if (IsListenerActive(i))
        {
            Vector3 listener;
            GetListenerTransform(&listener, nullptr, i);
            return Length3(position - listener) / kSpeedOfSound;
        }
    }
    return 0;
}

/// Draws the node's parameters, and a child unless the node has its own.
static void StartWithNewDraws(SoundNode &node)
{
    SoundEvent &event = *node.mEvent;
    node.mParams = node.mInherited;
    FillSoundPlayParams(event, node.mParams);
    if (event.mFlags & kSoundDistanceDelay && node.mTree->mPositioned)
    {
        node.mParams.mDelay += GetTravelTime(node.mTree->mPosition);
    }
    if (PlaysAllChildren(event))
    {
        return StartSoundNode(node, GetSoundEventChild(event, node.mChildIndex));
    }
    node.mChildIndex = 0;
    StartSoundNode(node, ChooseSoundEventChild(event));
}

/// Returns null if the pool is empty.
static SoundNode *TakeSoundNode(SoundTree &tree, SoundEvent &event)
{
    const i32 index = sTakenNodes.Take();
    if (index == kNoIndex)
    {
        return nullptr;
    }
    SoundNode &node = sNodes[index] = {.mTree = &tree, .mEvent = &event};
    if (HasLifetime(node))
    {
        node.mLifetimeLeft = event.mLifetime.Draw();
    }
    if (event.mPanMode == VoicePanMode::ListenerRelative)
    {
        node.mDirection = RandomUnitVector();
    }
    return &node;
}

static void StartBranches(SoundBranches &branches, SoundTree &tree, SoundEvent &event, const SoundPlayParams &above)
{
    const bool playsAll = PlaysAllChildren(event);
    const u32 count = std::min(event.mChildren.GetCount(), playsAll ? kMostSoundBranches : 1);
    while (branches.mCount < count)
    {
        SoundNode *node = TakeSoundNode(tree, event);
        if (!node)
        {
            return;
        }
        node->mChildIndex = branches.mCount;
        node->mInherited = playsAll ? SoundPlayParams() : above; // layers are tuned by their own event alone
        branches.mNodes[branches.mCount++] = node;
        StartWithNewDraws(*node);
    }
}

/// Call it only for a node that is done.
static void StartSoundNode(SoundNode &node, SoundItem *child)
{
    if (child->mIsLeaf)
    {
        return CreateLeafVoice(node, static_cast<const SoundSample &>(*child));
    }
    node.mState = SoundNodeState::Play;
    StartBranches(node.mChildren, *node.mTree, static_cast<SoundEvent &>(*child), node.mParams);
}

static void ReleaseBranches(SoundBranches &branches);

/// Releases what the node plays. The node itself stays in its tree.
static void ReleaseSoundNode(SoundNode &node)
{
    ReleaseBranches(node.mChildren);
    ReleaseVoice(std::exchange(node.mVoice, kNoVoice));
    node.mState = SoundNodeState::Done;
}

static void ReleaseBranches(SoundBranches &branches)
{
    for (SoundNode *node : branches)
    {
        ReleaseSoundNode(*node);
        sTakenNodes.Release(i32(node - sNodes));
    }
    branches.mCount = 0;
}

/// Releases its child, and starts what comes after it.
static void OnSoundNodeEnded(SoundNode &node)
{
    ReleaseSoundNode(node);
    const SoundEvent &event = *node.mEvent;
    if (IsLifetimeOver(node))
    {
        return;
    }
    if (event.mSelection == ChildSelection::Sequence && node.mChildIndex + 1 < event.mChildren.GetCount())
    {
        StartSoundNode(node, GetSoundEventChild(event, ++node.mChildIndex));
    }
    else if (event.mFlags & kSoundRestarts)
    {
        StartWithNewDraws(node);
    }
}

/// Fades out from the present volume.
static void BeginFadeOut(SoundNode &node)
{
    const f32 factor = node.mState == SoundNodeState::Delay ? 0 : GetFadeFactor(node);
    node.mState = SoundNodeState::FadeOut;
    node.mFadeTime = node.mEvent->mFadeOutTime;
    node.mFadeProgress = node.mFadeTime * factor;
    if (node.mFadeProgress <= 0)
    {
        OnSoundNodeEnded(node);
    }
}

/// Moves the value towards random targets. scale: factor of the targets from `range`. ramp: how much of the interval
/// the movement takes.
static void Drift(f32 &value, SoundDrift &drift, const SoundEvent &event, const SoundRange &range, f32 scale,
                  const SoundRange &ramp, f32 seconds)
{
    drift.mTimer -= seconds;
    if (drift.mTimer >= 0)
    {
        value = MoveTowards(value, drift.mTarget, drift.mRate * seconds);
        return;
    }
    const f32 from = std::exchange(drift.mTarget, range.Draw() * scale);
    drift.mTimer = event.mDriftInterval.Draw();
    const f32 rampSeconds = ramp.Draw() * drift.mTimer;
    value = rampSeconds > 0 ? from : drift.mTarget;
    drift.mRate = rampSeconds > 0 ? __builtin_fabsf(drift.mTarget - from) / rampSeconds : 0;
}

static void DriftLeaf(SoundNode &node, f32 seconds)
{
    const SoundEvent &event = *node.mEvent;
    const f32 volume = node.mInherited.mVolume * node.mSample->mVolume;
    const f32 pitch = node.mInherited.mPitch * node.mSample->mPitch;
    Drift(node.mVolume, node.mVolumeDrift, event, event.mVolume, volume, event.mDriftVolumeRamp, seconds);
    Drift(node.mPitch, node.mPitchDrift, event, event.mPitch, pitch, event.mDriftPitchRamp, seconds);
}

static bool IsLeafSounding(const SoundNode &node)
{
    const SoundVoice *voice = GetSoundVoice(node.mVoice);
    return voice && (node.mSample->mLoops || voice->IsPlaying());
}

static void UpdatePlayingNode(SoundNode &node, bool areChildrenPlaying, f32 realSeconds)
{
    const bool hasLength = // which counts from when it is fully heard
        node.mVoice != kNoVoice && node.mSample->mPlayLength != 0 && node.mState == SoundNodeState::Play;
    if (hasLength && (node.mLengthLeft -= realSeconds) <= 0)
    {
        BeginFadeOut(node);
    }
    else if (!areChildrenPlaying && !IsLeafSounding(node))
    {
        OnSoundNodeEnded(node);
    }
}

static bool UpdateBranches(const SoundBranches &branches, const SoundStep &step);

static void UpdateSoundNode(SoundNode &node, const SoundStep &step)
{
    const bool areChildrenPlaying = UpdateBranches(node.mChildren, step);
    node.mLifetimeLeft -= step.mRealSeconds;
    if (IsLifetimeOver(node) && node.mState != SoundNodeState::FadeOut)
    {
        BeginFadeOut(node);
    }

    const f32 seconds = CategoryIgnoresTimeScale(node.mParams.mCategory) ? step.mRealSeconds : step.mGameSeconds;
    const bool wasSteady = node.mState == SoundNodeState::Play;
    if (node.mState == SoundNodeState::FadeIn && (node.mFadeProgress += seconds) >= node.mFadeTime)
    {
        node.mState = SoundNodeState::Play;
        node.mFadeTime = 0;
    }
    switch (node.mState)
    {
    case SoundNodeState::Delay:
        if ((node.mDelayLeft -= seconds) <= 0)
        {
            StartSoundNodeVoice(node, true);
        }
        return;
    case SoundNodeState::FadeIn:
    case SoundNodeState::Play:
        UpdatePlayingNode(node, areChildrenPlaying, step.mRealSeconds);
        break;
    case SoundNodeState::FadeOut:
        if ((node.mFadeProgress -= seconds) <= 0)
        {
            OnSoundNodeEnded(node);
        }
        break;
    case SoundNodeState::Done:
        return;
    }

    const bool drifts = node.mVoice != kNoVoice && node.mEvent->mSelection == ChildSelection::AllDrifting;
    if (drifts)
    {
        DriftLeaf(node, seconds);
    }
    if (drifts || !wasSteady || step.mMixerChanged)
    {
        ApplySoundNodeParams(node);
    }
}

/// Returns true if any branch is still playing.
static bool UpdateBranches(const SoundBranches &branches, const SoundStep &step)
{
    bool isPlaying = false;
    for (SoundNode *node : branches)
    {
        if (node->mState != SoundNodeState::Done)
        {
            UpdateSoundNode(*node, step);
            isPlaying |= node->mState != SoundNodeState::Done;
        }
    }
    return isPlaying;
}

static void ForEachVoice(const SoundBranches &branches, void (*apply)(const SoundNode &node, SoundVoice &voice))
{
    for (const SoundNode *node : branches)
    {
        ForEachVoice(node->mChildren, apply);
        if (SoundVoice *voice = GetSoundVoice(node->mVoice))
        {
            apply(*node, *voice);
        }
    }
}

void BeginSoundNodes(SoundTree &tree)
{
    StartBranches(tree.mTop, tree, *tree.mEvent, {});
}

bool UpdateSoundNodes(SoundTree &tree, const SoundStep &step)
{
    return UpdateBranches(tree.mTop, step);
}

void ReleaseSoundNodes(SoundTree &tree)
{
    ReleaseBranches(tree.mTop);
}

void ApplySoundVolume(const SoundTree &tree)
{
    ForEachVoice(tree.mTop, ApplyVolume);
}

void ApplySoundPitch(const SoundTree &tree)
{
    ForEachVoice(tree.mTop,
                 [](const SoundNode &node, SoundVoice &voice)
                 { voice.SetVoicePitch(node.mTree->mPitch * node.mPitch); });
}

void ApplySoundPosition(const SoundTree &tree)
{
    if (tree.mPositioned)
    {
        ForEachVoice(tree.mTop,
                     [](const SoundNode &node, SoundVoice &voice) { voice.SetVoicePosition(node.mTree->mPosition); });
    }
}

u32 GetSoundNodeCount()
{
    return sTakenNodes.GetCount();
}
}
