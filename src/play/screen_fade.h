#pragma once

// Fades the picture to a colour and back: at the start and the end of a level, and where data asks for it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class FadeMode : u8
{
    None,
    ToColour, // and keeps it until another fade or StopScreenFade
    FromColour,
};

/// Replaces a running fade. The colour is ARGB; its alpha is the strength of the fade at its end. atEnd: called in each
/// frame in which the picture has the full colour. isLast: a benchmark ends with it.
void StartScreenFade(FadeMode mode, f32 seconds, u32 colour, bool stopsWhilePaused = false, void (*atEnd)() = nullptr,
                     bool isLast = true);
void StopScreenFade();

bool IsScreenFadeActive();
/// True if nothing changes any more: there is no fade, or the picture has reached its colour.
bool IsScreenFadeSettled();
/// True once the picture has reached the colour of a fade after which a benchmark ends.
bool HasLastScreenFadeEnded();
/// Returns false during a fade from a colour, and once a fade to a colour has begun to show. Fades that stop while the
/// game is paused always allow menus, or they would block the pause menu for ever.
bool ScreenFadeAllowsMenus();

/// Once a frame.
void AdvanceScreenFade();

/// The colour to draw over the picture, ARGB. 0: none.
u32 GetScreenFadeColour();
}
