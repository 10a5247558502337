#pragma once

#include "core/types.h"

namespace Kovra
{
class InstanceAttachment;
class ModelInstance;

/// A thing that hangs on a person where all can see it, and where bullets meet it: their hit names the locator.
class CarriedModel
{
public:
    CarriedModel() = default;
    ~CarriedModel() { Drop(); }
    CarriedModel(const CarriedModel &) = delete;
    CarriedModel &operator=(const CarriedModel &) = delete;

    /// Each frame: a person may get another body. False when it doesn't hang there, for want of a model or a locator.
    bool Hang(ModelInstance *body, NameHash model, NameHash locator);
    void Drop();

private:
    InstanceAttachment *mAttachment = nullptr;
};
}
