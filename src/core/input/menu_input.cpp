/*
 * Binds a fixed table of keys and pad inputs to the menu actions, in one map for keyboard and
 * mouse and a second for the pad. Each table row is bound twice, as a press and as a hold; the
 * long hold, the pointer and the wheel are bound singly. The map and the active flag may come in
 * either order: the map becomes an input context once both are there, and until then every query
 * returns false.
 */
#include "core/input/menu_input.h"

#include "core/input/action_map.h"
#include "core/input/devices.h"

namespace Kovra
{
namespace
{
/// Up to two keys and two pad inputs each; kNoInput if there is only one.
struct Binding
{
    u32 mKeys[2];
    u32 mPad[2];
};

// By action.
constexpr Binding kBindings[kMenuHeld] = {
    {{kKeyUp, kNoInput}, {kPadUp, kPadLeftStickUp}},
    {{kKeyDown, kNoInput}, {kPadDown, kPadLeftStickDown}},
    {{kKeyLeft, kNoInput}, {kPadLeft, kPadLeftStickLeft}},
    {{kKeyRight, kNoInput}, {kPadRight, kPadLeftStickRight}},
    {{kKeyReturn, kNoInput}, {kPadA, kNoInput}},
    {{kKeyF1, kNoInput}, {kPadX, kNoInput}},
    {{kKeyF1 + 1, kNoInput}, {kPadY, kNoInput}},
    {{kKeyF1 + 2, kNoInput}, {kPadRightStick, kNoInput}},
    {{kKeyTab, kNoInput}, {kPadBack, kNoInput}},
    {{kKeyF1 + 4, kNoInput}, {kPadStart, kNoInput}},
    {{kKeyPageUp, kNoInput}, {kPadLeftShoulder, kNoInput}},
    {{kKeyPageDown, kNoInput}, {kPadRightShoulder, kNoInput}},
    {{kKeyPad0 + 7, kNoInput}, {kPadLeftTrigger, kNoInput}},
    {{kKeyPad0 + 9, kNoInput}, {kPadRightTrigger, kNoInput}},
    {{kKeyBackspace, kKeyEscape}, {kPadB, kNoInput}},
};
}

static constexpr f32 kLongHold = 0.5f; // seconds

static ActionMap *sMap = nullptr;
static bool sIsActive = false;

static void AddPressedAndHeld(ActionMap &map, u32 action, const u32 (&inputs)[2])
{
    // A thumb that pushes the stick down is always a little aside, too, which must not change a value.
    constexpr f32 kStickDeadZone = 0.55f;
    for (const u32 input : inputs)
    {
        // The device has to be checked, as the same numbers are keys on the keyboard:
        // kPadLeftStickUp is 16, and so is kKeyShift. kNoInput lies above the range and never
        // counts as a stick.
        const bool isStick = map.mDevice != kKeyboardMouse && input >= kPadLeftStickUp && input < kPadValueCount;
        const f32 deadZone = isStick ? kStickDeadZone : 0;
        for (const bool isHeld : {false, true})
        {
            if (input != kNoInput)
            {
                // kMenuHeld is both the number of rows and the distance to the held action.
                // kMenuAccept, 4, is pressed as 4 and held as 19, so fifteen rows fill 0 to 29,
                // right below kMenuBackHeldLong.
                AddActionSource(map,
                                action + (isHeld ? u32(kMenuHeld) : 0),
                                CreateInputBindingSource({.mInput = input,
                                                          .mMode = isHeld ? PressMode::Held : PressMode::Pressed,
                                                          .mDeadZone = deadZone}));
            }
        }
    }
}

void BuildMenuInputMap()
{
    // A second call keeps the first map, so no source is bound twice.
    if (sMap)
    {
        return;
    }
    sMap = new ActionMap(kMenuActionCount);
    ActionMap &keys = *sMap;
    ActionMap &pad = *GetOrCreateActionMap(keys, 1);
    for (u32 action = 0; action < kMenuHeld; ++action)
    {
        AddPressedAndHeld(keys, action, kBindings[action].mKeys);
        AddPressedAndHeld(pad, action, kBindings[action].mPad);
    }
    // The table binds the same inputs to kMenuBack, so the long hold comes in addition to that
    // press, not in its place.
    AddHoldSource(keys, kMenuBackHeldLong, kKeyTab, kLongHold);
    AddHoldSource(pad, kMenuBackHeldLong, kPadBack, kLongHold);
    AddKeySource(keys, kMenuPointerPressed, kMouseButton1, PressMode::Pressed);
    AddKeySource(keys, kMenuPointerHeld, kMouseButton1, PressMode::Held);
    AddKeySource(keys, kMenuWheelForward, kMouseWheelForward, PressMode::Pressed);
    AddKeySource(keys, kMenuWheelBack, kMouseWheelBack, PressMode::Pressed);
    // SetMenuInputActive may have run before there was a map and could then only set the flag.
    if (sIsActive)
    {
        PushInputContext(keys);
    }
}

void DestroyMenuInputMap()
{
    if (sMap)
    {
        // Done while the map still exists. sIsActive is kept, so a map built later becomes a
        // context again at once.
        RemoveInputContext(*sMap);
        delete sMap;
        sMap = nullptr;
    }
}

void SetMenuInputActive(bool isActive)
{
    // Keeps a repeated call from pushing the same map twice.
    if (isActive == sIsActive)
    {
        return;
    }
    sIsActive = isActive;
    if (sMap)
    {
        isActive ? PushInputContext(*sMap) : void(RemoveInputContext(*sMap));
    }
}

bool IsMenuActionActive(u32 action)
{
    return sIsActive && sMap && GetActionValue(*sMap, action) != 0;
}
}
