#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "gui/core/menu_page.h"
#include "gui/core/object_records.h"

namespace Kovra
{
static void ReadIds(Stream &stream, DynamicArray<u32> &ids)
{
    const u32 count = ReadStreamCount(stream, 4);
    if (!ids.ReserveArray(count))
    {
        return stream.Fail("no memory for a page");
    }
    ReadStreamNumbers<u32>(stream, count, [&](u32 id) { ids.AppendToArray(id); });
}

static void WriteIds(Stream &stream, const DynamicArray<u32> &ids)
{
    WriteStreamU32(stream, ids.GetCount());
    WriteStreamBytes(stream, ids.GetCount() * 4, ids.GetData());
}

static void ReadPreferredFocus(Stream &stream, u32 version, DynamicArray<u32> &ids)
{
    if (version >= 15)
    {
        return ReadIds(stream, ids);
    }
    const u32 id = ReadStreamU32(stream);
    if (id != 0 && ids.GrowArray())
    {
        ids.AppendToArray(id);
    }
}

static void ReadPageFlags(Stream &stream, u32 version, u32 &flags)
{
    if (version >= 4)
    {
        flags = ReadStreamU32(stream);
    }
    if (version < 9 && flags & kAllowBack)
    {
        flags |= kHandleBack;
    }
    if (version < 11)
    {
        flags &= ~kShowBars;
    }
}

void MenuPage::ReadPageCommands(Stream &stream, u32 version)
{
    if (version >= 3)
    {
        ReadCommandBinding(stream, mInitCommand);
        ReadCommandBinding(stream, mDeinitCommand);
    }
    if (version >= 6)
    {
        ReadCommandBinding(stream, mUpdateCommand);
    }
    if (version >= 13)
    {
        ReadCommandBinding(stream, mBackCommand);
    }
}

void MenuPage::Read(Stream &stream, u32 version)
{
    GUIObject::Read(stream, version);
    if (version < 8)
    {
        const f32 width = ReadWholeOrFloat(stream);
        const f32 height = ReadWholeOrFloat(stream);
        SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + Vector2{width, height}});
    }
    ReadChildObjects(stream, *this);
    if (version < 8)
    {
        for (GUIObject *child : GetOwnChildren())
        {
            child->FitToChildren();
        }
    }
    ReadPreferredFocus(stream, version, mPreferredFocus);
    if (version >= 1)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    if (version >= 2 && version <= 6)
    {
        ReadStreamU32(stream);
    }
    ReadPageCommands(stream, version);
    ReadPageFlags(stream, version, mPageFlags);
    if (version >= 10)
    {
        mDesignSize = ReadVector2(stream);
    }
    else if (GetRectSize(mDesignRect) == Vector2{640, 528})
    {
        mDesignSize = {640, 480};
    }
    if (version >= 12)
    {
        mChildPageOnly = ReadStreamBool(stream);
        mPriority = ReadStreamI32(stream);
        ReadIds(stream, mChildPages);
    }
    if (version >= 14)
    {
        mModal = ReadStreamBool(stream);
        mClearColour = ReadVector4(stream);
    }
}

void MenuPage::Write(Stream &stream) const
{
    GUIObject::Write(stream);
    WriteChildObjects(stream, *this);
    WriteIds(stream, mPreferredFocus);
    WriteStreamString(stream, ""); // unused
    WriteCommandBinding(stream, mInitCommand);
    WriteCommandBinding(stream, mDeinitCommand);
    WriteCommandBinding(stream, mUpdateCommand);
    WriteCommandBinding(stream, mBackCommand);
    WriteStreamU32(stream, mPageFlags);
    WriteVector2(stream, mDesignSize);
    WriteStreamBool(stream, mChildPageOnly);
    WriteStreamI32(stream, mPriority);
    WriteIds(stream, mChildPages);
    WriteStreamBool(stream, mModal);
    WriteVector4(stream, mClearColour);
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
