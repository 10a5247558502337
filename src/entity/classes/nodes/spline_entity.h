#pragma once

#include "core/maths/spline.h"
#include "entity/classes/nodes/node.h"

namespace Kovra
{
/// A path through a level, from one node to another. The nodes list the paths that lead away from them.
class SplineEntity : public Node
{
public:
    static constexpr u16 kClass = 59;

    /// Fires a link set along the path.
    struct Marker
    {
        u32 mPlace = 0;
        u16 mLinkSet = kNoLinkSet;
        u32 mOptions = 0;
    };

    explicit SplineEntity(EntityId id) : SplineEntity(kClass, id) {}
    SplineEntity(u16 classId, EntityId id) : Node(classId, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    Spline mSpline;
    EntityId mStartNode = kNoEntity;
    EntityId mEndNode = kNoEntity;
    DynamicArray<Marker> mMarkers;
};
}
