#pragma once

// Three ways to hold a rotation, each with a type of its own, because one is the transpose of the other:
//
//   Matrix3    columns are the axes    entities, cameras, data files, quaternions
//   AxisRows   rows are the axes       physics bodies
//   Matrix4    rows are the axes, row 3 is the position; what shaders read, used as mul(v, M)
//
// Axis 0 points right, axis 1 DOWN, axis 2 forward; the identity looks along +z. Turn vectors with ToWorld and ToLocal
// only: they are right for either type.
//
// A child's place in the world:  parent * child  for Matrix3 and Quaternion,  child * parent  for Matrix4.

#include "core/maths/vector.h"

namespace Kovra
{
struct Matrix3
{
    f32 m[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    constexpr Vector3 GetAxis(u32 axis) const { return {m[0][axis], m[1][axis], m[2][axis]}; }
    constexpr Vector3 GetRight() const { return GetAxis(0); }
    constexpr Vector3 GetDown() const { return GetAxis(1); }
    constexpr Vector3 GetForward() const { return GetAxis(2); }
};

struct AxisRows
{
    Vector4 mAxes[3] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

struct alignas(16) Matrix4
{
    f32 m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

Matrix3 MatrixFromAxes(const Vector3 &right, const Vector3 &down, const Vector3 &forward);

Vector3 ToWorld(const Matrix3 &orientation, const Vector3 &local);

Vector3 ToLocal(const Matrix3 &orientation, const Vector3 &world);

Vector3 ToWorld(const AxisRows &rows, const Vector3 &local);

Vector3 ToLocal(const AxisRows &rows, const Vector3 &world);

AxisRows TransposeMatrix3ToRows(const Matrix3 &orientation);
Matrix3 StoreMatrix3Transposed(const AxisRows &rows);

/// The turn by b, then by a.
Matrix3 operator*(const Matrix3 &a, const Matrix3 &b);
bool Matrix3x3NearlyEqual(const Matrix3 &a, const Matrix3 &b, f32 tolerance);

/// Looks along the direction, level. A vertical direction gives (-sign y, 0, 0) as right.
Matrix3 MatrixFromDirection(const Vector3 &direction);
/// Stands on a surface: keeps `up` (a floor's normal) exactly and looks along `forward` as far as that allows.
Matrix3 BasisFromDirection(const Vector3 &up, const Vector3 &forward);
/// The same without a forward.
Matrix3 BasisFromAxis(const Vector3 &up);

/// x pitch (positive looks up), y yaw (positive turns right), z roll. Radians.
Matrix3 MatrixFromEulerAngles(const Vector3 &angles);

/// Applies a first, then b: view * projection.
Matrix4 operator*(const Matrix4 &a, const Matrix4 &b);
Vector4 operator*(const Vector4 &v, const Matrix4 &matrix);

/// Rows right, down, forward, position: from the thing's own space to the world.
Matrix4 MakeTransform(const Matrix3 &orientation, const Vector3 &position);
Matrix4 InvertRigidAffine(const Matrix4 &transform);
Matrix4 InvertMatrix4(const Matrix4 &matrix);
}
