#include "game/objects/vehicles/gun_vehicle.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/objects/object_hooks.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/item.h"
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

/// While it stands nothing else would tell of it.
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

/// They go with it, but not in the middle of a shot.
void GunVehicle::Update()
{
    IsDestroyed() ? mItems.RemoveAll() : mItems.UpdateInventoryCategories();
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
    WriteStreamF32(stream, mGunTurn);
    WriteStreamBool(stream, mTurnsLeft);
    if (!IsDestroyed())
    {
        mItems.WriteInventoryCategories(stream, true);
    }
}

// As it is seen

GunVehicleClient::~GunVehicleClient()
{
    mItems.ForgetClient();
}

/// On their way to other machines numbers are rounded, but it is sure of somebody or it isn't.
void GunVehicleClient::TakeAwareness(const VehicleAwareness &told)
{
    constexpr f32 kRounding = 0.01f;
    for (u32 player = 0; player < VehicleAwareness::kPlayers; ++player)
    {
        const f32 doubt = told.mDoubts[player];
        mAwareness.mDoubts[player] = doubt < kRounding ? 0 : doubt > 1 - kRounding / 2 ? 1 : doubt;
    }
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
    if (!IsDestroyed() && !stream.HasFailed() && !mItems.ReadInventoryCategories(stream, true))
    {
        stream.Fail("the guns of a vehicle are damaged");
    }
    // On all machines it would hurt once for each.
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
    if (IsDestroyed())
    {
        mItems.RemoveAll();
        return;
    }
    for (const NameHash group : kGroups)
    {
        Item *weapon = mItems.GetCurrentCategoryItem(group);
        if (weapon && mItems.HasAuthority() && weapon->GetState() == ItemState::Stowed && !weapon->HasPendingChange())
        {
            RequestItemAction(*weapon, true, 0);
        }
    }
    mItems.UpdateInventoryCategories();
}
}
