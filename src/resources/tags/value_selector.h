#pragma once

// Small things of a level's data that answer one value when asked: always the same, one of several, or one for an
// angle. They are found by their tags (tag_index.h), so that data chooses what code only describes.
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
class ValueSelector
{
public:
    ValueSelector() = default;
    virtual ~ValueSelector() = default;
    ValueSelector &operator=(const ValueSelector &) = delete;

    virtual u32 GetTypeId() const = 0;
    virtual bool Read(Stream &stream) = 0;
    virtual bool Write(Stream &stream) const = 0;
    /// 0: it has none.
    virtual u32 Select() const = 0;

    u32 mId = 0;
    DynamicArray<Tag> mTags;

protected:
    ValueSelector(const ValueSelector &other);
    bool ReadTags(Stream &stream);
    void WriteTags(Stream &stream) const;
};

class SingleValueSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0x97AC8DF3;

    u32 GetTypeId() const override { return kType; }
    bool Read(Stream &stream) override;
    bool Write(Stream &stream) const override;
    u32 Select() const override { return mValue; }

    u32 mValue = 0;
    u32 mKept = 0; // stored only
};

/// One of them, each as likely as the others.
class RandomValueSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0xA68E0AFA;

    RandomValueSelector() = default;
    RandomValueSelector(const RandomValueSelector &other);
    u32 GetTypeId() const override { return kType; }
    bool Read(Stream &stream) override;
    bool Write(Stream &stream) const override;
    u32 Select() const override;

    f32 mKept = 0; // stored only
    DynamicArray<u32> mValues;
};

/// Values for directions, in radians. Whoever asks looks straight ahead.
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
    bool Read(Stream &stream) override;
    bool Write(Stream &stream) const override;
    u32 Select() const override;

    DynamicArray<SelectorArc> mArcs;
};

/// The same with pairs, of which the first counts.
class ArcPairSelector final : public ValueSelector
{
public:
    static constexpr u32 kType = 0x44F3E7F8;

    ArcPairSelector() = default;
    ArcPairSelector(const ArcPairSelector &other);
    u32 GetTypeId() const override { return kType; }
    bool Read(Stream &stream) override;
    bool Write(Stream &stream) const override;
    u32 Select() const override;

    DynamicArray<SelectorArc> mArcs; // of both words of each pair, one after the other
    f32 mKept = 0.2f;                // stored only
};

extern const TypeRegistry<ValueSelector> ValueSelectorRegistry;

/// Whether an arc from start to end, which may cross 0, holds the angle. outFraction: how far along.
bool IsAngleInArc(f32 angle, f32 start, f32 end, f32 *outFraction = nullptr);

/// A start-up step: the reader of the "CPAN" chunk.
void RegisterValueSelectors();
/// A step of shut-down.
void ClearValueSelectors();

/// Takes the selector over. Returns the one that has this id from now on: the first that came. Null without memory.
const ValueSelector *AddSelector(ValueSelector *selector, u32 id);
/// Adds a copy. Null also for a selector of an unknown type.
const ValueSelector *CloneSelectorUnderKey(const ValueSelector &selector, u32 id);
/// Adds one for each thing with the tags of a set (TagIndex::FindTagGroup), such as all clips of a kind. It has the
/// thing's id, and answers it. False when there is none, or no memory.
bool BuildSelectors(TagIndex &things, u32 tagSet, DynamicArray<const ValueSelector *> &outSelectors);
/// Null when there is none.
const ValueSelector *FindValueSelector(u32 id);
TagIndex &GetSelectorTagIndex();

void WriteSelectorChunk(Stream &stream, const ValueSelector &selector);
}
