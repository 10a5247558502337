/*
 * Creates the curve class that fits the stored number of floats per value, from 1 to 4, and fills
 * it from the stream; the caller owns the result.
 */
#include "resources/blueprints/track_attribute.h"

namespace Kovra
{
template <class Value>
static TrackAttribute *ReadTrack(Stream &stream)
{
    auto *attribute = new TrackAttributeOf<Value>;
    ReadCurve(attribute->mTrack, stream);
    return attribute;
}

TrackAttribute *CreateTrackAttribute(u32 kind, Stream &stream)
{
    switch (kind)
    {
    case 1:
        return ReadTrack<f32>(stream);
    case 2:
        return ReadTrack<Vector2>(stream);
    case 3:
        return ReadTrack<Vector3>(stream);
    case 4:
        return ReadTrack<Vector4>(stream);
    }
    return nullptr;
}
}
