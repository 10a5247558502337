#pragma once

// Subtitles and notices over the picture, scaled with its size.
//
// Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Sets the player's option.
void SetCaptionsShown(bool areShown);

/// Draws a line below the middle of the picture. A text that begins with "}" is shown whatever the option says.
void DrawCaptionLine(const char16_t *text, f32 alpha);

/// Draws a text at the upper edge.
void DrawSubtitleText(const char16_t *text);

/// Draws a text at the lower edge, in the black bar if there is one.
void DrawBottomMessage(const char16_t *text, f32 alpha);

/// Draws a small text in the lower right corner: a key that does something now.
void DrawCornerHint(const char16_t *text, f32 alpha);
}
