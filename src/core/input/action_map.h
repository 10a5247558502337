#pragma once

#include "core/input/binding_sources.h"

// Game code reads numbered actions, not keys. A map holds the sources of each action; maps chained to it add those of
// other devices.
//
//     ActionMap map(kActionCount);
//     AddKeySource(map, kJump, kKeySpace, PressMode::Pressed);
//     AddKeySource(*GetOrCreateActionMap(map, 1), kJump, kPadA, PressMode::Pressed);
//     AddOwnerActionMap(this, map);
//     ... each frame: if (GetActionValue(map, kJump) > 0)
//
// Only the map pushed last for each owner is active. A menu or the console pushes a context, whose map takes all input
// until it is removed. Keys that are held when a map becomes active don't count.
//
// Main thread.

namespace Kovra
{
struct ActionMap
{
    ActionMap() = default;
    explicit ActionMap(u32 count);
    ~ActionMap();
    ActionMap(const ActionMap &) = delete;
    ActionMap &operator=(const ActionMap &) = delete;

    struct Action
    {
        InputBindingSource *mSources = nullptr; // owned
        f32 mScale = 1;
        f32 mValue = 0;
    };

    u32 mDevice = 0;
    bool mEnabled = true;
    u32 mCount = 0;
    Action *mActions = nullptr;
    ActionMap *mNext = nullptr; // the same actions on another device, owned
};

/// Call once for each map; later calls do nothing.
void InitActionMap(ActionMap &map, u32 count);

/// Returns the map in the chain that reads the device. Returns null if out of memory.
ActionMap *GetOrCreateActionMap(ActionMap &map, u32 device);

/// Takes ownership of the source, and deletes it if there is no such action. Null is allowed.
void AddActionSource(ActionMap &map, u32 action, InputBindingSource *source);

void AddKeySource(ActionMap &map, u32 action, u32 input, PressMode mode);
void AddHoldSource(ActionMap &map, u32 action, u32 input, f32 holdTime);
void AddStickSource(ActionMap &map, u32 action, u32 positive, u32 negative, bool hasCrossAxis, f32 scale = 1);
/// Both keys must be down.
void AddKeyChordSource(ActionMap &map, u32 action, u32 first, u32 second);

/// Clears the state of all sources.
void ResetActionMap(ActionMap &map);

/// Removes the sources of this map only, not those of chained maps.
void RemoveActionSources(ActionMap &map);

/// Uses the strongest source in each direction; opposite directions cancel out.
void UpdateActionMap(ActionMap &map);

/// Returns 0 if the map has no such action.
f32 GetActionValue(const ActionMap &map, u32 action);

/// Updates the maps of all owners and contexts. Call after UpdateInputDevices.
void UpdateAllActionMaps();

/// Updates devices and maps. Once a frame, after PumpWindowMessages.
void UpdateFrameInput();

// Contexts. The caller keeps ownership of the map and must remove it before deleting it.
void PushInputContext(ActionMap &map);
/// Returns false if the map was no context.
bool RemoveInputContext(ActionMap &map);

/// Returns false if the owner already has a map.
bool AddOwnerActionMap(const void *owner, ActionMap &map);
/// Both do nothing for an owner without maps. Pop returns the map that is now active, or null.
void PushOwnerActionMap(const void *owner, ActionMap &map);
ActionMap *PopOwnerActionMap(const void *owner);
void RemoveOwnerActionMaps(const void *owner);

/// Called by InitInputDevices. Makes the console take all input while it is open.
void InitActionMaps();

/// Removes all owners and contexts, and the menu's map.
void ShutdownActionMaps();
}
