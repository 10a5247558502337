#pragma once

// Signs at places in the world, drawn by commands of custom elements. Each element covers the part of the page where
// its signs may be. At its border arrows point to the places outside.

#include "frontend/hud/screen_place.h"

namespace Kovra
{
class CustomElement;
class GUIObject;
class ImageElement;

/// Returns true while the player lives and doesn't look at the map.
bool MayShowPlaces();

ScreenPlace FindSignPlace(const GUIObject &element, const Vector3 &place);

/// angle: clockwise, in radians.
void DrawPlaceSign(const ImageElement &sign, const Vector2 &middle, f32 angle, f32 alpha);
/// Makes all signs catch the eye for a moment.
void PulsePlaceSigns();

/// What a command has drawn in this frame. It leaves out what would cover that.
class DrawnSigns
{
public:
    /// Returns false if something is there already.
    bool Take(const Vector2 &middle, const Vector2 &size);
    /// Keeps signs off the texts that the object shows in the element's area.
    void TakeTexts(const GUIObject &object, const CustomElement &element);
    /// Draws nothing if something is there already, or another arrow points in nearly the same direction.
    void DrawArrow(const ImageElement &arrow, const ScreenPlace &place, f32 alpha);
    /// child: index of the element's child that shows the text. name: may be null.
    void DrawDistance(const CustomElement &element, u32 child, const Vector2 &bottom, f32 metres,
                      const char16_t *name = nullptr);

private:
    static constexpr u32 kMost = 64;

    Rect mRects[kMost];
    f32 mAngles[kMost]; // of the arrows
    u32 mCount = 0, mArrowCount = 0;
};

/// Command of a custom element: draws signs at the places of objectives. Its children are the pictures: of a sign while
/// the objectives are shown, and otherwise; the arrow; the distance; then those of markers of the kinds 1 and so on.
bool DrawObjectiveMarkers();
/// What that command has drawn in this frame, and the texts around it.
DrawnSigns &GetDrawnPlaceSigns();
}
