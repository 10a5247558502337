#include "entity/classes/logic/template.h"

#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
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

static void ReadPlugs(Stream &stream, u32 version, DynamicArray<Template::Plug> &plugs)
{
    const auto readPlug = [&]
    {
        const u32 key = ReadStreamU32(stream);
        const u16 linkSet = ReadStreamU16(stream);
        SkipStreamBytes(stream, version < 9 ? 2 : 0);
        return Template::Plug{key, version >= 13 ? linkSet : kNoLinkSet};
    };
    ReadStoredArray(stream, plugs, 6, readPlug);
}

void Template::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kRecordVersion)
    {
        return;
    }
    mUnused = ReadStreamU32(stream) != 0;
    ReadPlugs(stream, version, mInputs);
    ReadPlugs(stream, version, mOutputs);
    if (version >= 8)
    {
        ReadStoredArray(stream, mMembers);
    }
    mFlags = version >= 9 ? ReadStreamU32(stream) : 0;
    SkipStreamBytes(stream, ReadStreamU32(stream)); // what older versions knew
    mPosition = version >= 14 ? ReadVector3(stream) : Vector3();
    mRotation = version >= 14 ? ReadMatrix3x3(stream) : Matrix3();
    if (version >= 9)
    {
        ReadStoredArray(stream, mStartInputs);
    }
    if (version >= 6)
    {
        BaseEntity::Read(stream);
    }
    if ((mFlags & HasStarted) || mStartInputs.IsEmpty())
    {
        SetUpdateListExcluded(true);
    }
}

static void WritePlugs(Stream &stream, const DynamicArray<Template::Plug> &plugs)
{
    WriteStreamU32(stream, plugs.GetCount());
    for (const Template::Plug &plug : plugs)
    {
        WriteStreamU32(stream, plug.mKey);
        WriteStreamU16(stream, plug.mLinkSet);
    }
}

void Template::Write(Stream &stream) const
{
    WriteStreamU32(stream, kRecordVersion);
    WriteStreamU32(stream, mUnused);
    WritePlugs(stream, mInputs);
    WritePlugs(stream, mOutputs);
    WriteStoredArray(stream, mMembers);
    WriteStreamU32(stream, mFlags);
    WriteStreamU32(stream, 0);
    WriteStreamVector3(stream, mPosition);
    WriteMatrix3x3(stream, mRotation);
    WriteStoredArray(stream, mStartInputs);
    BaseEntity::Write(stream);
}

extern const EntityClass KovraEntityClass_Template = {
    Template::kClass, "KovraEntityClass_Template", CreateEntity<Template>};
}
