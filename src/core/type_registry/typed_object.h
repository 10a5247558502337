#pragma once

// An object of a family in a stream: a version, the number of its class, the size of its body, the body. A reader that
// doesn't know the class skips the object.

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "core/type_registry/type_registry.h"

namespace Kovra
{
struct TypedObjectHeader
{
    u32 mTypeId = 0; // 0: no object follows
    u32 mBodySize = 0;
    bool mHasSize = false; // the oldest form has none
};

TypedObjectHeader ReadTypedObjectHeader(Stream &stream);
/// Returns the position at which EndTypedObject stores the size.
u32 BeginTypedObject(Stream &stream, u32 typeId);
void EndTypedObject(Stream &stream, u32 sizePosition);

/// Null writes the mark for a missing object. Returns the result of the object's Write.
template <class Family>
bool WriteRegisteredObject(Stream &stream, const Family *object)
{
    const u32 sizePosition = BeginTypedObject(stream, object ? object->GetTypeId() : 0);
    if (!object)
    {
        return true;
    }
    const bool isWritten = object->Write(stream);
    EndTypedObject(stream, sizePosition);
    return isWritten;
}

/// Returns true and null for a missing object. Returns false if the class isn't in the registry or if the object
/// rejected its data. The caller owns the object.
template <class Family>
[[nodiscard]] bool ReadOptionalObject(const TypeRegistry<Family> &registry, Stream &stream, Family *&outObject)
{
    RecordScope scope(stream);
    outObject = nullptr;
    const TypedObjectHeader header = ReadTypedObjectHeader(stream);
    if (header.mTypeId == 0 || stream.HasFailed())
    {
        return !stream.HasFailed();
    }
    Family *object = registry.CreateRegisteredObject(header.mTypeId);
    if (!object && header.mHasSize)
    {
        SkipStreamBytes(stream, header.mBodySize);
    }
    else if (!object)
    {
        stream.Fail("an object of an unknown type can't be skipped");
    }
    else if (!object->Read(stream))
    {
        delete object;
        object = nullptr;
    }
    outObject = object;
    return object != nullptr;
}

/// For objects that must be present: returns null if there is none.
template <class Family>
[[nodiscard]] Family *ReadRegisteredObject(const TypeRegistry<Family> &registry, Stream &stream)
{
    Family *object;
    return ReadOptionalObject(registry, stream, object) ? object : nullptr;
}

/// Returns false at the first object that fails.
template <class Family>
bool WriteRegisteredObjectArray(Stream &stream, const DynamicArray<Family *> &array)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, array.GetCount());
    for (const Family *object : array)
    {
        if (!WriteRegisteredObject(stream, object))
        {
            return false;
        }
    }
    return true;
}

/// Appends to the array. Returns false at the first object that can't be read; those before it stay.
template <class Family>
bool ReadRegisteredObjectArray(const TypeRegistry<Family> &registry, Stream &stream, DynamicArray<Family *> &array)
{
    if (ReadStreamU32(stream) != 1)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, 8);
    if (!array.ReserveArray(array.GetCount() + count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        Family *object = ReadRegisteredObject(registry, stream);
        if (!object)
        {
            return false;
        }
        array.AppendToArray(object);
    }
    return !stream.HasFailed();
}
}
