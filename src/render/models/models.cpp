#include "render/models/models.h"

#include "render/models/light_probes.h"
#include "render/models/model_resource.h"
#include "render/models/model_streaming.h"
#include "render/models/model_views.h"

namespace Kovra
{
void StartModels()
{
    StartMeshes();
    StartModelResources();
    StartLightProbes();
    StartModelStreaming();
    StartModelViews();
}

void ResetModels()
{
    ForgetStreamedModels();
    ClearLightProbes();
}

void ClearModels()
{
    ResetModels();
    ClearModelResources();
    ClearMeshes();
}
}
