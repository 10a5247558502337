#pragma once

// A record's fields, listed once for reading and writing:
//
//     void CheckBox::TransferFields(RecordFields &fields) const
//     {
//         const u32 version = fields.Version(2);
//         fields(mVariable);
//         fields.If(version >= 2, mCheckBoxFlags); // older records leave the default
//     }
//
//     WriteRecord(stream, checkBox);
//     ReadRecord(stream, checkBox);
//
// Only the newest version is written, so what stands behind `version < 2` happens only while reading. The function is
// const: the compiler refuses to change the object while it is written. Reading fills the fields that are listed, and
// Set and Edit change others:
//
//     if (version < 1)
//     {
//         fields.Set(mCheckBoxFlags, fields.Value(0u) == 3 ? kIsOn : 0);
//     }
//
// Damaged data fail the stream, as in primitives.h. Numbers are finite, and no count takes more memory than its data
// justify. Only UpTo checks enums and indices.

#include "core/containers/dynamic_string.h"
#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"
#include "core/streams/stored_arrays.h"

#include <utility>

namespace Kovra
{
class RecordFields
{
public:
    RecordFields(Stream &stream, bool isReading) : mStream(stream), mIsReading(isReading) {}
    RecordFields(const RecordFields &) = delete;
    RecordFields &operator=(const RecordFields &) = delete;

    /// Transfers numbers, enums, vectors, texts, arrays, and what has fields itself: by a TransferFields, or by Read
    /// and Write.
    template <class... Fields>
    void operator()(Fields &&...fields)
    {
        static_assert((std::is_lvalue_reference_v<Fields> && ...), "Value writes what isn't a field");
        (Transfer(std::as_const(fields)), ...);
    }
    /// Transfers fields that only some versions have.
    template <class... Fields>
    void If(bool isThere, Fields &&...fields)
    {
        if (isThere)
        {
            (*this)(fields...);
        }
    }
    /// Transfers an enum or an index. Fails the stream if it is below 0 or above `last`.
    template <class Number>
    void UpTo(std::type_identity_t<Number> last, const Number &field)
    {
        Transfer(field);
        if (mIsReading && static_cast<u32>(field) > static_cast<u32>(last))
        {
            Set(field, Number());
            Fail("a value is out of range");
        }
    }

    // What isn't stored as the field is. These write their argument, or return what is stored.

    template <class T>
    T Value(T value)
    {
        Transfer(value);
        return value;
    }
    /// Fails the stream if the stored version is newer.
    u32 Version(u32 newest);
    /// For a number that is always the same. Fails the stream if another one is stored.
    void Expect(u32 number);
    /// Fails the stream if so many elements of at least `leastSize` bytes can't follow.
    u32 Count(u32 count, u32 leastSize = 1);

    // Lists

    /// Transfers the count, then each element by transferElement(element).
    template <class T, class TransferElement>
    void List(const DynamicArray<T> &list, TransferElement &&transferElement)
    {
        Elements(Count(list.GetCount()), list, transferElement);
    }
    /// For a list whose count is stored in its own way.
    template <class T, class TransferElement>
    void Elements(u32 count, const DynamicArray<T> &list, TransferElement &&transferElement);
    template <class T>
    void Elements(u32 count, const DynamicArray<T> &list)
    {
        Elements(count, list, [this](const T &element) { Transfer(element); });
    }

    // Parts that nobody uses. Writes zeros and empty texts, or for null the mark for a missing one.

    void Unused(u32 bytes);
    void UnusedTexts(u32 count, const char *written = "");
    /// Up to the next position that is a multiple of 4.
    void Align() { mIsReading ? AlignStreamRead(mStream) : AlignStreamWrite(mStream); }

    // Other forms

    /// Writes the text, or calls set(text) with the stored one, up to 255 characters.
    template <class SetText>
    void Text(const char *text, SetText &&set)
    {
        char read[256];
        mIsReading ? (ReadStreamString(mStream, read, sizeof(read)), set(static_cast<const char *>(read)))
                   : WriteStreamString(mStream, text ? text : "");
    }
    /// Calls read(stream, field) or write(stream, field), or with both arguments exchanged.
    template <class Read, class Write, class T>
    void With(Read &&read, Write &&write, const T &field)
    {
        if constexpr (std::is_invocable_v<Write, Stream &, const T &>)
        {
            mIsReading ? Try([&] { return read(mStream, Edit(field)); }) : void(write(mStream, field));
        }
        else
        {
            mIsReading ? Try([&] { return read(Edit(field), mStream); }) : void(write(field, mStream));
        }
    }

    // Changes while reading

    /// Does nothing while writing.
    template <class T>
    void Set(const T &field, std::type_identity_t<T> value) const
    {
        if (mIsReading)
        {
            Edit(field) = std::move(value);
        }
    }
    /// Returns the object that is being read, to convert or complete it. Not while writing.
    template <class T>
    T &Edit(const T &object) const
    {
        assert(mIsReading);
        return const_cast<T &>(object); // ReadRecord had it as such
    }

    void Fail(const char *reason) { mStream.Fail(reason); }
    bool HasFailed() const { return mStream.HasFailed(); }
    bool IsReading() const { return mIsReading; }
    Stream &GetStream() const { return mStream; }

private:
    template <class T>
    void Transfer(const T &field);
    template <class T>
    void Transfer(const DynamicArray<T> &list)
    {
        if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>)
        {
            mIsReading ? ReadStoredArray(mStream, Edit(list)) : WriteStoredArray(mStream, list);
        }
        else
        {
            Elements(Count(list.GetCount()), list);
        }
    }
    template <class T, std::size_t kCount>
    void Transfer(const T (&fields)[kCount])
    {
        for (const T &field : fields)
        {
            Transfer(field);
        }
    }
    template <std::size_t kSize>
    void Transfer(const char (&text)[kSize])
    {
        mIsReading ? void(ReadStreamString(mStream, Edit(text), kSize)) : WriteStreamString(mStream, text);
    }
    void Transfer(const DynamicString &text);
    void Transfer(const bool &field)
    {
        mIsReading ? void(Edit(field) = ReadStreamBool(mStream)) : WriteStreamBool(mStream, field);
    }
    void Transfer(const f32 &field) { TransferFloats(&field, 1); }
    void Transfer(const Vector2 &field) { TransferFloats(&field.x, 2); }
    void Transfer(const Vector3 &field) { TransferFloats(&field.x, 3); }
    void Transfer(const Vector4 &field) { TransferFloats(&field.x, 4); }
    void Transfer(const Quaternion &field) { TransferFloats(&field.x, 4); }
    void Transfer(const Matrix3 &field) { TransferFloats(&field.m[0][0], 9); }
    void Transfer(const Bounds &field) { TransferFloats(&field.x.mMin, 6); }
    void TransferFloats(const f32 *values, u32 count);
    /// Fails the stream if read() returns false.
    template <class Read>
    void Try(Read &&read)
    {
        if constexpr (std::is_same_v<decltype(read()), bool>)
        {
            if (!read())
            {
                Fail("a part of a record is damaged");
            }
        }
        else
        {
            read();
        }
    }

    Stream &mStream;
    const bool mIsReading;
};

/// Transfers records that other files list: declare `void TransferFields(RecordFields &, const Record &)` for a plain
/// structure, or a member of that name.
template <class T>
void RecordFields::Transfer(const T &field)
{
    if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>)
    {
        mIsReading ? void(Edit(field) = ReadStreamValue<T>(mStream)) : WriteStreamBytes(mStream, sizeof(T), &field);
    }
    else if constexpr (requires { field.TransferFields(*this); })
    {
        field.TransferFields(*this);
    }
    else if constexpr (requires(T & read) { read.Read(mStream), field.Write(mStream); })
    {
        mIsReading ? Try([&] { return Edit(field).Read(mStream); }) : void(field.Write(mStream));
    }
    else
    {
        static_assert(
            requires { TransferFields(*this, field); }, "it has no TransferFields, or that isn't included");
        TransferFields(*this, field);
    }
}

template <class T, class TransferElement>
void RecordFields::Elements(u32 count, const DynamicArray<T> &list, TransferElement &&transferElement)
{
    if (!mIsReading)
    {
        for (u32 i = 0; i < count && i < list.GetCount(); ++i)
        {
            transferElement(list[i]);
        }
        return;
    }
    constexpr u32 kMostReserved = 1024; // beyond, the list grows with what is really there
    DynamicArray<T> &read = Edit(list);
    read.TruncateArray(0);
    bool hasRoom = read.ReserveArray(count < kMostReserved ? count : kMostReserved);
    for (u32 i = 0; i < count && hasRoom && !mStream.HasFailed(); ++i)
    {
        T element = T();
        transferElement(std::as_const(element));
        hasRoom = read.GrowAndAppend(std::move(element));
    }
    if (!hasRoom)
    {
        Fail("no memory for a stored list");
    }
}

template <class Record>
void ReadRecord(Stream &stream, Record &record)
{
    RecordFields fields(stream, true);
    fields(record);
}
template <class Record>
void WriteRecord(Stream &stream, const Record &record)
{
    RecordFields fields(stream, false);
    fields(record);
}
}
