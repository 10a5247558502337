// The states of an item, in the order in which a weapon goes through them:
//
//     drawn      Stowed -> Drawing -> Drawn -> Ready
//     used       Ready -> Lowering -> Starting -> Acting -> Recovering -> Drawn -> Ready
//     put away   Ready -> Lowering -> Stowing -> Stowed
//
// Each class allows some of them, and skips the others. Several changes can happen in one frame.

#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/characters/character_types.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item.h"

namespace Kovra
{
// Limits the changes in one frame: more than there are states would go on for ever.
static constexpr u32 kMostChanges = 16;

bool Item::SetNextItemState(ItemState state)
{
    if (!IsAllowed(state))
    {
        return false;
    }
    mNextState = state;
    mIsChangePending = true;
    return true;
}

void Item::UpdateItemState()
{
    if (!mIsChangePending)
    {
        mTimeInState += gFrameTimer.mScaledFrameTime;
    }
    for (u32 changes = 0; changes < kMostChanges;)
    {
        for (; mIsChangePending && changes < kMostChanges; ++changes)
        {
            mIsChangePending = false;
            mTimeInState = 0;
            OnItemStateChanged(mState, mNextState);
            if (!mIsChangePending)
            {
                mPreviousState = mState;
                mState = mNextState;
            }
        }
        if (GetHolder().IsMirror())
        {
            UpdateItemMirror();
        }
        else if (GetHolder().GetClient())
        {
            UpdateItemLocal();
        }
        if (!mIsChangePending)
        {
            return;
        }
    }
}

bool Item::AdvanceItemState()
{
    using enum ItemState;
    switch (mState)
    {
    case Stowed:
        return GoToFirst(Drawing, Drawn, Ready);
    case Drawing:
        return GoToFirst(Drawn, Ready);
    case Drawn:
        return GoToFirst(Ready);
    case Acting:
        return GoToFirst(Recovering, Drawn, Ready);
    case Recovering:
        return GoToFirst(Drawn, Ready);
    case Stowing:
        return GoToFirst(Stowed, Drawing, Drawn, Ready);
    default:
        return false;
    }
}

bool Item::BeginItemAction()
{
    return mState == ItemState::Lowering ? GoToFirst(ItemState::Starting, ItemState::Acting)
                                         : mState == ItemState::Starting && SetNextItemState(ItemState::Acting);
}

bool Item::FinishItemAction()
{
    return mState == ItemState::Lowering || mState == ItemState::Recovering
               ? GoToFirst(ItemState::Stowing, ItemState::Stowed)
               : mState == ItemState::Stowing && SetNextItemState(ItemState::Stowed);
}

bool Item::EndItemState(ItemState from, bool atOnce)
{
    using enum ItemState;
    bool goes = false;
    if (atOnce)
    {
        goes = SetNextItemState(Stowed);
    }
    else if (from == Drawing)
    {
        goes = GoToFirst(Ready, Lowering, Stowing, Stowed);
    }
    else if (from == Ready)
    {
        goes = GoToFirst(Lowering, Stowing, Stowed);
    }
    else if (from == Starting)
    {
        goes = GoToFirst(Acting, Recovering, Drawn, Ready, Lowering, Stowing, Stowed);
    }
    else if (from == Acting)
    {
        goes = GoToFirst(Recovering, Drawn, Ready, Lowering, Stowing, Stowed);
    }
    if (goes)
    {
        mRequestState = from;
        mRequest = ItemRequest::None;
    }
    return goes;
}

bool Item::StepItemState(ItemState from, bool atOnce, u8 parameter)
{
    using enum ItemState;
    const bool endsReload = atOnce && mKind == ItemKind::Firearm && mActionCode == 1;
    bool goes = false;
    switch (from)
    {
    case Stowed:
        goes = atOnce ? SetNextItemState(Ready) : GoToFirst(Drawing, Drawn, Ready);
        break;
    case Ready:
        // Automatic fire stops before the next shot.
        goes = mRequest == ItemRequest::Action && IsAutomatic();
        if (goes)
        {
            mIsChangePending = false;
            mActionCode = 0;
        }
        break;
    case Lowering:
        goes = atOnce ? SetNextItemState(Ready) : GoToFirst(Drawn, Ready);
        break;
    case Starting:
        goes = endsReload
                   ? SetNextItemState(Ready)
                   // A copy that is still starting is late: its owner has finished the action.
                   : (GetHolder().HasAuthority() && SetNextItemState(Acting)) || GoToFirst(Recovering, Drawn, Ready);
        break;
    case Acting:
        goes = endsReload ? SetNextItemState(Ready) : GoToFirst(Recovering, Drawn, Ready);
        break;
    default:
        break;
    }
    if (!goes)
    {
        return false;
    }
    const u8 action = mActionCode;
    mRequestState = from;
    mRequest = ItemRequest::Step;
    if (GetHolder().HasAuthority() && from != Stowed)
    {
        PostItemMessage(MessageId::ItemStep, GetHolder().GetOwnerId(), action, parameter, false);
    }
    return true;
}

bool Item::ApplyItemSelection(ItemState from, u8 action, u8 parameter)
{
    using enum ItemState;
    if (mRequest == ItemRequest::None || (GetHolder().HasAuthority() && !CanUseItem(action, parameter)))
    {
        return false;
    }
    switch (from)
    {
    case Stowed:
    case Stowing:
        if (!(mIsChangePending && mNextState == Ready))
        {
            RequestItemAction(*this, true);
        }
        [[fallthrough]];
    case Drawing:
        mQueuedAction = action;
        mQueuedParameter = parameter;
        return true;
    case Drawn:
    case Recovering:
        mQueuedAction = action;
        return true;
    case Ready:
        if (!GoToFirst(Lowering, Starting, Acting))
        {
            return false;
        }
        mActionCode = action;
        mQueuedAction = 0;
        break;
    case Acting:
        if (action == mActionCode)
        {
            mQueuedAction = 0;
            break;
        }
        if (!GoToFirst(Recovering, Drawn, Ready, Lowering, Starting, Acting))
        {
            return false;
        }
        mQueuedAction = action;
        break;
    default:
        return false;
    }
    mRequestState = from;
    mRequest = ItemRequest::Action;
    if (GetHolder().HasAuthority())
    {
        PostItemMessage(MessageId::ItemSelection, GetHolder().GetOwnerId(), action, parameter, false);
    }
    return true;
}

/// The copy with authority was ready. Whatever state this one has reached, it follows immediately and queues nothing.
void Item::FollowSelection(u8 action, u8 parameter)
{
    if (mRequest == ItemRequest::None)
    {
        mRequest = ItemRequest::Step;
    }
    const bool goesOn = mState == ItemState::Acting && mActionCode == action;
    ApplyItemSelection(goesOn ? ItemState::Acting : ItemState::Ready, action, parameter);
}

/// The copy with authority has ended the action. A copy that hasn't begun it yet skips it.
void Item::FollowStep(u8 parameter)
{
    if (mState == ItemState::Stowed || StepItemState(mState, false, parameter))
    {
        return;
    }
    using enum ItemState;
    if (mIsChangePending && (mNextState == Lowering || mNextState == Starting || mNextState == Acting))
    {
        mNextState = Ready;
        mRequest = ItemRequest::Step;
    }
}

bool Item::WasInAction() const
{
    return mRequestState == ItemState::Acting && mState != ItemState::Ready && mState != ItemState::Stowed;
}

bool Item::TestItemStateForAction(ItemState type, bool strict) const
{
    using enum ItemState;
    if (strict)
    {
        return type == Acting && mRequest == ItemRequest::Action;
    }
    return type == Starting || type == Acting || type == Recovering || mRequest == ItemRequest::Action || WasInAction();
}

bool Item::IsWeaponStateUsable(ItemState type, bool strict) const
{
    using enum ItemState;
    if (strict)
    {
        return type == Ready && mRequest == ItemRequest::Step;
    }
    return type == Drawn || type == Ready || type == Lowering || mRequest == ItemRequest::Step ||
           (mRequestState == Ready && mState != Acting && mState != Stowed);
}

bool Item::CanUseItem(u8, u8) const
{
    const bool isActing =
        mState == ItemState::Starting || mState == ItemState::Acting || mState == ItemState::Recovering;
    return !isActing && mRequest != ItemRequest::Action && !WasInAction() && GetHolder().AllowsItemUse();
}

void Item::OnItemStateChanged(ItemState, ItemState now)
{
    if (now != ItemState::Ready)
    {
        return;
    }
    mActionCode = 0;
    if (mQueuedAction != 0)
    {
        ApplyItemSelection(ItemState::Ready, mQueuedAction, mQueuedParameter);
    }
}

bool Item::RequestItemUse(bool atOnce, u8 parameter)
{
    const ItemHolder &holder = GetHolder();
    if (holder.HasAuthority())
    {
        return mState == ItemState::Stowed || StepItemState(mState, atOnce, parameter);
    }
    return holder.IsMirror() && PostItemMessage(MessageId::RequestItemUse, ToClientObjects, 0, parameter, atOnce);
}

bool Item::RequestWeaponAction(u8 action, u8 parameter)
{
    const ItemHolder &holder = GetHolder();
    // An item that has only just become ready stays so for a frame. Otherwise an AI, which asks in each frame, would
    // never let the copies get there.
    if (mState == ItemState::Ready && mTimeInState == 0)
    {
        return false;
    }
    if (holder.HasAuthority())
    {
        return SelectItemAction(action, parameter);
    }
    return holder.IsMirror() &&
           PostItemMessage(MessageId::RequestWeaponAction, ToClientObjects, action, parameter, false);
}

bool Item::SelectItemAction(u8 action, u8 parameter)
{
    return ApplyItemSelection(mState, action, parameter);
}

bool RequestItemAction(Item &item, bool atOnce)
{
    if (item.mState == ItemState::Stowed || item.mState == ItemState::Stowing)
    {
        return item.StepItemState(ItemState::Stowed, atOnce, 0);
    }
    if (item.mRequest == ItemRequest::None)
    {
        item.mRequest = ItemRequest::Step;
    }
    return true;
}

bool RequestItemDeactivate(Item &item, bool atOnce)
{
    switch (item.mState)
    {
    case ItemState::Stowed:
        item.mIsChangePending = false;
        return true;
    case ItemState::Stowing:
        return !item.mIsChangePending;
    default:
        return item.EndItemState(item.mState, atOnce);
    }
}
}
