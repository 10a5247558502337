#pragma once

#include "core/types.h"

namespace Kovra
{
struct Matrix4;

/// Render pass: draws the visible instanced meshes into the G-buffer.
void InstancesPass();

/// Draws instances whose GetInstanceShadowLayers has one of these bits into the bound shadow map.
void DrawInstanceShadows(const Matrix4 &lightViewProjection, u8 layers);
/// Compiles the pipelines for that.
void PrepareInstanceShadowDraws();

// Created and released with the device.
void CreateInstanceResources();
void ReleaseInstanceResources();
}
