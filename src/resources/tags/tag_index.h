#pragma once

// Finds items by description rather than by name: "a reload, lying, with a rifle". Tags are hashes of names and form a
// tree ("rifle" is a "gun"). An item matches a query if it has exactly the query's tags, or more general ones in their
// place.
//
// Any thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/threads/lock.h"

namespace Kovra
{
class Stream;

using Tag = NameHash;

/// How a tag of a query may match.
enum class TagMode : u32
{
    Exactly,
    OrMoreGeneral, // or omitted
    MoreGeneral,   // but not omitted
    OrLeftOut,
    ExactlyToo,
};

struct TagQuery
{
    static constexpr u32 kMostTags = 16;

    struct Pair
    {
        Tag mTag = 0;
        TagMode mMode = TagMode::ExactlyToo;
    };

    u32 mCount = 0;
    Pair mPairs[kMostTags];

    /// Ignored if there are kMostTags already.
    void Add(Tag tag, TagMode mode);
};
bool operator==(const TagQuery &a, const TagQuery &b);

struct TagDefinition
{
    const char *mName;
    const char *mParent = nullptr; // null: none
    u32 mPriority = ~0u;           // orders the tags of a set; tags of one branch share it
};
/// Writes the "META" chunk. The last one read replaces earlier ones.
void WriteTagTable(Stream &stream, Span<const TagDefinition> tags);

/// Start-up step. Registers the reader.
void RegisterTagTable();
/// Shut-down step.
void ClearTagTable();

bool IsTagKnown(Tag tag);
/// Whether the inner tag is the outer one, or a descendant of it.
bool TagIsWithin(Tag outer, Tag inner);

/// Returns a hash that identifies a set of tags. They must be sorted by priority.
u32 HashTags(const Tag *tags, u32 count);

/// An index of items of one kind by their sets of tags.
class TagIndex
{
public:
    /// Does nothing if there are no tags or one is unknown.
    void AddToTagIndex(u32 id, Span<const Tag> tags);
    void RemoveFromTagIndex(u32 id);
    void ClearTagIndex();

    /// Finds the items with exactly this set of tags, identified by its hash. Returns false if there are none.
    bool FindTagGroup(u32 hash, DynamicArray<u32> &outIds, DynamicArray<Tag> &outTags);
    /// Finds the items that match best. Returns false, and no items, if none match. Results are cached until items are
    /// added or removed.
    bool FindTagged(const TagQuery &query, DynamicArray<u32> &outIds);
    /// Adds a precomputed result. It stays until ForgetAnswers.
    void KeepAnswer(const TagQuery &query, Span<const u32> ids);
    void ForgetAnswers();

private:
    struct Group
    {
        u32 mHash;
        DynamicArray<u32> mIds;
    };
    struct Item
    {
        u32 mId;
        u32 mGroup; // hash of the group
        DynamicArray<Tag> mTags;
    };
    struct Answer
    {
        TagQuery mQuery;
        bool mIsGiven; // precomputed, from data
        DynamicArray<u32> mIds;
    };

    Answer *FindAnswer(const TagQuery &query);
    const Group *FindGroup(u32 hash) const;
    const Group *QueryTagIndex(const TagQuery &query) const;
    void DropFoundAnswers();

    ReentrantLock mLock;
    DynamicArray<Item> mItems;
    DynamicArray<Group> mGroups;
    DynamicArray<Answer> mAnswers;
    u32 mTableNumber = 0; // version of the tag table that the answers are based on
};

struct TagChoice
{
    const TagQuery *mQuery;
    Span<const u32> mIds;
};
// Precomputed results from when the data was built: one chunk for each kind of item.
void WriteTagChoices(Stream &stream, u32 chunkType, Span<const TagChoice> choices);
/// Returns false if the version is unknown.
bool ReadTagChoices(u32 chunkVersion, Stream &stream, TagIndex &index);
}
