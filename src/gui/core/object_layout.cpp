#include "gui/core/gui_object.h"
#include "gui/core/menu_page.h"
#include "gui/core/virtual_screen.h"

namespace Kovra
{
static Vector2 Scale(const Vector2 &a, const Vector2 &b)
{
    return {a.x * b.x, a.y * b.y};
}

static Rect Scale(const Rect &rect, const Vector2 &scale)
{
    return {Scale(rect.mMin, scale), Scale(rect.mMax, scale)};
}

static Vector2 Inverse(const Vector2 &v)
{
    return {1 / v.x, 1 / v.y};
}

void GUIObject::SetScreenRect(const Rect &rect)
{
    Layout(Scale(rect, Inverse(GetScreenScale())));
}

void GUIObject::MoveBy(const Vector2 &distance)
{
    constexpr f32 kLeast = 0.01f;
    if (__builtin_fabsf(distance.x) <= kLeast && __builtin_fabsf(distance.y) <= kLeast)
    {
        return;
    }
    mRect = {mRect.mMin + distance, mRect.mMax + distance};
    for (u32 i = 0; i < GetChildCount(); ++i)
    {
        GetChild(i)->MoveBy(distance);
    }
}

GUIObject *GUIObject::FindChildAt(const Vector2 &point)
{
    for (u32 i = GetChildCount(); i > 0; --i)
    {
        if (GUIObject *found = GetChild(i - 1)->FindChildAt(point))
        {
            return found;
        }
    }
    return nullptr;
}

bool GUIObject::GetClipRect(Rect &outRect) const
{
    const GUIObject *parent = GetParent();
    return parent && parent->GetClipRect(outRect);
}

void GUIObject::PropagateAlignFlags()
{
    for (GUIObject *child : mChildren)
    {
        child->mAlignFlags = mAlignFlags;
        child->PropagateAlignFlags();
    }
}

void GUIObject::PropagateAnchors()
{
    for (GUIObject *child : mChildren)
    {
        child->mAnchorX = mAnchorX;
        child->mAnchorY = mAnchorY;
        child->PropagateAnchors();
    }
}

Vector2 GUIObject::GetAxisScale(const Vector2 &scale) const
{
    return {mFlags & kScaleWidthByX   ? scale.x
            : mFlags & kScaleWidthByY ? scale.y
                                      : 1,
            mFlags & kScaleHeightByY   ? scale.y
            : mFlags & kScaleHeightByX ? scale.x
                                       : 1};
}

/// Returns the new position of a pivot that was designed at `place`. spare: how much larger the parent is than
/// designed.
static f32 AnchorPivot(GUIObject::Anchor anchor, f32 place, f32 spare, f32 scale, f32 scaleAcross)
{
    switch (anchor)
    {
    case GUIObject::Anchor::Centre:
        return place + spare * 0.5f;
    case GUIObject::Anchor::Far:
        return place + spare;
    case GUIObject::Anchor::Scaled:
        return place * scale;
    case GUIObject::Anchor::ScaledAcross:
        return place * scaleAcross;
    default:
        return place;
    }
}

void GUIObject::LayoutChild(GUIObject &child, const Rect &rect, const Vector2 &pageScale, const Vector2 &offset)
{
    const Vector2 size = GetRectSize(rect);
    const Vector2 designed = Scale(GetRectSize(mDesignRect), pageScale);
    const Vector2 scale{designed.x > 0 ? size.x / designed.x : 1, designed.y > 0 ? size.y / designed.y : 1};

    const Rect place = Scale(child.mDesignRect, pageScale);
    const Vector2 pivot = place.mMin + Scale(GetRectSize(place), child.mPivot);
    const Vector2 factor = child.GetAxisScale(scale);
    const Vector2 anchored{AnchorPivot(child.mAnchorX, pivot.x, size.x - designed.x, scale.x, scale.y),
                           AnchorPivot(child.mAnchorY, pivot.y, size.y - designed.y, scale.y, scale.x)};
    const Vector2 origin = rect.mMin + anchored + offset;
    child.Layout({origin + Scale(place.mMin - pivot, factor), origin + Scale(place.mMax - pivot, factor)});
}

void GUIObject::Layout(const Rect &rect)
{
    const Vector2 screenScale = GetScreenScale();
    mRect = Scale(rect, screenScale);
    const MenuPage *page = GetRootPage();
    Vector2 offset = Scale(GetOrigin(), Inverse(screenScale));
    if (mFollowsSwipe && page && page != this)
    {
        const f32 swipe = page->GetSwipeOffset() * mSwipeFactor;
        mRect.mMin.x += swipe;
        mRect.mMax.x += swipe;
        offset.x += swipe / screenScale.x;
    }
    const Vector2 pageScale = page ? page->GetDesignScale() : Vector2{1, 1};
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        LayoutChild(*mChildren[i], rect, pageScale, offset);
    }
}

void GUIObject::PlaceChild(GUIObject &child)
{
    const MenuPage *page = GetRootPage();
    LayoutChild(child, Scale(mRect, Inverse(GetScreenScale())), page ? page->GetDesignScale() : Vector2{1, 1}, {});
}

void GUIObject::FitToChildren()
{
    const Vector2 oldCorner = mDesignRect.mMin;
    Rect rect = mDesignRect;
    for (GUIObject *child : mChildren)
    {
        child->FitToChildren();
        const Vector2 origin = oldCorner + GetOrigin();
        const Rect place{child->mDesignRect.mMin + origin, child->mDesignRect.mMax + origin};
        rect.mMin = {place.mMin.x < rect.mMin.x ? place.mMin.x : rect.mMin.x,
                     place.mMin.y < rect.mMin.y ? place.mMin.y : rect.mMin.y};
        rect.mMax = {place.mMax.x > rect.mMax.x ? place.mMax.x : rect.mMax.x,
                     place.mMax.y > rect.mMax.y ? place.mMax.y : rect.mMax.y};
    }
    SetDesignRect(rect);
    const Vector2 moved = oldCorner - rect.mMin;
    for (GUIObject *child : mChildren)
    {
        child->SetDesignRect({child->mDesignRect.mMin + moved, child->mDesignRect.mMax + moved});
    }
}
}
