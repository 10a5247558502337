#include "core/input/menu_input.h"
#include "core/time/frame_timer.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/menu_page.h"
#include "gui/core/open_pages.h"
#include "gui/widgets/gui_widget.h"
#include "gui/widgets/held_repeat.h"

#include <algorithm>

namespace Kovra
{
void MenuPage::HoverPointer(const GUIInput &input)
{
    const bool isHolding = input.mFlags & kInputPointerHeld;
    GUIWidget *widget = input.mPointerActive && !isHolding ? AsWidget(FindChildAt(input.mPointer)) : nullptr;
    if (widget && widget->GetId() != mFocusedWidgetId)
    {
        ChangeFocus(widget->GetId());
        PlayGUISound(GUISound::PointerMove);
    }
}

u32 MenuPage::PressBack(const GUIInput &input)
{
    if (GUIWidget *button = FindDefaultButton(*this))
    {
        GUIInput press = input;
        press.mFlags = kInputAccept;
        button->ProcessInput(press);
    }
    else if (IsBackAllowed())
    {
        GoBackFromPage(*this);
    }
    return kInputBack;
}

/// Repeats up and down while they are held, until the menu's end. Lists repeat them on their own.
static u32 RepeatSteps(const GUIWidget &widget, u32 flags)
{
    static HeldRepeat sRepeat;
    static u32 sHeld;
    constexpr u32 kSteps = kInputUp | kInputDown;
    if (flags & kSteps)
    {
        sHeld = flags & kSteps;
        sRepeat = {};
    }
    constexpr GUIType kLines[] = {
        GUIType::Button, GUIType::CheckBox, GUIType::Slider, GUIType::TextBox, GUIType::Numeric};
    const bool isInMenu = std::ranges::count(kLines, widget.GetGUIObjectType()) != 0;
    sHeld = isInMenu && (flags | flags >> kMenuHeld) & sHeld ? sHeld : 0;
    if (sHeld == 0)
    {
        sRepeat = {};
        return flags;
    }
    const bool isDue = sRepeat.StepRepeat(true, gFrameTimer.mFrameTime);
    return isDue && widget.FindNeighbour(ToDirection(sHeld)) != 0 ? sHeld : flags;
}

u32 MenuPage::ProcessInput(const GUIInput &input)
{
    if (IsWaitingForClosingPage(*this))
    {
        return 0;
    }
    HoverPointer(input);
    u32 used = 0;
    GUIWidget *widget = GetFocusedWidget();
    if (mPageFlags & kHandleBack && input.mFlags & kInputBack && !(widget && widget->KeepsBack()))
    {
        used = PressBack(input);
    }
    else if (widget)
    {
        GUIInput repeated = input;
        repeated.mFlags = RepeatSteps(*widget, input.mFlags);
        used = widget->ProcessInput(repeated);
    }
    if (!GetFocusedWidget())
    {
        FocusInitialWidget();
    }
    if (input.mPointerHeld || mIsSwiping)
    {
        DragSwipe(input);
    }
    return used;
}
}
