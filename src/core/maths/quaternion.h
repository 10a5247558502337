#pragma once

#include "core/maths/matrix.h"

namespace Kovra
{
/// A unit quaternion, w the scalar part. a * b rotates by b, then by a, as Matrix3 does.
struct Quaternion
{
    f32 x = 0, y = 0, z = 0, w = 1;
};

constexpr Quaternion operator*(const Quaternion &a, const Quaternion &b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

/// Returns the inverse rotation.
constexpr Quaternion ConjugateQuaternion(const Quaternion &q)
{
    return {-q.x, -q.y, -q.z, q.w};
}

constexpr f32 DotQuaternion(const Quaternion &a, const Quaternion &b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

constexpr Vector3 RotateVector3ByQuaternion(const Quaternion &q, const Vector3 &v)
{
    const Vector3 u{q.x, q.y, q.z};
    return 2 * Dot3(u, v) * u + (2 * q.w * q.w - 1) * v + 2 * q.w * Cross3(u, v);
}

/// A quaternion of length 0 stays unchanged.
Quaternion NormalisedQuaternion(const Quaternion &q);

/// Takes the shorter way round.
Quaternion SlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t);

/// True for the same rotation, whatever the quaternions' signs.
bool QuaternionsNearlyEqual(const Quaternion &a, const Quaternion &b, f32 tolerance);

constexpr Matrix3 MatrixFromQuaternion(const Quaternion &q)
{
    const f32 x2 = 2 * q.x, y2 = 2 * q.y, z2 = 2 * q.z;
    const f32 xx = x2 * q.x, yy = y2 * q.y, zz = z2 * q.z;
    const f32 xy = x2 * q.y, xz = x2 * q.z, yz = y2 * q.z;
    const f32 xw = x2 * q.w, yw = y2 * q.w, zw = z2 * q.w;
    return {{{1 - (yy + zz), xy - zw, xz + yw}, {xy + zw, 1 - (xx + zz), yz - xw}, {xz - yw, yz + xw, 1 - (xx + yy)}}};
}

constexpr AxisRows QuaternionToRows(const Quaternion &q)
{
    return TransposeMatrix3ToRows(MatrixFromQuaternion(q));
}

constexpr Matrix4 AffineFromQuaternion(const Quaternion &q, const Vector3 &position)
{
    return MakeTransform(MatrixFromQuaternion(q), position);
}

Quaternion QuaternionFromMatrix3(const Matrix3 &orientation);

/// Returns the shortest rotation from one unit vector to another.
Quaternion QuaternionFromVectors(const Vector3 &from, const Vector3 &to);

/// The axis must be a unit vector.
Quaternion QuaternionFromAxisAngle(const Vector3 &axis, f32 angle);
/// Returns -pi to pi. The axis has some length even without a rotation.
f32 QuaternionToAxisAngle(const Quaternion &q, Vector3 &outAxis);

/// Returns angles for MatrixFromEulerAngles.
Vector3 QuaternionToEulerAngles(const Quaternion &q);

/// 32 bits for the network and level data; the error is at most 0.0014.
u32 PackQuaternion32(const Quaternion &q);
Quaternion DecodeQuaternion32(u32 word);
}
