// Characters in checkpoints.

#include "core/streams/record_fields.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/player_spawn.h"
#include "game/objects/projectile.h"
#include "game/weapons/item.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 7;

static void TransferFlags(RecordFields &fields, const ActorFlags &flags, const DownedState &downed)
{
    fields(flags.mIsPlayerSide, flags.mAimsThroughSight, flags.mUsesBinoculars, flags.mIsTaken);
    fields(flags.mHoldsDownedPose, flags.mIsHostSteered, flags.mIsDownAndOut, flags.mHasSecondAppearance);
    fields(flags.mCarriesFlag, downed.mIsInLastStand, downed.mIsLying, downed.mLiesForGood, downed.mWasByHit);
    fields(downed.mWasByRevive, downed.mIsFinishable, downed.mIsLastStandFinishable, downed.mWasRevivedByHit);
    fields(downed.mIsAiInvulnerable, downed.mIsInvulnerable);
    fields.Set(flags.mIsTaken, false); // nobody holds anybody when a game is loaded
}

static void WriteInventory(RecordFields &fields, const Actor &actor, const ItemHolder &items)
{
    // An object that he holds ready to throw, or on his back, isn't saved itself: it counts among his items again.
    const GenericProjectile *held = FindProjectileInHand(actor, kNoEntity);
    Item *item = held ? items.FindItem(kItemGroup, held->mBlueprintName) : nullptr;
    const u32 added = item ? item->AddCountReportAdded(1) : 0;
    fields(items);
    if (added != 0)
    {
        item->RemoveCount(added);
    }
}

void Actor::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    if (version == 0)
    {
        return fields.Fail("a character of another version");
    }
    GamePhysicalObject::TransferFields(fields);
    fields(mType);
    Posture posture = mPosture;
    fields.UpTo(Posture::Down, posture);
    TransferFlags(fields, mFlags, mDowned);
    fields(mDowned.mCount);
    fields.Unused(1);
    const f32 protection = std::max(mDowned.mProtectionTime, mPlayer != kNoEntity ? kTimeToLookRound : 0);
    fields.Set(mDowned.mProtectionTime, fields.Value(protection));
    fields(mDowned.mDownTimer, mDowned.mHealth);
    fields(mPlayer, mSquad, mSpawner, mSpawnPoint, mAnchor, mGuidanceNode, mVehicle, mSeat, mRiding, mVoice);
    fields.Set(mRiding, mRiding & RidesAnywhere);
    fields(mLookDirection);
    if (!IsReadingSavedState())
    {
        fields.Set(mLookDirection, GetOrientation().GetForward()); // until its AI looks elsewhere
    }
    fields.If(version >= 2, mFlags.mParts);
    fields.If(version >= 3, mIsSearched);
    if (version >= 4)
    {
        fields.IsReading() ? ReadFallenPose(fields.GetStream(), GetId()) : WriteFallenPose(fields.GetStream(), GetId());
    }
    fields.If(version >= 5, mNotes.mNumbers, mNotes.mAmounts, mNotes.mFlags);
    if (version >= 6)
    {
        const f32 timeLeft = mHealthChange.mIsRunning ? mHealthChange.mDuration - mHealthChange.mElapsed : 0;
        const f32 health = fields.Value(GetHealthToCome());
        const f32 time = fields.Value(std::max(timeLeft, 0.0f));
        if (fields.IsReading())
        {
            fields.Edit(*this).Heal(health, time);
        }
    }
    fields.If(version >= 7, mFlags.mIsSpawnerReady, mFlags.mIsSpawnerFull, mFlags.mKeepsToAnchor);
    if (!fields.IsReading())
    {
        return WriteInventory(fields, *this, mItems);
    }
    fields(mItems);
    if (!fields.HasFailed())
    {
        Actor &actor = fields.Edit(*this);
        actor.mPosture = posture;
        actor.RebuildCollisionShape();
    }
}
}
