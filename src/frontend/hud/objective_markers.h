#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
class CustomElement;
class ImageElement;

/// Returns true while the player lives and doesn't look at the map.
bool MayShowPlaces();

/// Returns the part of the screen for markers, in pixels. Below it are subtitles, health, prompts and weapon.
Rect GetMarkerArea(const Vector2 &picture);

// For drawing other markers. angle: clockwise, in radians.
void DrawPlaceSign(const ImageElement &sign, const Vector2 &middle, f32 angle, f32 alpha);
/// Makes all markers catch the eye for a moment.
void PulsePlaceSigns();
/// Draws the arrow of a position outside the screen, beside any markers there. Returns false if another arrow already
/// says the same.
bool DrawBorderArrow(const ImageElement &arrow, const Vector2 &middle, f32 angle, f32 alpha);
/// child: index of the element's child that shows the text.
void DrawPlaceDistance(const CustomElement &element, u32 child, const Vector2 &middle, f32 metres);

/// Command of a custom element: draws markers at the positions of objectives. Its children are the pictures: of a
/// marker while the objectives are shown, and otherwise; the arrow of one outside the screen; the distance; its name;
/// then those of markers of the kinds 1 and so on.
bool DrawObjectiveMarkers(bool showHelp);
}
