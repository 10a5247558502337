#include "gui/elements/gui_element.h"

#include "gui/core/object_records.h"

namespace Kovra
{
GUIElement::GUIElement(GUIType type) : GUIObject(type)
{
    mFlags = kAllWidgetStates;
}

void GUIElement::Draw(u32 stateMask)
{
    if (!IsFullyHidden())
    {
        DrawContent(stateMask | mDrawMask, mRect);
    }
}

void GUIElement::Initialise(bool)
{
    GUIObject::Initialise(false);
    mDrawMask = 0;
}

bool GUIElement::HandleGUIEvent(const GUIEvent &event)
{
    if (event.mKind != GUIEventKind::Open && event.mKind != GUIEventKind::Close)
    {
        return false;
    }
    TellChildren(event.mKind);
    return event.mKind == GUIEventKind::Open ? OnShow(event) : OnHide(event);
}

void GUIElement::CopyFrom(const GUIObject &source)
{
    GUIObject::CopyFrom(source);
    if (IsElementType(source.GetGUIObjectType()))
    {
        mClipToParent = static_cast<const GUIElement &>(source).mClipToParent;
    }
}

void GUIElement::ReadOldPlace(Stream &stream, u32 version)
{
    const f32 width = ReadStreamF32(stream);
    const f32 height = ReadStreamF32(stream);
    SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + Vector2{width, height}});
    if (version == 1 || version == 2)
    {
        const u8 align = ReadStreamU8(stream);
        mAlignFlags = version == 1 && align & 1 ? AlignLeft | AlignBottom : align;
        GUIObject *parent = GetParent();
        if (mAlignFlags != 0 && parent && parent->GetGUIObjectType() != GUIType::MenuPage)
        {
            parent->mAlignFlags = AlignLeft | AlignBottom;
        }
        SkipStreamBytes(stream, 8);
    }
}

void GUIElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIObject::TransferFields(fields, version);
    const u32 elementVersion = fields.Version(5);
    if (elementVersion <= 3)
    {
        fields.Edit(*this).ReadOldPlace(fields.GetStream(), elementVersion);
    }
    fields.If(elementVersion >= 5, mClipToParent);
}
}
