#pragma once

// A film: over the whole screen (fullscreen_movie.h), in a menu (movie_list.h) or on an object in the world
// (movie_entities.h). It appears on a texture, by its index.
//
//     MoviePlayer *player = new MoviePlayer;
//     if (player->Open("Films\\Opening.ogv", texture, 0))
//     {
//         player->Play();
//     }
//     ... until player->HasEnded()
//     ReleaseMoviePlayer(player);
//
// Requests that come while it is being opened are carried out afterwards. Main thread.

#include "audio/engine/sound_voice.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/geometry.h"
#include "platform/graphics/graphics.h"
#include "scenes/films/movie_decoder.h"

namespace Kovra
{
enum class MovieState : i32
{
    Created,
    Ready,
    Opening,
    Prepared, // size, length and sound are known
    Playing,
    Paused,
    Finished,
    Released, // deleted as soon as the thread is done with it
    Failed,
};

enum class MovieScale : i32
{
    Stretch,
    Letterbox,
    Crop,
};

class MoviePlayer
{
public:
    static constexpr i32 kWholeScreen = -1; // in place of a texture

    enum Flags : u32
    {
        Loops = 1,
        IsSilent = 2,
        DecoderOption = 4, // of the GUI's data; nothing depends on it
    };

    MoviePlayer();
    ~MoviePlayer();
    MoviePlayer(const MoviePlayer &) = delete;
    MoviePlayer &operator=(const MoviePlayer &) = delete;

    /// Returns false, with the state Failed, if another film has the texture.
    bool Open(const char *name, i32 target, u32 audioTrack);
    bool OpenMemory(Span<const u8> file, i32 target, u32 audioTrack);

    // These return false in a state that doesn't allow them.
    bool Play();
    bool Pause();
    bool Seek(f32 seconds);

    void Update();

    MovieState GetState() const { return mState; }
    bool HasEnded() const { return mState == MovieState::Finished || mState == MovieState::Failed; }
    /// Returns the seconds from its beginning.
    f32 GetPlaybackTime() const;
    /// Returns the time of the picture that is shown.
    f32 GetShownTime() const { return mOutput.mTime; }
    f32 GetDuration() const { return mDecoder.GetFormat().mDuration; }
    MoviePlayer *GetNext() const { return mNext; }
    u32 GetNameHash() const { return mNameHash; }
    i32 GetTarget() const { return mTarget; }
    /// Returns the part of the screen that a full-screen film covers, in pixels.
    Rect GetScreenRect() const;
    /// Returns the texture on which it is shown. kNoTexture: there is nothing to see yet.
    i32 GetTexture() const { return mOutput.mIsShown ? mOutput.mTexture : -1; }

    /// Call within a frame: copies the picture that is due to its texture.
    void ShowPicture();

    /// Writes three lines for developers. Leaves them unchanged while there is nothing to tell.
    void DescribeMovie(DynamicString &outName, DynamicString &outMemory, DynamicString &outVideo) const;

    u32 mFlags = 0;
    MovieScale mScale = MovieScale::Crop;
    bool mFollowsGameTime = true;
    bool mIsInWorld = false; // a material shows it, and reads its colours as light
    NameHash mSoundCategory;
    NameHash mMixerState = 0; // pushed while it plays
    /// Positions of its sound. Empty: from everywhere.
    DynamicArray<WorldSpeaker> mSpeakers;

private:
    friend void ReleaseMoviePlayer(MoviePlayer *player, bool immediately);
    friend void UpdateAllMoviePlayers();

    struct Output
    {
        Ref<Texture> mPicture;
        Ref<TextureView> mView;
        i32 mTexture = -1;
        u32 mNumber = 0; // of the picture that is there
        f32 mTime = 0;
        bool mIsShown = false;
    };

    bool BeginOpening(const char *name, i32 target);
    void FinishOpening();
    void ApplyMovieInfo();
    void CarryOutRequests();
    void FollowTime();
    void SetRate(f32 rate);
    bool CreateVoice();
    void FeedVoice();
    void ReleaseVoices();
    void ReleaseMovieOutput();
    void StopMixerState();

    MovieDecoder mDecoder;
    Output mOutput;
    DynamicString mName;
    NameHash mNameHash = 0;
    i32 mTarget = kWholeScreen;
    MovieState mState = MovieState::Ready;
    f32 mRate = 1;
    f32 mTime = 0; // goes on where it loops

    bool mIsPlayWanted = false;
    bool mIsPauseWanted = false;
    f32 mWantedTime = 0;
    bool mIsInfoApplied = false;
    bool mIsMixerStatePushed = false;

    VoiceHandle mVoice = kNoVoice;
    DynamicArray<VoiceHandle> mSpeakerVoices;

    MoviePlayer *mNext = nullptr; // in the order in which they were made
};

/// Ends the film and deletes the player, as soon as the thread is done with it. Accepts null.
void ReleaseMoviePlayer(MoviePlayer *player, bool immediately = false);

/// A task of each frame.
void UpdateAllMoviePlayers();
/// Call within a frame: copies new pictures to their textures.
void ShowMoviePictures();
/// Draws the subtitles of the films that play.
void DrawMovieSubtitles();

u32 GetMoviePlayerCount();

/// Writes "1.5 M" for 1.5 x 2^20.
void FormatByteSize(u32 bytes, DynamicString &outText);
}
