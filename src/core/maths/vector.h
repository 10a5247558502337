#pragma once

// World space: x right, y DOWN, z forward, right-handed (x cross y = z). Metres. Up is (0, -1, 0): higher objects have
// a smaller y.

#include "core/types.h"

namespace Kovra
{
inline constexpr f32 kPi = 3.14159265358979f;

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

    constexpr operator Vector3() const { return {x, y, z}; }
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
constexpr Vector3 operator/(const Vector3 &v, f32 s)
{
    return v * (1 / s);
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

constexpr Vector2 operator+(const Vector2 &a, const Vector2 &b)
{
    return {a.x + b.x, a.y + b.y};
}
constexpr Vector2 operator-(const Vector2 &a, const Vector2 &b)
{
    return {a.x - b.x, a.y - b.y};
}
constexpr Vector2 operator*(const Vector2 &v, f32 s)
{
    return {v.x * s, v.y * s};
}
constexpr bool operator==(const Vector2 &a, const Vector2 &b)
{
    return a.x == b.x && a.y == b.y;
}

constexpr Vector4 operator+(const Vector4 &a, const Vector4 &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Vector4 operator-(const Vector4 &a, const Vector4 &b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Vector4 operator*(const Vector4 &v, f32 s)
{
    return {v.x * s, v.y * s, v.z * s, v.w * s};
}
constexpr bool operator==(const Vector4 &a, const Vector4 &b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
}

constexpr f32 Dot3(const Vector3 &a, const Vector3 &b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

/// Right-handed: x cross y = z, so right cross down = forward.
constexpr Vector3 Cross3(const Vector3 &a, const Vector3 &b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The built-in, because including <cmath> would take up most of a small file's compile time.
inline f32 Length3(const Vector3 &v)
{
    return __builtin_sqrtf(Dot3(v, v));
}

/// Returns the old length. A zero vector stays unchanged.
inline f32 NormaliseVector3(Vector3 &v)
{
    const f32 length = Length3(v);
    if (length > 0)
    {
        v *= 1 / length;
    }
    return length;
}

inline Vector3 Normalised(Vector3 v)
{
    NormaliseVector3(v);
    return v;
}

/// Turns a zero vector into (0, 0, 1) and returns 1 for it.
inline f32 NormaliseVector3OrUp(Vector3 &v)
{
    const f32 length = NormaliseVector3(v);
    if (length > 0)
    {
        return length;
    }
    v = {0, 0, 1};
    return 1;
}

constexpr Vector2 LerpVector2(const Vector2 &a, const Vector2 &b, f32 t)
{
    return a * (1 - t) + b * t;
}
constexpr Vector3 LerpVector3(const Vector3 &a, const Vector3 &b, f32 t)
{
    return a * (1 - t) + b * t;
}
}
