#include "game/objects/turret.h"

#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/model_client_object.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr u32 kVersion = 1;
static constexpr u16 kMannedEvent = 10003, kLeftEvent = 10004;

Turret::Turret(EntityId id) : GamePhysicalObject(kClass, id), mItems(GetId(), nullptr)
{
    mBlueprintCategory = kTurretCategory;
    mBlueprintName = 0x4BA8FDD0;
    mHealth = mMaximumHealth = 100;
    SetDamageable(false);
    if (PhysicsComponent *body = CreatePhysicsComponent(BodyKind::Fixed))
    {
        SetPhysicsComponent(body);
        body->SetPhysicsComponentShapeFromBox(FindCollisionShape());
    }
}

/// Returns the shape of the post in front of the gunner.
const EntityCollisionShape *Turret::FindCollisionShape() const
{
    static const EntityCollisionShape kPost({{-0.1f, 0.1f}, {-1.3f, 0}, {0.6f, 0.8f}});
    return &kPost;
}

void Turret::ApplyBlueprint(const Blueprint &blueprint)
{
    GamePhysicalObject::ApplyBlueprint(blueprint);
    mWeapon = GetBlueprintInt(&blueprint, TurretAttribute::kWeapon, 0);
    mYawLimit = GetBlueprintFloat(&blueprint, TurretAttribute::kYawLimit, 90) * kDegree;
    mPitchLimit = GetBlueprintFloat(&blueprint, TurretAttribute::kPitchLimit, 30) * kDegree;
    mCarrier = static_cast<EntityId>(GetBlueprintInteger(&blueprint, TurretAttribute::kCarrier, kNoEntity));
    mCarrierPlace = GetBlueprintInt(&blueprint, TurretAttribute::kCarrierPlace, 0);
    if (const NameHash model = GetBlueprintInt(&blueprint, HashName("Skin"), 0))
    {
        SetModelPartWord(model, 0);
    }
}

void Turret::ReapplyState()
{
    GamePhysicalObject::ReapplyState();
    InventoryCategory *weapons = mItems.FlaggedInventoryCategory(kWeaponGroup);
    if (weapons && weapons->GetItems().mCount == 0 && mWeapon != 0)
    {
        mItems.GiveItem(mWeapon);
    }
}

void Turret::Shutdown()
{
    mItems.RemoveAll();
    GamePhysicalObject::Shutdown();
}

/// Attaches it to its carrier once both have client halves, and again after each load.
void Turret::StandOnCarrier()
{
    if (mCarrier != kNoEntity && GetAttachParent() == kNoEntity && FindModelClientObject(mCarrier) &&
        FindModelClientObject(GetId()))
    {
        SendEntityMessage(
            *this,
            CreateEntityMessage(MessageId::AttachToEntity, AttachPayload{mCarrier, mCarrierPlace}, GetClassId()));
    }
}

void Turret::Update()
{
    StandOnCarrier();
    mItems.UpdateInventoryCategories();
    const Actor *gunner = FindActor(mOperator);
    if (mOperator != kNoEntity && (!gunner || gunner->GetHealth() <= 0))
    {
        mReleaseTime = mReleaseDelay + gFrameTimer.mScaledTime;
    }
    const TurretClient *client = FindTurretClient(GetId());
    if (client && client->GetOperator() != mOperator)
    {
        mOperator = client->GetOperator();
        mItems.mUser = mOperator;
        mLastOperator = mOperator != kNoEntity ? mOperator : mLastOperator;
        FireEvent(mOperator != kNoEntity ? kMannedEvent : kLeftEvent);
    }
    GamePhysicalObject::Update();
}

bool Turret::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ReleaseTurretOperator:
        if (const ActorClient *gunner = FindActorClient(mOperator); gunner && gunner->mFlags.mIsAiDriven)
        {
            SendEntityMessage(*this, CreateEntityMessage(MessageId::LeaveTurret), mOperator);
        }
        return true;
    case MessageId::ItemSelection:
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
    case MessageId::AmmoState:
        mItems.DispatchItemMessage(message);
        return true;
    default:
        return GamePhysicalObject::HandleMessage(message);
    }
}

void Turret::WriteReplicatedState(Stream &stream) const
{
    GamePhysicalObject::WriteReplicatedState(stream);
    RecordFields fields(stream, false);
    fields(mYawLimit, mPitchLimit);
    mItems.TransferFields(fields, true);
}

void Turret::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    GamePhysicalObject::TransferFields(fields);
    if (version == kVersion)
    {
        fields(mReleaseDelay);
        fields.Set(mReleaseTime, gFrameTimer.mScaledTime + fields.Value(mReleaseTime - gFrameTimer.mScaledTime));
        fields(mItems);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_TURRET = {
    .mId = Turret::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TURRET",
    .mCreate = CreateEntity<Turret>,
    .mOnCreate = CreateClientFromMessage<TurretClient, EntityMessage>,
};
}
