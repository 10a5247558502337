#include "resources/blueprints/blueprint_file.h"

#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

#include <cstring>

namespace Kovra
{
// Older files also hold names as texts, of categories, blueprints, attributes and what they refer to. Nobody needs
// them.

static constexpr u32 kNewestBody = 3;
static constexpr u32 kNewestRecord = 10;
static constexpr u32 kHasNames = 1; // in the chunk's fourth word

static constexpr u32 kLeastBlueprint = 16; // bytes in a file
static constexpr u32 kLeastEntry = 21;
static constexpr u32 kMostEntries = 65535; // a blueprint with more keeps none
static constexpr u32 kMostParents = 64;

static void SkipString(Stream &stream)
{
    ReadStreamString(stream, nullptr, 0);
}

static void ReadText(Stream &stream, AttributeValue &value)
{
    const u32 length = ReadStreamCount(stream, 1);
    char *text = static_cast<char *>(AllocHeap(length + 1));
    if (!text)
    {
        stream.Fail("no memory for a text");
        value = {};
        return;
    }
    ReadStreamBytes(stream, length, text);
    text[length] = '\0';
    value.mText = text;
    AlignStreamRead(stream);
}

static AttributeValue ReadValue(Stream &stream, u32 version, bool hasNames)
{
    AttributeValue value;
    const u32 kind = ReadStreamU32(stream);
    const AttributeKind last = version >= 8 ? AttributeKind::String : AttributeKind::Hash;
    value.mKind = kind <= static_cast<u32>(last) ? static_cast<AttributeKind>(kind) : AttributeKind::Integer;
    if (value.mKind == AttributeKind::String)
    {
        ReadText(stream, value);
        return value;
    }
    if (value.mKind == AttributeKind::Boolean)
    {
        value.mBool = ReadStreamBool(stream);
    }
    else
    {
        value.mHash = ReadStreamU32(stream); // the bits of any other kind
    }
    const bool hasText = version >= 10 ? hasNames : value.mKind == AttributeKind::Hash;
    if (hasText && ReadStreamU32(stream) != 0)
    {
        SkipString(stream);
    }
    return value;
}

static AttributeOperation ConvertOperation(u32 stored)
{
    const bool isKnown = stored <= static_cast<u32>(AttributeOperation::Add);
    return isKnown       ? static_cast<AttributeOperation>(stored)
           : stored == 3 ? AttributeOperation::Set
                         : AttributeOperation::Keep;
}

static BlueprintEntry ReadBlueprintEntry(Stream &stream, u32 version, bool hasNames)
{
    BlueprintEntry entry;
    entry.mName = ReadStreamU32(stream);
    if (version < 10 || hasNames)
    {
        SkipString(stream);
        SkipString(stream);
    }
    const u32 operation = ReadStreamU32(stream);
    const NameHash type = ReadStreamU32(stream);
    if (version >= 9)
    {
        ReadStreamU32(stream);
    }
    // The oldest files have a list of values, of which the last one counts.
    AttributeValue value;
    for (u32 values = version == 5 ? ReadStreamCount(stream, 5) : 1; values > 0; --values)
    {
        value = ReadValue(stream, version, hasNames);
    }
    entry.mOperation = ConvertOperation(operation);
    entry.mKind = value.mKind;
    if (value.mKind == AttributeKind::String)
    {
        entry.mText = value.mText;
    }
    else
    {
        entry.mWord = {value.mHash, type};
    }
    return entry;
}

static void ReadBlueprint(Stream &stream, bool hasNames, Blueprint &blueprint)
{
    const u32 version = ReadStreamU32(stream);
    if (version < 5 || version > kNewestRecord)
    {
        return stream.Fail("a blueprint of an unknown version");
    }
    blueprint.mName = ReadStreamU32(stream);
    blueprint.mParentName = ReadStreamU32(stream);
    if (hasNames)
    {
        SkipString(stream);
    }
    const u32 count = ReadStreamCount(stream, kLeastEntry);
    Blueprint unsorted; // owns the texts until they have found their place
    if (!unsorted.mEntries.ReserveArray(count) || !blueprint.mEntries.ReserveArray(count))
    {
        return stream.Fail("no memory for a blueprint");
    }
    for (u32 i = 0; i < count; ++i)
    {
        unsorted.mEntries.AppendToArray(ReadBlueprintEntry(stream, version, hasNames));
    }
    if (count > kMostEntries)
    {
        return;
    }
    for (u32 bucket = 0; bucket < Blueprint::kBuckets; ++bucket)
    {
        for (const BlueprintEntry &entry : unsorted.mEntries)
        {
            if (entry.mName % Blueprint::kBuckets == bucket)
            {
                blueprint.mEntries.AppendToArray(entry);
            }
        }
        blueprint.mBounds[bucket + 1] = static_cast<u16>(blueprint.mEntries.GetCount());
    }
    unsorted.mEntries.TruncateArray(0);
}

/// Moves them to the category, where those of a bucket stand side by side. `places`: the index by name.
static bool SortBlueprints(DynamicArray<Blueprint> &blueprints, const HashTable<u32> &places, u32 bucketCount,
                           BlueprintCategory &category)
{
    if (!category.mBlueprints.ReserveArray(places.GetCount()) || !category.mBounds.ReserveArray(bucketCount + 1))
    {
        return false;
    }
    const auto closeBuckets = [&category](u32 end)
    {
        while (category.mBounds.GetCount() < end)
        {
            category.mBounds.AppendToArray(category.mBlueprints.GetCount());
        }
    };
    for (const auto &place : places)
    {
        closeBuckets((place.mKey & (bucketCount - 1)) + 1);
        category.mBlueprints.AppendToArray(std::move(blueprints[place.mValue]));
    }
    closeBuckets(bucketCount + 1);
    return true;
}

static void ReadBlueprints(Stream &stream, u32 count, bool hasOuterName, bool hasNames, BlueprintCategory &category)
{
    u32 bucketCount = 1;
    while (bucketCount < count)
    {
        bucketCount *= 2;
    }
    HashTable<u32> places(bucketCount);
    DynamicArray<Blueprint> blueprints;
    if (!blueprints.ReserveArray(count))
    {
        stream.Fail("no memory for blueprints");
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        Blueprint blueprint;
        const NameHash name = hasOuterName ? ReadStreamU32(stream) : 0;
        ReadBlueprint(stream, hasNames, blueprint);
        blueprint.mName = hasOuterName ? name : blueprint.mName;
        if (!stream.HasFailed() && !places.InsertHashEntry(blueprint.mName, i))
        {
            stream.Fail("two blueprints of one name, or no memory");
        }
        blueprints.AppendToArray(std::move(blueprint));
    }
    if (!SortBlueprints(blueprints, places, bucketCount, category))
    {
        stream.Fail("no memory for blueprints");
    }
}

/// Returns false if some blueprints are their own ancestors or have too many of them. Those lose their parents.
static bool ResolveBlueprintParents(BlueprintCategory &category)
{
    for (Blueprint &blueprint : category.mBlueprints)
    {
        blueprint.mParent = blueprint.mParentName ? category.Find(blueprint.mParentName) : nullptr;
    }
    bool isSound = true;
    for (Blueprint &blueprint : category.mBlueprints)
    {
        u32 depth = 0;
        for (const Blueprint *parent = blueprint.mParent; parent && depth <= kMostParents; parent = parent->mParent)
        {
            ++depth;
        }
        if (depth > kMostParents)
        {
            blueprint.mParent = nullptr;
            isSound = false;
        }
    }
    return isSound;
}

static void ReadBlueprintTracks(Stream &stream, BlueprintCategory &category)
{
    for (u32 count = ReadStreamCount(stream, 8); count > 0 && !stream.HasFailed(); --count)
    {
        const NameHash name = ReadStreamU32(stream);
        TrackAttribute *track = CreateTrackAttribute(ReadStreamU32(stream), stream);
        if (track && !category.mCurves.InsertDeferredTreeEntry(name, track))
        {
            delete track;
        }
    }
}

static bool ReadCategory(Stream &stream, u32 version, bool hasNames)
{
    const NameHash name = ReadStreamU32(stream);
    u32 count = version == 0 ? ReadStreamU32(stream) : 0;
    if (hasNames)
    {
        SkipString(stream);
    }
    count = CheckStreamCount(stream, version == 0 ? count : ReadStreamU32(stream), kLeastBlueprint);
    BlueprintCategory *category = stream.HasFailed() ? nullptr : ReplaceBlueprintCategory(name, new BlueprintCategory);
    if (!category)
    {
        return true;
    }
    ReadBlueprints(stream, count, version >= 1, hasNames, *category);
    if (version >= 2)
    {
        ReadBlueprintTracks(stream, *category);
    }
    return ResolveBlueprintParents(*category);
}

static void LoadBlueprints(Stream &stream, bool hasNames)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestBody)
    {
        return stream.Fail("blueprints of an unknown version");
    }
    bool isSound = true;
    for (u32 count = ReadStreamCount(stream, 8); count > 0 && !stream.HasFailed(); --count)
    {
        isSound &= ReadCategory(stream, version, hasNames || version < 3);
    }
    if (!isSound)
    {
        stream.Fail("a blueprint is among its own parents");
    }
}

bool ReadBlueprintsChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 0)
    {
        return false;
    }
    LoadBlueprints(stream, (header.mFourth & kHasNames) != 0);
    return true;
}

static void WriteValue(Stream &stream, const AttributeValue &value)
{
    WriteStreamU32(stream, static_cast<u32>(value.mKind));
    if (value.mKind == AttributeKind::Boolean)
    {
        WriteStreamBool(stream, value.mBool);
    }
    else if (value.mKind == AttributeKind::String)
    {
        const u32 length = static_cast<u32>(std::strlen(value.mText));
        WriteStreamU32(stream, length);
        WriteStreamBytes(stream, length, value.mText);
        AlignStreamWrite(stream);
    }
    else
    {
        WriteStreamU32(stream, value.mHash);
    }
}

static void WriteBlueprint(Stream &stream, const BlueprintData &blueprint)
{
    WriteStreamU32(stream, blueprint.mName);
    WriteStreamU32(stream, kNewestRecord);
    WriteStreamU32(stream, blueprint.mName);
    WriteStreamU32(stream, blueprint.mParent);
    WriteStreamU32(stream, blueprint.mAttributes.mCount);
    for (const BlueprintAttributeData &attribute : blueprint.mAttributes)
    {
        WriteStreamU32(stream, attribute.mName);
        WriteStreamU32(stream, static_cast<u32>(attribute.mOperation));
        WriteStreamU32(stream, attribute.mType);
        WriteStreamU32(stream, 0);
        WriteValue(stream, attribute.mValue);
    }
}

template <class Value>
static void WriteTrack(Stream &stream, const Curve<Value> *track)
{
    if (track)
    {
        WriteStreamU32(stream, TrackAttributeOf<Value>::kKind);
        WriteCurve(*track, stream, true, false);
    }
}

void WriteBlueprintsChunk(Stream &stream, Span<const BlueprintCategoryData> categories)
{
    BeginChunk(stream, ChunkCode("BLUE"), 0, 0);
    WriteStreamU32(stream, kNewestBody);
    WriteStreamU32(stream, categories.mCount);
    for (const BlueprintCategoryData &category : categories)
    {
        WriteStreamU32(stream, category.mName);
        WriteStreamU32(stream, category.mBlueprints.mCount);
        for (const BlueprintData &blueprint : category.mBlueprints)
        {
            WriteBlueprint(stream, blueprint);
        }
        WriteStreamU32(stream, category.mCurves.mCount);
        for (const BlueprintCurveData &curve : category.mCurves)
        {
            WriteStreamU32(stream, curve.mName);
            WriteTrack(stream, curve.mCurve);
            WriteTrack(stream, curve.mPairs);
            WriteTrack(stream, curve.mVectors);
        }
    }
    EndChunk(stream);
}

static BlueprintAttributeData MakeAttribute(DataName name, AttributeKind kind, u32 bits)
{
    BlueprintAttributeData attribute = {name.mHash};
    attribute.mValue.mKind = kind;
    attribute.mValue.mHash = bits;
    return attribute;
}

BlueprintAttributeData BlueprintAttributeData::Integer(DataName name, i32 value)
{
    return MakeAttribute(name, AttributeKind::Integer, static_cast<u32>(value));
}

BlueprintAttributeData BlueprintAttributeData::Float(DataName name, f32 value)
{
    BlueprintAttributeData attribute = MakeAttribute(name, AttributeKind::Float, 0);
    attribute.mValue.mFloat = value;
    return attribute;
}

BlueprintAttributeData BlueprintAttributeData::Bool(DataName name, bool value)
{
    BlueprintAttributeData attribute = MakeAttribute(name, AttributeKind::Boolean, 0);
    attribute.mValue.mBool = value;
    return attribute;
}

BlueprintAttributeData BlueprintAttributeData::Hash(DataName name, NameHash value)
{
    return MakeAttribute(name, AttributeKind::Hash, value);
}

BlueprintAttributeData BlueprintAttributeData::Text(DataName name, const char *value)
{
    BlueprintAttributeData attribute = MakeAttribute(name, AttributeKind::String, 0);
    attribute.mValue.mText = value;
    return attribute;
}

BlueprintAttributeData BlueprintAttributeData::Reference(DataName name, NameHash blueprint)
{
    BlueprintAttributeData attribute = Hash(name, blueprint);
    attribute.mType = BlueprintEntry::kReferenceType;
    return attribute;
}

BlueprintAttributeData BlueprintAttributeData::With(AttributeOperation operation) const
{
    BlueprintAttributeData attribute = *this;
    attribute.mOperation = operation;
    return attribute;
}
}
