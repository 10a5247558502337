#pragma once

// Things that are chosen by what they are, not by name: "a reload, lying, with a rifle". Tags are names' hashes and
// form a tree ("rifle" is a "gun"). A thing is found when it has exactly the tags of a question, or more general ones
// in their place.
//
// Any thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/threads/lock.h"

namespace Kovra
{
class Stream;

using Tag = NameHash;

/// How a tag of a question may be met.
enum class TagMode : u32
{
    Exactly,
    OrMoreGeneral, // or left out
    MoreGeneral,   // but not left out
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

    /// Ignored beyond the most.
    void Add(Tag tag, TagMode mode);
};
bool operator==(const TagQuery &a, const TagQuery &b);

struct TagDefinition
{
    const char *mName;
    const char *mParent = nullptr; // null: none
    u32 mPriority = ~0u;           // orders the tags of a set; those of one branch share it
};
/// The "META" chunk. The last one that is read replaces those before it.
void WriteTagTable(Stream &stream, Span<const TagDefinition> tags);

/// A start-up step: the reader.
void RegisterTagTable();
/// A step of shut-down.
void ClearTagTable();

bool IsTagKnown(Tag tag);
/// The inner one is the outer one, or lies below it.
bool TagIsWithin(Tag outer, Tag inner);

/// Names a set of tags, in the order of their priority.
u32 HashTags(const Tag *tags, u32 count);

/// Ids of one kind of thing, by their sets of tags.
class TagIndex
{
public:
    /// Nothing happens for unknown tags, and without any.
    void AddToTagIndex(u32 id, Span<const Tag> tags);
    void RemoveFromTagIndex(u32 id);
    void ClearTagIndex();

    /// Those with exactly the tags of a set, which is named by its hash. False when there are none.
    bool FindTagGroup(u32 hash, DynamicArray<u32> &outIds, DynamicArray<Tag> &outTags);
    /// What fits best. False, and none, when nothing does. The answers are kept until something is added or removed.
    bool FindTagged(const TagQuery &query, DynamicArray<u32> &outIds);
    /// An answer that was worked out before. It lasts until ForgetAnswers.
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
        u32 mGroup; // its hash
        DynamicArray<Tag> mTags;
    };
    struct Answer
    {
        TagQuery mQuery;
        bool mIsGiven; // from data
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
    u32 mTableNumber = 0; // of the tags that they go by
};

struct TagChoice
{
    const TagQuery *mQuery;
    Span<const u32> mIds;
};
// Answers that were worked out when the data was made: a chunk for each kind of thing.
void WriteTagChoices(Stream &stream, u32 chunkType, Span<const TagChoice> choices);
/// False for a form that isn't known.
bool ReadTagChoices(u32 chunkVersion, Stream &stream, TagIndex &index);
}
