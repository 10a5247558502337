#include "core/streams/maths_io.h"

#include "core/streams/primitives.h"

namespace Kovra
{
template <typename Value>
static Value ReadFloats(Stream &stream)
{
    Value value;
    ReadStreamBytes(stream, sizeof(Value), &value);
    return value;
}

f32 ReadStreamFiniteF32(Stream &stream)
{
    const f32 value = ReadStreamF32(stream);
    if (!__builtin_isfinite(value))
    {
        stream.Fail("a number isn't finite");
        return 0;
    }
    return value;
}

Vector2 ReadVector2(Stream &stream)
{
    return ReadFloats<Vector2>(stream);
}

Vector3 ReadVector3(Stream &stream)
{
    return ReadFloats<Vector3>(stream);
}

Vector4 ReadVector4(Stream &stream)
{
    return ReadFloats<Vector4>(stream);
}

Quaternion ReadQuaternion(Stream &stream)
{
    return ReadFloats<Quaternion>(stream);
}

Matrix3 ReadMatrix3x3(Stream &stream)
{
    return ReadFloats<Matrix3>(stream);
}

Bounds ReadBounds(Stream &stream)
{
    return ReadFloats<Bounds>(stream);
}

void WriteVector2(Stream &stream, const Vector2 &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteStreamVector3(Stream &stream, const Vector3 &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteVector4(Stream &stream, const Vector4 &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteQuaternion(Stream &stream, const Quaternion &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteMatrix3x3(Stream &stream, const Matrix3 &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteBounds(Stream &stream, const Bounds &value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

static_assert(sizeof(Vector2) == 8 && sizeof(Vector3) == 12 && sizeof(Vector4) == 16 && sizeof(Quaternion) == 16 &&
              sizeof(Matrix3) == 36 && sizeof(Bounds) == 24);
}
