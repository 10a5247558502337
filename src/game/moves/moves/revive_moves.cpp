#include "animation/character/clip_names.h"
#include "animation/clip_tags.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/company_moves.h"
#include "game/weapons/item.h"
#include "resources/blueprints/blueprint_queries.h"

namespace Kovra
{
bool ToIncapacitatedMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &character = GetCharacter();
    const Posture before = character.IsDowned() ? character.GetPreviousPosture() : character.GetPosture();
    const NameHash attribute = request.mAnimation          ? request.mAnimation
                               : before == Posture::Crouch ? MoveClip::kDownFromCrouch
                               : before == Posture::Prone  ? MoveClip::kDownFromProne
                                                           : MoveClip::kDownFromStand;
    if (!FindMoveAnimation(attribute))
    {
        return false;
    }
    SetMoveAnimationBlend(0.3f, character.mFlags.mIsAiDriven ? 0.3f : 0.1f, true);
    if (!(request.mPosition == Vector3()))
    {
        mPosition.Aim(request.mPosition, mAnimation.GetDuration(), PathKind::FollowsClip);
        AttachMovePositionTarget();
    }
    if (character.mFlags.mIsAiDriven)
    {
        character.SetCharacterPosture(Posture::Down, true);
    }
    character.mTurret != kNoEntity ? character.LeaveTurret() : character.HolsterWeapon();
    return GameMove::Begin(view);
}

bool ToPlayerIncapacitatedMove::CanAutoStart()
{
    const ActorClient &character = GetCharacter();
    return character.IsAlive() && character.IsDowned() && !character.mFlags.mIsAiDriven;
}

bool ToPlayerIncapacitatedMove::Begin(const MoveRequestView &view)
{
    SetMoveAnimationBlend(0.1f, 0.3f, true);
    return FindMoveAnimation(MoveClip::kDown) && GameMove::Begin(view);
}

void ToPlayerIncapacitatedMove::ApplyOwnerStance(u32 tags)
{
    constexpr u32 kPistol = 1;
    ActorClient &character = GetCharacter();
    const bool isTime = tags & ClipTag::ThingToHand && character.mItems.HasAuthority();
    const Item *pistol = isTime ? character.GetInventoryWeapon(kPistol) : nullptr;
    if (pistol && pistol == character.GetCurrentWeapon())
    {
        character.DrawWeapon(false);
    }
    else if (pistol)
    {
        UseInventoryItem(*character.mItems.FindInventoryCategory(kWeaponGroup), pistol->GetId());
    }
}

/// Other machines know who helps from the downed character's state.
static bool IsHelpingSomebody(const ActorClient &helper)
{
    for (const ActorClient *other : GetActorClients())
    {
        if (other->mReviver == helper.GetId())
        {
            return true;
        }
    }
    return false;
}

bool ReviveMove::IsGoingOn() const
{
    const ActorClient &character = GetCharacter();
    return character.IsSimulatedHere() ? character.mIsReviving && !character.mIsReviveComplete
                                       : character.mFlags.mIsPlayers && IsHelpingSomebody(character);
}

/// Returns true for a moment after the start: other machines hear of that before they hear whom he helps.
bool ReviveMove::IsNewsUnderWay() const
{
    constexpr f32 kLag = 0.6f; // seconds
    return !GetCharacter().IsSimulatedHere() && gFrameTimer.mScaledTime - mBeginTime < kLag;
}

bool ReviveMove::CanAutoStart()
{
    return GetCharacter().IsAlive() && IsGoingOn();
}

/// The first of the two moves kneels down, the second one loops until the friend is up.
bool ReviveMove::Begin(const MoveRequestView &view)
{
    const bool isLoop = GetId() != MoveId::kResuscitationStart;
    if (!FindMoveAnimation(isLoop ? MoveClip::kRevive : MoveClip::kReviveStart))
    {
        return false;
    }
    mIsHolding = isLoop;
    SetMoveAnimationBlend(isLoop ? 0.1f : 0.2f, 0, true);
    GetCharacter().HolsterWeapon();
    mBeginTime = isLoop ? mBeginTime : gFrameTimer.mScaledTime;
    return GameMove::Begin(view);
}

bool ReviveMove::IsFinished()
{
    const bool isGoingOn = IsGoingOn() || IsNewsUnderWay();
    mIsHolding = mIsHolding && isGoingOn;
    return !isGoingOn || GameMove::IsFinished();
}

bool ReviveEndMove::CanAutoStart()
{
    return GetCharacter().IsAlive() && GetCharacter().mIsReviveComplete;
}

bool ReviveEndMove::Begin(const MoveRequestView &view)
{
    if (!FindMoveAnimation(MoveClip::kReviveEnd))
    {
        return false;
    }
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    GetCharacter().mIsReviveComplete = false;
    return GameMove::Begin(view);
}

static NameHash ChooseRisingClip(const Blueprint *set, const ResurrectMoveRequest &request)
{
    const NameHash list = !request.mFirstFlag   ? CommonClips::kRisings[0]
                          : request.mSecondFlag ? CommonClips::kRisings[1]
                                                : CommonClips::kRisings[2];
    const u32 count = CountIndexedBlueprintAttributes(set, list, 2);
    const u32 chosen = count > 0 ? static_cast<u32>(RandomIntInRange(0, static_cast<i32>(count) - 1)) : 0;
    NameHash clip = 0;
    EnumerateIndexedAttributes(set,
                               list,
                               2,
                               [&](u32 position, NameHash, const AttributeValue &value)
                               {
                                   clip = position == chosen ? value.mHash : clip;
                                   return position != chosen;
                               });
    return clip;
}

bool ResurrectMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kAligned = 0.3f; // part of the clip
    const auto request = ReadMoveRequest<ResurrectMoveRequest>(view);
    ActorClient &character = GetCharacter();
    mIsRising = mIsRestored = false;
    const NameHash clip = view ? ChooseRisingClip(FindBlueprint(kClipSetCategory, request.mAnimationSet), request) : 0;
    if (clip == 0 || character.mCarrier != kNoEntity)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(character.IsRagdoll() ? 0 : 0.2f, 0.1f, true);
    mDirection = Normalised({request.mDirection.x, 0, request.mDirection.z});
    const Matrix3 orientation = MatrixFromDirection(request.mDirection);
    if (character.IsRagdoll())
    {
        character.LeaveRagdoll(request.mPosition, orientation);
    }
    const f32 duration = kAligned * mAnimation.GetDuration();
    mPosition.Aim(request.mPosition, duration, PathKind::Straight);
    mOrientation.Aim(QuaternionFromMatrix3(orientation), duration, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    if (character.mFlags.mIsAiDriven)
    {
        character.ResetRecoveryState();
        character.SetCharacterPosture(Posture::Stand, true);
        character.mRisingTime = gFrameTimer.mGameClock;
    }
    mIsRising = true;
    return GameMove::Begin(view);
}

Move *ResurrectMove::Update()
{
    if (!mIsRestored && GetCharacter().IsAlive() && mAnimation.GetProgress() > mAnimation.mBlendTime)
    {
        mIsRestored = true;
        GetCharacter().MarkRevived();
    }
    return GameMove::Update();
}

void ResurrectMove::End()
{
    GameMove::End();
    if (mIsRising)
    {
        mIsRising = false;
        GetCharacter().FinishResurrection(mDirection);
    }
}

void ResurrectMove::Finish()
{
    GameMove::Finish();
    if (mIsRising)
    {
        mIsRising = false;
        GetCharacter().FinishResurrection(mDirection);
    }
}
}
