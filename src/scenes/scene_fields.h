#pragma once

// The fields of a scene's records. All records of a chunk have its version:
//
//     void FadeScreenEvent::TransferFields(SceneFields &fields)
//     {
//         TransferBase(fields);
//         fields(mColour, mSeconds, mFlags);
//     }

#include "core/streams/record_fields.h"

namespace Kovra
{
class SceneFields : public RecordFields
{
public:
    SceneFields(Stream &stream, u32 version, bool isReading) : RecordFields(stream, isReading), mVersion(version) {}

    /// Transfers fields that records have from a version on.
    template <class... Fields>
    void From(u32 version, Fields &...fields)
    {
        If(mVersion >= version, fields...);
    }

    /// Begins a part of the record that has versions of its own. Returns false for an unknown one: the rest stays
    /// unread.
    [[nodiscard]] bool BeginPart(u32 &version, u32 newest)
    {
        version = Value(newest);
        return version <= newest;
    }

    const u32 mVersion; // of the chunk
};
}
