/*
 * Finds things by their tags, where a query may fall back to more general tags or leave some out.
 * A table chunk fills sTags with the parent and priority of each tag. A TagIndex sorts a thing's
 * tags by priority and hashes them, and things with the same hash form a group. A query builds one
 * combination of tags after another, hashes it in the same way and stops at the first group it
 * meets. Answers are cached until the index's things or the table change; those given by
 * KeepAnswer outlast both.
 */
#include "resources/tags/tag_index.h"

#include "core/containers/dynamic_string.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct TagRecord
{
    Tag mParent;
    u32 mPriority;
    u32 mUseCount; // things that have it
};

constexpr u32 kChunkType = ChunkCode("META");
constexpr u32 kMostAncestors = 64;

/// Matches for a tag in a query: the tag itself, then its ancestors, and finally 0 for leaving it out.
struct Alternatives
{
    // Room for the tag, 64 ancestors and the final 0.
    Tag mTags[kMostAncestors + 2];
    u32 mCount = 0;
    u32 mPriority = 0;
};
}

// Guards the tables below, which all indexes share. Code that needs an index's mLock too takes
// this one first; the opposite order could deadlock.
static ReentrantLock sLock;
static HashTable<TagRecord> sTags(256);
static u32 sTableNumber; // of the tables that were read
// How many things have a tag that the table doesn't know for now: a later table may bring it back.
static HashTable<u32> sUseCounts(256);

void TagQuery::Add(Tag tag, TagMode mode)
{
    // Pairs beyond kMostTags are dropped.
    if (mCount < kMostTags)
    {
        mPairs[mCount++] = {tag, mode};
    }
}

bool operator==(const TagQuery &a, const TagQuery &b)
{
    // Pairs are compared in order, so the same tags asked in another order are another query with
    // its own answer. The order also decides which tag gives way first.
    bool isSame = a.mCount == b.mCount;
    for (u32 i = 0; i < a.mCount && isSame; ++i)
    {
        isSame = a.mPairs[i].mTag == b.mPairs[i].mTag && a.mPairs[i].mMode == b.mPairs[i].mMode;
    }
    return isSame;
}

static bool ReadTagTableChunk(const ChunkHeader &header, Stream &stream)
{
    if ((header.mVersion & 0xFFFF) != 1)
    {
        return false;
    }
    const ScopedLock lock(sLock);
    // The old table goes before the new one is checked, so a chunk that fails further down leaves
    // an empty or partial table. The new number makes each index drop its found answers at its
    // next FindTagged.
    sTags.ClearHashTable();
    ++sTableNumber;
    const u32 format = ReadStreamU32(stream);
    const u32 version = ReadStreamU32(stream);
    if (format == 0 || format > 2 || version != 1)
    {
        stream.Fail("a table of tags of an unknown version");
        return false;
    }
    const u32 count = ReadStreamCount(stream, 16);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const Tag key = ReadStreamU32(stream);
        const u32 recordVersion = ReadStreamU32(stream);
        if (recordVersion == 0 || recordVersion > 2)
        {
            stream.Fail("a tag of an unknown version");
            return false;
        }
        ReadStreamString(stream, nullptr, 0);
        const Tag parent = ReadStreamU32(stream);
        // Records of version 1 have no priority. The highest number sorts them behind the others.
        const u32 priority = recordVersion > 1 ? ReadStreamU32(stream) : ~0u;
        if (!sTags.InsertHashEntry(key, {parent, priority, 0}))
        {
            stream.Fail("a tag stands twice in its table");
        }
    }
    return !stream.HasFailed();
}

void WriteTagTable(Stream &stream, Span<const TagDefinition> tags)
{
    // Writes format 2 with records of version 2, the newest that ReadTagTableChunk accepts. The
    // fields must keep the order in which it reads them.
    BeginChunk(stream, kChunkType, 1, 0);
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, tags.mCount);
    for (const TagDefinition &tag : tags)
    {
        WriteStreamU32(stream, HashName(tag.mName));
        WriteStreamU32(stream, 2);
        WriteStreamString(stream, tag.mName);
        WriteStreamU32(stream, HashName(tag.mParent));
        WriteStreamU32(stream, tag.mPriority);
    }
    EndChunk(stream);
}

void RegisterTagTable()
{
    SetChunkReader(kChunkType, ReadTagTableChunk);
}

void ClearTagTable()
{
    const ScopedLock lock(sLock);
    sTags.DestroyHashTable();
    sUseCounts.DestroyHashTable();
}

bool IsTagKnown(Tag tag)
{
    const ScopedLock lock(sLock);
    return sTags.FindHashEntry(tag) != nullptr;
}

bool TagIsWithin(Tag outer, Tag inner)
{
    const ScopedLock lock(sLock);
    // The comparison comes before the lookup, so a tag is within itself even if the table doesn't
    // know it. Tag 0 ends the chain and is within nothing.
    for (u32 i = 0; i < kMostAncestors && inner != 0; ++i) // a circle ends too
    {
        if (inner == outer)
        {
            return true;
        }
        const TagRecord *record = sTags.FindHashEntry(inner);
        inner = record ? record->mParent : 0;
    }
    return false;
}

/// Returns false if the tag or one of its ancestors is unknown.
static bool FindAlternatives(Tag tag, Alternatives &alternatives)
{
    // The caller holds sLock. The priority kept is that of the tag asked for, whichever
    // alternative is tried later.
    const TagRecord *first = sTags.FindHashEntry(tag);
    if (!first)
    {
        return false;
    }
    alternatives.mPriority = first->mPriority;
    for (Tag next = tag; next != 0;)
    {
        const TagRecord *record = sTags.FindHashEntry(next);
        // Passes with up to 64 entries and so stores at most 65, which leaves the last place for
        // the 0. A circle of parents ends here as well, as a failure.
        if (!record || alternatives.mCount > kMostAncestors)
        {
            return false;
        }
        alternatives.mTags[alternatives.mCount++] = next;
        next = record->mParent;
    }
    alternatives.mTags[alternatives.mCount++] = 0;
    return true;
}

/// A tag that nothing has needn't be tried.
static bool IsUsable(Tag tag)
{
    // The counts cover all indexes, so a tag that only another index uses passes too. That costs a
    // lookup that finds no group, but doesn't change the answer.
    const u32 *count = tag != 0 ? sUseCounts.FindHashEntry(tag) : nullptr;
    return tag == 0 || (count && *count > 0);
}

// The caller holds sLock. A count stops at 0 instead of wrapping round, for example when a thing
// is removed after ClearTagTable has dropped the counts.
static void AdjustUseCount(Tag tag, i32 change)
{
    u32 *count = sUseCounts.FindHashEntry(tag);
    count = count ? count : sUseCounts.InsertHashEntry(tag, 0);
    if (count)
    {
        *count = change > 0 ? *count + 1 : *count - std::min(*count, 1u);
    }
}

// Depends on the order of the tags, so equal sets must come equally sorted. Takes each tag from
// its lowest byte up: 0x01020304 adds 4, 3, 2, 1. No tags give 0.
u32 HashTags(const Tag *tags, u32 count)
{
    u32 hash = count > 0 ? 0x9E3779B9 : 0;
    for (u32 i = 0; i < count; ++i)
    {
        for (u32 byte = 0; byte < 4; ++byte)
        {
            hash = hash * 31 + (tags[i] >> (8 * byte) & 0xFF);
        }
    }
    return hash;
}

namespace
{
/// Tags in the order in which their set is hashed. Equal priorities go by the tag of the question or thing, so that
/// the order is always the same.
struct OrderedTag
{
    u32 mPriority;
    Tag mOrder;
    Tag mTag;
};
}

// Sorts the caller's array in place. Takes at most 64 tags, the size of the buffer below. Zeros,
// the tags left out, are dropped after sorting, so {7, 0, 9} hashes like {7, 9}.
static u32 HashOrdered(OrderedTag *tags, u32 count)
{
    std::sort(tags,
              tags + count,
              [](const OrderedTag &a, const OrderedTag &b)
              { return a.mPriority != b.mPriority ? a.mPriority < b.mPriority : a.mOrder < b.mOrder; });
    Tag sorted[64];
    u32 used = 0;
    for (u32 i = 0; i < count; ++i)
    {
        if (tags[i].mTag != 0)
        {
            sorted[used++] = tags[i].mTag;
        }
    }
    return HashTags(sorted, used);
}

// Adds nothing if there are no tags, more than 64 or an unknown one, since a tag without a record
// has no priority to sort by. An id that its group already has isn't added again.
void TagIndex::AddToTagIndex(u32 id, Span<const Tag> tags)
{
    const ScopedLock tableLock(sLock);
    const ScopedLock lock(mLock);
    OrderedTag ordered[64];
    if (tags.IsEmpty() || tags.mCount > 64)
    {
        return;
    }
    for (u32 i = 0; i < tags.mCount; ++i)
    {
        const TagRecord *record = sTags.FindHashEntry(tags[i]);
        if (!record)
        {
            return;
        }
        ordered[i] = {record->mPriority, tags[i], tags[i]};
    }
    const u32 hash = HashOrdered(ordered, tags.mCount);
    Group *group = const_cast<Group *>(FindGroup(hash));
    if (!group)
    {
        if (!mGroups.GrowAndAppend({hash, DynamicArray<u32>()}))
        {
            return;
        }
        // Taken after the append, which may have moved the groups.
        group = &mGroups[mGroups.GetCount() - 1];
    }
    if (std::find(group->mIds.begin(), group->mIds.end(), id) != group->mIds.end())
    {
        return;
    }
    Item item{id, hash, DynamicArray<Tag>()};
    for (const Tag tag : tags)
    {
        if (!item.mTags.GrowAndAppend(tag))
        {
            return;
        }
    }
    // Tags are counted only once the item is stored, because removal takes back one count for each
    // tag of a stored item.
    if (group->mIds.GrowAndAppend(id) && mItems.GrowAndAppend(std::move(item)))
    {
        for (const Tag tag : tags)
        {
            AdjustUseCount(tag, 1);
        }
        DropFoundAnswers();
    }
}

// Returns false if no thing has this hash, and also when memory runs out, in which case outIds may
// hold a part.
bool TagIndex::FindTagGroup(u32 hash, DynamicArray<u32> &outIds, DynamicArray<Tag> &outTags)
{
    const ScopedLock tableLock(sLock);
    const ScopedLock lock(mLock);
    outIds.TruncateArray(0);
    for (const Item &item : mItems)
    {
        if (item.mGroup == hash && (!outIds.GrowAndAppend(item.mId) || !outTags.CopyArray(item.mTags)))
        {
            return false;
        }
    }
    return !outIds.IsEmpty();
}

void TagIndex::RemoveFromTagIndex(u32 id)
{
    const ScopedLock tableLock(sLock);
    const ScopedLock lock(mLock);
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        if (mItems[i].mId != id)
        {
            continue;
        }
        for (const Tag tag : mItems[i].mTags)
        {
            AdjustUseCount(tag, -1);
        }
        for (u32 j = 0; j < mGroups.GetCount(); ++j)
        {
            DynamicArray<u32> &ids = mGroups[j].mIds;
            u32 *found = std::find(ids.begin(), ids.end(), id);
            if (mGroups[j].mHash == mItems[i].mGroup && found != ids.end())
            {
                ids.RemoveArrayElements(u32(found - ids.begin()));
                // An empty group must go: QueryTagIndex stops at the first group it finds, so this
                // one would hide more general matches.
                if (ids.IsEmpty())
                {
                    mGroups.RemoveArrayElements(j);
                }
                break;
            }
        }
        // Last, because the steps above still read the item's tags and group.
        mItems.RemoveArrayElements(i);
        DropFoundAnswers();
        return;
    }
}

void TagIndex::ClearTagIndex()
{
    const ScopedLock tableLock(sLock);
    const ScopedLock lock(mLock);
    // The counts outlive this index and are shared with others, so its share is taken back before
    // the items go.
    for (const Item &item : mItems)
    {
        for (const Tag tag : item.mTags)
        {
            AdjustUseCount(tag, -1);
        }
    }
    mItems.ClearBuffer();
    mGroups.ClearBuffer();
    mAnswers.ClearBuffer();
}

const TagIndex::Group *TagIndex::FindGroup(u32 hash) const
{
    for (const Group &group : mGroups)
    {
        if (group.mHash == hash)
        {
            return &group;
        }
    }
    return nullptr;
}

TagIndex::Answer *TagIndex::FindAnswer(const TagQuery &query)
{
    for (Answer &answer : mAnswers)
    {
        if (answer.mQuery == query)
        {
            return &answer;
        }
    }
    return nullptr;
}

void TagIndex::DropFoundAnswers()
{
    // Backwards, so that a removal moves only answers that have been checked already.
    for (u32 i = mAnswers.GetCount(); i > 0; --i)
    {
        if (!mAnswers[i - 1].mIsGiven)
        {
            mAnswers.RemoveArrayElements(i - 1);
        }
    }
}

void TagIndex::ForgetAnswers()
{
    const ScopedLock lock(mLock);
    mAnswers.ClearBuffer();
}

void TagIndex::KeepAnswer(const TagQuery &query, Span<const u32> ids)
{
    const ScopedLock lock(mLock);
    // The first answer to a query stays.
    if (FindAnswer(query))
    {
        return;
    }
    // FindTagged looks for an answer before it searches, so a given one replaces the search. With
    // no ids it settles that nothing matches.
    Answer answer{query, true, DynamicArray<u32>()};
    for (const u32 id : ids)
    {
        if (!answer.mIds.GrowAndAppend(id))
        {
            return;
        }
    }
    (void)mAnswers.GrowAndAppend(std::move(answer));
}

namespace
{
/// A tag of a question on its way through its alternatives.
struct Candidate
{
    Alternatives mAlternatives;
    TagMode mMode;
    u32 mEnd;    // those before it may be tried
    u32 mStart;  // the first one that something has
    u32 mCursor; // at the end: left out

    u32 FindUsable(u32 from) const
    {
        while (from < mEnd && !IsUsable(mAlternatives.mTags[from]))
        {
            ++from;
        }
        return from;
    }

    /// Moves on to the next alternative. Returns false if all have been tried.
    bool Advance()
    {
        // At the end the tag is already left out and nothing is more general than that. This also
        // ends OrLeftOut after its second try.
        if (mCursor >= mEnd)
        {
            return false;
        }
        switch (mMode)
        {
        case TagMode::OrMoreGeneral:
        case TagMode::MoreGeneral:
            mCursor = FindUsable(mCursor + 1);
            return mCursor < mEnd;
        case TagMode::OrLeftOut:
            mCursor = mEnd;
            return true;
        default:
            return false;
        }
    }
};
}

static bool PrepareCandidate(const TagQuery::Pair &pair, Candidate &candidate)
{
    // An unknown tag or ancestor fails the whole query, even in a mode that could leave the tag
    // out.
    if (!FindAlternatives(pair.mTag, candidate.mAlternatives))
    {
        return false;
    }
    const u32 count = candidate.mAlternatives.mCount;
    candidate.mMode = pair.mMode;
    // A tag with two ancestors has 4 alternatives, the last being 0. OrMoreGeneral may try all 4,
    // MoreGeneral 3, as it can't leave the tag out. Modes above ExactlyToo get 0 and leave it out
    // from the start.
    candidate.mEnd = pair.mMode == TagMode::OrMoreGeneral ? count
                     : pair.mMode == TagMode::MoreGeneral ? count - 1
                     : pair.mMode <= TagMode::ExactlyToo  ? 1
                                                          : 0;
    candidate.mCursor = candidate.mStart = candidate.FindUsable(0);
    // False if nothing has the tag or a permitted ancestor and it can't be left out: then no
    // combination can match, and the search is spared.
    return candidate.mStart < candidate.mEnd || pair.mMode == TagMode::OrLeftOut || pair.mMode > TagMode::ExactlyToo;
}

/// Tries the most specific combination first. The last tag of the query becomes more general first.
const TagIndex::Group *TagIndex::QueryTagIndex(const TagQuery &query) const
{
    Candidate candidates[TagQuery::kMostTags];
    for (u32 i = 0; i < query.mCount; ++i)
    {
        if (!PrepareCandidate(query.mPairs[i], candidates[i]))
        {
            return nullptr;
        }
    }
    while (true)
    {
        OrderedTag tags[TagQuery::kMostTags];
        for (u32 i = 0; i < query.mCount; ++i)
        {
            const Candidate &candidate = candidates[i];
            const Tag tag = candidate.mCursor < candidate.mEnd ? candidate.mAlternatives.mTags[candidate.mCursor] : 0;
            // Ties go by the alternative itself, as they go by a thing's own tags in
            // AddToTagIndex. With equal priorities, 5 and 3 are hashed as 3, 5 on both sides.
            tags[i] = {candidate.mAlternatives.mPriority, tag, tag};
        }
        if (const Group *group = FindGroup(HashOrdered(tags, query.mCount)))
        {
            return group;
        }
        // Counts on like an odometer. If A may become a and B may become b, the order is AB, Ab,
        // aB, ab. A tag that has run out passes the turn to the one before it, and those behind
        // the one that moved start again at their first usable alternative.
        u32 i = query.mCount;
        while (i > 0 && !candidates[i - 1].Advance())
        {
            --i;
        }
        if (i == 0)
        {
            return nullptr;
        }
        for (; i < query.mCount; ++i)
        {
            candidates[i].mCursor = candidates[i].mStart;
        }
    }
}

bool TagIndex::FindTagged(const TagQuery &query, DynamicArray<u32> &outIds)
{
    const ScopedLock tableLock(sLock);
    const ScopedLock lock(mLock);
    if (mTableNumber != sTableNumber) // other tags are alike now
    {
        DropFoundAnswers();
        mTableNumber = sTableNumber;
    }
    Answer *answer = FindAnswer(query);
    if (!answer)
    {
        Answer found{query, false, DynamicArray<u32>()};
        const Group *group = QueryTagIndex(query);
        // A query without a group is stored too, with no ids, so that asking it again doesn't
        // repeat the search.
        if ((group && !found.mIds.CopyArray(group->mIds)) || !mAnswers.GrowAndAppend(std::move(found)))
        {
            return false;
        }
        answer = &mAnswers[mAnswers.GetCount() - 1];
    }
    outIds.TruncateArray(0);
    // Copies the ids, since the cached answer may be dropped once the locks are released.
    for (const u32 id : answer->mIds)
    {
        if (!outIds.GrowAndAppend(id))
        {
            return false;
        }
    }
    return !outIds.IsEmpty();
}

/// Returns false for a kind of query that the game never uses.
static bool ReadChoice(Stream &stream, u32 format, TagQuery &query, DynamicArray<u32> &ids)
{
    if (ReadStreamU32(stream) == 1)
    {
        const u32 count = ReadStreamCount(stream, 8);
        for (u32 i = 0; i < count; ++i)
        {
            // Read into a variable first: the order in which arguments are evaluated isn't fixed,
            // and the tag precedes its mode in the stream.
            const Tag tag = ReadStreamU32(stream);
            query.Add(tag, TagMode(ReadStreamU32(stream)));
        }
    }
    SkipStreamBytes(stream, format == 1 ? 4 : 0);
    const bool isAsked = ReadStreamU32(stream) == 0;
    // The ids are read even if the choice won't be used, so that the stream stands at the next
    // one.
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        if (!ids.GrowAndAppend(ReadStreamU32(stream)))
        {
            stream.Fail("no memory for choices by tags");
        }
    }
    return isAsked && !stream.HasFailed();
}

bool ReadTagChoices(u32 chunkVersion, Stream &stream, TagIndex &index)
{
    // Another chunk version gives format 0 and is refused before anything is read.
    const u32 format = chunkVersion == 1 ? ReadStreamU32(stream) : 0;
    if (format == 0 || format > 2)
    {
        return false;
    }
    // The smallest choice has 12 bytes: two flags and the count of ids.
    const u32 count = ReadStreamCount(stream, 12);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        TagQuery query;
        DynamicArray<u32> ids;
        // A choice that isn't wanted is passed over. Only a failed stream ends the loop.
        if (ReadChoice(stream, format, query, ids))
        {
            index.KeepAnswer(query, ids);
        }
    }
    return !stream.HasFailed();
}

void WriteTagChoices(Stream &stream, u32 chunkType, Span<const TagChoice> choices)
{
    BeginChunk(stream, chunkType, 1, 0);
    // Format 2 has no extra 4 bytes before the second flag. ReadChoice takes the 1 below to mean
    // that pairs follow, and the later 0 to mean that the choice is to be kept.
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, choices.mCount);
    for (const TagChoice &choice : choices)
    {
        WriteStreamU32(stream, 1);
        WriteStreamU32(stream, choice.mQuery->mCount);
        for (u32 i = 0; i < choice.mQuery->mCount; ++i)
        {
            WriteStreamU32(stream, choice.mQuery->mPairs[i].mTag);
            WriteStreamU32(stream, u32(choice.mQuery->mPairs[i].mMode));
        }
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, choice.mIds.mCount);
        WriteStreamBytes(stream, choice.mIds.mCount * 4, choice.mIds.mData);
    }
    EndChunk(stream);
}
}
