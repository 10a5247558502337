#pragma once

#include "core/maths/curve.h"
#include "gui/elements/gui_element.h"

namespace Kovra
{
/// A curve along which its children stand: the track of a slider with its thumb. Draws nothing itself.
class PathElement final : public GUIElement
{
public:
    PathElement() : GUIElement(GUIType::Path) {}

    void DrawContent(u32 drawMask, const Rect &rect) override;
    Vector2 GetOrigin() const override;
    void Layout(const Rect &rect) override;
    void Read(Stream &stream, u32 version) override;
    void Write(Stream &stream) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Moves the children. 0 is where they were designed.
    void SetPathPosition(f32 position);
    f32 GetPathPosition() const { return mPosition; }

    /// In pixels from the element's corner.
    Vector2 PathPoint(f32 position) const;

    /// The position next to a point in pixels. Straight paths go on beyond their ends, unless it is limited to 0 to 1.
    f32 ProjectOnTrack(const Vector2 &point, bool isLimited) const;

    /// A straight way down the element, so that the children stay inside from end to end. For scroll bars.
    void FitScrollPath();

    Vector2Track mCurve; // in designed units, from 0 to 1

private:
    f32 mPosition = 0;
    Vector2 mChildOrigin; // where the children stand now
};

/// Null for objects of other types.
inline PathElement *AsPath(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Path ? static_cast<PathElement *>(object) : nullptr;
}

/// Smooth, at even steps of its position. Two points at least.
void BuildCurveThrough(Vector2Track &curve, Span<const Vector2> points);

/// With a default name and a smooth curve that passes the points at even steps of its position. Null for fewer than two
/// points, and when the parent refuses it.
PathElement *CreatePathElement(GUIObject &parent, const Rect &place, Span<const Vector2> points,
                               const Vector4 *colour = nullptr);
}
