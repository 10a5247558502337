#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "gui/core/menu_page.h"
#include "gui/core/object_records.h"

namespace Kovra
{
static u32 ConvertPageFlags(u32 version, u32 flags)
{
    flags |= version < 9 && flags & kAllowBack ? u32(kHandleBack) : 0;
    return version < 11 ? flags & ~kShowBars : flags;
}

void MenuPage::TransferFields(RecordFields &fields, u32 version) const
{
    GUIObject::TransferFields(fields, version);
    if (version < 8)
    {
        const f32 width = ReadWholeOrFloat(fields.GetStream());
        const f32 height = ReadWholeOrFloat(fields.GetStream());
        fields.Edit(*this).SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + Vector2{width, height}});
    }
    TransferChildren(fields, *this);
    for (GUIObject *child : version < 8 ? GetOwnChildren() : Span<GUIObject *const>())
    {
        child->FitToChildren();
    }
    fields.If(version >= 15, mPreferredFocus);
    if (const u32 id = version < 15 ? fields.Value(0u) : 0)
    {
        fields.Edit(mPreferredFocus).GrowAndAppend(id);
    }
    fields.UnusedTexts(version >= 1 ? 1 : 0);
    fields.Unused(version >= 2 && version <= 6 ? 4 : 0);
    fields.If(version >= 3, mInitCommand, mDeinitCommand);
    fields.If(version >= 6, mUpdateCommand);
    fields.If(version >= 13, mBackCommand);
    fields.If(version >= 4, mPageFlags);
    fields.Set(mPageFlags, ConvertPageFlags(version, mPageFlags));
    fields.If(version >= 10, mDesignSize);
    if (version < 10 && GetRectSize(mDesignRect) == Vector2{640, 528})
    {
        fields.Set(mDesignSize, {640, 480});
    }
    fields.If(version >= 12, mChildPageOnly, mPriority, mChildPages);
    fields.If(version >= 14, mModal, mClearColour);
}

static void CopyIds(DynamicArray<u32> &ids, const DynamicArray<u32> &source)
{
    if (!ids.CopyArray(source))
    {
        ids.ClearBuffer();
    }
}

void MenuPage::CopyPart(const GUIObject &source, Part part)
{
    GUIObject::CopyPart(source, part);
    if (part == Part::PageSettings && source.GetGUIObjectType() == GUIType::MenuPage)
    {
        const MenuPage &page = static_cast<const MenuPage &>(source);
        mPriority = page.mPriority;
        mChildPageOnly = page.mChildPageOnly;
        CopyIds(mChildPages, page.mChildPages);
    }
}

void MenuPage::CopyFrom(const GUIObject &source)
{
    GUIObject::CopyFrom(source);
    if (source.GetGUIObjectType() != GUIType::MenuPage)
    {
        return;
    }
    CopyPart(source, Part::PageSettings);
    const MenuPage &page = static_cast<const MenuPage &>(source);
    CopyIds(mPreferredFocus, page.mPreferredFocus);
    CopyBinding(mInitCommand, page.mInitCommand);
    CopyBinding(mDeinitCommand, page.mDeinitCommand);
    CopyBinding(mUpdateCommand, page.mUpdateCommand);
    CopyBinding(mBackCommand, page.mBackCommand);
    mPageFlags = page.mPageFlags;
    mDesignSize = page.mDesignSize;
}
}
