#pragma once

#include "core/types.h"

namespace Kovra
{
struct Matrix4;

/// A pass: the instanced meshes that the view sees, into the G-buffer.
void InstancesPass();

/// Into the bound shadow map: those whose GetInstanceShadowLayers has one of these bits.
void DrawInstanceShadows(const Matrix4 &lightViewProjection, u8 layers);
/// Has the driver compile what that needs.
void PrepareInstanceShadowDraws();

// With the device.
void CreateInstanceResources();
void ReleaseInstanceResources();
}
