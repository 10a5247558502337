#pragma once

// Space: x right, y DOWN, z forward, right-handed (x cross y = z). Metres. Up is (0, -1, 0): a higher thing has a
// smaller y.

#include "core/types.h"

namespace Kovra
{
struct Vector2
{
    f32 x = 0, y = 0;
};

struct Vector3
{
    f32 x = 0, y = 0, z = 0;

    f32 operator[](u32 axis) const { return reinterpret_cast<const f32 *>(this)[axis]; }
    f32 &operator[](u32 axis) { return reinterpret_cast<f32 *>(this)[axis]; }
};

/// For aligned loads and for the GPU. Functions that take 3-vectors ignore w.
struct alignas(16) Vector4
{
    f32 x = 0, y = 0, z = 0, w = 0;
};

inline constexpr Vector3 kWorldUp{0, -1, 0};
inline constexpr Vector3 kWorldDown{0, 1, 0};

constexpr Vector3 operator+(const Vector3 &a, const Vector3 &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vector3 operator-(const Vector3 &a, const Vector3 &b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vector3 operator-(const Vector3 &v)
{
    return {-v.x, -v.y, -v.z};
}
constexpr Vector3 operator*(const Vector3 &v, f32 s)
{
    return {v.x * s, v.y * s, v.z * s};
}
constexpr Vector3 operator*(f32 s, const Vector3 &v)
{
    return v * s;
}
constexpr Vector3 &operator+=(Vector3 &a, const Vector3 &b)
{
    return a = a + b;
}
constexpr Vector3 &operator-=(Vector3 &a, const Vector3 &b)
{
    return a = a - b;
}
constexpr Vector3 &operator*=(Vector3 &v, f32 s)
{
    return v = v * s;
}
constexpr bool operator==(const Vector3 &a, const Vector3 &b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

constexpr f32 Dot3(const Vector3 &a, const Vector3 &b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

/// Right-handed: x cross y = z, so right cross down = forward.
Vector3 Cross3(const Vector3 &a, const Vector3 &b);

// The built-in, because <cmath> alone would take most of the time that a small file needs to compile.
inline f32 Length3(const Vector3 &v)
{
    return __builtin_sqrtf(Dot3(v, v));
}

/// Returns the old length. A zero vector stays.
f32 NormaliseVector3(Vector3 &v);

Vector3 Normalised(Vector3 v);
}
