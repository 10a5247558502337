#pragma once

// The look of the menus: lamplight against a cold evening, with one typeface and one accent colour. Sizes are in page
// units; a page is 1280 x 720.

#include "core/maths/geometry.h"
#include "data/fonts/painting.h"

namespace Kovra::Look
{
inline constexpr Vector4 kAccent = MakePaint(0xF2B15A);       // lamplight: the widget with the focus
inline constexpr Vector4 kBright = MakePaint(0xF3EEE3);       // headings
inline constexpr Vector4 kMuted = MakePaint(0xA9B0C4);        // all other texts
inline constexpr Vector4 kNight = MakePaint(0x080B16);        // panels and shades
inline constexpr Vector4 kPanel = MakePaint(0x0A0B1A, 0.84f); // behind texts; lit windows mustn't shine through
inline constexpr Vector4 kWhite = MakePaint(0xFFFFFF);        // leaves a picture unchanged

// Text sizes. At size 1 a line is 40 units high.
inline constexpr f32 kHeadingSize = 1.7f;
inline constexpr f32 kItemSize = 0.9f;
inline constexpr f32 kBodySize = 0.72f;
inline constexpr f32 kHintSize = 0.6f;

inline constexpr Vector2 kPageSize = {1280, 720};
inline constexpr f32 kMargin = 96; // left of headings, menus and hints
inline constexpr f32 kMenuTop = 330;
inline constexpr f32 kRowHeight = 50;

/// Area of a page's background, for screens from 5:4 to 24:9.
inline constexpr Rect kWholeScreen = {{-320, -152}, {1600, 872}};

// Textures: pictures.cpp and backdrop.cpp. The first six are white and get their colour on the page.
inline constexpr char kGlowTexture[] = "\\GUI\\glow.dds";
inline constexpr char kLineTexture[] = "\\GUI\\line.dds"; // horizontal; fades at both ends
inline constexpr char kDiamondTexture[] = "\\GUI\\diamond.dds";
inline constexpr char kKeyTexture[] = "\\GUI\\key.dds";
inline constexpr char kLockTexture[] = "\\GUI\\lock.dds";
inline constexpr char kTowerTexture[] = "\\GUI\\tower.dds";
inline constexpr char kMistTexture[] = "\\GUI\\mist.dds"; // repeats sideways
inline constexpr char kFortTexture[] = "\\GUI\\fort.dds"; // covers kWholeScreen

/// The burning lamps in that picture.
inline constexpr Vector2 kFortLamps[] = {{843, 449}, {893, 449}, {1047, 262}};

// Animations: animations.cpp.
inline constexpr char kPageFade[] = "PageFade";       // fades in when the page opens, and out when it closes
inline constexpr char kFocusFade[] = "FocusFade";     // visible while its widget has the focus
inline constexpr char kFocusColour[] = "FocusColour"; // from muted to the accent with the focus
inline constexpr char kPulse[] = "Pulse";
inline constexpr char kFlicker[] = "Flicker";
inline constexpr char kDrift[] = "Drift"; // for textures that repeat
}
