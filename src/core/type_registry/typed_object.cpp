#include "core/type_registry/typed_object.h"

namespace Kovra
{
static constexpr u32 kVersion = 2;
static constexpr u32 kVersionWithoutSize = 1;

TypedObjectHeader ReadTypedObjectHeader(Stream &stream)
{
    TypedObjectHeader header;
    const u32 version = ReadStreamU32(stream);
    if (version != kVersion && version != kVersionWithoutSize)
    {
        stream.Fail("unknown form of an object");
        return header;
    }
    header.mTypeId = ReadStreamU32(stream);
    header.mHasSize = version == kVersion && header.mTypeId != 0;
    header.mBodySize = header.mHasSize ? ReadStreamCount(stream, 1) : 0;
    return header;
}

u32 BeginTypedObject(Stream &stream, u32 typeId)
{
    WriteStreamU32(stream, kVersion);
    WriteStreamU32(stream, typeId);
    const u32 sizePosition = stream.GetPosition();
    if (typeId != 0)
    {
        WriteStreamU32(stream, 0);
    }
    return sizePosition;
}

void EndTypedObject(Stream &stream, u32 sizePosition)
{
    const u32 size = stream.GetPosition() - sizePosition - 4;
    if (stream.WriteAt(4, &size, sizePosition) != 4)
    {
        stream.Fail("an object's size can't be entered");
    }
}
}
