#include "audio/sounds/sound_chunks.h"

#include "audio/sounds/play_sound.h"
#include "core/maths/curve.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
enum SampleVersion : u32
{
    kWithMarkers = 1,
    kWithComment = 2,
    kWithSpareFlag = 3, // and the next one
    kWithPlayLength = 4,
    kWithStreamed = 6,
    kSampleVersion = 6,
};

enum EventVersion : u32
{
    kOldestEvent = 8,
    kWithStimulus = 9,
    kWithEffectChain = 10,
    kWithEnvironmentFlag = 11,
    kWithFades = 12,
    kWithOverLimitRule = 13,
    kWithToolData = 14,
    kWithHash = 15,
    kWithIntro = 16,
    kWithMixerState = 17,
    kWithDistanceTable = 18,
    kWithoutSpareWords = 19,
    kWithOutputMode = 20,
    kWithFadeCurve = 21,
    kWithRepeatInterval = 22,
    kEventVersion = 22,
};
}

static NameHash ReadName(Stream &stream)
{
    char name[128];
    ReadStreamString(stream, name, sizeof(name));
    return HashName(name);
}

// Much in these chunks is for the sound designers' tools alone.
static void SkipStrings(Stream &stream, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        ReadStreamString(stream, nullptr, 0);
    }
}

void SkipSoundToolData(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        SkipStrings(stream, 2);
        SkipStreamBytes(stream, 16);
    }
}

static void WriteEmptyStrings(Stream &stream, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        WriteStreamString(stream, "");
    }
}

/// Gives the reader's use of the item up. The store gets it unless it is damaged.
static bool FinishItem(SoundItem &item, const Stream &stream)
{
    if (!stream.HasFailed())
    {
        StoreSoundItem(item);
    }
    RemoveSoundUser(&item);
    return !stream.HasFailed();
}

bool ReadSoundSampleChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version > kSampleVersion)
    {
        return false;
    }
    const NameHash name = ReadName(stream);
    if (ShareSoundSample(name))
    {
        return SkipChunk(stream);
    }
    SoundSample &sample = *new SoundSample;
    sample.mNameHash = name;
    sample.mWave = ReadStreamU32(stream);
    SkipStrings(stream, 1);
    SkipStreamBytes(stream, 4); // the volume stands twice, and the second one counts
    sample.mPitch = ReadStreamFiniteF32(stream);
    sample.mVolume = ReadStreamFiniteF32(stream);
    sample.mLoops = ReadStreamBool(stream);
    SkipStrings(stream, 2);
    if (version >= kWithMarkers)
    {
        SkipStreamBytes(stream, ReadStreamCount(stream, 8) * 8);
    }
    SkipStrings(stream, version >= kWithComment ? 1 : 0);
    SkipStreamBytes(stream, version == kWithSpareFlag || version == kWithPlayLength ? 1 : 0);
    if (version >= kWithPlayLength)
    {
        sample.mPlayLength = ReadStreamFiniteF32(stream);
    }
    if (version >= kWithStreamed)
    {
        sample.mStreamed = ReadStreamBool(stream);
    }
    return FinishItem(sample, stream);
}

void WriteSoundSampleChunk(Stream &stream, const char *name, const SoundSampleSettings &sample)
{
    BeginChunk(stream, ChunkCode("SDSM"), kSampleVersion, 0);
    WriteStreamString(stream, name);
    WriteStreamU32(stream, sample.mWave);
    WriteEmptyStrings(stream, 1);
    WriteStreamF32(stream, sample.mVolume);
    WriteStreamF32(stream, sample.mPitch);
    WriteStreamF32(stream, sample.mVolume);
    WriteStreamBool(stream, sample.mLoops);
    WriteEmptyStrings(stream, 2);
    WriteStreamU32(stream, 0); // markers
    WriteEmptyStrings(stream, 1);
    WriteStreamF32(stream, sample.mPlayLength);
    WriteStreamBool(stream, sample.mStreamed);
    EndChunk(stream);
}

static SoundRange ReadRange(Stream &stream)
{
    return {ReadStreamFiniteF32(stream), ReadStreamFiniteF32(stream)};
}

static void WriteRange(Stream &stream, const SoundRange &range)
{
    WriteStreamF32(stream, range.mMin);
    WriteStreamF32(stream, range.mMax);
}

/// Before kWithOutputMode, two of the flags and one word said how a sound reaches the speakers.
static void ConvertOldFlags(SoundEvent &event, u32 oldMode)
{
    const u32 old = event.mFlags;
    event.mFlags = (old & 0x1f) | (old >> 1 & 0xe0) | (old >> 2 & 0x300) | (oldMode == 1 ? 0u : kSoundNoNearFloor);
    if (oldMode == 0 || oldMode == 1 || oldMode == 4)
    {
        event.mPanMode = old & 0x20 ? VoicePanMode::Fixed : VoicePanMode::FromPosition;
    }
    else if (oldMode == 2 || oldMode == 3)
    {
        event.mOutputMode = VoiceOutputMode::DistanceOnly;
        event.mOnRearSpeakers = old & 0x200;
    }
}

/// Reads the fields from the volume to the distances.
static void ReadEventSound(SoundEvent &event, Stream &stream, u32 version)
{
    event.mVolume = ReadRange(stream);
    event.mPitch = ReadRange(stream);
    event.mDelay = ReadRange(stream);
    event.mPanX = ReadStreamFiniteF32(stream);
    event.mPanY = ReadStreamFiniteF32(stream);
    SkipStreamBytes(stream, version < kWithoutSpareWords ? 4 : 0);
    event.mSelection = ChildSelection(ReadStreamU32(stream));
    event.mFlags = ReadStreamU32(stream);
    event.mLooping = ReadStreamBool(stream);
    if (version < kWithOutputMode)
    {
        ConvertOldFlags(event, ReadStreamU32(stream));
    }
    event.mMinDistance = ReadStreamFiniteF32(stream);
    event.mMaxDistance = ReadStreamFiniteF32(stream);
    if (event.mOutputMode == VoiceOutputMode::DistanceOnly) // so far only an old one is: loud up to its edge
    {
        event.mMinDistance = std::max(event.mMaxDistance - 0.5f, event.mMinDistance);
    }
}

static void ReadEventChildren(SoundEvent &event, Stream &stream)
{
    const u32 count = ReadStreamCount(stream, 8);
    for (u32 i = 0; i < count; ++i)
    {
        const NameHash name = ReadStreamU32(stream);
        AddSoundEventChild(event, name, ReadStreamU32(stream) != 0);
    }
    if (event.mSelection == ChildSelection::AllDrifting)
    {
        event.mDriftInterval = ReadRange(stream);
        event.mDriftVolumeRamp = ReadRange(stream);
        event.mDriftPitchRamp = ReadRange(stream);
    }
}

/// Reads the fields from the category to the lifetime.
static void ReadEventLimits(SoundEvent &event, Stream &stream, u32 version)
{
    const NameHash category = ReadName(stream);
    event.mCategory = category != HashName("master") ? category : 0;
    SkipStrings(stream, 2);
    SkipStreamBytes(stream, 2);
    SkipStrings(stream, 1);
    event.mAudibleDistance = ReadStreamF32(stream);
    event.mInstanceLimit = ReadStreamU32(stream);
    SkipStreamBytes(stream, version < kWithoutSpareWords ? 4 : 0);
    event.mLimitKey = ReadStreamU32(stream);
    SkipStrings(stream, 1);
    event.mPlayChance = ReadStreamU8(stream);
    event.mLifetime = ReadRange(stream);
}

/// Converts a curve of old versions, whose x is a fraction of the maximum distance.
static void ReadOldDistanceTable(SoundEvent &event, Stream &stream)
{
    constexpr u32 kPoints = 8;
    FloatCurve curve;
    ReadCurve(curve, stream);
    for (u32 i = 0; i < kPoints; ++i)
    {
        const f32 x = curve.mRangeStart + f32(i) * (curve.mRangeEnd - curve.mRangeStart) / (kPoints - 1);
        AddCurvePoint(event.mDistanceTable, x * event.mMaxDistance, EvaluateCurve(curve, x));
    }
}

static void ReadOutputMode(SoundEvent &event, Stream &stream)
{
    event.mOutputMode = ReadStreamU32(stream) == 0 ? VoiceOutputMode::Panned : VoiceOutputMode::DistanceOnly;
    const u32 panMode = ReadStreamU32(stream);
    event.mPanMode = VoicePanMode(panMode <= u32(VoicePanMode::ListenerRelative) ? panMode : 0);
    event.mOnRearSpeakers = ReadStreamU32(stream) == 1;
}

/// Reads the fields that later versions have added, in their order.
static void ReadEventAdditions(SoundEvent &event, Stream &stream, u32 version)
{
    event.mStimulusKind = version >= kWithStimulus ? ReadStreamU32(stream) : 0;
    event.mEffectChain = version >= kWithEffectChain ? ReadStreamU32(stream) : 0;
    if (version < kWithEnvironmentFlag)
    {
        event.mFlags |= kSoundEnvironment;
    }
    if (version >= kWithFades)
    {
        event.mFadeInTime = ReadStreamFiniteF32(stream);
        event.mFadeOutTime = ReadStreamFiniteF32(stream);
    }
    if (version >= kWithOverLimitRule)
    {
        event.mOverLimitRule = OverLimitRule(ReadStreamU32(stream));
    }
    if (version >= kWithToolData)
    {
        SkipSoundToolData(stream);
    }
    if (version >= kWithIntro)
    {
        event.mIntroEvent = ReadStreamU32(stream);
        event.mOutroEvent = ReadStreamU32(stream);
    }
    event.mMixerState = version >= kWithMixerState ? ReadStreamU32(stream) : 0;
    if (event.mMixerState != 0)
    {
        event.mMixerStateTime = ReadStreamFiniteF32(stream);
    }
    if (version < kWithDistanceTable)
    {
        event.mFlags &= ~kSoundHasDistanceTable;
    }
    if (event.mFlags & kSoundHasDistanceTable)
    {
        version >= kWithFadeCurve ? ReadFadeCurve(event.mDistanceTable, stream) : ReadOldDistanceTable(event, stream);
    }
    if (version >= kWithOutputMode)
    {
        ReadOutputMode(event, stream);
    }
    event.mRepeatInterval = version >= kWithRepeatInterval ? ReadStreamFiniteF32(stream) : 0;
}

bool ReadSoundEventChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version < kOldestEvent || version > kEventVersion)
    {
        return false;
    }
    const NameHash hashOfText = ReadName(stream);
    const NameHash storedHash = version >= kWithHash ? ReadStreamU32(stream) : 0;
    const NameHash name = storedHash ? storedHash : hashOfText;
    if (ShareSoundEvent(name))
    {
        return SkipChunk(stream);
    }
    // It isn't found before it is complete, so it can't become its own child.
    SoundEvent &event = *new SoundEvent;
    event.mNameHash = name;
    ReadEventSound(event, stream, version);
    ReadEventChildren(event, stream);
    ReadEventLimits(event, stream, version);
    ReadEventAdditions(event, stream, version);
    return FinishItem(event, stream);
}

static void WriteEventSound(Stream &stream, const SoundEventData &data)
{
    const SoundEventSettings &event = data.mSettings;
    WriteRange(stream, event.mVolume);
    WriteRange(stream, event.mPitch);
    WriteRange(stream, event.mDelay);
    WriteStreamF32(stream, event.mPanX);
    WriteStreamF32(stream, event.mPanY);
    WriteStreamU32(stream, u32(event.mSelection));
    WriteStreamU32(
        stream, data.mDistanceTable ? event.mFlags | kSoundHasDistanceTable : event.mFlags & ~kSoundHasDistanceTable);
    WriteStreamBool(stream, event.mLooping);
    WriteStreamF32(stream, event.mMinDistance);
    WriteStreamF32(stream, event.mMaxDistance);
}

static void WriteEventChildren(Stream &stream, const SoundEventData &data)
{
    WriteStreamU32(stream, data.mChildren.mCount);
    for (const SoundChild &child : data.mChildren)
    {
        WriteStreamU32(stream, child.mName);
        WriteStreamU32(stream, child.mIsEvent);
    }
    if (data.mSettings.mSelection == ChildSelection::AllDrifting)
    {
        WriteRange(stream, data.mSettings.mDriftInterval);
        WriteRange(stream, data.mSettings.mDriftVolumeRamp);
        WriteRange(stream, data.mSettings.mDriftPitchRamp);
    }
}

static void WriteEventLimits(Stream &stream, const SoundEventData &data)
{
    const SoundEventSettings &event = data.mSettings;
    WriteStreamString(stream, data.mCategory);
    WriteEmptyStrings(stream, 2);
    WriteStreamU16(stream, 0);
    WriteEmptyStrings(stream, 1);
    WriteStreamF32(stream, event.mAudibleDistance);
    WriteStreamU32(stream, event.mInstanceLimit);
    WriteStreamU32(stream, event.mLimitKey);
    WriteEmptyStrings(stream, 1);
    WriteStreamU8(stream, event.mPlayChance);
    WriteRange(stream, event.mLifetime);
}

static void WriteEventAdditions(Stream &stream, const SoundEventData &data)
{
    const SoundEventSettings &event = data.mSettings;
    WriteStreamU32(stream, event.mStimulusKind);
    WriteStreamU32(stream, event.mEffectChain);
    WriteStreamF32(stream, event.mFadeInTime);
    WriteStreamF32(stream, event.mFadeOutTime);
    WriteStreamU32(stream, u32(event.mOverLimitRule));
    WriteStreamU32(stream, 0); // no data of tools
    WriteStreamU32(stream, event.mIntroEvent);
    WriteStreamU32(stream, event.mOutroEvent);
    WriteStreamU32(stream, event.mMixerState);
    if (event.mMixerState != 0)
    {
        WriteStreamF32(stream, event.mMixerStateTime);
    }
    if (data.mDistanceTable)
    {
        WriteFadeCurve(*data.mDistanceTable, stream);
    }
    WriteStreamU32(stream, u32(event.mOutputMode));
    WriteStreamU32(stream, u32(event.mPanMode));
    WriteStreamU32(stream, event.mOnRearSpeakers);
    WriteStreamF32(stream, event.mRepeatInterval);
}

void WriteSoundEventChunk(Stream &stream, const SoundEventData &event)
{
    BeginChunk(stream, ChunkCode("SDEV"), kEventVersion, 0);
    WriteStreamString(stream, event.mName);
    WriteStreamU32(stream, HashName(event.mName));
    WriteEventSound(stream, event);
    WriteEventChildren(stream, event);
    WriteEventLimits(stream, event);
    WriteEventAdditions(stream, event);
    EndChunk(stream);
}

bool ReadSoundEventAliasChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0)
    {
        return false;
    }
    SkipStrings(stream, 1);
    const NameHash alias = ReadStreamU32(stream);
    const NameHash target = ReadStreamU32(stream);
    if (!stream.HasFailed())
    {
        AliasSoundEvent(alias, target);
    }
    return !stream.HasFailed();
}

void WriteSoundEventAliasChunk(Stream &stream, const char *alias, NameHash target)
{
    BeginChunk(stream, ChunkCode("SDMA"), 0, 0);
    WriteStreamString(stream, alias);
    WriteStreamU32(stream, HashName(alias));
    WriteStreamU32(stream, target);
    EndChunk(stream);
}

bool ReadDefaultSoundLimitChunk(const ChunkHeader &header, Stream &stream)
{
    u32 limit;
    if (header.mVersion > 0 || !ReadStreamBytes(stream, sizeof(limit), &limit))
    {
        return false;
    }
    SetDefaultSoundLimit(limit);
    return true;
}

void WriteDefaultSoundLimitChunk(Stream &stream, u32 limit)
{
    BeginChunk(stream, ChunkCode("SDGS"), 0, 0);
    WriteStreamU32(stream, limit);
    EndChunk(stream);
}

void RegisterSoundReaders()
{
    SetChunkReader(ChunkCode("SDSM"), ReadSoundSampleChunk);
    SetChunkReader(ChunkCode("SDEV"), ReadSoundEventChunk);
    SetChunkReader(ChunkCode("SDMA"), ReadSoundEventAliasChunk);
    SetChunkReader(ChunkCode("SDGS"), ReadDefaultSoundLimitChunk);
}
}
