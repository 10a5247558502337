#include "gui/core/object_records.h"

#include "core/streams/maths_io.h"
#include "core/text/narrow_text.h"
#include "gui/core/gui_object.h"
#include "gui/core/object_types.h"
#include "gui/core/page_registry.h"

namespace Kovra
{
static constexpr u32 kNewestCommonVersion = 27;

static char sFailedObject[64]; // the innermost one

void TakeFailedObjectName(char (&outName)[64])
{
    CopyStringBounded(outName, sFailedObject, sizeof(outName));
    sFailedObject[0] = '\0';
}

static void NoteFailure(const GUIObject &object)
{
    if (!sFailedObject[0])
    {
        CopyStringBounded(sFailedObject, object.GetName(), sizeof(sFailedObject));
    }
}

f32 ReadWholeOrFloat(Stream &stream)
{
    const i32 whole = ReadStreamI32(stream);
    f32 value;
    __builtin_memcpy(&value, &whole, sizeof(value));
    return whole > -65536 && whole < 65536 ? static_cast<f32>(whole) : value;
}

GUIObject *ReadChildRecord(Stream &stream, GUIObject &parent)
{
    const RecordScope scope(stream);
    const u32 version = ReadStreamU32(stream);
    const u32 code = ReadStreamU32(stream);
    const ObjectType *type = code < 0x10000 ? FindObjectType(static_cast<GUIType>(code)) : nullptr;
    if (!type || type->mType == GUIType::MenuPage)
    {
        stream.Fail("an object of an unknown type");
    }
    else if (version > type->mNewestVersion && !type->mReadsNewer)
    {
        stream.Fail("an object is newer than this program");
    }
    if (stream.HasFailed())
    {
        NoteFailure(parent);
        return nullptr;
    }
    GUIObject *object = type->mCreate();
    object->mParent = &parent;
    object->Read(stream, version);
    if (stream.HasFailed())
    {
        NoteFailure(*object);
        delete object;
        return nullptr;
    }
    return object;
}

void ReadChildObjects(Stream &stream, GUIObject &parent)
{
    constexpr u32 kLeastSize = 64;
    for (u32 count = ReadStreamCount(stream, kLeastSize); count > 0; --count)
    {
        GUIObject *child = ReadChildRecord(stream, parent);
        if (!child)
        {
            return;
        }
        if (!parent.AddChild(child))
        {
            delete child; // of a type that the parent has no use for
        }
    }
}

void WriteChildRecord(Stream &stream, const GUIObject &object)
{
    const ObjectType *type = FindObjectType(object.GetGUIObjectType());
    WriteStreamU32(stream, type ? type->mNewestVersion : 0);
    WriteStreamU32(stream, static_cast<u32>(object.GetGUIObjectType()));
    object.Write(stream);
}

void WriteChildObjects(Stream &stream, const GUIObject &parent)
{
    WriteStreamU32(stream, parent.GetOwnChildren().mCount);
    for (const GUIObject *child : parent.GetOwnChildren())
    {
        WriteChildRecord(stream, *child);
    }
}

static void TransferPlace(RecordFields &fields, u32 version, const GUIObject &object)
{
    Rect rect = object.mDesignRect;
    if (version >= 20)
    {
        fields(rect.mMin.x, rect.mMax.x, rect.mMin.y, rect.mMax.y);
    }
    else
    {
        const f32 x = ReadWholeOrFloat(fields.GetStream());
        const f32 y = ReadWholeOrFloat(fields.GetStream());
        fields.Unused(4);
        rect = {rect.mMin + Vector2{x, y}, rect.mMax + Vector2{x, y}};
    }
    if (fields.IsReading())
    {
        fields.Edit(object).SetDesignRect(rect);
    }
}

/// Transfers what no version uses any more.
static void TransferUnusedDrawWords(RecordFields &fields, u32 version)
{
    fields.Unused(version >= 2 && version <= 8 ? 8 : 0);
    fields.Unused(version == 3 ? 8 : version >= 4 && version <= 21 ? 16 : 0);
    if (version >= 22)
    {
        fields.Unused(8);
        fields.Unused(fields.Count(0));
    }
}

static void TransferUnusedTexts(RecordFields &fields, u32 version)
{
    fields.UnusedTexts(version == 12 ? 2 : 0);
    for (u32 count = version >= 13 ? fields.Count(0, 16) : 0; count > 0 && !fields.HasFailed(); --count)
    {
        fields.Unused(4);
        fields.UnusedTexts(3);
    }
}

static void ReadOldCondition(Stream &stream, GUIConditionList &list)
{
    GUICondition condition;
    ReadRecord(stream, condition);
    const bool isUsed = condition.mVariable.IsBound() || condition.mCommand.mKey != 0;
    if (isUsed && list.mConditions.GrowArray())
    {
        list.mConditions.AppendToArray(std::move(condition));
    }
}

static u32 TransferSmallCount(RecordFields &fields, u32 version, u32 count)
{
    return version <= 17 ? fields.Value(count) & 0xFF : fields.Value(static_cast<u8>(count));
}

static void ReadOldAnchors(Stream &stream, u32 version, GUIObject &object)
{
    if (version == 14)
    {
        ReadStreamU32(stream);
        const u32 align = ReadStreamU32(stream);
        if (object.mFlags & kOldAlign)
        {
            object.mAnchorX = align & 0x3 ? GUIObject::Anchor::Centre : object.mAnchorX;
            object.mAnchorY = align & 0xC ? GUIObject::Anchor::Centre : object.mAnchorY;
        }
    }
    if (version >= 8 && object.mFlags & kOldStretch)
    {
        object.mAnchorX = GUIObject::Anchor::Scaled;
        object.mAnchorY = GUIObject::Anchor::Scaled;
    }
    object.SetFlag(kOldStretch, false);
}

void GUIObject::TransferFields(RecordFields &fields, u32) const
{
    const u32 version = fields.Version(kNewestCommonVersion);
    fields.Text(GetName(), [&](const char *name) { fields.Edit(*this).SetName(name); });
    fields(mColour);
    TransferPlace(fields, version, *this);
    const u32 id = fields.Value(mId);
    if (fields.IsReading())
    {
        CountObjectIds(mId, id);
        fields.Set(mId, id);
    }
    fields(mFlags);
    fields.Set(mFlags, version <= 6 && mFlags & kStateHighlighted ? mFlags | kStateEditing : mFlags);
    if (version <= 22) // words that no version uses any more
    {
        fields.Unused(version == 0 ? 8 : fields.Count(0, 8) * 8);
    }
    fields(mBlendMode);
    fields.Set(mBlendMode, mBlendMode == 13 ? 5 : mBlendMode);
    TransferUnusedDrawWords(fields, version);
    if (version >= 5 && version < 10)
    {
        ReadOldCondition(fields.GetStream(), fields.Edit(mVisibilityConditions));
    }
    fields.If(version >= 10, mVisibilityConditions);
    if (version >= 6)
    {
        fields.Elements(TransferSmallCount(fields, version, mProperties.GetCount()), mProperties);
    }
    if (version >= 8)
    {
        fields.Elements(TransferSmallCount(fields, version, mAnimationRefs.GetCount()), mAnimationRefs);
    }
    TransferUnusedTexts(fields, version);
    fields.If(version >= 15, mAnchorX, mAnchorY, mPivot);
    if (version < 15)
    {
        ReadOldAnchors(fields.GetStream(), version, fields.Edit(*this));
    }
    if (version >= 16)
    {
        const u32 flags = version <= 22 ? fields.Value(0u) : fields.Value(mAlignFlags);
        fields.Set(mAlignFlags, static_cast<u8>(flags & (version < 20 ? 0xF : 0xFF)));
    }
    fields.Unused(version >= 19 ? 4 : 0);
    if (version >= 21 && fields.Value(!mEventActions.mEntries.IsEmpty()))
    {
        fields(mEventActions);
    }
    if (version >= 24 && fields.Value(mCommands != nullptr))
    {
        fields(fields.IsReading() ? fields.Edit(*this).GetOrCreateCommands() : *mCommands);
    }
    fields.If(version >= 27, mSwipeFactor, mFollowsSwipe);
}

void GUIObject::Read(Stream &stream, u32 version)
{
    RecordFields fields(stream, true);
    TransferFields(fields, version);
}

void GUIObject::Write(Stream &stream) const
{
    RecordFields fields(stream, false);
    TransferFields(fields, ~0u);
}
}
