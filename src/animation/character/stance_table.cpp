#include "animation/character/stance_table.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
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

/// Reads the part that all entries have in common.
static bool ReadBase(Stream &stream, PoseClips &clips)
{
    const u32 version = ReadStreamU32(stream);
    const u32 flag = ReadStreamU32(stream);
    if (version > 2 || flag != 0)
    {
        stream.Fail("a pose entry of an unknown version");
        return false;
    }
    clips.mClip = ReadStreamU32(stream);
    clips.mRateFactor = ReadStreamFiniteF32(stream);
    clips.mHitReaction = ReadStreamU32(stream);
    clips.mKept[0] = ReadStreamU32(stream);
    clips.mKept[1] = version > 0 ? ReadStreamU32(stream) : 0;
    if (version > 1)
    {
        clips.mPitchRange = ReadStreamFiniteF32(stream);
        clips.mYawRange = ReadStreamFiniteF32(stream);
    }
    return true;
}

static void WriteBase(Stream &stream, const PoseClips &clips)
{
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, clips.mClip);
    WriteStreamF32(stream, clips.mRateFactor);
    WriteStreamU32(stream, clips.mHitReaction);
    WriteStreamU32(stream, clips.mKept[0]);
    WriteStreamU32(stream, clips.mKept[1]);
    WriteStreamF32(stream, clips.mPitchRange);
    WriteStreamF32(stream, clips.mYawRange);
}

// The clips that both an entry and the items of a group have, in their stored order.
static constexpr NameHash PoseClips::*kCommonClips[] = {&PoseClips::mIdleClip,
                                                        &PoseClips::mIdlePoseClip,
                                                        &PoseClips::mAimYawClip,
                                                        &PoseClips::mAimPitchClip,
                                                        &PoseClips::mAimSecondPitchClip,
                                                        &PoseClips::mLeanLeftClip,
                                                        &PoseClips::mLeanRightClip};

static void ReadCommonClips(Stream &stream, PoseClips &clips)
{
    for (NameHash PoseClips::*clip : kCommonClips)
    {
        clips.*clip = ReadStreamU32(stream);
    }
}

static void WriteCommonClips(Stream &stream, const PoseClips &clips)
{
    for (NameHash PoseClips::*clip : kCommonClips)
    {
        WriteStreamU32(stream, clips.*clip);
    }
}

/// Reads the version of a part that only has versions 0 and 1.
static u32 ReadVersion(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        stream.Fail("a pose entry of an unknown version");
    }
    return version;
}

static void ReadPlainEntry(Stream &stream, PoseClips &clips)
{
    const u32 version = ReadVersion(stream);
    if (ReadBase(stream, clips))
    {
        ReadCommonClips(stream, clips);
        clips.mIdleTemplate = version > 0 ? ReadStreamU32(stream) : ~0u;
    }
}

static void ReadExtendedEntry(Stream &stream, PoseClips &clips)
{
    const u32 version = ReadVersion(stream);
    ReadPlainEntry(stream, clips);
    for (NameHash &clip : clips.mTurnClips)
    {
        clip = ReadStreamU32(stream);
    }
    if (version == 0)
    {
        SkipStreamBytes(stream, 4);
    }
}

static void ReadGroup(Stream &stream, PoseEntryGroup &group)
{
    if (ReadStreamU32(stream) != 0)
    {
        stream.Fail("a pose group of an unknown version");
        return;
    }
    group.mStart = ReadStreamFiniteF32(stream);
    group.mEnd = ReadStreamFiniteF32(stream);
    const u32 count = ReadStreamCount(stream, kLeastItemSize);
    ReadCommonClips(stream, group.mShared);
    group.mShared.mHitReaction = ReadStreamU32(stream);
    group.mShared.mKept[0] = ReadStreamU32(stream);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        PoseEntryGroup::Item item;
        item.mAngle = ReadStreamFiniteF32(stream);
        item.mKept = ReadStreamU32(stream);
        if (ReadStreamU32(stream) != 0)
        {
            stream.Fail("a pose entry of an unknown version");
            return;
        }
        ReadBase(stream, item.mClips);
        if (count <= PoseEntryGroup::kMostItems) // else all are dropped
        {
            group.mItems[group.mItemCount++] = item;
        }
    }
}

static void ReadSet(Stream &stream, PoseTableEntry &entry)
{
    const u32 version = ReadVersion(stream);
    if (ReadStreamU32(stream) != 0)
    {
        stream.Fail("a pose set of an unknown version");
        return;
    }
    entry.mKept = ReadStreamU32(stream);
    const u32 count = ReadStreamCount(stream, kLeastItemSize);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        PoseEntryGroup dropped;
        PoseEntryGroup *group = count <= PoseTableEntry::kMostGroups ? entry.AddGroup() : &dropped;
        if (!group)
        {
            stream.Fail("no memory for a pose set");
            return;
        }
        ReadGroup(stream, *group);
    }
    entry.mClips.mIdleTemplate = version > 0 ? ReadStreamU32(stream) : ~0u;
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
    else if (type == kSetType)
    {
        ReadSet(stream, *entry);
    }
    else
    {
        type == kPlainType ? ReadPlainEntry(stream, entry->mClips) : ReadExtendedEntry(stream, entry->mClips);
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

static void WritePlainEntry(Stream &stream, const PoseClips &clips)
{
    WriteStreamU32(stream, 1);
    WriteBase(stream, clips);
    WriteCommonClips(stream, clips);
    WriteStreamU32(stream, clips.mIdleTemplate);
}

static void WriteGroup(Stream &stream, const PoseEntryGroup &group)
{
    WriteStreamU32(stream, 0);
    WriteStreamF32(stream, group.mStart);
    WriteStreamF32(stream, group.mEnd);
    WriteStreamU32(stream, group.mItemCount);
    WriteCommonClips(stream, group.mShared);
    WriteStreamU32(stream, group.mShared.mHitReaction);
    WriteStreamU32(stream, group.mShared.mKept[0]);
    for (u32 i = 0; i < group.mItemCount; ++i)
    {
        const PoseEntryGroup::Item &item = group.mItems[i];
        WriteStreamF32(stream, item.mAngle);
        WriteStreamU32(stream, item.mKept);
        WriteStreamU32(stream, 0);
        WriteBase(stream, item.mClips);
    }
}

static void WriteEntry(Stream &stream, const PoseTableEntry &entry)
{
    const bool isSet = entry.mGroupCount > 0;
    WriteStreamU32(stream, kFormWithSize);
    WriteStreamU32(stream, isSet ? kSetType : kExtendedType);
    const u32 sizeAt = stream.GetPosition();
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 1);
    if (isSet)
    {
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, entry.mKept);
        WriteStreamU32(stream, entry.mGroupCount);
        for (u32 i = 0; i < entry.mGroupCount; ++i)
        {
            WriteGroup(stream, *entry.mGroups[i]);
        }
        WriteStreamU32(stream, entry.mClips.mIdleTemplate);
    }
    else
    {
        WritePlainEntry(stream, entry.mClips);
        WriteStreamBytes(stream, sizeof(entry.mClips.mTurnClips), entry.mClips.mTurnClips);
    }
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

const char *GetStanceName(u32 stance, bool coverAsPlain)
{
    static constexpr const char *kNames[kPoseStances] = {"Stand",
                                                         "Crouch",
                                                         "Prone",
                                                         "Cover",
                                                         "Cover.FaceLeft",
                                                         "Cover.FaceRight",
                                                         "Incapacitated",
                                                         "Patrol",
                                                         "CarryingBody",
                                                         "BeingCarried",
                                                         "CrouchHigh"};
    const bool isFacing = stance == u32(PoseStance::CoverFaceLeft) || stance == u32(PoseStance::CoverFaceRight);
    return stance >= kPoseStances     ? "Invalid State"
           : coverAsPlain && isFacing ? kNames[u32(PoseStance::Cover)]
                                      : kNames[stance];
}

const char *GetSpeedName(u32 speed)
{
    static constexpr const char *kNames[kPoseSpeeds] = {"Idle", "Slow", "Medium", "Fast"};
    return speed < kPoseSpeeds ? kNames[speed] : "Invalid State";
}
}
