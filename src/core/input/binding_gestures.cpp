/*
 * Recognises clicks, a resting pointer and drags, and reports them as binding sources.
 * CreateGestureSource picks the class; from then on each evaluation runs Update, which advances
 * the gesture's state and remembers a pointer position in mPosition. GetGesture reads that
 * position without changing it, in pixels and as a fraction of the render size, so it describes
 * the last update. Time and movement are measured between updates, which should therefore happen
 * once a frame.
 */
#include "core/input/binding_kinds.h"
#include "core/input/pointer.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"

namespace Kovra
{
namespace
{
struct Point
{
    i32 mX = 0;
    i32 mY = 0;
};

Point operator-(const Point &a, const Point &b)
{
    return {a.mX - b.mX, a.mY - b.mY};
}

Point GetPointerPoint()
{
    Point point;
    GetPointerPixelPosition(point.mX, point.mY);
    return point;
}

Vector2 GetFraction(const Point &point)
{
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    // A size of 0 gives 0 instead of a division by zero. At width 1920, x = 480 gives 0.25;
    // differences of points may give negative fractions.
    return {width > 0 ? static_cast<f32>(point.mX) / static_cast<f32>(width) : 0,
            height > 0 ? static_cast<f32>(point.mY) / static_cast<f32>(height) : 0};
}

class GestureSource : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    void Reset() override
    {
        InputBindingSource::Reset();
        mPosition = {};
    }

    // Reports no input even if the settings name a button, and SetInput ignores its argument, so
    // the button can't be changed through these two.
    u32 GetInput() const override { return kNoInput; }
    void SetInput(u32) override {}

    PointerGesture GetGesture() const override { return {mPosition.mX, mPosition.mY, GetFraction(mPosition), {}, {}}; }

protected:
    /// If the gesture has no button, the pointer always counts as down. Drags that the GUI uses are no gestures.
    bool IsDown() const { return (mSettings.mInput == kNoInput || GetLevel() > 0) && !IsPointerPressed(); }

    Point mPosition;
};

class ClickSource final : public GestureSource
{
public:
    using GestureSource::GestureSource;

    void Reset() override
    {
        GestureSource::Reset();
        mTaps.Reset();
    }

protected:
    f32 Update() override
    {
        mTaps.Update(mSettings, IsDown());
        // The position is frozen on release, so a click is reported where the pointer was in the
        // last update with the button down.
        if (mTaps.IsDown())
        {
            mPosition = GetPointerPoint();
        }
        // True for a single update, when the final tap's button goes up. With mCount 2, the first
        // release has a count of 1 and is passed over.
        const bool isClick = mTaps.IsComplete(mSettings) && mTaps.IsUp() && mTaps.HasChanged();
        if (isClick && mSettings.mReport)
        {
            SetPointerClicked(true);
        }
        // Without mReport the result is inverted: 1 in each update except that of the click.
        return isClick == mSettings.mReport ? 1 : 0;
    }

private:
    TapCounter mTaps;
};

class HoverSource final : public GestureSource
{
public:
    using GestureSource::GestureSource;

    void Reset() override
    {
        GestureSource::Reset();
        mIsStill = false;
        mWasDown = false;
        mTime = 0;
    }

protected:
    f32 Update() override
    {
        // Taken before FollowPointer changes it; Pressed and Released compare the two.
        const bool wasStill = mIsStill;
        FollowPointer();
        bool counts = false;
        switch (mSettings.mMode)
        {
        case PressMode::Held:
            counts = mIsStill;
            break;
        case PressMode::Up:
            mPosition = {};
            return mIsStill ? 0 : 1;
        case PressMode::Pressed:
            counts = mIsStill && !wasStill;
            break;
        case PressMode::Released:
            counts = !mIsStill && wasStill;
            break;
        }
        // Otherwise the last reported position stays. If rest ends by moving, Released reports the
        // point moved to, as mLast is already updated.
        mPosition = counts ? mLast : mPosition;
        return counts ? 1 : 0;
    }

private:
    void FollowPointer()
    {
        const bool isDown = IsDown();
        if (!isDown)
        {
            mIsStill = false;
            // Makes the next press set a new start and time, wherever the pointer is by then.
            mWasDown = false;
            return;
        }
        const Point point = GetPointerPoint();
        const Point way = point - mStart;
        const f32 distanceSquared =
            static_cast<f32>(way.mX) * static_cast<f32>(way.mX) + static_cast<f32>(way.mY) * static_cast<f32>(way.mY);
        // Measured from the start of the rest, so slow drift adds up too. With radius 5, a way of
        // (3, 4) gives 25 and still rests, while (4, 4) gives 32 and starts over.
        if (!mWasDown || distanceSquared > mSettings.mRadius * mSettings.mRadius)
        {
            mStart = point;
            mTime = 0;
            mIsStill = false;
        }
        mWasDown = true;
        mLast = point;
        mTime += gFrameTimer.mFrameTime;
        // Once set, it lasts until the pointer leaves the radius or IsDown turns false. Without
        // mReport it is never set.
        mIsStill |= mSettings.mReport && mTime >= mSettings.mHoldTime;
    }

    bool mIsStill = false;
    bool mWasDown = false;
    Point mStart;
    Point mLast;
    f32 mTime = 0;
};

class DragSource final : public GestureSource
{
public:
    using GestureSource::GestureSource;

    void Reset() override
    {
        GestureSource::Reset();
        mIsActive = false;
        mStart = {};
        mMovement = {};
    }

    PointerGesture GetGesture() const override
    {
        PointerGesture gesture = GestureSource::GetGesture();
        gesture.mOffset = GetFraction(mPosition - mStart);
        gesture.mMovement = GetFraction(mMovement);
        return gesture;
    }

protected:
    f32 Update() override
    {
        const bool wasActive = mIsActive;
        // Without mReport the drag is active while the button is up. Unlike the other gestures,
        // this one doesn't ask IsDown.
        mIsActive = (GetLevel() > 0) == mSettings.mReport;
        if (mIsActive)
        {
            const Point point = GetPointerPoint();
            mStart = wasActive ? mStart : point;
            // Needs the previous mPosition, so it comes before the assignment below. A drag from x
            // = 90 that goes from 100 to 130 has a movement of 30 and an offset of 40. Once
            // inactive, all three points stay, so Released can still read them.
            mMovement = wasActive ? point - mPosition : Point();
            mPosition = point;
        }
        switch (mSettings.mMode)
        {
        case PressMode::Held:
            return mIsActive ? 1 : 0;
        case PressMode::Up:
            return mIsActive ? 0 : 1;
        case PressMode::Pressed:
            return mIsActive && !wasActive ? 1 : 0;
        case PressMode::Released:
            return !mIsActive && wasActive ? 1 : 0;
        }
        return 0;
    }

private:
    bool mIsActive = false;
    Point mStart;
    Point mMovement;
};
}

InputBindingSource *CreateGestureSource(const BindingSettings &settings)
{
    switch (settings.mType)
    {
    case BindingType::Click:
        return new ClickSource(settings);
    case BindingType::Hover:
        return new HoverSource(settings);
    // CreateInputBindingSource passes on just Click, Hover and Drag, so this is Drag.
    default:
        return new DragSource(settings);
    }
}
}
