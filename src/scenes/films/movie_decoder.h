#pragma once

// Reads a film ahead of what is shown, on a thread that all films share. The main thread only takes what is ready.
//
//     MovieDecoder decoder;
//     decoder.Open("Films\\Trailer.ogv", 0);
//     ... each frame: decoder.Step();
//     while (MovieSound *sound = decoder.TakeSound(time)) ...
//     if (const MoviePicture *picture = decoder.FindPicture(time)) ...
//
// Main thread, unless a function says otherwise. Don't delete the decoder while IsBusy().

#include "core/containers/dynamic_array.h"
#include "platform/films/film_reader.h"

#include <atomic>

namespace Kovra
{
struct MoviePicture
{
    f32 mTime = 0; // seconds from the film's beginning
    u32 mNumber = 0;
    DynamicArray<u8> mPixels; // RGBA; only its memory is used
};

/// About a tenth of a second of sound.
struct MovieSound
{
    f32 mTime = 0;
    DynamicArray<i16> mSamples;
    std::atomic<bool> mIsPlaying = false; // the mixer still reads it
};

/// Start-up and shut-down of the thread.
bool StartMovieThread();
void StopMovieThread();

class MovieDecoder
{
public:
    enum class State : u8
    {
        Closed,
        Opening,
        Open,
        Failed,
    };

    void Open(const char *name, u32 soundTrack);
    /// file: must stay valid until the decoder is deleted.
    void OpenMemory(Span<const u8> file, u32 soundTrack);

    State GetState() const { return mState.load(std::memory_order_acquire); }
    /// Call once it is open.
    const FilmFormat &GetFormat() const { return mReader.GetFormat(); }

    /// Makes the thread continue if there is room for more.
    void Step();
    /// Returns true while the thread works on it.
    bool IsBusy() const { return mIsBusy.load(std::memory_order_acquire); }
    /// Makes the thread stop soon. Nothing new is begun.
    void Cancel() { mIsCancelled = true; }

    /// Returns the last picture that is due, or null if none has come yet.
    const MoviePicture *FindPicture(f32 time);
    /// Returns the next piece of sound, or null if none is ready. Leaves out pieces that are long overdue. The caller
    /// may use it while mIsPlaying.
    MovieSound *TakeSound(f32 time);
    /// Returns true if the last picture has been shown for as long as the others, and nothing follows.
    bool HasEnded(f32 time);

    /// Drops everything that is ready. Times count from there on.
    void Seek(f32 seconds);
    /// Restarts the film at its end; times go on.
    void SetLooped(bool isLooped) { mIsLooped = isLooped; }
    bool HasSound() const { return GetFormat().mChannels > 0 && !mIsSilent; }
    void SetSilent() { mIsSilent = true; }

    /// Returns the size of the file and of everything that is ready, in bytes.
    u32 GetMemory() const { return mMemory; }

private:
    static constexpr u32 kPictures = 6;
    static constexpr u32 kSounds = 12;

    // Rings: the thread fills at mMade, the main thread takes at mTaken. Both only grow.
    template <class Item, u32 kCount>
    struct Ring
    {
        Item mItems[kCount];
        std::atomic<u32> mMade = 0;
        std::atomic<u32> mTaken = 0;

        u32 GetReady() const { return mMade.load(std::memory_order_acquire) - mTaken.load(); }
        /// Returns the place for the next item, if there is room.
        Item &GetFree() { return mItems[mMade.load() % kCount]; }
        /// Returns the oldest item that is ready, or one after it.
        Item &GetItem(u32 place = 0) { return mItems[(mTaken.load() + place) % kCount]; }
    };

    // The thread's
    static void RunStep(void *decoder, u64);
    void OpenFilm();
    void DecodeStep();
    void DecodePicture();
    void DecodeSound();
    void BeginAt(f32 seconds, f32 roundStart);

    /// Returns true if a film that loops has come to its end.
    bool IsRoundOver() const { return mIsLooped && mArePicturesOver && (mIsSoundOver || !HasSound()); }
    bool WantsPicture() const { return !mArePicturesOver && mPictures.GetReady() < kPictures; }
    bool WantsSound()
    {
        return HasSound() && !mIsSoundOver && mSounds.GetReady() < kSounds && !mSounds.GetFree().mIsPlaying;
    }

    // The thread's while it is busy.
    FilmReader mReader;
    DynamicArray<u8> mFile;
    Span<const u8> mBytes;
    char mName[256] = "";
    u32 mSoundTrack = 0;
    f32 mRoundStart = 0; // when a film that loops has last restarted
    f32 mSoundTime = 0;  // of what is decoded next
    u32 mPictureCount = 0;

    Ring<MoviePicture, kPictures> mPictures;
    Ring<MovieSound, kSounds> mSounds;
    std::atomic<State> mState = State::Closed;
    std::atomic<bool> mIsBusy = false;
    std::atomic<bool> mIsCancelled = false;
    std::atomic<bool> mIsLooped = false;
    std::atomic<bool> mIsSilent = false;
    std::atomic<bool> mArePicturesOver = false;
    std::atomic<bool> mIsSoundOver = false;
    std::atomic<u32> mMemory = 0;
    f32 mStartTime = -1;  // where the thread has to go on. Below 0: where it is
    f32 mWantedTime = -1; // likewise, for when it is no longer busy
};
}
