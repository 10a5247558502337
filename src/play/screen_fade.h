#pragma once

// The picture goes to a colour and comes back from it: at the start and the end of a level, and where data wants it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class FadeMode : u8
{
    None,
    ToColour, // and stays there until another fade or StopScreenFade
    FromColour,
};

/// The colour is ARGB; its alpha is how far the fade goes. A fade that runs is replaced. atEnd: called in each frame
/// that the picture has all of the colour.
void StartScreenFade(FadeMode mode, f32 seconds, u32 colour, bool stopsWhilePaused = false, void (*atEnd)() = nullptr);
void StopScreenFade();

bool IsScreenFadeActive();
/// Nothing moves any more: no fade, or the picture has reached its colour.
bool IsScreenFadeSettled();
/// No menu opens during a fade from a colour, nor once one to a colour has begun to show. One that stops while the game
/// is paused would keep the menu of the pause away for ever.
bool ScreenFadeAllowsMenus();

/// Once a frame.
void AdvanceScreenFade();

/// What to draw over the picture, ARGB. 0: nothing.
u32 GetScreenFadeColour();
}
