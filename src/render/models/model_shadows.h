#pragma once

// Draws models into shadow maps: depth only, with the holes of their materials.
//
//     BeginModelShadows(lightViewProjection);
//     SubmitModelShadow(instance); // for each that the light reaches; includes attachments
//
// Within a frame, with the shadow map bound.

#include "core/maths/matrix.h"

namespace Kovra
{
class ModelInstance;

void BeginModelShadows(const Matrix4 &lightViewProjection);
void SubmitModelShadow(ModelInstance &instance);

// Created and released with the device.
void CreateModelShadowResources();
void ReleaseModelShadowResources();
}
