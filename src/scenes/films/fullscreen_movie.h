#pragma once

// A film over the whole screen. The game stands still meanwhile, but frames go on: who plays with others stays
// connected, and the window answers. Started by "GUIMenu.FMV.PlayFullscreen", by levels (movie_entities.h) and by code.
//
// Main thread.

#include "scenes/films/movie_player.h"

namespace Kovra
{
struct FullscreenMovie
{
    static constexpr u32 kOwnLanguage = 32;

    const char *mName = nullptr;
    u32 mAudioTrack = kOwnLanguage;
    f32 mSkipTime = -1; // seconds after which the player can end it. Below 0: he can't
    MovieScale mScale = MovieScale::Crop;
    bool mIsLooped = false;
    NameHash mSoundCategory = 0; // 0: that of films
    NameHash mMixerState = 0;
};

/// Enters the command and the message.
void StartFullscreenMovies();

/// From the next frame on. False with "-novid", and while another one plays.
bool PlayFullscreenMovie(const FullscreenMovie &movie);
bool IsFullscreenMoviePlaying();

/// In place of what the program does otherwise in a frame.
void StepFullscreenMovie();

/// Breaks it off.
void FinishFullscreenMovie();
}
