#pragma once

#include "core/maths/curve.h"
#include "gui/elements/gui_element.h"

namespace Kovra
{
/// A curve along which its children are placed: the track of a slider with its thumb. Draws nothing itself.
class PathElement final : public GUIElement
{
public:
    PathElement() : GUIElement(GUIType::Path) {}

    void DrawContent(u32 drawMask, const Rect &rect) override;
    Vector2 GetOrigin() const override;
    void Layout(const Rect &rect) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Moves the children along the path. 0 is their designed position.
    void SetPathPosition(f32 position);
    f32 GetPathPosition() const { return mPosition; }

    /// Returns a point of the path, in pixels from the element's corner.
    Vector2 PathPoint(f32 position) const;

    /// Returns the position nearest to a point in pixels. Straight paths continue beyond their ends, unless it is
    /// limited to 0 to 1.
    f32 ProjectOnTrack(const Vector2 &point, bool isLimited) const;

    /// Makes the path a straight line down the element that keeps the children inside from end to end. For scroll bars.
    void FitScrollPath();

    Vector2Track mCurve; // in designed units, from 0 to 1

private:
    f32 mPosition = 0;
    Vector2 mChildOrigin; // where the children stand now
};

/// Returns null for objects of other types.
inline PathElement *AsPath(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Path ? static_cast<PathElement *>(object) : nullptr;
}

/// Builds a smooth curve that passes the points at even steps of its position. Needs at least two points.
void BuildCurveThrough(Vector2Track &curve, Span<const Vector2> points);

/// Creates a path with a default name and a smooth curve that passes the points at even steps of its position. Returns
/// null for fewer than two points, and if the parent refuses it.
PathElement *CreatePathElement(GUIObject &parent, const Rect &place, Span<const Vector2> points,
                               const Vector4 *colour = nullptr);
}
