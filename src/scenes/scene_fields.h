#pragma once

// The fields of a scene's records, listed once for reading and writing:
//
//     void FadeScreenEvent::TransferFields(SceneFields &fields)
//     {
//         TransferBase(fields);
//         fields(mColour, mSeconds, mFlags);
//     }

#include "core/containers/dynamic_string.h"
#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"

namespace Kovra
{
class SceneFields
{
public:
    SceneFields(Stream &stream, u32 version, bool isReading) : mVersion(version), mStream(stream), mIsReading(isReading)
    {
    }

    template <class... Fields>
    void operator()(Fields &...fields)
    {
        (Transfer(fields), ...);
    }

    /// Transfers fields that records have from a version on.
    template <class... Fields>
    void From(u32 version, Fields &...fields)
    {
        if (mVersion >= version)
        {
            (Transfer(fields), ...);
        }
    }

    /// Skips bytes that nobody uses. Writes zeros.
    void Skip(u32 size);

    /// Begins a part of the record that has versions of its own. Returns false for an unknown one: the rest stays
    /// unread.
    [[nodiscard]] bool BeginPart(u32 &version, u32 newest);

    bool IsReading() const { return mIsReading; }
    Stream &GetStream() const { return mStream; }

    const u32 mVersion; // of the chunk

private:
    void Transfer(DynamicString &text);
    void Transfer(bool &value);
    void Transfer(Vector3 &value);
    void Transfer(Quaternion &value);
    template <class Number>
    void Transfer(Number &value)
    {
        static_assert((std::is_arithmetic_v<Number> || std::is_enum_v<Number>)&&sizeof(Number) == 4);
        mIsReading ? void(value = ReadStreamValue<Number>(mStream)) : WriteStreamBytes(mStream, sizeof(value), &value);
    }
    template <class Number>
    void Transfer(DynamicArray<Number> &values)
    {
        mIsReading ? ReadStoredArray(mStream, values) : WriteStoredArray(mStream, values);
    }

    Stream &mStream;
    const bool mIsReading;
};
}
