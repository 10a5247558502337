#include "animation/character/stance_table.h"

#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static LoadSetStore<PoseTable> sTables(64);

static constexpr u32 kChunkType = ChunkCode("pasd");
static constexpr u32 kChunkVersion = 3;

// How an entry is stored.
static constexpr u32 kSetType = 0x59952F0F;      // groups of directions
static constexpr u32 kPlainType = 0x0F5125B8;    // one clip
static constexpr u32 kExtendedType = 0xAA26D04F; // one clip, with turns on the spot
static constexpr u32 kFormWithSize = 2;

static constexpr u32 kLeastItemSize = 8;

PoseTableEntry::~PoseTableEntry()
{
    for (PoseEntryGroup *group : mGroups)
    {
        delete group;
    }
}

PoseEntryGroup *PoseTableEntry::AddGroup()
{
    if (mGroupCount == kMostGroups)
    {
        return nullptr;
    }
    mGroups[mGroupCount] = new (std::nothrow) PoseEntryGroup;
    return mGroups[mGroupCount] ? mGroups[mGroupCount++] : nullptr;
}

PoseTable::~PoseTable()
{
    for (auto &stances : mEntries)
    {
        for (auto &speeds : stances)
        {
            for (const PoseTableEntry *entry : speeds)
            {
                delete entry;
            }
        }
    }
}

/// Transfers the part that all entries have in common.
static void TransferBase(RecordFields &fields, const PoseClips &clips)
{
    const u32 version = fields.Version(2);
    fields.Expect(0);
    fields(clips.mClip, clips.mRateFactor, clips.mHitReaction, clips.mKept[0]);
    fields.If(version > 0, clips.mKept[1]);
    fields.If(version > 1, clips.mPitchRange, clips.mYawRange);
}

// The clips that both an entry and the items of a group have, in their stored order.
static constexpr NameHash PoseClips::*kCommonClips[] = {&PoseClips::mIdleClip,
                                                        &PoseClips::mIdlePoseClip,
                                                        &PoseClips::mAimYawClip,
                                                        &PoseClips::mAimPitchClip,
                                                        &PoseClips::mAimSecondPitchClip,
                                                        &PoseClips::mLeanLeftClip,
                                                        &PoseClips::mLeanRightClip};

static void TransferCommonClips(RecordFields &fields, const PoseClips &clips)
{
    for (NameHash PoseClips::*clip : kCommonClips)
    {
        fields(clips.*clip);
    }
}

static void TransferPlainEntry(RecordFields &fields, const PoseClips &clips)
{
    const u32 version = fields.Version(1);
    TransferBase(fields, clips);
    TransferCommonClips(fields, clips);
    fields.If(version > 0, clips.mIdleTemplate);
}

static void TransferExtendedEntry(RecordFields &fields, const PoseClips &clips)
{
    const u32 version = fields.Version(1);
    TransferPlainEntry(fields, clips);
    fields(clips.mTurnClips);
    fields.Unused(version == 0 ? 4 : 0);
}

static void TransferGroup(RecordFields &fields, const PoseEntryGroup &group)
{
    fields.Version(0);
    fields(group.mStart, group.mEnd);
    const u32 count = fields.Count(group.mItemCount, kLeastItemSize);
    fields.Set(group.mItemCount, count <= PoseEntryGroup::kMostItems ? count : 0); // else all are dropped
    TransferCommonClips(fields, group.mShared);
    fields(group.mShared.mHitReaction, group.mShared.mKept[0]);
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        const PoseEntryGroup::Item dropped, &item = i < group.mItemCount ? group.mItems[i] : dropped;
        fields(item.mAngle, item.mKept);
        fields.Version(0);
        TransferBase(fields, item.mClips);
    }
}

static void TransferSet(RecordFields &fields, const PoseTableEntry &entry)
{
    const u32 version = fields.Version(1);
    fields.Version(0);
    fields(entry.mKept);
    const u32 count = fields.Count(entry.mGroupCount, kLeastItemSize);
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        PoseEntryGroup dropped;
        const PoseEntryGroup *group = !fields.IsReading()                    ? entry.mGroups[i]
                                      : count <= PoseTableEntry::kMostGroups ? fields.Edit(entry).AddGroup()
                                                                             : &dropped;
        group ? TransferGroup(fields, *group) : fields.Fail("no memory for a pose set");
    }
    fields.If(version > 0, entry.mClips.mIdleTemplate);
}

/// Returns null if the type is unknown.
static PoseTableEntry *ReadEntry(Stream &stream)
{
    const u32 form = ReadStreamU32(stream);
    const u32 type = ReadStreamU32(stream);
    const u32 size = form == kFormWithSize ? ReadStreamU32(stream) : 0;
    if (form == 0 || form > kFormWithSize || type == 0)
    {
        stream.Fail("a pose entry without a type");
        return nullptr;
    }
    if (type != kSetType && type != kPlainType && type != kExtendedType)
    {
        SkipStreamBytes(stream, size);
        return nullptr;
    }
    PoseTableEntry *entry = new (std::nothrow) PoseTableEntry;
    if (!entry)
    {
        stream.Fail("no memory for a pose entry");
    }
    else
    {
        RecordFields fields(stream, true);
        type == kSetType     ? TransferSet(fields, *entry)
        : type == kPlainType ? TransferPlainEntry(fields, entry->mClips)
                             : TransferExtendedEntry(fields, entry->mClips);
    }
    return entry;
}

static bool ReadPoseTableChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != kChunkVersion)
    {
        return false;
    }
    if (!ReadStreamBool(stream))
    {
        return true;
    }
    const NameHash key = ReadStreamU32(stream);
    const u32 aims = std::min(ReadStreamU32(stream), kPoseAims);
    const u32 stances = std::min(ReadStreamU32(stream), kPoseStances);
    const u32 speeds = std::min(ReadStreamU32(stream), kPoseSpeeds);
    PoseTable *table = new (std::nothrow) PoseTable;
    if (!table)
    {
        return false;
    }
    for (u32 i = 0; i < aims * stances * speeds && !stream.HasFailed(); ++i)
    {
        if (ReadStreamBool(stream))
        {
            table->mEntries[i / speeds / stances][i / speeds % stances][i % speeds] = ReadEntry(stream);
        }
    }
    if (stream.HasFailed())
    {
        delete table;
        return false;
    }
    return StorePoseTable(key, table) != nullptr;
}

static void WriteEntry(Stream &stream, const PoseTableEntry &entry)
{
    const bool isSet = entry.mGroupCount > 0;
    WriteStreamU32(stream, kFormWithSize);
    WriteStreamU32(stream, isSet ? kSetType : kExtendedType);
    const u32 sizeAt = stream.GetPosition();
    WriteStreamU32(stream, 0);
    RecordFields fields(stream, false);
    isSet ? TransferSet(fields, entry) : TransferExtendedEntry(fields, entry.mClips);
    const u32 size = stream.GetPosition() - sizeAt - 4;
    stream.WriteAt(4, &size, sizeAt);
}

void WritePoseTable(Stream &stream, NameHash key, const PoseTable &table)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamBool(stream, true);
    WriteStreamU32(stream, key);
    WriteStreamU32(stream, kPoseAims);
    WriteStreamU32(stream, kPoseStances);
    WriteStreamU32(stream, kPoseSpeeds);
    for (const auto &stances : table.mEntries)
    {
        for (const auto &speeds : stances)
        {
            for (const PoseTableEntry *entry : speeds)
            {
                WriteStreamBool(stream, entry != nullptr);
                if (entry)
                {
                    WriteEntry(stream, *entry);
                }
            }
        }
    }
    EndChunk(stream);
}

void RegisterPoseTables()
{
    SetChunkReader(kChunkType, ReadPoseTableChunk);
}

void ClearPoseTables()
{
    sTables.ClearStore();
}

/// Items have most of their clips from the group.
static void ShareClips(PoseEntryGroup &group, u32 idleTemplate)
{
    for (u32 i = 0; i < group.mItemCount; ++i)
    {
        PoseClips &clips = group.mItems[i].mClips;
        const PoseClips own = clips;
        clips = group.mShared;
        clips.mClip = own.mClip;
        clips.mRateFactor = own.mRateFactor;
        clips.mPitchRange = own.mPitchRange;
        clips.mYawRange = own.mYawRange;
        clips.mIdleTemplate = idleTemplate;
    }
}

const PoseTable *StorePoseTable(NameHash key, PoseTable *table)
{
    for (u32 i = 0; i < kPoseAims * kPoseStances * kPoseSpeeds; ++i)
    {
        PoseTableEntry *entry = (&table->mEntries[0][0][0])[i];
        for (u32 group = 0; entry && group < entry->mGroupCount; ++group)
        {
            ShareClips(*entry->mGroups[group], entry->mClips.mIdleTemplate);
        }
    }
    return sTables.InsertStoreEntry(key, table);
}

const PoseTableEntry *LookupPoseEntry(NameHash key, u32 aim, u32 stance, u32 speed)
{
    const PoseTable *table = sTables.FindStoreEntry(key);
    return table ? table->mEntries[std::min(aim, kPoseAims - 1)][std::min(stance, kPoseStances - 1)]
                                  [std::min(speed, kPoseSpeeds - 1)]
                 : nullptr;
}

const PoseClips *FindPoseClips(NameHash table, const u32 (&key)[5])
{
    const PoseTableEntry *entry = LookupPoseEntry(table, key[1], key[2], key[0]);
    const PoseEntryGroup *group = entry && key[3] < entry->mGroupCount ? entry->mGroups[key[3]] : nullptr;
    return group && key[4] < group->mItemCount ? &group->mItems[key[4]].mClips : entry ? &entry->mClips : nullptr;
}

const char *GetStanceName(u32 stance)
{
    static constexpr const char *kNames[kPoseStances] = {"Stand",
                                                         "Crouch",
                                                         "Prone",
                                                         "Cover",
                                                         "Cover",
                                                         "Cover",
                                                         "Incapacitated",
                                                         "Patrol",
                                                         "CarryingBody",
                                                         "BeingCarried",
                                                         "CrouchHigh"};
    return stance < kPoseStances ? kNames[stance] : "Invalid State";
}

const char *GetSpeedName(u32 speed)
{
    static constexpr const char *kNames[kPoseSpeeds] = {"Idle", "Slow", "Medium", "Fast"};
    return speed < kPoseSpeeds ? kNames[speed] : "Invalid State";
}
}
