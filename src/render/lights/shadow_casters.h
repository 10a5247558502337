#pragma once

// Models that throw shadows in this frame, seen or not.
//
// Main thread. The list lives from the shadow set-up to the end of the lighting pass.

#include "core/types.h"

namespace Kovra
{
class ModelInstance;

/// Pass: asks all shown objects for their models (PlacedClientObject::PrepareDraw).
void CollectShadowCasters();
/// What they answer with. Those beyond a thousand throw none.
void AddShadowCaster(ModelInstance &model);
Span<ModelInstance *const> GetShadowCasters();
void ForgetShadowCasters();
}
