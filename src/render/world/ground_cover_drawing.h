#pragma once

namespace Kovra
{
/// Render pass. With the shortest draw distance there is no ground cover.
void GroundCoverPass();

// Created and released with the device.
void CreateGroundCoverResources();
void ReleaseGroundCoverResources();
}
