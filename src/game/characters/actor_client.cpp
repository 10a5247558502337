#include "game/characters/actor_client.h"

#include "animation/animation_template.h"
#include "animation/character/animation_controller.h"
#include "animation/frame_clock.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/random.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_state.h"
#include "game/characters/body_shapes.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/characters.h"
#include "game/characters/exertion_meter.h"
#include "game/characters/player_hearing.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/moves/framework/body_links.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/lying_down.h"
#include "game/moves/moves.h"
#include "game/moves/moves/vehicle_moves.h"
#include "game/moves/player/player_object.h"
#include "game/objects/impacts.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_types.h"
#include "game/weapons/scope_glint.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "physics/ragdoll_slots.h"
#include "play/game_settings.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<ActorClient> sClients{64};

const ClassInstanceTable<ActorClient> &GetActorClients()
{
    return sClients;
}

ActorClient *FindActorClient(EntityId id)
{
    return sClients.FindClassInstance(id);
}

ActorClient::ActorClient(EntityId id)
    : PhysicalObjectClient(kActorClass, id), mItems(id, this), mSpawnTime(gFrameTimer.mGameClock)
{
    mFlags.mIsAiDriven = true;
    sClients.AddClassInstance(*this);
}

ActorClient::~ActorClient()
{
    EndLocalControl();
    DestroyAnimation();
    mItems.ForgetClient();
    sClients.RemoveClassInstance(*this);
}

void ActorClient::Shutdown()
{
    EndLocalControl();
    DestroyAnimation();
    mItems.RemoveAll();
    PhysicalObjectClient::Shutdown();
}

// Identity

Actor *ActorClient::FindEntityHalf() const
{
    return FindActor(GetId());
}

i32 ActorClient::GetActorTeam() const
{
    const PlayerInfoRecord *record = FindPlayerRecord(mPlayer);
    return record ? record->mTeamSlot : kNoTeam;
}

bool ActorClient::IsSimulatedHere() const
{
    return mFlags.mIsPlayerControlled || (mPlayer == kNoEntity && FindEntityHalf());
}

/// Returns true if it is an enemy of this machine's player.
bool ActorClient::IsHostile() const
{
    if (!IsAdversarialGame())
    {
        return mFlags.mIsAiDriven;
    }
    const PlayerObjectBase *player = GetLocalPlayerObject();
    return player && AreRivals(player->GetId(), mPlayer);
}

void ActorClient::SetHealth(f32 health)
{
    mHealth = std::clamp(health, 0.0f, mMaximumHealth);
    if (Actor *entity = FindEntityHalf())
    {
        entity->SetHealth(mHealth);
    }
}

void ActorClient::ApplyBlueprint(const Blueprint &blueprint)
{
    PhysicalObjectClient::ApplyBlueprint(blueprint);
    mMaximumHealth = GetBlueprintFloat(&blueprint, ActorAttribute::kMaximumHealth, mMaximumHealth);
}

void ActorClient::ReadSpawnData(Stream &stream, f32 time)
{
    PhysicalObjectClient::ReadSpawnData(stream, time);
    if (GetModel()) // the character may die before anything else places its model, and would lie elsewhere
    {
        GetModel()->SetModelTransform(GetPosition(), GetOrientation());
    }
    mType = static_cast<CharacterType>(ReadStreamI32(stream));
    const u32 posture = ReadStreamU32(stream);
    const EntityId player = ReadStreamU32(stream);
    const f32 maximumHealth = ReadStreamF32(stream);
    const bool carriesFlag = ReadStreamBool(stream);
    const bool isSecond = ReadStreamBool(stream);
    mPlacings = ReadStreamU32(stream);
    if (stream.HasFailed())
    {
        return;
    }
    mPlayer = player;
    SetCarriesFlag(carriesFlag);
    SetSecondAppearance(isSecond);
    mMaximumHealth = maximumHealth;
    mPosture = mPreviousPosture = static_cast<Posture>(posture & 3);
    mLookDirection = GetOrientation().GetForward();
    mFlags.mIsPlayers = player != kNoEntity;
    mFlags.mIsAiDriven = !mFlags.mIsPlayers;
    mFlags.mIsRagdollProtected = mFlags.mIsPlayers; // his camera and his respawn need it
    RecordFields fields(stream, true);
    mItems.TransferFields(fields, true);
    if (stream.HasFailed())
    {
        return;
    }
    ReadFallenPose(stream, GetId());
    CreateMoves();
    const PlayerObjectBase *local = GetLocalPlayerObject();
    if (local && player == local->GetId())
    {
        BeginLocalControl(player);
    }
    mItems.SetAuthority(IsSimulatedHere());
    if (RunsEntities())
    {
        return;
    }
    // The entity half has its body on the host. Here this machine's player walks with one; others drag theirs along.
    const Vector3 position = GetPosition();
    const Matrix3 orientation = GetOrientation();
    if (PhysicsComponent *body =
            CreateCharacterBody(IsSimulatedHere() ? BodyKind::FrameMoved : BodyKind::OwnerMoved, mPosture))
    {
        SetClientBody(body);
        body->SetPhysicsBodyOrientation(orientation);
        body->SetPhysicsBodyPosition(position);
    }
    if (!IsAlive() && mAnimationController)
    {
        BeginDeath(nullptr); // he would stand there until his next state arrives
    }
}

void ActorClient::BeginLocalControl(EntityId player)
{
    PhysicalObjectClient::BeginLocalControl(player);
    mFlags.mIsPlayerControlled = true;
    ReleaseIdleRagdolls(!IsMultiplayerGame()); // he respawns, and doesn't see them disappear
    mItems.SetAuthority(true);
    if (!mExertion)
    {
        mExertion = new (std::nothrow) ExertionMeter(*this);
    }
    GiveToLocalPlayer(*this);
}

void ActorClient::EndLocalControl()
{
    if (!mFlags.mIsPlayerControlled)
    {
        return;
    }
    TakeFromLocalPlayer(*this);
    ResetPlayerHearing();
    delete mExertion;
    mExertion = nullptr;
    mFlags.mIsPlayerControlled = false;
    mItems.SetAuthority(false);
    PhysicalObjectClient::EndLocalControl();
}

bool ActorClient::CreateMoves()
{
    if (!mMoveManager)
    {
        mMoveManager = CreateCharacterMoves(*this);
    }
    return mMoveManager != nullptr;
}

// Posture, stance, speed

/// Changes the body's shape as well, and tells the entity half: no message carries an AI's moves.
void ActorClient::SetCharacterPosture(Posture posture, bool immediate)
{
    if (posture == mPosture || posture == Posture::None)
    {
        return;
    }
    mPreviousPosture = mPosture;
    mPosture = posture;
    if (Actor *entity = FindEntityHalf())
    {
        entity->SetActorConditionState(posture);
    }
    else if (PhysicsComponent *body = GetPhysicsComponent())
    {
        body->SetPhysicsComponentShapeFromBox(&GetBodyShape(posture));
    }
    if (immediate)
    {
        return;
    }
    constexpr f32 kPostureWait = 0.15f;
    mPostureWait = kPostureWait;
    const NameHash move = posture == Posture::Crouch  ? MoveId::kToCrouch
                          : posture == Posture::Prone ? MoveId::kToProne
                          : posture == Posture::Stand ? HashName("Dravik2_Move_ToStand")
                                                      : 0;
    if (move != 0 && mLocomotion)
    {
        mLocomotion->CommitPosture(posture);
    }
    else if (move != 0 && mMoveManager)
    {
        RequestMove(GetId(), move);
    }
}

/// Remembers his weapon, because he lies there with his pistol. Skips binoculars: he would put them away at once.
void ActorClient::NoteWeaponBeforeFall()
{
    const InventoryCategory *weapons = mItems.FindInventoryCategory(kWeaponGroup);
    const Item *weapon = GetCurrentWeapon();
    if (weapon && weapon->mItemType == ItemType::kBinoculars)
    {
        weapon = weapons->GetPreviousItem();
    }
    mWeaponBeforeFall = weapon ? weapon->GetId() : 0;
}

void ActorClient::FollowPosture(Posture posture)
{
    const bool falls = posture == Posture::Down && mPosture != Posture::Down && IsAlive();
    const bool rises = posture != Posture::Down && mPosture == Posture::Down && IsAlive();
    if (ActorClient *helper = rises ? FindActorClient(mReviver) : nullptr; helper && helper->mIsReviving)
    {
        helper->mIsReviveComplete = true;
    }
    SetCharacterPosture(posture, true);
    if (InventoryCategory *weapons = mItems.FindInventoryCategory(kWeaponGroup);
        weapons && rises && mFlags.mIsPlayerControlled)
    {
        UseInventoryItem(*weapons, mWeaponBeforeFall);
    }
    if (falls)
    {
        NoteWeaponBeforeFall();
        SetCharacterStance(Stance::None); // he leaves his cover
        FallDown(*this);
    }
}

Posture ActorClient::GetPostureWithItem() const
{
    const Item *item = GetSelectedItem();
    const Posture wanted = item ? item->GetPostureOverride() : Posture::None;
    return wanted != Posture::None ? wanted : mPosture;
}

/// Returns null if no move runs.
static GameMove *GetMove(const ActorClient &character)
{
    const MoveManager *moves = character.GetMoveManager();
    return moves ? static_cast<const GameMoveManager *>(moves)->GetCurrentGameMove() : nullptr;
}

Stance ActorClient::GetCharacterStance(bool ignoreMove) const
{
    const GameMove *move = ignoreMove ? nullptr : GetMove(*this);
    return move ? move->GetStance() : mStance;
}

void ActorClient::SetCharacterStance(Stance stance)
{
    constexpr NameHash kCoverTaken = HashName("CoverTaken"), kCoverLeft = HashName("CoverLeft"); // for triggers
    if (stance == mStance)
    {
        return;
    }
    if (mPlayerController && (stance == Stance::None || mStance == Stance::None))
    {
        FireActionTriggers(stance == Stance::None ? kCoverLeft : kCoverTaken);
    }
    if (stance == Stance::InCover && !IsCrouched())
    {
        SetCharacterPosture(Posture::Crouch, true);
    }
    mStance = stance;
}

void ActorClient::SetSpeedClass(SpeedClass speedClass)
{
    if (speedClass == mSpeedClass)
    {
        return;
    }
    const bool runs = speedClass >= SpeedClass::Medium;
    if (runs != (mSpeedClass >= SpeedClass::Medium))
    {
        RequestCharacterLoopSound(runs ? BreathSounds::Runs : BreathSounds::Rests);
    }
    mSpeedClass = speedClass;
}

void ActorClient::SetLookLimits(u32 slot, i32 value)
{
    if (slot < 3)
    {
        mStateValues[slot] = value;
    }
}

i32 ActorClient::GetLookLimits() const
{
    const i32 *found = std::find_if(mStateValues, mStateValues + 3, [](i32 value) { return value != 0; });
    return found != mStateValues + 3 ? *found : 0;
}

// The running move

bool ActorClient::IsInMove() const
{
    return GetMove(*this) != nullptr;
}

bool ActorClient::IsPlacedByMove() const
{
    const GameMove *move = GetMove(*this);
    return move && move->GetPositionMode() == PositionMode::Place;
}

bool ActorClient::IsMovedByMove() const
{
    const GameMove *move = GetMove(*this);
    return move && move->GetPositionMode() != PositionMode::Free;
}

bool ActorClient::IsCurrentMoveInterruptible() const
{
    const GameMove *move = GetMove(*this);
    return !move || move->IsInterruptible();
}

bool ActorClient::IsCurrentMoveFree() const
{
    const GameMove *move = GetMove(*this);
    return !move || move->IsFree();
}

MoveKind ActorClient::GetCurrentMoveKind() const
{
    const GameMove *move = GetMove(*this);
    return move ? move->GetKind() : MoveKind::Other;
}

bool ActorClient::GetMoveOverride(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    if (const GameMove *move = GetMove(*this))
    {
        return move->GetMoveDirection(outDirection, outSpeedClass);
    }
    if (mStance == Stance::EmergedOver)
    {
        outDirection = mCoverSlide;
        outSpeedClass = Length3(mCoverSlide) > 0 ? SpeedClass::Slow : SpeedClass::Idle;
        return true;
    }
    return false;
}

bool ActorClient::RequestFallMove()
{
    return mFlags.mIsPlayerControlled && !mFlags.mIsScripted && RequestMove(GetId(), MoveId::kFall);
}

// Directions

void ActorClient::SetLookDirection(const Vector3 &direction)
{
    Vector3 look = direction;
    if (NormaliseVector3(look) > 0)
    {
        mLookDirection = look;
    }
}

Vector3 ActorClient::GetAimDirection() const
{
    return mCamera ? mCamera->mLookDirection : mLookDirection;
}

Vector3 ActorClient::GetFacing() const
{
    return GetOrientation().GetForward();
}

// Items

bool ActorClient::IsWeaponGroupBusy() const
{
    const InventoryCategory *weapons = mItems.FindInventoryCategory(kWeaponGroup);
    if (!weapons)
    {
        return false;
    }
    const bool isSettled =
        weapons->GetSwitchState() == SwitchState::Empty || weapons->GetSwitchState() == SwitchState::Done;
    return !isSettled || weapons->mIsLocked ||
           std::any_of(weapons->GetItems().begin(),
                       weapons->GetItems().end(),
                       [](const Item *item)
                       { return item->GetState() == ItemState::Drawing || item->GetState() == ItemState::Stowing; });
}

bool ActorClient::IsUsingItem() const
{
    const Item *item = GetSelectedItem();
    return item && item->TestItemStateForAction(item->GetState(), false);
}

Item *ActorClient::GetWeaponInUse() const
{
    const PhysicalObjectClient *turret = mTurret != kNoEntity ? FindPhysicalObjectClient(mTurret) : nullptr;
    return turret && turret != this ? turret->GetCurrentWeapon() : GetCurrentWeapon();
}

void ActorClient::HolsterWeapon()
{
    if (Item *weapon = GetCurrentWeapon())
    {
        RequestItemDeactivate(*weapon, false);
        mHasPutWeaponAway = true;
    }
}

void ActorClient::TakeWeaponBack()
{
    const bool isPlaying = mAnimationController && mAnimationController->IsPlayingTemplate();
    const bool hasFreeHands =
        IsAlive() && !IsInMove() && !isPlaying && !IsDowned() && !mCarriesBody && mTurret == kNoEntity;
    if (mHasPutWeaponAway && hasFreeHands && IsCurrentWeaponPutAway())
    {
        DrawWeapon(false);
    }
    // A weapon that is still being put away can't be drawn yet.
    const Item *weapon = GetCurrentWeapon();
    mHasPutWeaponAway = mHasPutWeaponAway && weapon &&
                        (!hasFreeHands || weapon->HasPendingChange() || weapon->GetState() != ItemState::Ready);
}

void ActorClient::DrawWeapon(bool immediate)
{
    if (Item *weapon = GetCurrentWeapon())
    {
        RequestItemAction(*weapon, immediate);
    }
}

bool ActorClient::IsCurrentWeaponPutAway() const
{
    const Item *weapon = GetCurrentWeapon();
    return weapon && weapon->GetState() == ItemState::Stowed;
}

// Place, recovery, updates

const ActorClient *ActorClient::FindBearer() const
{
    const bool isHeld = mCarrier != kNoEntity && mBodyState != BodyState::None && mBodyState != BodyState::Grabbed;
    const ActorClient *bearer = isHeld ? FindActorClient(mCarrier) : nullptr;
    return bearer != this ? bearer : nullptr;
}

Vector3 ActorClient::GetPosition() const
{
    const ActorClient *bearer = FindBearer();
    const Vector3 place = bearer ? bearer->PhysicalObjectClient::GetPosition() : PhysicalObjectClient::GetPosition();
    const EntityId carrier = FindBodyCarrier((bearer ? bearer : this)->GetPhysicsComponent());
    const PhysicalObjectClient *below = carrier != kNoEntity ? FindPhysicalObjectClient(carrier) : nullptr;
    return below && below->IsDrivenObject() ? static_cast<const VehicleClient *>(below)->CarryOnSprings(place) : place;
}

Matrix3 ActorClient::GetOrientation() const
{
    const ActorClient *bearer = FindBearer();
    return bearer ? bearer->PhysicalObjectClient::GetOrientation() : PhysicalObjectClient::GetOrientation();
}

void ActorClient::Place(const Vector3 &position, const Matrix3 &rotation)
{
    // The move or the turret would pull him back.
    if (IsPlacedByMove())
    {
        mMoveManager->AbortCurrentMove();
    }
    LeaveTurret();
    if (mLocomotion)
    {
        mLocomotion->mTurn.Stop(*this); // the rest of it would turn him away again
    }
    SetTransform(position, rotation);
    if (PhysicsComponent *body = GetPhysicsComponent())
    {
        body->SetFrameVelocity({});
    }
    SetCharacterStance(Stance::None); // he leaves his cover
    mFlags.mIsAirborne = false;
    mFallStartHeight = position.y; // or he would be hurt by a fall that is over
}

void ActorClient::HoldForBulletCam(const Vector3 &position, const Matrix3 &orientation, bool isHeld)
{
    SetTransform(position, orientation);
    mFlags.mIsHeldByBulletCam = isHeld;
}

void ActorClient::ReleaseFromBulletCam()
{
    mFlags.mIsHeldByBulletCam = false;
    if (std::exchange(mIsFallDelayed, false) && mFlags.mHasHadKillingReaction)
    {
        ShowDeath(mDelayedHit.mTarget == kNoEntity ? nullptr : &mDelayedHit);
    }
}

void ActorClient::SetReviving(bool isReviving)
{
    mIsReviving = isReviving;
    mIsReviveComplete = false;
    const MessageId id = isReviving ? MessageId::StartReviving : MessageId::StopReviving;
    SendReliably(*this, CreateEntityMessage(id, WordPayload{mReviveCandidate}, GetClassId()));
}

void ActorClient::ResetRecoveryState()
{
    mIsDeathHandled = false;
    mFlags.mHasHadKillingReaction = false;
    if (Actor *entity = FindEntityHalf())
    {
        entity->ResetRecoveryState();
    }
}

void ActorClient::MarkRevived()
{
    if (Actor *entity = FindEntityHalf())
    {
        entity->MarkRevived();
    }
}

void ActorClient::FinishResurrection(const Vector3 &direction)
{
    Actor *entity = FindEntityHalf();
    if (!entity)
    {
        return;
    }
    entity->ClearDownedState();
    if (entity->GetHealth() > 0)
    {
        entity->SetAiPaused(false);
        entity->MarkRevived();
        entity->AddVelocity(direction);
        mIsDeathHandled = false;
    }
}

void ActorClient::LeaveTurret()
{
    if (PhysicsComponent *body = GetPhysicsComponent(); body && (mTurret != kNoEntity || mPendingTurret != kNoEntity))
    {
        body->SetPhysicsBodyLink(kNoBody); // on a lorry he passed through its benches
    }
    mTurret = mPendingTurret = kNoEntity;
    if (Actor *entity = FindEntityHalf())
    {
        entity->mTurret = entity->mPendingTurret = kNoEntity;
    }
}

/// Heals players' characters some time after their last injury. Only the host's client half does it, for all machines.
void ActorClient::Regenerate()
{
    Actor *entity = FindEntityHalf();
    if (!entity || mPlayer == kNoEntity || entity->GetHealth() <= 0 || mType == CharacterType::Special || IsDowned())
    {
        return;
    }
    const Blueprint *rules = GetAIRulesBlueprint();
    const f32 delay = GetBlueprintFloat(rules, AiRulesAttribute::kHealingPause, 5);
    const f32 rate = GetBlueprintFloat(rules, AiRulesAttribute::kHealingRate, 1);
    f32 health = entity->GetHealth();
    if (health < mLastHealth)
    {
        mCalmTime = 0;
    }
    else
    {
        mCalmTime += gFrameTimer.mScaledFrameTime;
        if (mCalmTime >= delay && health < mMaximumHealth)
        {
            health = std::min(health + rate * gFrameTimer.mScaledFrameTime, mMaximumHealth);
            SetHealth(health);
        }
    }
    mLastHealth = health;
}

/// Passes tags that begin in the playing clips to its footsteps and its move.
void ActorClient::FollowClipTags()
{
    const u32 tags = CollectActiveChildFlags(GetModel()->GetAnimationTree());
    const u32 beginning = tags & ~std::exchange(mClipTags, tags);
    PlayStepEffects(*this, beginning);
    if (GameMove *move = GetMove(*this))
    {
        move->ApplyOwnerStance(beginning);
    }
}

void ActorClient::Update()
{
    mSlowDownTimer = std::max(mSlowDownTimer - gFrameTimer.mScaledFrameTime, 0.0f);
    mPostureWait = std::max(mPostureWait - gFrameTimer.mScaledFrameTime, 0.0f);
    if (mPlayerController)
    {
        HandlePlayerWeapon(*this);
    }
    mItems.UpdateInventoryCategories();
    Regenerate();
    if (mExertion)
    {
        mExertion->Update();
    }
    if (mPlayerController)
    {
        mBreathSounds.Update(gFrameTimer.mScaledFrameTime);
        UpdatePlayerHearing(*this);
    }
    else
    {
        mBreathSounds.Stop();
    }
    PhysicalObjectClient::Update();
    if (mRiding != 0 && !RunsEntities())
    {
        KeepSeat(*this);
    }
    if (PhysicsComponent *body = GetClientBody(); body && body->IsPhysicsBodyInactive() == IsAlive())
    {
        body->SetPhysicsBodyInactive(!IsAlive()); // or it would kick his own limbs away
    }
    if (GetModel() && !mRagdoll)
    {
        FollowClipTags();
    }
    if (mFlags.mIsPlayerControlled && GetHealth() > 0)
    {
        const PhysicalObjectClient *vehicle = IsHost() ? nullptr : FindVehicleBelow(*this);
        if (EntityMessage *message = CreateCharacterStateMessage(BuildPlayerState(), vehicle))
        {
            SendEntityMessage(*this, message);
        }
    }
}

// Hits

bool ActorClient::IsFinishedBy(const DamageRecord &record) const
{
    const Actor *entity = FindEntityHalf();
    if (!record.mWasDown || (entity && entity->IsDown())) // it has survived
    {
        return false;
    }
    if (record.mHitsHead)
    {
        const Blueprint *type = FindBlueprint(kDamageTypeCategory, record.mType);
        return type && !GetBlueprintBool(type, DamageTypeAttribute::kSparesHeads, true);
    }
    return record.mHitsHeart && mType == CharacterType::LastStand;
}

void ActorClient::OnKilled(const DamageRecord &record)
{
    PhysicalObjectClient::OnKilled(record);
    BeginDeath(&record);
}

void ActorClient::OnDied()
{
    PhysicalObjectClient::OnDied();
    BeginDeath(mRunningHit);
}

/// Runs only once, whichever message tells of the death first.
void ActorClient::BeginDeath(const DamageRecord *record)
{
    if (mFlags.mHasHadKillingReaction)
    {
        return;
    }
    mFlags.mHasHadKillingReaction = true;
    mDeathTime = gFrameTimer.mGameClock;
    mRisingTime = -1;
    mIsDeathHandled |= !record; // else the next hit would count as the one that killed him
    SetCarriesFlag(false);
    mBreathSounds.Stop();
    mIsReviving = false;
    if (mCarriesBody)
    {
        ReleaseCarriedBody(*this);
    }
    if (mMoveManager)
    {
        mMoveManager->AbortCurrentMove();
    }
    LeaveTurret(); // it may rise again
    ShowDeath(record);
    const bool isWatched = !IsMultiplayerGame() || gGameSettings.mOptions.mDeathCam;
    if (PlayerObject *player = mPlayerController && mCamera && isWatched ? GetLocalPlayer() : nullptr)
    {
        player->mCamera.TakeOverCharacterCamera(*mCamera, record ? record->mInstigator : kNoEntity);
    }
}

void ActorClient::RequestCharacterLoopSound(u32 index)
{
    if (mPlayerController && IsAlive())
    {
        mBreathSounds.Request(index);
    }
}

// Messages

void ActorClient::HearBullet(const EntityMessage &message) const
{
    const auto *miss = mFlags.mIsPlayerControlled ? message.GetPayload<NearMissPayload>() : nullptr;
    if (!miss)
    {
        return;
    }
    PlaySound({.mEvent = FindSoundEvent(HashName(kPassingBulletSound)), .mPosition = &miss->mPlace});
    if (gCharacterHooks.mShowNearMiss)
    {
        gCharacterHooks.mShowNearMiss(*this);
    }
}

/// Plays an animation for the AI. One that moves the whole body is played by a move.
static void PlayForMind(const ActorClient &character, const AiAnimation &animation)
{
    constexpr u32 kHasNoPlace = 1, kMovesBody = 2, kIsHeld = 4;
    CharacterAnimationController &controller = *character.GetAnimationController();
    MoveManager *moves = character.GetMoveManager();
    const AnimTemplate *animTemplate = FindAnimationTemplate(u32(animation.mTemplate));
    const f32 elapsed = animTemplate ? std::max(FrameClock() - animation.mStartTime, 0.0f) : 0;
    const Move *running = moves ? moves->GetCurrentMove() : nullptr;
    if (running && running->GetId() == MoveId::kAnimTemplate)
    {
        moves->AbortCurrentMove();
    }
    const f32 whole = animTemplate ? GetTemplateDuration(*animTemplate, controller.mState.mTags) : 0;
    if (!moves || whole <= elapsed || !(animation.mFlags & kMovesBody))
    {
        controller.PlayTemplate(u32(animation.mTemplate), elapsed);
        return;
    }
    TemplateMoveRequest request;
    request.mMove = MoveId::kAnimTemplate;
    request.mTemplate = u32(animation.mTemplate);
    request.mStartPhase = elapsed / whole;
    request.mPosition = animation.mPoint;
    request.mOrientation = animation.mOrientation;
    request.mUsesOwnModes = (animation.mFlags & kHasNoPlace) != 0;
    request.mAligns = (animation.mFlags & kIsHeld) != 0;
    if (EntityMessage *message = CreateEntityMessage(MessageId::RequestMove, request))
    {
        message->mAddress = message->mSecondId = character.GetId();
        moves->HandleMessage(*message); // each machine asks its own half
        ReleaseEntityMessage(message);
    }
}

bool ActorClient::HandleMessage(const EntityMessage &message)
{
    if (mMoveManager && (mMoveManager->HandleMessage(message) || TakeDismountOrders(*mMoveManager, message)))
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::ClassState:
        if (message.mPayloadSize == sizeof(ActorState))
        {
            ApplyActorState(*message.GetPayload<ActorState>(), message.mTimeStamp);
        }
        return true;
    case MessageId::SurvivedHit:
        if (const auto *wasDown = message.GetPayload<FlagPayload>(); wasDown && wasDown->mValue == 0)
        {
            FollowPosture(Posture::Down);
        }
        return true;
    case MessageId::ItemSelection:
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
        mItems.DispatchItemMessage(message);
        return true;
    case MessageId::AiMoveEnded:
        if (const auto *animation = message.GetPayload<AiAnimation>(); animation && mAnimationController)
        {
            PlayForMind(*this, *animation);
        }
        return true;
    case MessageId::SetModelPart:
        if (const auto *part = message.GetPayload<ModelPartPayload>())
        {
            SetStateEffect(part->mPart, part->mIsSet && part->mIsShown);
        }
        return true;
    case MessageId::OccupantVehicleDestroyed:
        LeaveWreck(*this);
        return true;
    case MessageId::DeathNotice:
        BeginDeath(nullptr);
        return true;
    case MessageId::SetActionsDisabled:
    case MessageId::SetActionsEnabled:
    case MessageId::LookAtEntity:
        if (mPlayerController)
        {
            mPlayerController->HandleMessage(message);
        }
        return true;
    case MessageId::SetTransform:
    case MessageId::ObjectTeleported:
        if (const auto *place = message.GetPayload<TransformPayload>())
        {
            Place(place->mPosition, MatrixFromQuaternion(NormalisedQuaternion(place->mRotation)));
        }
        if (const auto *placing = message.GetPayload<PlacingPayload>())
        {
            mPlacings = placing->mPlacings;
        }
        return true;
    case MessageId::NearMiss:
        HearBullet(message);
        return true;
    case MessageId::ScopeGlint:
        ShowAnnouncedShot(*this);
        return true;
    default:
        return PhysicalObjectClient::HandleMessage(message);
    }
}
}
