#include "gui/widgets/list_box_entry.h"

#include "gui/core/events.h"
#include "gui/core/object_records.h"
#include "gui/elements/gui_element.h"
#include "gui/widgets/list_box.h"

namespace Kovra
{
ListBox *ListBoxEntry::GetOwnerList() const
{
    return AsListBox(GetParent());
}

void ListBoxEntry::Draw(u32 stateMask)
{
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        // A widget adds its own state to the mask, for those of its children that have it.
        const GUIWidget *widget = AsWidget(mChildren[i]);
        stateMask &= widget ? ~u32(widget->GetState()) : ~0u;
        mChildren[i]->Draw(widget ? stateMask : GetState() | kStateDefault);
    }
}

Rect ListBoxEntry::GetBounds() const
{
    Rect bounds{mRect.mMin, mRect.mMin};
    bool isFirst = true;
    for (GUIObject *child : mChildren)
    {
        if (!(child->mFlags & (kHidden | kFullyHidden | kNotInBounds)))
        {
            const Rect covered = child->GetScreenRect();
            bounds = std::exchange(isFirst, false) ? covered : GetRectAround(bounds, covered);
        }
    }
    const ListBox *list = GetOwnerList();
    const Vector2 scale = GetPixelsPerUnit();
    const Vector2 margin = list ? Vector2{list->mEntryMargin.x * scale.x, list->mEntryMargin.y * scale.y} : Vector2{};
    return {bounds.mMin - margin, bounds.mMax + margin};
}

Vector2 ListBoxEntry::GetContentSize() const
{
    const Vector2 pixels = GetBounds().mMax - mRect.mMin;
    const Vector2 scale = GetPixelsPerUnit();
    return {pixels.x / scale.x, pixels.y / scale.y};
}

u32 ListBoxEntry::ProcessInput(const GUIInput &input)
{
    for (u32 i = 0; input.mFlags & kInputClick && i < mChildren.GetCount(); ++i)
    {
        GUIObject &child = *mChildren[i];
        const bool isButton = child.GetGUIObjectType() == GUIType::Button;
        if (isButton && !(child.mFlags & (kHidden | kFullyHidden)) && child.ContainsPoint(input.mPointer) &&
            SendGUIEventTo(&child, GetId(), GUIEventKind::Input, kInputClick, GUIType::Button))
        {
            return kInputClick;
        }
    }
    return 0;
}

void ListBoxEntry::OnChildIdChanged(u32 oldId, u32 newId)
{
    if (ListBox *list = GetOwnerList())
    {
        list->mContentCommands.ChangeChildId(oldId, newId);
        list->mVisibilityCommands.ChangeChildId(oldId, newId);
    }
}

void ListBoxEntry::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    if (version == 0)
    {
        fields.Edit(*this).SetDesignRect({{}, GetRectSize(mDesignRect)});
    }
    TransferChildren(fields, *this);
    for (GUIObject *child : mChildren)
    {
        if (version < 2 && IsElementType(child->GetGUIObjectType()))
        {
            static_cast<GUIElement *>(child)->mClipToParent = true;
        }
    }
}
}
