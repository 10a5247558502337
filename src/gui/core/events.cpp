#include "gui/core/events.h"

#include "gui/core/page_registry.h"

namespace Kovra
{
bool (*gGameEventCallback)(const GUIEvent &event);

bool SendGUIEvent(const GUIEvent &event)
{
    if (event.mTarget == kGameTarget)
    {
        return gGameEventCallback && gGameEventCallback(event);
    }
    bool handled = false;
    // A handler may remove pages.
    for (u32 i = 0; i < GetMenuPages().mCount; ++i)
    {
        handled |= GetMenuPages()[i]->RouteGUIEvent(event);
        if (handled && event.mTarget != kEveryObject)
        {
            break;
        }
    }
    return handled;
}

bool SendGUIEvent(u32 target, u32 source, GUIEventKind kind, u32 value)
{
    return SendGUIEvent({kind, 0, GUIType::None, target, source, value});
}

bool SendGUIEventTo(GUIObject *object, u32 source, GUIEventKind kind, u32 value, GUIType type)
{
    return object && object->RouteGUIEvent({kind, 0, type, object->GetId(), source, value});
}

void AnnounceValue(const GUIObject &widget, u32 value)
{
    SendGUIEvent({GUIEventKind::ValueReport, 0, widget.GetGUIObjectType(), kGameTarget, widget.GetId(), value});
}

namespace
{
struct StateEvents
{
    u32 mState;
    u32 mEnter;
    u32 mExit;
};

constexpr StateEvents kStateEvents[] = {
    {kStateDisabled, kEnterDisabled, kExitDisabled},
    {kStateDefault, kEnterDefault, kExitDefault},
    {kStateClicked, kEnterClicked, kExitClicked},
    {kStateRollOn, kEnterRollOn, kExitRollOn},
    {kStateRollOff, kEnterRollOff, kExitRollOff},
    {kStateHighlighted, kEnterHighlighted, kExitHighlighted},
    {kStateEditing, kEnterEditing, kExitEditing},
    {kAllWidgetStates, kEnterAllStates, kExitAllStates},
    {kPageFadingIn, kEventFadeOutStart, kEventFadeInStart},
    {kPageFaded, kEventFadeOutEnd, kEventFadeInEnd},
    {kPageOpen, kEventPageOpen, kEventPageClosed},
    {kPageOpening, kEventOpening, kNoEvent},
    {kPageClosing, kEventClosing, kNoEvent},
    {kPageOpeningBack, kEventOpeningBack, kNoEvent},
    {kPageClosingBack, kEventClosingBack, kNoEvent},
};
}

u32 EnterEventOf(u32 state)
{
    for (const StateEvents &row : kStateEvents)
    {
        if (row.mState == state)
        {
            return row.mEnter;
        }
    }
    return kNoEvent;
}

u32 ExitEventOf(u32 state)
{
    for (const StateEvents &row : kStateEvents)
    {
        if (row.mState == state)
        {
            return row.mExit;
        }
    }
    return kNoEvent;
}
}
