// How a spawn controller is stored: in a level, and half spent in a checkpoint.

#include "core/streams/stored_arrays.h"
#include "entity/core/entity_record.h"
#include "game/spawners/spawn_controller.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kPlainVersion = 6;
static constexpr u32 kGameVersion = 1011, kVersionWithRequests = 1012;

static void ReadLimits(Stream &stream, SpawnLimits &limits)
{
    limits.mMaxInPlay = ReadStreamValue<i32>(stream);
    limits.mMaxToSpawn = ReadStreamValue<i32>(stream);
    limits.mSpawnsPerStep = ReadStreamValue<i32>(stream);
}

static void WriteLimits(Stream &stream, const SpawnLimits &limits)
{
    WriteStreamI32(stream, limits.mMaxInPlay);
    WriteStreamI32(stream, limits.mMaxToSpawn);
    WriteStreamI32(stream, limits.mSpawnsPerStep);
}

static void ReadOldTemplates(Stream &stream, u32 count, DynamicArray<SpawnTemplate> &templates)
{
    for (u32 i = 0; i < count; ++i)
    {
        SpawnTemplate old;
        old.mBlueprintName = ReadStreamU32(stream);
        old.mBlueprintCategory = ReadStreamU32(stream);
        old.mWeight = ReadStreamF32(stream);
        templates.GrowAndAppend(old);
    }
}

void SpawnController::ReadPlainRecord(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    Node::Read(stream);
    if (version > kPlainVersion)
    {
        stream.Fail("a spawn controller is of a newer version");
        return;
    }
    ReadLimits(stream, mLimits[0]);
    const f32 minimum = ReadStreamF32(stream);
    const f32 maximum = ReadStreamF32(stream);
    mMinimumDelay = std::min(std::max(minimum, 0.0f), maximum);
    mMaximumDelay = std::min(std::max(maximum, mMinimumDelay), 1e30f);

    mTemplates.TruncateArray(0);
    const u32 count = ReadStreamCount(stream, 12);
    version < 3 ? ReadOldTemplates(stream, count, mTemplates) : ReadSpawnTemplates(stream, count, mTemplates);
    mTemplateChooser.SetKind(ReadStreamU32(stream));
    ReadStoredArray(stream,
                    mPoints,
                    12,
                    [&]
                    {
                        const PointSlot slot = {ReadStreamU32(stream), ReadStreamF32(stream)};
                        ReadStreamF32(stream); // the weight at that moment
                        return slot;
                    });
    mPointChooser.SetKind(ReadStreamU32(stream));
    mMaximumDistance = ReadStreamF32(stream);
    mMinimumDistance = ReadStreamF32(stream);
    mControllerFlags = ReadStreamU32(stream);
    mTimer = ReadStreamF32(stream);
    ReadPopulation(stream, version);
    SetUpdateListExcluded((mControllerFlags & OnlyOnRequest) != 0);
}

void SpawnController::ReadPopulation(Stream &stream, u32 version)
{
    const u32 inPlay = version >= 1 ? ReadStreamU32(stream) : 0;
    mSpawnedTotal = version >= 1 ? ReadStreamValue<i32>(stream) : 0;
    mRemovedTotal = version >= 6 ? ReadStreamValue<i32>(stream) : 0;
    SkipStreamBytes(stream, version == 2 || version == 3 ? 4 : 0);
    mTimer = version >= 5 ? mTimer : 0;
    mInPlay.TruncateArray(0);
    const u32 count = version >= 2 ? CheckStreamCount(stream, inPlay, sizeof(EntityId)) : 0;
    for (u32 i = 0; i < count; ++i)
    {
        mInPlay.GrowAndAppend(ReadStreamU32(stream));
    }
}

void SpawnController::Read(Stream &stream)
{
    u32 version = 0;
    if (stream.PeekWord() >= kFirstGameVersion)
    {
        version = ReadStreamU32(stream);
    }
    mWaiting.ClearBuffer();
    ReadPlainRecord(stream);
    const auto hasWord = [version](u32 since) { return version >= since; };
    mGuidanceNode = hasWord(1001) ? ReadStreamU32(stream) : kNoEntity;
    mSquad = hasWord(1002) ? ReadStreamU32(stream) : kNoEntity;
    mLimits[1] = {};
    if (hasWord(1003))
    {
        mLimits[1].mMaxInPlay = ReadStreamValue<i32>(stream);
        mLimits[1].mMaxToSpawn = ReadStreamValue<i32>(stream);
    }
    mLimits[1].mSpawnsPerStep = hasWord(1004) ? ReadStreamValue<i32>(stream) : 1;
    mStoredBytes[0] = hasWord(1004) ? ReadStreamU8(stream) : version == 1003;
    mMinimumGameDelay = hasWord(1005) ? ReadStreamF32(stream) : 0;
    mMaximumGameDelay = hasWord(1005) ? ReadStreamF32(stream) : 0;
    mGameTimer = hasWord(1005) ? ReadStreamF32(stream) : -100;
    if (mSpawnedTotal == 0 && mGameTimer == 0)
    {
        mGameTimer = -100;
    }
    mHasToldReady = hasWord(1010) && ReadStreamBool(stream);
    mStoredBytes[1] = hasWord(1006) ? ReadStreamU8(stream) : 0;
    mLimits[2] = mLimits[3] = {};
    if (hasWord(1007))
    {
        ReadLimits(stream, mLimits[2]);
        ReadLimits(stream, mLimits[3]);
    }
    mPlayerCount = hasWord(1008) ? std::clamp(ReadStreamValue<i32>(stream), -1, i32(kMostPlayers)) : -1;
    SkipStreamBytes(stream, hasWord(1009) ? 1 : 0); // whether it is spent, which the counts say too
    mLinkedActor = hasWord(1011) ? ReadStreamU32(stream) : kNoEntity;
    for (u32 left = hasWord(kVersionWithRequests) ? ReadStreamCount(stream, 28) : 0; left > 0; --left)
    {
        SpawnRequest request;
        request.mTemplate.Read(stream);
        request.mPoint = ReadStreamU32(stream);
        request.mController = GetId();
        mWaiting.GrowAndAppend(request);
        SetUpdateListExcluded(false);
    }
}

void SpawnController::WritePlainRecord(Stream &stream) const
{
    WriteStreamU32(stream, kPlainVersion);
    Node::Write(stream);
    WriteLimits(stream, mLimits[0]);
    WriteStreamF32(stream, mMinimumDelay);
    WriteStreamF32(stream, mMaximumDelay);
    WriteStreamU32(stream, mTemplates.GetCount());
    for (const SpawnTemplate &each : mTemplates)
    {
        each.Write(stream);
    }
    WriteStreamU32(stream, mTemplateChooser.GetKind());
    WriteStreamU32(stream, mPoints.GetCount());
    for (const PointSlot &slot : mPoints)
    {
        WriteStreamU32(stream, slot.mPoint);
        WriteStreamF32(stream, slot.mWeight);
        WriteStreamF32(stream, slot.mWeight);
    }
    WriteStreamU32(stream, mPointChooser.GetKind());
    WriteStreamF32(stream, mMaximumDistance);
    WriteStreamF32(stream, mMinimumDistance);
    WriteStreamU32(stream, mControllerFlags);
    WriteStreamF32(stream, mTimer);
    WriteStreamU32(stream, mInPlay.GetCount());
    WriteStreamI32(stream, mSpawnedTotal);
    WriteStreamI32(stream, mRemovedTotal);
    WriteStreamBytes(stream, mInPlay.GetCount() * sizeof(EntityId), mInPlay.GetData());
}

void SpawnController::Write(Stream &stream) const
{
    WriteStreamU32(stream, mWaiting.IsEmpty() ? kGameVersion : kVersionWithRequests);
    WritePlainRecord(stream);
    WriteStreamU32(stream, mGuidanceNode);
    WriteStreamU32(stream, mSquad);
    WriteLimits(stream, mLimits[1]);
    WriteStreamU8(stream, mStoredBytes[0]);
    WriteStreamF32(stream, mMinimumGameDelay);
    WriteStreamF32(stream, mMaximumGameDelay);
    WriteStreamF32(stream, mGameTimer);
    WriteStreamBool(stream, mHasToldReady);
    WriteStreamU8(stream, mStoredBytes[1]);
    WriteLimits(stream, mLimits[2]);
    WriteLimits(stream, mLimits[3]);
    WriteStreamI32(stream, mPlayerCount);
    WriteStreamBool(stream, IsSpent());
    WriteStreamU32(stream, mLinkedActor);
    if (!mWaiting.IsEmpty())
    {
        WriteStreamU32(stream, mWaiting.GetCount());
        for (const SpawnRequest &request : mWaiting)
        {
            request.mTemplate.Write(stream);
            WriteStreamU32(stream, request.mPoint);
        }
    }
}
}
