#include "scenes/films/movie_decoder.h"

#include "core/streams/stream.h"
#include "core/text/format.h"
#include "core/threads/worker_queue.h"
#include "resources/files/data_stream.h"

#include <utility>

namespace Kovra
{
static constexpr u32 kLargestFile = 256 << 20;
static WorkerQueue *sThread;

bool StartMovieThread()
{
    constexpr u32 kCapacity = 8;
    sThread = sThread ? sThread : new WorkerQueue(kCapacity, 1, StackClass::Default, "FMV");
    return true;
}

void StopMovieThread()
{
    delete sThread;
    sThread = nullptr;
}

void MovieDecoder::Open(const char *name, u32 soundTrack)
{
    FormatString(mName, sizeof(mName), "%s", name);
    mSoundTrack = soundTrack;
    mState = State::Opening;
    Step();
}

void MovieDecoder::OpenMemory(Span<const u8> file, u32 soundTrack)
{
    mBytes = file;
    mSoundTrack = soundTrack;
    mState = State::Opening;
    Step();
}

void MovieDecoder::Step()
{
    const State state = GetState();
    if (IsBusy() || mIsCancelled || !sThread || state == State::Closed || state == State::Failed)
    {
        return;
    }
    if (state == State::Open && mWantedTime >= 0)
    {
        mPictures.mTaken = mPictures.mMade.load();
        mSounds.mTaken = mSounds.mMade.load();
        mStartTime = std::exchange(mWantedTime, -1.0f);
    }
    if (state == State::Open && mStartTime < 0 && !IsRoundOver() && !WantsPicture() && !WantsSound())
    {
        return;
    }
    mIsBusy = true;
    if (!sThread->TryPostWorkerJob(RunStep, this, 0))
    {
        mIsBusy = false; // other films are before it
    }
}

void MovieDecoder::RunStep(void *decoder, u64)
{
    MovieDecoder &self = *static_cast<MovieDecoder *>(decoder);
    if (self.mState == State::Opening)
    {
        self.OpenFilm();
    }
    if (self.mState == State::Open)
    {
        self.DecodeStep();
    }
    self.mIsBusy.store(false, std::memory_order_release);
}

/// Returns an empty span if the file is missing, empty or too large.
static Span<const u8> ReadWholeFile(const char *name, DynamicArray<u8> &memory)
{
    Stream *stream = OpenDataStream(name);
    u32 size = stream ? stream->GetBytesLeft() : 0;
    size = size <= kLargestFile && memory.ReserveArray(size) ? size : 0;
    size = size > 0 ? stream->Read(size, memory.GetData()) : 0;
    CloseDataStream(stream);
    return {memory.GetData(), size};
}

void MovieDecoder::OpenFilm()
{
    if (mName[0])
    {
        mBytes = ReadWholeFile(mName, mFile);
    }
    const bool isOpen = mBytes.mCount > 0 && mReader.Open(mBytes, mSoundTrack);
    const FilmFormat &format = mReader.GetFormat();
    mMemory = mFile.GetCapacity() + (isOpen ? kPictures * 4 * format.mWidth * format.mHeight : 0);
    mState.store(isOpen ? State::Open : State::Failed, std::memory_order_release);
}

/// roundStart: the time of the film's beginning.
void MovieDecoder::BeginAt(f32 seconds, f32 roundStart)
{
    mReader.Seek(seconds);
    mRoundStart = roundStart;
    mSoundTime = roundStart + seconds;
    mArePicturesOver = false;
    mIsSoundOver = false;
}

void MovieDecoder::DecodeStep()
{
    if (mStartTime >= 0)
    {
        BeginAt(std::exchange(mStartTime, -1.0f), 0);
    }
    else if (IsRoundOver())
    {
        BeginAt(0, mRoundStart + GetFormat().mDuration);
    }
    while (!mIsCancelled && (WantsPicture() || WantsSound()))
    {
        if (WantsSound())
        {
            DecodeSound();
        }
        if (WantsPicture())
        {
            DecodePicture();
        }
    }
}

void MovieDecoder::DecodePicture()
{
    const FilmFormat &format = GetFormat();
    MoviePicture &picture = mPictures.GetFree();
    picture.mTime = mRoundStart + mReader.GetPictureTime();
    if (!picture.mPixels.ReserveArray(4 * format.mWidth * format.mHeight) ||
        !mReader.ReadPicture(picture.mPixels.GetData()))
    {
        mArePicturesOver = true;
        return;
    }
    picture.mNumber = ++mPictureCount;
    mPictures.mMade.fetch_add(1, std::memory_order_release);
}

void MovieDecoder::DecodeSound()
{
    constexpr f32 kPart = 0.1f; // seconds
    const FilmFormat &format = GetFormat();
    MovieSound &sound = mSounds.GetFree();
    sound.mTime = mSoundTime;
    sound.mSamples.TruncateArray(0);
    const auto wanted = static_cast<u32>(kPart * static_cast<f32>(format.mSampleRate * format.mChannels));
    while (sound.mSamples.GetCount() < wanted && !mIsSoundOver)
    {
        mIsSoundOver = !mReader.ReadSound(sound.mSamples);
    }
    if (!sound.mSamples.IsEmpty())
    {
        const u32 frames = sound.mSamples.GetCount() / format.mChannels;
        mSoundTime += static_cast<f32>(frames) / static_cast<f32>(format.mSampleRate);
        mSounds.mMade.fetch_add(1, std::memory_order_release);
    }
}

const MoviePicture *MovieDecoder::FindPicture(f32 time)
{
    while (mPictures.GetReady() > 1 && mPictures.GetItem(1).mTime <= time)
    {
        ++mPictures.mTaken;
    }
    return mPictures.GetReady() > 0 && mPictures.GetItem().mTime <= time ? &mPictures.GetItem() : nullptr;
}

MovieSound *MovieDecoder::TakeSound(f32 time)
{
    constexpr f32 kMostLate = 0.25f; // seconds: what should have been heard long ago is left out
    while (GetState() == State::Open && mSounds.GetReady() > 0)
    {
        MovieSound &sound = mSounds.GetItem();
        sound.mIsPlaying = true;
        ++mSounds.mTaken;
        if (sound.mTime >= time - kMostLate)
        {
            return &sound;
        }
        sound.mIsPlaying = false;
    }
    return nullptr;
}

bool MovieDecoder::HasEnded(f32 time)
{
    const bool isLast = mArePicturesOver && !IsBusy() && mWantedTime < 0 && !mIsLooped && mPictures.GetReady() <= 1;
    return isLast && (mPictures.GetReady() == 0 || time >= mPictures.GetItem().mTime + 1 / GetFormat().mFrameRate);
}

void MovieDecoder::Seek(f32 seconds)
{
    mWantedTime = seconds;
}
}
