#include "entity/classes/nodes/node_tree.h"

#include "core/containers/dynamic_array.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/class_instance_table.h"

#include <algorithm>

namespace Kovra
{
static DynamicArray<NodePoint> sPoints;

Span<const NodePoint> GetNodePointTree()
{
    return sPoints;
}

Node *FindTreeNode(const NodePoint &point)
{
    return GetNodes().FindClassInstance(point.mNode);
}

/// How many of the points stand below the first one, when every level of the tree but the last is full and the last is
/// filled from the left.
static u32 CountLeftPoints(u32 count)
{
    u32 lastLevel = 1; // half the places that it has
    while (count >= 4 * lastLevel)
    {
        lastLevel *= 2;
    }
    return count < 3 * lastLevel ? count - lastLevel : 2 * lastLevel - 1;
}

static void BuildSubtree(u32 entry, NodePoint *points, u32 count, u32 axis)
{
    if (count == 0)
    {
        return;
    }
    const u32 left = CountLeftPoints(count);
    std::nth_element(points,
                     points + left,
                     points + count,
                     [axis](const NodePoint &a, const NodePoint &b) { return a.mPosition[axis] < b.mPosition[axis]; });
    sPoints[entry - 1] = points[left];
    BuildSubtree(2 * entry, points, left, (axis + 1) % 3);
    BuildSubtree(2 * entry + 1, points + left + 1, count - left - 1, (axis + 1) % 3);
}

void BuildNodePointTree()
{
    FreeNodePointTree();
    DynamicArray<NodePoint> points;
    const u32 capacity = GetNodes().GetCount();
    if (!points.ReserveArray(capacity) || !sPoints.ReserveArray(capacity))
    {
        return;
    }
    for (const Node *node : GetNodes())
    {
        const Vector3 &position = node->mPosition;
        if (Dot3(position, position) >= 0) // nothing can be compared with a damaged number
        {
            points.AppendToArray({position, node->GetId()});
            sPoints.AppendToArray({});
        }
    }
    BuildSubtree(1, points.GetData(), points.GetCount(), 0);
}

void FreeNodePointTree()
{
    sPoints.ClearBuffer();
}

void ForgetTreeNode(const Node &node)
{
    for (NodePoint &point : sPoints)
    {
        if (point.mNode == node.GetId())
        {
            point.mNode = kNoEntity;
            return;
        }
    }
}
}
