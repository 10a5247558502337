/*
 * Builds rotations from directions, axes or angles, and multiplies, inverts and compares matrices.
 * The functions share no state and return their results by value. Those that build a basis from
 * directions hand over to each other when a vector is too short or two are parallel, so that no
 * axis comes from a cross product close to 0. The products and inverses of 4 x 4 matrices follow
 * the row vector order, v * M.
 */
#include "core/maths/matrix.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kParallel = 1e-6f; // square of the sine

bool Matrix3x3NearlyEqual(const Matrix3 &a, const Matrix3 &b, f32 tolerance)
{
    for (u32 row = 0; row < 3; ++row)
    {
        for (u32 column = 0; column < 3; ++column)
        {
            // Written as a negated "less than" so that NaN counts as different. A tolerance of 0
            // therefore matches nothing, not even equal matrices.
            if (!(std::fabs(a.m[row][column] - b.m[row][column]) < tolerance))
            {
                return false;
            }
        }
    }
    return true;
}

Matrix3 MatrixFromDirection(const Vector3 &direction)
{
    Vector3 forward = direction;
    if (NormaliseVector3(forward) == 0)
    {
        return {};
    }
    // Not "x or z differs from 0": their squares may still be 0.
    const f32 level = std::sqrt(forward.x * forward.x + forward.z * forward.z);
    // With y at 0, right stays level, which is what rules out roll. Forward (1, 0, 0) gives right
    // (0, 0, -1) and down (0, 1, 0).
    const Vector3 right =
        level > 0 ? Vector3{forward.z / level, 0, -forward.x / level} : Vector3{forward.y > 0 ? -1.0f : 1.0f, 0, 0};
    return MatrixFromAxes(right, Cross3(forward, right), forward);
}

Matrix3 BasisFromDirection(const Vector3 &up, const Vector3 &forward)
{
    if (Dot3(up, up) < kParallel)
    {
        return MatrixFromDirection(forward);
    }
    // Must come before the cross product: a zero forward would make that 0 as well and end in the
    // identity, losing the surface's normal.
    if (Dot3(forward, forward) < kParallel)
    {
        return BasisFromAxis(up);
    }
    // Goes into the matrix as it is, so `up` must have unit length.
    const Vector3 down = -up;
    Vector3 right = Cross3(down, forward);
    if (Dot3(right, right) < kParallel)
    {
        return MatrixFromDirection(forward);
    }
    NormaliseVector3(right);
    // Forward is made anew, at right angles to both others; the one passed in may lean into or out
    // of the surface.
    return MatrixFromAxes(right, down, Normalised(Cross3(right, down)));
}

Matrix3 BasisFromAxis(const Vector3 &up)
{
    const Vector3 down = -up;
    // Crosses `up` with x if it is within about 45 degrees of the z axis, otherwise with z. Either
    // way the product of unit vectors is at least about 0.7 long and can be normalised. Up (0, -1,
    // 0) gives the identity.
    if (std::fabs(up.z) > 0.707f)
    {
        const Vector3 forward = Normalised(Cross3(up, {1, 0, 0}));
        return MatrixFromAxes(Cross3(down, forward), down, forward);
    }
    const Vector3 right = Normalised(Cross3({0, 0, 1}, up));
    return MatrixFromAxes(right, down, Cross3(right, down));
}

Matrix3 MatrixFromEulerAngles(const Vector3 &angles)
{
    const f32 s0 = std::sin(angles.x), c0 = std::cos(angles.x);
    const f32 s1 = std::sin(angles.y), c1 = std::cos(angles.y);
    const f32 s2 = std::sin(angles.z), c2 = std::cos(angles.z);
    // The product yaw * pitch * roll, written out. The last column is forward: a yaw of a quarter
    // turn alone makes it (1, 0, 0), the former right.
    return {{{s1 * s0 * s2 + c2 * c1, s1 * s0 * c2 - s2 * c1, s1 * c0},
             {s2 * c0, c2 * c0, -s0},
             {c1 * s0 * s2 - c2 * s1, c1 * s0 * c2 + s2 * s1, c1 * c0}}};
}

Matrix4 operator*(const Matrix4 &a, const Matrix4 &b)
{
    Matrix4 out;
    for (u32 row = 0; row < 4; ++row)
    {
        for (u32 column = 0; column < 4; ++column)
        {
            out.m[row][column] = a.m[row][0] * b.m[0][column] + a.m[row][1] * b.m[1][column] +
                                 a.m[row][2] * b.m[2][column] + a.m[row][3] * b.m[3][column];
        }
    }
    return out;
}

Matrix4 InvertRigidAffine(const Matrix4 &transform)
{
    const f32(&m)[4][4] = transform.m;
    Matrix4 out;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        for (u32 row = 0; row < 3; ++row)
        {
            out.m[row][axis] = m[axis][row];
        }
        // The position, measured along each axis and negated. Without a rotation, (5, 0, 0)
        // becomes (-5, 0, 0). Transposing inverts only unit axes at right angles: a scale of 2
        // would stay 2 instead of becoming 0.5.
        out.m[3][axis] = -(m[3][0] * m[axis][0] + m[3][1] * m[axis][1] + m[3][2] * m[axis][2]);
    }
    return out;
}

Matrix4 InvertMatrix4(const Matrix4 &matrix)
{
    // By 2 x 2 minors of the upper and the lower two rows. In double precision: a projection with a distant far plane
    // loses most digits otherwise.
    f64 m[4][4];
    for (u32 row = 0; row < 4; ++row)
    {
        for (u32 column = 0; column < 4; ++column)
        {
            m[row][column] = matrix.m[row][column];
        }
    }
    const auto minor = [&m](u32 row, u32 a, u32 b) { return m[row][a] * m[row + 1][b] - m[row][b] * m[row + 1][a]; };
    const f64 s0 = minor(0, 0, 1), s1 = minor(0, 0, 2), s2 = minor(0, 0, 3);
    const f64 s3 = minor(0, 1, 2), s4 = minor(0, 1, 3), s5 = minor(0, 2, 3);
    const f64 c0 = minor(2, 0, 1), c1 = minor(2, 0, 2), c2 = minor(2, 0, 3);
    const f64 c3 = minor(2, 1, 2), c4 = minor(2, 1, 3), c5 = minor(2, 2, 3);
    // Each minor of the upper rows meets the one of the lower rows that has the other two columns:
    // s0 has columns 0 and 1, c5 has 2 and 3.
    const f64 determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
    if (determinant == 0)
    {
        return {};
    }
    const f64 d = 1 / determinant;
    // The transposed cofactors, not yet divided by the determinant. The first two columns use the
    // lower rows' minors, the last two the upper rows'.
    const f64 out[4][4] = {{m[1][1] * c5 - m[1][2] * c4 + m[1][3] * c3,
                            -m[0][1] * c5 + m[0][2] * c4 - m[0][3] * c3,
                            m[3][1] * s5 - m[3][2] * s4 + m[3][3] * s3,
                            -m[2][1] * s5 + m[2][2] * s4 - m[2][3] * s3},
                           {-m[1][0] * c5 + m[1][2] * c2 - m[1][3] * c1,
                            m[0][0] * c5 - m[0][2] * c2 + m[0][3] * c1,
                            -m[3][0] * s5 + m[3][2] * s2 - m[3][3] * s1,
                            m[2][0] * s5 - m[2][2] * s2 + m[2][3] * s1},
                           {m[1][0] * c4 - m[1][1] * c2 + m[1][3] * c0,
                            -m[0][0] * c4 + m[0][1] * c2 - m[0][3] * c0,
                            m[3][0] * s4 - m[3][1] * s2 + m[3][3] * s0,
                            -m[2][0] * s4 + m[2][1] * s2 - m[2][3] * s0},
                           {-m[1][0] * c3 + m[1][1] * c1 - m[1][2] * c0,
                            m[0][0] * c3 - m[0][1] * c1 + m[0][2] * c0,
                            -m[3][0] * s3 + m[3][1] * s1 - m[3][2] * s0,
                            m[2][0] * s3 - m[2][1] * s1 + m[2][2] * s0}};
    Matrix4 result;
    for (u32 row = 0; row < 4; ++row)
    {
        for (u32 column = 0; column < 4; ++column)
        {
            result.m[row][column] = f32(out[row][column] * d);
        }
    }
    return result;
}

Matrix4 OrthographicMatrix(f32 width, f32 height, f32 near, f32 far)
{
    // Height / 2 goes to -1 because y points down here. With near 1 and far 11, z = 6 gives 0.6 -
    // 0.1 = 0.5. Width, height and far - near mustn't be 0.
    return {
        {{2 / width, 0, 0, 0}, {0, -2 / height, 0, 0}, {0, 0, 1 / (far - near), 0}, {0, 0, -near / (far - near), 1}}};
}
}
