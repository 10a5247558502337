/*
 * Keeps the voices in one pool for the main thread and lets callers name them by handle. The
 * functions that create a voice share one path: take a free slot, fill in the common fields, run a
 * set-up step that differs by kind, and give the slot back if that fails. Releasing a voice either
 * destroys it at once or lets it fade out, and then a later update destroys it. Updates also
 * finish the opening of streamed voices, whose file is opened on another thread.
 */
#include "audio/effects/effect_chains.h"
#include "audio/engine/audio_engine.h"
#include "audio/engine/sound_voice.h"
#include "audio/engine/voice_stream.h"
#include "audio/engine/wave_samples.h"
#include "core/memory/index_pool.h"
#include "core/threads/main_thread.h"

namespace Kovra
{
/// Makes, finds and destroys the voices. A handle is the voice's index, and above it a serial number.
class VoicePool
{
public:
    VoiceHandle CreateBuffered(NameHash sample, bool useFilter, bool music, NameHash chainKey);
    VoiceHandle CreateStreamed(NameHash source, bool useFilter, bool music, f32 startSeconds, NameHash chainKey,
                               const StreamLoop &loop = {});
    VoiceHandle CreateFed(const WaveFormat &format, bool useFilter, bool music, NameHash chainKey);
    VoiceHandle CreateSubmix(bool useFilter, NameHash chainKey);

    SoundVoice *Find(VoiceHandle handle) const;
    void Release(VoiceHandle handle);
    void HushAll();
    void DestroyAll();
    void Update(bool isNewFrame);
    u32 GetCount() const { return mCount; }

private:
    // Twelve bits give the indices 0 to 4095 and leave 19 bits for the serial number in a handle
    // that is never negative.
    static constexpr u32 kIndexBits = 12;
    static constexpr i32 kIndexMask = (1 << kIndexBits) - 1;

    /// `setUp` gives the voice its samples; when it fails, the voice goes again.
    template <class SetUp>
    VoiceHandle Create(bool useFilter, bool music, NameHash chainKey, SetUp &&setUp);
    void DestroyVoice(i32 index);

    IndexPool<SoundVoice> mVoices{16};
    u32 mCount = 0;
    u32 mSerial = 0;
};

static VoicePool sPool;

template <class SetUp>
VoiceHandle VoicePool::Create(bool useFilter, bool music, NameHash chainKey, SetUp &&setUp)
{
    CheckMainThread();
    // With 4095 voices one more still gets in, which makes 4096 at most, as many as the index bits
    // can tell apart.
    const i32 index = GetAudioEngine() && mCount <= kIndexMask ? mVoices.AcquirePoolIndex() : kNoIndex;
    if (index == kNoIndex)
    {
        return kNoVoice;
    }
    ++mCount;
    SoundVoice &voice = *mVoices.GetPoolItem(index);
    // The very first voice, if at index 5, gets (1 << 12) | 5 = 4101. The next one in the same
    // slot has another serial number, so the old handle no longer matches. The mask clears the
    // sign bit.
    voice.mHandle = static_cast<i32>((++mSerial << kIndexBits) & INT32_MAX) | index;
    voice.mUsesFilter = useFilter;
    voice.mIsMusic = music;
    voice.mChainKey = chainKey;
    if (!setUp(voice))
    {
        DestroyVoice(index);
        return kNoVoice;
    }
    return voice.mHandle;
}

VoiceHandle VoicePool::CreateBuffered(NameHash sample, bool useFilter, bool music, NameHash chainKey)
{
    WaveSample *wave = FindWaveSample(sample);
    // Runs after the check for null below, so `wave` can be used freely in here.
    const auto setUp = [&](SoundVoice &voice)
    {
        voice.mWave = voice.CreateSource(wave->mFormat, nullptr) && voice.SubmitWave(*wave) ? wave : nullptr;
        return voice.mWave != nullptr;
    };
    return wave && wave->IsReady() ? Create(useFilter, music, chainKey, setUp) : kNoVoice;
}

VoiceHandle VoicePool::CreateStreamed(NameHash source, bool useFilter, bool music, f32 startSeconds, NameHash chainKey,
                                      const StreamLoop &loop)
{
    const auto setUp = [&](SoundVoice &voice)
    {
        // The format isn't known before the file is open, so no source is created here. Update
        // calls FinishOpening while this flag is set.
        voice.mIsOpening = true;
        voice.mStream = OpenVoiceStream(source, startSeconds, loop);
        return voice.mStream != nullptr;
    };
    return Create(useFilter, music, chainKey, setUp);
}

VoiceHandle VoicePool::CreateFed(const WaveFormat &format, bool useFilter, bool music, NameHash chainKey)
{
    const auto setUp = [&](SoundVoice &voice) { return voice.CreateSource(format, &voice); };
    // A fed voice takes plain 16-bit samples, so ADPCM is refused here although FindWhyUnplayable
    // accepts it.
    const bool isPcm = format.mTag != WaveTag::Adpcm && !FindWhyUnplayable(format);
    return isPcm ? Create(useFilter, music, chainKey, setUp) : kNoVoice;
}

VoiceHandle VoicePool::CreateSubmix(bool useFilter, NameHash chainKey)
{
    const auto setUp = [&](SoundVoice &voice)
    {
        voice.mIsSubmix = true;
        voice.mVoice = CreateMonoSubmixVoice(useFilter);
        ApplyEffectChain(chainKey, voice.mVoice);
        // A submix has no samples of its own to wait for, so it starts at once, and whether it did
        // decides if the set-up succeeded.
        voice.Play();
        return voice.mIsStarted;
    };
    return Create(useFilter, false, chainKey, setUp);
}

SoundVoice *VoicePool::Find(VoiceHandle handle) const
{
    SoundVoice *voice = mVoices.GetPoolItem(handle & kIndexMask);
    // Compares the whole handle, so an outdated one finds nothing even if its slot is in use
    // again. A voice that fades out counts as gone, so releasing it twice does no harm.
    return voice && voice->mHandle == handle && !voice->mIsFadingOut ? voice : nullptr;
}

void VoicePool::DestroyVoice(i32 index)
{
    mVoices.FreePoolIndex(index);
    --mCount;
}

void VoicePool::Release(VoiceHandle handle)
{
    SoundVoice *voice = Find(handle);
    // When no fade begins, the slot is freed at once. Otherwise the voice lives on, out of reach
    // of its handle, until Update sees that the fade is done.
    if (voice && !voice->BeginFadeOut())
    {
        DestroyVoice(handle & kIndexMask);
    }
}

void VoicePool::HushAll()
{
    // Under the hold, all voices fall silent in the same pass of the mixer.
    const AudioHold hold;
    for (auto item : mVoices)
    {
        SetAudioVolume(item.mRecord.mVoice, 0);
    }
}

void VoicePool::DestroyAll()
{
    // The voices go before the streams, because a stream's source has to be destroyed before the
    // stream is freed. The wait then lets the workers finish what they have begun.
    mVoices.FreePoolBlocks();
    mCount = 0;
    WaitForVoiceStreams();
    FreeReleasedStreams();
}

void VoicePool::Update(bool isNewFrame)
{
    for (auto item : mVoices)
    {
        if (item.mRecord.mIsFadingOut && item.mRecord.IsFadeOutDone())
        {
            DestroyVoice(item.mIndex);
        }
    }
    FreeReleasedStreams();

    // Voices that pause, resume or start in one frame do so in the same pass of the mixer.
    const AudioHold hold;
    for (auto item : mVoices)
    {
        if (item.mRecord.mIsOpening)
        {
            item.mRecord.FinishOpening();
        }
        item.mRecord.Update(isNewFrame);
    }
}

VoiceHandle CreateBufferedVoice(NameHash sample, bool useFilter, bool music, NameHash chainKey)
{
    return sPool.CreateBuffered(sample, useFilter, music, chainKey);
}

VoiceHandle CreateStreamedVoice(NameHash source, bool useFilter, bool music, f32 startSeconds, NameHash chainKey)
{
    return sPool.CreateStreamed(source, useFilter, music, startSeconds, chainKey);
}

VoiceHandle CreateMusicVoice(NameHash source, f32 startSeconds, const StreamLoop &loop)
{
    return sPool.CreateStreamed(source, false, true, startSeconds, 0, loop);
}

VoiceHandle CreateFormatVoice(const WaveFormat &format, bool useFilter, bool music, NameHash chainKey)
{
    return sPool.CreateFed(format, useFilter, music, chainKey);
}

VoiceHandle CreateSubmixVoiceRecord(bool useFilter, NameHash chainKey)
{
    return sPool.CreateSubmix(useFilter, chainKey);
}

bool FanOutToSpeakers(VoiceHandle voice, Span<const WorldSpeaker> speakers, DynamicArray<VoiceHandle> &outSpeakers)
{
    SoundVoice *source = GetSoundVoice(voice);
    // Makes room for all the new handles first, so that appending in the loop needn't allocate.
    if (!source || !outSpeakers.ReserveArray(outSpeakers.GetCount() + speakers.mCount))
    {
        return false;
    }
    for (const WorldSpeaker &speaker : speakers)
    {
        const VoiceHandle handle = CreateSubmixVoiceRecord(true, 0);
        SoundVoice *output = GetSoundVoice(handle);
        if (!output)
        {
            // The outputs made so far stay in outSpeakers, where the caller finds the handles to
            // release, and the source isn't connected to them.
            return false;
        }
        outSpeakers.AppendToArray(handle);
        output->mPositioned = true;
        output->mOutputMode = VoiceOutputMode::Panned;
        output->SetVoicePosition(speaker.mPosition);
        output->SetVoiceRange(speaker.mMinDistance, speaker.mMaxDistance);
        output->Play(); // takes the place over before anything is heard
    }
    // Connects the source to the whole array, including handles that were in it before the call.
    // Without speakers the source is left as it is, and the call succeeds.
    return speakers.IsEmpty() || source->SetOutputVoices(outSpeakers);
}

SoundVoice *GetSoundVoice(VoiceHandle handle)
{
    return sPool.Find(handle);
}

void ReleaseVoice(VoiceHandle handle)
{
    sPool.Release(handle);
}

void HushAllVoices()
{
    sPool.HushAll();
}

void ReleaseAllVoices()
{
    sPool.DestroyAll();
}

u32 GetVoiceCount()
{
    return sPool.GetCount();
}

void UpdateVoices(bool isNewFrame)
{
    sPool.Update(isNewFrame);
}
}
