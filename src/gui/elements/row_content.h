#pragma once

// The content of lists comes from console commands. A list has a template whose commands run for each row, with the
// row's index as argument: their output becomes a text, "1" or "0" shows or hides an object, and a command sets
// pictures with ApplyImageSourceToTarget. The first row for which no command succeeds ends the list.

#include "core/containers/dynamic_array.h"
#include "gui/core/bindings.h"
#include "gui/gui_types.h"

namespace Kovra
{
/// Commands by the id of the template's child that they are for.
struct RowCommands
{
    struct Entry
    {
        u32 mChildId = 0;
        GUICommandBinding mCommand;
    };

    /// Returns null if the child has no command.
    const GUICommandBinding *Find(u32 childId) const;
    void SetCommand(u32 childId, const char *name);
    void ChangeChildId(u32 oldId, u32 newId);
    /// Adds the commands of `source` for `parent`, a copy of `sourceParent` whose children have ids of their own.
    void AddCopies(const RowCommands &source, const GUIObject &sourceParent, const GUIObject &parent);

    // The owner stores the count. Missing entries are written as empty ones.
    void TransferEntries(RecordFields &fields, u32 count) const;
    static constexpr u32 kLeastEntrySize = 8; // bytes

    DynamicArray<Entry> mEntries;
};

struct ListRow
{
    GUIObject &mRow; // gets copies of the template's children
    const GUIObject &mTemplate;
    u32 mIndex;
    const RowCommands &mContentCommands;
    const RowCommands &mVisibilityCommands;
    bool mIsAlone = false;     // the list shows one row at a time: it fades out without content
    bool mRevealsText = false; // the texts of the first row appear bit by bit

    bool mHasChanged = false; // out: the list must be laid out again
};

/// Returns false past the last row.
bool FillListRow(ListRow &row);

struct ImageSource
{
    static constexpr i32 kSameTexture = -2;

    i32 mTexture = kSameTexture;
    Rect mTextureRect;
    bool mHasTextureRect = true;
    NameHash mTile = 0; // instead of the texture
    Rect mPlace;        // designed
    bool mHasPlace = false;
    Vector4 mColour;
    bool mHasColour = false;
};

/// For commands: sets the picture of the object that they fill. Returns false if that isn't an image.
bool ApplyImageSourceToTarget(const ImageSource &source);
/// Does so only while a list row is being filled.
bool ApplyImageSourceToRow(const ImageSource &source);

struct TextSource
{
    const char16_t *mText = nullptr; // null: shows the text of the element's key again
    bool mHasText = true;
    Vector4 mColour;
    bool mHasColour = false;
    f32 mSize = 1;
    bool mHasSize = false;
    Vector2 mOffset;
    bool mHasOffset = false;
};

/// For commands that set more of a text than its characters. Returns false if the object that they fill isn't a text.
bool ApplyTextSourceToTarget(const TextSource &source);
}
