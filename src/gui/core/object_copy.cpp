#include "gui/core/gui_object.h"
#include "gui/core/object_types.h"

namespace Kovra
{
template <class Record>
static void CopyRecords(DynamicArray<Record> &records, const DynamicArray<Record> &source,
                        void (*copy)(Record &, const Record &))
{
    if (&records == &source)
    {
        return;
    }
    records.ClearBuffer();
    if (!source.IsEmpty() && records.ReserveArray(source.GetCount()))
    {
        for (const Record &record : source)
        {
            records.AppendToArray(Record());
            copy(records[records.GetCount() - 1], record);
        }
    }
}

void GUIObject::CopyPart(const GUIObject &source, Part part)
{
    constexpr u32 kLayoutFlags = u32(kAllWidgetStates) | kReportOnClose | kReportOnChange;
    switch (part)
    {
    case Part::AnimationRefs:
        CopyRecords(mAnimationRefs, source.mAnimationRefs, CopyAnimationRef);
        break;
    case Part::Properties:
        CopyRecords(mProperties, source.mProperties, CopyGUIProperty);
        break;
    case Part::VisibilityConditions:
        CopyConditionList(mVisibilityConditions, source.mVisibilityConditions);
        break;
    case Part::Layout:
        SetDesignRect(source.mDesignRect);
        mRect = source.mRect;
        mFlags = (mFlags & ~kLayoutFlags) | (source.mFlags & kLayoutFlags);
        mAnchorX = source.mAnchorX;
        mAnchorY = source.mAnchorY;
        mPivot = source.mPivot;
        mAlignFlags = source.mAlignFlags;
        break;
    case Part::Settings:
        mColour = source.mColour;
        mBlendMode = source.mBlendMode;
        break;
    case Part::EventActions:
        CopyEventActionTable(mEventActions, source.mEventActions);
        break;
    case Part::PageSettings:
    case Part::TextStyle:
        break;
    }
}

void GUIObject::CopyFrom(const GUIObject &source)
{
    for (const Part part : {Part::AnimationRefs,
                            Part::Properties,
                            Part::VisibilityConditions,
                            Part::Layout,
                            Part::Settings,
                            Part::EventActions})
    {
        GUIObject::CopyPart(source, part);
    }
    mFlags = source.mFlags;
    if (source.mCommands)
    {
        CopyObjectCommands(GetOrCreateCommands(), *source.mCommands);
    }
    mSwipeFactor = source.mSwipeFactor;
    mFollowsSwipe = source.mFollowsSwipe;
}

void CloneTree(const GUIObject &source, GUIObject &parent)
{
    for (const GUIObject *child : source.GetOwnChildren())
    {
        GUIObject *copy = CreateGUIObject(child->GetGUIObjectType(), child->mDesignRect);
        if (!copy || !parent.AddChild(copy))
        {
            delete copy;
            continue;
        }
        copy->AssignUniqueId();
        CloneTree(*child, *copy);
        copy->CopyFrom(*child); // last: it looks for the copies of the children that the source names
    }
}

static void NameClone(GUIObject &clone, const GUIObject *parent, const GUIObject &source, const char *name)
{
    char unique[256];
    if (!name)
    {
        name = source.GetName();
        if (parent && parent->FindChildByNameHash(source.GetNameHash(), true))
        {
            FormatString(unique, sizeof(unique), "%s_%u", name, parent->GetChildCount());
            name = unique;
        }
    }
    clone.SetName(name);
}

GUIObject *CloneObject(GUIObject *parent, const GUIObject &source, const char *name)
{
    GUIObject *clone = CreateGUIObject(source.GetGUIObjectType(), Rect{{}, {}});
    if (!clone)
    {
        return nullptr;
    }
    NameClone(*clone, parent, source, name);
    if (parent && !parent->AddChild(clone))
    {
        delete clone;
        return nullptr;
    }
    clone->AssignUniqueId();
    CloneTree(source, *clone);
    clone->CopyFrom(source);
    return clone;
}
}
