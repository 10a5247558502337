#pragma once

// The films of menus. Elements register the films that they show. One of the requested films plays at a time, and is
// released when nobody has requested it for more than four frames.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct MovieRequest
{
    const char *mName = "";
    i32 mTarget = -1; // texture on which it is shown
    u32 mFlags = 0;   // of MoviePlayer
    u32 mAudioTrack = 0;
    NameHash mSoundCategory = 0;
};

/// Enables films in menus. Start-up.
void StartMovies();
void ShutdownMovies();

/// Returns the film's id: the same for the same request, which then has one reference more.
i32 RegisterMovie(const MovieRequest &request);
/// Removes a reference, and with the last one the film.
void UnregisterMovie(i32 id);

/// Call each frame in which the film is wanted. Returns false if it can't be played, has ended, or if another one
/// plays.
bool RequestMoviePlay(i32 id);

/// A task of each frame: updates the films of menus, then all players.
void UpdateMovies();

/// Stops all films when a world ends. They stay registered.
void StopAllMovies();
}
