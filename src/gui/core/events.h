#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class GUIObject;

/// To the object with the event's target as id, on the first page that handles it, or to all objects of all pages.
/// True: handled.
bool SendGUIEvent(const GUIEvent &event);

/// The same for roll-on and other events without a value.
bool SendGUIEvent(u32 target, u32 source, GUIEventKind kind, u32 value = 0);

/// To this object. Nothing for null.
bool SendGUIEventTo(GUIObject *object, u32 source, GUIEventKind kind, u32 value = 0, GUIType type = GUIType::None);

/// A widget's value for the game: when it changes with kReportOnChange, when its page closes with kReportOnClose.
void AnnounceValue(const GUIObject &widget, u32 value);

/// Gets the events for kGameTarget. The pages of this game use console names instead, so it is null.
extern bool (*gGameEventCallback)(const GUIEvent &event);

/// The events of one state, kNoEvent for none.
u32 EnterEventOf(u32 state);
u32 ExitEventOf(u32 state);
}
