#include "entity/core/entity_object.h"

#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
EntityObject::~EntityObject()
{
    RemoveFromDestroyQueue(*this);
}

void EntityObject::MarkForDestroy()
{
    if (!mMarkedForDestroy)
    {
        mMarkedForDestroy = true;
        QueueForDestroy(*this);
    }
}

void EntityObject::ApplyInitialState(u8 state)
{
    state == Enabled ? Activate() : Deactivate();
}

void EntityObject::OnStateChanged(u8 before, u8 now)
{
    if (before != Enabled && now == Enabled)
    {
        Activate();
        OnActivated();
    }
    else if (before == Enabled && now != Enabled)
    {
        OnDeactivated();
        if (GetEffectiveState() != Enabled) // what was told may have made it active again
        {
            Deactivate();
        }
    }
}

void EntityObject::ReportState(u8 before)
{
    const u8 now = GetEffectiveState();
    if (!mStateApplied)
    {
        mStateApplied = true;
        ApplyInitialState(now);
    }
    else if (before != now)
    {
        OnStateChanged(before, now);
    }
}

void EntityObject::SetEntityEnabled(bool enabled)
{
    const u8 before = GetEffectiveState();
    mOwnState = u8(enabled ? mOwnState | Enabled : mOwnState & ~Enabled);
    ReportState(before);
}

void EntityObject::SetEntityFrozen(bool frozen)
{
    if (frozen && !mFreezable)
    {
        return;
    }
    const u8 before = GetEffectiveState();
    mOwnState = u8(frozen ? mOwnState | Frozen : mOwnState & ~Frozen);
    ReportState(before);
}

void EntityObject::SetOuterState(StateBits bit, bool on)
{
    const u8 before = GetEffectiveState();
    mOuterState = u8(on ? mOuterState | bit : mOuterState & ~bit);
    if (mStateApplied)
    {
        ReportState(before);
    }
}

void EntityObject::Rest()
{
    if (IsActive())
    {
        SetUpdated(false);
        mIsResting = true;
    }
}

void EntityObject::Wake()
{
    if (mIsResting)
    {
        SetUpdated(true);
    }
}

bool EntityObject::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Destroy:
        MarkForDestroy();
        return true;
    case MessageId::Activate:
    case MessageId::Deactivate:
        SetEntityEnabled(message.mId == MessageId::Activate);
        return true;
    case MessageId::Freeze:
    case MessageId::Unfreeze:
        SetEntityFrozen(message.mId == MessageId::Freeze);
        return true;
    default:
        return false;
    }
}

bool IsEntityLive(const EntityObject &object)
{
    return object.IsActive() && !object.IsMarkedForDestroy() && !IsWorldBeingTornDown();
}
}
