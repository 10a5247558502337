#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"

namespace Kovra
{
struct HalvedBox
{
    u32 GetCount() const { return mLeftCount + mRightCount; }

    Bounds mBox;
    u32 mLeftCount = 0; // items; a leaf has its one on the left
    u32 mRightCount = 0;
    u32 mItem = 0; // of a leaf
};

/// The axis along which boxes are halved.
enum class HalvingAxis
{
    SmallestHalves, // all three are tried: for trees that are stored or last for a level
    Longest,        // the one on which their centres lie furthest apart: takes a third of the time
};

/// Halves the boxes again and again until each stands alone. Below node i stand nodes 2i + 1 and 2i + 2; the last
/// nodes, as many as there are boxes, are the leaves. The same boxes give the same nodes on every machine. Returns
/// false without boxes or if out of memory.
[[nodiscard]] bool HalveBoxes(Span<const Bounds> boxes, DynamicArray<HalvedBox> &outNodes,
                              HalvingAxis axis = HalvingAxis::SmallestHalves);
}
