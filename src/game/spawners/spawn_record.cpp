// How a spawn controller is stored: in a level, and half spent in a checkpoint.

#include "core/streams/record_fields.h"
#include "entity/core/entity_record.h"
#include "game/spawners/spawn_controller.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kPlainVersion = 6;
static constexpr u32 kGameVersion = 1011;
static constexpr u32 kVersionWithRequests = 1012; // only written while requests wait

static void TransferFields(RecordFields &fields, const SpawnLimits &limits)
{
    fields(limits.mMaxInPlay, limits.mMaxToSpawn, limits.mSpawnsPerStep);
}

void SpawnController::TransferPlainFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kPlainVersion);
    Node::TransferFields(fields);
    if (version > kPlainVersion)
    {
        return fields.Fail("a spawn controller is of a newer version");
    }
    fields(mLimits[0], mMinimumDelay, mMaximumDelay);
    fields.Set(mMinimumDelay, std::min(std::max(mMinimumDelay, 0.0f), mMaximumDelay));
    fields.Set(mMaximumDelay, std::min(std::max(mMaximumDelay, mMinimumDelay), 1e30f));
    fields.List(mTemplates,
                [&](const SpawnTemplate &each)
                { version >= 3 ? fields(each) : fields(each.mBlueprintName, each.mBlueprintCategory, each.mWeight); });
    const u32 kind = fields.Value(mTemplateChooser.GetKind());
    fields.List(mPoints,
                [&](const PointSlot &slot)
                {
                    fields(slot.mPoint, slot.mWeight);
                    fields.Value(slot.mWeight); // at that moment
                });
    const u32 pointKind = fields.Value(mPointChooser.GetKind());
    fields(mMaximumDistance, mMinimumDistance, mControllerFlags, mTimer);
    TransferPopulation(fields, version);
    if (fields.IsReading())
    {
        SpawnController &controller = fields.Edit(*this);
        controller.mTemplateChooser.SetKind(kind);
        controller.mTemplateChooser.SetTurn(mSpawnedTotal);
        controller.mPointChooser.SetKind(pointKind);
        controller.SetUpdateListExcluded((mControllerFlags & OnlyOnRequest) != 0);
    }
}

void SpawnController::TransferPopulation(RecordFields &fields, u32 version) const
{
    const u32 inPlay = version >= 1 ? fields.Value(mInPlay.GetCount()) : 0;
    fields.If(version >= 1, mSpawnedTotal);
    fields.If(version >= 6, mRemovedTotal);
    fields.Unused(version == 2 || version == 3 ? 4 : 0);
    fields.Set(mTimer, version >= 5 ? mTimer : 0);
    fields.Elements(version >= 2 ? inPlay : 0, mInPlay);
}

void SpawnController::TransferFields(RecordFields &fields) const
{
    const bool isOfGame = !fields.IsReading() || fields.GetStream().PeekWord() >= kFirstGameVersion;
    const u32 version = isOfGame ? fields.Value(mWaiting.IsEmpty() ? kGameVersion : kVersionWithRequests) : 0;
    TransferPlainFields(fields);
    fields.If(version >= 1001, mGuidanceNode);
    fields.If(version >= 1002, mSquad);
    fields.If(version >= 1003, mLimits[1].mMaxInPlay, mLimits[1].mMaxToSpawn);
    version >= 1004 ? fields(mLimits[1].mSpawnsPerStep) : fields.Set(mLimits[1].mSpawnsPerStep, 1);
    version >= 1004 ? fields(mStoredBytes[0]) : fields.Set(mStoredBytes[0], version == 1003);
    fields.If(version >= 1005, mMinimumGameDelay, mMaximumGameDelay, mGameTimer);
    fields.Set(mGameTimer, mSpawnedTotal == 0 && mGameTimer == 0 ? -100 : mGameTimer);
    fields.If(version >= 1010, mHasToldReady);
    fields.If(version >= 1006, mStoredBytes[1]);
    fields.If(version >= 1007, mLimits[2], mLimits[3]);
    fields.If(version >= 1008, mPlayerCount);
    fields.Set(mPlayerCount, std::clamp(mPlayerCount, -1, i32(kMostPlayers)));
    if (version >= 1009)
    {
        fields.Value(IsSpent()); // which the counts say too
    }
    fields.If(version >= 1011, mLinkedActor);
    const u32 waiting = version >= kVersionWithRequests ? fields.Value(mWaiting.GetCount()) : 0;
    fields.Elements(waiting,
                    mWaiting,
                    [&](const SpawnRequest &request)
                    {
                        fields(request.mTemplate, request.mPoint);
                        fields.Set(request.mController, GetId());
                    });
    if (fields.IsReading() && !mWaiting.IsEmpty())
    {
        fields.Edit(*this).SetUpdateListExcluded(false);
    }
}
}
