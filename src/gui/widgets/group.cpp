#include "gui/widgets/group.h"

#include "core/streams/primitives.h"
#include "gui/core/object_records.h"

namespace Kovra
{
void Group::Draw(u32 stateMask)
{
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        const bool isWidget = IsWidgetType(mChildren[i]->GetGUIObjectType());
        mChildren[i]->Draw(isWidget ? stateMask : stateMask | kStateDefault);
    }
}

GUIObject *Group::FindChildAt(const Vector2 &point)
{
    return IsHidden() ? nullptr : GUIObject::FindChildAt(point);
}

void Group::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    mFocusable = false;
    mIsTemplate = source.GetGUIObjectType() == GUIType::Group && static_cast<const Group &>(source).mIsTemplate;
}

void Group::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    fields.Set(mFocusable, false);
    fields.If(version >= 1, mGroupIndex);
    fields.If(version >= 2, mIsTemplate);
    TransferChildren(fields, *this);
}
}
