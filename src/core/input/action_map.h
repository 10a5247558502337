#pragma once

#include "core/input/binding_sources.h"

// Game code asks for numbered actions, not for keys. A map holds the sources of each action; maps chained to it add
// those of other devices.
//
//     ActionMap map(kActionCount);
//     AddKeySource(map, kJump, kKeySpace, PressMode::Pressed);
//     AddKeySource(*GetOrCreateActionMap(map, 1), kJump, kPadA, PressMode::Pressed);
//     AddOwnerActionMap(this, map);
//     ... each frame: if (GetActionValue(map, kJump) > 0)
//
// Of each owner the last map given is live. A menu or the console pushes a context: its map then takes all input until
// it is removed. A map that comes to life starts with nothing pressed.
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
    ActionMap *mNext = nullptr; // the same actions from another device, owned
};

/// Once for a map; later calls do nothing.
void InitActionMap(ActionMap &map, u32 count);

/// The map of the chain that reads the device. Null when there is no memory.
ActionMap *GetOrCreateActionMap(ActionMap &map, u32 device);

/// Takes the source over, and deletes it when there is no such action. Null is fine.
void AddActionSource(ActionMap &map, u32 action, InputBindingSource *source);

void AddKeySource(ActionMap &map, u32 action, u32 input, PressMode mode);
void AddHoldSource(ActionMap &map, u32 action, u32 input, f32 holdTime);
void AddStickSource(ActionMap &map, u32 action, u32 positive, u32 negative, bool hasCrossAxis, f32 scale = 1);
/// Both keys must be down.
void AddKeyChordSource(ActionMap &map, u32 action, u32 first, u32 second);

/// Forgets what is pressed.
void ResetActionMap(ActionMap &map);

/// Of this map alone, not of those that hang on it for other devices.
void RemoveActionSources(ActionMap &map);

/// Takes the strongest source in each direction; opposite directions cancel out.
void UpdateActionMap(ActionMap &map);

/// 0 for an action that the map doesn't have.
f32 GetActionValue(const ActionMap &map, u32 action);

/// All maps of owners and contexts, after UpdateInputDevices.
void UpdateAllActionMaps();

/// Both. Once a frame, after PumpWindowMessages.
void UpdateFrameInput();

// Contexts. Maps stay their owner's and must be removed before they go.
void PushInputContext(ActionMap &map);
/// False when it was none.
bool RemoveInputContext(ActionMap &map);

/// False when the owner has a map already.
bool AddOwnerActionMap(const void *owner, ActionMap &map);
/// Both do nothing for an owner without maps. Pop returns the map that is live then, or null.
void PushOwnerActionMap(const void *owner, ActionMap &map);
ActionMap *PopOwnerActionMap(const void *owner);
void RemoveOwnerActionMaps(const void *owner);

/// From InitInputDevices: the console takes all input while it is open.
void InitActionMaps();

/// Forgets owners and contexts, and the menu's map.
void ShutdownActionMaps();
}
