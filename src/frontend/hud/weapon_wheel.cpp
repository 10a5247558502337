#include "frontend/hud/weapon_wheel.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "frontend/hud/hud.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"
#include "gui/elements/row_content.h"
#include "resources/textures/texture_names.h"

#include <algorithm>
#include <cstdio>
#include <initializer_list>

namespace Kovra
{
static constexpr u32 kMostWeapons = 4;

namespace
{
struct WeaponWheel
{
    NameHash mWeapons[kMostWeapons] = {}; // in the order of the wheel
    const char *mNames[kMostWeapons] = {};
    u32 mCount = 0;
    NameHash mChosen = 0;
    f32 mTimeLeft = 0;
};
}
static WeaponWheel sWheel;

void ResetWeaponWheel()
{
    sWheel = {};
    gHUD.mShowsWheel = false;
}

static void ListWeapons(const InventoryCategory &group)
{
    const Item *weapons[kMostWeapons] = {};
    sWheel.mCount = 0;
    for (const Item *item : group.GetItems())
    {
        if (item->mItemType == ItemType::kBinoculars || !item->IsSelectable() || sWheel.mCount == kMostWeapons)
        {
            continue;
        }
        u32 place = sWheel.mCount++;
        for (; place > 0 && ComesBefore(*item, *weapons[place - 1]); --place)
        {
            weapons[place] = weapons[place - 1];
        }
        weapons[place] = item;
    }
    for (u32 i = 0; i < sWheel.mCount; ++i)
    {
        sWheel.mWeapons[i] = weapons[i]->GetId();
        sWheel.mNames[i] = weapons[i]->GetDisplayName();
    }
}

static bool IsAnyPressed(const PlayerController &controls, std::initializer_list<PlayerAction> actions)
{
    return std::any_of(actions.begin(), actions.end(), [&](PlayerAction action) { return controls.IsPressed(action); });
}

/// Returns whether the player is changing weapons. With a scope, the mouse wheel zooms instead.
static bool IsChoosing(const PlayerController &controls)
{
    using enum PlayerAction;
    return !controls.IsHeld(Objectives) && controls.mRequestedViewMode != ViewMode::Scope &&
           controls.mRequestedViewMode != ViewMode::Binoculars &&
           IsAnyPressed(controls,
                        {Rifle, Pistol, ThirdWeapon, NextWeapon, PreviousWeapon, NextWeaponWheel, PreviousWeaponWheel});
}

void UpdateWeaponWheel(const ActorClient &character, f32 time)
{
    constexpr f32 kShownTime = 2;
    const InventoryCategory *group = character.mItems.FindInventoryCategory(kWeaponGroup);
    const PlayerController *controls = character.GetPlayerController();
    const Item *current = group ? group->GetCurrentItem() : nullptr;
    if (!controls || !current || character.IsDowned())
    {
        ResetWeaponWheel();
        return;
    }
    ListWeapons(*group);
    const NameHash chosen = controls->mPendingWeapon != 0 ? controls->mPendingWeapon : current->GetId();
    const bool hasChanged =
        sWheel.mChosen != 0 && chosen != sWheel.mChosen && current->mItemType != ItemType::kBinoculars;
    sWheel.mChosen = chosen;
    if (hasChanged || IsChoosing(*controls))
    {
        sWheel.mTimeLeft = kShownTime;
        ShowHUDTemporarily();
    }
    sWheel.mTimeLeft = std::max(sWheel.mTimeLeft - time, 0.0f);
    gHUD.mShowsWheel = sWheel.mTimeLeft > 0 && sWheel.mCount > 1;

    const Item *weapon = group->FindItem(chosen);
    const bool isRifle = weapon && weapon->mItemType == ItemType::kRifle;
    gHUD.mIsRiflePressed = gHUD.mShowsWheel && isRifle;
    gHUD.mIsNextWeaponPressed = gHUD.mShowsWheel && !isRifle;
    gHUD.mIsNextItemPressed = controls->IsPressed(PlayerAction::NextItem);
    gHUD.mIsPreviousItemPressed = controls->IsPressed(PlayerAction::PreviousItem);
}

// Console commands for the pages

static bool ShowPicture(NameHash name)
{
    const i32 texture = GetTextureIndex(name);
    return texture == kNoTexture || ApplyImageSourceToTarget({.mTexture = texture, .mTextureRect = {{0, 0}, {1, 1}}});
}

/// Shows the picture of a weapon or an item by name.
static bool ShowThing(const char *name)
{
    char path[64];
    std::snprintf(path, sizeof(path), "\\HUD\\Things\\%s.dds", name);
    return ShowPicture(HashNameNoExtension(path));
}

static bool IsInWheel(i32 slot)
{
    return slot >= 0 && static_cast<u32>(slot) < sWheel.mCount;
}

static bool ShowWeaponInSlot(i32 slot, bool noArgument)
{
    return noArgument || !IsInWheel(slot) || ShowThing(sWheel.mNames[slot]);
}

/// Prints 0 for an empty slot, 1 for a weapon, 2 for the chosen weapon.
static bool PrintSlotState(i32 slot, bool noArgument)
{
    return noArgument || ConsolePrint(u"%d", !IsInWheel(slot) ? 0 : sWheel.mWeapons[slot] == sWheel.mChosen ? 2 : 1);
}

static bool ShowItem(i32, bool noArgument)
{
    const PlayerHUD *hud = noArgument ? nullptr : GetPlayerHUD();
    return !hud || !hud->GetCharacter().mItem.mExists || ShowThing(hud->GetCharacter().mItem.mName);
}

static bool ShowProgressPicture()
{
    const NameHash picture = gHUD.mShowsSearch    ? gHUDTuning.mSearchPicture
                             : gHUD.mShowsRevival ? gHUDTuning.mRevivalPicture
                                                  : 0;
    return !GetPlayerHUD() || picture == 0 || ShowPicture(picture);
}

void RegisterWeaponWheel()
{
    ResetWeaponWheel();
    RegisterUnsignedCommand(u"DV2.HUD.RenderWeaponInSlot", ShowWeaponInSlot);
    RegisterUnsignedCommand(u"DV2.HUD.WeaponSlotState", PrintSlotState);
    RegisterUnsignedCommand(u"DV2.HUD.ItemImage", ShowItem);
    RegisterCommand(u"DV2.HUD.PopulateProgressBarImage", ShowProgressPicture);
}
}
