#include "game/characters/actor.h"

#include "core/maths/random.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/characters/appearance.h"
#include "game/characters/body_shapes.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/weapons/firearm.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_queries.h"

namespace Kovra
{
static constinit ClassInstanceTable<Actor> sActors{64};

const ClassInstanceTable<Actor> &GetActors()
{
    return sActors;
}

Actor *FindActor(EntityId id)
{
    return sActors.FindClassInstance(id);
}

const EntityCollisionShape &GetBodyShape(Posture posture)
{
    static constexpr f32 kRadius = 0.3f;
    static const auto makeShape = [](f32 height) {
        return EntityCollisionShape({{-kRadius, kRadius}, {-height, 0}, {-kRadius, kRadius}});
    };
    static const EntityCollisionShape kShapes[] = {
        makeShape(1.2f), makeShape(0.65f), makeShape(1.8f), makeShape(0.65f)};
    return kShapes[static_cast<u32>(posture) & 3];
}

f32 GetEyeHeight(Posture posture)
{
    return posture == Posture::Stand ? 1.68f : posture == Posture::Crouch ? 1.1f : 0.4f;
}

PhysicsComponent *CreateCharacterBody(BodyKind kind, Posture posture)
{
    PhysicsComponent *body = CreatePhysicsComponent(kind);
    if (body)
    {
        body->SetPhysicsBodyShapeKind(BodyShapeKind::Capsule);
        body->SetPhysicsComponentShapeFromBox(&GetBodyShape(posture));
        body->SetPhysicsBodyInverseMass(1.0f / 80);
        body->SetPhysicsBodyFlag(BodyHasGravity, true);
    }
    return body;
}

Actor::Actor(EntityId id) : GamePhysicalObject(kActorClass, id), mItems(GetId(), nullptr)
{
    mBlueprintCategory = kActorCategory;
    mHealth = mMaximumHealth = 100;
    SetDamageable(true);
    sActors.AddClassInstance(*this);
    if (PhysicsComponent *body = CreateCharacterBody(BodyKind::FrameMoved, mPosture))
    {
        SetPhysicsComponent(body);
    }
}

Actor::~Actor()
{
    sActors.RemoveClassInstance(*this);
}

void Actor::Shutdown()
{
    EndRevive();
    mItems.RemoveAll();
    GamePhysicalObject::Shutdown();
}

ActorClient *Actor::FindClient() const
{
    return FindActorClient(GetId());
}

i32 Actor::GetActorTeam() const
{
    const PlayerInfoRecord *record = FindPlayerRecord(mPlayer);
    return record ? record->mTeamSlot : kNoTeam;
}

const EntityCollisionShape *Actor::FindCollisionShape() const
{
    return &GetBodyShape(mPosture);
}

Vector3 Actor::GetAimPoint() const
{
    return GetPosition() + kWorldUp * GetEyeHeight(mPosture);
}

void Actor::SetActorConditionState(Posture posture)
{
    if (posture == mPosture || posture == Posture::None)
    {
        return;
    }
    mPosture = posture;
    RebuildCollisionShape();
    if (ActorClient *client = FindClient())
    {
        client->FollowPosture(posture);
    }
}

static u32 CountThoseWhoLook(NameHash model)
{
    u32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += actor->GetModelPart(0) == model;
    }
    return count;
}

void Actor::ChooseSkin()
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    u32 count = 0;
    while (GetCharacterSkin(blueprint, count).mModel != 0)
    {
        ++count;
    }
    if (count == 0)
    {
        return;
    }
    const auto first = u32(RandomIntInRange(0, i32(count) - 1));
    NameHash chosen = 0;
    u32 fewest = ~0u;
    for (u32 i = 0; i < count && fewest > 0; ++i)
    {
        const NameHash model = GetCharacterSkin(blueprint, (first + i) % count).mModel;
        const u32 others = CountThoseWhoLook(model);
        if (others < fewest)
        {
            fewest = others;
            chosen = model;
        }
    }
    SetModelPartWord(chosen, 0);
}

void Actor::ApplyBlueprint(const Blueprint &blueprint)
{
    // Characters without a player get an AI controller if there is a tree for it.
    if (mPlayer == kNoEntity && GetBlueprintInt(&blueprint, ActorAttribute::kBehaviourTree, 0) != 0)
    {
        CreateAiController();
    }
    GamePhysicalObject::ApplyBlueprint(blueprint);
    const NameHash appearance = GetBlueprintInt(&blueprint, ActorAttribute::kAppearance, 0);
    mVoice = GetBlueprintInt(FindBlueprint(kAppearanceCategory, appearance), ActorAttribute::kVoice, 0);
    mType = static_cast<CharacterType>(
        GetBlueprintInteger(&blueprint, ActorAttribute::kCharacterType, static_cast<i32>(CharacterType::Ordinary)));
    const f32 health = GetBlueprintFloat(&blueprint, ActorAttribute::kMaximumHealth, mMaximumHealth);
    // Keeps the fraction of its health that is left.
    mHealth = mMaximumHealth > 0 ? mHealth * (health / mMaximumHealth) : health;
    mMaximumHealth = health;
    mTree = GetBlueprintInt(&blueprint, ActorAttribute::kBehaviourTree, mTree);
    if (const NameHash skin = GetCharacterSkin(&blueprint, 0).mModel)
    {
        SetModelPartWord(skin, 0);
    }
}

void Actor::GiveFirstItems()
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    if (const NameHash loadout = GetBlueprintInt(blueprint, ActorAttribute::kLoadout, 0))
    {
        ApplyLoadoutRecord(mItems, loadout);
        return;
    }
    if (const NameHash weapon = GetBlueprintInt(blueprint, ActorAttribute::kFirstWeapon, 0))
    {
        mItems.GiveItem(weapon);
    }
    EnumerateIndexedAttributes(blueprint,
                               ActorAttribute::kItemList,
                               2,
                               [this](u32, NameHash, const AttributeValue &value)
                               {
                                   mItems.GiveItem(value.mHash);
                                   return true;
                               });
}

void Actor::GiveLoot(Actor &searcher)
{
    constexpr f32 kReach = 4; // metres, as seen by a machine that lags behind
    if (GetHealth() > 0 || mIsSearched || Length3(searcher.GetPosition() - GetPosition()) > kReach)
    {
        return;
    }
    mIsSearched = true;
    const InventoryCategory *weapons = searcher.mItems.FindInventoryCategory(kWeaponGroup);
    DynamicArray<const Item *> guns;
    for (const Item *weapon : weapons ? weapons->GetItems() : Span<Item *const>())
    {
        if (weapon->GetKind() == ItemKind::Firearm && weapon->HasRoom())
        {
            guns.GrowAndAppend(weapon);
        }
    }
    for (const Item *gun : guns)
    {
        const u32 clip = static_cast<const Firearm *>(gun)->GetTuning().mClipCapacity;
        ChangeInventoryItem(searcher.mItems, kWeaponGroup, gun->GetId(), static_cast<i32>(clip));
    }
}

/// Kills a player's character but keeps it: his camera and his respawn need it.
void Actor::DestroyFallen()
{
    if (!IsPlayerControlled(GetId()))
    {
        GamePhysicalObject::DestroyFallen();
    }
    else if (GetHealth() > 0)
    {
        mDowned.mPlayerDownTime = mDowned.mProtectionTime = 0; // nobody can revive him there
        mFlags.mIsDownAndOut = false;
        KillCharacter(GetId());
    }
}

void Actor::Update()
{
    GamePhysicalObject::Update();
    if (!IsEntityLive(*this))
    {
        return;
    }
    GoOnAsLastTold();
    RememberAimPoint();
    UpdateDowned();
    UpdateRevive();
    UpdateMarkupVolumeFlags();
    mItems.UpdateInventoryCategories();
    // Dead characters don't block others, but they have to land first. On a vehicle or a lift the body goes along until
    // the ragdoll takes its place.
    if (PhysicsComponent *body = GetPhysicsComponent(); body && GetHealth() <= 0 && !HasStateFlag(CollisionsOff) &&
                                                        body->HasLanded() && FindBodyCarrier(body) == kNoEntity)
    {
        SetCollisionsOff(true);
    }
}

/// Returns false for players of a match: when it restarts, they respawn where their team does then.
bool Actor::IsSaved() const
{
    return mPlayer == kNoEntity || !IsAdversarialGame();
}

void Actor::SendState()
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::ClassState, BuildActorState(), GetClassId()))
    {
        message->mSecondId = GetId();
        SendEntityMessage(*this, message, ToClientObjects);
    }
}

void Actor::WriteReplicatedState(Stream &stream) const
{
    GamePhysicalObject::WriteReplicatedState(stream);
    WriteStreamI32(stream, static_cast<i32>(mType));
    WriteStreamI32(stream, static_cast<i32>(mPosture));
    WriteStreamU32(stream, mPlayer);
    WriteStreamF32(stream, mMaximumHealth);
    WriteStreamBool(stream, mFlags.mCarriesFlag);
    WriteStreamBool(stream, mFlags.mHasSecondAppearance);
    WriteStreamU32(stream, mPlacings);
    RecordFields fields(stream, false);
    mItems.TransferFields(fields, true);
    WriteFallenPose(stream, GetId());
}

extern const EntityClass DRAVIK2_ENTITYCLASS_ACTOR = {
    .mId = kActorClass,
    .mName = "DRAVIK2_ENTITYCLASS_ACTOR",
    .mCreate = CreateEntity<Actor>,
    .mOnCreate = CreateClientFromMessage<ActorClient, EntityMessage>,
};

/// Level data has a class of its own for players. They are characters like all others.
extern const EntityClass DRAVIK2_ENTITYCLASS_PLAYER = {
    .mId = 0x8002,
    .mName = "DRAVIK2_ENTITYCLASS_PLAYER",
    .mCreate = CreateEntity<Actor>,
};
}
