#pragma once

#include "gui/core/conditions.h"

namespace Kovra
{
/// Actions that data attaches to the events of an object or an animation.
enum GUIActions : u32
{
    kActionPlay = 0x001,
    kActionPlayInReverse = 0x002,
    kActionPause = 0x004,
    kActionToFirstFrame = 0x008,
    kActionToLastFrame = 0x010,
    kActionReset = 0x020,
    kActionPlaySound = 0x040,
    kActionPlayMusic = 0x080,
    kActionStopSounds = 0x100,
    kActionPlayDialogue = 0x200
};

struct GUIEventAction
{
    u32 mEvent = 0; // a GUIFiredEvent
    u32 mActions = 0;
    u32 mParam1 = 0;              // sound event
    u32 mParam2 = 0;              // music cue or dialogue event
    GUIConditionList mConditions; // of condition events only
};

struct GUIEventActionTable
{
    DynamicArray<GUIEventAction> mEntries;
};

/// Returns null if the event has no entry.
const GUIEventAction *FindEventAction(const GUIEventActionTable &table, u32 event);

/// Returns 0 if the event has no entry.
u32 GetActionsForEvent(const GUIEventActionTable &table, u32 event);

/// Returns a bit for each condition event whose conditions hold now: bit 0 for the first, up to bit 3.
u32 GetConditionEventMask(const GUIEventActionTable &table);

/// Runs the sound, music and dialogue actions of an entry, which may be null. owner: whose sounds StopGUISoundsOf
/// stops.
void RunSoundActions(const GUIEventAction *action, const void *owner);

void CopyEventActionTable(GUIEventActionTable &table, const GUIEventActionTable &source);
void TransferFields(RecordFields &fields, const GUIEventActionTable &table);
}
