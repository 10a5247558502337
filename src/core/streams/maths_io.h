#pragma once

// Vectors, matrices and boxes in streams, stored as in memory.

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class Stream;

/// Infinity and NaN fail the stream: for values that would spoil all later calculations.
f32 ReadStreamFiniteF32(Stream &stream);

Vector2 ReadVector2(Stream &stream);
Vector3 ReadVector3(Stream &stream);
Vector4 ReadVector4(Stream &stream);
Quaternion ReadQuaternion(Stream &stream);
Matrix3 ReadMatrix3x3(Stream &stream);
Bounds ReadBounds(Stream &stream);

void WriteVector2(Stream &stream, const Vector2 &value);
void WriteStreamVector3(Stream &stream, const Vector3 &value);
void WriteVector4(Stream &stream, const Vector4 &value);
void WriteQuaternion(Stream &stream, const Quaternion &value);
void WriteMatrix3x3(Stream &stream, const Matrix3 &value);
void WriteBounds(Stream &stream, const Bounds &value);
}
