#pragma once

// For code that doesn't know the names of the blueprints or attributes it needs.
//
// All orders here are the same on all machines that loaded the same files.

#include "resources/blueprints/blueprint_store.h"

namespace Kovra
{
/// Returns all blueprints of a category. Empty if there is no such category.
Span<const Blueprint> GetBlueprintsOfCategory(NameHash category);

/// Leaves out those of content packs, which other machines may not have. Returns 0 if there are no more.
NameHash GetNthCategoryHash(u32 n);

/// directOnly: the ancestor must be the direct parent.
bool IsBlueprintDerivedFrom(const Blueprint &blueprint, NameHash ancestor, bool directOnly);

/// Returns the n-th blueprint, counted from 0, that is derived from the ancestor. Returns null if there are no more.
const Blueprint *FindNthBlueprint(NameHash category, NameHash ancestor, bool directOnly, u32 n);
u32 CountMatchingBlueprints(NameHash category, NameHash ancestor, bool directOnly);

/// Returns the n-th blueprint that has no parent, counted from 0.
const Blueprint *GetNthRootBlueprint(NameHash category, u32 n);

/// Counts the blueprint's own entries. inherited: counts instead the entries that set a value, in the blueprint and all
/// its ancestors.
u32 CountBlueprintEntries(const Blueprint &blueprint, bool inherited);
/// Like GetBlueprintAttribute, for the n-th of the blueprint's own entries. Also returns false if there are no more.
bool GetBlueprintAttributeAt(const Blueprint &blueprint, u32 n, AttributeValue &outValue);

/// Returns a checksum of a blueprint, by index, to check whether another machine has the same data.
u32 GetBlueprintChecksum(u32 category, u32 blueprint);

struct BlueprintSample
{
    u32 mCategory = 0, mBlueprint = 0; // both below 256
    u32 mChecksum = 0;
};
/// Returns the checksum of a random blueprint, for another machine to compare.
BlueprintSample TakeBlueprintSample();

/// Returns the name of a list's attribute: the list's name followed by the number.
NameHash GetIndexedAttributeName(NameHash list, u32 index, u32 digits);

/// Lists are attributes named "Wheel00", "Wheel01" and so on, from 0 or from 1 without a gap. Calls visit(position,
/// name, value) for each until it returns false. Returns the number of attributes before that.
template <class Visit>
u32 EnumerateIndexedAttributes(const Blueprint *blueprint, NameHash list, u32 digits, Visit &&visit)
{
    AttributeValue value;
    u32 count = 0;
    for (u32 index = 0;; ++index)
    {
        const NameHash name = GetIndexedAttributeName(list, index, digits);
        const bool isThere = GetBlueprintAttribute(blueprint, name, value);
        if (isThere ? !visit(count, name, value) : index > 0)
        {
            return count;
        }
        count += isThere;
    }
}

u32 CountIndexedBlueprintAttributes(const Blueprint *blueprint, NameHash list, u32 digits);
}
