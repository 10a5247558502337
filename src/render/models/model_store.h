#pragma once

// For the readers of model chunks alone.

#include "render/models/model_resource.h"
#include "resources/stores/load_set_store.h"

namespace Kovra
{
LoadSetStore<ModelResource> &GetModelStore();
}
