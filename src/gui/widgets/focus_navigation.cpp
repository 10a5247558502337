#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/page_registry.h"
#include "gui/widgets/gui_widget.h"

namespace Kovra
{
GUIWidget *FindGUIWidget(u32 id)
{
    GUIWidget *widget = FindInFocusMap(id);
    const MenuPage *page = widget ? widget->GetRootPage() : nullptr;
    return page && FindMenuPage(page->GetId()) == page ? widget : AsWidget(FindGUIObject(id));
}

bool GUIWidget::CanTakeFocus() const
{
    for (const GUIObject *above = GetParent(); above; above = above->GetParent())
    {
        if (IsWidgetType(above->GetGUIObjectType()) && above->IsHidden())
        {
            return false;
        }
    }
    return IsSelectable();
}

u32 GUIWidget::FindNeighbour(Direction direction) const
{
    // A ring of widgets that can't take the focus would never end.
    constexpr u32 kMostSteps = 64;
    const GUIWidget *widget = this;
    for (u32 step = 0; step < kMostSteps && widget; ++step)
    {
        widget = FindGUIWidget(widget->mNeighbours[direction]);
        if (widget && widget->CanTakeFocus())
        {
            return widget->GetId();
        }
    }
    return 0;
}

u32 GUIWidget::CountNeighbours() const
{
    u32 count = 0;
    for (const Direction direction : {Left, Right, Up, Down})
    {
        count += FindNeighbour(direction) != 0;
    }
    return count;
}

u32 GUIWidget::GetSoundMask() const
{
    const GUIProperty *property = FindProperty(GUIPropertyType::SoundMask);
    return property ? static_cast<u32>(property->GetInt()) : 0;
}

GUIWidget::Direction ToDirection(u32 inputFlag)
{
    return inputFlag & kInputUp     ? GUIWidget::Up
           : inputFlag & kInputDown ? GUIWidget::Down
           : inputFlag & kInputLeft ? GUIWidget::Left
                                    : GUIWidget::Right;
}

bool GUIWidget::GiveFocusTo(u32 id, u32 direction)
{
    if (id == 0 || id == GetId())
    {
        return false;
    }
    SendGUIEvent(id, GetId(), GUIEventKind::RollOn, direction);
    SendGUIEventTo(this, GetId(), GUIEventKind::RollOff);
    return true;
}

u32 GUIWidget::NavigateFocus(u32 inputFlags)
{
    const u32 flag = inputFlags & -inputFlags & kInputDirections; // the lowest bit
    if (flag == 0)
    {
        return 0;
    }
    const u32 neighbour = FindNeighbour(ToDirection(flag));
    if (neighbour == 0)
    {
        if (CountNeighbours() > 0 && !(GetSoundMask() & kNoRefusedSound))
        {
            PlayGUISound(GUISound::Refused);
        }
        return 0;
    }
    GiveFocusTo(neighbour, flag);
    if (!(GetSoundMask() & kNoMoveSound))
    {
        PlayGUISound(GUISound::Move);
    }
    return flag;
}

static bool IsBetterChoice(const GUIWidget &widget, const GUIWidget *choice)
{
    if (!choice || widget.GetGUIObjectType() != GUIType::Button)
    {
        return !choice;
    }
    return choice->GetGUIObjectType() != GUIType::Button || widget.CountNeighbours() > choice->CountNeighbours();
}

/// Returns the widget to focus first. For a group that is the best widget in it.
static GUIWidget *ChooseWidget(const GUIObject &container)
{
    GUIWidget *choice = nullptr;
    for (GUIObject *child : container.GetOwnChildren())
    {
        GUIWidget *widget = AsWidget(child);
        GUIWidget *inner = widget && widget->GetGUIObjectType() == GUIType::Group ? ChooseWidget(*widget) : nullptr;
        widget = inner ? inner : widget;
        const bool isCandidate = widget && widget->CanTakeFocus() && widget->GetChildCount() > 0;
        if (isCandidate && IsBetterChoice(*widget, choice))
        {
            choice = widget;
        }
    }
    return choice;
}

GUIWidget *SelectInitialWidget(const MenuPage &page)
{
    for (const u32 id : page.mPreferredFocus)
    {
        GUIWidget *widget = page.FindWidget(id);
        if (widget && widget->CanTakeFocus() && !widget->IsHidden())
        {
            return widget;
        }
    }
    return ChooseWidget(page);
}

GUIWidget *FindDefaultButton(const GUIObject &container)
{
    for (GUIObject *child : container.GetOwnChildren())
    {
        GUIWidget *widget = AsWidget(child);
        if (widget && widget->GetGUIObjectType() == GUIType::Group)
        {
            widget = FindDefaultButton(*widget);
        }
        if (widget && widget->IsBackButton() && widget->CanTakeFocus() && !widget->IsHidden())
        {
            return widget;
        }
    }
    return nullptr;
}
}
