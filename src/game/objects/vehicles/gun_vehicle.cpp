#include "game/objects/vehicles/gun_vehicle.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/objects/object_hooks.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/firearm.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr NameHash kGroups[] = {kVehicleGroup, kWeaponGroup};

static bool IsAboutItems(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ItemSelection:
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
    case MessageId::AmmoState:
        return true;
    default:
        return false;
    }
}

static void TransferFields(RecordFields &fields, const GunState &state)
{
    for (const GunState::Pose &pose : state.mPoses)
    {
        fields(pose.mYaw, pose.mPitch);
    }
    for (const GunState::Pace &pace : state.mPaces)
    {
        fields(pace.mWait, pace.mBurstLeft);
    }
}

/// All weapons of vehicles are firearms.
static Firearm *FindGun(const ItemHolder &items, NameHash group)
{
    Item *weapon = items.GetCurrentCategoryItem(group);
    return weapon && weapon->GetKind() == ItemKind::Firearm ? static_cast<Firearm *>(weapon) : nullptr;
}

// On the host

void GunVehicle::LoadWeapon(NameHash attribute, NameHash group)
{
    const NameHash id = GetBlueprintInt(FindObjectBlueprint(*this), attribute, 0);
    InventoryCategory *weapons = id != 0 ? mItems.FlaggedInventoryCategory(group) : nullptr;
    if (Item *weapon = weapons && weapons->GetItems().mCount == 0 ? CreateInventoryItem(*weapons, id) : nullptr)
    {
        weapon->BindToOwner();
        weapons->SetCurrentItem(id);
    }
}

void GunVehicle::ReapplyState()
{
    Vehicle::ReapplyState();
    if (!IsDestroyed())
    {
        LoadWeapon(GunAttribute::kHeavyWeapon, kVehicleGroup);
        LoadWeapon(GunAttribute::kLightWeapon, kWeaponGroup);
    }
}

/// Sends the state when its awareness has changed: a vehicle that stands still sends nothing else.
void GunVehicle::UpdateAwareness()
{
    constexpr f32 kPeriod = 0.25f; // seconds
    mTimeToAwareness -= gFrameTimer.mScaledFrameTime;
    if (mTimeToAwareness > 0 || !gVehicleHooks.mGetAwareness)
    {
        return;
    }
    mTimeToAwareness = kPeriod;
    const VehicleAwareness now = IsDestroyed() ? VehicleAwareness() : gVehicleHooks.mGetAwareness(*this);
    if (!std::equal(now.mDoubts, std::end(now.mDoubts), mAwareness.mDoubts))
    {
        mAwareness = now;
        SendState();
    }
}

GunState GunVehicle::GetGunState() const
{
    const PhysicalObjectClient *client = FindPhysicalObjectClient(GetId());
    return client ? static_cast<const GunVehicleClient *>(client)->GetGunState() : mGunState;
}

/// A wreck loses its weapons here, not in the middle of a shot.
void GunVehicle::Update()
{
    IsDestroyed() ? mItems.RemoveAll() : mItems.UpdateInventoryCategories();
    mGunState = GetGunState();
    UpdateAwareness();
    Vehicle::Update();
}

void GunVehicle::Shutdown()
{
    mItems.RemoveAll();
    Vehicle::Shutdown();
}

bool GunVehicle::HandleMessage(const EntityMessage &message)
{
    if (IsAboutItems(message))
    {
        mItems.DispatchItemMessage(message);
        return true;
    }
    if (message.mId == MessageId::FireNow && GetAi())
    {
        GetAi()->QueueMessageCopy(message);
        return true;
    }
    return Vehicle::HandleMessage(message);
}

void GunVehicle::WriteReplicatedState(Stream &stream) const
{
    Vehicle::WriteReplicatedState(stream);
    RecordFields fields(stream, false);
    fields(mGunTurn, mTurnsLeft);
    if (!IsDestroyed())
    {
        mItems.TransferFields(fields, true);
        fields.Value(GetGunState());
    }
}

void GunVehicle::TransferGuns(RecordFields &fields) const
{
    fields(mItems);
    fields.Set(mGunState, fields.Value(GetGunState()));
}

// Client half

GunVehicleClient::~GunVehicleClient()
{
    mItems.ForgetClient();
}

void ShownAwareness::Take(const VehicleAwareness &told)
{
    constexpr f32 kPeriod = 0.5f; // seconds between two looks
    for (u32 player = 0; player < VehicleAwareness::kPlayers; ++player)
    {
        const f32 doubt = told.mDoubts[player];
        f32 &shown = mShown.mDoubts[player];
        if (doubt == 0 || doubt >= shown)
        {
            shown = doubt;
        }
        else if (doubt != mTold.mDoubts[player])
        {
            mRates[player] = (shown - doubt) / kPeriod;
        }
    }
    mTold = told;
}

void ShownAwareness::Update(f32 time)
{
    for (u32 player = 0; player < VehicleAwareness::kPlayers; ++player)
    {
        f32 &shown = mShown.mDoubts[player];
        shown = std::max(shown - mRates[player] * time, mTold.mDoubts[player]);
    }
}

/// Undoes the rounding of the network: full certainty and none must arrive exactly.
void GunVehicleClient::TakeAwareness(const VehicleAwareness &told)
{
    constexpr f32 kRounding = 0.01f;
    VehicleAwareness rounded = told;
    for (f32 &doubt : rounded.mDoubts)
    {
        doubt = doubt < kRounding ? 0 : doubt > 1 - kRounding / 2 ? 1 : doubt;
    }
    mAwareness.Take(rounded);
}

void GunVehicleClient::Shutdown()
{
    mItems.RemoveAll();
    VehicleClient::Shutdown();
}

void GunVehicleClient::ReadSpawnData(Stream &stream, f32 time)
{
    VehicleClient::ReadSpawnData(stream, time);
    ReadStreamFiniteF32(stream);
    ReadStreamBool(stream);
    if (!IsDestroyed() && !stream.HasFailed())
    {
        RecordFields fields(stream, true);
        mItems.TransferFields(fields, true);
        const GunState state = fields.Value(GunState());
        std::copy_n(state.mPoses, GunState::kGuns, mGunPoses);
        for (u32 i = 0; i < GunState::kGuns; ++i)
        {
            if (Firearm *weapon = FindGun(mItems, kGroups[i]))
            {
                weapon->ResumePace(state.mPaces[i].mWait, state.mPaces[i].mBurstLeft);
            }
        }
    }
    // Only the host's guns do damage, else each shot would hurt once per machine.
    mItems.SetAuthority(FindGamePhysicalObject(GetId()) != nullptr);
}

bool GunVehicleClient::HandleMessage(const EntityMessage &message)
{
    if (IsAboutItems(message))
    {
        mItems.DispatchItemMessage(message);
        return true;
    }
    return VehicleClient::HandleMessage(message);
}

void GunVehicleClient::Update()
{
    VehicleClient::Update();
    mAwareness.Update(gFrameTimer.mScaledFrameTime);
    if (IsDestroyed())
    {
        mItems.RemoveAll();
        return;
    }
    std::for_each(std::begin(kGroups), std::end(kGroups), [this](NameHash group) { DrawWeapon(group); });
    mItems.UpdateInventoryCategories();
}

/// Draws the weapon as soon as it is loaded. After a checkpoint it first finishes its burst.
void GunVehicleClient::DrawWeapon(NameHash group)
{
    constexpr u8 kSingle = 3; // a shot, or a burst
    Firearm *weapon = FindGun(mItems, group);
    if (!weapon || !mItems.HasAuthority() || weapon->HasPendingChange())
    {
        return;
    }
    const bool endsBurst = weapon->HasBurstToEnd();
    if (weapon->GetState() == ItemState::Stowed && (endsBurst || !weapon->IsWaiting()))
    {
        RequestItemAction(*weapon, true);
    }
    else if (weapon->GetState() == ItemState::Ready && endsBurst)
    {
        weapon->RequestWeaponAction(kSingle, 0);
    }
}

GunState GunVehicleClient::GetGunState() const
{
    GunState state;
    std::copy_n(mGunPoses, GunState::kGuns, state.mPoses);
    for (u32 i = 0; i < GunState::kGuns; ++i)
    {
        if (const Firearm *weapon = FindGun(mItems, kGroups[i]))
        {
            state.mPaces[i] = {weapon->GetTimeToShot(), weapon->GetBurstLeft()};
        }
    }
    return state;
}
}
