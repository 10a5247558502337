#pragma once

// Objects that are drawn with the sky: a moon, far mountains. They move with the camera, so they never come nearer, and
// everything else is in front of them.
//
// Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
class PlacedClientObject;

/// Called by the owner of an object, which must reset it before the object is deleted.
void SetDrawnWithSky(const PlacedClientObject &object, bool isDrawnWithSky);

struct SkyObjectPlace
{
    Vector3 mPosition; // in the world, for the current view
    Matrix3 mOrientation;
    u32 mColour = 0; // alpha, red, green, blue from the highest byte on; 0x80 leaves the model's own colour
};

/// Draws the object's model there, for the current view: first its opaque parts, later the translucent ones. Set by the
/// owner of the models; null: none are drawn.
extern void (*gDrawSkyObject)(PlacedClientObject &object, const SkyObjectPlace &place);

// Render passes: the sky and its objects; after the lights, what is translucent of them.
void ObjectsPass();
void TranslucentSkyObjectsPass();
}
