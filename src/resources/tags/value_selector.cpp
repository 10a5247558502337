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

bool ValueSelector::ReadTags(Stream &stream)
{
    if (ReadStreamU32(stream) != 1)
    {
        return false;
    }
    const u32 version = ReadStreamU32(stream);
    if (version != 1 && version != kTagsVersion)
    {
        return false;
    }
    if (version == 1)
    {
        ReadStreamString(stream, nullptr, 0);
        ReadStreamString(stream, nullptr, 0);
    }
    return ReadWordArray(stream, mTags);
}

void ValueSelector::WriteTags(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, kTagsVersion);
    WriteWordArray(stream, mTags);
}

bool SingleValueSelector::Read(Stream &stream)
{
    const bool hasTags = ReadTags(stream);
    mValue = ReadStreamU32(stream);
    mKept = ReadStreamU32(stream);
    return hasTags && !stream.HasFailed();
}

bool SingleValueSelector::Write(Stream &stream) const
{
    WriteTags(stream);
    WriteStreamU32(stream, mValue);
    WriteStreamU32(stream, mKept);
    return true;
}

bool RandomValueSelector::Read(Stream &stream)
{
    if (!ReadTags(stream))
    {
        return false;
    }
    mKept = ReadStreamF32(stream);
    return ReadWordArray(stream, mValues) && !stream.HasFailed();
}

bool RandomValueSelector::Write(Stream &stream) const
{
    WriteTags(stream);
    WriteStreamF32(stream, mKept);
    WriteWordArray(stream, mValues);
    return true;
}

static void ReadPairs(Stream &stream, DynamicArray<u32> &words)
{
    const u32 count = ReadStreamU32(stream) == 1 ? ReadStreamCount(stream, 12) : 0;
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const bool isKnown = ReadStreamU32(stream) == 1;
        const u32 first = ReadStreamU32(stream);
        const u32 second = ReadStreamU32(stream);
        if (!isKnown || !words.GrowAndAppend(first) || !words.GrowAndAppend(second))
        {
            stream.Fail("a pair of a selector can't be read");
        }
    }
}

/// An arc of an unknown version is an empty one.
static bool ReadArcs(Stream &stream, DynamicArray<SelectorArc> &arcs, bool hasPairs)
{
    if (ReadStreamU32(stream) != 1)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        SelectorArc arc;
        if (ReadStreamU32(stream) == 1)
        {
            arc.mStart = ReadStreamF32(stream);
            arc.mEnd = ReadStreamF32(stream);
            if (hasPairs)
            {
                ReadPairs(stream, arc.mValues);
            }
            else if (!ReadWordArray(stream, arc.mValues))
            {
                return false;
            }
        }
        if (!arcs.GrowAndAppend(std::move(arc)))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

static void WriteArcs(Stream &stream, const DynamicArray<SelectorArc> &arcs, bool hasPairs)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, arcs.GetCount());
    for (const SelectorArc &arc : arcs)
    {
        WriteStreamU32(stream, 1);
        WriteStreamF32(stream, arc.mStart);
        WriteStreamF32(stream, arc.mEnd);
        if (!hasPairs)
        {
            WriteWordArray(stream, arc.mValues);
            continue;
        }
        WriteStreamU32(stream, 1);
        WriteStreamU32(stream, arc.mValues.GetCount() / 2);
        for (u32 i = 0; i + 1 < arc.mValues.GetCount(); i += 2)
        {
            WriteStreamU32(stream, 1);
            WriteStreamU32(stream, arc.mValues[i]);
            WriteStreamU32(stream, arc.mValues[i + 1]);
        }
    }
}

bool ArcValueSelector::Read(Stream &stream)
{
    return ReadTags(stream) && ReadArcs(stream, mArcs, false);
}

bool ArcValueSelector::Write(Stream &stream) const
{
    WriteTags(stream);
    WriteArcs(stream, mArcs, false);
    return true;
}

bool ArcPairSelector::Read(Stream &stream)
{
    if (!ReadTags(stream) || !ReadArcs(stream, mArcs, true))
    {
        return false;
    }
    mKept = ReadStreamF32(stream);
    return !stream.HasFailed();
}

bool ArcPairSelector::Write(Stream &stream) const
{
    WriteTags(stream);
    WriteArcs(stream, mArcs, true);
    WriteStreamF32(stream, mKept);
    return true;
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
