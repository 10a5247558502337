#include "animation/animation_template.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("AXAT");
constexpr u32 kChunkVersion = 3;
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

static void TransferEntryBody(RecordFields &fields, const AnimTemplateEntry &entry)
{
    const u32 version = fields.Version(9);
    fields(entry.mFlags);
    fields.Set(entry.mFlags,
               (entry.mFlags | (version < 6 ? u32(AnimTemplateEntry::MovesRoot) : 0)) &
                   (version < 9 ? ~kUnusedFlag : ~0u));
    if (version >= 3)
    {
        // A number of rounds or a time: the flags tell.
        const bool lastsSeconds = entry.mFlags & AnimTemplateEntry::LastsSeconds;
        const u32 stored =
            fields.Value(lastsSeconds ? __builtin_bit_cast(u32, entry.mRepeat) : static_cast<u32>(entry.mRepeat));
        const f32 repeat = lastsSeconds ? __builtin_bit_cast(f32, stored) : f32(stored);
        fields.Set(entry.mRepeat, repeat >= 0 && repeat < 1e30f ? repeat : 0);
        fields(entry.mTransition);
    }
    else
    {
        fields.Set(entry.mTransition,
                   entry.mFlags & kOldLoopFlag ? AnimTemplateEntry::Transition::Waits
                                               : AnimTemplateEntry::Transition::CrossFade);
    }
    fields.If(version >= 1, entry.mTransitionTime);
    fields.If(version >= 8, entry.mFadeInCurve);
    fields.If(version >= 5, entry.mFadeOutTime);
    fields.If(version >= 8, entry.mFadeOutCurve);
    version >= 5 ? fields(entry.mScaleMin, entry.mScaleMax) : fields.Set(entry.mScaleMin, 0);
    fields(entry.mClip, entry.mKept);
    fields.Unused(version < 2 ? 8 : version == 3 ? 4 : 0);
    fields.If(version >= 7, entry.mTags);
    fields.Set(entry.mFlags, entry.mFlags | (version < 2 ? u32(AnimTemplateEntry::NamesClip) : 0));
}

static void TransferEntry(RecordFields &fields, bool isOfPool, const AnimTemplateEntry &entry)
{
    const u32 version = isOfPool ? fields.Version(2) : 0;
    TransferEntryBody(fields, entry);
    if (isOfPool)
    {
        fields(entry.mPickWeight);
        fields.Set(entry.mFlags, entry.mFlags & (version < 2 ? ~u32(AnimTemplateEntry::MovesRoot) : ~0u));
    }
}

static void TransferLayers(RecordFields &fields, u32 version, const DynamicArray<AnimTemplateLink> &layers)
{
    fields.List(layers,
                [&](const AnimTemplateLink &link)
                {
                    const bool isById = version < 3 || fields.Value(link.mTags.IsEmpty());
                    isById ? fields(link.mTemplate) : fields(link.mTags);
                });
    for (u32 i = version < 3 ? layers.GetCount() : 0; i > 0; --i) // old templates have links to none
    {
        if (layers[i - 1].mTemplate == kNoTemplate)
        {
            fields.Edit(layers).RemoveArrayElements(i - 1);
        }
    }
}

static void TransferBody(RecordFields &fields, const AnimTemplate &record)
{
    const u32 version = fields.Version(6);
    if (version < 2)
    {
        return;
    }
    fields(record.mId);
    fields.UnusedTexts(1);
    fields.If(version >= 4, record.mTags);
    fields.List(record.mEntries, [&](const AnimTemplateEntry &entry) { TransferEntry(fields, record.mIsPool, entry); });
    TransferLayers(fields, version, record.mLayers);
    if (version >= 5 && fields.Value(record.mExitEntry != nullptr))
    {
        if (fields.IsReading())
        {
            fields.Edit(record).mExitEntry = new (std::nothrow) AnimTemplateEntry;
        }
        record.mExitEntry ? TransferEntry(fields, record.mIsPool, *record.mExitEntry)
                          : fields.Fail("no memory for an animation template");
    }
    fields.If(version >= 6, record.mBlueprint);
}

static void TransferPool(RecordFields &fields, const AnimTemplate &pool)
{
    const u32 version = fields.Version(3);
    TransferBody(fields, pool);
    fields(pool.mDelayMax, pool.mDelayMin);
    f32 totalWeight = 0;
    for (const AnimTemplateEntry &entry : pool.mEntries)
    {
        totalWeight += entry.mPickWeight;
    }
    fields.Value(totalWeight);
    fields.If(version >= 2, pool.mPickMode);
    fields.If(version >= 3, pool.mFadeNear, pool.mFadeFar, pool.mIsDistanceLimited);
}

static void TransferTemplate(RecordFields &fields, u32 chunkVersion, const AnimTemplate &record)
{
    const u32 kind = fields.Value(record.mIsPool ? kPool : 0);
    fields.Set(record.mIsPool, kind == (chunkVersion < 2 ? kOldPool : kPool));
    fields.Unused(chunkVersion < 2 && !record.mIsPool ? 4 : 0);
    const bool isExtended = fields.IsReading() && fields.GetStream().PeekWord() == kExtended;
    fields.Unused(isExtended ? 4 : 0);
    record.mIsPool ? TransferPool(fields, record) : TransferBody(fields, record);
    if (isExtended)
    {
        const u32 version = fields.Value(0u);
        fields.Unused(version == 1 ? 4 : version == 2 ? 8 : 0);
    }
}

static bool ReadAnimTemplateChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kChunkVersion)
    {
        return false;
    }
    RecordFields fields(stream, true);
    const u32 count = ReadStreamCount(stream, 8);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        AnimTemplate *result = new (std::nothrow) AnimTemplate;
        if (!result)
        {
            return false;
        }
        TransferTemplate(fields, header.mVersion, *result);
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

void WriteAnimTemplates(Stream &stream, Span<const AnimTemplate *const> templates)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamU32(stream, templates.mCount);
    RecordFields fields(stream, false);
    for (const AnimTemplate *animTemplate : templates)
    {
        TransferTemplate(fields, kChunkVersion, *animTemplate);
    }
    EndChunk(stream);
}
}
