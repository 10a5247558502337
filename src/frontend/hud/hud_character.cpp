#include "frontend/hud/hud_character.h"

#include "game/characters/actor_client.h"
#include "game/characters/exertion_meter.h"
#include "game/objects/wind.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/firearm.h"
#include "game/weapons/scope_readings.h"
#include "game/weapons/thrown_item.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static u32 CountReserve(const Item *item)
{
    const AmmoRecord *ammo = item && item->GetKind() == ItemKind::Firearm
                                 ? static_cast<const Firearm *>(item)->GetWeaponAmmoRecord()
                                 : nullptr;
    return ammo ? ammo->GetCount() : 0;
}

static void DescribeWeapon(const ActorClient &character, HUDCharacter::Weapon &weapon)
{
    const Item *item = character.GetWeaponInUse();
    if (!item)
    {
        return;
    }
    weapon.mExists = true;
    weapon.mName = item->GetDisplayName();
    weapon.mType = item->mItemType;
    weapon.mIsUsed = item->TestItemStateForAction(item->GetState(), false) || item->GetState() == ItemState::Drawing;
    weapon.mScope = GetBlueprintInteger(item->GetDataRecord(), HashName("Scope"), -1);
    weapon.mIsFirstWeaponEmpty = CountReserve(character.GetInventoryWeapon(0)) == 0;
    if (item->GetKind() != ItemKind::Firearm)
    {
        return;
    }
    const Firearm &firearm = static_cast<const Firearm &>(*item);
    const AmmoRecord *ammo = firearm.GetWeaponAmmoRecord();
    const FireMode mode = static_cast<FireMode>(firearm.GetActionCode());
    weapon.mIsFirearm = true;
    weapon.mClip = firearm.GetClipRounds();
    weapon.mReserve = ammo ? ammo->GetCount() : 0;
    weapon.mIsUnlimited = firearm.HasEndlessAmmo() || firearm.GetTuning().mUsesNoAmmo || (ammo && ammo->mIsUnlimited);
    weapon.mSpread = firearm.GetSpread();
    weapon.mIsReloading = mode == FireMode::Reload && weapon.mIsUsed;
    weapon.mIsFired = mode == FireMode::Single && firearm.TestItemStateForAction(firearm.GetState(), true);
}

bool HasControl(const ActorClient &character, PlayerAction action)
{
    const PlayerController *controls = character.GetPlayerController();
    return controls && character.IsAlive() && !controls->IsActionBlocked(action);
}

bool IsPlaceHidden(const Vector3 &place, EntityId looker)
{
    constexpr f32 kSlack = 0.1f; // metres
    const Vector3 way = place - GetCurrentView().mPosition;
    RayQuery query;
    query.mStart = GetCurrentView().mPosition;
    query.mDirection = Normalised(way);
    query.mLength = Length3(way);
    query.mIgnoredEntity = looker;
    RayHit hit;
    return CastRay(query, hit) && hit.mDistance < query.mLength - kSlack;
}

static void DescribeImpact(const ActorClient &character, HUDCharacter::Weapon &weapon)
{
    const ScopeReadings &readings = GetScopeReadings();
    weapon.mHits = readings.mHits;
    weapon.mImpact = readings.mImpact;
    // Without bullet drop and wind, shots hit where the player aims.
    const GameRuleOptions &options = gGameSettings.mOptions;
    weapon.mHasAimAid = options.mAimAssist && (options.mBulletDrop || IsWindEnabled());
    weapon.mIsImpactHidden = readings.mHits && IsPlaceHidden(readings.mImpact, character.GetId());
}

HUDCharacter DescribeCharacter(const ActorClient &character)
{
    HUDCharacter result;
    result.mId = character.GetId();
    result.mPosition = character.GetPosition();
    result.mFacing = character.GetFacing();
    result.mHealth = character.GetHealth();
    result.mMaximumHealth = character.GetMaximumHealth();
    result.mPosture = character.GetPosture();
    result.mIsOnTurret = character.mTurret != kNoEntity;
    if (const PlayerController *controller = character.GetPlayerController())
    {
        result.mViewMode = controller->mViewMode;
    }
    DescribeWeapon(character, result.mWeapon);
    if (result.mViewMode == ViewMode::Scope)
    {
        DescribeImpact(character, result.mWeapon);
    }
    result.mWind = GetWindVector();
    result.mIsWindy = IsWindEnabled() && Length3(result.mWind) > 0;
    if (const Item *item = character.GetSelectedItem())
    {
        result.mItem = {true,
                        item->GetDisplayName(),
                        item->GetUnits(),
                        item->GetKind() == ItemKind::Thrown,
                        item->TestItemStateForAction(item->GetState(), false)};
        const bool isLit = result.mItem.mIsThrown && item->GetState() == ItemState::Acting;
        result.mItem.mFuseLeft = isLit ? static_cast<const ThrownItem *>(item)->GetFuseLeft() : 0;
    }
    if (const ExertionMeter *meter = character.GetExertionMeter())
    {
        result.mBreath = {true,
                          meter->GetHeartRate(),
                          meter->HasBeat(),
                          meter->CanHoldBreath(),
                          meter->CanFocus(),
                          meter->IsHoldingBreath(),
                          meter->IsFocused(),
                          meter->GetHoldTime(),
                          meter->GetSightWidth(),
                          meter->GetSightColour()};
    }
    return result;
}
}
