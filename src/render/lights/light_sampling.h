#pragma once

// Light at one place, for translucent things: they are drawn after the lighting pass.

#include "render/materials/material_drawing.h"

namespace Kovra
{
struct RenderLight;

/// The colour that arrives. False where the light doesn't reach, when it is off or not seen, and for the sun.
bool LightIntensityAt(RenderLight &light, const Vector3 &position, Vector3 &outColour);

/// All lamps that reach the place, as light from all sides.
AmbientLight AddDynamicLights(const Vector3 &position);
}
