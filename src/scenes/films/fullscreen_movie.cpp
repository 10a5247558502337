#include "scenes/films/fullscreen_movie.h"

#include "audio/audio.h"
#include "audio/music/music.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/startup/command_line.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/system_messages.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/overlay_quad.h"
#include "render/core/renderer.h"
#include "resources/text/languages.h"
#include "scenes/cutscene_registry.h"

#include <cstdlib>
#include <cstring>
#include <strings.h>
#include <utility>

namespace Kovra
{
namespace
{
struct Request
{
    MoviePlayer *mPlayer = nullptr;
    char mName[256] = "";
    u32 mAudioTrack = 0;
    f32 mSkipTime = -1;
    bool mCanBeSkipped = false; // from that time on, also when the film restarts
    bool mIsSkipPressed = false;
    bool mIsForAll = false; // the level shows it on all machines
    f32 mTimeScale = 1;     // that the game had before
};
Request sRequest;
}

bool IsFullscreenMoviePlaying()
{
    return sRequest.mPlayer != nullptr;
}

bool PlayFullscreenMovie(const FullscreenMovie &movie)
{
    if (sRequest.mPlayer || HasCommandLineSwitch("-novid"))
    {
        return false;
    }
    auto *player = new MoviePlayer;
    player->mFlags = (movie.mIsLooped ? u32(MoviePlayer::Loops) : 0) |
                     (HasCommandLineSwitch("-nosound") ? u32(MoviePlayer::IsSilent) : 0);
    player->mFollowsGameTime = false;
    player->mScale = movie.mScale;
    player->mSoundCategory = movie.mSoundCategory ? movie.mSoundCategory : player->mSoundCategory;
    player->mMixerState = movie.mMixerState;
    sRequest = {.mPlayer = player,
                .mAudioTrack =
                    movie.mAudioTrack == FullscreenMovie::kOwnLanguage ? GetLanguageIndex() : movie.mAudioTrack,
                .mSkipTime = movie.mSkipTime,
                .mTimeScale = std::exchange(gFrameTimer.mTimeScale, 0.0f)};
    FormatString(sRequest.mName, sizeof(sRequest.mName), "%s", movie.mName);
    PauseMusic();
    PauseCameraShakes(true); // or the pad would rumble on
    return true;
}

void FinishFullscreenMovie()
{
    if (sRequest.mPlayer)
    {
        ReleaseMoviePlayer(sRequest.mPlayer);
        gFrameTimer.mTimeScale = sRequest.mTimeScale;
        sRequest = {};
        ResumeMusic();
        PauseCameraShakes(false);
    }
}

static bool IsSkipControlDown()
{
    bool isDown = IsInputButtonDown(kKeyboardMouse, kKeyEscape) || IsInputButtonDown(kKeyboardMouse, kKeySpace) ||
                  IsInputButtonDown(kKeyboardMouse, kKeyReturn) || IsInputButtonDown(kKeyboardMouse, kMouseButton1);
    for (u32 pad = kFirstPad; pad < kInputDeviceCount; ++pad)
    {
        isDown = isDown || IsInputButtonDown(pad, kPadStart) || IsInputButtonDown(pad, kPadA);
    }
    return isDown;
}

/// It ends when he lets go, so that the game doesn't take the key for its own.
static bool CheckMovieSkip()
{
    if (sRequest.mIsSkipPressed)
    {
        return !IsAnyDeviceInputActive(false);
    }
    sRequest.mCanBeSkipped |= sRequest.mSkipTime >= 0 && sRequest.mPlayer->GetPlaybackTime() >= sRequest.mSkipTime;
    sRequest.mIsSkipPressed = sRequest.mCanBeSkipped && IsSkipControlDown();
    return false;
}

static void DrawFullscreenMovieFrame()
{
    BeginFramePass();
    if (gContext)
    {
        FillScreen(0xFF000000);
        ShowMoviePictures();
        if (const i32 texture = sRequest.mPlayer->GetTexture(); texture != kNoTexture)
        {
            const Rect place = sRequest.mPlayer->GetScreenRect();
            const Vector2 size = place.mMax - place.mMin;
            OverlayQuad quad{.mTexture = texture};
            SetOverlayQuadRect(quad, place.mMin.x, place.mMin.y, size.x, size.y);
            SetOverlayQuadUV(quad, 0, 0, 1, 1);
            SubmitOverlayQuad(quad);
        }
        DrawMovieSubtitles();
        FlushOverlayDrawing();
        DrawConsolePass();
    }
    EndFramePass();
}

void StepFullscreenMovie()
{
    UpdateInputDevices();
    UpdateAudio(kUpdateMixer | kUpdateSounds | kUpdateMusic);
    if (!sRequest.mPlayer)
    {
        return; // a message has ended it in this frame
    }
    MoviePlayer &player = *sRequest.mPlayer;
    if (player.GetState() == MovieState::Ready &&
        player.Open(sRequest.mName, MoviePlayer::kWholeScreen, sRequest.mAudioTrack))
    {
        player.Play();
    }
    UpdateAllMoviePlayers();
    DrawFullscreenMovieFrame();
    const bool isSkipped = !player.HasEnded() && CheckMovieSkip();
    if (isSkipped && sRequest.mIsForAll)
    {
        TellOthersToSkip();
    }
    if (isSkipped || player.HasEnded())
    {
        FinishFullscreenMovie();
    }
}

// Requests

static void ReadWord(const char *word, FullscreenMovie &movie)
{
    constexpr char kSkip[] = "-skip=";
    constexpr u32 kSkipLength = sizeof(kSkip) - 1;
    constexpr std::pair<const char *, MovieScale> kScales[] = {
        {"-crop", MovieScale::Crop}, {"-letterbox", MovieScale::Letterbox}, {"-stretchtofit", MovieScale::Stretch}};
    for (const auto &[name, scale] : kScales)
    {
        if (strcasecmp(word, name) == 0)
        {
            movie.mScale = scale;
            return;
        }
    }
    if (strcasecmp(word, "-loop") == 0)
    {
        movie.mIsLooped = true;
    }
    else if (strncasecmp(word, kSkip, kSkipLength) == 0)
    {
        movie.mSkipTime = std::strtof(word + kSkipLength, nullptr);
    }
    else
    {
        movie.mName = word;
    }
}

static bool PlayByConsole(const char16_t *argument, bool)
{
    char text[257] = "";
    for (u32 index = 0; index + 1 < sizeof(text) && argument[index]; ++index)
    {
        text[index] = argument[index] < 0x80 ? static_cast<char>(argument[index]) : '?';
        text[index + 1] = 0;
    }
    FullscreenMovie movie;
    char *rest = nullptr;
    for (const char *word = strtok_r(text, " \t", &rest); word; word = strtok_r(nullptr, " \t", &rest))
    {
        ReadWord(word, movie);
    }
    if (movie.mName)
    {
        PlayFullscreenMovie(movie);
    }
    return true;
}

static bool PlayMessageMovie(const EntityMessage &message)
{
    const auto *payload = message.GetPayload<FilmPayload>();
    if (!payload || !IsSentByHost(message))
    {
        return true;
    }
    char name[sizeof(payload->mName)];
    std::memcpy(name, payload->mName, sizeof(name));
    name[sizeof(name) - 1] = 0;
    const bool isPlaying = PlayFullscreenMovie({.mName = name,
                                                .mSkipTime = static_cast<f32>(payload->mBytes[1]),
                                                .mScale = static_cast<MovieScale>(payload->mBytes[0]),
                                                .mIsLooped = payload->mBytes[2] != 0,
                                                .mSoundCategory = payload->mWords[0],
                                                .mMixerState = payload->mWords[1]});
    sRequest.mIsForAll |= isPlaying && IsNetworkGame();
    return true;
}

void StartFullscreenMovies()
{
    sRequest = {};
    RegisterRawTextCommand(
        u"GUIMenu.FMV.PlayFullscreen",
        PlayByConsole,
        "Play full-screen FMV <filename> : Play full-screen FMV (which blocks until skipped/completed")
        ->mNeedsArgument = true;
    SetEngineMessageHandler(MessageId::PlayFullScreenFilm, PlayMessageMovie);
}
}
