#pragma once

// Small objects in level data that return a value on request: a fixed one, one of several, or one for an angle. They
// are found by their tags (tag_index.h), so that code describes what it needs and data makes the choice.
//
//     DynamicArray<u32> ids;
//     if (GetSelectorTagIndex().FindTagged(query, ids))
//     {
//         clip = FindValueSelector(ids[0])->Select();
//     }

#include "core/containers/dynamic_array.h"
#include "core/type_registry/type_registry.h"
#include "resources/tags/tag_index.h"

namespace Kovra
{
class RecordFields;

class ValueSelector
{
public:
    ValueSelector() = default;
    virtual ~ValueSelector() = default;
    ValueSelector &operator=(const ValueSelector &) = delete;

    virtual u32 GetTypeId() const = 0;
    virtual void TransferFields(RecordFields &fields) const = 0;
    /// Returns 0 if there is no value.
    virtual u32 Select() const = 0;

    u32 mId = 0;
    DynamicArray<Tag> mTags;

protected:
    ValueSelector(const ValueSelector &other);
    void TransferTags(RecordFields &fields) const;
};

class SingleValueSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0x97AC8DF3;

    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    u32 Select() const override { return mValue; }

    u32 mValue = 0;
    u32 mKept = 0; // stored, but unused
};

/// Selects one of its values at random, all with the same probability.
class RandomValueSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0xA68E0AFA;

    RandomValueSelector() = default;
    RandomValueSelector(const RandomValueSelector &other);
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    u32 Select() const override;

    f32 mKept = 0; // stored, but unused
    DynamicArray<u32> mValues;
};

/// Values for a range of directions, in radians. 0 is straight ahead.
struct SelectorArc
{
    f32 mStart = 0;
    f32 mEnd = 0;
    DynamicArray<u32> mValues;
};
class ArcValueSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0xCC998397;

    ArcValueSelector() = default;
    ArcValueSelector(const ArcValueSelector &other);
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    u32 Select() const override;

    DynamicArray<SelectorArc> mArcs;
};

/// Like ArcValueSelector, but stores pairs of values and only uses the first pair.
class ArcPairSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0x44F3E7F8;

    ArcPairSelector() = default;
    ArcPairSelector(const ArcPairSelector &other);
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    u32 Select() const override;

    DynamicArray<SelectorArc> mArcs; // their values are both words of each pair, one after the other
    f32 mKept = 0.2f;                // stored, but unused
};

extern const TypeRegistry<ValueSelector> ValueSelectorRegistry;

/// Whether an arc from start to end, which may cross 0, contains the angle. outFraction: position along the arc.
bool IsAngleInArc(f32 angle, f32 start, f32 end, f32 *outFraction = nullptr);

/// Start-up step. Registers the reader of the "CPAN" chunk.
void RegisterValueSelectors();
/// Shut-down step.
void ClearValueSelectors();

/// Takes ownership. Returns the selector that now has this id, which is the first one added. Returns null if out of
/// memory.
const ValueSelector *AddSelector(ValueSelector *selector, u32 id);
/// Adds a copy. Also returns null if the selector's type is unknown.
const ValueSelector *CloneSelectorUnderKey(const ValueSelector &selector, u32 id);
/// Adds a selector for each item with this set of tags (TagIndex::FindTagGroup), such as all clips of a kind. It has
/// the item's id, and returns it as its value. Returns false if there are no such items, or if out of memory.
bool BuildSelectors(TagIndex &things, u32 tagSet, DynamicArray<const ValueSelector *> &outSelectors);
/// Returns null if there is none.
const ValueSelector *FindValueSelector(u32 id);
TagIndex &GetSelectorTagIndex();

void WriteSelectorChunk(Stream &stream, const ValueSelector &selector);
}
