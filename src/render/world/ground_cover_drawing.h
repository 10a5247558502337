#pragma once

namespace Kovra
{
/// A pass. With the shortest draw distance there is no ground cover.
void GroundCoverPass();

// With the device.
void CreateGroundCoverResources();
void ReleaseGroundCoverResources();
}
