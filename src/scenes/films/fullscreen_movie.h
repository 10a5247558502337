#pragma once

// Plays a film over the whole screen. The game is paused meanwhile, but frames go on: network players stay connected,
// and the window responds. Started by "GUIMenu.FMV.PlayFullscreen", by levels (movie_entities.h) and by code.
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

/// Registers the command and the message.
void StartFullscreenMovies();

/// Starts a film in the next frame. Returns false with "-novid", and while another one plays.
bool PlayFullscreenMovie(const FullscreenMovie &movie);
bool IsFullscreenMoviePlaying();

/// Runs a frame of the film, in place of everything that the program does otherwise.
void StepFullscreenMovie();

/// Aborts the film.
void FinishFullscreenMovie();
}
