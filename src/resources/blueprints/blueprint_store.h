#pragma once

// How blueprints are kept: for their reader and for those who walk through them.

#include "core/containers/deferred_tree_map.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/track_attribute.h"

namespace Kovra
{
/// Stored numbers.
enum class AttributeOperation : u8
{
    Set,
    Multiply, // the parent's value
    Add,      // to the parent's value
    Keep = 4, // changes nothing: files may ask for something unknown
};

/// 16 bytes, because a look-up among thousands of blueprints waits for little else than memory.
struct BlueprintEntry
{
    struct Word
    {
        u32 mBits = 0;
        NameHash mType = 0; // what it stands for
    };

    static constexpr NameHash kReferenceType = HashName("Blueprint");

    AttributeValue GetValue() const
    {
        AttributeValue value;
        value.mKind = mKind;
        value.mText = mText; // all bits, whatever they are
        return value;
    }

    NameHash mName = 0;
    AttributeKind mKind = AttributeKind::Integer;
    AttributeOperation mOperation = AttributeOperation::Set;
    union
    {
        Word mWord = {};
        const char *mText; // AttributeKind::String
    };
};

/// Owns the texts of its entries.
struct Blueprint
{
    static constexpr u32 kBuckets = 16; // few look-ups then meet a second name

    Blueprint() = default;
    Blueprint(Blueprint &&) = default;
    Blueprint &operator=(Blueprint &&) = delete;
    ~Blueprint();

    // What a look-up reads comes first.
    DynamicArray<BlueprintEntry> mEntries; // those of a bucket side by side, in the order of the file
    NameHash mName = 0;
    u16 mBounds[kBuckets + 1] = {}; // where each bucket begins, and the end
    NameHash mParentName = 0;
    const Blueprint *mParent = nullptr; // in the same category
};

struct BlueprintCategory
{
    BlueprintCategory() = default;
    ~BlueprintCategory();

    const Blueprint *Find(NameHash name) const;

    DynamicArray<Blueprint> mBlueprints; // those of a bucket side by side, the last of the file first
    DynamicArray<u32> mBounds;           // where each bucket begins, and the end
    DeferredTreeMap<TrackAttribute *> mCurves;
};

/// By the categories' names.
const HashTable<BlueprintCategory *> &GetBlueprintCategories();
/// Null when there is none.
const BlueprintCategory *FindBlueprintCategory(NameHash category);
/// Takes the category over, in place of one with this name.
BlueprintCategory *ReplaceBlueprintCategory(NameHash name, BlueprintCategory *category);

/// The nearest one, on the way from the blueprint through its parents. Null when there is none.
const BlueprintEntry *FindBlueprintEntry(const Blueprint *blueprint, NameHash attribute);
}
