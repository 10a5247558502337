#include "game/objects/model_row.h"

#include "render/models/model_instance.h"

#include <algorithm>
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
    instance.UpdateModelInstance();
}

bool ModelRow::Contains(const ModelInstance *instance) const
{
    return std::find(mInstances.begin(), mInstances.end(), instance) != mInstances.end();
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
