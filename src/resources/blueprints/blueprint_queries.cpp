#include "resources/blueprints/blueprint_queries.h"

#include "core/maths/random.h"
#include "core/text/format.h"
#include "resources/blueprints/pack_records.h"

#include <algorithm>

namespace Kovra
{
Span<const Blueprint> GetBlueprintsOfCategory(NameHash category)
{
    const BlueprintCategory *found = FindBlueprintCategory(category);
    return found ? Span<const Blueprint>(found->mBlueprints.GetData(), found->mBlueprints.GetCount())
                 : Span<const Blueprint>();
}

NameHash GetNthCategoryHash(u32 n)
{
    const auto isOfPack = [](NameHash category)
    {
        return std::ranges::any_of(GetPackRecords(),
                                   [category](const PackRecord &pack) { return pack.mCategory == category; });
    };
    for (const auto &category : GetBlueprintCategories())
    {
        if (!isOfPack(category.mKey) && n-- == 0)
        {
            return category.mKey;
        }
    }
    return 0;
}

bool IsBlueprintDerivedFrom(const Blueprint &blueprint, NameHash ancestor, bool directOnly)
{
    for (const Blueprint *parent = blueprint.mParent; parent; parent = parent->mParent)
    {
        if (parent->mName == ancestor)
        {
            return true;
        }
        if (directOnly)
        {
            break;
        }
    }
    return false;
}

const Blueprint *FindNthBlueprint(NameHash category, NameHash ancestor, bool directOnly, u32 n)
{
    for (const Blueprint &blueprint : GetBlueprintsOfCategory(category))
    {
        if (IsBlueprintDerivedFrom(blueprint, ancestor, directOnly) && n-- == 0)
        {
            return &blueprint;
        }
    }
    return nullptr;
}

u32 CountMatchingBlueprints(NameHash category, NameHash ancestor, bool directOnly)
{
    u32 count = 0;
    for (const Blueprint &blueprint : GetBlueprintsOfCategory(category))
    {
        count += IsBlueprintDerivedFrom(blueprint, ancestor, directOnly);
    }
    return count;
}

const Blueprint *GetNthRootBlueprint(NameHash category, u32 n)
{
    for (const Blueprint &blueprint : GetBlueprintsOfCategory(category))
    {
        if (blueprint.mParentName == 0 && n-- == 0)
        {
            return &blueprint;
        }
    }
    return nullptr;
}

u32 CountBlueprintEntries(const Blueprint &blueprint, bool inherited)
{
    if (!inherited)
    {
        return blueprint.mEntries.GetCount();
    }
    u32 count = 0;
    for (const Blueprint *owner = &blueprint; owner; owner = owner->mParent)
    {
        for (const BlueprintEntry &entry : owner->mEntries)
        {
            count += entry.mOperation == AttributeOperation::Set;
        }
    }
    return count;
}

bool GetBlueprintAttributeAt(const Blueprint &blueprint, u32 n, AttributeValue &outValue)
{
    return n < blueprint.mEntries.GetCount() &&
           GetBlueprintAttribute(&blueprint, blueprint.mEntries[n].mName, outValue);
}

static u32 GetCheckedBits(const AttributeValue &value)
{
    switch (value.mKind)
    {
    case AttributeKind::Boolean:
        return value.mBool ? 0x01010101 : 0;
    case AttributeKind::String:
        return 0;
    default:
        return value.mHash;
    }
}

u32 GetBlueprintChecksum(u32 category, u32 blueprint)
{
    const Span<const Blueprint> blueprints = GetBlueprintsOfCategory(GetNthCategoryHash(category));
    u32 sum = 0;
    if (blueprint < blueprints.mCount)
    {
        for (u32 entry = 0; entry < CountBlueprintEntries(blueprints[blueprint], false); ++entry)
        {
            AttributeValue value;
            if (GetBlueprintAttributeAt(blueprints[blueprint], entry, value))
            {
                sum ^= GetCheckedBits(value);
            }
        }
    }
    return sum;
}

BlueprintSample TakeBlueprintSample()
{
    constexpr u32 kTries = 16; // some categories are empty
    constexpr u32 kLastNumber = 0xFF;
    BlueprintSample sample;
    const auto pick = [](u32 count) { return u32(RandomIntInRange(0, i32((count - 1) & kLastNumber))); };
    const u32 categories = GetBlueprintCategories().GetCount();
    for (u32 i = 0; i < kTries && categories > 0; ++i)
    {
        sample.mCategory = pick(categories);
        const u32 count = GetBlueprintsOfCategory(GetNthCategoryHash(sample.mCategory)).mCount;
        if (count > 0)
        {
            sample.mBlueprint = pick(count);
            sample.mChecksum = GetBlueprintChecksum(sample.mCategory, sample.mBlueprint);
            break;
        }
    }
    return sample;
}

NameHash GetIndexedAttributeName(NameHash list, u32 index, u32 digits)
{
    char text[8];
    FormatString(text, sizeof(text), "%0*d", digits, index);
    return HashNameContinue(list, text);
}

u32 CountIndexedBlueprintAttributes(const Blueprint *blueprint, NameHash list, u32 digits)
{
    return EnumerateIndexedAttributes(
        blueprint, list, digits, [](u32, NameHash, const AttributeValue &) { return true; });
}
}
