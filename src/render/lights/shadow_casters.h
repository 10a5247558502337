#pragma once

// Models that cast shadows in this frame, visible or not.
//
// Main thread. The list lives from the shadow set-up to the end of the lighting pass.

#include "core/types.h"

namespace Kovra
{
class ModelInstance;

/// Render pass: asks all shown objects for their models (PlacedClientObject::PrepareDraw).
void CollectShadowCasters();
/// Called by these objects to add a model. Models beyond a thousand cast no shadow.
void AddShadowCaster(ModelInstance &model);
Span<ModelInstance *const> GetShadowCasters();
void ForgetShadowCasters();
}
