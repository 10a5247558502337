#pragma once

// What somebody says, and notices of the game, as text over the picture, as large as the picture asks for.
//
// Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// The player's option.
void SetCaptionsShown(bool areShown);

/// Below the middle of the picture. A text that begins with "}" is shown whatever the option says.
void DrawCaptionLine(const char16_t *text, f32 alpha);

/// At the upper edge.
void DrawSubtitleText(const char16_t *text);

/// At the lower edge, in the black bar if there is one.
void DrawBottomMessage(const char16_t *text, f32 alpha);

/// Small, in the lower right corner: a key that does something now.
void DrawCornerHint(const char16_t *text, f32 alpha);
}
