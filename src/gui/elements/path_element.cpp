#include "gui/elements/path_element.h"

#include "core/streams/primitives.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void PathElement::DrawContent(u32 drawMask, const Rect &)
{
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->Draw(drawMask);
    }
}

Vector2 PathElement::PathPoint(f32 position) const
{
    const Vector2 designed = GetRectSize(mDesignRect);
    const Vector2 size = GetRectSize(mRect);
    if (!(designed.x > 0 && designed.y > 0))
    {
        return {};
    }
    const Vector2 point = EvaluateCurve(mCurve, position);
    return size == Vector2{} ? point : Vector2{point.x * size.x / designed.x, point.y * size.y / designed.y};
}

Vector2 PathElement::GetOrigin() const
{
    return PathPoint(mPosition) - PathPoint(0);
}

void PathElement::Layout(const Rect &rect)
{
    GUIElement::Layout(rect);
    mChildOrigin = GetOrigin();
}

void PathElement::SetPathPosition(f32 position)
{
    constexpr f32 kLeast = 0.01f; // MoveBy ignores less, but it adds up
    mPosition = position;
    const Vector2 origin = GetOrigin();
    const Vector2 distance = origin - mChildOrigin;
    if (std::fabs(distance.x) <= kLeast && std::fabs(distance.y) <= kLeast)
    {
        return;
    }
    mChildOrigin = origin;
    for (GUIObject *child : mChildren)
    {
        child->MoveBy(distance);
    }
}

static f32 Dot(const Vector2 &a, const Vector2 &b)
{
    return a.x * b.x + a.y * b.y;
}

static f32 ProjectOnLine(const Vector2 &point, const Vector2 &a, const Vector2 &b)
{
    const f32 length = Dot(b - a, b - a);
    return length > 0 ? Dot(point - a, b - a) / length : 0;
}

f32 PathElement::ProjectOnTrack(const Vector2 &point, bool isLimited) const
{
    const Vector2 designed = GetRectSize(mDesignRect);
    const Vector2 size = GetRectSize(mRect);
    if (!(size.x > 0 && size.y > 0) || mCurve.mSamples.IsEmpty())
    {
        return 0;
    }
    const Vector2 place{(point.x - mRect.mMin.x) * designed.x / size.x, (point.y - mRect.mMin.y) * designed.y / size.y};
    if (mCurve.mSamples.GetCount() <= 2)
    {
        const f32 position = ProjectOnLine(place, EvaluateCurve(mCurve, 0), EvaluateCurve(mCurve, 1));
        return isLimited ? std::clamp(position, 0.0f, 1.0f) : position;
    }
    constexpr u32 kSteps = 100;
    u32 nearest = 0;
    f32 least = INFINITY;
    for (u32 step = 0; step <= kSteps; ++step)
    {
        const Vector2 away = EvaluateCurve(mCurve, f32(step) / kSteps) - place;
        if (Dot(away, away) < least)
        {
            least = Dot(away, away);
            nearest = step;
        }
    }
    return f32(nearest) / kSteps;
}

void PathElement::FitScrollPath()
{
    if (mCurve.mSamples.GetCount() != 2 || mChildren.IsEmpty() || mCurve.mSamples[0].y == mCurve.mSamples[1].y)
    {
        return;
    }
    f32 top = mChildren[0]->mDesignRect.mMin.y;
    f32 bottom = mChildren[0]->mDesignRect.mMax.y;
    for (const GUIObject *child : mChildren)
    {
        top = std::min(top, child->mDesignRect.mMin.y);
        bottom = std::max(bottom, child->mDesignRect.mMax.y);
    }
    const f32 half = (bottom - top) / 2;
    const f32 x = mCurve.mSamples[0].x;
    const f32 length = GetRectHeight(mDesignRect);
    if (mCurve.mSamples[0].y == half && mCurve.mSamples[1].y == length - half)
    {
        return;
    }
    InitCurveFromPoints(mCurve, 2, Vector2{x, half}, Vector2{mCurve.mSamples[1].x, length - half}, 0, 1);
}

void PathElement::CopyFrom(const GUIObject &source)
{
    GUIElement::CopyFrom(source);
    PathElement::CopyPart(source, Part::Settings);
}

void PathElement::CopyPart(const GUIObject &source, Part part)
{
    GUIElement::CopyPart(source, part);
    if (part == Part::Settings && &source != this && source.GetGUIObjectType() == GUIType::Path)
    {
        const PathElement &path = static_cast<const PathElement &>(source);
        CopyCurve(mCurve, path.mCurve);
        mPosition = path.mPosition;
    }
}

void PathElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    if (version == 0)
    {
        return fields.Fail("a path of a form that is no longer read");
    }
    fields(mCurve);
    TransferChildren(fields, *this);
}

void BuildCurveThrough(Vector2Track &curve, Span<const Vector2> points)
{
    constexpr u32 kSamplesPerPiece = 8;
    const u32 pieces = points.mCount - 1;
    const f32 step = 1 / f32(pieces);
    // Two samples mark a straight path. The outer keys only shape the ends.
    InitCurveFromPoints(curve, pieces == 1 ? 2 : pieces * kSamplesPerPiece + 1, points[0], points[pieces], 0, 1);
    for (u32 i = 1; i < pieces; ++i)
    {
        InsertCurveKey(curve, points[i], f32(i) * step);
    }
    if (!curve.mKeys.IsEmpty())
    {
        curve.mKeys[0].mTime = -step;
        curve.mKeys[curve.mKeys.GetCount() - 1].mTime = 1 + step;
    }
    ExtrapolateSplineEnds(curve);
    ResampleCurve(curve);
}

PathElement *CreatePathElement(GUIObject &parent, const Rect &place, Span<const Vector2> points, const Vector4 *colour)
{
    PathElement *element =
        points.mCount >= 2 ? AsPath(CreateChildObject(parent, GUIType::Path, place, colour)) : nullptr;
    if (element)
    {
        BuildCurveThrough(element->mCurve, points);
    }
    return element;
}
}
