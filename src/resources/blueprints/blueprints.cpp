#include "resources/blueprints/blueprints.h"

#include "core/memory/aligned.h"
#include "core/threads/main_thread.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprint_store.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"

#include <cmath>

namespace Kovra
{
static HashTable<BlueprintCategory *> sCategories(128);

Blueprint::~Blueprint()
{
    for (BlueprintEntry &entry : mEntries)
    {
        if (entry.mKind == AttributeKind::String)
        {
            FreeHeap(const_cast<char *>(entry.mText));
        }
    }
}

BlueprintCategory::~BlueprintCategory()
{
    mCurves.VisitDeferredTreeMap(DestroyObjectVisitor<TrackAttribute>);
}

const Blueprint *BlueprintCategory::Find(NameHash name) const
{
    if (mBlueprints.IsEmpty())
    {
        return nullptr;
    }
    const u32 bucket = name & (mBounds.GetCount() - 2);
    for (u32 i = mBounds[bucket]; i < mBounds[bucket + 1]; ++i)
    {
        if (mBlueprints[i].mName == name)
        {
            return &mBlueprints[i];
        }
    }
    return nullptr;
}

const HashTable<BlueprintCategory *> &GetBlueprintCategories()
{
    return sCategories;
}

const BlueprintCategory *FindBlueprintCategory(NameHash category)
{
    BlueprintCategory **found = sCategories.FindHashEntry(category);
    return found ? *found : nullptr;
}

BlueprintCategory *ReplaceBlueprintCategory(NameHash name, BlueprintCategory *category)
{
    CheckMainThread();
    if (BlueprintCategory **earlier = sCategories.FindHashEntry(name))
    {
        delete *earlier;
        sCategories.RemoveHashEntry(name);
    }
    if (!sCategories.InsertHashEntry(name, category))
    {
        delete category;
        return nullptr;
    }
    return category;
}

void InitBlueprints()
{
    ClearBlueprints();
    SetChunkReader(ChunkCode("BLUE"), ReadBlueprintsChunk);
    SetChunkReader(ChunkCode("DLRU"), ReadPackRecordChunk);
    InitInputBindings();
}

void ClearBlueprints()
{
    CheckMainThread();
    sCategories.DeleteHashTableValues();
    ClearPackRecords();
}

const Blueprint *FindBlueprint(NameHash category, NameHash name)
{
    const BlueprintCategory *found = category && name ? FindBlueprintCategory(category) : nullptr;
    return found ? found->Find(name) : nullptr;
}

static const BlueprintEntry *FindOwnEntry(const Blueprint &blueprint, NameHash attribute)
{
    const u32 bucket = attribute % Blueprint::kBuckets;
    const BlueprintEntry *entries = blueprint.mEntries.GetData();
    for (u32 i = blueprint.mBounds[bucket]; i < blueprint.mBounds[bucket + 1]; ++i)
    {
        if (entries[i].mName == attribute)
        {
            return &entries[i];
        }
    }
    return nullptr;
}

const BlueprintEntry *FindBlueprintEntry(const Blueprint *blueprint, NameHash attribute)
{
    const BlueprintEntry *entry = nullptr;
    for (; blueprint && !entry; blueprint = blueprint->mParent)
    {
        entry = FindOwnEntry(*blueprint, attribute);
    }
    return entry;
}

static i32 RoundToInteger(f64 value)
{
    // Half-way between two numbers the even one.
    const f64 rounded = std::nearbyint(value);
    return rounded >= 2147483647.0 ? 2147483647 : rounded > -2147483648.0 ? i32(rounded) : i32(0x80000000);
}

/// Only numbers change, and the parent's kind stays.
static void CombineAttributeValues(AttributeValue &value, AttributeOperation operation, const AttributeValue &change)
{
    const bool multiply = operation == AttributeOperation::Multiply;
    const bool isWhole = change.mKind == AttributeKind::Integer;
    if ((!multiply && operation != AttributeOperation::Add) || (!isWhole && change.mKind != AttributeKind::Float))
    {
        return;
    }
    if (value.mKind == AttributeKind::Float)
    {
        const f32 number = isWhole ? f32(change.mInteger) : change.mFloat;
        value.mFloat = multiply ? value.mFloat * number : value.mFloat + number;
    }
    else if (value.mKind == AttributeKind::Integer && isWhole)
    {
        const u32 a = u32(value.mInteger), b = u32(change.mInteger);
        value.mInteger = i32(multiply ? a * b : a + b);
    }
    else if (value.mKind == AttributeKind::Integer)
    {
        const f64 a = value.mInteger, b = f64(change.mFloat);
        value.mInteger = RoundToInteger(multiply ? a * b : a + b);
    }
}

bool GetBlueprintAttribute(const Blueprint *blueprint, NameHash attribute, AttributeValue &outValue)
{
    for (; blueprint; blueprint = blueprint->mParent)
    {
        const BlueprintEntry *entry = FindOwnEntry(*blueprint, attribute);
        if (!entry)
        {
            continue;
        }
        if (entry->mOperation == AttributeOperation::Set)
        {
            outValue = entry->GetValue();
            return true;
        }
        // Recursion is as deep as the chain of parents, whose length the reader limits.
        if (!GetBlueprintAttribute(blueprint->mParent, attribute, outValue))
        {
            return false;
        }
        CombineAttributeValues(outValue, entry->mOperation, entry->GetValue());
        return true;
    }
    return false;
}

static bool GetOfKind(const Blueprint *blueprint, NameHash attribute, AttributeKind kind, AttributeValue &outValue)
{
    return GetBlueprintAttribute(blueprint, attribute, outValue) && outValue.mKind == kind;
}

i32 GetBlueprintInteger(const Blueprint *blueprint, NameHash attribute, i32 otherwise)
{
    AttributeValue value;
    return GetOfKind(blueprint, attribute, AttributeKind::Integer, value) ? value.mInteger : otherwise;
}

f32 GetBlueprintFloat(const Blueprint *blueprint, NameHash attribute, f32 otherwise)
{
    AttributeValue value;
    return GetOfKind(blueprint, attribute, AttributeKind::Float, value) ? value.mFloat : otherwise;
}

bool GetBlueprintBool(const Blueprint *blueprint, NameHash attribute, bool otherwise)
{
    AttributeValue value;
    return GetOfKind(blueprint, attribute, AttributeKind::Boolean, value) ? value.mBool : otherwise;
}

NameHash GetBlueprintInt(const Blueprint *blueprint, NameHash attribute, NameHash otherwise)
{
    AttributeValue value;
    return GetOfKind(blueprint, attribute, AttributeKind::Hash, value) ? value.mHash : otherwise;
}

const char *GetBlueprintString(const Blueprint *blueprint, NameHash attribute, const char *otherwise)
{
    AttributeValue value;
    return GetOfKind(blueprint, attribute, AttributeKind::String, value) ? value.mText : otherwise;
}

const TrackAttribute *FindBlueprintTrack(NameHash category, NameHash name)
{
    const BlueprintCategory *found = FindBlueprintCategory(category);
    TrackAttribute **attribute = found ? found->mCurves.FindKeyInTreeChain(name) : nullptr;
    return attribute ? *attribute : nullptr;
}

const FloatCurve *FindBlueprintCurve(NameHash category, NameHash name)
{
    const TrackAttribute *track = FindBlueprintTrack(category, name);
    return track ? track->GetTrack<f32>() : nullptr;
}
}
