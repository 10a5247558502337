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

u32 ReadRecordVersion(Stream &stream, u32 newest)
{
    const u32 version = ReadStreamU32(stream);
    if (version > newest)
    {
        stream.Fail("a record is newer than this program");
    }
    return version;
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

static void SkipTexts(Stream &stream, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        ReadStreamString(stream, nullptr, 0);
    }
}

/// Words that no version uses any more.
static void SkipOldWords(Stream &stream, u32 version)
{
    if (version == 0)
    {
        SkipStreamBytes(stream, 8);
    }
    else if (version <= 22)
    {
        SkipStreamBytes(stream, ReadStreamCount(stream, 8) * 8);
    }
}

static void SkipOldDrawWords(Stream &stream, u32 version)
{
    if (version >= 2 && version <= 8)
    {
        SkipStreamBytes(stream, 8);
    }
    if (version >= 3 && version <= 21)
    {
        SkipStreamBytes(stream, version >= 4 ? 16 : 8);
    }
    if (version >= 22)
    {
        SkipStreamBytes(stream, 8);
        SkipStreamBytes(stream, ReadStreamCount(stream, 1));
    }
}

static void SkipOldTexts(Stream &stream, u32 version)
{
    if (version == 12)
    {
        SkipTexts(stream, 2);
    }
    else if (version >= 13)
    {
        for (u32 count = ReadStreamCount(stream, 16); count > 0 && !stream.HasFailed(); --count)
        {
            ReadStreamU32(stream);
            SkipTexts(stream, 3);
        }
    }
}

static u32 ReadSmallCount(Stream &stream, u32 version)
{
    return version <= 17 ? ReadStreamU32(stream) & 0xFF : ReadStreamU8(stream);
}

static void ReadVisibilityConditions(Stream &stream, u32 version, GUIConditionList &list)
{
    if (version >= 10)
    {
        ReadConditionList(stream, list);
    }
    else if (version >= 5)
    {
        GUICondition condition;
        ReadCondition(stream, condition);
        const bool isUsed = condition.mVariable.IsBound() || condition.mCommand.mKey != 0;
        if (isUsed && list.mConditions.GrowArray())
        {
            list.mConditions.AppendToArray(std::move(condition));
        }
    }
}

template <class Record>
static void ReadRecords(Stream &stream, u32 count, DynamicArray<Record> &records, void (*read)(Stream &, Record &))
{
    if (!records.ReserveArray(count))
    {
        return stream.Fail("no memory for an object");
    }
    for (; count > 0 && !stream.HasFailed(); --count)
    {
        Record record;
        read(stream, record);
        records.AppendToArray(std::move(record));
    }
}

static void ReadAnchors(Stream &stream, u32 version, GUIObject &object)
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
    else if (version >= 15)
    {
        object.mAnchorX = static_cast<GUIObject::Anchor>(ReadStreamU32(stream));
        object.mAnchorY = static_cast<GUIObject::Anchor>(ReadStreamU32(stream));
        object.mPivot = ReadVector2(stream);
    }
    if (version >= 8 && version <= 14 && object.mFlags & kOldStretch)
    {
        object.mAnchorX = GUIObject::Anchor::Scaled;
        object.mAnchorY = GUIObject::Anchor::Scaled;
    }
    if (version < 15)
    {
        object.SetFlag(kOldStretch, false);
    }
}

static void ReadPlace(Stream &stream, u32 version, GUIObject &object)
{
    Rect rect = object.mDesignRect;
    if (version >= 20)
    {
        rect.mMin.x = ReadStreamF32(stream);
        rect.mMax.x = ReadStreamF32(stream);
        rect.mMin.y = ReadStreamF32(stream);
        rect.mMax.y = ReadStreamF32(stream);
    }
    else
    {
        const f32 x = ReadWholeOrFloat(stream);
        const f32 y = ReadWholeOrFloat(stream);
        ReadStreamU32(stream);
        rect = {rect.mMin + Vector2{x, y}, rect.mMax + Vector2{x, y}};
    }
    object.SetDesignRect(rect);
}

void GUIObject::Read(Stream &stream, u32)
{
    const u32 version = ReadRecordVersion(stream, kNewestCommonVersion);
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    SetName(name);
    mColour = ReadVector4(stream);
    ReadPlace(stream, version, *this);
    const u32 id = ReadStreamU32(stream);
    CountObjectIds(mId, id);
    mId = id;
    mFlags = ReadStreamU32(stream);
    if (version <= 6 && mFlags & kStateHighlighted)
    {
        mFlags |= kStateEditing;
    }
    SkipOldWords(stream, version);
    mBlendMode = ReadStreamU32(stream);
    mBlendMode = mBlendMode == 13 ? 5 : mBlendMode;
    SkipOldDrawWords(stream, version);
    ReadVisibilityConditions(stream, version, mVisibilityConditions);
    if (version >= 6)
    {
        ReadRecords(stream, ReadSmallCount(stream, version), mProperties, ReadGUIProperty);
    }
    if (version >= 8)
    {
        ReadRecords(stream, ReadSmallCount(stream, version), mAnimationRefs, ReadAnimationRef);
    }
    SkipOldTexts(stream, version);
    ReadAnchors(stream, version, *this);
    if (version >= 16)
    {
        mAlignFlags = static_cast<u8>(version <= 22 ? ReadStreamU32(stream) : ReadStreamU8(stream));
        mAlignFlags &= version < 20 ? 0xF : 0xFF;
    }
    if (version >= 19)
    {
        SkipStreamBytes(stream, 4);
    }
    if (version >= 21 && ReadStreamBool(stream))
    {
        ReadEventActionTable(stream, mEventActions);
    }
    if (version >= 24 && ReadStreamBool(stream))
    {
        ReadObjectCommands(stream, GetOrCreateCommands());
    }
    if (version >= 27)
    {
        mSwipeFactor = ReadStreamF32(stream);
        mFollowsSwipe = ReadStreamBool(stream);
    }
}

void GUIObject::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestCommonVersion);
    WriteStreamString(stream, GetName());
    WriteVector4(stream, mColour);
    WriteStreamF32(stream, mDesignRect.mMin.x);
    WriteStreamF32(stream, mDesignRect.mMax.x);
    WriteStreamF32(stream, mDesignRect.mMin.y);
    WriteStreamF32(stream, mDesignRect.mMax.y);
    WriteStreamU32(stream, mId);
    WriteStreamU32(stream, mFlags);
    WriteStreamU32(stream, mBlendMode);
    for (u32 i = 0; i < 3; ++i)
    {
        WriteStreamU32(stream, 0); // unused, the last one a count of bytes
    }
    WriteConditionList(stream, mVisibilityConditions);
    WriteStreamU8(stream, static_cast<u8>(mProperties.GetCount()));
    for (const GUIProperty &property : mProperties)
    {
        WriteGUIProperty(stream, property);
    }
    WriteStreamU8(stream, static_cast<u8>(mAnimationRefs.GetCount()));
    for (const GUIAnimationRef &ref : mAnimationRefs)
    {
        WriteAnimationRef(stream, ref);
    }
    WriteStreamU32(stream, 0); // a count of unused texts
    WriteStreamU32(stream, static_cast<u32>(mAnchorX));
    WriteStreamU32(stream, static_cast<u32>(mAnchorY));
    WriteVector2(stream, mPivot);
    WriteStreamU8(stream, mAlignFlags);
    WriteStreamU32(stream, 0); // unused
    const bool hasActions = !mEventActions.mEntries.IsEmpty();
    WriteStreamBool(stream, hasActions);
    if (hasActions)
    {
        WriteEventActionTable(stream, mEventActions);
    }
    WriteStreamBool(stream, mCommands != nullptr);
    if (mCommands)
    {
        WriteObjectCommands(stream, *mCommands);
    }
    WriteStreamF32(stream, mSwipeFactor);
    WriteStreamBool(stream, mFollowsSwipe);
}
}
