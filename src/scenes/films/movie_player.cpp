#include "scenes/films/movie_player.h"

#include "audio/engine/wave_format.h"
#include "audio/mixer/categories.h"
#include "audio/mixer/mixer_states.h"
#include "core/console/print.h"
#include "core/time/frame_timer.h"
#include "platform/system/clock.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "resources/textures/texture_views.h"
#include "scenes/films/movie_subtitles.h"

#include <cmath>
#include <cstring>
#include <utility>

namespace Kovra
{
static constexpr char kScreenTexture[] = "\\FMV_Screen";

static MoviePlayer *sFirst;
static u32 sCount;

MoviePlayer::MoviePlayer() : mSoundCategory(DefaultMovieCategory())
{
    MoviePlayer **link = &sFirst;
    while (*link)
    {
        link = &(*link)->mNext;
    }
    *link = this;
    ++sCount;
}

MoviePlayer::~MoviePlayer()
{
    MoviePlayer **link = &sFirst;
    while (*link != this)
    {
        link = &(*link)->mNext;
    }
    *link = mNext;
    --sCount;
    mDecoder.Cancel();
    while (mDecoder.IsBusy())
    {
        SleepSystemThread(500);
    }
    ReleaseVoices();
    ReleaseMovieOutput();
}

u32 GetMoviePlayerCount()
{
    return sCount;
}

// Opening, and what is asked meanwhile

bool MoviePlayer::BeginOpening(const char *name, i32 target)
{
    for (const MoviePlayer *other = sFirst; other; other = other->mNext)
    {
        const bool hasTarget = other->mState >= MovieState::Opening && other->mState <= MovieState::Finished;
        if (other != this && hasTarget && other->mTarget == target)
        {
            mState = MovieState::Failed;
            return false;
        }
    }
    mTarget = target;
    mName.AssignText(name);
    mNameHash = *name ? HashName(name) : 0;
    mDecoder.SetLooped(mFlags & Loops);
    if (mFlags & IsSilent)
    {
        mDecoder.SetSilent();
    }
    mState = MovieState::Opening;
    return true;
}

/// Names come from levels and from other machines.
static bool IsBelowDataFolder(const char *name)
{
    return *name && *name != '/' && *name != '\\' && !std::strchr(name, ':') && !std::strstr(name, "..");
}

bool MoviePlayer::Open(const char *name, i32 target, u32 audioTrack)
{
    if (!IsBelowDataFolder(name))
    {
        ConsolePrint(u"%s is outside the folder of the game's data", name);
        mState = MovieState::Failed;
    }
    if (mState == MovieState::Failed || !BeginOpening(name, target))
    {
        return false;
    }
    mDecoder.Open(name, audioTrack);
    return true;
}

bool MoviePlayer::OpenMemory(Span<const u8> file, i32 target, u32 audioTrack)
{
    if (!BeginOpening("", target))
    {
        return false;
    }
    mDecoder.OpenMemory(file, audioTrack);
    return true;
}

void MoviePlayer::FinishOpening()
{
    const MovieDecoder::State state = mDecoder.GetState();
    if (state == MovieDecoder::State::Open)
    {
        mState = MovieState::Prepared;
    }
    else if (state == MovieDecoder::State::Failed)
    {
        ConsolePrint(u"The film %s is missing or damaged", mName.IsEmpty() ? "in memory" : mName.GetText());
        mState = MovieState::Failed;
    }
}

bool MoviePlayer::Play()
{
    switch (mState)
    {
    case MovieState::Opening:
        mIsPlayWanted = true;
        mIsPauseWanted = false;
        return true;
    case MovieState::Prepared:
    case MovieState::Paused:
        ApplyMovieInfo();
        mIsPlayWanted = false;
        mRate = mRate == 0 ? 1 : mRate;
        mState = MovieState::Playing;
        return true;
    default:
        return mState == MovieState::Playing || mState == MovieState::Finished || mState == MovieState::Released;
    }
}

bool MoviePlayer::Pause()
{
    switch (mState)
    {
    case MovieState::Opening:
        mIsPlayWanted = false;
        mIsPauseWanted = true;
        return true;
    case MovieState::Prepared:
    case MovieState::Playing:
        ApplyMovieInfo();
        mIsPauseWanted = false;
        mRate = 0;
        mState = MovieState::Paused;
        return true;
    default:
        return false;
    }
}

bool MoviePlayer::Seek(f32 seconds)
{
    switch (mState)
    {
    case MovieState::Opening:
        mWantedTime = seconds;
        return true;
    case MovieState::Prepared:
    case MovieState::Playing:
    case MovieState::Paused:
    case MovieState::Finished:
        mWantedTime = 0;
        mTime = seconds;
        mDecoder.Seek(seconds);
        ReleaseVoices(); // what they still have to say is of elsewhere
        mState = mState == MovieState::Finished ? MovieState::Playing : mState;
        return true;
    default:
        return false;
    }
}

void MoviePlayer::ApplyMovieInfo()
{
    if (!std::exchange(mIsInfoApplied, true) && mMixerState != 0 && mMixerState != kDefaultMixerState)
    {
        mIsMixerStatePushed = HoldMixerState(mMixerState);
    }
}

void MoviePlayer::CarryOutRequests()
{
    ApplyMovieInfo();
    if (mWantedTime > 0)
    {
        Seek(mWantedTime);
    }
    if (mIsPlayWanted)
    {
        Play();
    }
    if (mIsPauseWanted)
    {
        Pause();
    }
}

// Time and sound

f32 MoviePlayer::GetPlaybackTime() const
{
    if (mState == MovieState::Opening)
    {
        return mWantedTime;
    }
    const f32 duration = mState >= MovieState::Prepared ? GetDuration() : 0;
    return duration > 0 && mFlags & Loops ? std::fmod(mTime, duration) : mTime;
}

void MoviePlayer::SetRate(f32 rate)
{
    if (rate == mRate)
    {
        return;
    }
    if (rate == 0)
    {
        Pause();
    }
    else if (mState == MovieState::Paused)
    {
        Play();
    }
    mRate = rate;
}

bool MoviePlayer::CreateVoice()
{
    const FilmFormat &format = mDecoder.GetFormat();
    mVoice = CreateFormatVoice(MakePcmFormat(format.mChannels, format.mSampleRate), false, false, 0);
    SoundVoice *voice = GetSoundVoice(mVoice);
    if (!voice)
    {
        return false;
    }
    voice->SetFollowsTimeScale(false);
    voice->SetBufferEndHook([](void *sound) { static_cast<MovieSound *>(sound)->mIsPlaying = false; });
    if (!mSpeakers.IsEmpty())
    {
        FanOutToSpeakers(mVoice, mSpeakers, mSpeakerVoices);
    }
    voice->Play();
    return true;
}

void MoviePlayer::FeedVoice()
{
    if (!mDecoder.HasSound() || (!GetSoundVoice(mVoice) && !CreateVoice()))
    {
        return;
    }
    SoundVoice *voice = GetSoundVoice(mVoice);
    voice->SetVoiceVolume(GetCategoryVolume(FindCategory(mSoundCategory)));
    voice->SetVoicePitch(mRate);
    while (MovieSound *sound = mDecoder.TakeSound(mTime))
    {
        if (!voice->SubmitBuffer(sound->mSamples.GetData(), sound->mSamples.GetCount() * sizeof(i16), sound))
        {
            sound->mIsPlaying = false;
        }
    }
}

void MoviePlayer::ReleaseVoices()
{
    ReleaseVoice(std::exchange(mVoice, kNoVoice));
    for (const VoiceHandle voice : mSpeakerVoices)
    {
        ReleaseVoice(voice);
    }
    mSpeakerVoices.ClearBuffer();
}

void MoviePlayer::FollowTime()
{
    if (mFollowsGameTime)
    {
        SetRate(gFrameTimer.mPaused ? 0 : gFrameTimer.mTimeScale);
    }
    SoundVoice *voice = GetSoundVoice(mVoice);
    if (mState != MovieState::Playing)
    {
        if (voice && !voice->IsSuspended())
        {
            voice->Suspend();
        }
        return;
    }
    if (voice && voice->IsSuspended())
    {
        voice->Resume();
    }
    mTime += gFrameTimer.mFrameTime * mRate;
    FeedVoice();
    if (mDecoder.HasEnded(mTime))
    {
        mState = MovieState::Finished;
    }
}

void MoviePlayer::Update()
{
    if (mState == MovieState::Opening)
    {
        mWantedTime += mWantedTime > 0 ? gFrameTimer.mScaledFrameTime : 0; // it has begun elsewhere, and goes on there
        FinishOpening();
    }
    if (mState == MovieState::Prepared)
    {
        CarryOutRequests();
    }
    if (mState == MovieState::Playing || mState == MovieState::Paused)
    {
        FollowTime();
    }
    mDecoder.Step();
}

// Picture

Rect MoviePlayer::GetScreenRect() const
{
    constexpr f32 kNarrowest = 4.0f / 3;
    constexpr f32 kThreeDisplays = 3.6f;
    const FrameSize &size = GetFrameSize();
    const f32 width = static_cast<f32>(size.mWindowWidth);
    const f32 height = static_cast<f32>(size.mWindowHeight);
    const FilmFormat &format = mDecoder.GetFormat();
    const f32 display = GetDisplayAspect();
    const f32 film = static_cast<f32>(format.mWidth) / static_cast<f32>(format.mHeight);
    Vector2 covered = {width, height};
    if (mScale == MovieScale::Stretch)
    {
    }
    else if (film > display)
    {
        const bool hasBars = mScale == MovieScale::Letterbox || display < kNarrowest;
        covered = hasBars ? Vector2{width, height * display / film} : Vector2{height * film, height};
    }
    else if (display >= kThreeDisplays)
    {
        covered = {width / 3, width / 3 / film}; // the middle one
    }
    else
    {
        covered = {height * film, height};
    }
    const Vector2 corner = (Vector2{width, height} - covered) * 0.5f;
    return {corner, corner + covered};
}

void MoviePlayer::ShowPicture()
{
    const bool isOpen = mState >= MovieState::Prepared && mState <= MovieState::Finished;
    const MoviePicture *picture = isOpen ? mDecoder.FindPicture(mTime) : nullptr;
    if (!picture || picture->mNumber == mOutput.mNumber)
    {
        return;
    }
    const FilmFormat &format = mDecoder.GetFormat();
    if (!mOutput.mPicture)
    {
        mOutput.mPicture =
            GraphicsDevice::CreateTexture({.mWidth = format.mWidth,
                                           .mHeight = format.mHeight,
                                           .mFormat = mIsInWorld ? PixelFormat::RGBA8Srgb : PixelFormat::RGBA8Unorm});
        mOutput.mView = mOutput.mPicture ? GraphicsDevice::CreateView(mOutput.mPicture) : nullptr;
        mOutput.mTexture = mTarget == kWholeScreen ? AcquireTextureIndex(kScreenTexture) : mTarget;
    }
    if (!mOutput.mView)
    {
        return;
    }
    gContext->UpdateTexture(mOutput.mPicture, {.mData = picture->mPixels.GetData(), .mRowPitch = 4 * format.mWidth});
    mOutput.mNumber = picture->mNumber;
    mOutput.mTime = picture->mTime;
    if (!std::exchange(mOutput.mIsShown, true))
    {
        SetTextureTableView(mOutput.mTexture, TexturePicture::Rendered, mOutput.mView);
    }
}

void MoviePlayer::ReleaseMovieOutput()
{
    if (std::exchange(mOutput.mIsShown, false))
    {
        SetTextureTableView(mOutput.mTexture, TexturePicture::Rendered, nullptr);
    }
    mOutput = {};
}

// All of them

void MoviePlayer::StopMixerState()
{
    if (std::exchange(mIsMixerStatePushed, false))
    {
        ReleaseMixerState(mMixerState);
    }
}

void ReleaseMoviePlayer(MoviePlayer *player, bool immediately)
{
    if (!player)
    {
        return;
    }
    player->StopMixerState();
    player->mDecoder.Cancel();
    if (immediately || !player->mDecoder.IsBusy())
    {
        delete player;
        return;
    }
    player->mState = MovieState::Released;
    player->ReleaseVoices();
    player->ReleaseMovieOutput();
}

void UpdateAllMoviePlayers()
{
    for (MoviePlayer *player = sFirst; player;)
    {
        MoviePlayer *next = player->mNext;
        if (player->mState != MovieState::Released)
        {
            player->Update();
        }
        else if (!player->mDecoder.IsBusy())
        {
            delete player;
        }
        player = next;
    }
}

template <class Visit>
static void VisitPlayers(Visit &&visit)
{
    for (MoviePlayer *player = sFirst; player; player = player->GetNext())
    {
        visit(*player);
    }
}

void ShowMoviePictures()
{
    VisitPlayers([](MoviePlayer &player) { player.ShowPicture(); });
}

void DrawMovieSubtitles()
{
    VisitPlayers(
        [](MoviePlayer &player)
        {
            if (player.GetState() == MovieState::Playing)
            {
                ShowMovieSubtitle(player.GetNameHash(), player.GetPlaybackTime());
            }
        });
}

// Developer tools

void FormatByteSize(u32 bytes, DynamicString &outText)
{
    char text[32];
    const f64 size = bytes;
    if (bytes >= 1u << 30)
    {
        FormatString(text, sizeof(text), "%.2f G", size / (1u << 30));
    }
    else if (bytes >= 1u << 20)
    {
        FormatString(text, sizeof(text), "%.1f M", size / (1u << 20));
    }
    else if (bytes >= 1024)
    {
        FormatString(text, sizeof(text), "%.0f K", size / 1024);
    }
    else
    {
        FormatString(text, sizeof(text), "%d", bytes);
    }
    outText.AssignText(text);
}

void MoviePlayer::DescribeMovie(DynamicString &outName, DynamicString &outMemory, DynamicString &outVideo) const
{
    if (mState < MovieState::Prepared || mState > MovieState::Finished)
    {
        return;
    }
    char text[320];
    const u32 memory = mDecoder.GetMemory();
    const bool isLarge = memory >= 1u << 20;
    const FilmFormat &format = mDecoder.GetFormat();
    const auto seconds = static_cast<u32>(format.mDuration);
    FormatString(text, sizeof(text), "Filename     : %s", mName.GetText() ? mName.GetText() : "");
    outName.AssignText(text);
    FormatString(text,
                 sizeof(text),
                 isLarge ? "Sys Mem Used : %.2f MB" : "Sys Mem Used : %.2f KB",
                 f64(memory) / (isLarge ? 1u << 20 : 1024));
    outMemory.AssignText(text);
    if (format.mDuration < 60)
    {
        FormatString(text,
                     sizeof(text),
                     "VIDEO        : %dx%d, %.2f secs",
                     format.mWidth,
                     format.mHeight,
                     f64(format.mDuration));
    }
    else
    {
        FormatString(text,
                     sizeof(text),
                     "VIDEO        : %dx%d, %dm %ds",
                     format.mWidth,
                     format.mHeight,
                     seconds / 60,
                     seconds % 60);
    }
    outVideo.AssignText(text);
}
}
