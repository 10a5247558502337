#pragma once

// Smooth scrolling, dragging and the scroll controls of lists.

#include "gui/gui_types.h"

namespace Kovra
{
class GUIObject;
class GUIWidget;
class PathElement;

/// Index of the first item in sight, with a fraction while the list moves.
class SmoothScroll
{
public:
    f32 GetPosition() const { return mPosition; }
    f32 GetTarget() const { return mTarget; }
    bool IsMoving() const { return mPosition != mTarget; }

    /// Takes about the same time for any distance.
    void ScrollTo(f32 target);
    void JumpTo(f32 position) { mPosition = mTarget = position; }
    void StepScroll(f32 seconds);

    f32 mRingLength = 0; // length of a list whose ends meet; it scrolls the shorter way round. Else 0

private:
    f32 GetWayLeft() const;

    f32 mPosition = 0;
    f32 mTarget = 0;
    f32 mSpeed = 0; // items a second
};

/// The pointer's hold on a path element.
class TrackDrag
{
public:
    /// Returns false if the pointer isn't on the track, or there is none. A thumb stays where it was grabbed.
    bool GrabTrack(const PathElement *track, const Vector2 &pointer);
    /// Call it once a frame. Returns false, and ends the drag, if the pointer doesn't hold it any more. outPosition:
    /// from 0 to 1.
    bool DragTrack(const PathElement *track, const GUIInput &input, f32 &outPosition);
    bool IsDragging() const { return mIsDragging; }
    void ReleaseTrack() { mIsDragging = false; }

private:
    f32 mGrabOffset = 0;
    bool mIsDragging = false;
};

/// The children of a list that scroll it: two arrows and a scrollbar. Each may be missing.
class ScrollControls
{
public:
    enum class Control : u8
    {
        UpArrow,
        DownArrow,
        Scrollbar,
        None
    };

    explicit ScrollControls(GUIWidget &list) : mList(list) {}

    Control FindControlAt(const Vector2 &point) const;
    /// Returns the control that this frame's input clicks on. The scrollbar is dragged from then on.
    Control ClickControl(const GUIInput &input);
    bool DragScrollbar(const GUIInput &input, f32 &outPosition);
    bool IsDragging() const { return mDrag.IsDragging(); }
    void ReleaseScrollbar() { mDrag.ReleaseTrack(); }
    void FlashArrow(bool isDown) { mFlashLeft[isDown] = mFlashDuration; }

    /// An arrow that leads nowhere is hidden, or disabled if it has a look for that. position: of the scrollbar, which
    /// is hidden when there is nothing to scroll.
    void UpdateScrollControls(f32 seconds, bool canGoUp, bool canGoDown, bool canScroll, f32 position);
    /// Draws all children of the list. Arrows that flash are widgets in the highlight colour, and elements in the
    /// clicked state.
    void DrawListChildren(u32 stateMask, bool coloursElements);

    /// Call it after the list's children have been copied.
    void CopyControls(const ScrollControls &source);

    // Ids of the list's children.
    u32 mUpArrowId = 0;
    u32 mDownArrowId = 0;
    u32 mScrollbarId = 0;

    Vector4 mHighlightColour{1, 1, 1, 1};
    f32 mFlashDuration = 0.1f; // seconds

private:
    GUIObject *FindArrow(bool isDown) const;
    PathElement *FindScrollbar() const;
    void UpdateArrow(bool isDown, bool leadsOn);

    GUIWidget &mList;
    TrackDrag mDrag;
    f32 mFlashLeft[2] = {}; // up, down
};
}
