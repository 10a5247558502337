#pragma once

namespace Kovra
{
/// A pass: the instanced meshes that the view sees, into the G-buffer.
void InstancesPass();

// With the device.
void CreateInstanceResources();
void ReleaseInstanceResources();
}
