#include "entity/classes/nodes/spline_entity.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
void SplineEntity::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(7u);
    Node::TransferFields(fields);
    if (version < 3)
    {
        return;
    }
    fields(mStartNode, mEndNode);
    fields.With(ReadSplineWithRotations, WriteSplineWithRotations, mSpline);
    const auto transferMarker = [&](const Marker &marker)
    {
        fields(marker.mPlace);
        version >= 7 ? fields(marker.mLinkSet) : fields.Unused(4);
        fields.If(version >= 6, marker.mOptions);
        fields.UnusedTexts(1, nullptr);
    };
    if (version >= 5)
    {
        fields.List(mMarkers, transferMarker);
    }
    if (version >= 4)
    {
        fields.Align();
    }
}

extern const EntityClass KovraEntityClass_Spline = {
    SplineEntity::kClass, "KovraEntityClass_Spline", CreateEntity<SplineEntity>};
}
