#pragma once

// The static world as shadow maps see it: depth alone, with the holes of its materials. What is blended or translucent
// throws no shadow.
//
// Within a frame, with the shadow map bound.

#include "core/types.h"

namespace Kovra
{
struct Matrix4;

/// Draws the instances whose WorldInstanceSet::mCascadeMasks has one of these bits.
void DrawWorldShadows(const Matrix4 &lightViewProjection, u8 mask);

/// Has the driver compile what that needs.
void PrepareWorldShadowDraws();

// With the device.
void CreateWorldShadowResources();
void ReleaseWorldShadowResources();
}
