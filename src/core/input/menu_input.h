#pragma once

#include "core/types.h"

// The keys and buttons that work in every menu. The player can't change them.
//
// Main thread.

namespace Kovra
{
/// Each of the first fifteen has a twin that counts while held: add kMenuHeld.
enum MenuAction : u32
{
    kMenuUp,
    kMenuDown,
    kMenuLeft,
    kMenuRight,
    kMenuAccept,
    kMenuX, // F1, pads X
    kMenuY, // F2, pads Y
    kMenuRightStick,
    kMenuBack, // Tab, pads Back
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

/// Once; the map lives until it is destroyed.
void BuildMenuInputMap();
void DestroyMenuInputMap();

/// While a menu takes input, nothing else gets any.
void SetMenuInputActive(bool isActive);

/// False while no menu takes input.
bool IsMenuActionActive(u32 action);
}
