#pragma once

// Adds the light of the sun and of each visible lamp to G-buffer 0, from the surfaces and colours in the other two.

namespace Kovra
{
// Render passes.
void BindLightTargetPass();
void DeferredLightingPass();

// Created and released with the device.
void CreateLightingResources();
void ReleaseLightingResources();
}
