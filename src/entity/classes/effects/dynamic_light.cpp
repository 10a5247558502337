/*
 * Runs lights in two halves: an entity that keeps the definition and its animation, and a client
 * object that keeps the light itself. Trigger, untrigger and blend messages change the entity's
 * animation and are reposted to the client, which handles them with the same function.
 * ReplicateState sends what a new client needs, SendState just the animation's state. Both halves
 * take part in updates while something is animated, and clients are listed in a table so that they
 * can be found by id.
 */
#include "entity/classes/effects/dynamic_light.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
static constinit ClassInstanceTable<DynamicLightClient> sClients{256};

/// Handles the messages that both halves treat alike. Returns false for others.
static bool AnimateByMessage(LightAnimation &animation, const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Trigger:
        SwitchLightOn(animation);
        return true;
    case MessageId::Untrigger:
        SwitchLightOff(animation);
        return true;
    case MessageId::BlendLight:
        // A blend without a valid payload changes nothing but still counts as handled, so the base
        // class does not see it.
        if (const auto *blend = message.GetPayload<BlendLightPayload>())
        {
            StartLightBlend(animation, *blend);
        }
        return true;
    default:
        return false;
    }
}

/// Other lights take no time that freezing would save.
static bool IsWorthFreezing(const LightDefinition &light)
{
    return (light.mFlags & LightDefinition::Animated) || light.mKind == LightKind::Global;
}

DynamicLight::DynamicLight(EntityId id) : BaseEntity(kClass, id)
{
    // Copies the defaults onto themselves; the point is to derive the animation and mFreezable
    // from them.
    SetDefinition(mDefinition);
    AddToSyncTable(*this, false);
}

void DynamicLight::SetDefinition(const LightDefinition &definition)
{
    CopyLightSettings(mDefinition, definition, kAllLightGroups);
    // Has to follow the copy, since the animation and mFreezable are both worked out from the new
    // settings.
    ResetLightAnimation(mAnimation, mDefinition);
    mFreezable = IsWorthFreezing(mDefinition);
}

bool DynamicLight::HandleMessage(const EntityMessage &message)
{
    if (!AnimateByMessage(mAnimation, message))
    {
        return BaseEntity::HandleMessage(message);
    }
    // Update leaves the list when nothing runs, so a message that may start something has to bring
    // the light back.
    SetUpdateListExcluded(false);
    if (message.mId == MessageId::BlendLight && (mAnimation.mBlendFlags & BlendLightPayload::Enables))
    {
        SetEntityEnabled(true);
    }
    // Checked after a blend may have enabled the entity, so that its new state counts.
    if (IsEntityLive(*this))
    {
        RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
    }
    return true;
}

void DynamicLight::Update()
{
    const bool staysOn = AdvanceLightFade(mAnimation, mDefinition);
    // Decided after the fade has advanced, so the frame that ends an animation is also the last
    // update until another message comes.
    SetUpdateListExcluded(!mAnimation.IsRunning());
    if (!staysOn)
    {
        SetEntityEnabled(false);
    }
}

bool DynamicLight::GetPosition(Vector3 &outPosition) const
{
    outPosition = mDefinition.mPosition;
    return true;
}

void DynamicLight::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kLightRecordVersion);
    // Records before version 11 skip the base fields, so this value stands until the last step
    // narrows it to lights worth freezing.
    fields.Set(mFreezable, true);
    if (version >= 11)
    {
        BaseEntity::TransferFields(fields);
    }
    TransferLight(fields, mDefinition, version);
    if (fields.IsReading())
    {
        // Gives a full starting state from the definition just read. A stored animation overwrites
        // it; records before version 12, or with the flag unset, keep it.
        ResetLightAnimation(fields.Edit(mAnimation), mDefinition);
    }
    if (version >= 12 && fields.Value(true))
    {
        TransferLightAnimation(fields, mAnimation, version);
    }
    if (fields.IsReading())
    {
        // Membership of the update list is not stored but follows from the animation, so this
        // comes after both ways of setting it.
        fields.Edit(*this).SetUpdateListExcluded(!mAnimation.IsRunning());
    }
    fields.Set(mFreezable, mFreezable && IsWorthFreezing(mDefinition));
}

void DynamicLight::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    // The client chooses its reader by the same IsNetworkGame test, so both ends must use the same
    // form. The animation block follows the definition in either case.
    IsNetworkGame() ? WriteLightCreationRecord(mDefinition, data) : WriteLightDefinition(mDefinition, data);
    WriteLightAnimationBlock(mAnimation, data);
    SendCreationData(*this, data, player, reliable);
}

void DynamicLight::SendState()
{
    SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, GetLightState(mAnimation)), ToClientObjects);
}

DynamicLightClient::DynamicLightClient(EntityId id) : ClientObject(DynamicLight::kClass, id)
{
    // Lets MoveDynamicLight and RefreshMovingLights reach this object. The destructor must take it
    // out again, or the table would keep a dangling pointer.
    sClients.AddClassInstance(*this);
}

DynamicLightClient::~DynamicLightClient()
{
    sClients.RemoveClassInstance(*this);
}

bool DynamicLightClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::CreateClient)
    {
        MemoryStream stream(message.mPayload, message.mPayloadSize);
        mLight.RestoreDynamicLight(stream, IsNetworkGame());
        // A stream that ran short may have left the light half read, so it is not shown.
        mLight.SetLive(IsEntityLive(*this) && !stream.HasFailed());
    }
    else if (message.mId == MessageId::ClassState)
    {
        if (const auto *state = message.GetPayload<LightStatePayload>())
        {
            ApplyLightState(mLight.mAnimation, *state);
        }
    }
    else if (!AnimateByMessage(mLight.mAnimation, message))
    {
        return ClientObject::HandleMessage(message);
    }
    // Whichever message was handled may have started an animation. Leaving the list is left to
    // other code, such as Deactivate.
    JoinUpdateListIfAnimated();
    return true;
}

void DynamicLightClient::JoinUpdateListIfAnimated()
{
    // An inactive client does not join; Activate asks again later, so an animation begun meanwhile
    // is not forgotten.
    if (IsActive() && mLight.IsAnimated())
    {
        JoinClientUpdateList();
    }
}

void DynamicLightClient::Activate()
{
    JoinUpdateListIfAnimated();
    mLight.SetLive(IsEntityLive(*this));
}

void DynamicLightClient::Deactivate()
{
    LeaveClientUpdateList();
    mLight.SetLive(false);
    // Drops a ramp in progress, so the light does not resume halfway through it when it is
    // activated again.
    mLight.mAnimation.mFlags &= ~u32(LightAnimation::Ramping);
    mLight.mAnimation.mRamp = 0;
}

void DynamicLightClient::MarkForDestroy()
{
    ClientObject::MarkForDestroy();
    mLight.SetLive(false); // it may have a successor before it is deleted
}

bool DynamicLightClient::GetPosition(Vector3 &outPosition) const
{
    outPosition = mLight.GetPosition();
    return true;
}

void RefreshMovingLights()
{
    for (DynamicLightClient *client : sClients)
    {
        client->mLight.RefreshMovingLightObject();
    }
}

void MoveDynamicLight(EntityId id, const Vector3 &position, const Matrix3 &orientation)
{
    // An id without a client object is ignored.
    if (DynamicLightClient *client = sClients.FindClassInstance(id))
    {
        client->mLight.Move(position, orientation);
    }
}

// One class id serves both halves: mCreate makes the entity, mOnCreate makes the client object
// from a creation message.
extern const EntityClass KovraEntityClass_DynamicLight = {
    .mId = DynamicLight::kClass,
    .mName = "KovraEntityClass_DynamicLight",
    .mCreate = CreateEntity<DynamicLight>,
    .mOnCreate = CreateClientFromMessage<DynamicLightClient, EntityMessage>,
};
}
