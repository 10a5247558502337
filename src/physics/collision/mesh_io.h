#pragma once

// How the meshes of this folder are stored: arrays as they stand in memory, corners without their fourth number.

#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/maths/vector.h"
#include "core/streams/primitives.h"

namespace Kovra
{
/// Fails the stream if out of memory. The caller must have checked the count.
template <class T>
void ReadMeshArray(DynamicArray<T> &array, Stream &stream, u32 count)
{
    array.TruncateArray(0);
    if (!ResizeArray(array, count))
    {
        return stream.Fail("no memory for a collision mesh");
    }
    ReadStreamBytes(stream, count * u32(sizeof(T)), array.GetData());
}

template <class T>
void WriteMeshArray(const DynamicArray<T> &array, Stream &stream)
{
    WriteStreamBytes(stream, array.GetCount() * u32(sizeof(T)), array.GetData());
}

inline void ReadMeshVertices(DynamicArray<Vector4> &vertices, Stream &stream, u32 count)
{
    DynamicArray<Vector3> stored;
    ReadMeshArray(stored, stream, count);
    if (!vertices.ReserveArray(stored.GetCount()))
    {
        return stream.Fail("no memory for a collision mesh");
    }
    for (const Vector3 &vertex : stored)
    {
        vertices.AppendToArray({vertex.x, vertex.y, vertex.z, 0});
    }
}

inline void WriteMeshVertices(const DynamicArray<Vector4> &vertices, Stream &stream)
{
    for (const Vector4 &vertex : vertices)
    {
        WriteStreamBytes(stream, sizeof(Vector3), &vertex);
    }
}

/// Checks the 16-bit corners of quads, the last of which may be missing.
template <class Quad>
bool CheckMeshCorners(const DynamicArray<Quad> &quads, u32 vertexCount)
{
    for (const Quad &quad : quads)
    {
        const bool hasLast = quad.mCorners[3] != Quad::kNoCorner;
        if (quad.mCorners[0] >= vertexCount || quad.mCorners[1] >= vertexCount || quad.mCorners[2] >= vertexCount ||
            (hasLast && quad.mCorners[3] >= vertexCount))
        {
            return false;
        }
    }
    return true;
}
}
