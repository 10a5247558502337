#include "entity/classes/logic/template.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
static constexpr u32 kRecordVersion = 15;

Template::Template(EntityId id) : BaseEntity(kClass, id)
{
    RemoveFromSyncTable(*this);
}

void Template::FirePlug(const DynamicArray<Plug> &plugs, u32 key)
{
    for (const Plug &plug : plugs)
    {
        if (plug.mKey == key)
        {
            FireLinkSetByIndex(plug.mLinkSet, GetId());
            return;
        }
    }
}

void Template::Update()
{
    SetUpdateListExcluded(true);
    if (!(mFlags & HasStarted))
    {
        mFlags |= HasStarted;
        for (u32 i = 0; i < mStartInputs.GetCount(); ++i)
        {
            FirePlug(mInputs, mStartInputs[i]);
        }
    }
}

static MessageId GetProxyMessage(MessageId id)
{
    return id == MessageId::TemplateAddTarget      ? MessageId::ProxyAddTarget
           : id == MessageId::TemplateRemoveTarget ? MessageId::ProxyRemoveTarget
                                                   : MessageId::ProxySetTarget;
}

bool Template::HandleMessage(const EntityMessage &message)
{
    const auto *key = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::Destroy:
        MarkForDestroy();
        for (u32 i = 0; i < mMembers.GetCount(); ++i)
        {
            RepostEntityMessage(message, mMembers[i]);
        }
        return true;
    case MessageId::TriggerInput:
    case MessageId::TriggerOutput:
        if (key)
        {
            FirePlug(message.mId == MessageId::TriggerInput ? mInputs : mOutputs, key->mValue);
        }
        return true;
    case MessageId::TemplateAddTarget:
    case MessageId::TemplateRemoveTarget:
    case MessageId::TemplateSetTarget:
        if (const auto *target = message.GetPayload<ProxyTargetPayload>(); target && target->mProxy != kNoEntity)
        {
            const EntityId proxy = target->mProxy;
            SendEntityMessage(
                *this, CreateEntityMessage(GetProxyMessage(message.mId), WordPayload{target->mTarget}), proxy);
        }
        return true;
    default:
        return BaseEntity::HandleMessage(message);
    }
}

template <class Change>
void Template::ChangeMembers(Change &&change)
{
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        if (BaseEntity *member = FindEntity(mMembers[i]))
        {
            change(*member);
        }
    }
}

void Template::OnStateChanged(u8 before, u8 now)
{
    BaseEntity::OnStateChanged(before, now);
    const u8 changed = before ^ now;
    if (changed & Frozen)
    {
        const bool isFrozen = (now & Frozen) != 0;
        ChangeMembers(
            [isFrozen](BaseEntity &member)
            {
                if (!isFrozen || member.IsFreezable())
                {
                    member.SetOuterFrozen(isFrozen);
                }
            });
    }
    else if ((changed & Enabled) && (now & Enabled))
    {
        ChangeMembers([](BaseEntity &member) { member.SetOuterEnabled(true); });
        FireEvent(EventGroupEnabled);
    }
    else if (changed & Enabled)
    {
        FireEvent(EventGroupDisabled);
        ChangeMembers([](BaseEntity &member) { member.SetOuterEnabled(false); });
    }
}

bool Template::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != PositionProperty)
    {
        return BaseEntity::GetProperty(key, outValue, query);
    }
    outValue.AssignVector3Value(mPosition);
    return true;
}

void Template::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kRecordVersion);
    if (version > kRecordVersion)
    {
        return;
    }
    const auto transferPlug = [&](const Plug &plug)
    {
        fields(plug.mKey, plug.mLinkSet);
        fields.Set(plug.mLinkSet, version >= 13 ? plug.mLinkSet : kNoLinkSet);
        fields.Unused(version < 9 ? 2 : 0);
    };
    fields.Set(mUnused, fields.Value(u32(mUnused)) != 0);
    fields.List(mInputs, transferPlug);
    fields.List(mOutputs, transferPlug);
    fields.If(version >= 8, mMembers);
    fields.If(version >= 9, mFlags);
    fields.Unused(fields.Value(0u)); // what older versions knew
    fields.If(version >= 14, mPosition, mRotation);
    fields.If(version >= 9, mStartInputs);
    if (version >= 6)
    {
        BaseEntity::TransferFields(fields);
    }
    if (fields.IsReading() && ((mFlags & HasStarted) || mStartInputs.IsEmpty()))
    {
        fields.Edit(*this).SetUpdateListExcluded(true);
    }
}

extern const EntityClass KovraEntityClass_Template = {
    Template::kClass, "KovraEntityClass_Template", CreateEntity<Template>};
}
