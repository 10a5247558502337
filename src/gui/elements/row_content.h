#pragma once

// The content of lists comes from console commands. A list has a template, and for each row its commands run with the
// row's index: what they print becomes a text, "1" or "0" shows or hides an object, and pictures are set by
// ApplyImageSourceToTarget from inside of the command. A row for which no command succeeds lies behind the last one.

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

    /// Null when there is none.
    const GUICommandBinding *Find(u32 childId) const;
    void SetCommand(u32 childId, const char *name);
    void ChangeChildId(u32 oldId, u32 newId);
    /// For a copy of the object whose children the commands are for.
    void AddCopies(const RowCommands &source, const GUIObject &sourceParent, const GUIObject &parent);

    // The count is stored by the owner. Empty entries fill up to it.
    void ReadEntries(Stream &stream, u32 count);
    void WriteEntries(Stream &stream, u32 count) const;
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

/// False behind the last row.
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

/// For commands: what they fill gets this picture. False when it is no image.
bool ApplyImageSourceToTarget(const ImageSource &source);
/// The same, but only while a row is filled.
bool ApplyImageSourceToRow(const ImageSource &source);

struct TextSource
{
    const char16_t *mText = nullptr; // null: that of the element's key shows again
    bool mHasText = true;
    Vector4 mColour;
    bool mHasColour = false;
    f32 mSize = 1;
    bool mHasSize = false;
    Vector2 mOffset;
    bool mHasOffset = false;
};

/// For commands that say more about a text than what they could print. False when what they fill is no text.
bool ApplyTextSourceToTarget(const TextSource &source);
}
