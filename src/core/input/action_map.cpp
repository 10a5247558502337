/*
 * Keeps stacks of action maps, decides which of them are live, and reduces their sources to one
 * value per action. With no context pushed, the last map of each owner is live; otherwise the last
 * context alone is. Pushes and removals recompute mEnabled for the listed maps, and the update
 * only reads it. A frame refreshes the devices, then evaluates the sources of contexts and owners,
 * live or not, and GetActionValue returns the stored results. The stacks hold plain pointers, so a
 * map must leave them before it is destroyed.
 */
#include "core/input/action_map.h"

#include "core/console/panel.h"
#include "core/input/devices.h"
#include "core/input/menu_input.h"

namespace Kovra
{
namespace
{
struct Owner
{
    // Compared as an address and not dereferenced here, so any unique pointer can serve as an
    // owner.
    const void *mOwner;
    DynamicArray<ActionMap *> mMaps; // the last one is live
};
}

static DynamicArray<Owner> sOwners;
static DynamicArray<ActionMap *> sContexts; // the last one takes all input
static ActionMap sConsoleMap;               // has no actions: it only silences the others

ActionMap::ActionMap(u32 count)
{
    InitActionMap(*this, count);
}

void RemoveActionSources(ActionMap &map)
{
    for (u32 action = 0; action < map.mCount; ++action)
    {
        delete map.mActions[action].mSources;
        // Leaves an empty list, so that sources can be added again and the destructor finds
        // nothing to delete twice.
        map.mActions[action].mSources = nullptr;
    }
}

ActionMap::~ActionMap()
{
    RemoveActionSources(*this);
    delete[] mActions;
    // Runs this destructor for the next map, and so on down the chain.
    delete mNext;
}

void InitActionMap(ActionMap &map, u32 count)
{
    // A non-null array marks the map as set up. A later call with another count keeps the old
    // array and mCount, which belong together.
    if (!map.mActions)
    {
        map.mActions = new ActionMap::Action[count];
        map.mCount = count;
    }
}

ActionMap *GetOrCreateActionMap(ActionMap &map, u32 device)
{
    // Stops at the map for the device or, failing that, at the end of the chain. With maps for
    // devices 0 and 2, a request for 1 stops at 2 and appends there.
    ActionMap *last = &map;
    while (last->mDevice != device && last->mNext)
    {
        last = last->mNext;
    }
    if (last->mDevice != device)
    {
        // The new map copies the count, so set up the first map beforehand: a chained map with
        // count 0 would delete each source added to it.
        last->mNext = new ActionMap(map.mCount);
        last = last->mNext;
        last->mDevice = device;
    }
    return last;
}

void AddActionSource(ActionMap &map, u32 action, InputBindingSource *source)
{
    if (action >= map.mCount)
    {
        delete source;
        return;
    }
    // Walking the links rather than the sources lets an empty list and a filled one be extended by
    // the same assignment.
    InputBindingSource **link = &map.mActions[action].mSources;
    while (*link)
    {
        link = &(*link)->mNext;
    }
    *link = source;
    if (source)
    {
        // The owner is the chained map, not the head of the chain, because the source takes its
        // device from it.
        source->SetOwner(&map);
    }
}

void AddKeySource(ActionMap &map, u32 action, u32 input, PressMode mode)
{
    AddActionSource(map, action, CreateInputBindingSource({.mInput = input, .mMode = mode}));
}

void AddHoldSource(ActionMap &map, u32 action, u32 input, f32 holdTime)
{
    AddActionSource(
        map, action, CreateInputBindingSource({.mType = BindingType::Hold, .mInput = input, .mHoldTime = holdTime}));
}

void AddStickSource(ActionMap &map, u32 action, u32 positive, u32 negative, bool hasCrossAxis, f32 scale)
{
    AddActionSource(map,
                    action,
                    CreateInputBindingSource({.mType = BindingType::Stick,
                                              .mInput = positive,
                                              .mNegativeInput = negative,
                                              .mScale = scale,
                                              .mHasCrossAxis = hasCrossAxis}));
}

void AddKeyChordSource(ActionMap &map, u32 action, u32 first, u32 second)
{
    // False multiplies the two values, so the chord is 0 as long as either key gives 0.
    AddActionSource(map,
                    action,
                    CreateCombination(CreateInputBindingSource({.mInput = first}),
                                      CreateInputBindingSource({.mInput = second}),
                                      false));
}

// Chained maps are left alone, because UpdateActionMap stores results in the map it is called on.
static void ClearValues(ActionMap &map)
{
    for (u32 action = 0; action < map.mCount; ++action)
    {
        map.mActions[action].mValue = 0;
    }
}

static void ResetSources(ActionMap &map, bool keepsSome)
{
    ClearValues(map);
    for (ActionMap *part = &map; part; part = part->mNext)
    {
        for (u32 action = 0; action < part->mCount; ++action)
        {
            for (InputBindingSource *source = part->mActions[action].mSources; source; source = source->mNext)
            {
                // With keepsSome, sources that have mKeep set retain their state while the others
                // start from nothing.
                if (!keepsSome || !source->mSettings.mKeep)
                {
                    source->Reset();
                }
            }
        }
    }
}

void ResetActionMap(ActionMap &map)
{
    ResetSources(map, false);
}

void UpdateActionMap(ActionMap &map)
{
    for (u32 action = 0; action < map.mCount; ++action)
    {
        // Both start at 0, so a lone positive source isn't lowered by a missing negative one.
        // Contributing values 1, 0.5 and -0.25 give 1 + -0.25 = 0.75, and 1 with -1 gives 0.
        f32 highest = 0;
        f32 lowest = 0;
        for (const ActionMap *part = &map; part; part = part->mNext)
        {
            InputBindingSource *source = action < part->mCount ? part->mActions[action].mSources : nullptr;
            for (; source; source = source->mNext)
            {
                // Evaluated even if the map is disabled, so that sources can follow their keys
                // meanwhile. The head's mEnabled applies to the whole chain. This must come before
                // IsContributing, whose answer it updates.
                const f32 value = source->Evaluate(map.mEnabled) * source->mSettings.mScale;
                if (source->IsContributing())
                {
                    highest = value > highest ? value : highest;
                    lowest = value < lowest ? value : lowest;
                }
            }
        }
        map.mActions[action].mValue = (highest + lowest) * map.mActions[action].mScale;
    }
}

f32 GetActionValue(const ActionMap &map, u32 action)
{
    return action < map.mCount ? map.mActions[action].mValue : 0;
}

static bool IsLast(const DynamicArray<ActionMap *> &maps, const ActionMap &map)
{
    return !maps.IsEmpty() && maps[maps.GetCount() - 1] == &map;
}

// If one owner has maps A and B and another has C, then B and C are live. Pushing context D leaves
// D alone live until it is removed.
static bool IsLive(const ActionMap &map)
{
    bool isLive = IsLast(sContexts, map);
    for (const Owner &owner : sOwners)
    {
        isLive |= sContexts.IsEmpty() && IsLast(owner.mMaps, map);
    }
    return isLive;
}

static void RefreshEnabled(ActionMap &map)
{
    const bool isLive = IsLive(map);
    // Sources are reset only on the change to live. Refreshing a map that stays live must not
    // interrupt keys in use.
    if (isLive && !map.mEnabled)
    {
        ResetSources(map, true);
    }
    else if (!isLive)
    {
        // Readers see 0 at once instead of the last value until the next update.
        ClearValues(map);
    }
    map.mEnabled = isLive;
}

static void RefreshAllEnabled()
{
    for (ActionMap *map : sContexts)
    {
        RefreshEnabled(*map);
    }
    for (Owner &owner : sOwners)
    {
        for (ActionMap *map : owner.mMaps)
        {
            RefreshEnabled(*map);
        }
    }
}

static void Push(DynamicArray<ActionMap *> &maps, ActionMap &map)
{
    map.mEnabled = false; // so that it starts afresh
    // Without room the map isn't listed, and the refresh below can't enable it unless it is in a
    // list already.
    if (maps.GrowArray())
    {
        maps.AppendToArray(&map);
    }
    RefreshAllEnabled();
}

void PushInputContext(ActionMap &map)
{
    Push(sContexts, map);
}

bool RemoveInputContext(ActionMap &map)
{
    // Searches from the end, so a map pushed twice loses its latest entry first.
    for (u32 index = sContexts.GetCount(); index-- > 0;)
    {
        if (sContexts[index] == &map)
        {
            sContexts.RemoveArrayElements(index);
            // The map may be in no list any more, where RefreshAllEnabled would miss it. It has to
            // be taken out first, or IsLive would still find it.
            RefreshEnabled(map);
            RefreshAllEnabled();
            return true;
        }
    }
    return false;
}

static Owner *FindOwner(const void *owner)
{
    for (Owner &entry : sOwners)
    {
        if (entry.mOwner == owner)
        {
            return &entry;
        }
    }
    return nullptr;
}

bool AddOwnerActionMap(const void *owner, ActionMap &map)
{
    if (FindOwner(owner) || !sOwners.GrowArray())
    {
        return false;
    }
    sOwners.AppendToArray(Owner{owner, DynamicArray<ActionMap *>()});
    PushOwnerActionMap(owner, map);
    return true;
}

void PushOwnerActionMap(const void *owner, ActionMap &map)
{
    if (Owner *entry = FindOwner(owner))
    {
        Push(entry->mMaps, map);
    }
}

ActionMap *PopOwnerActionMap(const void *owner)
{
    Owner *entry = FindOwner(owner);
    if (!entry || entry->mMaps.IsEmpty())
    {
        return nullptr;
    }
    DynamicArray<ActionMap *> &maps = entry->mMaps;
    ActionMap *popped = maps[maps.GetCount() - 1];
    maps.RemoveArrayElements(maps.GetCount() - 1);
    RefreshEnabled(*popped);
    RefreshAllEnabled();
    // The owner's entry stays even when its list is empty: PushOwnerActionMap still works for it,
    // while AddOwnerActionMap returns false until RemoveOwnerActionMaps is called.
    return maps.IsEmpty() ? nullptr : maps[maps.GetCount() - 1];
}

void RemoveOwnerActionMaps(const void *owner)
{
    // Popping one by one disables each map and clears its values, which dropping the entry alone
    // wouldn't do.
    while (PopOwnerActionMap(owner))
    {
    }
    if (Owner *entry = FindOwner(owner))
    {
        sOwners.RemoveArrayElements(static_cast<u32>(entry - sOwners.GetData()));
    }
}

/// A map may have been pushed twice, and a second update in a frame would swallow its presses.
static void UpdateMaps(const DynamicArray<ActionMap *> &maps)
{
    for (u32 index = 0; index < maps.GetCount(); ++index)
    {
        bool isFirst = true;
        for (u32 before = 0; before < index; ++before)
        {
            // For the list A, B, A the third entry is skipped, so A is updated once, at its first
            // place.
            isFirst &= maps[before] != maps[index];
        }
        if (isFirst)
        {
            UpdateActionMap(*maps[index]);
        }
    }
}

void UpdateAllActionMaps()
{
    UpdateMaps(sContexts);
    for (const Owner &owner : sOwners)
    {
        UpdateMaps(owner.mMaps);
    }
}

void UpdateFrameInput()
{
    UpdateInputDevices();
    UpdateAllActionMaps();
}

void InitActionMaps()
{
    // The cast to void gives both branches of the conditional the same type, as RemoveInputContext
    // returns a bool.
    SetConsoleOpenHook([](bool isOpen)
                       { isOpen ? PushInputContext(sConsoleMap) : void(RemoveInputContext(sConsoleMap)); });
}

void ShutdownActionMaps()
{
    // Unhooked first, so that the console can't push its map into lists that are being emptied.
    SetConsoleOpenHook(nullptr);
    DestroyMenuInputMap();
    sContexts.ClearBuffer();
    sOwners.ClearBuffer();
}
}
