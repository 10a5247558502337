#include "audio/mixer/mixer_data.h"

#include "audio/engine/audio_engine.h"
#include "audio/mixer/mixer.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "entity/messages/system_messages.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

#include <strings.h>

namespace Kovra
{
namespace
{
enum MixerVersion : u32
{
    kWithTimeScale = 1,
    kWithStateTimes = 2,
    kWithReverbSend = 3,
    kWithDoppler = 4,
    kWithSpareSetting = 5, // this one alone
    kWithEnvironmentChain = 6,
    kWithEnvironmentSend = 7,
    kWithSpareStateWord = 8, // this one alone
    kWithLimiter = 9,
    kWithDucking = 10,
    kWithDuckingSwitch = 11,
    kWithDefaultCategories = 12,
    kWithSendLevels = 13,
    kWithMovieCategory = 14,
    kMixerVersion = 14,
};
}

static constexpr u32 kNameSize = 128;
static constexpr u32 kLeastSettingsSize = 15;
static constexpr f32 kFirstFadeSeconds = 1; // to the limiter and the compressor of the data

/// Old versions only have it on or off.
static void TransferSendLevel(RecordFields &fields, u32 version, const f32 &level)
{
    version >= kWithSendLevels ? fields(level) : fields.Set(level, f32(fields.Value(false)));
}

static void TransferCategory(RecordFields &fields, u32 version, const CategorySettings &settings)
{
    fields(settings.mVolume, settings.mCarriedA, settings.mCarriedB);
    fields(settings.mCarriedFlag, settings.mMute, settings.mSolo);
    fields.If(version >= kWithTimeScale, settings.mIgnoresTimeScale);
    if (version >= kWithReverbSend)
    {
        TransferSendLevel(fields, version, settings.mReverbSend);
        fields(settings.mDistanceFilterAllowed);
    }
    fields.If(version >= kWithDoppler, settings.mDopplerAllowed, settings.mOcclusionAllowed);
    fields.Unused(version == kWithSpareSetting ? 4 : 0);
    if (version >= kWithEnvironmentSend)
    {
        TransferSendLevel(fields, version, settings.mEnvironmentSend);
    }
}

static void TransferState(RecordFields &fields, u32 version, const MixerStateSettings &state)
{
    fields.If(version >= kWithStateTimes, state.mPriority, state.mFadeIn, state.mFadeOut, state.mDuration);
    fields.If(version >= kWithEnvironmentChain, state.mEnvironmentChain);
    fields.Unused(version == kWithSpareStateWord ? 4 : 0);
    fields.If(version >= kWithDuckingSwitch, state.mUseDataDucking);
}

static void TransferDefaults(RecordFields &fields, u32 version, const DefaultCategories &defaults)
{
    fields.If(version >= kWithDefaultCategories, defaults.mCutscene, defaults.mMusic, defaults.mAmbient);
    fields.If(version >= kWithMovieCategory, defaults.mMovie);
}

/// Reads the number of records that follow, and reserves memory for them.
template <class Record>
static u32 ReadCountAndReserve(Stream &stream, u32 leastSize, DynamicArray<Record> &array)
{
    const u32 count = ReadStreamCount(stream, leastSize);
    if (!array.ReserveArray(count))
    {
        stream.Fail("no memory for the mixer");
        return 0;
    }
    return count;
}

static void ReadCategories(Mixer &mixer, Stream &stream, u32 version)
{
    RecordFields fields(stream, true);
    const u32 count = ReadCountAndReserve(stream, 8 + kLeastSettingsSize, mixer.mCategories);
    for (u32 i = 0; i < count; ++i)
    {
        char name[kNameSize];
        ReadStreamString(stream, name, sizeof(name));
        SoundCategory category;
        category.mNameHash = HashName(name);
        category.mCodeOnly = strncasecmp(name, kCodeOnlyPrefix, sizeof(kCodeOnlyPrefix) - 1) == 0;

        // Only earlier ones are found, so no category hangs below itself.
        ReadStreamString(stream, name, sizeof(name));
        SoundCategory **parent = mixer.mCategoriesByName.FindHashEntry(HashName(name));
        category.mParent = parent ? *parent : nullptr;

        CategorySettings settings;
        TransferCategory(fields, version, settings);
        ApplyCategorySettings(category, settings, 0);
        mixer.mCategories.AppendToArray(category);
        mixer.mCategoriesByName.InsertHashEntry(category.mNameHash, &mixer.mCategories[i]);
    }
}

static MixerState ReadState(Stream &stream, u32 version)
{
    RecordFields fields(stream, true);
    MixerState state;
    char name[kNameSize];
    ReadStreamString(stream, name, sizeof(name));
    state.mNameHash = HashName(name);
    SkipStreamBytes(stream, 4);

    const u32 count = ReadCountAndReserve(stream, 8 + kLeastSettingsSize, state.mChanges);
    for (u32 i = 0; i < count; ++i)
    {
        ReadStreamString(stream, nullptr, 0);
        CategoryChange change{.mCategory = ReadStreamU32(stream)};
        TransferCategory(fields, version, change.mSettings);
        state.mChanges.AppendToArray(change);
    }
    TransferState(fields, version, state);
    return state;
}

static void WriteState(Stream &stream, const MixerStateData &state)
{
    RecordFields fields(stream, false);
    WriteStreamString(stream, state.mName);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, state.mChanges.mCount);
    for (const CategoryChange &change : state.mChanges)
    {
        WriteStreamString(stream, "");
        WriteStreamU32(stream, change.mCategory);
        TransferCategory(fields, kMixerVersion, change.mSettings);
    }
    TransferState(fields, kMixerVersion, state.mSettings);
}

template <class Parameters>
static Parameters ReadParameters(Stream &stream)
{
    EffectParameters block = Parameters();
    ReadRecord(stream, block);
    return block.Get<Parameters>();
}

static void ReadMixer(Mixer &mixer, LimiterParameters &outLimiter, Stream &stream, u32 version)
{
    mixer.mMasterVolume = ReadStreamFiniteF32(stream);
    if (version >= kWithLimiter)
    {
        outLimiter = ReadParameters<LimiterParameters>(stream);
    }
    if (version >= kWithDucking)
    {
        mixer.mDucking = ReadParameters<CompressorParameters>(stream);
    }
    ReadCategories(mixer, stream, version);
    const u32 count = ReadCountAndReserve(stream, 12, mixer.mStates);
    for (u32 i = 0; i < count; ++i)
    {
        mixer.mStates.AppendToArray(ReadState(stream, version));
    }
    RecordFields fields(stream, true);
    TransferDefaults(fields, version, mixer.mDefaults);
}

bool ReadMixerChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kMixerVersion || !gMixer)
    {
        return false;
    }
    if (!gMixer->mCategories.IsEmpty())
    {
        return SkipChunk(stream);
    }
    // A damaged chunk leaves the mixer as it is.
    Mixer *mixer = new Mixer;
    LimiterParameters limiter;
    ReadMixer(*mixer, limiter, stream, header.mVersion);
    if (stream.HasFailed())
    {
        delete mixer;
        return false;
    }
    ResetMixerStates(); // the stack points to the states that go
    delete std::exchange(gMixer, mixer);

    if (header.mVersion >= kWithLimiter)
    {
        SetLimiterSettings(limiter, kFirstFadeSeconds);
    }
    SetCompressorSettings(mixer->mDucking, kFirstFadeSeconds);
    ApplyMixerState(kDefaultMixerState, 0);
    UpdateMixer(*mixer, 0); // for sounds that start before the next update,
    MarkMixerDirty();       // which tells those that are playing
    return true;
}

void WriteMixerChunk(Stream &stream, const MixerData &data)
{
    BeginChunk(stream, ChunkCode("SDMX"), kMixerVersion, 0);
    RecordFields fields(stream, false);
    WriteStreamF32(stream, data.mMasterVolume);
    WriteRecord(stream, EffectParameters(data.mLimiter));
    WriteRecord(stream, EffectParameters(data.mDucking));
    WriteStreamU32(stream, data.mCategories.mCount);
    for (const CategoryData &category : data.mCategories)
    {
        WriteStreamString(stream, category.mName);
        WriteStreamString(stream, category.mParent);
        TransferCategory(fields, kMixerVersion, category.mSettings);
    }
    WriteStreamU32(stream, data.mStates.mCount);
    for (const MixerStateData &state : data.mStates)
    {
        WriteState(stream, state);
    }
    TransferDefaults(fields, kMixerVersion, data.mDefaults);
    EndChunk(stream);
}

template <bool (*kChangeStack)(NameHash, f32)>
static bool HandlePresetMessage(const EntityMessage &message)
{
    if (const auto *preset = message.GetPayload<MixerPresetPayload>())
    {
        kChangeStack(preset->mPreset, preset->mFadeTime);
    }
    return true;
}

void RegisterMixerReaders()
{
    SetChunkReader(ChunkCode("SDMX"), ReadMixerChunk);
    SetStateChunkReader(ChunkCode("SMXG"), RestoreMixerStates);
    SetStateChunkWriter(ChunkCode("SMXG"), SaveMixerStates);
    SetEngineMessageHandler(MessageId::QueueMixerPreset, HandlePresetMessage<PushMixerState>);
    SetEngineMessageHandler(MessageId::UnqueueMixerPreset, HandlePresetMessage<PopMixerState>);
}
}
