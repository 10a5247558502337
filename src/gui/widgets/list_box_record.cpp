#include "core/streams/maths_io.h"
#include "gui/core/object_records.h"
#include "gui/widgets/list_box.h"

#include <algorithm>

namespace Kovra
{
ListBoxEntry *ListBox::AddTemplate()
{
    if (mTemplates.GetCount() >= kMostTemplates || !mTemplates.GrowArray())
    {
        return nullptr;
    }
    ListBoxEntry *entry = new ListBoxEntry;
    mTemplates.AppendToArray(entry);
    AdoptObject(*entry);
    return entry;
}

/// Keeps the array's memory, so that AddTemplate can't fail for the first template afterwards.
void ListBox::DeleteTemplates()
{
    for (ListBoxEntry *entry : mTemplates)
    {
        delete entry;
    }
    mTemplates.TruncateArray(0);
}

void ListBox::CopyFrom(const GUIObject &source)
{
    ListWidget::CopyFrom(source);
    if (source.GetGUIObjectType() != GUIType::ListBox || &source == this)
    {
        return;
    }
    const ListBox &list = static_cast<const ListBox &>(source);
    DeleteTemplates();
    mContentCommands.mEntries.ClearBuffer();
    mVisibilityCommands.mEntries.ClearBuffer();
    for (const ListBoxEntry *model : list.mTemplates)
    {
        if (ListBoxEntry *copy = AddTemplate())
        {
            CloneTree(*model, *copy);
            copy->CopyFrom(*model);
            mContentCommands.AddCopies(list.mContentCommands, *model, *copy);
            mVisibilityCommands.AddCopies(list.mVisibilityCommands, *model, *copy);
        }
    }
    mEntryCapacity = list.mEntryCapacity;
    mListFlags = list.mListFlags;
    mDirection = list.mDirection;
    mEntrySpacing = list.mEntrySpacing;
    mEntryMargin = list.mEntryMargin;
    mEntryOffset = list.mEntryOffset;
    mRevealFirstRow = list.mRevealFirstRow;
    CopyBinding(mTemplateCommand, list.mTemplateCommand);
    CopyBinding(mSelectedTemplateCommand, list.mSelectedTemplateCommand);
    CopyBinding(mRefreshCommand, list.mRefreshCommand);
    mSelectionSource.CopyVariableRef(list.mSelectionSource);
    mSelectionTarget.CopyVariableRef(list.mSelectionTarget);
    mScrollSource.CopyVariableRef(list.mScrollSource);
    mControls.CopyControls(list.mControls);
}

void ListBox::ReadTemplates(Stream &stream, u32 version)
{
    const RecordScope scope(stream);
    const u32 count = version >= 19 ? ReadStreamU32(stream) : 1;
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        ListBoxEntry *entry = i == 0 ? &GetTemplate(0) : AddTemplate();
        if (!entry)
        {
            return stream.Fail("a list has too many templates");
        }
        const u32 entryVersion = ReadStreamU32(stream);
        ReadStreamU32(stream); // its type, whatever it says
        entry->Read(stream, entryVersion);
    }
    const u32 commandCount = ReadStreamCount(stream, 2 * RowCommands::kLeastEntrySize);
    mContentCommands.ReadEntries(stream, commandCount);
    mVisibilityCommands.ReadEntries(stream, commandCount);
}

void ListBox::ReadLooks(Stream &stream, u32 version)
{
    if (version >= 5)
    {
        mControls.mUpArrowId = ReadStreamU32(stream);
        mControls.mDownArrowId = ReadStreamU32(stream);
        mControls.mScrollbarId = ReadStreamU32(stream);
    }
    mDirection = version >= 7 ? ReadVector2(stream) : mDirection;
    if (version >= 13)
    {
        mEntryMargin = ReadVector2(stream);
        mEntryOffset = ReadVector2(stream);
    }
    if (version >= 8)
    {
        mControls.mHighlightColour = ReadVector4(stream);
        mControls.mFlashDuration = ReadStreamF32(stream);
    }
}

void ListBox::ReadBindings(Stream &stream, u32 version)
{
    if (version >= 9)
    {
        mSelectionSource.ReadVariableBinding(stream);
    }
    if (version >= 10)
    {
        mSelectionTarget.ReadVariableBinding(stream);
    }
    if (version >= 18)
    {
        mScrollSource.ReadVariableBinding(stream);
    }
    mRevealFirstRow = version >= 14 && ReadStreamBool(stream);
    if (version >= 15)
    {
        ReadCommandBinding(stream, mRefreshCommand);
    }
    if (version >= 19)
    {
        ReadCommandBinding(stream, mTemplateCommand);
        ReadCommandBinding(stream, mSelectedTemplateCommand);
    }
}

static u32 ReadListFlags(Stream &stream, u32 version)
{
    u32 flags = version < 16 ? u32(ListBox::RefreshesAlways) : 0;
    if (version >= 12)
    {
        flags |= ReadStreamU32(stream);
    }
    else if (version >= 3 && ReadStreamBool(stream))
    {
        flags |= ListBox::WrapsAround;
    }
    SkipStreamBytes(stream, version == 17 || version == 18 ? 4 : 0);
    return flags;
}

void ListBox::Read(Stream &stream, u32 version)
{
    GUIWidget::Read(stream, version);
    ReadChildObjects(stream, *this);
    if (version < 6)
    {
        SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + ReadVector2(stream)});
    }
    mEntryCapacity = ReadItemCount(stream);
    const f32 spacing = ReadStreamF32(stream);
    mEntrySpacing = version >= 19 ? spacing : 0;
    ReadGUIInputBindingTable(stream, mInputBindings);
    ReadTemplates(stream, version);
    mRepeat.mFirstDelay = ReadStreamF32(stream);
    mRepeat.mInterval = ReadStreamF32(stream);
    mListFlags |= ReadListFlags(stream, version); // the type may have made it a carousel
    ReadLooks(stream, version);
    ReadBindings(stream, version);
}

void ListBox::Write(Stream &stream) const
{
    GUIWidget::Write(stream);
    WriteChildObjects(stream, *this);
    WriteStreamU32(stream, mEntryCapacity);
    WriteStreamF32(stream, mEntrySpacing);
    WriteGUIInputBindingTable(stream, mInputBindings);
    WriteStreamU32(stream, mTemplates.GetCount());
    for (const ListBoxEntry *entry : mTemplates)
    {
        WriteChildRecord(stream, *entry);
    }
    const u32 commandCount = std::max(mContentCommands.mEntries.GetCount(), mVisibilityCommands.mEntries.GetCount());
    WriteStreamU32(stream, commandCount);
    mContentCommands.WriteEntries(stream, commandCount);
    mVisibilityCommands.WriteEntries(stream, commandCount);
    WriteStreamF32(stream, mRepeat.mFirstDelay);
    WriteStreamF32(stream, mRepeat.mInterval);
    WriteStreamU32(stream, mListFlags);
    WriteStreamU32(stream, mControls.mUpArrowId);
    WriteStreamU32(stream, mControls.mDownArrowId);
    WriteStreamU32(stream, mControls.mScrollbarId);
    WriteVector2(stream, mDirection);
    WriteVector2(stream, mEntryMargin);
    WriteVector2(stream, mEntryOffset);
    WriteVector4(stream, mControls.mHighlightColour);
    WriteStreamF32(stream, mControls.mFlashDuration);
    mSelectionSource.WriteVariableBinding(stream);
    mSelectionTarget.WriteVariableBinding(stream);
    mScrollSource.WriteVariableBinding(stream);
    WriteStreamBool(stream, mRevealFirstRow);
    WriteCommandBinding(stream, mRefreshCommand);
    WriteCommandBinding(stream, mTemplateCommand);
    WriteCommandBinding(stream, mSelectedTemplateCommand);
}
}
