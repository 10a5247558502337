#include "entity/core/turned_box.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"

namespace Kovra
{
void TransferFields(RecordFields &fields, const TurnedBox &box)
{
    const Bounds &b = box.mBounds;
    fields(b.x.mMin, b.y.mMin, b.z.mMin, b.x.mMax, b.y.mMax, b.z.mMax, box.mRotation);
}

TurnedBox ReadTurnedBox(Stream &stream)
{
    const Vector3 least = ReadVector3(stream), most = ReadVector3(stream);
    return {{{least.x, most.x}, {least.y, most.y}, {least.z, most.z}}, ReadQuaternion(stream)};
}

void WriteTurnedBox(Stream &stream, const TurnedBox &box)
{
    const Bounds &b = box.mBounds;
    WriteStreamVector3(stream, {b.x.mMin, b.y.mMin, b.z.mMin});
    WriteStreamVector3(stream, {b.x.mMax, b.y.mMax, b.z.mMax});
    WriteQuaternion(stream, box.mRotation);
}
}
