#pragma once

// Four rotations at once, for poses, which spend most of their time interpolating rotations.

#include "core/maths/float4.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
struct Quaternion4
{
    Float4 x, y, z, w;
};

inline void Transpose4(Float4 &a, Float4 &b, Float4 &c, Float4 &d)
{
    const Float4 ab = __builtin_shufflevector(a, b, 0, 4, 1, 5), ab2 = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const Float4 cd = __builtin_shufflevector(c, d, 0, 4, 1, 5), cd2 = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    a = __builtin_shufflevector(ab, cd, 0, 1, 4, 5);
    b = __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
    c = __builtin_shufflevector(ab2, cd2, 0, 1, 4, 5);
    d = __builtin_shufflevector(ab2, cd2, 2, 3, 6, 7);
}

inline Quaternion4 LoadQuaternions(const Quaternion *const (&from)[4])
{
    Quaternion4 q;
    __builtin_memcpy(&q.x, from[0], 16);
    __builtin_memcpy(&q.y, from[1], 16);
    __builtin_memcpy(&q.z, from[2], 16);
    __builtin_memcpy(&q.w, from[3], 16);
    Transpose4(q.x, q.y, q.z, q.w);
    return q;
}

inline void StoreQuaternions(Quaternion4 q, Quaternion *const (&to)[4], u32 count)
{
    Transpose4(q.x, q.y, q.z, q.w);
    const Float4 rows[4] = {q.x, q.y, q.z, q.w};
    for (u32 i = 0; i < count; ++i)
    {
        __builtin_memcpy(&to[i]->x, &rows[i], 16);
    }
}

inline Float4 SquareRoot4(Float4 value)
{
#ifdef __SSE2__
    return __builtin_ia32_sqrtps(value);
#else
    return Float4{
        __builtin_sqrtf(value[0]), __builtin_sqrtf(value[1]), __builtin_sqrtf(value[2]), __builtin_sqrtf(value[3])};
#endif
}

/// sin(t angle) / sin(angle), from the angle's cosine less 1. A series: each term adds about one digit of precision at
/// a right angle, and the last one approximates all that would follow.
inline Float4 GetArcWeight(Float4 t, Float4 cosineLess1)
{
    constexpr f32 kLast = 1.85298109240830f;
    constexpr f32 kU[8] = {1.0f / (1 * 3),
                           1.0f / (2 * 5),
                           1.0f / (3 * 7),
                           1.0f / (4 * 9),
                           1.0f / (5 * 11),
                           1.0f / (6 * 13),
                           1.0f / (7 * 15),
                           kLast / (8 * 17)};
    constexpr f32 kV[8] = {1.0f / 3, 2.0f / 5, 3.0f / 7, 4.0f / 9, 5.0f / 11, 6.0f / 13, 7.0f / 15, kLast * 8 / 17};
    const Float4 square = t * t;
    Float4 sum = Splat4(1);
    for (i32 i = 7; i >= 0; --i)
    {
        sum = (kU[i] * square - kV[i]) * cosineLess1 * sum + 1;
    }
    return t * sum;
}

/// Like SlerpQuaternion, within 0.0001.
inline Quaternion4 Slerp4(const Quaternion4 &a, const Quaternion4 &b, Float4 t)
{
    const Float4 dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const Float4 sign = dot < 0 ? Splat4(-1) : Splat4(1);
    const Float4 cosineLess1 = dot * sign - 1;
    const Float4 weightA = GetArcWeight(1 - t, cosineLess1);
    const Float4 weightB = GetArcWeight(t, cosineLess1) * sign;
    Quaternion4 q{weightA * a.x + weightB * b.x,
                  weightA * a.y + weightB * b.y,
                  weightA * a.z + weightB * b.z,
                  weightA * a.w + weightB * b.w};
    const Float4 scale = 1 / SquareRoot4(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}
}
