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

void Group::Read(Stream &stream, u32 version)
{
    GUIWidget::Read(stream, version);
    mFocusable = false;
    if (version >= 1)
    {
        mGroupIndex = ReadStreamU32(stream);
    }
    if (version >= 2)
    {
        mIsTemplate = ReadStreamBool(stream);
    }
    ReadChildObjects(stream, *this);
}

void Group::Write(Stream &stream) const
{
    GUIWidget::Write(stream);
    WriteStreamU32(stream, mGroupIndex);
    WriteStreamBool(stream, mIsTemplate);
    WriteChildObjects(stream, *this);
}
}
