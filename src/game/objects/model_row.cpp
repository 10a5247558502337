#include "game/objects/model_row.h"

#include "render/models/model_instance.h"

#include <new>

namespace Kovra
{
void ModelRow::Draw(u32 index, NameHash model, const Vector3 &position, const Matrix3 &orientation)
{
    if (model != mModel)
    {
        Clear();
        mModel = model;
    }
    if (model == 0 || !FindModelResource(model))
    {
        return;
    }
    while (mInstances.GetCount() <= index)
    {
        auto *instance = new (std::nothrow) ModelInstance(model);
        if (!instance || !mInstances.GrowAndAppend(instance))
        {
            delete instance;
            return;
        }
    }
    ModelInstance &instance = *mInstances[index];
    instance.SetModelTransform(position, orientation);
    instance.GetModelPose();
    const bool isSign = !(mLight == Vector3());
    instance.SetModelLightColour(mLight, false);
    instance.UpdateModelInstance(isSign ? u32(ModelInstance::FixedLight) : 0);
}

void ModelRow::Clear()
{
    for (ModelInstance *instance : mInstances)
    {
        delete instance;
    }
    mInstances.ClearBuffer();
}
}
