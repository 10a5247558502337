#pragma once

// Helpers of the readers and writers of all four kinds of records.

#include "core/maths/curve.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
/// Fails the stream for infinite values and NaNs, which would spoil everything that is computed from the curve.
template <class Value>
void ReadFiniteCurve(Curve<Value> &curve, Stream &stream)
{
    ReadCurve(curve, stream);
    for (const Value &sample : curve.mSamples)
    {
        for (u32 i = 0; i < sizeof(Value) / sizeof(f32); ++i)
        {
            if (!__builtin_isfinite(reinterpret_cast<const f32 *>(&sample)[i]))
            {
                return stream.Fail("a curve of an effect has no finite value");
            }
        }
    }
}

template <class Value>
void WriteSampledCurve(const Curve<Value> &curve, Stream &stream)
{
    WriteCurve(curve, stream, true, false);
}

/// Writes a chunk up to the record's own fields. End it with EndChunk.
inline void BeginTemplateChunk(Stream &file, const char (&type)[5], u32 version, const char *name)
{
    BeginChunk(file, ChunkCode(type), version, 0);
    WriteStreamU32(file, HashName(name));
    WriteStreamString(file, name);
}
}
