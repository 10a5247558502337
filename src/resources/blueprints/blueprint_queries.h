#pragma once

// For those who don't know the names of the blueprints or attributes that they want.
//
// Two machines that loaded the same files agree on every order here.

#include "resources/blueprints/blueprint_store.h"

namespace Kovra
{
/// All of a category; empty when there is none.
Span<const Blueprint> GetBlueprintsOfCategory(NameHash category);

/// 0 when there are no more.
NameHash GetNthCategoryHash(u32 n);

/// directOnly: the ancestor is the parent itself.
bool IsBlueprintDerivedFrom(const Blueprint &blueprint, NameHash ancestor, bool directOnly);

/// Counts from 0 those that are derived from the ancestor. Null when there are no more.
const Blueprint *FindNthBlueprint(NameHash category, NameHash ancestor, bool directOnly, u32 n);
u32 CountMatchingBlueprints(NameHash category, NameHash ancestor, bool directOnly);

/// Counts those that have no parent.
const Blueprint *GetNthRootBlueprint(NameHash category, u32 n);

/// Its own entries. inherited: instead those that set a value, in it and in all above it.
u32 CountBlueprintEntries(const Blueprint &blueprint, bool inherited);
/// GetBlueprintAttribute for the n-th of its own entries. False also when there are no more.
bool GetBlueprintAttributeAt(const Blueprint &blueprint, u32 n, AttributeValue &outValue);

/// Of the n-th blueprint of the n-th category: tells whether another machine has the same data.
u32 GetBlueprintChecksum(u32 category, u32 blueprint);

struct BlueprintSample
{
    u32 mCategory = 0, mBlueprint = 0; // both below 256
    u32 mChecksum = 0;
};
/// Of one that chance picks, for another machine to compare.
BlueprintSample TakeBlueprintSample();

/// The attribute of a list: its name is the list's, continued by the number.
NameHash GetIndexedAttributeName(NameHash list, u32 index, u32 digits);

/// Lists are attributes named "Wheel00", "Wheel01" and so on, from 0 or from 1 without a gap. Calls
/// visit(position, name, value) for each until that returns false. Returns how many there were before.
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
