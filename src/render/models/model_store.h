#pragma once

// Only for the readers of model chunks.

#include "render/models/model_resource.h"
#include "resources/stores/load_set_store.h"

namespace Kovra
{
LoadSetStore<ModelResource> &GetModelStore();
LoadSetStore<DynamicArray<ModelSound>> &GetClipSoundStore();
}
