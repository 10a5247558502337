#pragma once

// The map of the level, with the player and the places that he has to go to, and the list of his objectives. The map's
// page is open for as long as the player holds the key.
//
//     StartMap();            // start-up
//     UpdateMap(isWanted);   // each frame of a level
//
// The map is the world from above: x to the right and z upwards. Which part of it the picture shows, and its name, are
// the level's (resources/levels/header_levels.h, or a blueprint).

#include "core/maths/geometry.h"

namespace Kovra
{
/// A part of the world, in metres. The top is larger than the bottom.
struct MapWindow
{
    f32 mLeft = 0, mTop = 0, mRight = 0, mBottom = 0;

    f32 GetWidth() const { return mRight - mLeft; }
    f32 GetHeight() const { return mTop - mBottom; }
    bool Contains(f32 x, f32 z) const { return mLeft <= x && x <= mRight && mBottom <= z && z <= mTop; }
};

struct MapView
{
    MapWindow mWindow; // that is seen
    MapWindow mLimits;
    f32 mZoomStep = 10, mPanStep = 10;

    /// Not beyond the limits: the window then stays.
    void Pan(f32 right, f32 up);
    /// By one step on the left and right. At the limits the window keeps its shape and moves.
    void Zoom(f32 inwards);
    /// As far as the limits let it.
    void CentreOn(f32 x, f32 z);
    /// What of the whole picture is seen, in its fractions.
    Rect GetPictureRect() const;
    /// Of a place of the world, in this rectangle.
    Vector2 GetPoint(const Rect &area, f32 x, f32 z) const;
};

/// Null while the map is closed.
const MapView *GetMapView();

void StartMap();
void UpdateMap(bool isWanted);
/// 1: nearer to this place; -1: further from it.
void ZoomMapAt(const Vector3 &place, f32 inwards);
}
