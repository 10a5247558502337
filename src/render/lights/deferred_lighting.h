#pragma once

// Adds the light of the sun and of each visible lamp to G-buffer 0, from the surfaces and colours in the other two.

namespace Kovra
{
// Passes.
void BindLightTargetPass();
void DeferredLightingPass();

// With the device.
void CreateLightingResources();
void ReleaseLightingResources();
}
