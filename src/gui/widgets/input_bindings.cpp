#include "gui/widgets/input_bindings.h"

#include "core/streams/primitives.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/widgets/gui_widget.h"

namespace Kovra
{
const GUIInputBinding *FindGUIInputBinding(const GUIInputBindingTable &table, u32 inputMask)
{
    for (const GUIInputBinding &entry : table.mEntries)
    {
        if (entry.mInputMask == inputMask)
        {
            return &entry;
        }
    }
    return nullptr;
}

/// Plays the sound of success if any command succeeds, otherwise the sound of failure if any fails.
static void RunCommands(const DynamicArray<GUICommandBinding> &commands, const char *argument, bool playSounds)
{
    u32 succeeded = 0;
    u32 failed = 0;
    for (const GUICommandBinding &command : commands)
    {
        if (command.mKey != 0)
        {
            ++(RunGUICommand(command, argument) ? succeeded : failed);
        }
    }
    if (playSounds && succeeded + failed > 0)
    {
        PlayGUISound(succeeded > 0 ? GUISound::Accept : GUISound::Refused);
    }
}

static void RunBindings(const GUIInputBindingTable &table, u32 inputFlags, const char *argument, bool playSounds,
                        const GUIWidget &widget)
{
    playSounds = playSounds && !(widget.GetSoundMask() & kNoAcceptSound);
    for (const GUIInputBinding &entry : table.mEntries)
    {
        if (entry.mInputMask & inputFlags)
        {
            RunCommands(entry.mCommands, argument, playSounds);
        }
    }
}

void RunGUIInputBindings(const GUIInputBindingTable &table, u32 inputFlags, bool playSounds, const GUIWidget &widget)
{
    RunBindings(table, inputFlags, nullptr, playSounds, widget);
}

void RunGUIInputBindingsWithIndex(const GUIInputBindingTable &table, u32 inputFlags, i32 index, bool playSounds,
                                  const GUIWidget &widget)
{
    char argument[16];
    FormatString(argument, sizeof(argument), "%d", index);
    RunBindings(table, inputFlags, argument, playSounds, widget);
}

static void CopyCommands(DynamicArray<GUICommandBinding> &commands, const DynamicArray<GUICommandBinding> &source)
{
    if (!source.IsEmpty() && commands.ReserveArray(source.GetCount()))
    {
        for (const GUICommandBinding &command : source)
        {
            GUICommandBinding copy;
            CopyBinding(copy, command);
            commands.AppendToArray(std::move(copy));
        }
    }
}

void CopyGUIInputBindingTable(GUIInputBindingTable &table, const GUIInputBindingTable &source)
{
    if (&table == &source)
    {
        return;
    }
    table.mEntries.ClearBuffer();
    if (!source.mEntries.IsEmpty() && table.mEntries.ReserveArray(source.mEntries.GetCount()))
    {
        for (const GUIInputBinding &entry : source.mEntries)
        {
            GUIInputBinding copy;
            copy.mTarget = entry.mTarget;
            copy.mInputMask = entry.mInputMask;
            CopyCommands(copy.mCommands, entry.mCommands);
            table.mEntries.AppendToArray(std::move(copy));
        }
    }
}

static void AppendCommand(Stream &stream, DynamicArray<GUICommandBinding> &commands)
{
    GUICommandBinding command;
    ReadRecord(stream, command);
    if (!commands.GrowArray())
    {
        return stream.Fail("no memory for input bindings");
    }
    commands.AppendToArray(std::move(command));
}

GUIInputBinding *AddGUIInputBinding(GUIInputBindingTable &table, u32 inputMask)
{
    if (!table.mEntries.GrowArray())
    {
        return nullptr;
    }
    GUIInputBinding entry;
    entry.mInputMask = inputMask;
    table.mEntries.AppendToArray(std::move(entry));
    return &table.mEntries[table.mEntries.GetCount() - 1];
}

/// Reads records of one command each, and collects those for the same input in one binding.
static void ReadOldTable(Stream &stream, GUIInputBindingTable &table)
{
    for (u32 count = ReadStreamCount(stream, 20); count > 0 && !stream.HasFailed(); --count)
    {
        const u32 inputMask = ReadStreamU32(stream);
        ReadStreamU32(stream);
        GUIInputBinding *entry = const_cast<GUIInputBinding *>(FindGUIInputBinding(table, inputMask));
        entry = entry ? entry : AddGUIInputBinding(table, inputMask);
        if (!entry)
        {
            return stream.Fail("no memory for input bindings");
        }
        AppendCommand(stream, entry->mCommands);
    }
}

static void TransferFields(RecordFields &fields, const GUIInputBinding &entry)
{
    fields(entry.mTarget, entry.mInputMask);
    fields.Version(2);
    fields(entry.mCommands);
}

void TransferFields(RecordFields &fields, const GUIInputBindingTable &table)
{
    if (fields.Version(2) == 1)
    {
        return ReadOldTable(fields.GetStream(), fields.Edit(table));
    }
    fields(table.mEntries);
}
}
