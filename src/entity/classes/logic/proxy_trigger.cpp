#include "entity/classes/logic/proxy_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"

#include <algorithm>

namespace Kovra
{
ProxyTrigger::ProxyTrigger(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

void ProxyTrigger::Adopt(EntityId target)
{
    BaseEntity *entity = IsAdopting() ? FindEntity(target) : nullptr;
    if (entity && entity->mParent == kNoEntity)
    {
        entity->mParent = GetId();
    }
}

void ProxyTrigger::Release(EntityId target)
{
    BaseEntity *entity = IsAdopting() ? FindEntity(target) : nullptr;
    if (entity && entity->mParent == GetId())
    {
        entity->mParent = kNoEntity;
    }
}

void ProxyTrigger::AddTarget(EntityId target)
{
    const BaseEntity *entity = FindEntity(target);
    const bool isListed = std::find(mTargets.begin(), mTargets.end(), target) != mTargets.end();
    if (entity && !isListed && (mTargetClass == 0 || entity->GetClassId() == mTargetClass) && mTargets.GrowArray())
    {
        mTargets.AppendToArray(target);
        Adopt(target);
    }
}

void ProxyTrigger::RemoveTarget(EntityId target)
{
    const EntityId *place = std::find(mTargets.begin(), mTargets.end(), target);
    if (place != mTargets.end())
    {
        mTargets.RemoveArrayElements(static_cast<u32>(place - mTargets.begin()));
        Release(target);
    }
}

/// Sends the message to all current targets, even if the first ones change the list.
void ProxyTrigger::PassOn(const EntityMessage &message)
{
    DynamicArray<EntityId> targets;
    if (!IsEntityLive(*this) || !targets.CopyArray(mTargets))
    {
        return;
    }
    for (const EntityId target : targets)
    {
        RepostEntityMessage(message, target, GetId());
    }
}

bool ProxyTrigger::HandleMessage(const EntityMessage &message)
{
    const auto *target = message.GetPayload<WordPayload>();
    const EntityId id = target ? target->mValue : kNoEntity;
    switch (message.mId)
    {
    case MessageId::ProxyActivate:
    case MessageId::ProxyDeactivate:
        SetEntityEnabled(message.mId == MessageId::ProxyActivate);
        return true;
    case MessageId::ProxyAddTarget:
        AddTarget(id);
        return true;
    case MessageId::ProxyRemoveTarget:
        RemoveTarget(id);
        return true;
    case MessageId::ProxySetTarget:
        for (const EntityId old : mTargets)
        {
            Release(old);
        }
        mTargets.TruncateArray(0);
        AddTarget(id);
        return true;
    default:
        PassOn(message);
        return true;
    }
}

void ProxyTrigger::ReapplyState()
{
    BaseEntity::ReapplyState();
    for (const EntityId target : mTargets)
    {
        Adopt(target);
    }
}

// The links of one that adopts are those of its targets.

void ProxyTrigger::OnActivated()
{
    if (!(mFlags & AdoptsTargets))
    {
        BaseEntity::OnActivated();
    }
}

void ProxyTrigger::OnDeactivated()
{
    if (!(mFlags & AdoptsTargets))
    {
        BaseEntity::OnDeactivated();
    }
}

void ProxyTrigger::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    if (version >= 1)
    {
        BaseEntity::TransferFields(fields);
    }
    fields(mFlags);
    if (version < 2)
    {
        fields.Set(mOwnState, mFlags != 0 ? mOwnState | Enabled : mOwnState & ~Enabled);
        fields.Set(mStateApplied, false);
        fields.Set(mFlags, 0);
    }
    fields(mTargetClass, mTargets);
}

extern const EntityClass KovraEntityClass_ProxyTrigger = {
    ProxyTrigger::kClass, "KovraEntityClass_ProxyTrigger", CreateEntity<ProxyTrigger>};
}
