/*
 * Converts rotations between quaternions, matrices, axis and angle, Euler angles and a 32-bit
 * code, and interpolates them. Since q and -q are the same rotation, the code flips or ignores
 * signs where that gives the shorter way or saves a bit. SlerpQuaternion and QuaternionFromVectors
 * build sums of any length and leave the scaling to NormalisedQuaternion. PackQuaternion32 and
 * DecodeQuaternion32 share one bit layout and must change together.
 */
#include "core/maths/quaternion.h"

#include <cmath>

namespace Kovra
{
Quaternion NormalisedQuaternion(const Quaternion &q)
{
    const f32 length = std::sqrt(DotQuaternion(q, q));
    // Negated so that a NaN length also returns here.
    if (!(length > 0))
    {
        return q;
    }
    const f32 s = 1 / length;
    return {q.x * s, q.y * s, q.z * s, q.w * s};
}

Quaternion SlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t)
{
    const f32 dot = DotQuaternion(a, b);
    const f32 cosine = std::fabs(dot);
    f32 weightA = 1 - t;
    f32 weightB = t;
    // The limit is an arc of about 0.033 radians, below which the sine gets too small to divide
    // by. For rotations a quarter turn apart the arc is pi / 4, and t = 0.5 gives both weights
    // 0.541.
    if (cosine < 0.99945068f) // else the arc is as good as straight
    {
        const f32 angle = std::acos(cosine);
        const f32 s = 1 / std::sin(angle);
        weightA = std::sin(weightA * angle) * s;
        weightB = std::sin(weightB * angle) * s;
    }
    // Uses -b, the same rotation but nearer to a. At t = 1 the result can therefore be -b.
    if (dot <= 0)
    {
        weightB = -weightB;
    }
    return NormalisedQuaternion({weightA * a.x + weightB * b.x,
                                 weightA * a.y + weightB * b.y,
                                 weightA * a.z + weightB * b.z,
                                 weightA * a.w + weightB * b.w});
}

bool QuaternionsNearlyEqual(const Quaternion &a, const Quaternion &b, f32 tolerance)
{
    return std::fabs(DotQuaternion(a, b)) >= 1 - tolerance;
}

Quaternion QuaternionFromMatrix3(const Matrix3 &orientation)
{
    const f32(&m)[3][3] = orientation.m;
    const f32 trace = m[0][0] + m[1][1] + m[2][2];
    // The trace is 4w² - 1, so root is 2w and greater than 1 here.
    if (trace > 0)
    {
        const f32 root = std::sqrt(trace + 1);
        const f32 s = 0.5f / root;
        return {(m[2][1] - m[1][2]) * s, (m[0][2] - m[2][0]) * s, (m[1][0] - m[0][1]) * s, root * 0.5f};
    }
    // Now w is at most 0.5, so the largest of x, y and z is at least 0.5 and root at least 1. A
    // half turn about z has the diagonal -1, -1, 1, which gives i = 2, root = 2 and the result {0,
    // 0, 1, 0}.
    u32 i = m[1][1] > m[0][0] ? 1 : 0;
    i = m[2][2] > m[i][i] ? 2 : i;
    const u32 j = (i + 1) % 3;
    const u32 k = (j + 1) % 3;
    const f32 root = std::sqrt(m[i][i] - (m[j][j] + m[k][k]) + 1);
    const f32 s = 0.5f / root;
    f32 q[3];
    q[i] = root * 0.5f;
    q[j] = (m[j][i] + m[i][j]) * s;
    q[k] = (m[k][i] + m[i][k]) * s;
    return {q[0], q[1], q[2], (m[k][j] - m[j][k]) * s};
}

Quaternion QuaternionFromVectors(const Vector3 &from, const Vector3 &to)
{
    const f32 dot = Dot3(from, to);
    if (dot < -0.999f) // half a turn about any axis across
    {
        // The cross product nearly vanishes here and gives no axis. {z, 0, -x} is perpendicular to
        // `from`, but vanishes itself when `from` points along y, hence the x axis for that case.
        return NormalisedQuaternion(std::fabs(from.y) > 0.999f ? Quaternion{-from.y, 0, 0, 0}
                                                               : Quaternion{from.z, 0, -from.x, 0});
    }
    const Vector3 axis = Cross3(from, to);
    // For an angle a, these parts are sin a and 1 + cos a: the quaternion of that turn except for
    // its length.
    return NormalisedQuaternion({axis.x, axis.y, axis.z, dot + 1});
}

Quaternion QuaternionFromAxisAngle(const Vector3 &axis, f32 angle)
{
    const Vector3 v = axis * std::sin(angle * 0.5f);
    return {v.x, v.y, v.z, std::cos(angle * 0.5f)};
}

f32 QuaternionToAxisAngle(const Quaternion &q, Vector3 &outAxis)
{
    outAxis = {q.x, q.y, q.z};
    if (Dot3(outAxis, outAxis) < 1e-6f)
    {
        // x and z are below 0.001 here, so this gives an axis of about unit length.
        outAxis.y = 1;
        return 0;
    }
    NormaliseVector3(outAxis);
    // Rounding can push w just past 1, where acos gives NaN. With w = -0.5 the angle is 4/3 pi,
    // returned as -2/3 pi.
    const f32 angle = 2 * std::acos(std::fmin(std::fmax(q.w, -1.0f), 1.0f));
    return angle > kPi ? angle - 2 * kPi : angle;
}

Vector3 QuaternionToEulerAngles(const Quaternion &q)
{
    const f32 s = 2 * (q.w * q.x - q.z * q.y);
    // Covers rounding beyond the domain of asin.
    const f32 pitch = s <= -1 ? -kPi / 2 : s >= 1 ? kPi / 2 : std::asin(s);
    return {pitch,
            std::atan2(2 * (q.w * q.y + q.z * q.x), 1 - 2 * (q.y * q.y + q.x * q.x)),
            std::atan2(2 * (q.w * q.z + q.y * q.x), 1 - 2 * (q.z * q.z + q.x * q.x))};
}

// The component of largest magnitude is left out and follows from the others. Bits 0 and 1 name the one after it; that
// one and the next two have 10 bits each, from the top.
static constexpr f32 kLargestStored = 0.70710677f;
static constexpr f32 kPackedSteps = 722.66315f; // 1022 / sqrt 2

static u32 PackComponent(f32 value)
{
    const f32 step = std::rint((value + kLargestStored) * kPackedSteps);
    // A step above 1023 would spill into the neighbouring field. NaN gives 0.
    return step > 0 ? u32(std::fmin(step, 1023.0f)) : 0;
}

u32 PackQuaternion32(const Quaternion &q)
{
    const f32 c[4] = {q.x, q.y, q.z, q.w};
    u32 largest = 0;
    for (u32 i = 1; i < 4; ++i)
    {
        if (std::fabs(c[i]) > std::fabs(c[largest]))
        {
            largest = i;
        }
    }
    // The decoder takes the positive root for the component left out, so the whole quaternion is
    // negated if that one is negative.
    const f32 sign = c[largest] < 0 ? -1.0f : 1.0f;
    const u32 first = (largest + 1) % 4;
    return first | PackComponent(sign * c[first]) << 22 | PackComponent(sign * c[(first + 1) % 4]) << 12 |
           PackComponent(sign * c[(first + 2) % 4]) << 2;
}

Quaternion DecodeQuaternion32(u32 word)
{
    const u32 first = word & 3;
    f32 c[4];
    f32 rest = 1;
    for (u32 i = 0; i < 3; ++i)
    {
        const f32 value = f32(word >> (22 - 10 * i) & 1023) * (2 * kLargestStored / 1022) - kLargestStored;
        c[(first + i) % 4] = value;
        rest -= value * value;
    }
    // Rounded components can have squares that add up to more than 1.
    c[(first + 3) % 4] = rest > 0 ? std::sqrt(rest) : 0;
    return {c[0], c[1], c[2], c[3]};
}
}
