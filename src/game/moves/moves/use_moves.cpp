#include "animation/clip_tags.h"
#include "entity/core/machine_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/body_probe.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/company_moves.h"
#include "game/objects/pickup.h"
#include "game/objects/turret.h"

namespace Kovra
{
// Attributes of move sets.
static constexpr NameHash kSearch = HashName("SearchCorpse"), kUseCrate = HashName("UseCrate");

static constexpr f32 kHalfway = 0.5f;

static void SetCurrentTurret(ActorClient &character, EntityId turret)
{
    character.mTurret = turret;
    if (Actor *entity = character.FindEntityHalf())
    {
        entity->mTurret = turret;
    }
}

/// Two players have reached for the gun at once. The host decides who has it, so this machine's player lets go.
static void LetGoFor(const ActorClient &gunner, const TurretClient &turret)
{
    const ActorClient *other = FindActorClient(turret.GetOperator());
    if (other && other->IsControlledByPlayer() && !gunner.IsSimulatedHere() && !IsHost() && other->GetMoveManager())
    {
        other->GetMoveManager()->AbortCurrentMove();
    }
}

/// Fails if somebody else already has the gun.
bool MountMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kAligned = 0.3f; // part of the clip
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &gunner = GetCharacter();
    TurretClient *turret = view ? FindTurretClient(request.mPartner) : nullptr;
    mTurret = kNoEntity;
    if (turret && turret->GetOperator() != kNoEntity)
    {
        LetGoFor(gunner, *turret);
    }
    if (!turret || turret->GetOperator() != kNoEntity || gunner.mTurret != kNoEntity || gunner.mCarriesBody)
    {
        return false;
    }
    SetMoveAnimation(turret->GetMountClip());
    if (mAnimation.mClip == 0 && !FindMoveAnimation(MoveClip::kMount))
    {
        return false;
    }
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    const f32 duration = kAligned * mAnimation.GetDuration();
    mPosition.Aim(turret->GetGunnerPlace(turret->GetHomeRotation().GetForward()), duration, PathKind::Straight);
    mOrientation.Aim(QuaternionFromMatrix3(turret->GetHomeRotation()), duration, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    if (!GameMove::Begin(view))
    {
        return false;
    }
    gunner.SetCharacterPosture(Posture::Stand, true);
    gunner.HolsterWeapon();
    mTurret = gunner.mPendingTurret = request.mPartner;
    turret->SetTurretOperator(gunner.GetId());
    return true;
}

Move *MountMove::Update()
{
    ActorClient &gunner = GetCharacter();
    if (mAnimation.GetProgress() > kHalfway && gunner.mTurret == kNoEntity && FindTurretClient(mTurret))
    {
        SetCurrentTurret(gunner, mTurret);
        gunner.mPendingTurret = kNoEntity;
    }
    return GameMove::Update();
}

/// Releases a gun that he was about to take or to leave.
static void LetGo(ActorClient &gunner, EntityId &gun)
{
    if (gun == kNoEntity)
    {
        return;
    }
    if (TurretClient *turret = FindTurretClient(gun); turret && turret->GetOperator() == gunner.GetId())
    {
        turret->SetTurretOperator(kNoEntity);
    }
    gun = kNoEntity;
    gunner.LeaveTurret();
}

void MountMove::End()
{
    GameMove::End();
    LetGo(GetCharacter(), mTurret);
}

/// From now on his look is limited to where the gun can point.
void MountMove::Finish()
{
    ActorClient &gunner = GetCharacter();
    GameMove::Finish();
    if (const TurretClient *turret = FindTurretClient(mTurret))
    {
        SetCurrentTurret(gunner, mTurret);
        gunner.mPendingTurret = kNoEntity;
        gunner.SetLookLimits(2, 4);
        gunner.mLookLimits = {turret->GetHomeRotation().GetForward(), turret->GetYawLimit()};
    }
    mTurret = kNoEntity;
}

bool DismountMove::Begin(const MoveRequestView &view)
{
    ActorClient &gunner = GetCharacter();
    const TurretClient *turret = FindTurretClient(gunner.mTurret);
    SetMoveAnimation(turret ? turret->GetDismountClip() : 0);
    mTurret = kNoEntity;
    if (mAnimation.mClip == 0 && !FindMoveAnimation(MoveClip::kDismount))
    {
        return false;
    }
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    mPosition.Aim(gunner.GetPosition(), 0, PathKind::Straight);
    if (turret && turret->GetAttachParent() != kNoEntity)
    {
        // On a lorry he steps back between its benches.
        mPosition.Aim(turret->GetGunnerPlace(turret->GetHomeRotation().GetForward()),
                      kHalfway * mAnimation.GetDuration(),
                      PathKind::Straight);
    }
    AttachMovePositionTarget();
    mTurret = gunner.mTurret;
    return GameMove::Begin(view);
}

Move *DismountMove::Update()
{
    ActorClient &gunner = GetCharacter();
    if (mAnimation.GetProgress() > kHalfway && gunner.mTurret != kNoEntity)
    {
        gunner.mPendingTurret = gunner.mTurret;
        SetCurrentTurret(gunner, kNoEntity);
        gunner.SetLookLimits(2, 0);
    }
    return GameMove::Update();
}

void DismountMove::End()
{
    GameMove::End();
    LetGo(GetCharacter(), mTurret);
}

void DismountMove::Finish()
{
    GameMove::Finish();
    LetGo(GetCharacter(), mTurret);
}

/// Turns the legs with the gun.
bool TurretTurnMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &gunner = GetCharacter();
    if (!view || request.mAnimation == 0 || !gunner.GetAnimationController())
    {
        return false;
    }
    SetMoveAnimation(request.mAnimation);
    SetMoveAnimationBlend(0.1f, 0.1f, true);
    const f32 duration = 0.2f * mAnimation.GetDuration();
    mPosition.Aim(gunner.GetPosition(), duration, PathKind::AddsClip);
    mOrientation.Aim(QuaternionFromMatrix3(gunner.GetOrientation()), duration, PathKind::AddsClip);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

bool SearchCorpseMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    if (!view || GetCharacter().mCarriesBody || GetCharacter().mTurret != kNoEntity || !FindMoveAnimation(kSearch))
    {
        return false;
    }
    mCorpse = request.mPartner;
    mHasSearched = false;
    SetMoveAnimationBlend(0.3f, 0.2f, true);
    if (!(request.mDirection == Vector3()))
    {
        constexpr f32 kTurnTime = 0.3f; // seconds
        mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(request.mDirection)), kTurnTime, PathKind::Straight);
        AttachMoveOrientationTarget();
    }
    GetCharacter().HolsterWeapon();
    return GameMove::Begin(view);
}

Move *SearchCorpseMove::Update()
{
    if (const ActorClient *corpse = FindActorClient(mCorpse); corpse && corpse->GetRagdoll())
    {
        corpse->GetRagdoll()->Disturb();
    }
    if (!mHasSearched && mAnimation.GetTags() & ClipTag::ActionCounts)
    {
        mHasSearched = true;
        LootCorpse(GetCharacter(), mCorpse);
    }
    return GameMove::Update();
}

bool UseCrateMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kTurnTime = 0.75f; // seconds
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    if (!view || GetCharacter().mCarriesBody || GetCharacter().mTurret != kNoEntity || !FindMoveAnimation(kUseCrate))
    {
        return false;
    }
    mCrate = request.mPartner;
    mHasTaken = false;
    SetMoveAnimationBlend(0.3f, 0.2f, true);
    mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(request.mDirection)), kTurnTime, PathKind::Straight);
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

Move *UseCrateMove::Update()
{
    if (!mHasTaken && mAnimation.GetTags() & ClipTag::ActionCounts)
    {
        mHasTaken = true;
        UseRefill(GetCharacter(), mCrate);
    }
    return GameMove::Update();
}
}
