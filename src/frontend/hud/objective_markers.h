#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
class CustomElement;
class ImageElement;

/// While the player lives and doesn't look at the map.
bool MayShowPlaces();

/// The part of the picture in which signs of places lie, in pixels. Below it stand lines that are said, health, prompts
/// and weapon.
Rect GetMarkerArea(const Vector2 &picture);

// What other signs of places are drawn with. Angle: clockwise, in radians.
void DrawPlaceSign(const ImageElement &sign, const Vector2 &middle, f32 angle, f32 alpha);
/// All of them catch the eye for a moment.
void PulsePlaceSigns();
/// Of a place beyond the picture. Beside signs that stand there. False when another arrow already says the same.
bool DrawBorderArrow(const ImageElement &arrow, const Vector2 &middle, f32 angle, f32 alpha);
/// child: the text of the element that shows it.
void DrawPlaceDistance(const CustomElement &element, u32 child, const Vector2 &middle, f32 metres);

/// Command of a custom element: signs at the places that the player has to go to. Its children are the pictures: of a
/// place while the objectives are shown, and otherwise; the arrow of one beyond the picture; the distance; its name;
/// then those of markers of the kinds 1 and so on.
bool DrawObjectiveMarkers(bool showHelp);
}
