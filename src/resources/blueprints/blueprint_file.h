#pragma once

#include "resources/blueprints/blueprint_store.h"

// Blueprints in data files.

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// A name in data: a text, or just its hash if the text is unknown.
struct DataName
{
    constexpr DataName(const char *text) : mHash(HashName(text)) {}
    constexpr DataName(NameHash hash) : mHash(hash) {}

    NameHash mHash;
};

struct BlueprintAttributeData
{
    NameHash mName;
    AttributeValue mValue; // texts are owned by the caller
    AttributeOperation mOperation = AttributeOperation::Set;
    NameHash mType = 0;

    static BlueprintAttributeData Integer(DataName name, i32 value);
    static BlueprintAttributeData Float(DataName name, f32 value);
    static BlueprintAttributeData Bool(DataName name, bool value);
    static BlueprintAttributeData Hash(DataName name, NameHash value);
    static BlueprintAttributeData Text(DataName name, const char *value);
    /// The name of another blueprint. Its stored type marks it as a reference.
    static BlueprintAttributeData Reference(DataName name, NameHash blueprint);
    /// Returns a copy that changes the parent's value by this operation.
    BlueprintAttributeData With(AttributeOperation operation) const;
};

struct BlueprintData
{
    NameHash mName;
    NameHash mParent; // 0: none
    Span<const BlueprintAttributeData> mAttributes;
};

/// Exactly one of the pointers is set.
struct BlueprintCurveData
{
    NameHash mName;
    const FloatCurve *mCurve = nullptr;
    const Vector2Track *mPairs = nullptr;
    const Vector3Track *mVectors = nullptr;
};

struct BlueprintCategoryData
{
    NameHash mName;
    Span<const BlueprintData> mBlueprints;
    Span<const BlueprintCurveData> mCurves;
};

bool ReadBlueprintsChunk(const ChunkHeader &header, Stream &stream);
/// A category in a later chunk replaces the whole earlier one: write each only once.
void WriteBlueprintsChunk(Stream &stream, Span<const BlueprintCategoryData> categories);
}
