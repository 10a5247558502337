#pragma once

// Objects that are drawn with the sky: a moon, far mountains. They move with the camera, so nobody comes nearer to
// them, and everything else stands in front of them.
//
// Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
class PlacedClientObject;

/// The owner of an object says so, and takes it out before the object goes.
void SetDrawnWithSky(const PlacedClientObject &object, bool isDrawnWithSky);

struct SkyObjectPlace
{
    Vector3 mPosition; // in the world, for the current view
    Matrix3 mOrientation;
    u32 mColour = 0; // alpha, red, green, blue from the highest byte on; 0x80 leaves the model's own colour
    bool mIsTranslucentPart = false; // else the opaque one: each object is drawn twice
};

/// Draws the object's model there, for the current view. Set by the owner of the models; null: none are drawn.
extern void (*gDrawSkyObject)(PlacedClientObject &object, const SkyObjectPlace &place);

/// A pass: the sky, then its objects.
void ObjectsPass();
}
