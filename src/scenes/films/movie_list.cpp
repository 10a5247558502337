#include "scenes/films/movie_list.h"

#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "gui/draw2d/gui_overlay.h"
#include "gui/elements/fmv_element.h"
#include "platform/system/clock.h"
#include "play/subtitle.h"
#include "resources/chunks/chunk_file.h"
#include "scenes/cutscene_registry.h"
#include "scenes/films/fullscreen_movie.h"
#include "scenes/films/movie_player.h"
#include "scenes/films/movie_subtitles.h"

#include <cstring>
#include <utility>

namespace Kovra
{
namespace
{
struct Entry
{
    i32 mId = 0;
    DynamicString mName;
    MovieRequest mRequest; // without its name
    u32 mReferences = 1;
    MoviePlayer *mPlayer = nullptr;
    u32 mLastRequest = 0; // frame
    bool mHasFailed = false;
};
DynamicArray<Entry> sEntries;
i32 sNextId;
}

static Entry *FindEntry(i32 id)
{
    for (Entry &entry : sEntries)
    {
        if (entry.mId == id)
        {
            return &entry;
        }
    }
    return nullptr;
}

static void StopEntry(Entry &entry)
{
    ReleaseMoviePlayer(std::exchange(entry.mPlayer, nullptr));
}

static bool IsSame(const Entry &entry, const MovieRequest &request)
{
    const MovieRequest &own = entry.mRequest;
    return std::strcmp(entry.mName.GetText(), request.mName) == 0 && own.mTarget == request.mTarget &&
           own.mFlags == request.mFlags && own.mAudioTrack == request.mAudioTrack &&
           own.mSoundCategory == request.mSoundCategory;
}

i32 RegisterMovie(const MovieRequest &request)
{
    for (Entry &entry : sEntries)
    {
        if (IsSame(entry, request))
        {
            ++entry.mReferences;
            return entry.mId;
        }
    }
    Entry entry;
    entry.mId = sNextId++;
    entry.mName.AssignText(request.mName);
    entry.mRequest = request;
    entry.mRequest.mName = "";
    const i32 id = entry.mId;
    return sEntries.GrowAndAppend(std::move(entry)) ? id : -1;
}

void UnregisterMovie(i32 id)
{
    Entry *entry = FindEntry(id);
    if (entry && --entry->mReferences == 0)
    {
        StopEntry(*entry);
        sEntries.RemoveArrayElements(static_cast<u32>(entry - sEntries.begin()));
    }
}

static bool IsAnyPlaying()
{
    for (const Entry &entry : sEntries)
    {
        if (entry.mPlayer)
        {
            return true;
        }
    }
    return false;
}

static bool BeginEntry(Entry &entry)
{
    entry.mPlayer = new MoviePlayer;
    entry.mPlayer->mFlags = entry.mRequest.mFlags;
    entry.mPlayer->mFollowsGameTime = false;
    if (entry.mRequest.mSoundCategory)
    {
        entry.mPlayer->mSoundCategory = entry.mRequest.mSoundCategory;
    }
    return entry.mPlayer->Open(entry.mName.GetText(), entry.mRequest.mTarget, entry.mRequest.mAudioTrack) &&
           entry.mPlayer->Play();
}

bool RequestMoviePlay(i32 id)
{
    Entry *entry = FindEntry(id);
    if (!entry || entry->mHasFailed || (!entry->mPlayer && IsAnyPlaying()))
    {
        return false;
    }
    entry->mLastRequest = gFrameTimer.mFrameCounter;
    if ((!entry->mPlayer && !BeginEntry(*entry)) || entry->mPlayer->GetState() == MovieState::Failed)
    {
        entry->mHasFailed = true;
        StopEntry(*entry);
        return false;
    }
    return !entry->mPlayer->HasEnded();
}

void UpdateMovies()
{
    constexpr u32 kPatience = 4; // frames
    for (Entry &entry : sEntries)
    {
        if (entry.mPlayer && entry.mLastRequest + kPatience < gFrameTimer.mFrameCounter)
        {
            StopEntry(entry);
        }
    }
    UpdateAllMoviePlayers();
}

void StopAllMovies()
{
    FinishFullscreenMovie();
    for (Entry &entry : sEntries)
    {
        StopEntry(entry);
    }
}

static i32 RegisterElement(const FMVElement &element)
{
    const u32 flags = (element.mIsLooped ? u32(MoviePlayer::Loops) : 0) |
                      (element.mHasSound ? 0 : u32(MoviePlayer::IsSilent)) |
                      (element.mDecoderOption ? u32(MoviePlayer::DecoderOption) : 0);
    return RegisterMovie({.mName = element.mMovieName.GetText(),
                          .mTarget = element.mTexture,
                          .mFlags = flags,
                          .mAudioTrack = element.mAudioTrack,
                          .mSoundCategory = element.mSoundCategory});
}

/// Other elements may still show the film. If none does, it ends soon by itself.
static void StopElement(i32 id)
{
    Entry *entry = FindEntry(id);
    if (entry && entry->mReferences == 1)
    {
        StopEntry(*entry);
    }
}

static void ShowFilms()
{
    ShowMoviePictures();
    if (*GetSubtitle(!HasCutsceneView()) == 0) // what people say in the level has the same place
    {
        DrawMovieSubtitles();
    }
}

void StartMovies()
{
    sEntries.ClearBuffer();
    sNextId = 0;
    StartMovieThread();
    SetChunkReader(ChunkCode("SUBT"), ReadSubtitleChunk);
    gMovieElementHooks = {.mRegister = RegisterElement,
                          .mUnregister = UnregisterMovie,
                          .mKeepPlaying = RequestMoviePlay,
                          .mStop = StopElement};
    gOverlayHooks.mShowFilms = ShowFilms;
    StartFullscreenMovies();
}

void ShutdownMovies()
{
    StopAllMovies();
    gMovieElementHooks = {};
    gOverlayHooks.mShowFilms = nullptr;
    sEntries.ClearBuffer();
    constexpr u32 kPatience = 4000; // half milliseconds: the thread may still have some of them
    for (u32 wait = 0; GetMoviePlayerCount() > 0 && wait < kPatience; ++wait)
    {
        SleepSystemThread(500);
        UpdateAllMoviePlayers();
    }
    StopMovieThread();
    ClearSubtitleTable();
}
}
