#include "gui/core/event_actions.h"

#include "core/streams/primitives.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"

namespace Kovra
{
const GUIEventAction *FindEventAction(const GUIEventActionTable &table, u32 event)
{
    for (const GUIEventAction &entry : table.mEntries)
    {
        if (entry.mEvent == event)
        {
            return &entry;
        }
    }
    return nullptr;
}

u32 GetActionsForEvent(const GUIEventActionTable &table, u32 event)
{
    const GUIEventAction *entry = FindEventAction(table, event);
    return entry ? entry->mActions : 0;
}

u32 GetConditionEventMask(const GUIEventActionTable &table)
{
    u32 mask = 0;
    for (const GUIEventAction &entry : table.mEntries)
    {
        if (IsConditionEvent(entry.mEvent) && EvaluateConditionList(entry.mConditions))
        {
            mask |= 1u << (entry.mEvent - kEventCondition1);
        }
    }
    return mask;
}

void RunSoundActions(const GUIEventAction *action, const void *owner)
{
    if (!action)
    {
        return;
    }
    if (action->mActions & kActionPlaySound)
    {
        PlayGUISoundEvent(action->mParam1, owner);
    }
    if (action->mActions & kActionPlayMusic && action->mParam2 && gGUISoundHooks.mQueueMusicCue)
    {
        gGUISoundHooks.mQueueMusicCue(action->mParam2);
    }
    if (action->mActions & kActionStopSounds)
    {
        StopGUISoundsOf(owner);
    }
    if (action->mActions & kActionPlayDialogue && action->mParam2 && gGUISoundHooks.mPlayDialogue)
    {
        gGUISoundHooks.mPlayDialogue(action->mParam2);
    }
}

void CopyEventActionTable(GUIEventActionTable &table, const GUIEventActionTable &source)
{
    if (&table == &source)
    {
        return;
    }
    table.mEntries.ClearBuffer();
    if (!source.mEntries.IsEmpty() && table.mEntries.ReserveArray(source.mEntries.GetCount()))
    {
        for (const GUIEventAction &entry : source.mEntries)
        {
            GUIEventAction copy;
            copy.mEvent = entry.mEvent;
            copy.mActions = entry.mActions;
            copy.mParam1 = entry.mParam1;
            copy.mParam2 = entry.mParam2;
            CopyConditionList(copy.mConditions, entry.mConditions);
            table.mEntries.AppendToArray(std::move(copy));
        }
    }
}

static u32 RenumberOldEvent(u32 event)
{
    switch (event)
    {
    case 18:
        return kEventPageOpen;
    case 19:
        return kEventClosing;
    case 20:
        return kEventPageClosed;
    case 26:
        return kEnterAllStates;
    case 27:
        return kExitAllStates;
    default:
        return event;
    }
}

static void ReadEntryConditions(Stream &stream, u32 version, GUIConditionList &list)
{
    if (version >= 5)
    {
        return ReadConditionList(stream, list);
    }
    GUICondition condition;
    ReadCondition(stream, condition);
    if (list.mConditions.GrowArray())
    {
        list.mConditions.AppendToArray(std::move(condition));
    }
}

void ReadEventActionTable(Stream &stream, GUIEventActionTable &table)
{
    const u32 version = ReadRecordVersion(stream, 6);
    for (u32 count = ReadStreamCount(stream, 8); count > 0 && !stream.HasFailed(); --count)
    {
        GUIEventAction entry;
        entry.mEvent = ReadStreamU32(stream);
        entry.mActions = ReadStreamU32(stream);
        entry.mParam1 = version >= 1 ? ReadStreamU32(stream) : 0;
        if (version >= 2)
        {
            ReadStreamU32(stream);
        }
        entry.mParam2 = version >= 6 ? ReadStreamU32(stream) : 0;
        // Entries without actions have this part too.
        GUIConditionList conditions;
        if (version >= 4 && ReadStreamBool(stream))
        {
            ReadEntryConditions(stream, version, conditions);
        }
        if (entry.mActions == 0)
        {
            continue;
        }
        entry.mEvent = version < 3 ? RenumberOldEvent(entry.mEvent) : entry.mEvent;
        if (IsConditionEvent(entry.mEvent))
        {
            entry.mConditions = std::move(conditions);
        }
        if (!table.mEntries.GrowArray())
        {
            return stream.Fail("no memory for event actions");
        }
        table.mEntries.AppendToArray(std::move(entry));
    }
}

void WriteEventActionTable(Stream &stream, const GUIEventActionTable &table)
{
    WriteStreamU32(stream, 6);
    WriteStreamU32(stream, table.mEntries.GetCount());
    for (const GUIEventAction &entry : table.mEntries)
    {
        WriteStreamU32(stream, entry.mEvent);
        WriteStreamU32(stream, entry.mActions);
        WriteStreamU32(stream, entry.mParam1);
        WriteStreamU32(stream, 0); // unused
        WriteStreamU32(stream, entry.mParam2);
        const bool hasConditions = IsConditionEvent(entry.mEvent);
        WriteStreamBool(stream, hasConditions);
        if (hasConditions)
        {
            WriteConditionList(stream, entry.mConditions);
        }
    }
}
}
