#include "frontend/hud/supplies.h"

#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_character.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/prompts.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "game/objects/ammo_marker.h"
#include "game/objects/pickup.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/image_element.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/player_profile.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr i32 kFirstNotice = 58; // PromptId; notices take turns using this and the next ones
static constexpr u32 kNoticeCount = 5;

namespace
{
/// The player's inventory in the previous frame.
struct Stock
{
    static constexpr u32 kCapacity = 24;

    struct Entry
    {
        NameHash mThing;
        u32 mCount;
    };

    const Entry *Find(NameHash thing) const
    {
        const Entry *end = mEntries + mCount;
        const Entry *found = std::find_if(mEntries, end, [thing](const Entry &entry) { return entry.mThing == thing; });
        return found != end ? found : nullptr;
    }
    void Add(NameHash thing, u32 count)
    {
        if (mCount < kCapacity)
        {
            mEntries[mCount++] = {thing, count};
        }
    }

    Entry mEntries[kCapacity];
    u32 mCount = 0;
};

using Text = char16_t[96];
}

static Stock sStock;
static Text sNotices[kNoticeCount];
static u32 sNextNotice;
static Text sOffer;
static EntityId sOffered = kNoEntity;
static bool sShowsAll;
static constexpr i32 kNoItemType = -1, kUsedUpType = -2; // besides the values of ItemType
static i32 sChosenType = kNoItemType;
static u32 sExplainedTypes; // one bit for each ItemType, since the program started

/// Returns whether the item is in his hand and can still be put back.
static bool IsInHand(const Item &item)
{
    return item.TestItemStateForAction(item.GetState(), false);
}

void ResetSupplies()
{
    sStock = {};
    sNextNotice = 0;
    sOffered = kNoEntity;
    sShowsAll = false;
    sChosenType = kNoItemType;
}

void ShowAllSupplies()
{
    sShowsAll = true;
}

// Things that the player has picked up

/// format: the key of a text with placeholders for a number and a name.
static void AddNotice(const char *format, u32 count, const char *thing)
{
    Text &text = sNotices[sNextNotice];
    FormatWideString(text, std::size(text), GetMenuText(format), count, GetMenuText(thing));
    GetHUDPrompts().AddPrompt({.mId = PromptId{kFirstNotice + static_cast<i32>(sNextNotice)},
                               .mList = HUDPrompt::List::Information,
                               .mText = text});
    sNextNotice = (sNextNotice + 1) % kNoticeCount;
}

static void CountWeapon(const Firearm &weapon, Stock &stock)
{
    const NameHash ammo = weapon.GetTuning().mAmmoType;
    const AmmoRecord *reserve = weapon.GetWeaponAmmoRecord();
    const bool isNew = !sStock.Find(weapon.GetId());
    stock.Add(weapon.GetId(), 1);
    if (isNew && sStock.mCount > 0)
    {
        AddNotice("Taken.Item", 1, weapon.GetDisplayName());
        NoteFoundWeapon(weapon.GetId());
    }
    if (ammo == 0 || stock.Find(ammo)) // another weapon uses the same ammo
    {
        return;
    }
    // Counts the rounds in the clip, too, or each reload would look like a pickup. Endless ammo is never picked up.
    const u32 count = (weapon.HasEndlessAmmo() ? 0 : weapon.GetClipRounds()) + (reserve ? reserve->GetCount() : 0);
    const Stock::Entry *before = sStock.Find(ammo);
    if (!isNew && before && count > before->mCount)
    {
        const u32 taken = count - before->mCount;
        AddNotice(taken == 1 ? "Taken.Round" : "Taken.Rounds", taken, weapon.GetDisplayName());
    }
    stock.Add(ammo, count);
}

static void CompareStock(const ActorClient &character)
{
    Stock stock;
    for (const NameHash key : {kWeaponGroup, kItemGroup})
    {
        const InventoryCategory *group = character.mItems.FindInventoryCategory(key);
        for (const Item *item : group ? group->GetItems() : Span<Item *const>())
        {
            if (item->GetKind() == ItemKind::Firearm)
            {
                CountWeapon(static_cast<const Firearm &>(*item), stock);
                continue;
            }
            const Stock::Entry *before = sStock.Find(item->GetId());
            const u32 count = item->GetCount(), had = before ? before->mCount : 0;
            if (count > had && sStock.mCount > 0)
            {
                AddNotice("Taken.Item", count - had, item->GetDisplayName());
            }
            stock.Add(item->GetId(), IsInHand(*item) ? std::max(count, had) : count);
        }
    }
    sStock = stock;
}

// Things that the player could pick up

static const char *GetThingName(const PickupObjectClient &pickup)
{
    const PickupContent &content = pickup.GetContent();
    const Blueprint *thing = content.mKind == PickupKind::Weapon ? FindBlueprint(kWeaponCategory, content.mWeapon)
                             : content.mKind == PickupKind::Refill
                                 ? FindBlueprint(kWeaponCategory, static_cast<NameHash>(content.mRefilled))
                             : content.mKind == PickupKind::Item ? FindBlueprint(kItemCategory, content.mItem)
                                                                 : FindObjectBlueprint(pickup);
    return GetBlueprintString(thing, WeaponAttribute::kDisplayName, "");
}

static void OfferThing(const ActorClient &character)
{
    const PickupObjectClient *thing =
        HasControl(character, PlayerAction::Pickup) ? FindThingInReach(character) : nullptr;
    if (thing && thing->GetId() != sOffered)
    {
        FormatWideString(sOffer, std::size(sOffer), GetMenuText("Prompt.Take"), GetMenuText(GetThingName(*thing)));
    }
    sOffered = thing ? thing->GetId() : kNoEntity;
    GetHUDPrompts().OfferAction({.mId = PromptId::TakeThing, .mText = sOffer}, thing != nullptr);
}

// Things that the player carries

static const char *GetItemHint(i32 type)
{
    switch (type)
    {
    case ItemType::kGrenade:
        return "Item.Throw";
    case ItemType::kMine:
    case ItemType::kTripMine:
    case ItemType::kSatchel:
        return "Item.Place";
    case ItemType::kMedicine:
        return "Item.Bandage";
    default:
        return nullptr;
    }
}

/// Explains each kind of item once, when the player first selects it. The grenades that everybody starts with are
/// explained only if he selects them again.
static void ExplainChosenItem(const Item *item)
{
    const i32 type = !item ? kNoItemType : item->IsEmpty() && !IsInHand(*item) ? kUsedUpType : item->mItemType;
    const char *hint = GetItemHint(type);
    if (type != sChosenType)
    {
        const bool isFromStart = sChosenType == kNoItemType && type == ItemType::kGrenade;
        sChosenType = type;
        GetHUDPrompts().FinishPrompt(PromptId::ChosenItem);
        if (hint && !isFromStart && gPlayerProfile.mOptions.mHasTutorials && !(sExplainedTypes >> type & 1))
        {
            for (i32 i = 0; i < static_cast<i32>(kNoticeCount); ++i) // the hint can't wait behind other notices
            {
                GetHUDPrompts().FinishPrompt(PromptId{kFirstNotice + i});
            }
            GetHUDPrompts().AddPrompt({.mId = PromptId::ChosenItem,
                                       .mList = HUDPrompt::List::Information,
                                       .mTextCategory = HashName(Names::kMenuTexts),
                                       .mTextKey = HashName(hint)});
        }
    }
    const HUDPrompt *shown = GetHUDPrompts().GetInformation();
    const bool isExplained = hint && shown && shown->mId == PromptId::ChosenItem && shown->mTextKey == HashName(hint);
    sExplainedTypes |= isExplained ? 1u << type : 0;
}

/// Tells a badly hurt player how to select a bandage, then how to use it.
static void OfferBandage(const ActorClient &character)
{
    constexpr f32 kBadlyHurt = 0.35f; // share of full health
    const InventoryCategory *items = character.mItems.FindInventoryCategory(kItemGroup);
    const Item *chosen = character.GetSelectedItem();
    const auto isBandage = [](const Item *item) { return item->mItemType == ItemType::kMedicine && item->CanUseNow(); };
    const Span<Item *const> carried = items ? items->GetItems() : Span<Item *const>();
    const bool isInUse = chosen && IsInHand(*chosen);
    const bool isNeeded = gPlayerProfile.mOptions.mHasTutorials && !character.IsDowned() &&
                          character.mTurret == kNoEntity && !character.mCarriesBody && !isInUse &&
                          HasControl(character, PlayerAction::ReadyItem) &&
                          character.GetHealth() < kBadlyHurt * character.GetMaximumHealth() &&
                          std::any_of(carried.begin(), carried.end(), isBandage);
    const auto offer = [isNeeded](PromptId id, const char *text, bool isNext)
    {
        GetHUDPrompts().OfferAction(
            {.mId = id, .mTextCategory = HashName(Names::kMenuTexts), .mTextKey = HashName(text)}, isNeeded && isNext);
    };
    const bool isChosen = chosen && isBandage(chosen);
    if (isNeeded && isChosen)
    {
        GetHUDPrompts().FinishPrompt(PromptId::ChosenItem); // it says the same as the prompt below
    }
    offer(PromptId::ChooseBandage, "Item.ChooseBandage", !isChosen);
    offer(PromptId::UseBandage, "Item.Bandage", isChosen);
}

void UpdateSupplies(const ActorClient &character)
{
    CompareStock(character);
    OfferThing(character);
    ExplainChosenItem(character.GetSelectedItem());
    OfferBandage(character);
    sShowsAll = sShowsAll && gHUD.mShowsWeapon;
}

// Places with ammo

/// Fades the sign out close by, where the player sees the ammo himself.
static f32 GetSupplyAlpha(f32 distance)
{
    constexpr f32 kNear = 5, kAtFeet = 2; // metres
    return ClampToUnit((distance - kAtFeet) / (kNear - kAtFeet));
}

static bool IsSupplyWanted(f32 distance)
{
    return distance < gHUDTuning.mSupplyDistance || gHUD.mIsLowOnAmmo || sShowsAll;
}

static void DrawSupply(const ImageElement &sign, const Vector3 &position, f32 distance)
{
    constexpr f32 kAbove = 0.45f; // metres
    const ScreenPlace place = FindSignPlace(*GetCurrentCustomElement(), position + kWorldUp * kAbove);
    if (place.mIsSeen && GetDrawnPlaceSigns().Take(place.mPoint, GetRectSize(sign.GetRect())))
    {
        DrawPlaceSign(sign, place.mPoint, 0, gHUD.mGlobalAlpha * GetSupplyAlpha(distance));
    }
}

/// Draws the sign of each marked place unless a pickup there has its own.
static void DrawSupplyPlaces(const ImageElement &sign, const ActorClient &character)
{
    constexpr f32 kReach = 4; // metres
    for (const AmmoMarkerClient *marker : GetAmmoMarkers())
    {
        const Vector3 position = marker->GetPosition();
        const f32 distance = Length3(position - character.GetPosition());
        bool isShown = marker->IsActive() && (marker->GetHideBits() & ~PlacedClientObject::HiddenByItself) == 0 &&
                       IsSupplyWanted(distance);
        for (const PickupObjectClient *pickup : GetPickupClients())
        {
            isShown =
                isShown && !(pickup->GetContent().mKind == PickupKind::Rounds &&
                             Length3(pickup->GetPosition() - position) < kReach && CanUsePickup(character, *pickup));
        }
        if (isShown)
        {
            DrawSupply(sign, position, distance);
        }
    }
}

static bool DrawSupplies()
{
    const CustomElement *element = GetCurrentCustomElement();
    const ImageElement *sign = element ? AsImage(element->GetChild(0)) : nullptr;
    const ActorClient *character = sign && MayShowPlaces() ? FindLocalPlayerActor() : nullptr;
    if (!character)
    {
        return true;
    }
    for (const PickupObjectClient *pickup : GetPickupClients())
    {
        const f32 distance = Length3(pickup->GetPosition() - character->GetPosition());
        if (pickup->GetContent().mKind == PickupKind::Rounds && IsSupplyWanted(distance) &&
            CanUsePickup(*character, *pickup))
        {
            DrawSupply(*sign, pickup->GetPosition(), distance);
        }
    }
    DrawSupplyPlaces(*sign, *character);
    return true;
}

void RegisterSupplies()
{
    ResetSupplies();
    sExplainedTypes = 0;
    RegisterCommand(u"DV2.HUD.RenderAmmoIndicators", DrawSupplies);
}
}
