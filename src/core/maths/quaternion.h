#pragma once

#include "core/maths/matrix.h"

namespace Kovra
{
/// A rotation of unit length, w the scalar part. a * b turns by b, then by a, as Matrix3 does.
struct Quaternion
{
    f32 x = 0, y = 0, z = 0, w = 1;
};

Quaternion operator*(const Quaternion &a, const Quaternion &b);
Vector3 RotateVector3ByQuaternion(const Quaternion &q, const Vector3 &v);

/// The shorter way round.
Quaternion SlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t);

Matrix3 MatrixFromQuaternion(const Quaternion &q);
AxisRows QuaternionToRows(const Quaternion &q);
Quaternion QuaternionFromMatrix3(const Matrix3 &orientation);

/// The shortest turn from one unit vector to another.
Quaternion QuaternionFromVectors(const Vector3 &from, const Vector3 &to);
f32 QuaternionToAxisAngle(const Quaternion &q, Vector3 &outAxis);
Vector3 QuaternionToEulerAngles(const Quaternion &q);

/// 32 bits for the network and level data; off by at most 0.0014.
u32 PackQuaternion32(const Quaternion &q);
Quaternion DecodeQuaternion32(u32 word);
}
