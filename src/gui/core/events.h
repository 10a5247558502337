#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class GUIObject;

/// Sends the event to the object whose id is the target, on the first page that handles it, or to all objects of all
/// pages. Returns whether it was handled.
bool SendGUIEvent(const GUIEvent &event);

/// For roll-on and other events that need neither a sub-kind nor a widget type.
bool SendGUIEvent(u32 target, u32 source, GUIEventKind kind, u32 value = 0);

/// Sends an event to this object, which may be null.
bool SendGUIEventTo(GUIObject *object, u32 source, GUIEventKind kind, u32 value = 0, GUIType type = GUIType::None);

/// Reports a widget's value to the game: on each change with kReportOnChange, when its page closes with kReportOnClose.
void AnnounceValue(const GUIObject &widget, u32 value);

/// Receives the events for kGameTarget. Null here, because the pages of this game use console names instead.
extern bool (*gGameEventCallback)(const GUIEvent &event);

/// Return the event for entering or leaving a state, or kNoEvent.
u32 EnterEventOf(u32 state);
u32 ExitEventOf(u32 state);
}
