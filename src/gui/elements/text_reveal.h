#pragma once

// Reveals a text bit by bit, each time that it comes into sight: after a delay, letter by letter, faded in, and from
// changing letters if wanted. A cursor may run ahead.
//
//     TextRequest request = ...;
//     if (mReveal->ApplyTo(request))
//     {
//         DrawText2D(request);
//     }

#include "gui/draw2d/text_layout.h"

namespace Kovra
{
class RecordFields;

class TextRevealEffect
{
public:
    enum class Order : u32
    {
        Forwards,
        EachLineBackwards, // one line after the other
        LastLineFirst,
        Backwards,
        AllLinesForwards, // together
        AllLinesBackwards,
    };

    /// Restarts with the next drawing. Call it when the text has changed.
    void Restart() { mLastFrame = kNever; }

    /// Call it each frame before drawing the text. Returns false while there is nothing to draw. The effect must live
    /// until the text is drawn.
    bool ApplyTo(TextRequest &request);

    void TransferFields(RecordFields &fields) const;

    // Times in seconds.
    f32 mDelay = 0;
    bool mIsPerGlyph = false;       // else all at once
    u32 mGlyphsPerSecond = 100;     // 0: all at once as well
    f32 mFadeTime = 0;              // of each letter; 0: none
    Order mOrder = Order::Forwards; // an unknown one shows nothing
    bool mIsScrambled = false;
    f32 mScrambleStep = 0; // from one letter to the next
    f32 mScrambleTime = 0; // until the right one
    bool mHasCursor = false;
    f32 mCursorBlink = 0; // half a period, once the text is there; 0: steady
    f32 mCursorLife = 0;  // after the text; 0: for ever

private:
    static constexpr u32 kNever = ~0u;

    bool FilterGlyph(TextGlyph &glyph) const;
    f32 GetGlyphAge(const TextGlyph &glyph) const;
    f32 GetGlyphTime() const;
    bool IsCursorShown() const;

    u32 mLastFrame = kNever;
    f32 mElapsed = 0;
    u32 mLength = 0; // of the text
};
}
