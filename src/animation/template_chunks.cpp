#include "animation/animation_template.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("AXAT");
constexpr u32 kChunkVersion = 3;
constexpr u32 kTemplateVersion = 6;
constexpr u32 kEntryVersion = 9;
constexpr u32 kPool = 1, kOldPool = 3; // kinds
constexpr u32 kExtended = ~0u;         // a record with further words at its end

constexpr u32 kOldLoopFlag = 0x2, kUnusedFlag = 0x100;

/// Takes its template out of the index when its load set goes.
struct StoredTemplate
{
    ~StoredTemplate()
    {
        GetTemplateTagIndex().RemoveFromTagIndex(mTemplate->mId);
        delete mTemplate;
    }
    AnimTemplate *mTemplate;
};
}

static TagIndex sTemplateTags; // outlives the store
static LoadSetStore<StoredTemplate> sTemplates(256);

TagIndex &GetTemplateTagIndex()
{
    return sTemplateTags;
}

static void ReadTags(Stream &stream, DynamicArray<Tag> &tags)
{
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        if (!tags.GrowAndAppend(ReadStreamU32(stream)))
        {
            stream.Fail("no memory for an animation template");
        }
    }
}

static void ReadEntryBody(Stream &stream, AnimTemplateEntry &entry)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kEntryVersion)
    {
        stream.Fail("an entry of an animation template has an unknown version");
        return;
    }
    entry.mFlags = ReadStreamU32(stream);
    entry.mFlags |= version < 6 ? u32(AnimTemplateEntry::MovesRoot) : 0;
    entry.mFlags &= version < 9 ? ~kUnusedFlag : ~0u;
    // A number of rounds or a time: the flags tell.
    const u32 repeat = version >= 3 ? ReadStreamU32(stream) : 0;
    f32 seconds;
    __builtin_memcpy(&seconds, &repeat, 4);
    entry.mRepeat = entry.mFlags & AnimTemplateEntry::LastsSeconds ? seconds : f32(repeat);
    entry.mRepeat = entry.mRepeat >= 0 && entry.mRepeat < 1e30f ? entry.mRepeat : 0;
    entry.mTransition = AnimTemplateEntry::Transition(version >= 3                  ? ReadStreamU32(stream)
                                                      : entry.mFlags & kOldLoopFlag ? 1
                                                                                    : 2);
    entry.mTransitionTime = version >= 1 ? ReadStreamFiniteF32(stream) : entry.mTransitionTime;
    entry.mFadeInCurve = Easing(version >= 8 ? ReadStreamU32(stream) : 0);
    entry.mFadeOutTime = version >= 5 ? ReadStreamFiniteF32(stream) : 0;
    entry.mFadeOutCurve = Easing(version >= 8 ? ReadStreamU32(stream) : 0);
    entry.mScaleMin = version >= 5 ? ReadStreamFiniteF32(stream) : 0;
    entry.mScaleMax = version >= 5 ? ReadStreamFiniteF32(stream) : 1;
    entry.mClip = ReadStreamU32(stream);
    entry.mKept = ReadStreamU32(stream);
    SkipStreamBytes(stream, version < 2 ? 8 : version == 3 ? 4 : 0);
    if (version >= 7)
    {
        ReadTags(stream, entry.mTags);
    }
    entry.mFlags |= version < 2 ? u32(AnimTemplateEntry::NamesClip) : 0;
}

static void ReadEntry(Stream &stream, bool isOfPool, AnimTemplateEntry &entry)
{
    const u32 version = isOfPool ? ReadStreamU32(stream) : 0;
    if (version > 2)
    {
        stream.Fail("an entry of an animation pool has an unknown version");
        return;
    }
    ReadEntryBody(stream, entry);
    if (isOfPool)
    {
        entry.mPickWeight = ReadStreamFiniteF32(stream);
        entry.mFlags &= version < 2 ? ~u32(AnimTemplateEntry::MovesRoot) : ~0u;
    }
}

static void ReadLink(Stream &stream, u32 version, AnimTemplate &result)
{
    AnimTemplateLink link;
    const bool isById = version < 3 || ReadStreamBool(stream);
    if (isById)
    {
        link.mTemplate = ReadStreamU32(stream);
    }
    else
    {
        ReadTags(stream, link.mTags);
    }
    if ((version >= 3 || link.mTemplate != kNoTemplate) && !result.mLayers.GrowAndAppend(std::move(link)))
    {
        stream.Fail("no memory for an animation template");
    }
}

static void ReadTemplateBody(Stream &stream, AnimTemplate &result)
{
    const u32 version = ReadStreamU32(stream);
    if (version < 2)
    {
        return;
    }
    if (version > kTemplateVersion)
    {
        stream.Fail("an animation template of an unknown version");
        return;
    }
    result.mId = ReadStreamU32(stream);
    ReadStreamString(stream, nullptr, 0);
    if (version >= 4)
    {
        ReadTags(stream, result.mTags);
    }
    const u32 entryCount = ReadStreamCount(stream, 16);
    for (u32 i = 0; i < entryCount && !stream.HasFailed(); ++i)
    {
        AnimTemplateEntry entry;
        ReadEntry(stream, result.mIsPool, entry);
        if (!result.mEntries.GrowAndAppend(std::move(entry)))
        {
            stream.Fail("no memory for an animation template");
        }
    }
    const u32 linkCount = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < linkCount && !stream.HasFailed(); ++i)
    {
        ReadLink(stream, version, result);
    }
    if (version >= 5 && ReadStreamBool(stream))
    {
        result.mExitEntry = new (std::nothrow) AnimTemplateEntry;
        if (result.mExitEntry)
        {
            ReadEntry(stream, result.mIsPool, *result.mExitEntry);
        }
    }
    result.mBlueprint = version == kTemplateVersion ? ReadStreamU32(stream) : 0;
}

static void ReadPool(Stream &stream, AnimTemplate &result)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 3)
    {
        stream.Fail("an animation pool of an unknown version");
        return;
    }
    ReadTemplateBody(stream, result);
    result.mDelayMax = ReadStreamFiniteF32(stream);
    result.mDelayMin = ReadStreamFiniteF32(stream);
    SkipStreamBytes(stream, 4); // the sum of the weights
    result.mPickMode = AnimTemplate::PickMode(version >= 2 ? ReadStreamU32(stream) : 0);
    if (version == 3)
    {
        result.mFadeNear = ReadStreamFiniteF32(stream);
        result.mFadeFar = ReadStreamFiniteF32(stream);
        result.mIsDistanceLimited = ReadStreamBool(stream);
    }
}

static void ReadTemplate(Stream &stream, u32 chunkVersion, AnimTemplate &result)
{
    const u32 kind = ReadStreamU32(stream);
    result.mIsPool = kind == (chunkVersion < 2 ? kOldPool : kPool);
    if (chunkVersion < 2 && !result.mIsPool)
    {
        SkipStreamBytes(stream, 4);
    }
    const bool isExtended = stream.PeekWord() == kExtended;
    if (isExtended)
    {
        SkipStreamBytes(stream, 4);
    }
    result.mIsPool ? ReadPool(stream, result) : ReadTemplateBody(stream, result);
    if (isExtended)
    {
        const u32 version = ReadStreamU32(stream);
        SkipStreamBytes(stream, version == 1 ? 4 : version == 2 ? 8 : 0);
    }
}

static bool ReadAnimTemplateChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kChunkVersion)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, 8);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        AnimTemplate *result = new (std::nothrow) AnimTemplate;
        if (!result)
        {
            return false;
        }
        ReadTemplate(stream, header.mVersion, *result);
        if (stream.HasFailed())
        {
            delete result;
            return false;
        }
        RegisterAnimTemplate(result);
    }
    return !stream.HasFailed();
}

bool RegisterAnimTemplate(AnimTemplate *animTemplate)
{
    if (sTemplates.ShareStoreEntry(animTemplate->mId))
    {
        delete animTemplate;
        return false;
    }
    StoredTemplate *stored = new (std::nothrow) StoredTemplate{animTemplate};
    if (!stored)
    {
        delete animTemplate;
        return false;
    }
    if (!sTemplates.InsertStoreEntry(animTemplate->mId, stored))
    {
        return false;
    }
    GetTemplateTagIndex().AddToTagIndex(animTemplate->mId, animTemplate->mTags);
    return true;
}

const AnimTemplate *FindAnimationTemplate(u32 id)
{
    const StoredTemplate *stored = id != kNoTemplate ? sTemplates.FindStoreEntry(id) : nullptr;
    return stored ? stored->mTemplate : nullptr;
}

void RegisterAnimTemplates()
{
    SetChunkReader(kChunkType, ReadAnimTemplateChunk);
}

void ClearAnimTemplates()
{
    sTemplates.ClearStore();
    GetTemplateTagIndex().ClearTagIndex();
}

static void WriteTags(Stream &stream, const DynamicArray<Tag> &tags)
{
    WriteStreamU32(stream, tags.GetCount());
    WriteStreamBytes(stream, tags.GetCount() * 4, tags.GetData());
}

static void WriteEntry(Stream &stream, bool isOfPool, const AnimTemplateEntry &entry)
{
    if (isOfPool)
    {
        WriteStreamU32(stream, 2);
    }
    WriteStreamU32(stream, kEntryVersion);
    WriteStreamU32(stream, entry.mFlags);
    entry.mFlags &AnimTemplateEntry::LastsSeconds ? WriteStreamF32(stream, entry.mRepeat)
                                                  : WriteStreamU32(stream, static_cast<u32>(entry.mRepeat));
    WriteStreamU32(stream, static_cast<u32>(entry.mTransition));
    WriteStreamF32(stream, entry.mTransitionTime);
    WriteStreamU32(stream, static_cast<u32>(entry.mFadeInCurve));
    WriteStreamF32(stream, entry.mFadeOutTime);
    WriteStreamU32(stream, static_cast<u32>(entry.mFadeOutCurve));
    WriteStreamF32(stream, entry.mScaleMin);
    WriteStreamF32(stream, entry.mScaleMax);
    WriteStreamU32(stream, entry.mClip);
    WriteStreamU32(stream, entry.mKept);
    WriteTags(stream, entry.mTags);
    if (isOfPool)
    {
        WriteStreamF32(stream, entry.mPickWeight);
    }
}

static void WriteTemplate(Stream &stream, const AnimTemplate &source)
{
    WriteStreamU32(stream, source.mIsPool ? kPool : 0);
    if (source.mIsPool)
    {
        WriteStreamU32(stream, 3);
    }
    WriteStreamU32(stream, kTemplateVersion);
    WriteStreamU32(stream, source.mId);
    WriteStreamString(stream, "");
    WriteTags(stream, source.mTags);
    WriteStreamU32(stream, source.mEntries.GetCount());
    f32 totalWeight = 0;
    for (const AnimTemplateEntry &entry : source.mEntries)
    {
        WriteEntry(stream, source.mIsPool, entry);
        totalWeight += entry.mPickWeight;
    }
    WriteStreamU32(stream, source.mLayers.GetCount());
    for (const AnimTemplateLink &link : source.mLayers)
    {
        WriteStreamBool(stream, link.mTags.IsEmpty());
        link.mTags.IsEmpty() ? WriteStreamU32(stream, link.mTemplate) : WriteTags(stream, link.mTags);
    }
    WriteStreamBool(stream, source.mExitEntry != nullptr);
    if (source.mExitEntry)
    {
        WriteEntry(stream, source.mIsPool, *source.mExitEntry);
    }
    WriteStreamU32(stream, source.mBlueprint);
    if (source.mIsPool)
    {
        WriteStreamF32(stream, source.mDelayMax);
        WriteStreamF32(stream, source.mDelayMin);
        WriteStreamF32(stream, totalWeight);
        WriteStreamU32(stream, static_cast<u32>(source.mPickMode));
        WriteStreamF32(stream, source.mFadeNear);
        WriteStreamF32(stream, source.mFadeFar);
        WriteStreamBool(stream, source.mIsDistanceLimited);
    }
}

void WriteAnimTemplates(Stream &stream, Span<const AnimTemplate *const> templates)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamU32(stream, templates.mCount);
    for (const AnimTemplate *animTemplate : templates)
    {
        WriteTemplate(stream, *animTemplate);
    }
    EndChunk(stream);
}
}
