#include "resources/tags/value_selector.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/type_registry/typed_object.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("CPAN");
constexpr u32 kTagsVersion = 2;
constexpr f32 kFullTurn = 6.2831855f;

/// Takes its selector out of the index when its load set goes.
struct StoredSelector
{
    ~StoredSelector()
    {
        GetSelectorTagIndex().RemoveFromTagIndex(mSelector->mId);
        delete mSelector;
    }
    ValueSelector *mSelector;
};

constexpr TypeFactory<ValueSelector> kSelectors[] = {
    MakeTypeFactory<ValueSelector, ArcPairSelector>(ArcPairSelector::kType),
    MakeTypeFactory<ValueSelector, ArcValueSelector>(ArcValueSelector::kType),
    MakeTypeFactory<ValueSelector, SingleValueSelector>(SingleValueSelector::kType),
    MakeTypeFactory<ValueSelector, RandomValueSelector>(RandomValueSelector::kType),
};
}

constexpr TypeRegistry<ValueSelector> ValueSelectorRegistry(kSelectors);

static TagIndex sTags; // outlives the store
static LoadSetStore<StoredSelector> sSelectors(512);

TagIndex &GetSelectorTagIndex()
{
    return sTags;
}

// A copy that finds no memory has fewer values.

static void CopyWords(DynamicArray<u32> &words, const DynamicArray<u32> &source)
{
    (void)words.CopyArray(source);
}

static void CopyArcs(DynamicArray<SelectorArc> &arcs, const DynamicArray<SelectorArc> &source)
{
    for (const SelectorArc &arc : source)
    {
        SelectorArc copy{arc.mStart, arc.mEnd, DynamicArray<u32>()};
        CopyWords(copy.mValues, arc.mValues);
        arcs.GrowAndAppend(std::move(copy));
    }
}

ValueSelector::ValueSelector(const ValueSelector &other) : mId(other.mId)
{
    CopyWords(mTags, other.mTags);
}

RandomValueSelector::RandomValueSelector(const RandomValueSelector &other) : ValueSelector(other), mKept(other.mKept)
{
    CopyWords(mValues, other.mValues);
}

ArcValueSelector::ArcValueSelector(const ArcValueSelector &other) : ValueSelector(other)
{
    CopyArcs(mArcs, other.mArcs);
}

ArcPairSelector::ArcPairSelector(const ArcPairSelector &other) : ValueSelector(other), mKept(other.mKept)
{
    CopyArcs(mArcs, other.mArcs);
}

// Their data

void ValueSelector::TransferTags(RecordFields &fields) const
{
    fields.Expect(1);
    fields.UnusedTexts(fields.Version(kTagsVersion) == 1 ? 2 : 0);
    fields.Expect(1);
    fields(mTags);
}

void SingleValueSelector::TransferFields(RecordFields &fields) const
{
    TransferTags(fields);
    fields(mValue, mKept);
}

void RandomValueSelector::TransferFields(RecordFields &fields) const
{
    TransferTags(fields);
    fields(mKept);
    fields.Expect(1);
    fields(mValues);
}

static void TransferPairs(RecordFields &fields, const DynamicArray<u32> &words)
{
    u32 left = 2 * fields.Count(words.GetCount() / 2, 12);
    fields.Elements(left,
                    words,
                    [&](const u32 &word)
                    {
                        if (left-- % 2 == 0)
                        {
                            fields.Expect(1);
                        }
                        fields(word);
                    });
}

static void TransferArcs(RecordFields &fields, const DynamicArray<SelectorArc> &arcs, bool hasPairs)
{
    fields.Expect(1);
    fields.List(arcs,
                [&](const SelectorArc &arc)
                {
                    if (fields.Value(1u) == 1)
                    {
                        fields(arc.mStart, arc.mEnd);
                        fields.Expect(1);
                        hasPairs ? TransferPairs(fields, arc.mValues) : fields(arc.mValues);
                    }
                });
}

/// An arc of an unknown version is an empty one.
void ArcValueSelector::TransferFields(RecordFields &fields) const
{
    TransferTags(fields);
    TransferArcs(fields, mArcs, false);
}

void ArcPairSelector::TransferFields(RecordFields &fields) const
{
    TransferTags(fields);
    TransferArcs(fields, mArcs, true);
    fields(mKept);
}

// Their answers

static u32 SelectRandom(const DynamicArray<u32> &values)
{
    return values.IsEmpty() ? 0 : values[u32(RandomIntInRange(0, i32(values.GetCount()) - 1))];
}

u32 RandomValueSelector::Select() const
{
    return SelectRandom(mValues);
}

u32 ArcValueSelector::Select() const
{
    for (const SelectorArc &arc : mArcs)
    {
        const u32 value = IsAngleInArc(0, arc.mStart, arc.mEnd) ? SelectRandom(arc.mValues) : 0;
        if (value != 0)
        {
            return value;
        }
    }
    return 0;
}

u32 ArcPairSelector::Select() const
{
    return !mArcs.IsEmpty() && mArcs[0].mValues.GetCount() > 1 ? mArcs[0].mValues[1] : 0;
}

static f32 WrapAngle(f32 angle)
{
    angle = std::fmod(angle, kFullTurn);
    angle += angle < 0 ? kFullTurn : 0;
    return angle >= kFullTurn ? angle - kFullTurn : angle;
}

bool IsAngleInArc(f32 angle, f32 start, f32 end, f32 *outFraction)
{
    angle = WrapAngle(angle);
    start = WrapAngle(start);
    end = WrapAngle(end);
    if (start >= end)
    {
        (angle >= start ? end : start) += angle >= start ? kFullTurn : -kFullTurn;
    }
    if (outFraction)
    {
        *outFraction = (angle - start) / (end - start);
    }
    return start <= angle && angle <= end;
}

// Where they are kept

const ValueSelector *AddSelector(ValueSelector *selector, u32 id)
{
    selector->mId = id;
    if (const StoredSelector *present = sSelectors.ShareStoreEntry(id))
    {
        delete selector;
        return present->mSelector;
    }
    StoredSelector *stored = new (std::nothrow) StoredSelector{selector};
    if (!stored)
    {
        delete selector;
        return nullptr;
    }
    if (!sSelectors.InsertStoreEntry(id, stored))
    {
        return nullptr;
    }
    sTags.AddToTagIndex(id, selector->mTags);
    return selector;
}

const ValueSelector *CloneSelectorUnderKey(const ValueSelector &selector, u32 id)
{
    ValueSelector *copy = ValueSelectorRegistry.CloneRegisteredObject(selector);
    return copy ? AddSelector(copy, id) : nullptr;
}

bool BuildSelectors(TagIndex &things, u32 tagSet, DynamicArray<const ValueSelector *> &outSelectors)
{
    DynamicArray<u32> ids;
    SingleValueSelector selector;
    outSelectors.TruncateArray(0);
    if (!things.FindTagGroup(tagSet, ids, selector.mTags))
    {
        return false;
    }
    for (const u32 id : ids)
    {
        selector.mValue = id;
        const ValueSelector *added = CloneSelectorUnderKey(selector, id);
        if (!added || !outSelectors.GrowAndAppend(added))
        {
            return false;
        }
    }
    return true;
}

const ValueSelector *FindValueSelector(u32 id)
{
    const StoredSelector *stored = sSelectors.FindStoreEntry(id);
    return stored ? stored->mSelector : nullptr;
}

static bool ReadSelectorChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 1)
    {
        return false;
    }
    const u32 id = ReadStreamU32(stream);
    ValueSelector *selector = ReadRegisteredObject(ValueSelectorRegistry, stream);
    return selector && AddSelector(selector, id);
}

void WriteSelectorChunk(Stream &stream, const ValueSelector &selector)
{
    BeginChunk(stream, kChunkType, 1, 0);
    WriteStreamU32(stream, selector.mId);
    WriteRegisteredObject(stream, &selector);
    EndChunk(stream);
}

void RegisterValueSelectors()
{
    SetChunkReader(kChunkType, ReadSelectorChunk);
    SetChunkReader(ChunkCode("QCCA"),
                   [](const ChunkHeader &header, Stream &stream)
                   { return ReadTagChoices(header.mVersion, stream, GetSelectorTagIndex()); });
}

void ClearValueSelectors()
{
    sSelectors.ClearStore();
    sTags.ClearTagIndex();
}
}
