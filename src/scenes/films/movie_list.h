#pragma once

// The films of menus. Elements register what they show; of those that are wanted one plays at a time, and it goes when
// nobody has asked for it for more than four frames.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct MovieRequest
{
    const char *mName = "";
    i32 mTarget = -1; // the texture that it is shown on
    u32 mFlags = 0;   // of MoviePlayer
    u32 mAudioTrack = 0;
    NameHash mSoundCategory = 0;
};

/// Start-up: films are seen in menus from now on.
void StartMovies();
void ShutdownMovies();

/// The number of the film: the same for the same request, which then has one reference more.
i32 RegisterMovie(const MovieRequest &request);
/// With the last reference it goes.
void UnregisterMovie(i32 id);

/// Each frame in which it is wanted. False: it can't be played, has come to its end, or another one plays.
bool RequestMoviePlay(i32 id);

/// A task of each frame: the films of menus, then all players.
void UpdateMovies();

/// When a world ends: nothing plays any more. What is registered stays.
void StopAllMovies();
}
