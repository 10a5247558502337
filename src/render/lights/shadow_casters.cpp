#include "render/lights/shadow_casters.h"

#include "core/containers/dynamic_array.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "render/core/options.h"
#include "render/models/model_instance.h"

namespace Kovra
{
static constexpr u32 kMostCasters = 1024;

static DynamicArray<ModelInstance *> sCasters;

void CollectShadowCasters()
{
    sCasters.TruncateArray(0);
    if (gGraphicsOptions.mShadowDetail == 0)
    {
        return;
    }
    for (PlacedClientObject *object : WalkShownObjects())
    {
        if (!object->IsHidden())
        {
            object->PrepareDraw();
        }
    }
}

void AddShadowCaster(ModelInstance &model)
{
    if (model.GetUserWord() > 0 && sCasters.GetCount() < kMostCasters)
    {
        sCasters.GrowAndAppend(&model);
    }
}

Span<ModelInstance *const> GetShadowCasters()
{
    return sCasters;
}

void ForgetShadowCasters()
{
    sCasters.TruncateArray(0); // the next frame needs the memory again
}
}
