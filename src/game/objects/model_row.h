#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
class ModelInstance;

/// Many copies of one model that belong to no object: beads on the way of a throw, pieces of a wire. Whoever shows them
/// draws all of them anew in each frame, while objects draw themselves.
class ModelRow
{
public:
    ModelRow() = default;
    ~ModelRow() { Clear(); }
    ModelRow(const ModelRow &) = delete;
    ModelRow &operator=(const ModelRow &) = delete;

    /// Models that aren't loaded are never seen.
    void Draw(u32 index, NameHash model, const Vector3 &position, const Matrix3 &orientation);
    /// Null before it was drawn.
    ModelInstance *GetInstance(u32 index) const { return index < mInstances.GetCount() ? mInstances[index] : nullptr; }
    void Clear();

private:
    NameHash mModel = 0;
    DynamicArray<ModelInstance *> mInstances;
};
}
