#pragma once

#include "core/containers/dynamic_array.h"
#include "gui/core/bindings.h"

namespace Kovra
{
class GUIWidget;

/// An input of a widget: where it leads, and its commands.
struct GUIInputBinding
{
    u32 mTarget = 0; // id of a page or widget, 0 for none
    u32 mInputMask = 0x10;
    DynamicArray<GUICommandBinding> mCommands;
};

struct GUIInputBindingTable
{
    DynamicArray<GUIInputBinding> mEntries;
};

/// Returns the first entry for exactly this mask, or null.
const GUIInputBinding *FindGUIInputBinding(const GUIInputBindingTable &table, u32 inputMask);

/// Returns null if out of memory.
GUIInputBinding *AddGUIInputBinding(GUIInputBindingTable &table, u32 inputMask);

/// Runs the commands of all entries that share a bit with the flags. With the widget's sounds, unless playSounds is
/// false.
void RunGUIInputBindings(const GUIInputBindingTable &table, u32 inputFlags, bool playSounds, const GUIWidget &widget);

/// Also passes `index` to the commands as their argument.
void RunGUIInputBindingsWithIndex(const GUIInputBindingTable &table, u32 inputFlags, i32 index, bool playSounds,
                                  const GUIWidget &widget);

void CopyGUIInputBindingTable(GUIInputBindingTable &table, const GUIInputBindingTable &source);
void TransferFields(RecordFields &fields, const GUIInputBindingTable &table);
}
