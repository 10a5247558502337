// Characters in checkpoints.

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/player_spawn.h"
#include "game/objects/projectile.h"
#include "game/weapons/item.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 6;

/// Visits all saved flags, so that they are written and read in the same order.
template <class Visit>
static void VisitFlags(ActorFlags &flags, DownedState &downed, Visit &&visit)
{
    for (bool *flag : {&flags.mIsPlayerSide,
                       &flags.mAimsThroughSight,
                       &flags.mUsesBinoculars,
                       &flags.mIsTaken,
                       &flags.mHoldsDownedPose,
                       &flags.mIsHostSteered,
                       &flags.mIsDownAndOut,
                       &flags.mHasSecondAppearance,
                       &flags.mCarriesFlag,
                       &downed.mIsInLastStand,
                       &downed.mIsLying,
                       &downed.mLiesForGood,
                       &downed.mWasByHit,
                       &downed.mWasByRevive,
                       &downed.mIsFinishable,
                       &downed.mIsLastStandFinishable,
                       &downed.mWasRevivedByHit,
                       &downed.mIsAiInvulnerable,
                       &downed.mIsInvulnerable})
    {
        visit(*flag);
    }
}

void Actor::Write(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    GamePhysicalObject::Write(stream);
    WriteStreamI32(stream, static_cast<i32>(mType));
    WriteStreamI32(stream, static_cast<i32>(mPosture));
    ActorFlags flags = mFlags;
    DownedState downed = mDowned;
    VisitFlags(flags, downed, [&stream](bool flag) { WriteStreamBool(stream, flag); });
    WriteStreamU8(stream, mDowned.mCount);
    WriteStreamU8(stream, 0); // unused
    WriteStreamF32(stream, std::max(mDowned.mProtectionTime, mPlayer != kNoEntity ? kTimeToLookRound : 0));
    WriteStreamF32(stream, mDowned.mDownTimer);
    WriteStreamF32(stream, mDowned.mHealth);
    WriteStreamU32(stream, mPlayer);
    WriteStreamU32(stream, mSquad);
    WriteStreamU32(stream, mSpawner);
    WriteStreamU32(stream, mSpawnPoint);
    WriteStreamU32(stream, mAnchor);
    WriteStreamU32(stream, mGuidanceNode);
    WriteStreamU32(stream, mVehicle);
    WriteStreamU32(stream, mSeat);
    WriteStreamU32(stream, mRiding);
    WriteStreamU32(stream, mVoice);
    WriteStreamVector3(stream, mLookDirection);
    WriteStreamU8(stream, mFlags.mParts);
    WriteStreamBool(stream, mIsSearched);
    WriteFallenPose(stream, GetId());
    WriteStreamBytes(stream, sizeof(mNotes.mNumbers), mNotes.mNumbers);
    WriteStreamBytes(stream, sizeof(mNotes.mAmounts), mNotes.mAmounts);
    for (const bool flag : mNotes.mFlags)
    {
        WriteStreamBool(stream, flag);
    }
    const f32 healingTime = mHealthChange.mIsRunning ? mHealthChange.mDuration - mHealthChange.mElapsed : 0;
    WriteStreamF32(stream, GetHealthToCome());
    WriteStreamF32(stream, std::max(healingTime, 0.0f));
    // An object that he holds ready to throw, or on his back, isn't saved itself: it counts among his items again.
    const GenericProjectile *held = FindProjectileInHand(*this, kNoEntity);
    Item *item = held ? mItems.FindItem(kItemGroup, held->mBlueprintName) : nullptr;
    const u32 added = item ? item->AddCountReportAdded(1) : 0;
    mItems.WriteInventoryCategories(stream, false);
    if (added != 0)
    {
        item->RemoveCount(added);
    }
}

void Actor::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version == 0 || version > kVersion)
    {
        stream.Fail("a character of another version");
        return;
    }
    GamePhysicalObject::Read(stream);
    mType = static_cast<CharacterType>(ReadStreamI32(stream));
    const u32 posture = ReadStreamU32(stream);
    VisitFlags(mFlags, mDowned, [&stream](bool &flag) { flag = ReadStreamBool(stream); });
    mFlags.mIsTaken = false; // nobody holds anybody when a game is loaded
    mDowned.mCount = ReadStreamU8(stream);
    SkipStreamBytes(stream, 1); // unused
    mDowned.mProtectionTime = ReadStreamFiniteF32(stream);
    mDowned.mDownTimer = ReadStreamFiniteF32(stream);
    mDowned.mHealth = ReadStreamFiniteF32(stream);
    mPlayer = ReadStreamU32(stream);
    mSquad = ReadStreamU32(stream);
    mSpawner = ReadStreamU32(stream);
    mSpawnPoint = ReadStreamU32(stream);
    mAnchor = ReadStreamU32(stream);
    mGuidanceNode = ReadStreamU32(stream);
    mVehicle = ReadStreamU32(stream);
    mSeat = ReadStreamU32(stream);
    mRiding = ReadStreamU32(stream) & RidesAnywhere;
    mVoice = ReadStreamU32(stream);
    mLookDirection = ReadVector3(stream);
    if (!IsReadingSavedState())
    {
        mLookDirection = GetOrientation().GetForward(); // until its AI looks elsewhere
    }
    mFlags.mParts = version >= 2 ? ReadStreamU8(stream) : 0;
    mIsSearched = version >= 3 && ReadStreamBool(stream);
    if (version >= 4)
    {
        ReadFallenPose(stream, GetId());
    }
    if (version >= 5)
    {
        ReadStreamBytes(stream, sizeof(mNotes.mNumbers), mNotes.mNumbers);
        ReadStreamBytes(stream, sizeof(mNotes.mAmounts), mNotes.mAmounts);
        for (bool &flag : mNotes.mFlags)
        {
            flag = ReadStreamBool(stream);
        }
    }
    if (version >= 6)
    {
        const f32 health = ReadStreamFiniteF32(stream);
        Heal(health, ReadStreamFiniteF32(stream));
    }
    if (posture > static_cast<u32>(Posture::Down))
    {
        stream.Fail("a character in no known posture");
    }
    if (stream.HasFailed() || !mItems.ReadInventoryCategories(stream, false))
    {
        return;
    }
    mPosture = static_cast<Posture>(posture);
    RebuildCollisionShape();
}
}
