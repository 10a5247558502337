#pragma once

// The map of the level, with the player, the places that he has to go to, and the list of his objectives. The map's
// page is open while the player holds the key.
//
//     StartMap();            // start-up
//     UpdateMap(isWanted);   // each frame of a level
//
// The map shows the world from above: x to the right and z upwards. The level determines which part of it the picture
// shows, and the picture's name (resources/levels/header_levels.h, or a blueprint).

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
    MapWindow mWindow; // the visible part
    MapWindow mLimits;
    f32 mZoomStep = 10, mPanStep = 10;

    /// Moves the window, unless that would cross the limits.
    void Pan(f32 right, f32 up);
    /// Zooms by one step on the left and on the right. At the limits the window keeps its shape and moves.
    void Zoom(f32 inwards);
    /// Centres the window, as far as the limits allow.
    void CentreOn(f32 x, f32 z);
    /// Returns the visible part of the picture, in fractions of its size.
    Rect GetPictureRect() const;
    /// Returns the point within `area` that shows a position of the world.
    Vector2 GetPoint(const Rect &area, f32 x, f32 z) const;
};

/// Returns null while the map is closed.
const MapView *GetMapView();

void StartMap();
void UpdateMap(bool isWanted);
/// inwards: 1 zooms in on the position, -1 zooms out.
void ZoomMapAt(const Vector3 &place, f32 inwards);
}
