#pragma once

// Three ways to store a rotation, each with its own type, because one is the transpose of the other:
//
//   Matrix3    columns are the axes    entities, cameras, data files, quaternions
//   AxisRows   rows are the axes       physics bodies
//   Matrix4    rows are the axes, row 3 is the position; read by shaders, used as mul(v, M)
//
// Axis 0 points right, axis 1 DOWN, axis 2 forward; the identity looks along +z. Transform vectors only with ToWorld
// and ToLocal: they are right for either type.
//
// A child's transform in the world:  parent * child  for Matrix3 and Quaternion,  child * parent  for Matrix4.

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

constexpr Matrix3 MatrixFromAxes(const Vector3 &right, const Vector3 &down, const Vector3 &forward)
{
    return {{{right.x, down.x, forward.x}, {right.y, down.y, forward.y}, {right.z, down.z, forward.z}}};
}

constexpr Vector3 ToWorld(const Matrix3 &orientation, const Vector3 &local)
{
    return local.x * orientation.GetAxis(0) + local.y * orientation.GetAxis(1) + local.z * orientation.GetAxis(2);
}

constexpr Vector3 ToLocal(const Matrix3 &orientation, const Vector3 &world)
{
    return {
        Dot3(orientation.GetAxis(0), world), Dot3(orientation.GetAxis(1), world), Dot3(orientation.GetAxis(2), world)};
}

constexpr Vector3 ToWorld(const AxisRows &rows, const Vector3 &local)
{
    return rows.mAxes[0] * local.x + rows.mAxes[1] * local.y + rows.mAxes[2] * local.z;
}

constexpr Vector3 ToLocal(const AxisRows &rows, const Vector3 &world)
{
    return {Dot3(rows.mAxes[0], world), Dot3(rows.mAxes[1], world), Dot3(rows.mAxes[2], world)};
}

constexpr AxisRows TransposeMatrix3ToRows(const Matrix3 &orientation)
{
    const f32(&m)[3][3] = orientation.m;
    return {{{m[0][0], m[1][0], m[2][0], 0}, {m[0][1], m[1][1], m[2][1], 0}, {m[0][2], m[1][2], m[2][2], 0}}};
}

constexpr Matrix3 StoreMatrix3Transposed(const AxisRows &rows)
{
    return MatrixFromAxes(rows.mAxes[0], rows.mAxes[1], rows.mAxes[2]);
}

/// Rotates by b, then by a.
constexpr Matrix3 operator*(const Matrix3 &a, const Matrix3 &b)
{
    return MatrixFromAxes(ToWorld(a, b.GetAxis(0)), ToWorld(a, b.GetAxis(1)), ToWorld(a, b.GetAxis(2)));
}

/// True if every element differs by less than the tolerance.
bool Matrix3x3NearlyEqual(const Matrix3 &a, const Matrix3 &b, f32 tolerance);

/// Looks along the direction without roll. A vertical direction gives (-sign y, 0, 0) as right, a zero one the
/// identity.
Matrix3 MatrixFromDirection(const Vector3 &direction);
/// Stands on a surface: keeps `up` (a floor's normal) exactly and looks along `forward` as far as that allows. If both
/// are parallel, `forward` wins.
Matrix3 BasisFromDirection(const Vector3 &up, const Vector3 &forward);
/// Chooses the forward direction itself.
Matrix3 BasisFromAxis(const Vector3 &up);

/// x pitch (positive looks up), y yaw (positive turns right), z roll (positive tilts the head right). Radians. The roll
/// is applied first, the yaw last.
Matrix3 MatrixFromEulerAngles(const Vector3 &angles);

/// Applies a first, then b: view * projection.
Matrix4 operator*(const Matrix4 &a, const Matrix4 &b);

constexpr Vector4 operator*(const Vector4 &v, const Matrix4 &matrix)
{
    const f32(&m)[4][4] = matrix.m;
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0] + v.w * m[3][0],
            v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1] + v.w * m[3][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2] + v.w * m[3][2],
            v.x * m[0][3] + v.y * m[1][3] + v.z * m[2][3] + v.w * m[3][3]};
}

/// Rows right, down, forward, position: from the object's own space to the world.
constexpr Matrix4 MakeTransform(const Matrix3 &orientation, const Vector3 &position)
{
    const f32(&m)[3][3] = orientation.m;
    return {{{m[0][0], m[1][0], m[2][0], 0},
             {m[0][1], m[1][1], m[2][1], 0},
             {m[0][2], m[1][2], m[2][2], 0},
             {position.x, position.y, position.z, 1}}};
}

/// Only for a rotation and position, without scale.
Matrix4 InvertRigidAffine(const Matrix4 &transform);

/// Returns the identity if the matrix has no inverse.
Matrix4 InvertMatrix4(const Matrix4 &matrix);

/// Looks along +z: depth 0 at `near`, 1 at `far`.
Matrix4 OrthographicMatrix(f32 width, f32 height, f32 near, f32 far);
}
