/*
 * Draws captions and notices in fixed boxes, given as fractions of the picture. Each public
 * function selects its font first and then calls DrawCaption, which uses whatever font is
 * selected. Only DrawCaptionLine obeys the player's option.
 */
#include "gui/draw2d/captions.h"

#include "gui/core/virtual_screen.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/draw2d/text_layout.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// The name of the captions' own font, by its hash. Data need not have it.
static constexpr NameHash kCaptionFont = 0x7430bbf4;

static bool sAreCaptionsShown = true;

void SetCaptionsShown(bool areShown)
{
    sAreCaptionsShown = areShown;
}

static void DrawCaption(const char16_t *text, const Rect &box, f32 lineSpacing, f32 size, f32 alpha, u32 flags,
                        u32 side = kTextCentre)
{
    // Clamped first, because a value above 255 would spill out of the top byte. An alpha of 0.5
    // gives 128 and the colour 0x80FFFFFF.
    const u32 opacity = static_cast<u32>(std::lround(std::clamp(alpha, 0.0f, 1.0f) * 255));
    DrawText2D({.mText = text,
                .mClip = &box,
                .mLineSpacing = lineSpacing,
                .mSize = size * GetScreenScale().y,
                .mColour = opacity << 24 | 0xFFFFFF,
                .mFlags = flags | kTextInFractions | kTextInRect | side | kTextWrap});
}

void DrawCaptionLine(const char16_t *text, f32 alpha)
{
    const bool isAlwaysShown = text && text[0] == '}';
    if (text && (sAreCaptionsShown || isAlwaysShown))
    {
        SelectFont(FindFontByHash(kCaptionFont));
        // Adding the flag skips the leading "}", which is a mark and not part of the text.
        DrawCaption(text + isAlwaysShown, {{0.25f, 0.74f}, {0.75f, 1}}, 0.8f, 0.75f, alpha, kTextDarkShadow);
    }
}

void DrawSubtitleText(const char16_t *text)
{
    ResetFont();
    DrawCaption(text, {{0.06f, 0}, {0.94f, 0.125f}}, 0.75f, 0.9f, 1, kTextMiddle);
}

void DrawCornerHint(const char16_t *text, f32 alpha)
{
    ResetFont();
    DrawCaption(text, {{0.8f, 0.94f}, {0.975f, 0.985f}}, 0.75f, 0.6f, alpha, kTextMiddle, kTextRight);
}

void DrawBottomMessage(const char16_t *text, f32 alpha)
{
    // A margin of 0.2 starts the box at 0.8, on the bar's edge. A bar thinner than an eighth
    // leaves it at 0.875, so the text keeps its room.
    const f32 top = std::min(1 - GetLetterboxMargin(), 0.875f);
    ResetFont();
    DrawCaption(text, {{0.06f, top}, {0.94f, 1}}, 0.75f, 0.9f, alpha, kTextMiddle);
}
}
