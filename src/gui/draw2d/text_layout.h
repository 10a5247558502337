#pragma once

// Text on the screen: broken into lines, placed in a rectangle, drawn in the current font (fonts.h).
//
//     SelectFont(mFont);
//     DrawText2D({.mText = u"Ready?", .mLayout = &rect, .mSize = 0.8f, .mFlags = kTextInRect | kTextCentre});
//
// Besides letters a text may hold
//   U+000A            the end of a line
//   U+E000 1.5 U+E000 at its beginning: so much larger
//   U+E800 to U+E876  the sign of a button, or of what the player has bound to an action: button_glyphs.h
//   U+E880 to U+E883  the beginning of a coloured part, U+E884 to U+E887 its end
//
// Main thread; drawing within a frame.

#include "core/maths/geometry.h"
#include "core/text/format.h"

namespace Kovra
{
/// Data files hold these numbers.
enum TextFlags : u32
{
    kTextInFractions = 0x1, // places and sizes are fractions of the picture, results as well
    kTextCentre = 0x4,      // each line
    kTextRight = 0x8,
    kTextInViewport = 0x10, // fractions of the current view's part of the picture
    kTextBottom = 0x20,     // the whole text
    kTextMiddle = 0x40,
    kTextWrap = 0x80,      // at the width of the layout rectangle
    kTextInRect = 0x100,   // x and y are relative to the rectangle's corner; with kTextWrap x is ignored
    kTextCapitals = 0x200, // a to z
    kTextMeasureOnly = 0x400,
    kTextJustify = 0x800,
    kTextFormat = 0x1000, // for functions with arguments: inserts them, else the text is drawn as it is
    kTextDarkShadow = 0x2000,
    kTextLightShadow = 0x4000,
    kTextScaled = 0x8000,   // for text elements: grows with its rectangle
    kTextSnapped = 0x10000, // lines begin at whole pixels
};

/// A glyph that is about to be drawn.
struct TextGlyph
{
    char16_t mCode;
    u32 mColour;
    u32 mIndex;     // in the text
    u32 mLineStart; // index of the line's first character
    u32 mLineEnd;   // index after its last character
};

struct TextRequest
{
    const char16_t *mText = nullptr;
    const Rect *mLayout = nullptr; // lines are placed and wrapped in it; null: in the clip rectangle
    const Rect *mClip = nullptr;   // nothing is drawn beyond it; null: the whole picture
    f32 mX = 0;
    f32 mY = 0;
    f32 mLineSpacing = 1; // factor of the font's line height
    f32 mSize = 1;
    u32 mColour = 0xFFFFFFFF; // ARGB
    u32 mFlags = 0;           // TextFlags

    i32 mCaret = -1; // "_" is drawn at this character, or after the last one
    bool mIsCaretSteady = false;

    /// For texts that appear bit by bit. Called for each glyph; may change code and colour, and returns false to leave
    /// it out. It must not draw or measure text itself.
    bool (*mFilter)(TextGlyph &glyph, void *owner) = nullptr;
    void *mFilterOwner = nullptr;
};

/// End of a drawn text, in the units of the request.
struct TextExtent
{
    bool mIsDrawn = false; // any of it
    f32 mLastLineEnd = 0;  // x
    f32 mRightmost = 0;    // x of the longest line's end
    f32 mBottom = 0;       // y of the next line; with kTextBottom that of the first
};

TextExtent DrawText2D(const TextRequest &request);

// Measuring. The rectangle is the layout rectangle.

f32 MeasureTextHeight(const char16_t *text, const Rect &rect, f32 lineSpacing, f32 size, u32 flags);
/// Width of the longest line.
f32 MeasureTextWidth(const char16_t *text, const Rect &rect, f32 size, u32 flags);
/// Width of the first `count` characters without wrapping, in pixels. Only kTextCapitals matters of the flags.
f32 MeasureLineWidth(const char16_t *text, f32 size, u32 count = ~0u, u32 flags = 0);
f32 MeasureNarrowTextWidth(const char *text, f32 size, u32 count = ~0u);

/// Returns the size factor at the beginning of a text, 1 if there is none.
f32 GetTextSizePrefix(const char16_t *text);

struct TextLine
{
    u32 mNext = 0;  // index of the next line's first character
    f32 mWidth = 0; // without trailing blanks, with the hyphen
    u32 mWords = 0;
    bool mHasHyphen = false; // a word is broken
    bool mEndsParagraph = false;
};

/// Returns the first line that fits the width, in pixels. It has at least one character.
TextLine FitTextLine(const char16_t *text, f32 width, f32 size);

/// Cuts a text to the width, ending in "..." if wanted. Returns false if it doesn't fit even then.
bool FitTextToWidth(char16_t *text, f32 width, f32 size, bool withEllipsis);

// Draw a text with arguments. Texts longer than 255 characters are cut.

void DrawFormattedText(const TextRequest &request, const FormatArgument *arguments, u32 count);
void DrawFormattedText(const TextRequest &request, const char *text, const FormatArgument *arguments, u32 count);

template <typename... Arguments>
void DrawTextAtSized(f32 x, f32 y, f32 size, u32 colour, u32 flags, const char16_t *text, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    DrawFormattedText({text, nullptr, nullptr, x, y, 1, size, colour, flags}, list, sizeof...(arguments));
}

template <typename... Arguments>
void DrawNarrowTextAtSized(f32 x, f32 y, f32 size, u32 colour, u32 flags, const char *text, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    DrawFormattedText({nullptr, nullptr, nullptr, x, y, 1, size, colour, flags}, text, list, sizeof...(arguments));
}

template <typename... Arguments>
void DrawNarrowTextAt(f32 x, f32 y, u32 colour, u32 flags, const char *text, Arguments... arguments)
{
    DrawNarrowTextAtSized(x, y, 1, colour, flags, text, arguments...);
}
}
