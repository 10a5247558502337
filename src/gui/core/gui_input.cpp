#include "core/input/menu_input.h"
#include "gui/core/gui_frame.h"
#include "gui/gui.h"

namespace Kovra
{
/// Returns the bit of the first active action only, because input bindings look for one at a time.
u32 ReadGUINavigationInput()
{
    if (IsMenuActionActive(kMenuPointerPressed))
    {
        return kInputClick;
    }
    if (IsMenuActionActive(kMenuPointerHeld))
    {
        return kInputPointerHeld;
    }
    constexpr u32 kActions = 30;
    // While the player types, keys are letters.
    for (u32 action = 0; GetEditedWidget() == 0 && action < kActions; ++action)
    {
        if (IsMenuActionActive(action))
        {
            return 1u << action;
        }
    }
    return 0;
}
}
