#pragma once

// How blueprints are stored. For the code that reads or iterates over them.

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
    Multiply, // multiplies the parent's value
    Add,      // adds to the parent's value
    Keep = 4, // changes nothing; used for unknown operations in files
};

/// Kept at 16 bytes, because look-ups among thousands of blueprints mostly wait for memory.
struct BlueprintEntry
{
    struct Word
    {
        u32 mBits = 0;
        NameHash mType = 0; // type of the value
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
    static constexpr u32 kBuckets = 16; // enough that few look-ups compare more than one name

    Blueprint() = default;
    Blueprint(Blueprint &&) = default;
    Blueprint &operator=(Blueprint &&) = delete;
    ~Blueprint();

    // Members that look-ups read come first.
    DynamicArray<BlueprintEntry> mEntries; // grouped by bucket, in the order of the file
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

    DynamicArray<Blueprint> mBlueprints; // grouped by bucket, in reverse order of the file
    DynamicArray<u32> mBounds;           // where each bucket begins, and the end
    DeferredTreeMap<TrackAttribute *> mCurves;
};

/// All categories, by name.
const HashTable<BlueprintCategory *> &GetBlueprintCategories();
/// Returns null if there is none.
const BlueprintCategory *FindBlueprintCategory(NameHash category);
/// Takes ownership and replaces a category of the same name.
BlueprintCategory *ReplaceBlueprintCategory(NameHash name, BlueprintCategory *category);

/// Returns the nearest entry, searching the blueprint and then its ancestors. Returns null if there is none.
const BlueprintEntry *FindBlueprintEntry(const Blueprint *blueprint, NameHash attribute);
}
