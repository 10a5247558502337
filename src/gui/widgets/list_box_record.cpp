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

void ListBox::ReadTemplate(Stream &stream, u32 index)
{
    ListBoxEntry *entry = index == 0 ? &GetTemplate(0) : AddTemplate();
    if (!entry)
    {
        return stream.Fail("a list has too many templates");
    }
    const u32 version = ReadStreamU32(stream);
    ReadStreamU32(stream); // its type, whatever it says
    entry->Read(stream, version);
}

void ListBox::TransferTemplates(RecordFields &fields, u32 version) const
{
    const RecordScope scope(fields.GetStream());
    const u32 count = version >= 19 ? fields.Value(mTemplates.GetCount()) : 1;
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        fields.IsReading() ? fields.Edit(*this).ReadTemplate(fields.GetStream(), i)
                           : WriteChildRecord(fields.GetStream(), *mTemplates[i]);
    }
    const u32 commands =
        fields.Count(std::max(mContentCommands.mEntries.GetCount(), mVisibilityCommands.mEntries.GetCount()), 2 * 8);
    mContentCommands.TransferEntries(fields, commands);
    mVisibilityCommands.TransferEntries(fields, commands);
}

void ListBox::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    if (version < 6)
    {
        const Vector2 size = fields.Value(Vector2());
        fields.Edit(*this).SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + size});
    }
    TransferItemCount(fields, mEntryCapacity);
    fields(mEntrySpacing);
    fields.Set(mEntrySpacing, version >= 19 ? mEntrySpacing : 0);
    fields(mInputBindings);
    TransferTemplates(fields, version);
    fields(mRepeat.mFirstDelay, mRepeat.mInterval);
    u32 flags = version < 16 ? u32(RefreshesAlways) : 0;
    flags |= version >= 12 ? fields.Value(mListFlags) : version >= 3 && fields.Value(false) ? u32(WrapsAround) : 0;
    fields.Set(mListFlags, mListFlags | flags); // the type may have made it a carousel
    fields.Unused(version == 17 || version == 18 ? 4 : 0);
    fields.If(version >= 5, mControls.mUpArrowId, mControls.mDownArrowId, mControls.mScrollbarId);
    fields.If(version >= 7, mDirection);
    fields.If(version >= 13, mEntryMargin, mEntryOffset);
    fields.If(version >= 8, mControls.mHighlightColour, mControls.mFlashDuration);
    fields.If(version >= 9, mSelectionSource);
    fields.If(version >= 10, mSelectionTarget);
    fields.If(version >= 18, mScrollSource);
    fields.If(version >= 14, mRevealFirstRow);
    fields.If(version >= 15, mRefreshCommand);
    fields.If(version >= 19, mTemplateCommand, mSelectedTemplateCommand);
}
}
