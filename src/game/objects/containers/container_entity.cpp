#include "game/objects/containers/container_entity.h"

#include "entity/classes/physics/physics_constraint.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/changed_rules.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_messages.h"
#include "game/objects/object_hooks.h"
#include "play/level_state.h"
#include "world/compound_object.h"
#include "world/object_types.h"
#include "world/part_lookups.h"
#include "world/rules/delayed_responses.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<ContainerEntity> sContainers{1024};

const ClassInstanceTable<ContainerEntity> &GetContainers()
{
    return sContainers;
}

ContainerEntity *FindContainer(EntityId id)
{
    return sContainers.FindClassInstance(id);
}

ContainerEntity::ContainerEntity(EntityId id) : BaseEntity(kClass, id)
{
    sContainers.AddClassInstance(*this);
    RemoveFromSyncTable(*this); // it sends its state itself when that changes
}

ContainerEntity::~ContainerEntity()
{
    delete mAi;
    DestroyContent();
    sContainers.RemoveClassInstance(*this);
}

void ContainerEntity::Shutdown()
{
    DestroyAiController();
    DestroyContent();
    BaseEntity::Shutdown();
}

// Content

void ContainerEntity::SetContent(u32 templateId, const StateWords &words)
{
    mTemplateId = templateId;
    mWords = words;
}

void ContainerEntity::DestroyContent()
{
    CancelDelayedResponses(RuleSide::Entity, GetId());
    ObjectState *state = mState;
    mState = nullptr;
    delete state;
    mStateTemplateId = 0;
    mMovedCount = mChangedCount = mPoseCount = mLostBodyCount = mValueCount = 0;
}

/// Sets the number of state words to that of its template's switches.
void ContainerEntity::FitWordCount()
{
    const ObjectTemplate *objectTemplate = FindTypedRecordById(mTemplateId);
    if (!objectTemplate || objectTemplate->mType != WorldObjectType::Compound)
    {
        return;
    }
    const u32 count = std::clamp<u32>(objectTemplate->GetSwitchCount(), 1, StateWords::kMost);
    std::fill(mWords.mWords + std::min(mWords.mCount, count), mWords.mWords + StateWords::kMost, 0);
    mWords.mCount = count;
}

void ContainerEntity::BuildContent(bool appliesWords)
{
    if (mState && mStateTemplateId != mTemplateId)
    {
        DestroyContent();
        mInitialMotion = {};
    }
    if (mState)
    {
        return;
    }
    mState = CreateObjectState(mTemplateId, *this, nullptr);
    if (!mState)
    {
        return;
    }
    mStateTemplateId = mTemplateId;
    StateContext context{.mOwner = GetId()};
    mState->Attach(nullptr, context);
    mValueCount = context.mValues;
    FitWordCount();
    if (appliesWords)
    {
        mState->SetIdList(mWords);
    }
}

void ContainerEntity::ReapplyState()
{
    BaseEntity::ReapplyState();
    BuildContent(true);
    if (mIsRestored && GetEffectiveState() == (Enabled | Frozen) && !mWasFrozen)
    {
        ShowFrozen();
    }
}

void ContainerEntity::SetStateWords(const StateWords &words)
{
    if (words == mWords)
    {
        return;
    }
    mWords = words;
    if (mState)
    {
        mState->SetIdList(mWords);
    }
    if (HasStarted())
    {
        SendState();
        if (IsNetworkGame())
        {
            MarkSyncEntryChanged(*this);
        }
    }
}

void ContainerEntity::SetMemberStateWords(u32 path, const StateWords &words, bool isOn)
{
    CompoundState *member = mState ? FindCompoundState(*mState, path) : nullptr;
    if (!member)
    {
        return;
    }
    StateWords own = member->GetIdList();
    u32 changed = member->GetChangedIds();
    const bool isFirst = (changed & kAnySwitch) == 0;
    if (!MergeMemberStateWords(own, changed, words, isOn ? kSwitchesOn : kSwitchesOff))
    {
        return;
    }
    mChangedCount += isFirst;
    member->SetOwnIdList(own, changed);
    member->ApplyIdList();
    MemberPartsPayload payload{.mPath = path, .mMask = isOn ? kSwitchesOn : 0xFFFF0000};
    __builtin_memcpy(payload.mParts, words.mWords, words.mCount * sizeof(NameHash));
    SendToClientObjects(*this, CreateEntityMessage(MessageId::SetMemberParts, payload));
}

bool ContainerEntity::SetSwitchedOn(bool isOn)
{
    if (isOn == mIsSwitchedOn)
    {
        return isOn;
    }
    mIsSwitchedOn = isOn;
    return SendToClientObjects(*this, isOn ? MessageId::ContainerOn : MessageId::ContainerOff);
}

bool ContainerEntity::ReleaseMemberPhysicsBlock(u32 path)
{
    ObjectState *member = mState ? mState->FindByPath(AlignPath(path)) : nullptr;
    if (!member || !member->ResetIds())
    {
        return false;
    }
    ++mLostBodyCount;
    SendToClientObjects(*this, CreateEntityMessage(MessageId::MemberLostBody, WordPayload{path}));
    return true;
}

/// Restores its state at the start of the level: whole, with all parts in place.
void ContainerEntity::RestoreContent(const EntityMessage &message)
{
    if (!mState)
    {
        return;
    }
    bool needsIt = mChangedCount > 0;
    constexpr u32 kTypes = TypeBit(WorldObjectType::Compound) | TypeBit(WorldObjectType::Value);
    const auto check = [&](ObjectState &state)
    {
        if (state.GetType() == WorldObjectType::Value)
        {
            const auto &value = static_cast<ValueState &>(state);
            needsIt = needsIt || value.GetValue() != value.GetTemplate().GetStartValue();
        }
    };
    VisitStatesOfTypes(*mState, kTypes, check);
    if (!needsIt)
    {
        return;
    }
    const auto restore = [](ObjectState &state)
    {
        if (state.GetType() == WorldObjectType::Value)
        {
            auto &value = static_cast<ValueState &>(state);
            value.SetValue(value.GetTemplate().GetStartValue());
        }
        else
        {
            auto &compound = static_cast<CompoundState &>(state);
            compound.SetOwnIdList(compound.GetIdList(), 0);
        }
    };
    VisitStatesOfTypes(*mState, kTypes, restore);
    mState->DropTransform();
    mMovedCount = mChangedCount = 0;
    mState->SetIdList(mWords);
    RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
    if (ContainerClient *client = FindContainerClient(GetId()))
    {
        client->WakeBodies(0);
    }
    SetUpdateListExcluded(false);
}

// Position

void ContainerEntity::SetPlace(const Vector3 &position, const Quaternion &orientation)
{
    mPosition = position;
    mOrientation = orientation;
}

void ContainerEntity::SetContainerTransform(const Vector3 &position, const Quaternion &orientation)
{
    SetPlace(position, orientation);
    SendToClientObjects(*this, CreateEntityMessage(MessageId::SetTransform, TransformPayload{position, orientation}));
}

void ContainerEntity::SetInitialMotion(const Vector3 &linear, const Vector3 &angular)
{
    mInitialMotion = {linear, angular, true};
}

Vector3 ContainerEntity::GetPlace() const
{
    const ContainerClient *client = FindContainerClient(GetId());
    return client ? client->GetPosition() : mPosition;
}

bool ContainerEntity::GetPosition(Vector3 &outPosition) const
{
    outPosition = GetPlace();
    return true;
}

bool ContainerEntity::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    return (mAi && mAi->GetProperty(key, outValue, query)) ||
           GetPlaceProperty(key, GetPlace(), MatrixFromQuaternion(mOrientation), outValue) ||
           BaseEntity::GetProperty(key, outValue, query);
}

bool ContainerEntity::SetProperty(NameHash key, const TypedValue &value)
{
    return (mAi && mAi->SetProperty(key, value)) || BaseEntity::SetProperty(key, value);
}

WorldObject *ContainerEntity::FindClientContent() const
{
    const ContainerClient *client = FindContainerClient(GetId());
    return client ? client->GetContent() : nullptr;
}

bool ContainerEntity::GetStoredPartVelocities(u32 path, Vector3 &outLinear, Vector3 &outAngular) const
{
    const ObjectState *part = mState ? mState->FindByPath(AlignPath(path)) : nullptr;
    if (mInitialMotion.mIsSet)
    {
        outLinear = mInitialMotion.mLinear;
        outAngular = mInitialMotion.mAngular;
        return true;
    }
    const BodyStateRecord *place = part ? part->GetTransform() : nullptr;
    if (!place)
    {
        return false;
    }
    outLinear = place->mLinearVelocity;
    outAngular = place->mAngularVelocity;
    return true;
}

/// Stores the transforms of the bodies that have moved.
void ContainerEntity::RecountMembers() const
{
    mIsMoving = false;
    const ContainerClient *client = FindContainerClient(GetId());
    if (!client || !mState)
    {
        return;
    }
    const auto take = [&](const ModelObject &model, const PhysicsComponent &body)
    {
        if (!model.IsFree() || body.IsPhysicsBodyInactive())
        {
            return;
        }
        const bool isMoving = !body.IsPhysicsBodyAtRest();
        mIsMoving = mIsMoving || isMoving;
        ObjectState *part = mState->FindByPath(AlignPath(model.mPath));
        // A part that never moved has no transform of its own, so it isn't saved. In a network game it gets one as soon
        // as others have moved: it might fall on another machine.
        const bool isAmongMoved = IsNetworkGame() && mMovedCount > 0;
        if (part && (isMoving || isAmongMoved || part->GetTransform()))
        {
            mMovedCount += part->TakeBodyTransform(body);
        }
    };
    client->VisitBodies(take);
}

/// Stores the positions of clips and the remaining strength of joints, which only the client half knows.
void ContainerEntity::TakeClientValues() const
{
    WorldObject *content = FindClientContent();
    if (!mState || !content)
    {
        return;
    }
    const auto take = [content](ObjectState &state)
    {
        const WorldObject *object = state.mPath != kNoPath ? content->FindByPath(AlignPath(state.mPath)) : nullptr;
        if (!object || object->GetType() != state.GetType())
        {
            return;
        }
        if (state.GetType() == WorldObjectType::Model)
        {
            static_cast<ModelState &>(state).mValue = static_cast<const ModelObject *>(object)->GetClipPosition();
        }
        else
        {
            static_cast<ConstraintState &>(state).Bind(*object);
        }
    };
    VisitStatesOfTypes(*mState,
                       TypeBit(WorldObjectType::Model) | TypeBit(WorldObjectType::TwoBodyConstraint) |
                           TypeBit(WorldObjectType::OneBodyConstraint),
                       take);
}

void ContainerEntity::Update()
{
    const bool wasMoving = mIsMoving;
    RecountMembers();
    mInitialMotion.mIsSet = false;
    mHasUntold = IsNetworkGame() && (mIsMoving || mHasUntold);
    if (IsNetworkGame() && mIsTelling != mHasUntold)
    {
        mIsTelling = !mIsTelling;
        AddToSyncTable(*this, mIsTelling);
    }
    if (wasMoving && !mIsMoving && mState)
    {
        // It blocks different paths where it has come to rest.
        const auto collect = [](ObjectState &state) { state.ReapplyWaypointBlocking(!state.Has(ObjectState::IsOff)); };
        VisitStatesOfTypes(*mState, TypeBit(WorldObjectType::Model), collect);
    }
    if (!mIsMoving && !mHasUntold)
    {
        Rest();
    }
}

void ContainerEntity::OnActivated()
{
    if (mWasFrozen)
    {
        if (ContainerClient *client = FindContainerClient(GetId()))
        {
            client->SetBodiesInactive(false);
        }
    }
    BaseEntity::OnActivated();
    mWasFrozen = false;
    BlockWays(true);
    TellAi(MessageId::Activate);
}

void ContainerEntity::OnDeactivated()
{
    TellAi(MessageId::Deactivate);
    mWasFrozen = IsFrozen();
    if (mWasFrozen)
    {
        if (ContainerClient *client = FindContainerClient(GetId()))
        {
            client->SetBodiesInactive(true);
        }
    }
    RecountMembers();
    TakeClientValues();
    BaseEntity::OnDeactivated();
    if (!mWasFrozen)
    {
        mWasSeen = true;
        BlockWays(false);
    }
}

/// A frozen container stays visible until it is disabled too.
void ContainerEntity::OnStateChanged(u8 before, u8 now)
{
    if (mWasFrozen && before == (Enabled | Frozen) && !(now & Enabled))
    {
        mWasFrozen = false;
        mWasSeen = true;
        SendToClientObjects(*this, MessageId::Destroy);
        BlockWays(false);
        return;
    }
    BaseEntity::OnStateChanged(before, now);
}

/// Shows a container that was frozen when it was saved.
void ContainerEntity::ShowFrozen()
{
    mWasFrozen = true;
    ReplicateState(kNoEntity, true);
    if (ContainerClient *client = FindContainerClient(GetId()))
    {
        client->SetBodiesInactive(true);
    }
}

/// Rebuilds the joints that hold its bodies, which have changed.
void ContainerEntity::RebuildJoints() const
{
    for (PhysicsConstraint *constraint : GetPhysicsConstraints())
    {
        if (constraint->UsesBody(GetId()))
        {
            constraint->BuildJoint();
        }
    }
}

void ContainerEntity::OnClientContentChanged()
{
    if (ContainerClient *client = mWasFrozen ? FindContainerClient(GetId()) : nullptr)
    {
        client->SetBodiesInactive(true);
    }
    if (IsActive())
    {
        BlockWays(true);
    }
    RebuildJoints();
    SetUpdateListExcluded(false);
}

// AI controller

void ContainerEntity::CreateAiController()
{
    mAi = mAi || !gObjectHooks.mCreateContainerAi ? mAi : gObjectHooks.mCreateContainerAi(*this);
    if (mAi && !mAi->IsRunning())
    {
        mAi->Start();
    }
}

void ContainerEntity::DestroyAiController()
{
    if (ObjectAi *ai = std::exchange(mAi, nullptr))
    {
        ai->Stop();
        delete ai;
    }
}

/// Queues a message for its AI as if another entity had sent it.
void ContainerEntity::TellAi(MessageId id)
{
    EntityMessage *message = mAi ? CreateEntityMessage(id) : nullptr;
    if (message)
    {
        message->mAddress = message->mSecondId = GetId();
        mAi->QueueMessageCopy(*message);
    }
    ReleaseEntityMessage(message);
}

void ContainerEntity::ApplyBlueprint(const Blueprint &blueprint)
{
    if (mAi)
    {
        mAi->ApplyBlueprint(blueprint);
    }
}

// Rules

bool ContainerEntity::IsFromCheckpoint() const
{
    return mIsRestored && IsLevelFromCheckpoint();
}

void ContainerEntity::RunRules()
{
    // Events from before a checkpoint don't happen again when it is loaded.
    const bool isNews = !IsFromCheckpoint();
    mIsRestored = false;
    RunChangedRules(mRuleStates, RuleSide::Entity, GetId(), *this, isNews);
}

/// Runs the rules of the part at this path, and of the parts around it that listen to triggers too.
void ContainerEntity::TriggerRules(u32 path, u32 trigger)
{
    for (; path != kNoPath; path = path == 0 ? kNoPath : path >> 8)
    {
        CompoundState *part = mState ? FindCompoundState(*mState, path) : nullptr;
        if (!part || !part->Has(ObjectState::HasTriggers))
        {
            return;
        }
        if (part->GetRules() && part->GetTemplate().HasTrigger(trigger))
        {
            part->GetRules()->Run({RuleSide::Entity, GetId(), path, trigger}, *this);
        }
    }
}

bool ContainerEntity::GetPieceStates(PartPath part, StateWords &outStates) const
{
    const CompoundState *compound = mState ? FindCompoundState(*mState, part) : nullptr;
    if (compound)
    {
        outStates = compound->GetTemplate().ResolveWords(compound->GetIdList(), compound->GetValuePercent());
    }
    return compound != nullptr;
}

static const CompoundState *FindStateWithin(const CompoundState &part, u32 templateId)
{
    if (part.mTemplate.mId == templateId)
    {
        return &part;
    }
    for (const ObjectState *member : part.GetMembers())
    {
        if (!member || member->GetType() != WorldObjectType::Compound)
        {
            continue;
        }
        if (const CompoundState *found = FindStateWithin(static_cast<const CompoundState &>(*member), templateId))
        {
            return found;
        }
    }
    return nullptr;
}

PartPath ContainerEntity::FindPartWithin(PartPath part, u32 templateId) const
{
    const CompoundState *compound = mState ? FindCompoundState(*mState, part) : nullptr;
    const CompoundState *found = compound ? FindStateWithin(*compound, templateId) : nullptr;
    return found ? found->mPath : kNoPart;
}

void ContainerEntity::DamagePart(PartPath part, f32 amount)
{
    Vector3 place = GetPlace();
    Matrix3 orientation;
    WorldObject *content = FindClientContent();
    if (CompoundObject *compound = content ? FindTaggedChild(*content, part) : nullptr)
    {
        compound->GetMainPlace(false, place, orientation);
    }
    DamageMember(part, amount, place);
}

void ContainerEntity::FireRuleEvent(u32 event)
{
    FireEvent(static_cast<u16>(event));
}

void ContainerEntity::SwitchPieces(PartPath part, const StateWords &words, bool isOn)
{
    SetMemberStateWords(part, words, isOn);
}

// Messages

/// Handles the messages that change its state words.
bool ContainerEntity::HandleWordMessage(const EntityMessage &message)
{
    StateWords words = mWords;
    if (message.mId == MessageId::ReplaceFirstPart)
    {
        const auto *word = message.GetPayload<WordPayload>();
        words.mWords[0] = word ? word->mValue : words.mWords[0];
    }
    else if (message.mId == MessageId::ReplacePart)
    {
        const auto *part = message.GetPayload<PartPayload>();
        if (part && part->mIndex < words.mCount)
        {
            words.mWords[part->mIndex] = part->mPart;
        }
    }
    else if (const auto *parts = message.GetPayload<PartsPayload>())
    {
        for (u32 i = 0; i < words.mCount; ++i)
        {
            words.mWords[i] = parts->mParts[i] ? parts->mParts[i] : words.mWords[i];
        }
    }
    SetStateWords(words);
    return true;
}

bool ContainerEntity::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Destroy:
        FireEvent(EventDestroyed);
        DestroyEntityAndNotify(*this);
        return true;
    case MessageId::RestoreHealth:
        RestoreContent(message);
        return true;
    case MessageId::ReplaceFirstPart:
    case MessageId::ReplacePart:
    case MessageId::ReplaceParts:
        return HandleWordMessage(message);
    case MessageId::BlastRequest:
        HandleBlastRequest(message);
        return true;
    case MessageId::Damage:
    case MessageId::PackedDamage:
        if (DamageEvent event; ReadDamageEvent(message, event) && FilterDuplicateDamageEvent(event, message.mTimeStamp))
        {
            TakeDamage(event);
        }
        return true;
    case MessageId::EntityHit:
    case MessageId::PackedEntityHit:
        RepostEntityMessage(message, ToClientObjects, GetId());
        return true;
    case MessageId::ContainerOn:
    case MessageId::ContainerOff:
        SetSwitchedOn(message.mId == MessageId::ContainerOn);
        return true;
    default:
        return PassToAi(mAi, message) || BaseEntity::HandleMessage(message);
    }
}

extern const EntityClass KovraEntityClass_Container = {ContainerEntity::kClass,
                                                       "KovraEntityClass_Container",
                                                       CreateRegisteredContainer,
                                                       nullptr,
                                                       nullptr,
                                                       [](const EntityMessage &message)
                                                       {
                                                           ClientObject *client =
                                                               CreateRegisteredContainerClient(message.mSecondId);
                                                           if (client)
                                                           {
                                                               client->HandleMessage(message);
                                                           }
                                                           return client;
                                                       }};
}
