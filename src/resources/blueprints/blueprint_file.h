#pragma once

#include "resources/blueprints/blueprint_store.h"

// Blueprints in data files.

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct BlueprintAttributeData
{
    NameHash mName;
    AttributeValue mValue; // a text is the caller's
    AttributeOperation mOperation = AttributeOperation::Set;
    NameHash mType = 0;

    static BlueprintAttributeData Integer(const char *name, i32 value);
    static BlueprintAttributeData Float(const char *name, f32 value);
    static BlueprintAttributeData Bool(const char *name, bool value);
    static BlueprintAttributeData Hash(const char *name, NameHash value);
    static BlueprintAttributeData Text(const char *name, const char *value);
    /// The name of another blueprint, which readers of paths follow.
    static BlueprintAttributeData Reference(const char *name, NameHash blueprint);
    /// Changes the parent's value.
    BlueprintAttributeData With(AttributeOperation operation) const;
};

struct BlueprintData
{
    NameHash mName;
    NameHash mParent; // 0: none
    Span<const BlueprintAttributeData> mAttributes;
};

/// One of the kinds.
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
