#pragma once

// An object of a family in a stream: a version, the number of its class, the size of its body, the body. A reader that
// doesn't know the class skips the object.

#include "core/streams/record_fields.h"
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

/// Null writes the mark for a missing object.
template <class Family>
void WriteRegisteredObject(Stream &stream, const Family *object)
{
    const u32 sizePosition = BeginTypedObject(stream, object ? object->GetTypeId() : 0);
    if (object)
    {
        WriteRecord(stream, *object);
        EndTypedObject(stream, sizePosition);
    }
}

/// Returns true and null for a missing object. Returns false if the class isn't in the registry or if its
/// data are damaged. The caller owns the object.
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
    else
    {
        ReadRecord(stream, *object);
    }
    if (stream.HasFailed())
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

/// Transfers an object that may be missing. Fails the stream if the class isn't in the registry.
template <class Family>
void TransferObject(RecordFields &fields, const TypeRegistry<Family> &registry, Family *const &object)
{
    if (!fields.IsReading())
    {
        return WriteRegisteredObject(fields.GetStream(), object);
    }
    delete object;
    if (!ReadOptionalObject(registry, fields.GetStream(), fields.Edit(object)))
    {
        fields.Fail("an object of an unknown class");
    }
}

/// For lists of objects, of which none may be missing. Delete the old ones before.
template <class Family>
void TransferObjects(RecordFields &fields, const TypeRegistry<Family> &registry, const DynamicArray<Family *> &objects)
{
    fields.Expect(1);
    fields.List(objects,
                [&](Family *const &object)
                {
                    TransferObject(fields, registry, object);
                    if (!object)
                    {
                        fields.Fail("an object is missing");
                    }
                });
}
}
