#include "audio/sounds/sound_chunks.h"

#include "audio/sounds/play_sound.h"
#include "core/maths/curve.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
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

void SkipSoundToolData(RecordFields &fields)
{
    if (fields.Value(0u) != 0)
    {
        fields.UnusedTexts(2);
        fields.Unused(16);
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

static void TransferSample(RecordFields &fields, u32 version, const SoundSampleSettings &sample)
{
    fields(sample.mWave);
    fields.UnusedTexts(1);
    fields.Value(sample.mVolume); // stands twice, and the second one counts
    fields(sample.mPitch, sample.mVolume, sample.mLoops);
    fields.UnusedTexts(2);
    fields.Unused(version >= kWithMarkers ? fields.Count(0, 8) * 8 : 0);
    fields.UnusedTexts(version >= kWithComment ? 1 : 0);
    fields.Unused(version == kWithSpareFlag || version == kWithPlayLength ? 1 : 0);
    fields.If(version >= kWithPlayLength, sample.mPlayLength);
    fields.If(version >= kWithStreamed, sample.mStreamed);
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
    RecordFields fields(stream, true);
    TransferSample(fields, version, sample);
    return FinishItem(sample, stream);
}

void WriteSoundSampleChunk(Stream &stream, const char *name, const SoundSampleSettings &sample)
{
    BeginChunk(stream, ChunkCode("SDSM"), kSampleVersion, 0);
    WriteStreamString(stream, name);
    RecordFields fields(stream, false);
    TransferSample(fields, kSampleVersion, sample);
    EndChunk(stream);
}

static void TransferFields(RecordFields &fields, const SoundRange &range)
{
    fields(range.mMin, range.mMax);
}

/// Before kWithOutputMode, two of the flags and one word said how a sound reaches the speakers.
static void ConvertOldFlags(SoundEventSettings &event, u32 oldMode)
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

/// Transfers the fields from the volume to the distances.
static void TransferSound(RecordFields &fields, u32 version, const SoundEventSettings &event)
{
    fields(event.mVolume, event.mPitch, event.mDelay, event.mPanX, event.mPanY);
    fields.Unused(version < kWithoutSpareWords ? 4 : 0);
    fields(event.mSelection, event.mFlags, event.mLooping);
    if (version < kWithOutputMode)
    {
        ConvertOldFlags(fields.Edit(event), fields.Value(0u));
    }
    fields(event.mMinDistance, event.mMaxDistance);
    if (event.mOutputMode == VoiceOutputMode::DistanceOnly) // so far only an old one is: loud up to its edge
    {
        fields.Set(event.mMinDistance, std::max(event.mMaxDistance - 0.5f, event.mMinDistance));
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
}

static void TransferDrift(RecordFields &fields, const SoundEventSettings &event)
{
    if (event.mSelection == ChildSelection::AllDrifting)
    {
        fields(event.mDriftInterval, event.mDriftVolumeRamp, event.mDriftPitchRamp);
    }
}

/// Transfers the fields from the audible distance to the lifetime.
static void TransferLimits(RecordFields &fields, u32 version, const SoundEventSettings &event)
{
    fields.UnusedTexts(2);
    fields.Unused(2);
    fields.UnusedTexts(1);
    fields(event.mAudibleDistance, event.mInstanceLimit);
    fields.Unused(version < kWithoutSpareWords ? 4 : 0);
    fields(event.mLimitKey);
    fields.UnusedTexts(1);
    fields(event.mPlayChance, event.mLifetime);
}

/// Converts a curve of old versions, whose x is a fraction of the maximum distance.
static void ReadOldDistanceTable(FadeCurve &table, f32 maxDistance, Stream &stream)
{
    constexpr u32 kPoints = 8;
    FloatCurve curve;
    ReadCurve(curve, stream);
    for (u32 i = 0; i < kPoints; ++i)
    {
        const f32 x = curve.mRangeStart + f32(i) * (curve.mRangeEnd - curve.mRangeStart) / (kPoints - 1);
        AddCurvePoint(table, x * maxDistance, EvaluateCurve(curve, x));
    }
}

static void TransferOutputMode(RecordFields &fields, const SoundEventSettings &event)
{
    const u32 output = fields.Value(u32(event.mOutputMode));
    const u32 panMode = fields.Value(u32(event.mPanMode));
    const u32 speakers = fields.Value(u32(event.mOnRearSpeakers));
    fields.Set(event.mOutputMode, output == 0 ? VoiceOutputMode::Panned : VoiceOutputMode::DistanceOnly);
    fields.Set(event.mPanMode, VoicePanMode(panMode <= u32(VoicePanMode::ListenerRelative) ? panMode : 0));
    fields.Set(event.mOnRearSpeakers, speakers == 1);
}

/// Transfers the fields that later versions have added, in their order. table: the curve for kSoundHasDistanceTable.
static void TransferAdditions(RecordFields &fields, u32 version, const SoundEventSettings &event,
                              const FadeCurve *table)
{
    fields.If(version >= kWithStimulus, event.mStimulusKind);
    fields.If(version >= kWithEffectChain, event.mEffectChain);
    fields.Set(event.mFlags, version < kWithEnvironmentFlag ? event.mFlags | kSoundEnvironment : event.mFlags);
    fields.If(version >= kWithFades, event.mFadeInTime, event.mFadeOutTime);
    fields.If(version >= kWithOverLimitRule, event.mOverLimitRule);
    if (version >= kWithToolData)
    {
        SkipSoundToolData(fields);
    }
    fields.If(version >= kWithIntro, event.mIntroEvent, event.mOutroEvent);
    fields.If(version >= kWithMixerState, event.mMixerState);
    fields.If(event.mMixerState != 0, event.mMixerStateTime);
    fields.Set(event.mFlags, version < kWithDistanceTable ? event.mFlags & ~kSoundHasDistanceTable : event.mFlags);
    if (event.mFlags & kSoundHasDistanceTable)
    {
        version >= kWithFadeCurve ? fields(*table)
                                  : ReadOldDistanceTable(fields.Edit(*table), event.mMaxDistance, fields.GetStream());
    }
    if (version >= kWithOutputMode)
    {
        TransferOutputMode(fields, event);
    }
    fields.If(version >= kWithRepeatInterval, event.mRepeatInterval);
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
    RecordFields fields(stream, true);
    TransferSound(fields, version, event);
    ReadEventChildren(event, stream);
    TransferDrift(fields, event);
    const NameHash category = ReadName(stream);
    event.mCategory = category != HashName("master") ? category : 0;
    TransferLimits(fields, version, event);
    TransferAdditions(fields, version, event, &event.mDistanceTable);
    return FinishItem(event, stream);
}

static void WriteEventChildren(Stream &stream, Span<const SoundChild> children)
{
    WriteStreamU32(stream, children.mCount);
    for (const SoundChild &child : children)
    {
        WriteStreamU32(stream, child.mName);
        WriteStreamU32(stream, child.mIsEvent);
    }
}

void WriteSoundEventChunk(Stream &stream, const SoundEventData &event)
{
    BeginChunk(stream, ChunkCode("SDEV"), kEventVersion, 0);
    WriteStreamString(stream, event.mName);
    WriteStreamU32(stream, HashName(event.mName));
    SoundEventSettings settings = event.mSettings;
    settings.mFlags &= ~kSoundHasDistanceTable;
    settings.mFlags |= event.mDistanceTable ? u32(kSoundHasDistanceTable) : 0;
    RecordFields fields(stream, false);
    TransferSound(fields, kEventVersion, settings);
    WriteEventChildren(stream, event.mChildren);
    TransferDrift(fields, settings);
    WriteStreamString(stream, event.mCategory);
    TransferLimits(fields, kEventVersion, settings);
    TransferAdditions(fields, kEventVersion, settings, event.mDistanceTable);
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
