#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/classes/triggers/action_trigger.h"
#include "frontend/hud/hud_state.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/player/breath.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"
#include "play/game_settings.h"
#include "play/level_state.h"

#include <utility>

namespace Kovra
{
static void FireViewTriggers(ViewMode before, ViewMode now)
{
    struct Trigger
    {
        ViewMode mMode;
        NameHash mEnter, mLeave;
    };
    constexpr Trigger kTriggers[] = {{ViewMode::Scope, PlayerDeed::kUsesScope, 0xF49473AD},
                                     {ViewMode::Binoculars, PlayerDeed::kUsesBinoculars, 0x57AA1751}};
    for (const Trigger &trigger : kTriggers)
    {
        if (now == trigger.mMode)
        {
            FireActionTriggers(trigger.mEnter);
        }
        if (before == trigger.mMode)
        {
            FireActionTriggers(trigger.mLeave);
        }
    }
}

static CameraState GetCameraState(ViewMode mode)
{
    switch (mode)
    {
    case ViewMode::Normal:
        return CameraState::Follow;
    case ViewMode::Aim:
        return CameraState::Aim;
    case ViewMode::Scope:
    case ViewMode::Binoculars:
        return CameraState::Scope;
    case ViewMode::ItemAim:
        break;
    }
    return CameraState::AlternativeFollow;
}

static bool IsMagnified(ViewMode mode)
{
    return mode == ViewMode::Scope || mode == ViewMode::Binoculars;
}

void SetPlayerControlMode(PlayerController &controller, ViewMode mode)
{
    const ViewMode before = controller.mViewMode;
    if (mode == before)
    {
        return;
    }
    FireViewTriggers(before, mode);
    controller.mViewModeTime = 0;
    ActorClient *character = controller.FindCharacter();
    ThirdPersonCamera *camera = character ? character->GetCharacterCamera() : nullptr;
    if (camera)
    {
        controller.mViewMode = mode;
        character->mFlags.mAimsThroughSight = mode == ViewMode::Aim || mode == ViewMode::Scope;
        character->mFlags.mUsesBinoculars = mode == ViewMode::Binoculars;
        camera->SetCameraState(GetCameraState(mode), mode != ViewMode::Scope || !controller.mIsScopeLookAtActive);
        if (IsMagnified(mode) != IsMagnified(before))
        {
            const bool isRaised = IsMagnified(mode);
            character->RequestCharacterLoopSound(isRaised ? BreathSounds::RaisesScope : BreathSounds::LowersScope);
            PlaySound({.mEvent = FindSoundEvent(isRaised ? ActionSound::kSightRaised : ActionSound::kSightLowered)});
        }
    }
    if (mode != ViewMode::Scope && character && GetBreath(*character).mIsHeld)
    {
        SetBreathHeld(*character, false);
    }
}

static void ClearViewToggles(PlayerController &controller)
{
    controller.mIsScopeToggled = controller.mIsAimToggled = controller.mAreBinocularsToggled = false;
}

void LowerSight(PlayerController &controller)
{
    controller.mRequestedViewMode = ViewMode::Normal;
    ClearViewToggles(controller);
}

static Item *GetHeldWeapon(const ActorClient &character)
{
    return character.mItems.GetCurrentCategoryItem(kWeaponGroup);
}

static bool IsOfType(const Item *weapon, i32 type)
{
    return weapon && weapon->mItemType == type;
}

/// Keys that are held decide, else the last toggle.
static void ReadViewControls(PlayerController &controller, const ActorClient &character)
{
    const bool isMounted = character.mTurret != kNoEntity;
    const bool hasBinoculars = character.GetInventoryWeapon(WeaponPlace::kBinoculars) != nullptr;
    const bool binoculars = hasBinoculars && controller.IsHeld(PlayerAction::Binoculars);
    const bool scope = controller.IsHeld(PlayerAction::Scope);
    const bool aim = controller.IsHeld(PlayerAction::Aim);
    if (character.mFlags.mIsScripted || character.mCarriesBody || character.IsDowned() || IsLevelComplete() ||
        character.GetSpeedClass() == SpeedClass::Sprint)
    {
        LowerSight(controller);
        return;
    }
    controller.mRequestedViewMode = binoculars && !isMounted                 ? ViewMode::Binoculars
                                    : scope && !isMounted                    ? ViewMode::Scope
                                    : aim                                    ? ViewMode::Aim
                                    : isMounted && !character.IsLeavingGun() ? ViewMode::Aim
                                                                             : ViewMode::Normal;
    if (binoculars || scope || aim || isMounted) // at a gun he aims anyway, and stops when he leaves it
    {
        ClearViewToggles(controller);
        return;
    }
    const bool canScope = IsOfType(GetHeldWeapon(character), ItemType::kRifle);
    // Pads have one button for both: it zooms out first, and never switches from a scope to the binoculars.
    const bool turnsRing = controller.IsPressed(PlayerAction::ZoomOut) &&
                           (controller.mViewMode == ViewMode::Scope ||
                            (controller.mViewMode == ViewMode::Binoculars && controller.mZoom.mZoom > 0));
    bool togglesAim = controller.IsPressed(PlayerAction::ToggleAim) && !CanPutItemBack(character);
    if (hasBinoculars && !turnsRing && controller.IsPressed(PlayerAction::ToggleBinoculars))
    {
        const bool isOn = !controller.mAreBinocularsToggled;
        ClearViewToggles(controller);
        controller.mAreBinocularsToggled = isOn;
    }
    if (controller.IsPressed(PlayerAction::ToggleScope))
    {
        controller.mAreBinocularsToggled = false;
        togglesAim = togglesAim || !canScope;
        if (canScope)
        {
            controller.mIsAimToggled = false;
            controller.mIsScopeToggled = !controller.mIsScopeToggled;
        }
    }
    if (togglesAim)
    {
        const bool isOn = !controller.mIsAimToggled;
        ClearViewToggles(controller);
        controller.mIsAimToggled = isOn;
    }
    if (controller.mIsScopeToggled && !canScope)
    {
        controller.mIsScopeToggled = false;
        controller.mIsAimToggled = true;
    }
    controller.mRequestedViewMode = controller.mAreBinocularsToggled ? ViewMode::Binoculars
                                    : controller.mIsScopeToggled     ? ViewMode::Scope
                                    : controller.mIsAimToggled       ? ViewMode::Aim
                                                                     : controller.mRequestedViewMode;
}

/// While the key for scope or aim is held, another key switches between the two.
static void SwitchScopeAndAim(PlayerController &controller, const ActorClient &character)
{
    const ViewMode mode = controller.mRequestedViewMode;
    const bool holdsScope = mode == ViewMode::Scope && controller.IsHeld(PlayerAction::Scope);
    const bool holdsAim = mode == ViewMode::Aim && controller.IsHeld(PlayerAction::Aim) &&
                          character.mTurret == kNoEntity && IsOfType(GetHeldWeapon(character), ItemType::kRifle);
    if (!holdsScope && !holdsAim)
    {
        controller.mIsHeldViewSwitched = false;
        return;
    }
    if (controller.IsPressed(PlayerAction::SwitchScopeAndAim) ||
        (holdsAim && controller.IsPressed(PlayerAction::ToggleScope)))
    {
        controller.mIsHeldViewSwitched = !controller.mIsHeldViewSwitched;
    }
    if (controller.mIsHeldViewSwitched)
    {
        controller.mRequestedViewMode = holdsScope ? ViewMode::Aim : ViewMode::Scope;
    }
}

/// Returns true if the last change was too recent, unless the camera has only begun to lean.
static bool IsTooSoon(const PlayerController &controller, const ThirdPersonCamera &camera, ViewMode mode)
{
    constexpr f32 kLeastTime = 0.2f;
    const bool isLeaning = camera.mIsInTransition && controller.mViewMode == ViewMode::Aim &&
                           ((mode == ViewMode::Scope && camera.mPreviousState == CameraState::Follow) ||
                            (mode == ViewMode::Normal && camera.mPreviousState == CameraState::Scope));
    return controller.mViewModeTime <= kLeastTime && !isLeaning;
}

static bool IsItemInAction(const ActorClient &character)
{
    const Item *item = character.GetSelectedItem();
    return item && item->TestItemStateForAction(item->GetState(), false);
}

static const Item *FindItemOfType(const InventoryCategory &category, i32 type)
{
    for (const Item *item : category.GetItems())
    {
        if (IsOfType(item, type))
        {
            return item;
        }
    }
    return nullptr;
}

/// Draws the binoculars before they are used, and the last weapon afterwards. Returns the mode that is possible now.
static ViewMode ChangeToNeededWeapon(PlayerController &controller, ActorClient &character, ViewMode mode,
                                     bool isTooSoon)
{
    Item *weapon = GetHeldWeapon(character);
    const bool holdsBinoculars = IsOfType(weapon, ItemType::kBinoculars);
    if (holdsBinoculars == (mode == ViewMode::Binoculars))
    {
        return mode == ViewMode::Scope && !IsOfType(weapon, ItemType::kRifle) ? ViewMode::Aim : mode;
    }
    const bool canSwitch = !character.IsWeaponGroupBusy() && character.IsCurrentMoveFree() &&
                           !IsItemInAction(character) && character.mTurret == kNoEntity && !isTooSoon &&
                           controller.mPendingWeapon == 0;
    InventoryCategory *category = character.mItems.FindInventoryCategory(kWeaponGroup);
    if (canSwitch && category)
    {
        const Item *before = category->GetPreviousItem();
        const Item *wanted = !holdsBinoculars ? FindItemOfType(*category, ItemType::kBinoculars)
                             : before         ? before
                                              : character.GetInventoryWeapon(0); // a loaded game doesn't remember it
        if (wanted)
        {
            UseInventoryItem(*category, wanted->GetId());
        }
    }
    return ViewMode::Normal;
}

/// Returns true if he can raise a weapon to his eye. outForce: he must lower it immediately.
static bool CanAim(const ActorClient &character, bool &outForce)
{
    const bool isChangingCover = character.IsMovingCoverToCover();
    if (character.IsInCoverStance() || isChangingCover)
    {
        outForce = isChangingCover;
        return !character.mFlags.mAimsThrow && !isChangingCover && character.IsCurrentMoveFree();
    }
    return !character.IsAirborne() && character.IsCurrentMoveFree() && !IsItemInAction(character) &&
           !character.HasStance() && !character.IsDowned();
}

bool StepZoom(ZoomState &zoom, bool zoomsIn, bool zoomsOut)
{
    if (zoom.mLevels < 2)
    {
        zoom.mZoom = 1;
        return false;
    }
    const f32 before = zoom.mZoom;
    if (zoomsIn)
    {
        zoom.mZoom = before < zoom.mMiddle ? zoom.mMiddle : 1;
    }
    if (zoomsOut && zoom.mZoom == before)
    {
        zoom.mZoom = before > zoom.mMiddle ? zoom.mMiddle : 0;
    }
    return zoom.mZoom != before;
}

bool SlideZoom(ZoomState &zoom, f32 rate)
{
    if (zoom.mLevels < 2)
    {
        zoom.mZoom = 1;
        return false;
    }
    const f32 before = zoom.mZoom;
    zoom.mZoom = ClampToUnit(before + gFrameTimer.mScaledFrameTime * rate);
    return zoom.mZoom != before;
}

/// Returns true if the zoom has changed.
static bool ReadZoom(PlayerController &controller)
{
    ZoomState &zoom = controller.mZoom;
    const f32 slide = controller.ReadControllerInput(PlayerAction::BinocularsZoom);
    if (controller.mIsScopeLookAtActive)
    {
        return StepZoom(zoom, true, false);
    }
    if (controller.mViewMode == ViewMode::Binoculars && slide != 0)
    {
        return SlideZoom(zoom, slide);
    }
    return StepZoom(zoom,
                    controller.IsHeld(PlayerAction::ScopeZoomIn) || controller.IsHeld(PlayerAction::ZoomIn),
                    controller.IsHeld(PlayerAction::ScopeZoomOut) || controller.IsHeld(PlayerAction::ZoomOut));
}

f32 gZoomScale;

/// Returns how much of the widest picture is seen, for the display.
static f32 GetZoomScale(const PlayerController &controller, const WeaponCamera &weapon, const ThirdPersonCamera &camera)
{
    constexpr f32 kPlain = 0.3f;
    const bool isMagnified = IsMagnified(controller.mViewMode) && camera.mState == CameraState::Scope;
    const f32 unit = weapon.mWideFov * (controller.mZoomMin > 0 ? controller.mZoomMin : 1);
    return isMagnified && unit > 0 ? ClampToUnit(camera.mFieldOfView / unit) : kPlain;
}

/// Updates the zoom. A scope keeps it until it is lowered.
static void UpdateZoom(PlayerController &controller, ActorClient &character, ThirdPersonCamera &camera)
{
    const WeaponCamera weapon = GetWeaponCamera(character);
    ZoomState &zoom = controller.mZoom;
    if (IsOfType(GetHeldWeapon(character), ItemType::kBinoculars) != controller.mHoldsBinoculars)
    {
        controller.mHoldsBinoculars = !controller.mHoldsBinoculars;
        std::swap(zoom.mZoom, controller.mOtherZoom);
    }
    constexpr i32 kStops = 3;
    zoom.mLevels = weapon.mNarrowFov < weapon.mWideFov ? kStops : 1;
    if (IsMagnified(controller.mViewMode) && camera.mState == CameraState::Scope)
    {
        const f32 before = zoom.mZoom;
        gHUD.mHasToggledZoom = ReadZoom(controller);
        if (Item *sight = gHUD.mHasToggledZoom ? character.GetCurrentWeapon() : nullptr)
        {
            static_cast<Firearm *>(sight)->PlayZoomSound(zoom.mZoom > before);
        }
    }
    else if (controller.mViewMode == ViewMode::Normal && !gControlOptions.mKeepsZoom)
    {
        zoom.mZoom = controller.mOtherZoom = 0;
    }
    const bool isSnapped = controller.mViewMode == ViewMode::Binoculars || controller.mIsScopeLookAtActive;
    camera.SetCameraZoom(zoom.mZoom, isSnapped);
    gZoomScale = GetZoomScale(controller, weapon, camera);
}

void UpdateViewMode(PlayerController &controller, ActorClient &character)
{
    ThirdPersonCamera *camera = character.GetCharacterCamera();
    if (!camera)
    {
        return;
    }
    controller.mViewModeTime += gFrameTimer.mFrameTime;
    if (!IsBulletCamActive())
    {
        ReadViewControls(controller, character);
        SwitchScopeAndAim(controller, character);
    }
    if (controller.mIsScopeLookAtActive)
    {
        controller.mRequestedViewMode = ViewMode::Scope;
    }
    const bool isTooSoon = IsTooSoon(controller, *camera, controller.mRequestedViewMode);
    ViewMode mode = ChangeToNeededWeapon(controller, character, controller.mRequestedViewMode, isTooSoon);
    if (mode == ViewMode::Scope && gGameSettings.mOptions.mZoomsOutToReload && IsReloadingWeapon(character))
    {
        mode = ViewMode::Aim;
    }
    bool isForced = false;
    if (mode == ViewMode::Aim && character.IsMountingGun())
    {
        mode = character.mTurret != kNoEntity ? ViewMode::Aim : ViewMode::Normal;
    }
    else if (!CanAim(character, isForced))
    {
        mode = ViewMode::Normal;
    }
    isForced =
        isForced || (controller.mViewMode == ViewMode::Scope && !IsOfType(GetHeldWeapon(character), ItemType::kRifle));
    if (character.mFlags.mAimsThrow && !character.IsMovingCoverToCover())
    {
        mode = ViewMode::ItemAim;
    }
    if (isForced || !isTooSoon || controller.mIsScopeLookAtActive)
    {
        SetPlayerControlMode(controller, mode);
    }
    UpdateZoom(controller, character, *camera);
}
}
