#pragma once

#include "gui/core/conditions.h"

namespace Kovra
{
/// What data does when something happens to an object or an animation.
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

/// Null when there is none.
const GUIEventAction *FindEventAction(const GUIEventActionTable &table, u32 event);

/// 0 without an entry.
u32 GetActionsForEvent(const GUIEventActionTable &table, u32 event);

/// Bit 0 for the first condition event, if its conditions hold now, up to bit 3.
u32 GetConditionEventMask(const GUIEventActionTable &table);

/// Sounds, music and dialogue of an entry, in the name of an owner who may stop them. Null is fine.
void RunSoundActions(const GUIEventAction *action, const void *owner);

void CopyEventActionTable(GUIEventActionTable &table, const GUIEventActionTable &source);
void ReadEventActionTable(Stream &stream, GUIEventActionTable &table);
void WriteEventActionTable(Stream &stream, const GUIEventActionTable &table);
}
