#include "animation/bone_modifier.h"

#include "render/models/model_instance.h"

namespace Kovra
{
BoneModifier::BoneModifier(ModelInstance *model, bool isUpdated, bool isApplied) : mModel(model)
{
    if (model)
    {
        model->AddBoneModifier(*this, isUpdated, isApplied);
    }
}

BoneModifier::~BoneModifier()
{
    if (mModel)
    {
        mModel->RemoveBoneModifier(*this);
    }
}
}
