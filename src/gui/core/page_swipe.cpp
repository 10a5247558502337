#include "gui/core/menu_page.h"
#include "gui/core/virtual_screen.h"

#include <cmath>

// A page may be wider than the screen: the objects that follow a swipe move with the pointer that drags one of them,
// and come to rest a whole page further or where they were.

namespace Kovra
{
static constexpr f32 kMargin = 0.1f;   // of the page's width
static constexpr f32 kFastSwipe = 10;  // pixels in a frame
static constexpr f32 kSettleRate = 10; // part of the rest of the way for each second
static constexpr f32 kAtRest = 1e-6f;

/// Extends the range to all parts of the object that follow the swipe. Design units.
static void GetSwipeExtent(const GUIObject &object, f32 &minimum, f32 &maximum)
{
    if (object.mFollowsSwipe)
    {
        minimum = std::fmin(minimum, object.mDesignRect.mMin.x);
        maximum = std::fmax(maximum, object.mDesignRect.mMax.x);
    }
    for (const GUIObject *child : object.GetOwnChildren())
    {
        GetSwipeExtent(*child, minimum, maximum);
    }
}

static bool AnySwipeObjectContains(const GUIObject &object, const Vector2 &point)
{
    if (object.mFollowsSwipe && object.ContainsPoint(point))
    {
        return true;
    }
    for (const GUIObject *child : object.GetOwnChildren())
    {
        if (AnySwipeObjectContains(*child, point))
        {
            return true;
        }
    }
    return false;
}

void MenuPage::ResetSwipe()
{
    mSwipeOffset = 0;
    mSwipeTarget = 0;
    mIsSwiping = false;
    UpdateSwipeLimits();
}

void MenuPage::UpdateSwipeLimits()
{
    f32 minimum = 0;
    f32 maximum = 0;
    GetSwipeExtent(*this, minimum, maximum);
    const f32 scale = GetScreenScale().x;
    const f32 margin = kMargin * GetRectWidth(mRect);
    mCanSwipeBack = scale * minimum + mSwipeTarget < -margin;
    mCanSwipeForward = scale * maximum + mSwipeTarget > mRect.mMax.x + margin;
}

void MenuPage::DragSwipe(const GUIInput &input)
{
    if (!mIsSwiping)
    {
        if (FindChildAt(input.mPointer) || !AnySwipeObjectContains(*this, input.mPointer))
        {
            return;
        }
        mIsSwiping = true;
        mSwipeAnchor = mSwipeOffset - mSwipeTarget;
    }
    if (!input.mPointerHeld)
    {
        return EndSwipe(input);
    }
    const f32 margin = kMargin * GetRectWidth(mRect);
    const f32 distance = GetPointerDrag(input).x + mSwipeAnchor;
    const bool isRefused = (!mCanSwipeForward && distance < -margin) || (!mCanSwipeBack && distance > margin);
    if (!isRefused)
    {
        mSwipeOffset = mSwipeTarget + distance;
    }
}

void MenuPage::EndSwipe(const GUIInput &input)
{
    mIsSwiping = false;
    const f32 width = GetRectWidth(mRect);
    const f32 moved = mSwipeOffset - mSwipeTarget;
    const f32 speed = input.mPointerMovement.x;
    const bool canSwipe = moved < 0 ? mCanSwipeForward : mCanSwipeBack;
    const bool isFast = canSwipe && speed * moved > 0 && std::fabs(speed) > kFastSwipe;
    if (isFast || std::fabs(moved) > width * 0.5f)
    {
        mSwipeTarget += std::copysign(width, moved);
    }
    UpdateSwipeLimits();
}

void MenuPage::StepSwipe(f32 seconds)
{
    const f32 rest = mSwipeTarget - mSwipeOffset;
    if (!mIsSwiping && std::fabs(rest) < kAtRest)
    {
        return;
    }
    if (!mIsSwiping)
    {
        const f32 part = seconds * kSettleRate;
        mSwipeOffset = part < 1 ? mSwipeOffset + rest * part : mSwipeTarget;
    }
    FitPageToScreen(*this);
}
}
