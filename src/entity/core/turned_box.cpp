#include "entity/core/turned_box.h"

#include "core/streams/record_fields.h"

namespace Kovra
{
void TransferFields(RecordFields &fields, const TurnedBox &box)
{
    const Bounds &b = box.mBounds;
    fields(b.x.mMin, b.y.mMin, b.z.mMin, b.x.mMax, b.y.mMax, b.z.mMax, box.mRotation);
}
}
