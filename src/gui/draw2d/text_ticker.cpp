#include "gui/draw2d/text_ticker.h"

#include "core/time/frame_timer.h"

#include <cmath>

namespace Kovra
{
/// Between the end of the text and its next beginning.
static constexpr char16_t kGap[] = u"        ";

bool TextTicker::Step(const char16_t *text, f32 size, u32 flags, const Rect &rect, f32 speed, f32 start)
{
    const f32 room = rect.mMax.x - rect.mMin.x;
    const f32 width = speed > 0 && room >= 1 ? MeasureLineWidth(text, size, ~0u, flags) : 0;
    if (!(width > 0) || width + start <= room)
    {
        Restart();
        return false;
    }
    mOffset = mIsStarted ? mOffset + gFrameTimer.mFrameTime * speed : -start;
    mPeriod = width + MeasureLineWidth(kGap, size);
    mOffset = std::fmod(mOffset, mPeriod);
    mIsStarted = true;
    return true;
}

void TextTicker::Draw(const TextRequest &request) const
{
    TextRequest part = request;
    part.mFlags &= ~u32{kTextCentre | kTextRight | kTextWrap | kTextJustify};
    part.mFlags |= kTextInRect;
    part.mClip = request.mClip ? request.mClip : request.mLayout;
    part.mCaret = -1;
    part.mX = -mOffset;
    DrawText2D(part);
    part.mX += mPeriod;
    DrawText2D(part);
}
}
