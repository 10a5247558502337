#include "gui/widgets/scrolling.h"

#include "gui/elements/path_element.h"
#include "gui/widgets/value_widget.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
f32 SmoothScroll::GetWayLeft() const
{
    const f32 way = mTarget - mPosition;
    return mRingLength > 0 ? std::remainder(way, mRingLength) : way;
}

void SmoothScroll::ScrollTo(f32 target)
{
    constexpr f32 kWaysASecond = 7;
    mTarget = target;
    mSpeed = std::max(std::fabs(GetWayLeft()), 1.0f) * kWaysASecond;
}

void SmoothScroll::StepScroll(f32 seconds)
{
    const f32 way = GetWayLeft();
    const f32 step = mSpeed * seconds;
    if (!(std::fabs(way) > step))
    {
        mPosition = mTarget;
        return;
    }
    mPosition += std::copysign(step, way);
    if (mRingLength > 0)
    {
        mPosition -= std::floor(mPosition / mRingLength) * mRingLength;
    }
}

static bool IsOnThumb(const PathElement &track, const Vector2 &point)
{
    return std::ranges::any_of(track.GetOwnChildren(),
                               [&](const GUIObject *thumb) { return thumb->ContainsPoint(point); });
}

static bool IsOnTrack(const PathElement *track, const Vector2 &point)
{
    return track && !track->IsFullyHidden() && (track->ContainsPoint(point) || IsOnThumb(*track, point));
}

bool TrackDrag::GrabTrack(const PathElement *track, const Vector2 &pointer)
{
    mIsDragging = IsOnTrack(track, pointer);
    if (mIsDragging)
    {
        const bool holdsThumb = IsOnThumb(*track, pointer);
        mGrabOffset = holdsThumb ? track->GetPathPosition() - track->ProjectOnTrack(pointer, false) : 0;
    }
    return mIsDragging;
}

bool TrackDrag::DragTrack(const PathElement *track, const GUIInput &input, f32 &outPosition)
{
    mIsDragging = mIsDragging && track && input.mFlags & (kInputClick | kInputPointerHeld);
    if (mIsDragging)
    {
        outPosition = GetPartOfRange(track->ProjectOnTrack(input.mPointer, false) + mGrabOffset, 0, 1);
    }
    return mIsDragging;
}

GUIObject *ScrollControls::FindArrow(bool isDown) const
{
    return mList.GUIObject::FindChildById(isDown ? mDownArrowId : mUpArrowId);
}

PathElement *ScrollControls::FindScrollbar() const
{
    return AsPath(mList.GUIObject::FindChildById(mScrollbarId));
}

ScrollControls::Control ScrollControls::FindControlAt(const Vector2 &point) const
{
    if (IsOnTrack(FindScrollbar(), point))
    {
        return Control::Scrollbar;
    }
    for (const bool isDown : {false, true})
    {
        const GUIObject *arrow = FindArrow(isDown);
        if (arrow && arrow->ContainsPoint(point))
        {
            return isDown ? Control::DownArrow : Control::UpArrow;
        }
    }
    return Control::None;
}

ScrollControls::Control ScrollControls::ClickControl(const GUIInput &input)
{
    if (!(input.mFlags & kInputClick))
    {
        return Control::None;
    }
    mDrag.GrabTrack(FindScrollbar(), input.mPointer);
    return FindControlAt(input.mPointer);
}

bool ScrollControls::DragScrollbar(const GUIInput &input, f32 &outPosition)
{
    return mDrag.DragTrack(FindScrollbar(), input, outPosition);
}

static void SetDrawState(GUIElement &element, WidgetState state, bool isOn)
{
    element.mDrawMask = isOn ? element.mDrawMask | state : element.mDrawMask & ~u32(state);
}

void ScrollControls::UpdateArrow(bool isDown, bool leadsOn)
{
    GUIObject *arrow = FindArrow(isDown);
    if (!arrow)
    {
        return;
    }
    const bool isFlashing = mFlashLeft[isDown] > 0;
    const bool isUseless = !leadsOn && !isFlashing;
    const bool hasLooks = IsElementType(arrow->GetGUIObjectType()) && !arrow->mProperties.IsEmpty();
    if (hasLooks)
    {
        SetDrawState(static_cast<GUIElement &>(*arrow), kStateDisabled, isUseless);
        SetDrawState(static_cast<GUIElement &>(*arrow), kStateClicked, isFlashing);
    }
    else
    {
        arrow->AnimateVisibility(isUseless || arrow->IsHidden());
    }
}

void ScrollControls::UpdateScrollControls(f32 seconds, bool canGoUp, bool canGoDown, bool canScroll, f32 position)
{
    UpdateArrow(false, canGoUp);
    UpdateArrow(true, canGoDown);
    if (PathElement *scrollbar = FindScrollbar())
    {
        scrollbar->AnimateVisibility(!canScroll || scrollbar->IsHidden());
        scrollbar->FitScrollPath();
        scrollbar->SetPathPosition(position);
        SetDrawState(*scrollbar, kStateClicked, IsDragging());
    }
    for (f32 &left : mFlashLeft)
    {
        left = std::max(left - seconds, 0.0f);
    }
}

void ScrollControls::DrawListChildren(u32 stateMask, bool coloursElements)
{
    for (GUIObject *child : mList.GetOwnChildren())
    {
        if (!(child->mFlags & mList.GetState()))
        {
            continue;
        }
        const u32 id = child->GetId();
        const bool isFlashing = (id == mUpArrowId && mFlashLeft[0] > 0) || (id == mDownArrowId && mFlashLeft[1] > 0);
        const Vector4 colour = child->mColour;
        if (isFlashing && id != 0 && (coloursElements || AsWidget(child)))
        {
            child->mColour = mHighlightColour;
        }
        child->Draw(stateMask | mList.GetState());
        child->mColour = colour;
    }
}

void ScrollControls::CopyControls(const ScrollControls &source)
{
    mUpArrowId = FindCopiedChildId(mList, source.mList, source.mUpArrowId);
    mDownArrowId = FindCopiedChildId(mList, source.mList, source.mDownArrowId);
    mScrollbarId = FindCopiedChildId(mList, source.mList, source.mScrollbarId);
    mHighlightColour = source.mHighlightColour;
    mFlashDuration = source.mFlashDuration;
}
}
