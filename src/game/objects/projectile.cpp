#include "game/objects/projectile.h"

#include "ai/perception/perception_record.h"
#include "ai/perception/stimuli.h"
#include "animation/animation_tree.h"
#include "animation/clip_player.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/finite.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/entity_class.h"
#include "entity/core/transform_interpolator.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/object_states.h"
#include "game/objects/pickup.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/item.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision_events.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kCollisionCategory = 4;
constexpr u16 kPassedInFlight = 0x200;

constinit ClassInstanceTable<GenericProjectile> sProjectiles{32};
}

const ClassInstanceTable<GenericProjectile> &GetProjectiles()
{
    return sProjectiles;
}

GenericProjectile::GenericProjectile(EntityId id, EntityId thrower) : ExplosiveObject(kClass, id)
{
    SetOwnerId(thrower);
    NoteOwnerPlayer();
    SetPhysicsComponent(CreatePhysicsComponent(BodyKind::Free));
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyInactive(true);
        physics->SetPhysicsBodyCollisionCategory(kCollisionCategory);
        physics->SetPhysicsBodyCollisionMask(~0u);
        physics->SetPhysicsBodyFlag(BodyReportsContacts, true);
        physics->SetPhysicsBodyFlag(BodyReportsImpacts, true);
        physics->SetPhysicsBodyFilterWord(516);
        LinkToThrower(thrower);
    }
    if (const GamePhysicalObject *owner = FindGamePhysicalObject(thrower))
    {
        SetTeam(owner->GetTeam());
    }
    sProjectiles.AddClassInstance(*this);
}

GenericProjectile::~GenericProjectile()
{
    sProjectiles.RemoveClassInstance(*this);
    SetPhysicsComponent(nullptr);
}

/// Keeps it from colliding with its thrower.
void GenericProjectile::LinkToThrower(EntityId thrower)
{
    const GamePhysicalObject *owner = FindGamePhysicalObject(thrower);
    const PhysicsComponent *body = owner ? owner->GetPhysicsComponent() : nullptr;
    GetPhysicsComponent()->SetPhysicsBodyLink(body ? body->GetBodyId() : kNoBody);
}

const EntityCollisionShape *GenericProjectile::FindCollisionShape() const
{
    return mDefinition && mDefinition->mShape ? mDefinition->mShape : GamePhysicalObject::FindCollisionShape();
}

void GenericProjectile::ApplyBlueprint(const Blueprint &blueprint)
{
    GamePhysicalObject::ApplyBlueprint(blueprint);
    mDefinition = FindOrCreateItemDefinition(mBlueprintName, mBlueprintCategory);
    if (!mDefinition)
    {
        return;
    }
    SetDamageable(true);
    SetModelPartWord(mDefinition->mModel, 0);
    RebuildCollisionShape();
    mFacesVelocity = GetBlueprintBool(&blueprint, ItemAttribute::kFacesItsWay, true);
    mFacesBackwards = GetBlueprintBool(&blueprint, 0x65CA6A4B, false);
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics)
    {
        return;
    }
    physics->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(mDefinition->mShapeKind));
    physics->SetPhysicsBodyContactMode(BodyTurns::All);
    physics->SetPhysicsBodyFlag(BodyHasGravity, true);
    physics->SetPhysicsBodyInverseMass(mDefinition->mMass > 0 ? 1 / mDefinition->mMass : 1);
    physics->SetGravityFactor(mDefinition->mGravityScale);
    physics->SetRestitution(std::clamp(mDefinition->mRestitution, 0.0f, 1.0f));
    physics->SetFriction(std::max(mDefinition->mFriction, 0.0f));
    physics->SetPhysicsBodyFlag(BodyKeepsSurfaces, true);
    physics->SetPhysicsBodyFlag(BodyKeepsPartners, true);
    physics->SetPhysicsBodyFilterWord(mDefinition->GetPassedSurfaces());
}

// Flight

void GenericProjectile::Launch(const Vector3 &position, const Matrix3 &orientation, const Vector3 &velocity,
                               EntityId thrower, f32 damageScale, f32 fuse)
{
    mIsLaunched = true;
    Detach();
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics)
    {
        DestroyEntityAndNotify(*this);
        return;
    }
    SetTransform(position, orientation, false);
    physics->SetPhysicsBodyInactive(false);
    physics->SetBodyLinearDamping(0); // the path shown while aiming has none either
    physics->SetPhysicsBodyFilterWord(physics->GetPhysicsBodyFilterWord() | kPassedInFlight);
    LinkToThrower(thrower);
    // It is held upright, and tumbles forwards.
    const Vector3 spin = mFacesVelocity ? Vector3() : Cross3(kWorldUp, velocity) * 0.6f;
    physics->SetPhysicsComponentVelocities(velocity, spin);
    physics->WakeComponentBody();
    mDamageScale = damageScale;
    mFuse = fuse;
    mTimeAlive = 0; // it isn't armed in the hand
    SendState();
    const ReleaseProjectilePayload release{.mProjectile = GetId(),
                                           .mPosition = position,
                                           .mRotation = QuaternionFromMatrix3(orientation),
                                           .mVelocity = velocity};
    SendToClientObjects(*this, CreateEntityMessage(MessageId::ReleaseProjectile, release, GetClassId()));
}

void GenericProjectile::FaceVelocity()
{
    constexpr f32 kSlowest = 0.1f; // squared
    const Vector3 velocity = GetVelocity();
    if (mFacesVelocity && !mIsDud && mIsLaunched && Dot3(velocity, velocity) > kSlowest)
    {
        SetOrientation(MatrixFromDirection(mFacesBackwards ? -velocity : velocity));
    }
}

void GenericProjectile::SetDud()
{
    mIsDud = true;
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetGravityFactor(1);
        physics->SetPhysicsBodyFlag(BodyPassesOthers, true); // it no longer collides with anybody
        physics->SetPhysicsBodyFlag(BodyLiesOnOthers, true);
    }
}

void GenericProjectile::OnContact()
{
    mHasTouched = true;
    if (mDefinition->mContactBehaviour == ItemDefinition::GoesOff)
    {
        if (mTimeAlive > mDefinition->mArmingTime && !mIsDud)
        {
            Detonate();
            return;
        }
        SetDud();
    }
    PhysicsComponent *physics = GetPhysicsComponent();
    constexpr f32 kRollingLoss = 0.02f; // per step, else it would roll for ever
    physics->SetBodyLinearDamping(kRollingLoss);
    physics->SetBodyAngularDamping(kRollingLoss);
    Vector3 linear, angular;
    physics->GetPhysicsComponentVelocities(linear, angular);
    if (const f32 speed = Length3(linear); speed > mDefinition->mContactSpeedCap)
    {
        physics->SetPhysicsComponentVelocities(linear * (mDefinition->mContactSpeedCap / speed), angular);
    }
}

void GenericProjectile::HitWhatItTouches()
{
    if (mDefinition->mImpactDamageType == 0 || mTimeAlive <= mDefinition->mArmingTime || mIsDud)
    {
        return;
    }
    const Vector3 direction = Normalised(GetVelocity());
    EntityId touched[8];
    u32 count = 0;
    for (const ContactPartner &partner : GetPhysicsComponent()->GetContactPartners())
    {
        if (partner.mEntity != kNoEntity && count < std::size(touched))
        {
            touched[count++] = partner.mEntity;
        }
    }
    for (u32 i = 0; i < count; ++i)
    {
        DamageEvent event = MakeDamageEvent(
            mDefinition->mImpactDamageType, touched[i], mDefinition->mImpactDamage * mDamageScale, GetOwnerId());
        event.mWeapon = mBlueprintName;
        event.mPosition = GetPosition();
        event.mDirection = direction;
        event.mNormal = -direction;
        event.mImpulse = mDefinition->mImpactImpulse * mDamageScale;
        SendDamageEvent(event);
    }
}

/// Replaces a dud with a pickup, if its data has one.
void GenericProjectile::EndDud()
{
    const PickupRequest rest{.mBlueprint = mDefinition->mPickup,
                             .mPosition = GetPosition(),
                             .mOrientation = GetOrientation(),
                             .mQuantity = 1};
    DestroyEntityAndNotify(*this);
    if (rest.mBlueprint != 0)
    {
        SpawnPickup(rest);
    }
}

/// Warns everybody nearby, friend and foe.
void GenericProjectile::WarnThoseNearby() const
{
    constexpr f32 kPeriod = 0.25f; // seconds
    if (mDefinition->mIsFeared && !mIsDud && std::fmod(mTimeAlive, kPeriod) < gFrameTimer.mScaledFrameTime)
    {
        PostWeaponStimulus(GetId(), GetPosition(), StimulusKind::kFromAnybody, 1);
    }
}

/// Lets players on all machines hear it bounce, at most once a frame. Rolling makes no sound.
void GenericProjectile::TellBounces()
{
    constexpr f32 kSoftest = 1; // metres a second
    for (const CollisionEvent &event : GetCollisionEvents())
    {
        const bool isIt = event.mFirstEntity == GetId() || event.mSecondEntity == GetId();
        if (isIt && std::fabs(Dot3(event.mVelocity, event.mNormal)) > kSoftest)
        {
            const WordPayload bounce{HashName("Grenade.Bounce")};
            SendToClientObjects(*this, CreateEntityMessage(MessageId::PlaySoundEvent, bounce, GetClassId()));
            return;
        }
    }
}

/// A guest who puts away the one in his hand gets it back into his inventory here. He can't set the number himself.
bool GenericProjectile::HandleMessage(const EntityMessage &message)
{
    const bool isTakenBack = message.mId == MessageId::Destroy && message.mSenderMachine != 0 && !mIsLaunched;
    const Actor *guest = isTakenBack && IsEntityLive(*this) ? FindActor(GetOwnerId()) : nullptr;
    if (Item *item = guest ? guest->mItems.FindItem(kItemGroup, mBlueprintName) : nullptr)
    {
        item->AddCount(1);
    }
    return ExplosiveObject::HandleMessage(message);
}

void GenericProjectile::Update()
{
    GamePhysicalObject::Update();
    if (!mDefinition || IsMarkedForDestroy())
    {
        return;
    }
    const f32 time = gFrameTimer.mScaledFrameTime;
    mTimeAlive += time;
    if (!mIsLaunched)
    {
        const Actor *holder = FindActor(GetAttachParent());
        if (!holder || !holder->mItems.FindItem(kItemGroup, mBlueprintName))
        {
            DestroyEntityAndNotify(*this); // the thrower is gone, or has none left
        }
        return;
    }
    mFuse = std::max(mFuse - time, 0.0f);
    WarnThoseNearby();
    TellBounces();
    FaceVelocity();
    const PhysicsComponent *physics = GetPhysicsComponent();
    const bool isAtRest = !physics || physics->IsPhysicsBodyAtRest();
    if (!mHasTouched && !isAtRest && (physics->GetSurfacesHit().mCount > 0 || physics->GetContactPartners().mCount > 0))
    {
        HitWhatItTouches();
        if (!IsMarkedForDestroy())
        {
            OnContact();
        }
    }
    if (IsMarkedForDestroy())
    {
        return;
    }
    if (mIsDud)
    {
        if (isAtRest)
        {
            EndDud();
        }
    }
    else if (mHealth <= 0 || mFuse <= 0)
    {
        Detonate();
    }
}

// Detonation

ExplosiveObject::Charge GenericProjectile::GetCharge() const
{
    return {mDefinition->mExplosionDamageType,
            mDefinition->mExplosionDamage * mDamageScale,
            mDefinition->mExplosionImpulse * mDamageScale,
            mDefinition->mInnerRadius,
            mDefinition->mOuterRadius};
}

void GenericProjectile::OnDetonated()
{
    if (const Actor *holder = FindActor(GetAttachParent()))
    {
        if (Item *item = holder->mItems.GetCurrentCategoryItem(kItemGroup))
        {
            item->RequestItemUse(false, 3);
        }
    }
    if (mDefinition->mDetonationEffect == 0)
    {
        return;
    }
    // Marks need the surface below.
    constexpr f32 kReach = 1;
    RayQuery down;
    down.mStart = GetPosition() + kWorldUp * 0.2f;
    down.mDirection = kWorldDown;
    down.mLength = kReach;
    RayHit ground;
    const bool isOnGround = RayTestStaticWorld(down, ground);
    ImpactRecord record;
    record.mDamageType = mDefinition->mExplosionDamageType;
    record.mWeapon = mBlueprintName;
    record.mShooter = GetId();
    record.mSecondId = FindInstigator();
    record.mAmount = 100;
    record.mPosition = isOnGround ? down.mStart + kWorldDown * ground.mDistance : GetPosition();
    record.mDirection = kWorldDown;
    record.mNormal = isOnGround ? ground.mNormal : kWorldUp;
    record.mEffect = mDefinition->mDetonationEffect;
    record.mMaterial = isOnGround ? ground.mSurface : 0;
    record.mSurfaceFlags = isOnGround ? ground.mSurfaceFlags : 0;
    record.mCameraShake = mDefinition->mCameraShake;
    if (EntityMessage *message = CreateImpactMessage(record))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = GetOwnerId();
        PostEntityMessage(message);
    }
}

// State for client halves

namespace
{
/// Payload of MessageId::ClassState: the layout can't change.
struct ProjectileStatePayload
{
    FullObjectStatePayload mObject;
    EntityId mThrower = kNoEntity;
    f32 mDamageScale = 1;
    u32 mIsLaunched = 0;
    NameHash mCategory = 0;
    NameHash mItem = 0;
    EntityId mLinked = kNoEntity;
};
static_assert(sizeof(ProjectileStatePayload) == 104);
}

void GenericProjectile::SendState()
{
    const ProjectileStatePayload state{.mObject = GetFullObjectState(),
                                       .mThrower = GetOwnerId(),
                                       .mDamageScale = mDamageScale,
                                       .mIsLaunched = mIsLaunched,
                                       .mCategory = mBlueprintCategory,
                                       .mItem = mBlueprintName};
    SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, state, GetClassId()), ToClientObjects);
}

void GenericProjectile::ReplicateState(EntityId, bool)
{
    SendState();
}

// Creation by the thrower's messages

/// Returns the locator of the hand that holds the item. By default that is the left one, which is free.
static NameHash GetHandLocator(const ItemDefinition &item)
{
    return item.mHandLocator != 0 ? item.mHandLocator : HashName("LeftHand");
}

GenericProjectile *LaunchThrownProjectile(const LaunchProjectilePayload &request, Actor &thrower)
{
    // A thrower who puts one back and wants it again before he knows its id still has it in his hand.
    GenericProjectile *held = request.mIsMounted ? nullptr : FindProjectileInHand(thrower, kNoEntity);
    if (held && held->mBlueprintName == request.mItem)
    {
        return held;
    }
    Item *item = thrower.mItems.FindItem(kItemGroup, request.mItem);
    const Blueprint *data = FindBlueprint(kItemCategory, request.mItem);
    const bool isSound = IsFinite(request.mPosition) && std::isfinite(request.mDamageScale);
    if (!data || !isSound || (!request.mIsMounted && (!item || item->IsEmpty())))
    {
        return nullptr;
    }
    auto *projectile = new (std::nothrow) GenericProjectile(kNoEntity, thrower.GetId());
    if (!projectile)
    {
        return nullptr;
    }
    projectile->mBlueprintName = request.mItem;
    projectile->SetPosition(thrower.GetPosition());
    projectile->ApplyBlueprint(*data);
    projectile->ReapplyState();
    const ItemDefinition *definition = projectile->GetDefinition();
    if (!definition)
    {
        return projectile;
    }
    if (!request.mIsMounted)
    {
        item->RemoveCount(1);
        projectile->SendState(); // creates the client half, which can then be attached to the hand
        const AttachPayload hand{thrower.GetId(), GetHandLocator(*definition)};
        SendEntityMessage(*projectile, CreateEntityMessage(MessageId::AttachToEntity, hand, projectile->GetClassId()));
        return projectile;
    }
    const Matrix3 orientation = MatrixFromQuaternion(NormalisedQuaternion(request.mRotation));
    projectile->Launch(request.mPosition,
                       orientation,
                       orientation.GetForward() * definition->mLaunchSpeed,
                       thrower.GetId(),
                       request.mDamageScale,
                       request.mWord != 0 ? 0 : definition->mFuseTime);
    return projectile;
}

GenericProjectile *FindProjectileInHand(const Actor &thrower, EntityId id)
{
    for (GenericProjectile *projectile : sProjectiles)
    {
        if (projectile->GetOwnerId() == thrower.GetId() && !projectile->IsLaunched() && IsEntityLive(*projectile) &&
            (id == kNoEntity || id == projectile->GetId()))
        {
            return projectile;
        }
    }
    return nullptr;
}

void ReleaseHeldProjectile(const ReleaseProjectilePayload &request, const Actor &thrower)
{
    GenericProjectile *projectile = FindProjectileInHand(thrower, request.mProjectile);
    const bool isSound = IsFinite(request.mPosition) && IsFinite(request.mVelocity) &&
                         std::isfinite(request.mDamageScale + request.mFuseLeft);
    if (projectile && isSound)
    {
        projectile->Launch(request.mPosition + thrower.mLead,
                           MatrixFromQuaternion(NormalisedQuaternion(request.mRotation)),
                           request.mVelocity,
                           thrower.GetHealth() > 0 ? thrower.GetId() : kNoEntity,
                           request.mDamageScale,
                           request.mFuseLeft);
    }
}

GenericProjectile *FindCarriedCharge(const Actor &carrier)
{
    for (GenericProjectile *projectile : sProjectiles)
    {
        if (projectile->GetAttachParent() == carrier.GetId())
        {
            return projectile;
        }
    }
    return nullptr;
}

bool TakeCarriedCharge(Actor &carrier)
{
    const InventoryCategory *items = carrier.mItems.FindInventoryCategory(kItemGroup);
    const Item *charge = FindCategoryItemByKind(items, static_cast<i32>(ItemKind::Thrown));
    return FindCarriedCharge(carrier) || (charge && LaunchThrownProjectile({.mItem = charge->GetId()}, carrier));
}

bool DetonateCarriedCharge(const Actor &carrier)
{
    GenericProjectile *charge = FindCarriedCharge(carrier);
    if (charge)
    {
        charge->Detonate();
    }
    return charge != nullptr;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_GENERICPROJECTILE = {
    .mId = GenericProjectile::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_GENERICPROJECTILE",
    .mOnState = CreateClientFromMessage<GenericProjectileClient, EntityMessage>,
};

// Client half

GenericProjectileClient::GenericProjectileClient(EntityId id) : PhysicalObjectClient(GenericProjectile::kClass, id)
{
    mBlueprintCategory = kItemCategory;
    JoinClientUpdateList();
}

GenericProjectileClient::~GenericProjectileClient()
{
    mAttached.Drop();
    StopSound(&mLoopSound);
    StopEffect(mEffect, false); // its smoke stays for a while
}

/// Detaches it if it goes into another hand. Returns false if nothing more is to be done.
bool GenericProjectileClient::LeaveOtherHand(const EntityMessage &message)
{
    const auto *request = message.GetPayload<AttachPayload>();
    if (!request || request->mParent == GetAttachParent())
    {
        return false;
    }
    const EntityId holder = request->mParent;
    if (GetAttachParent() != kNoEntity)
    {
        Detach(message.mTimeStamp);
    }
    return holder != kNoEntity;
}

/// It flies from the hand, not from where it was before it was attached.
void GenericProjectileClient::StartFlight(const Vector3 &position, const Quaternion &rotation, const Vector3 &velocity,
                                          f32 time)
{
    mIsLaunched = true;
    StartClientTransform(position, rotation, time);
    if (StartInterpolation())
    {
        GetInterpolator()->Launch(position, rotation, velocity * GetGameTimeScale(), time);
    }
    mLastPosition = position;
}

bool GenericProjectileClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::AttachToEntity && !LeaveOtherHand(message))
    {
        return true;
    }
    if (message.mId == MessageId::ReleaseProjectile)
    {
        const auto *release = message.GetPayload<ReleaseProjectilePayload>();
        const bool isLate =
            mIsLaunched && GetInterpolator() && GetInterpolator()->GetCount() > 2; // its states were first
        if (release && !isLate)
        {
            StartFlight(release->mPosition, release->mRotation, release->mVelocity, message.mTimeStamp);
        }
        return true;
    }
    if (const auto *sound = message.mId == MessageId::PlaySoundEvent ? message.GetPayload<WordPayload>() : nullptr)
    {
        const Vector3 position = GetPosition();
        const f32 volume = std::min(0.3f + Length3(GetVelocity()) * 0.08f, 1.0f);
        PlaySound({.mEvent = FindSoundEvent(sound->mValue),
                   .mPosition = &position,
                   .mVolume = volume,
                   .mOwner = mThrower}); // enemies take it for his noise
        return true;
    }
    const auto *payload = message.mId == MessageId::ClassState ? message.GetPayload<ProjectileStatePayload>() : nullptr;
    if (!payload)
    {
        return PhysicalObjectClient::HandleMessage(message);
    }
    const ProjectileStatePayload state = *payload;
    if (!mDefinition)
    {
        mDefinition = FindOrCreateItemDefinition(state.mItem, state.mCategory);
        // The thrower's item must know which one to release.
        const ActorClient *thrower = FindActorClient(state.mThrower);
        Item *item = thrower ? thrower->mItems.FindItem(kItemGroup, state.mItem) : nullptr;
        if (item && item->GetKind() == ItemKind::Thrown && !state.mIsLaunched)
        {
            item->mAssociatedEntity = GetId();
        }
    }
    mThrower = state.mThrower;
    if (state.mIsLaunched && !mIsLaunched && GetAttachParent() != kNoEntity)
    {
        return true; // it leaves the hand when the message with its velocity arrives
    }
    ApplyFullClassState(state.mObject, message.mTimeStamp);
    if (state.mIsLaunched && !mIsLaunched)
    {
        StartFlight(state.mObject.mPosition, state.mObject.mRotation, {}, message.mTimeStamp);
    }
    return true;
}

void GenericProjectileClient::UpdateLoopSound()
{
    SoundEvent *event = mDefinition && mDefinition->mLoopSound ? FindSoundEvent(mDefinition->mLoopSound) : nullptr;
    if (!event)
    {
        return;
    }
    const Vector3 position = GetPosition();
    if (mLoopSound != kNoSound && !IsSoundPlaying(mLoopSound))
    {
        StopSound(&mLoopSound);
    }
    if (mLoopSound == kNoSound)
    {
        PlaySound({.mEvent = event, .mOutHandle = &mLoopSound, .mPosition = &position, .mOwner = GetId()});
    }
    else
    {
        SetSoundPosition(mLoopSound, position);
    }
}

/// Marks whatever it flies through, such as thin cloth, with a sound.
void GenericProjectileClient::MarkItsWay() const
{
    constexpr NameHash kMark = 0xF31662EA;
    constexpr f32 kVolume = 0.4f;
    RayQuery query;
    query.mStart = mLastPosition;
    query.mDirection = GetPosition() - mLastPosition;
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    if (query.mLength > 0 && RayTestStaticWorld(query, hit))
    {
        const Vector3 place = query.mStart + query.mDirection * hit.mDistance;
        SpawnSurfaceMark(place, query.mDirection, hit.mNormal, kMark, hit.mSurface, mThrower, kVolume);
    }
}

/// Attaches the second model and starts the idle clip that some projectiles have.
void GenericProjectileClient::UpdateModel()
{
    ModelInstance *model = mDefinition ? GetModel() : nullptr;
    if (!model)
    {
        return;
    }
    if (mDefinition->mAttachmentModel != 0 && mDefinition->mAttachmentLocator != 0)
    {
        mAttached.Hang(model, mDefinition->mAttachmentModel, mDefinition->mAttachmentLocator);
    }
    if (mDefinition->mIdleClip != 0 && !mHasClip)
    {
        mHasClip = true;
        AnimationTree &tree = model->GetAnimationTree();
        if (AnimationClipPlayer *player =
                AddAnimationPlayerAutoId(tree, AnimationNode::Loop, 0, mDefinition->mIdleClip, nullptr))
        {
            player->RequestPlay();
        }
    }
}

/// Shows the effect of the thing in the hand or in flight, such as a flame.
void GenericProjectileClient::UpdateEffect()
{
    const ActorClient *holder = FindActorClient(GetAttachParent());
    const bool isHeld = holder && holder->GetHealth() > 0;
    const NameHash effect = !mDefinition  ? 0
                            : mIsLaunched ? mDefinition->mFlightEffect
                            : isHeld      ? mDefinition->mHeldEffect
                                          : 0;
    if (effect == 0)
    {
        StopEffect(mEffect, false);
        mEffect = kNoEffect;
        return;
    }
    ModelPlace place;
    if (mIsLaunched || !GetModel() || !GetModel()->FindModelLocator(HashName(kFuseLocator), place, true))
    {
        place.mPosition = GetPosition();
    }
    if (mEffect == kNoEffect)
    {
        mEffect = SpawnEffectAt(place.mPosition, kWorldUp, effect);
    }
    SetEffectPosition(mEffect, place.mPosition);
}

void GenericProjectileClient::Update()
{
    PhysicalObjectClient::Update();
    UpdateModel();
    UpdateEffect();
    if (mIsLaunched)
    {
        MarkItsWay();
        mLastPosition = GetPosition();
        UpdateLoopSound();
    }
}
}
