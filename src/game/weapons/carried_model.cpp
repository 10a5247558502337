#include "game/weapons/carried_model.h"

#include "render/models/model_attachment.h"

#include <new>

namespace Kovra
{
bool CarriedModel::Hang(ModelInstance *body, NameHash model, NameHash locator)
{
    if (mAttachment && mAttachment->GetParent() == body)
    {
        return body != nullptr;
    }
    Drop();
    auto *instance = body && FindModelResource(model) ? new (std::nothrow) ModelInstance(model) : nullptr;
    mAttachment = instance ? new (std::nothrow) InstanceAttachment(instance, true) : nullptr;
    if (!mAttachment)
    {
        delete instance;
        return false;
    }
    mAttachment->mGroup = static_cast<i32>(locator);
    if (!mAttachment->AttachToLocator(*body, locator, false))
    {
        Drop();
        return false;
    }
    return true;
}

void CarriedModel::Drop()
{
    if (mAttachment)
    {
        mAttachment->Detach();
        delete mAttachment;
        mAttachment = nullptr;
    }
}
}
