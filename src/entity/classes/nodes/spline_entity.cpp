#include "entity/classes/nodes/spline_entity.h"

#include "core/streams/stored_arrays.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
static constexpr u32 kRecordVersion = 7;

void SplineEntity::ReadMarkers(Stream &stream, u32 version)
{
    constexpr u32 kLeastSize = 12;
    const auto readMarker = [&]
    {
        Marker marker;
        marker.mPlace = ReadStreamU32(stream);
        if (version >= 7)
        {
            marker.mLinkSet = ReadStreamU16(stream);
        }
        else
        {
            ReadStreamU32(stream);
        }
        if (version >= 6)
        {
            marker.mOptions = ReadStreamU32(stream);
        }
        ReadStreamString(stream, nullptr, 0);
        return marker;
    };
    ReadStoredArray(stream, mMarkers, kLeastSize, readMarker);
}

void SplineEntity::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    Node::Read(stream);
    if (version < 3)
    {
        return;
    }
    mStartNode = ReadStreamU32(stream);
    mEndNode = ReadStreamU32(stream);
    ReadSplineWithRotations(mSpline, stream);
    if (version >= 5)
    {
        ReadMarkers(stream, version);
    }
    if (version >= 4)
    {
        AlignStreamRead(stream);
    }
}

void SplineEntity::Write(Stream &stream) const
{
    WriteStreamU32(stream, kRecordVersion);
    Node::Write(stream);
    WriteStreamU32(stream, mStartNode);
    WriteStreamU32(stream, mEndNode);
    WriteSplineWithRotations(mSpline, stream);
    WriteStreamU32(stream, mMarkers.GetCount());
    for (const Marker &marker : mMarkers)
    {
        WriteStreamU32(stream, marker.mPlace);
        WriteStreamU16(stream, marker.mLinkSet);
        WriteStreamU32(stream, marker.mOptions);
        WriteStreamString(stream, nullptr);
    }
    AlignStreamWrite(stream);
}

extern const EntityClass KovraEntityClass_Spline = {
    SplineEntity::kClass, "KovraEntityClass_Spline", CreateEntity<SplineEntity>};
}
