#include "gui/core/gui_sounds.h"
#include "gui/core/menu_page.h"
#include "gui/core/open_pages.h"
#include "gui/widgets/gui_widget.h"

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
        used = widget->ProcessInput(input);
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
