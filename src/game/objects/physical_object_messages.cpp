#include "animation/animation_node.h"
#include "entity/messages/event_links.h"
#include "entity/messages/guidance_orders.h"
#include "entity/messages/message_router.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/model_client_object.h"
#include "game/objects/object_hooks.h"
#include "physics/physics_component.h"

namespace Kovra
{
static void Forward(const PhysicalObject &object, const EntityMessage &message,
                    Reliability reliability = Reliability::AsBefore)
{
    RepostEntityMessage(message, ToClientObjects, object.GetId(), reliability);
}

bool PassToAi(ObjectAi *ai, const EntityMessage &message)
{
    const bool isForAi = IsGuidanceOrder(message.mId) || message.mId == MessageId::ReplaceBehaviourTree ||
                         message.mId == MessageId::OfferAttractor || message.mId == MessageId::ReleaseFromAttractor;
    if (isForAi && ai)
    {
        ai->QueueMessageCopy(message);
    }
    return isForAi;
}

void PhysicalObject::ApplyAnimation(const ObjectAnimationPayload &request)
{
    mAnimation = request.mAnimation;
    mAnimationFlags = request.mFlags;
    mAnimationTime = 0;
    // This is no speed, but the share of its length at which the clip ends (ModelClientObject::ApplyAnimationState).
    mAnimationRate = request.mHasRate ? request.mRate : request.mFlags & AnimationNode::Reversed ? 0.0f : 1.0f;
}

void PhysicalObject::KeepForClient(const EntityMessage &message)
{
    if (FindClientObject(GetId()))
    {
        Forward(*this, message);
        return;
    }
    ReleaseEntityMessage(mPendingClientMessage);
    mPendingClientMessage = CloneEntityMessage(message);
}

/// Finds the body of the parent. For a container, that of the part with the locator.
static BodyId FindParentBody(EntityId parent, NameHash locator)
{
    const PhysicalObject *object = FindPhysicalObject(parent);
    const ContainerClient *container = object ? nullptr : FindContainerClient(parent);
    ModelObject *part =
        container && container->GetContent() ? container->GetContent()->FindLocatorModel(locator) : nullptr;
    const PhysicsComponent *body = object                    ? object->GetPhysicsComponent()
                                   : part && part->GetBody() ? part->GetBody()
                                   : container               ? container->FindFirstBody()
                                                             : nullptr;
    return body ? body->GetBodyId() : kNoBody;
}

bool PhysicalObject::AttachTo(const EntityMessage &message)
{
    const auto *request = message.GetPayload<AttachPayload>(); // the other requests begin like it
    if (!request || mAttachParent != kNoEntity || request->mParent == GetId())
    {
        return false;
    }
    const bool linksBodies = message.mId == MessageId::LinkToEntity;
    mAttachParent = request->mParent;
    mAttachParameter = linksBodies || message.mId == MessageId::AttachToEntity ? request->mParameter : 0; // a locator
    SetStateFlag(LinkedToParent, linksBodies);
    if (mPhysics && linksBodies)
    {
        mSavedBodyKind = static_cast<u32>(mPhysics->GetKind());
        mPhysics->SetPhysicsComponentMode(BodyKind::OwnerMoved);
        mPhysics->SetPhysicsBodyLink(FindParentBody(mAttachParent, mAttachParameter));
    }
    else if (mPhysics)
    {
        mPhysics->SetPhysicsBodyInactive(true);
    }
    ReleaseEntityMessage(std::exchange(mAttachRequest, CloneEntityMessage(message)));
    Forward(*this, message, Reliability::Yes);
    return true;
}

bool PhysicalObject::Detach()
{
    if (mAttachParent == kNoEntity)
    {
        return false;
    }
    if (const ModelClientObject *client = FindModelClientObject(GetId()); client && client->GetModel())
    {
        const Vector3 position = client->GetPosition();
        SetOrientation(client->GetOrientation());
        SetPosition(position);
    }
    mAttachParent = kNoEntity;
    mAttachParameter = 0;
    ReleaseEntityMessage(std::exchange(mAttachRequest, nullptr));
    if (mPhysics && HasStateFlag(LinkedToParent))
    {
        mPhysics->SetPhysicsComponentMode(static_cast<BodyKind>(mSavedBodyKind));
        mPhysics->SetPhysicsBodyLink(kNoBody);
    }
    else if (mPhysics)
    {
        mPhysics->SetPhysicsBodyInactive(!IsBodyWanted());
    }
    SetStateFlag(LinkedToParent, false);
    SendToClientObjects(*this, CreateEntityMessage(MessageId::Detach, 0, GetClassId()));
    return true;
}

bool PhysicalObject::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Destroy:
        FireDestroyedEvent();
        DestroyEntityAndNotify(*this);
        return true;
    case MessageId::PlayObjectAnimation:
        if (const auto *request = message.GetPayload<ObjectAnimationPayload>())
        {
            ApplyAnimation(*request);
            Forward(*this, message);
        }
        return true;
    case MessageId::SetAnimationClock:
        if (const auto *clock = message.GetPayload<AnimationClockPayload>())
        {
            mClockCycle = clock->mChanges & 1 ? static_cast<u8>(clock->mCycle) : mClockCycle;
            if (clock->mChanges & 2 && clock->mSpeed >= 0 && clock->mSpeed <= 655)
            {
                mClockSpeed = static_cast<u16>(clock->mSpeed * 100 + 0.5f);
            }
            Forward(*this, message);
        }
        return true;
    case MessageId::Hide:
    case MessageId::Unhide:
        SetStateFlag(Hidden, message.mId == MessageId::Hide);
        Forward(*this, message);
        return true;
    case MessageId::CollisionsOn:
    case MessageId::CollisionsOff:
        SetCollisionsOff(message.mId == MessageId::CollisionsOff);
        RefreshNavBlocking(false);
        return true;
    case MessageId::SetDamageable:
        if (const auto *flag = message.GetPayload<FlagPayload>())
        {
            mIsDamageable = flag->mValue & 1;
        }
        return true;
    case MessageId::AiMoveEnded:
        KeepForClient(message);
        return true;
    case MessageId::PlayLineOfSender:
        RepostEntityMessage(message, ToAllMachines, GetId());
        return true;
    case MessageId::ForwardToClients:
        if (IsEntityLive(*this))
        {
            Forward(*this, message);
        }
        return true;
    case MessageId::RestoreHealth:
        mHealth = mMaximumHealth;
        return true;
    case MessageId::BlastRequest:
        HandleBlastRequest(message);
        return true;
    case MessageId::RequestMove:
    case MessageId::EndMove:
        Forward(*this, message, Reliability::Yes);
        return true;
    case MessageId::LoadAnimationSet:
    case MessageId::RemoveAnimationEntry:
    case MessageId::FinishAnimationEntry:
    case MessageId::StopAnimationEntry:
    case MessageId::StartAnimationEntry:
    case MessageId::SetAnimationEntryValue:
    case MessageId::RestartAnimationSet:
        Forward(*this, message, Reliability::Yes);
        return true;
    case MessageId::FireKeyedLinks:
        if (const auto *key = message.GetPayload<WordPayload>())
        {
            FireKeyedLinkSets(key->mValue);
        }
        return true;
    case MessageId::HideByOwner: // its client half does that
        return true;
    case MessageId::AttachToEntity:
    case MessageId::LinkToEntity:
    case MessageId::AttachAtPoint:
    case MessageId::AttachAtPointOfPart:
    case MessageId::AttachAtLocator:
        return AttachTo(message);
    case MessageId::Detach:
        return Detach();
    case MessageId::SetTransform:
        if (const auto *place = message.GetPayload<TransformPayload>())
        {
            SetTransform(place->mPosition, MatrixFromQuaternion(NormalisedQuaternion(place->mRotation)), true);
        }
        return true;
    case MessageId::MoveSequenceEnded:
        return true;
    default:
        return PassToAi(mAi, message) || BaseEntity::HandleMessage(message);
    }
}

void PhysicalObject::FireKeyedLinkSets(u32 key)
{
    for (u32 i = 0; i < mKeyedLinkSets.GetCount(); ++i) // by index: their messages may come back here
    {
        if (mKeyedLinkSets[i].mKey == key)
        {
            FireLinkSetByIndex(mKeyedLinkSets[i].mLinkSet, GetId());
        }
    }
}
}
