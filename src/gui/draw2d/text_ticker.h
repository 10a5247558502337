#pragma once

// Scrolls a text that is longer than its place from right to left, again and again.
//
//     if (mTicker.Step(text, size, flags, rect, mTickerSpeed))
//     {
//         mTicker.Draw(request);
//     }
//
// Main thread.

#include "gui/draw2d/text_layout.h"

namespace Kovra
{
class TextTicker
{
public:
    /// Starts from the beginning. Call it when the text is shown again.
    void Restart() { *this = {}; }

    /// Call it once a frame, with the font, size and flags that the text is drawn in. Speed in pixels a second; start:
    /// where the text begins, counted from the rectangle's left side. Returns false if the text fits and needs no
    /// ticker.
    bool Step(const char16_t *text, f32 size, u32 flags, const Rect &rect, f32 speed, f32 start = 0);

    /// Draws the text into the request's rectangle, on one line.
    void Draw(const TextRequest &request) const;

private:
    bool mIsStarted = false;
    f32 mOffset = 0; // pixels to the left
    f32 mPeriod = 0; // pixels from one beginning of the text to the next
};
}
