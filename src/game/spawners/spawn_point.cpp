#include "game/spawners/spawn_point.h"

#include "ai/squads/squad.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/property_names.h"
#include "game/spawners/spawn_request.h"
#include "resources/blueprints/blueprint_store.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kPlainVersion = 4;
static constexpr u32 kGameVersion = 1004;

static constinit ClassInstanceTable<SpawnPoint> sSpawnPoints{64};

const ClassInstanceTable<SpawnPoint> &GetSpawnPoints()
{
    return sSpawnPoints;
}

void SendToSpawned(const BaseEntity &spawner, MessageId message, const DynamicArray<EntityId> &objects)
{
    DynamicArray<EntityId> copy; // removed objects leave the list
    for (const EntityId object : objects)
    {
        copy.GrowAndAppend(object);
    }
    for (const EntityId object : copy)
    {
        SendEntityMessage(spawner, CreateEntityMessage(message), object);
    }
}

i32 ChangeSpawnLimit(const EntityMessage &message, i32 limit, i32 least)
{
    const auto *change = message.GetPayload<RelativeValuePayload>();
    if (!change)
    {
        return limit;
    }
    return change->mIsRelative ? static_cast<i32>(std::clamp<i64>(i64(limit) + change->mValue, least, 9999))
                               : change->mValue;
}

bool RemoveSpawnedId(DynamicArray<EntityId> &objects, EntityId object)
{
    for (u32 i = 0; i < objects.GetCount(); ++i)
    {
        if (objects[i] == object)
        {
            return objects.RemoveArrayElements(i);
        }
    }
    return false;
}

bool ReplaceSpawnedId(DynamicArray<EntityId> &objects, EntityId object, EntityId next)
{
    EntityId *const place = std::find(objects.begin(), objects.end(), object);
    if (place == objects.end())
    {
        return false;
    }
    *place = next;
    return true;
}

SpawnPoint::SpawnPoint(EntityId id) : OrientedNode(kClass, id), mLastSpawnTime(gFrameTimer.mScaledTime)
{
    sSpawnPoints.AddClassInstance(*this);
}

SpawnPoint::~SpawnPoint()
{
    sSpawnPoints.RemoveClassInstance(*this);
}

bool SpawnPoint::CanSpawnHere(bool ignoresInPlay) const
{
    const bool hasRoom = ignoresInPlay || mMaxInPlay == kNoLimit || i32(mInPlay.GetCount()) < mMaxInPlay;
    return hasRoom && (mMaxToSpawn == kNoLimit || mSpawnedTotal < mMaxToSpawn);
}

bool SpawnPoint::IsRested() const
{
    return gFrameTimer.mScaledTime - mLastSpawnTime > mReuseDelay;
}

bool SpawnPoint::IsTemplateAllowed(const Blueprint *blueprint) const
{
    const auto isOfKind = [blueprint](const SpawnTemplate &allowed)
    {
        const Blueprint *each = blueprint;
        while (each && each->mName != allowed.mBlueprintName)
        {
            each = each->mParent;
        }
        return each != nullptr;
    };
    return mTemplates.IsEmpty() || std::any_of(mTemplates.begin(), mTemplates.end(), isOfKind);
}

const OrientedNode &SpawnPoint::GetPlace() const
{
    const Node *node = mSpawnPointFlags & UsesPositionNode ? GetNodes().FindClassInstance(mPositionNode) : nullptr;
    return node && node->IsKindOf(OrientedNode::kClass) ? *static_cast<const OrientedNode *>(node) : *this;
}

PhysicalObject *SpawnPoint::Spawn(const SpawnRequest &request)
{
    const SpawnTemplate &whom = request.mTemplate;
    const Blueprint *blueprint = FindBlueprint(whom.mBlueprintCategory, whom.mBlueprintName);
    const i32 classId = GetBlueprintInteger(blueprint, ActorAttribute::kClassId, 0);
    BaseEntity *entity = classId != 0 ? CreateEntityOfClass(static_cast<u16>(classId)) : nullptr;
    if (!entity)
    {
        return nullptr;
    }
    entity->mBlueprintName = whom.mBlueprintName;
    entity->mBlueprintCategory = whom.mBlueprintCategory;
    PhysicalObject *object = FindPhysicalObject(entity->GetId());
    if (!object)
    {
        entity->MarkForDestroy();
        return nullptr;
    }
    PlaceSpawned(*object, request);
    ++mSpawnedTotal;
    mLastSpawnTime = gFrameTimer.mScaledTime;
    mInPlay.GrowAndAppend(object->GetId());
    if (!(mSpawnPointFlags & HasToldLimit) && mSpawnedTotal == mMaxToSpawn)
    {
        mSpawnPointFlags |= HasToldLimit;
        FireEvent(SpawnerEvent::kLimitReached);
    }
    return object;
}

void SpawnPoint::PlaceSpawned(PhysicalObject &object, const SpawnRequest &request) const
{
    ApplyObjectBlueprint(object);
    const OrientedNode &place = GetPlace();
    object.SetTransform(place.mPosition, MatrixFromQuaternion(place.GetRotation()), false);
    if (Actor *actor = FindActor(object.GetId()))
    {
        actor->mTree = request.mTemplate.mVariant != 0 ? request.mTemplate.mVariant : actor->mTree;
        actor->ChooseSkin();
        actor->GiveFirstItems();
        actor->mGuidanceNode = request.mController != kNoEntity ? request.mGuidanceNode : mGuidanceNode;
        if (Squad *squad = GetSquads().FindClassInstance(mSquad != kNoEntity ? mSquad : request.mSquad))
        {
            squad->AddMember(actor->GetId());
        }
        actor->mFlags.mIsDownAndOut = request.mTemplate.mIsDownAndOut || mSpawnsDownAndOut;
        actor->SetStateFlag(PhysicalObject::Hidden, mSpawnsHidden);
    }
}

void SpawnPoint::FinishSpawn(PhysicalObject &object, const SpawnRequest &request)
{
    if (Actor *actor = FindActor(object.GetId()))
    {
        actor->mSpawner = request.mController;
        actor->mSpawnPoint = GetId();
        actor->CreateAiController();
        TypedValue stance;
        stance.AssignEnumValue({request.mTemplate.mStance, SpawnTemplate::kStanceType});
        actor->SetProperty(MindProperty::kAwareness, stance);
    }
    object.ReapplyState();
    if (HasLevelStarted())
    {
        object.ReplicateState(kNoEntity, true);
    }
    FireEvent(SpawnerEvent::kSpawned);
}

void SpawnPoint::CheckLimits()
{
    const bool isSpent = mMaxToSpawn != kNoLimit && mSpawnedTotal >= mMaxToSpawn;
    if (isSpent && mInPlay.IsEmpty() && !(mSpawnPointFlags & HasToldAllDead))
    {
        mSpawnPointFlags |= HasToldAllDead;
        FireEvent(SpawnerEvent::kAllDead);
    }
    if (isSpent && !(mSpawnPointFlags & HasToldLimit))
    {
        mSpawnPointFlags |= HasToldLimit;
        FireEvent(SpawnerEvent::kLimitReached);
    }
}

bool SpawnPoint::NoteSpawnedEnd(EntityId object, bool wasKilled)
{
    if (!RemoveSpawnedId(mInPlay, object))
    {
        return false;
    }
    if (IsEntityLive(*this))
    {
        if (wasKilled)
        {
            FireEvent(SpawnerEvent::kKilled);
        }
        mSpawnPointFlags &= ~u32(HasToldAllDead); // a higher limit may have brought more
        CheckLimits();
    }
    return true;
}

bool SpawnPoint::ReplaceSpawnedId(EntityId object, EntityId next)
{
    return Kovra::ReplaceSpawnedId(mInPlay, object, next);
}

void SpawnPoint::AnswerRequest(const EntityMessage &message)
{
    const auto *asked = message.GetPayload<SpawnRequestPayload>();
    if (!asked || !IsEntityLive(*this) || !CanSpawnHere(asked->mIgnoresLimit != 0))
    {
        return;
    }
    SpawnRequest request;
    request.mPoint = GetId();
    request.mTemplate = MakeSpawnTemplate(*asked, message.GetPayload<GameSpawnRequestPayload>());
    if (!request.mTemplate.IsNamed())
    {
        const i32 choice = mChooser.Choose(mTemplates);
        if (choice < 0)
        {
            return;
        }
        request.mTemplate = mTemplates[static_cast<u32>(choice)];
    }
    if (PhysicalObject *object = Spawn(request))
    {
        FinishSpawn(*object, request);
    }
}

bool SpawnPoint::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::RequestSpawn:
        AnswerRequest(message);
        return true;
    case MessageId::DestroySpawned:
        SendToSpawned(*this, MessageId::Destroy, mInPlay);
        return true;
    case MessageId::KillSpawned:
        SendToSpawned(*this, MessageId::MakeDead, mInPlay);
        return true;
    case MessageId::SetMaxInPlay:
        mMaxInPlay = ChangeSpawnLimit(message, mMaxInPlay, 1);
        return true;
    case MessageId::SetMaxToSpawn:
        mMaxToSpawn = ChangeSpawnLimit(message, mMaxToSpawn, kNoLimit);
        CheckLimits();
        return true;
    case MessageId::ResetSpawnCount:
        mSpawnPointFlags &= ~u32(HasToldAllDead | HasToldLimit);
        mSpawnedTotal = 0;
        return true;
    default:
        return OrientedNode::HandleMessage(message);
    }
}

bool SpawnPoint::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case SpawnerProperty::kInPlay:
        outValue.AssignIntValue(static_cast<i32>(mInPlay.GetCount()));
        return true;
    case SpawnerProperty::kTotal:
        outValue.AssignIntValue(mSpawnedTotal);
        return true;
    default:
        return OrientedNode::GetProperty(key, outValue, query);
    }
}

void SpawnPoint::TransferPlainFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kPlainVersion);
    OrientedNode::TransferFields(fields);
    if (version > kPlainVersion)
    {
        return fields.Fail("a spawn point is of a newer version");
    }
    fields(mSpawnPointFlags, mMaxToSpawn, mMaxInPlay, mReuseDelay);
    fields.Set(mSpawnPointFlags, mSpawnPointFlags | (version < 4 ? UsesPositionNode : 0u));
    fields.Set(mLastSpawnTime, gFrameTimer.mScaledTime - fields.Value(gFrameTimer.mScaledTime - mLastSpawnTime));
    fields.List(mTemplates,
                [&](const SpawnTemplate &each)
                { version >= 2 ? fields(each) : fields(each.mBlueprintName, each.mBlueprintCategory); });
    fields(mPositionNode);
    fields.Unused(version < 3 ? 4 : 0);
    fields(mSpawnedTotal, mInPlay);
    for (const SpawnTemplate &each : mTemplates)
    {
        fields.If(version == 1, each.mWeight);
    }
    const u32 kind = version >= 1 ? fields.Value(mChooser.GetKind()) : 0;
    if (fields.IsReading())
    {
        fields.Edit(mChooser).SetKind(kind);
        fields.Edit(mChooser).SetTurn(mSpawnedTotal);
    }
}

void SpawnPoint::TransferFields(RecordFields &fields) const
{
    const bool isOfGame = !fields.IsReading() || fields.GetStream().PeekWord() >= kFirstGameVersion;
    const u32 version = isOfGame ? fields.Value(kGameVersion) : 0;
    TransferPlainFields(fields);
    if (version <= kGameVersion)
    {
        fields.If(version >= 1001, mGuidanceNode);
        fields.If(version >= 1002, mSquad);
        fields.If(version >= 1003, mSpawnsHidden);
        fields.If(version >= 1004, mSpawnsDownAndOut);
    }
}

extern const EntityClass KovraEntityClass_SpawnPoint = {
    .mId = SpawnPoint::kClass,
    .mName = "KovraEntityClass_SpawnPoint",
    .mCreate = CreateEntity<SpawnPoint>,
};
}
