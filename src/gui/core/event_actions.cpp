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

static void TransferEntry(RecordFields &fields, u32 version, const GUIEventAction &entry)
{
    fields(entry.mEvent, entry.mActions);
    fields.If(version >= 1, entry.mParam1);
    fields.Unused(version >= 2 ? 4 : 0);
    fields.If(version >= 6, entry.mParam2);
    if (version >= 4 && fields.Value(IsConditionEvent(entry.mEvent)))
    {
        fields.If(version >= 5, entry.mConditions);
        if (version < 5)
        {
            GUICondition condition;
            fields(condition);
            fields.Edit(entry).mConditions.mConditions.GrowAndAppend(std::move(condition));
        }
    }
    if (fields.IsReading())
    {
        fields.Set(entry.mEvent, version < 3 ? RenumberOldEvent(entry.mEvent) : entry.mEvent);
        if (!IsConditionEvent(entry.mEvent))
        {
            fields.Set(entry.mConditions, GUIConditionList());
        }
    }
}

void TransferFields(RecordFields &fields, const GUIEventActionTable &table)
{
    const u32 version = fields.Version(6);
    fields.List(table.mEntries, [&](const GUIEventAction &entry) { TransferEntry(fields, version, entry); });
    for (u32 i = table.mEntries.GetCount(); fields.IsReading() && i-- > 0;)
    {
        if (table.mEntries[i].mActions == 0) // some files have them
        {
            fields.Edit(table.mEntries).RemoveArrayElements(i);
        }
    }
}
}
