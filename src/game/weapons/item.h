#pragma once

// Everything that a character or a vehicle carries is an Item. It goes through states: out of the pocket, into the
// hands, in use and back. The machine that controls the owner decides (ItemHolder::HasAuthority); the copies elsewhere
// follow its messages.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class InventoryCategory;
class ItemHolder;
class ModelInstance;
class RecordFields;
struct Blueprint;
struct Bounds;
struct EntityMessage;
enum class MessageId : u16;
enum class Posture : i32;
enum class SpeedClass : i32;

enum class ItemKind : i32
{
    Firearm = 0,
    Thrown = 2,
    Consumable = 3,
    Placeable = 4,
};

/// Sent and saved numbers.
enum class ItemState : u8
{
    Stowed,
    Drawing,
    Drawn,    // on to Ready at once
    Ready,    // in the hands
    Lowering, // from here it acts or is put away
    Starting,
    Acting,
    Recovering,
    Stowing,
};

/// Why an item is in use.
enum class ItemRequest : u8
{
    None = 0,
    Step = 3,   // drawn, or taken on by a step
    Action = 6, // an action was chosen
};

class Item
{
public:
    /// Registers itself in the category, which takes ownership.
    Item(ItemKind kind, InventoryCategory &category, NameHash id);
    virtual ~Item() = default;
    Item(const Item &) = delete;
    Item &operator=(const Item &) = delete;

    NameHash GetId() const { return mId; }
    ItemKind GetKind() const { return mKind; }
    InventoryCategory &GetCategory() const { return mCategory; }
    ItemHolder &GetHolder() const;

    // The item and its owner.
    virtual void BindToOwner() {}
    virtual void ReleaseFromOwner() {}
    virtual void LoadItemData();
    /// Returns null without data.
    virtual const Blueprint *GetDataRecord() const;

    /// The state for checkpoints, or for other machines.
    virtual void TransferFields(RecordFields &fields, bool isReplicated) const;

    // How many there are.
    virtual bool HasCount() const { return !IsEmpty(); }
    virtual u32 RemoveCount(u32 count);
    virtual u32 AddCount(u32 count);
    /// Returns how many there was room for.
    virtual u32 AddCountReportAdded(u32 count);
    virtual bool HasRoom() const { return !IsFull(); }
    virtual void SetCount(u32 count);
    virtual u32 GetCount() const { return mIsUnlimited ? mMaximumCount : mCount; }
    /// The number on the HUD; for a firearm the rounds in the clip.
    virtual void SetUnits(u32 count) { SetCount(count); }
    virtual u32 GetUnits() const { return GetCount(); }
    virtual bool IsEmpty() const { return GetCount() == 0; }
    virtual bool IsFull() const { return GetCount() >= mMaximumCount; }

    // Properties.
    virtual bool IsSelectable() const { return true; }
    virtual bool IsAutomatic() const { return false; }
    virtual bool IsBusy() const { return false; }
    /// Returns the posture that the owner must take for it, or Posture::None for any.
    virtual Posture GetPostureOverride() const;
    /// Returns the fastest speed class of an owner who holds it.
    virtual SpeedClass GetMaxMoveLevel() const;
    /// Returns the locator of its owner where it hangs, to be seen and shot at. 0 if nowhere.
    virtual NameHash GetCarriedAt() const { return 0; }
    /// Draws its effects. Called when objects draw themselves.
    virtual void UpdateItemEffects() {}
    /// Returns true if its player uses it by releasing the button.
    virtual bool WaitsForRelease() const { return false; }
    /// The text is valid as long as the data, and "????" if there is none.
    const char *GetDisplayName() const;
    const char *GetDescription() const;

    // States. These functions return false, and change nothing, if the item refuses.
    ItemState GetState() const { return mState; }
    f32 GetTimeInState() const { return mTimeInState; } // seconds
    ItemRequest GetRequest() const { return mRequest; }
    u8 GetActionCode() const { return mActionCode; }
    /// Returns the action that follows, or 0.
    u8 GetQueuedAction() const { return mQueuedAction; }
    bool SetNextItemState(ItemState state);
    bool HasPendingChange() const { return mIsChangePending; }
    bool IsGoingTo(ItemState state) const { return mIsChangePending && mNextState == state; }
    /// Each frame: changes of state, then what the item does.
    virtual void UpdateItemState();
    bool StepItemState(ItemState from, bool atOnce, u8 parameter);
    bool ApplyItemSelection(ItemState from, u8 action, u8 parameter);
    bool AdvanceItemState();
    bool BeginItemAction();
    bool FinishItemAction();
    bool EndItemState(ItemState from, bool atOnce);

    // Requests: they go to the machine that decides.
    virtual bool RequestItemUse(bool atOnce, u8 parameter);
    bool RequestWeaponAction(u8 action, u8 parameter);
    virtual bool SelectItemAction(u8 action, u8 parameter);

    /// Returns true in an action, or on the way there. strict: only while one was requested.
    bool TestItemStateForAction(ItemState type, bool strict) const;
    /// Returns true if the item is drawn, or on the way there. strict: only while that was requested.
    bool IsWeaponStateUsable(ItemState type, bool strict) const;
    virtual bool CanUseNow() const { return !IsEmpty(); }
    virtual bool CanUseItem(u8 action, u8 parameter) const;
    virtual void OnItemStateChanged(ItemState before, ItemState now);
    /// Updates the client half's copy.
    virtual void UpdateItemLocal() = 0;
    /// Updates the entity half's copy.
    virtual void UpdateItemMirror() = 0;

    /// Returns false for messages that the item doesn't handle.
    virtual bool HandleItemMessage(const EntityMessage &message);

    EntityId mAssociatedEntity = kNoEntity; // the throwable that is still in the hand
    i32 mClassCode = 0;                     // of a weapon: WeaponPlace
    NameHash mAnimationSet = 0;
    i32 mItemType = 0;
    u32 mTag = 0;
    u32 mCount = 1;
    u32 mMaximumCount = 1;
    bool mIsUnlimited = false;

protected:
    /// Returns true if the owner is dead or down, or in a cutscene, where a player couldn't release what he holds.
    bool IsOwnerOut() const;
    /// Counts the use for its player's achievements.
    void TellItemUse() const;
    void AllowStates(u32 mask) { mAllowedStates |= mask; }
    bool IsAllowed(ItemState state) const { return (mAllowedStates >> u32(state) & 1) != 0; }

private:
    friend bool RequestItemAction(Item &item, bool atOnce);
    friend bool RequestItemDeactivate(Item &item, bool atOnce);

    /// Goes to the first of these states that is allowed.
    template <class... States>
    bool GoToFirst(States... states)
    {
        return (SetNextItemState(states) || ...);
    }
    bool WasInAction() const;
    void FollowSelection(u8 action, u8 parameter);
    void FollowStep(u8 parameter);
    /// Returns false if out of messages.
    bool PostItemMessage(MessageId id, u32 address, u8 action, u8 parameter, bool atOnce) const;

    const ItemKind mKind;
    InventoryCategory &mCategory;
    const NameHash mId;
    f32 mLastMessageTime = 0;
    u32 mAllowedStates = 0x9;
    f32 mTimeInState = 0;
    ItemState mPreviousState = ItemState::Stowed;
    ItemState mState = ItemState::Stowed;
    ItemState mNextState = ItemState::Stowed;
    bool mIsChangePending = false;
    ItemState mRequestState = ItemState::Stowed; // in which the last request was taken
    ItemRequest mRequest = ItemRequest::None;
    u8 mActionCode = 0;
    u8 mQueuedAction = 0;
    u8 mQueuedParameter = 0;
};

/// Takes an item into use. atOnce: without its clip.
bool RequestItemAction(Item &item, bool atOnce);
/// Puts an item away.
bool RequestItemDeactivate(Item &item, bool atOnce);
/// Returns the deciding copy, as far as this machine knows it. Null if it is gone.
const Item *FindAuthorityItem(const Item &mirror);
/// Returns null for unknown ids and for firearms.
Item *CreateItemFromRecord(NameHash id, InventoryCategory &category);
}
