#pragma once

// Models as shadow maps see them: depth alone, with the holes of their materials.
//
//     BeginModelShadows(lightViewProjection);
//     SubmitModelShadow(instance); // for each that the light reaches; what hangs on it comes along
//
// Within a frame, with the shadow map bound.

#include "core/maths/matrix.h"

namespace Kovra
{
class ModelInstance;

void BeginModelShadows(const Matrix4 &lightViewProjection);
void SubmitModelShadow(ModelInstance &instance);

// With the device.
void CreateModelShadowResources();
void ReleaseModelShadowResources();
}
