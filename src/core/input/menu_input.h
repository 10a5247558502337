#pragma once

#include "core/types.h"

// Keys and buttons that work in every menu. The player can't change them.
//
// Main thread.

namespace Kovra
{
/// Each of the first fifteen has a counterpart that is active while held: add kMenuHeld.
enum MenuAction : u32
{
    kMenuUp,
    kMenuDown,
    kMenuLeft,
    kMenuRight,
    kMenuAccept,
    kMenuX, // F1, gamepad X
    kMenuY, // F2, gamepad Y
    kMenuRightStick,
    kMenuBack, // Tab, gamepad Back
    kMenuStart,
    kMenuPageUp,
    kMenuPageDown,
    kMenuLeftTrigger,
    kMenuRightTrigger,
    kMenuCancel,

    kMenuHeld = 15,

    kMenuBackHeldLong = 30,
    kMenuPointerPressed = 31,
    kMenuPointerHeld = 32,
    kMenuWheelForward = 35,
    kMenuWheelBack = 36,

    kMenuActionCount = 39 // 33, 34, 37 and 38 have no key
};

/// Call once; the map exists until it is destroyed.
void BuildMenuInputMap();
void DestroyMenuInputMap();

/// While a menu takes input, other code gets none.
void SetMenuInputActive(bool isActive);

/// Returns false while no menu takes input.
bool IsMenuActionActive(u32 action);
}
