#include "audio/music/layer_player.h"

#include "audio/engine/wave_reader.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kShortestLoop = 0.5f; // seconds; a shorter one is none

template <class Do>
static void ForEachVoice(const VoiceHandle (&voices)[kMostMusicLayers], Do &&doWith)
{
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        if (SoundVoice *voice = GetSoundVoice(voices[layer]))
        {
            doWith(*voice, layer);
        }
    }
}

bool LayerPlayer::IsOpening(const Voices &voices)
{
    bool isOpening = false;
    ForEachVoice(voices, [&](const SoundVoice &voice, u32) { isOpening = isOpening || voice.IsNotLive(); });
    return isOpening;
}

void LayerPlayer::OpenVoices(Voices &voices, f32 startSeconds, bool loops) const
{
    const bool hasLoop = loops && mTrack->mLoopEnd - mTrack->mLoopStart >= kShortestLoop;
    const StreamLoop loop = hasLoop ? StreamLoop{mTrack->mLoopStart, mTrack->mLoopEnd} : StreamLoop();
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        const char *name = mTrack->mLayers[layer];
        voices[layer] = *name != 0 ? CreateMusicVoice(HashName(name), startSeconds, loop) : kNoVoice;
    }
}

void LayerPlayer::StartPlayerTrack(const MusicTrack &track, f32 startSeconds, bool loops)
{
    if (track.GetBarSeconds() <= 0)
    {
        return;
    }
    mTrack = &track;
    mLoops = loops;
    mStart = startSeconds;
    OpenVoices(mVoices, startSeconds, loops);
}

/// Starts all layers in one pass of the mixer: a difference of 10 ms would be audible until the track ends.
void LayerPlayer::PlayVoices()
{
    const AudioHold hold;
    ApplyVolumes();
    ForEachVoice(mVoices,
                 [](SoundVoice &voice, u32)
                 {
                     voice.SetFollowsTimeScale(false);
                     voice.Play();
                 });
    mBar = GetBar();
}

void LayerPlayer::StartLayerPlayer()
{
    if (mTrack && !mIsStarted)
    {
        mIsStarted = true;
        PlayVoices();
    }
}

void LayerPlayer::ApplyVolumes()
{
    CategoryRef reference = mTrack->mCategory;
    const SoundCategory *category = ResolveCategory(reference);
    category = category ? category : FindCategory(DefaultMusicCategory());
    const f32 volume = GetCategoryVolume(category) * mTrack->mVolume;
    ForEachVoice(mVoices,
                 [&](SoundVoice &voice, u32 layer)
                 {
                     voice.SetVoiceVolume(volume * mLayerVolumes[layer] * mTrack->mLayerVolumes[layer]);
                     voice.SetEnvironmentSend(GetCategoryEnvironmentSend(category));
                 });
}

f32 LayerPlayer::MusicPosition() const
{
    if (IsOpening())
    {
        return mStart;
    }
    for (const VoiceHandle handle : mVoices)
    {
        if (const SoundVoice *voice = GetSoundVoice(handle))
        {
            return voice->GetPositionSeconds();
        }
    }
    return 0;
}

i32 LayerPlayer::GetBar() const
{
    constexpr f32 kAhead = 0.05f; // seconds: two slow frames and a pass of the mixer
    return static_cast<i32>(std::floor((MusicPosition() + kAhead - mTrack->mLoopStart) / mTrack->GetBarSeconds()));
}

void LayerPlayer::UpdateLayerPlayer()
{
    mHasPassedBar = false;
    if (!mIsStarted || IsOpening())
    {
        return;
    }
    ApplyVolumes();
    const i32 before = std::exchange(mBar, GetBar());
    mHasPassedBar = mBar != before;

    bool isPlaying = false;
    ForEachVoice(mVoices, [&](const SoundVoice &voice, u32) { isPlaying = isPlaying || voice.IsPlaying(); });
    if (!isPlaying || (mTrack->mEndTime > 0 && MusicPosition() >= mTrack->mEndTime))
    {
        mIsStarted = false;
        mHasEnded = true;
    }
}

void LayerPlayer::PrepareNext(f32 startSeconds)
{
    if (mTrack && !mHasPrepared)
    {
        mHasPrepared = true;
        mPreparedStart = startSeconds;
        OpenVoices(mPrepared, startSeconds, false);
    }
}

void LayerPlayer::SwapToPrepared()
{
    if (!IsPrepared())
    {
        return;
    }
    const AudioHold hold;
    if (mTrack->mFadesOut)
    {
        ForEachVoice(mVoices, [](SoundVoice &voice, u32) { voice.EnableFadeEffect(); });
    }
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        ReleaseVoice(mVoices[layer]);
        mVoices[layer] = std::exchange(mPrepared[layer], kNoVoice);
    }
    mHasPrepared = false;
    mLoops = false;
    PlayVoices();
}

void LayerPlayer::ReleasePlayer(bool fadesOut)
{
    const AudioHold hold;
    if (fadesOut)
    {
        ForEachVoice(mVoices, [](SoundVoice &voice, u32) { voice.EnableFadeEffect(); });
    }
    for (Voices *voices : {&mVoices, &mPrepared})
    {
        for (VoiceHandle &voice : *voices)
        {
            ReleaseVoice(std::exchange(voice, kNoVoice));
        }
    }
    std::fill_n(mLayerVolumes, kMostMusicLayers, 1.0f);
    mTrack = nullptr;
    mHasPrepared = mIsStarted = mHasEnded = mHasPassedBar = false;
}

void LayerPlayer::Hush()
{
    ForEachVoice(mVoices, [](SoundVoice &voice, u32) { voice.SetVoiceVolume(0); });
}

void LayerPlayer::SetPaused(bool isPaused)
{
    const AudioHold hold;
    ForEachVoice(mVoices, [&](SoundVoice &voice, u32) { isPaused ? voice.Suspend() : voice.Resume(); });
}
}
