#include "game/characters/loadout.h"

#include "core/containers/dynamic_array.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/data_names.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
/// On the host: the loadout of a player on another machine.
struct ToldLoadout
{
    EntityId mPlayer;
    Loadout mLoadout;
};
}

static constinit DynamicArray<ToldLoadout> sTold;
static bool sHasLevelLoadout; // the level has brought a loadout, which replaces the player's own
static Loadout sLevelLoadout; // with the player's changes

// Available items

static const Blueprint *GetChoices()
{
    return FindBlueprint(kLoadoutCategory, HashName(Names::kPlayerLoadout));
}

static const Blueprint *FindThingBlueprint(NameHash thing)
{
    const Blueprint *weapon = FindBlueprint(kWeaponCategory, thing);
    return weapon ? weapon : FindBlueprint(kItemCategory, thing);
}

static bool IsAllowed(NameHash thing)
{
    const GameRuleOptions &rules = gGameSettings.mOptions;
    switch (GetBlueprintInteger(FindThingBlueprint(thing), WeaponAttribute::kItemType, ItemType::kOtherThrown))
    {
    case ItemType::kRifle:
        return rules.mSniperRifles;
    case ItemType::kPistol:
        return rules.mPistols;
    case ItemType::kMachineGun:
    case ItemType::kShotgun:
        return rules.mSubMachineGuns;
    case ItemType::kMine:
        return rules.mLandMines;
    case ItemType::kTripMine:
        return rules.mTripMines;
    case ItemType::kSatchel:
        return rules.mExplosives;
    case ItemType::kBinoculars:
        return true;
    default:
        return rules.mItems;
    }
}

/// Returns 0 past the end of the list. `mustBeAllowed` skips items that the rules forbid.
static NameHash GetFromList(NameHash list, u32 index, bool mustBeAllowed)
{
    NameHash found = 0;
    EnumerateIndexedAttributes(GetChoices(),
                               list,
                               2,
                               [&](u32, NameHash, const AttributeValue &value)
                               {
                                   const bool counts = !mustBeAllowed || IsAllowed(value.mHash);
                                   found = counts && index == 0 ? value.mHash : 0;
                                   index -= counts && index != 0;
                                   return found == 0;
                               });
    return found;
}

static bool IsInList(NameHash list, NameHash thing)
{
    NameHash entry = 0;
    for (u32 i = 0; thing != 0 && (entry = GetFromList(list, i, false)) != 0; ++i)
    {
        if (entry == thing)
        {
            return true;
        }
    }
    return false;
}

// Weapons that the player has found

static bool IsKept(Span<const NameHash> list, NameHash weapon)
{
    return weapon != 0 && std::find(list.begin(), list.end(), weapon) != list.end();
}

/// Adds a weapon to a list that ends with 0. Drops it if the list is full.
static void Keep(Span<NameHash> list, NameHash weapon)
{
    const auto end = std::find(list.begin(), list.end(), NameHash{0});
    if (end != list.end())
    {
        *end = weapon;
    }
}

void NoteFoundWeapon(NameHash weapon)
{
    const bool isSecond = IsInList(LoadoutAttribute::kWeapons[static_cast<u32>(LoadoutPlace::Second)], weapon);
    if (isSecond && !IsAdversarialGame() && !IsKept(gPlayerProfile.mFoundWeapons, weapon))
    {
        Keep(gPlayerProfile.mFoundWeapons, weapon);
        Keep(gPlayerProfile.mNewWeapons, weapon);
        ChangeProfile(ProfileFile::Settings);
    }
}

void FindAllWeapons()
{
    const NameHash list = LoadoutAttribute::kWeapons[static_cast<u32>(LoadoutPlace::Second)];
    for (u32 i = 0; GetFromList(list, i, false) != 0; ++i)
    {
        NoteFoundWeapon(GetFromList(list, i, false));
    }
}

bool IsNewWeapon(NameHash weapon)
{
    return IsKept(gPlayerProfile.mNewWeapons, weapon);
}

void ForgetNewWeapons()
{
    if (gPlayerProfile.mNewWeapons[0] != 0)
    {
        std::fill(std::begin(gPlayerProfile.mNewWeapons), std::end(gPlayerProfile.mNewWeapons), 0);
        ChangeProfile(ProfileFile::Settings);
    }
}

NameHash GetLoadoutWeapon(LoadoutPlace place, u32 index)
{
    const NameHash list = LoadoutAttribute::kWeapons[static_cast<u32>(place)];
    const bool mustBeFound = place == LoadoutPlace::Second && !IsAdversarialGame();
    NameHash weapon = 0;
    for (u32 i = 0; (weapon = GetFromList(list, i, true)) != 0; ++i)
    {
        if ((!mustBeFound || IsKept(gPlayerProfile.mFoundWeapons, weapon)) && index-- == 0)
        {
            return weapon;
        }
    }
    return 0;
}

NameHash GetLoadoutThing(u32 index)
{
    return GetFromList(LoadoutAttribute::kThings, index, false);
}

static u32 GetThingCount(NameHash thing, NameHash attribute)
{
    return static_cast<u32>(std::clamp(GetBlueprintFloat(FindThingBlueprint(thing), attribute, 1), 0.0f, 20.0f));
}

u32 GetMostOfThing(NameHash thing)
{
    return IsAllowed(thing) ? GetThingCount(thing, WeaponAttribute::kMaximumCount) : 0;
}

// Loadouts

u32 GetLoadoutRoom(const Loadout &loadout)
{
    i32 room = GetBlueprintInteger(GetChoices(), LoadoutAttribute::kRoom, 0);
    for (const LoadoutItem &thing : loadout.mThings)
    {
        room -= thing.mItem != 0 ? thing.mCount : 0;
    }
    return static_cast<u32>(std::max(room, 0));
}

static bool IsInAnyList(NameHash thing)
{
    return IsInList(LoadoutAttribute::kThings, thing) ||
           std::any_of(std::begin(LoadoutAttribute::kWeapons),
                       std::end(LoadoutAttribute::kWeapons),
                       [thing](NameHash list) { return IsInList(list, thing); });
}

/// Adds the items that a blueprint lists. A weapon replaces the one in its place.
static void AddListedItems(const Blueprint *record, Loadout &inOutLoadout)
{
    const auto add = [&](u32, NameHash, const AttributeValue &value)
    {
        for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
        {
            if (IsInList(LoadoutAttribute::kWeapons[place], value.mHash))
            {
                inOutLoadout.mWeapons[place] = value.mHash;
            }
        }
        LoadoutItem *next = std::ranges::find(inOutLoadout.mThings, NameHash{0}, &LoadoutItem::mItem);
        if (next != std::end(inOutLoadout.mThings) && IsInList(LoadoutAttribute::kThings, value.mHash))
        {
            *next = {value.mHash, static_cast<u8>(GetThingCount(value.mHash, WeaponAttribute::kCount))};
        }
        return true;
    };
    EnumerateIndexedAttributes(record, ActorAttribute::kItemList, 2, add);
}

Loadout GetDefaultLoadout()
{
    Loadout loadout;
    AddListedItems(GetChoices(), loadout);
    return loadout;
}

Loadout GetAllowedLoadout(const Loadout &loadout)
{
    Loadout allowed;
    for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
    {
        const NameHash list = LoadoutAttribute::kWeapons[place];
        const bool isThere = IsInList(list, loadout.mWeapons[place]) && IsAllowed(loadout.mWeapons[place]);
        const bool mayBeNone = place == static_cast<u32>(LoadoutPlace::Second);
        allowed.mWeapons[place] = isThere ? loadout.mWeapons[place] : mayBeNone ? 0 : GetFromList(list, 0, true);
    }
    LoadoutItem *next = allowed.mThings;
    for (const LoadoutItem &thing : loadout.mThings)
    {
        const bool isTaken = std::any_of(
            allowed.mThings, next, [&thing](const LoadoutItem &other) { return other.mItem == thing.mItem; });
        if (thing.mItem == 0)
        {
            break;
        }
        const u32 room = std::min(GetLoadoutRoom(allowed), GetMostOfThing(thing.mItem));
        if (thing.mCount != 0 && room != 0 && !isTaken && IsInList(LoadoutAttribute::kThings, thing.mItem))
        {
            *next++ = {thing.mItem, static_cast<u8>(std::min<u32>(thing.mCount, room))};
        }
    }
    return allowed;
}

Loadout GetPreferredLoadout()
{
    if (sHasLevelLoadout)
    {
        return sLevelLoadout;
    }
    return gPlayerProfile.mHasLoadout ? gPlayerProfile.mLoadout : GetDefaultLoadout();
}

Loadout GetOwnLoadout()
{
    Loadout loadout = GetAllowedLoadout(GetPreferredLoadout());
    NameHash &second = loadout.mWeapons[static_cast<u32>(LoadoutPlace::Second)];
    if (!IsAdversarialGame() && !IsKept(gPlayerProfile.mFoundWeapons, second))
    {
        second = 0; // chosen in a match, where all weapons are available
    }
    return loadout;
}

void ChooseLoadout(const Loadout &loadout)
{
    if (GetPreferredLoadout() == loadout)
    {
        return;
    }
    if (sHasLevelLoadout)
    {
        sLevelLoadout = loadout;
    }
    else
    {
        gPlayerProfile.mHasLoadout = true;
        gPlayerProfile.mLoadout = loadout;
        ChangeProfile(ProfileFile::Settings);
    }
    TellLoadout();
}

void ApplyLevelLoadouts(Span<const NameHash> records)
{
    sLevelLoadout = {};
    for (const NameHash record : records)
    {
        AddListedItems(FindBlueprint(kLoadoutCategory, record), sLevelLoadout);
    }
    sHasLevelLoadout = sLevelLoadout != Loadout();
    NoteFoundWeapon(sLevelLoadout.mWeapons[static_cast<u32>(LoadoutPlace::Second)]);
}

// Characters

static Loadout GetLoadoutOf(EntityId player)
{
    const auto told = std::find_if(
        sTold.begin(), sTold.end(), [player](const ToldLoadout &entry) { return entry.mPlayer == player; });
    return player == GetLocalPlayerEntityId()
               ? GetOwnLoadout()
               : GetAllowedLoadout(told != sTold.end() ? told->mLoadout : GetDefaultLoadout());
}

/// Returns the first weapon that the rules allow, else the first of all: the mode needs one.
static NameHash ChooseForRole(LoadoutPlace place)
{
    const NameHash allowed = GetLoadoutWeapon(place, 0);
    return allowed != 0 ? allowed : GetFromList(LoadoutAttribute::kWeapons[static_cast<u32>(place)], 0, false);
}

/// In this mode one player has the only rifle. The player who kills him takes his place.
static void FitToRole(Loadout &loadout, EntityId player)
{
    if (!IsAdversarialGame() || gGameSettings.mMode != GameMode::RifleVersusMachineGun)
    {
        return;
    }
    NameHash &rifle = loadout.mWeapons[static_cast<u32>(LoadoutPlace::Rifle)];
    NameHash &second = loadout.mWeapons[static_cast<u32>(LoadoutPlace::Second)];
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    if (record && record->mSide == 1)
    {
        rifle = rifle != 0 ? rifle : ChooseForRole(LoadoutPlace::Rifle);
        second = 0;
    }
    else
    {
        rifle = 0;
        second = second != 0 ? second : ChooseForRole(LoadoutPlace::Second);
    }
}

static void GiveThing(ItemHolder &items, const LoadoutItem &thing)
{
    items.GiveItem(thing.mItem);
    if (Item *item = items.FindItem(thing.mItem))
    {
        item->SetUnits(std::min<u32>(thing.mCount, item->mMaximumCount));
    }
}

void GivePlayerItems(Actor &character)
{
    const NameHash record = GetBlueprintInt(FindObjectBlueprint(character), ActorAttribute::kLoadout, 0);
    if (record != HashName(Names::kPlayerLoadout))
    {
        character.GiveFirstItems();
        return;
    }
    Loadout loadout = GetLoadoutOf(character.mPlayer);
    FitToRole(loadout, character.mPlayer);
    for (const NameHash weapon : loadout.mWeapons)
    {
        if (weapon != 0)
        {
            character.mItems.GiveItem(weapon);
        }
    }
    EnumerateIndexedAttributes(GetChoices(),
                               ActorAttribute::kItemList,
                               2,
                               [&character](u32, NameHash, const AttributeValue &value)
                               {
                                   if (IsAllowed(value.mHash) && !IsInAnyList(value.mHash))
                                   {
                                       character.mItems.GiveItem(value.mHash);
                                   }
                                   return true;
                               });
    for (const LoadoutItem &thing : loadout.mThings)
    {
        if (thing.mItem != 0)
        {
            GiveThing(character.mItems, thing);
        }
    }
}

// Other machines

void TellLoadout()
{
    const EntityId player = GetLocalPlayerEntityId();
    if (RunsEntities() || player == kNoEntity)
    {
        return;
    }
    if (EntityMessage *message = CreateEntityMessage(MessageId::AppearanceAndLoadout, GetOwnLoadout()))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void ForgetLoadout(EntityId player)
{
    for (u32 i = sTold.GetCount(); i-- > 0;)
    {
        if (sTold[i].mPlayer == player)
        {
            sTold.RemoveArrayElements(i);
        }
    }
}

static bool TakeLoadout(const EntityMessage &message)
{
    const EntityId player = message.mSecondId;
    const auto *loadout = message.GetPayload<Loadout>();
    if (loadout && MayActForPlayer(message, player))
    {
        ForgetLoadout(player);
        sTold.GrowAndAppend({player, *loadout});
    }
    return true;
}

void StartLoadouts()
{
    sTold.TruncateArray(0);
    SetGameRule(MessageId::AppearanceAndLoadout, TakeLoadout);
}
}
