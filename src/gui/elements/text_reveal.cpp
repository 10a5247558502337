#include "gui/elements/text_reveal.h"

#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Seconds from one letter to the next.
f32 TextRevealEffect::GetGlyphTime() const
{
    return mIsPerGlyph && mGlyphsPerSecond > 0 ? 1 / static_cast<f32>(mGlyphsPerSecond) : 0;
}

/// Seconds since it came into sight, 0 or less before that.
f32 TextRevealEffect::GetGlyphAge(const TextGlyph &glyph) const
{
    u32 rank = 0;
    switch (mOrder)
    {
    case Order::Forwards:
        rank = glyph.mIndex;
        break;
    case Order::EachLineBackwards:
        rank = glyph.mLineStart + glyph.mLineEnd - glyph.mIndex;
        break;
    case Order::LastLineFirst:
        rank = glyph.mIndex + mLength - glyph.mLineStart - glyph.mLineEnd;
        break;
    case Order::Backwards:
        rank = mLength - glyph.mIndex;
        break;
    case Order::AllLinesForwards:
        rank = glyph.mIndex - glyph.mLineStart;
        break;
    case Order::AllLinesBackwards:
        rank = glyph.mLineEnd - glyph.mIndex;
        break;
    default:
        return mIsPerGlyph ? 0 : mElapsed - mDelay;
    }
    return mElapsed - mDelay - GetGlyphTime() * static_cast<f32>(rank);
}

/// Uses only 25 letters, so Z never appears.
static char16_t ScrambleLetter(char16_t code, u32 number)
{
    if (code >= '0' && code <= '9')
    {
        return static_cast<char16_t>('0' + number % 10);
    }
    return static_cast<char16_t>((code >= 'a' && code <= 'z' ? 'a' : 'A') + number % 25);
}

bool TextRevealEffect::FilterGlyph(TextGlyph &glyph) const
{
    const f32 age = GetGlyphAge(glyph);
    if (mIsPerGlyph && !(age > 0))
    {
        return false;
    }
    if (mFadeTime > 0 && age < mFadeTime)
    {
        const f32 alpha = static_cast<f32>(glyph.mColour >> 24) * age / mFadeTime;
        glyph.mColour = (glyph.mColour & 0x00FFFFFF) | static_cast<u32>(std::max(alpha, 0.0f)) << 24;
    }
    if (mIsScrambled && mScrambleStep > 0 && age < mScrambleTime && glyph.mCode != ' ')
    {
        const u32 step = static_cast<u32>(std::fmin(age / mScrambleStep, 1e9f));
        glyph.mCode = ScrambleLetter(glyph.mCode, step + glyph.mCode + glyph.mIndex);
    }
    return true;
}

bool TextRevealEffect::IsCursorShown() const
{
    const f32 finishedFor = mElapsed - mDelay - GetGlyphTime() * static_cast<f32>(mLength);
    if (!mHasCursor || finishedFor < 0)
    {
        return mHasCursor;
    }
    const bool isOver = mCursorLife > 0 && finishedFor > mCursorLife;
    const bool isDark = mCursorBlink > 0 && std::fmod(mElapsed, 2 * mCursorBlink) < mCursorBlink;
    return !isOver && !isDark;
}

bool TextRevealEffect::ApplyTo(TextRequest &request)
{
    const u32 frame = gFrameTimer.mFrameCounter;
    if (mLastFrame != frame)
    {
        const bool wasInSight = mLastFrame != kNever && mLastFrame + 1 == frame;
        mElapsed = (wasInSight ? mElapsed : 0) + gFrameTimer.mFrameTime;
        mLastFrame = frame;
    }
    if (mElapsed < mDelay || !request.mText)
    {
        return false;
    }
    mLength = GetWideTextLength(request.mText);
    request.mFilterOwner = this;
    request.mFilter = [](TextGlyph &glyph, void *owner)
    { return static_cast<const TextRevealEffect *>(owner)->FilterGlyph(glyph); };
    if (IsCursorShown())
    {
        // Behind what is shown so far.
        const f32 glyphTime = GetGlyphTime();
        const f32 length = static_cast<f32>(mLength);
        const f32 shown = glyphTime > 0 ? (mElapsed - mDelay) / glyphTime + 1 : length;
        request.mCaret = static_cast<i32>(std::fmin(shown, length));
        request.mIsCaretSteady = true;
    }
    return true;
}

void TextRevealEffect::TransferFields(RecordFields &fields) const
{
    fields.Value(0u); // a version, but there is only this one
    fields(mDelay, mIsPerGlyph, mGlyphsPerSecond, mFadeTime, mOrder);
    fields(mIsScrambled, mScrambleStep, mScrambleTime, mHasCursor, mCursorBlink, mCursorLife);
}
}
