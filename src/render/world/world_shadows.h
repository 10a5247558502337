#pragma once

// Draws the static world into shadow maps: depth only, with the holes of its materials. Blended and translucent
// surfaces cast no shadow.
//
// Within a frame, with the shadow map bound.

#include "core/types.h"

namespace Kovra
{
struct Matrix4;

/// Draws the instances whose WorldInstanceSet::mCascadeMasks has one of these bits.
void DrawWorldShadows(const Matrix4 &lightViewProjection, u8 mask);

/// Compiles the pipelines for that.
void PrepareWorldShadowDraws();

// Created and released with the device.
void CreateWorldShadowResources();
void ReleaseWorldShadowResources();
}
