#pragma once

// Samples the light at one position, for translucent things, which are drawn after the lighting pass.

#include "render/materials/material_drawing.h"

namespace Kovra
{
struct RenderLight;

/// Gets the colour that arrives. Returns false if the light doesn't reach the position, is off or not visible, and for
/// the sun.
bool LightIntensityAt(RenderLight &light, const Vector3 &position, Vector3 &outColour);

/// Sums up all lamps that reach the position, as ambient light.
AmbientLight AddDynamicLights(const Vector3 &position);
}
