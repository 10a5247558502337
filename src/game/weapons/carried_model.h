#pragma once

#include "core/types.h"

namespace Kovra
{
class InstanceAttachment;
class ModelInstance;

/// An object that hangs on a character, visible to all. Bullets can hit it: such a hit names the locator.
class CarriedModel
{
public:
    CarriedModel() = default;
    ~CarriedModel() { Drop(); }
    CarriedModel(const CarriedModel &) = delete;
    CarriedModel &operator=(const CarriedModel &) = delete;

    /// Each frame, since a character's model may change. Returns false if the object isn't attached, for want of a
    /// model or a locator.
    bool Hang(ModelInstance *body, NameHash model, NameHash locator);
    void Drop();

private:
    InstanceAttachment *mAttachment = nullptr;
};
}
