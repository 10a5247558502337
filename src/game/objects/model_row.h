#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
class ModelInstance;

/// Draws many copies of one model that belong to no object, such as the pieces of a wire. Draw each copy again in every
/// frame, at the time when objects draw themselves.
class ModelRow
{
public:
    ModelRow() = default;
    ~ModelRow() { Clear(); }
    ModelRow(const ModelRow &) = delete;
    ModelRow &operator=(const ModelRow &) = delete;

    /// Does nothing if the model isn't loaded.
    void Draw(u32 index, NameHash model, const Vector3 &position, const Matrix3 &orientation);
    bool Contains(const ModelInstance *instance) const;
    /// Null until it was drawn.
    ModelInstance *GetInstance(u32 index) const { return index < mInstances.GetCount() ? mInstances[index] : nullptr; }
    void Clear();

private:
    NameHash mModel = 0;
    DynamicArray<ModelInstance *> mInstances;
};
}
