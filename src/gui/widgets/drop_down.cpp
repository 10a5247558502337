#include "gui/widgets/drop_down.h"

#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/widgets/list_box.h"

namespace Kovra
{
ListBox *DropDown::FindList() const
{
    for (GUIObject *child : mChildren)
    {
        if (ListBox *list = AsListBox(child))
        {
            return list;
        }
    }
    return nullptr;
}

void DropDown::OpenDropDown(bool open)
{
    ListBox *list = FindList();
    if (!list || open == mIsOpen)
    {
        mIsOpen = mIsOpen && list;
        return;
    }
    mIsOpen = open;
    list->mInDropDown = true;
    list->mFocusable = open;
    list->mWriteSelection = !open || mLiveUpdate;
    list->SetListBoxSelection(mCurrentIndex);
    list->AnimateVisibility(!open);
    SendGUIEventTo(list, GetId(), open ? GUIEventKind::RollOn : GUIEventKind::RollOff);
    if (!open)
    {
        list->mSelectionTarget.WriteBoundInt(mCurrentIndex);
    }
}

/// While it is closed, others may change the variable.
void DropDown::FollowList(ListBox &list)
{
    if (!std::exchange(mIsIndexTaken, true))
    {
        mCurrentIndex = list.GetSelection();
    }
    if (!mIsOpen && list.mSelectionTarget.ResolveVariable() && list.mSelectionTarget.GetBoundInt() != mCurrentIndex)
    {
        mCurrentIndex = list.mSelectionTarget.GetBoundInt();
        list.SetListBoxSelection(mCurrentIndex);
    }
}

void DropDown::FillDisplay()
{
    char argument[16];
    FormatString(argument, sizeof(argument), "%u", static_cast<u32>(mCurrentIndex));
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        const GUICommandBinding *command = mDisplayCommands.Find(mChildren[i]->GetId());
        if (const ConsoleSink callback = command ? mChildren[i]->GetPopulateCallback() : nullptr)
        {
            const PopulateTargetScope scope(mChildren[i]);
            RunGUICommand(*command, argument, callback);
        }
    }
}

void DropDown::Update(f32 seconds)
{
    if (ListBox *list = FindList())
    {
        FollowList(*list);
    }
    GUIWidget::Update(seconds);
    if (!IsHidden())
    {
        FillDisplay();
    }
}

void DropDown::Draw(u32 stateMask)
{
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->Draw(AsWidget(mChildren[i]) ? stateMask : stateMask | GetState());
    }
}

bool DropDown::ContainsPoint(const Vector2 &point) const
{
    const ListBox *list = mIsOpen ? FindList() : nullptr;
    return RectContains(list ? GetRectAround(mRect, list->GetRect()) : mRect, point) ||
           (list && list->ContainsPoint(point));
}

GUIObject *DropDown::FindChildAt(const Vector2 &point)
{
    return !IsHidden() && IsSelectable() && ContainsPoint(point) ? this : nullptr;
}

bool DropDown::GetClipRect(Rect &outRect) const
{
    const ListBox *list = FindList();
    return list && !list->IsFullyHidden() ? GUIObject::GetClipRect(outRect) : GUIWidget::GetClipRect(outRect);
}

u32 DropDown::GiveInputToList(ListBox &list, const GUIInput &input)
{
    const u32 used = list.ProcessInput(input);
    const bool scrolls =
        list.mControls.IsDragging() || list.mControls.FindControlAt(input.mPointer) != ScrollControls::Control::None;
    if (used & kInputAccept || (used & kInputClick && !scrolls))
    {
        mCurrentIndex = list.GetSelection();
        OpenDropDown(false);
    }
    return used;
}

u32 DropDown::ProcessInput(const GUIInput &input)
{
    if (IsHidden())
    {
        return 0;
    }
    ListBox *list = mIsOpen ? FindList() : nullptr;
    if (const u32 used = list ? GiveInputToList(*list, input) : NavigateFocus(input.mFlags))
    {
        return used;
    }
    const u32 used = CollectInput(input) | (input.mFlags & kInputBack);
    if (mIsOpen && input.mFlags & (kInputBack | kInputClick))
    {
        OpenDropDown(false);
        PlayGUISound(GUISound::Back);
    }
    else if (used & (kInputAccept | kInputClick) && IsSelectable() && GetState() != kStateDisabled)
    {
        OpenDropDown(true);
        PlayGUISound(GUISound::Accept);
    }
    return used;
}

bool DropDown::OnShow(const GUIEvent &event)
{
    GUIWidget::OnShow(event);
    mIsOpen = false;
    mIsIndexTaken = false;
    if (ListBox *list = FindList())
    {
        list->mFocusable = false;
        list->mWriteSelection = true;
        list->AnimateVisibility(true, true);
    }
    return true;
}

bool DropDown::OnRollOff(const GUIEvent &event)
{
    OpenDropDown(false);
    return GUIWidget::OnRollOff(event) && EnterRollOffState();
}

void DropDown::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::DropDown && &source != this)
    {
        const DropDown &dropDown = static_cast<const DropDown &>(source);
        mDisplayCommands.mEntries.ClearBuffer();
        mDisplayCommands.AddCopies(dropDown.mDisplayCommands, source, *this);
        mLiveUpdate = dropDown.mLiveUpdate;
    }
}

void DropDown::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    mDisplayCommands.TransferEntries(fields, fields.Count(mDisplayCommands.mEntries.GetCount()));
    fields.If(version >= 1, mLiveUpdate);
}
}
