#include "world/object_state.h"

#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "world/compound_object.h"
#include "world/object_events.h"
#include "world/object_store.h"
#include "world/rules/part_rules.h"
#include "world/timed_objects.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kEndOfStates = ~0u;
static constexpr u32 kRecordHeaderSize = 16;
static constexpr u32 kOwnWords = 0x7FFF7FFF; // in a mask of changed ids

ObjectState::ObjectState(ObjectTemplate &objectTemplate, ObjectStateOwner &owner)
    : mTemplate(objectTemplate), mOwner(owner), mTypes(TypeBit(objectTemplate.mType)),
      mStartTime(gFrameTimer.mScaledTime)
{
    ++owner.mStateCount;
}

ObjectState::~ObjectState()
{
    --mOwner.mStateCount;
    if (Has(BlocksWays))
    {
        SetWaypointBlocking(false);
    }
}

void ObjectState::Attach(ObjectState *outer, StateContext &context)
{
    mOuter = outer;
    mOwnerEntity = context.mOwner;
    mPath = !outer ? 0 : mPath;
}

u32 ObjectState::WriteIdChange(Stream &stream) const
{
    if (!Has(LostBody))
    {
        return 0;
    }
    WriteStreamU32(stream, mPath);
    return 1;
}

bool ObjectState::ResetIds()
{
    if (Has(LostBody))
    {
        return false;
    }
    mFlags |= LostBody;
    SetIdList({1, {kStateOff}});
    return true;
}

bool ObjectState::SetIdList(const StateWords &words)
{
    const bool isOff = words.IsOff();
    if (MayBlockWaypoints() && Has(BlocksWays) == isOff)
    {
        SetWaypointBlocking(!isOff);
    }
    const bool wasOff = Has(IsOff);
    SetFlag(IsOff, isOff);
    mStartTime = wasOff && !isOff ? gFrameTimer.mScaledTime : mStartTime;
    return wasOff != isOff;
}

// Ways

bool ObjectState::MayBlockWaypoints() const
{
    return mTemplate.BlocksWaypoints() || mTemplate.CollectsWaypointLinks();
}

void ObjectState::SetWaypointBlocking(bool isBlocked)
{
    if (MayBlockWaypoints() && mOwner.UpdateMemberWaypointBlocks(mPath, mTemplate, isBlocked))
    {
        SetFlag(BlocksWays, isBlocked);
    }
}

void ObjectState::ReapplyWaypointBlocking(bool isBlocked)
{
    if (mTemplate.CollectsWaypointLinks())
    {
        SetWaypointBlocking(isBlocked);
    }
}

// Records

u32 ObjectState::BeginRecord(Stream &stream, u16 layout) const
{
    const u32 start = stream.GetPosition();
    WriteStreamU16(stream, 0);
    WriteStreamU16(stream, layout);
    WriteStreamU32(stream, mPath);
    WriteStreamU32(stream, mTemplate.mId);
    WriteStreamU32(stream, u32(mTemplate.mType));
    return start;
}

void ObjectState::EndRecord(Stream &stream, u32 start)
{
    const u16 size = u16(stream.GetPosition() - start - kRecordHeaderSize);
    if (stream.WriteAt(sizeof(size), &size, start) != sizeof(size))
    {
        stream.Fail("a state's size can't be entered");
    }
}

static void TransferBody(RecordFields &fields, const BodyStateRecord &state, bool hasVelocities = true)
{
    fields(state.mPosition, state.mOrientation);
    fields.If(hasVelocities, state.mLinearVelocity, state.mAngularVelocity);
}

static void WriteBodyState(const BodyStateRecord &state, Stream &stream)
{
    RecordFields fields(stream, false);
    TransferBody(fields, state);
}

/// Older forms have no velocities.
static void ReadBodyState(BodyStateRecord *&state, Stream &stream, bool hasVelocities, StateContext &context)
{
    BodyStateRecord read;
    RecordFields fields(stream, true);
    TransferBody(fields, read, hasVelocities);
    if (stream.HasFailed())
    {
        return;
    }
    state = state ? state : new (std::nothrow) BodyStateRecord;
    if (state)
    {
        *state = read;
        ++context.mTransforms;
    }
}

static void WriteMemberTransform(const BodyStateRecord &state, u32 path, Stream &stream)
{
    const MemberTransform transform{state.mPosition, state.mOrientation, path};
    WriteStreamBytes(stream, sizeof(transform), &transform);
}

static void CopyTransform(const BodyStateRecord *state, u32 path, Span<MemberTransform> &rest)
{
    if (state && rest.mCount > 0)
    {
        rest[0] = {state->mPosition, state->mOrientation, path};
        rest = {rest.mData + 1, rest.mCount - 1};
    }
}

static void ClampToBox(BodyStateRecord *state, const Bounds &box)
{
    for (u32 axis = 0; state && axis < 3; ++axis)
    {
        state->mPosition[axis] = std::clamp(state->mPosition[axis], box[axis].mMin, box[axis].mMax);
    }
}

// Models

void ModelState::Attach(ObjectState *outer, StateContext &context)
{
    ObjectState::Attach(outer, context);
    context.mValues += GetTemplate().KeepsValue();
}

u32 ModelState::WriteTransform(Stream &stream) const
{
    if (mTransform)
    {
        WriteMemberTransform(*mTransform, mPath, stream);
    }
    return mTransform != nullptr;
}

u32 ModelState::WriteValueChange(Stream &stream) const
{
    if (!GetTemplate().KeepsValue() || mValue == 0)
    {
        return 0;
    }
    WriteStreamU32(stream, mPath);
    WriteStreamF32(stream, mValue);
    return 1;
}

void ModelState::CopyTransforms(Span<MemberTransform> &rest) const
{
    CopyTransform(mTransform, mPath, rest);
}

bool ModelState::TakeBodyTransform(const PhysicsComponent &body)
{
    const bool isNew = !mTransform;
    mTransform = mTransform ? mTransform : new (std::nothrow) BodyStateRecord;
    if (mTransform)
    {
        *mTransform = body.FillBodyStateRecord();
    }
    return isNew && mTransform;
}

void ModelState::ClampPosition(const Bounds &box)
{
    ClampToBox(mTransform, box);
}

void ModelState::DropTransform()
{
    delete mTransform;
    mTransform = nullptr;
}

const BodyStateRecord *ModelState::GetTransform() const
{
    return mTransform || !mOuter ? mTransform : mOuter->GetTransform();
}

bool ModelState::GetObjectBounds(Bounds &outBounds) const
{
    WorldObject *top = mOwner.FindClientContent();
    WorldObject *object = top && mPath != kNoPath ? top->FindByPath(AlignPath(mPath)) : nullptr;
    return object && object->GetBounds(outBounds);
}

/// Objects that are gone can't lie anywhere.
bool ModelState::SetIdList(const StateWords &words)
{
    if (words.IsOff())
    {
        DropTransform();
    }
    return ObjectState::SetIdList(words);
}

void ModelState::Save(Stream &stream) const
{
    const bool hasValue = GetTemplate().KeepsValue() && mValue != 0;
    if (!mTransform && !hasValue)
    {
        return;
    }
    const u32 start = BeginRecord(stream, u16((mTransform ? 1 : 0) | (hasValue ? 2 : 0)));
    if (mTransform)
    {
        WriteBodyState(*mTransform, stream);
    }
    if (hasValue)
    {
        WriteStreamF32(stream, mValue);
    }
    EndRecord(stream, start);
}

void ModelState::Load(Stream &stream, u32 layout, StateContext &context)
{
    if (layout > 3)
    {
        return;
    }
    if (layout == 0 || layout & 1)
    {
        ReadBodyState(mTransform, stream, layout != 0, context);
    }
    if (layout & 2)
    {
        mValue = ReadStreamF32(stream);
    }
}

// Health

ValueState::ValueState(ValueTemplate &objectTemplate, ObjectStateOwner &owner)
    : ObjectState(objectTemplate, owner), mValue(0)
{
    SetValue(objectTemplate.GetStartValue());
}

void ValueState::SetValue(f32 value)
{
    mValue = std::min(value > 0 ? value : 0, GetTemplate().GetMostValue());
}

void ValueState::Attach(ObjectState *outer, StateContext &context)
{
    ObjectState::Attach(outer, context);
    ++context.mValues;
    ++context.mHealthValues;
}

u32 ValueState::WriteValueChange(Stream &stream) const
{
    if (mValue == GetTemplate().GetStartValue())
    {
        return 0;
    }
    WriteStreamU32(stream, mPath);
    WriteStreamF32(stream, mValue);
    return 1;
}

void ValueState::Save(Stream &stream) const
{
    const u32 start = BeginRecord(stream, 0);
    WriteStreamF32(stream, mValue);
    EndRecord(stream, start);
}

void ValueState::Load(Stream &stream, u32 layout, StateContext &)
{
    if (layout == 0)
    {
        const f32 value = ReadStreamF32(stream);
        SetValue(stream.HasFailed() ? mValue : value);
    }
}

// Constraints

ConstraintState::ConstraintState(OneBodyConstraintTemplate &objectTemplate, ObjectStateOwner &owner)
    : ObjectState(objectTemplate, owner), mStrength(objectTemplate.mSettings.mStrength)
{
}

ConstraintState::~ConstraintState()
{
    mOwner.mConstraintStates.RemoveTreeMapEntry(mPath);
}

void ConstraintState::Attach(ObjectState *outer, StateContext &context)
{
    ObjectState::Attach(outer, context);
    ++context.mValues;
    mOwner.mConstraintStates.InsertTreeMapEntry(mPath, this);
}

void ConstraintState::Bind(const WorldObject &object)
{
    const auto &constraint = static_cast<const ConstraintObject &>(object);
    mStrength = constraint.GetStrength();
    const Joint *joint = constraint.GetJoint();
    mHasFrames = joint && joint->mKind == JointKind::TwoBody;
    for (u32 side = 0; mHasFrames && side < 2; ++side)
    {
        mFrames[side] = {joint->mSides[side].mAnchor,
                         QuaternionFromMatrix3(StoreMatrix3Transposed(joint->mSides[side].mFrame))};
    }
}

u32 ConstraintState::WriteValueChange(Stream &stream) const
{
    if (mStrength == static_cast<const OneBodyConstraintTemplate &>(mTemplate).mSettings.mStrength)
    {
        return 0;
    }
    WriteStreamU32(stream, mPath);
    WriteStreamF32(stream, mStrength);
    return 1;
}

void ConstraintState::Save(Stream &stream) const
{
    const bool hasTwo = GetType() == WorldObjectType::TwoBodyConstraint;
    const u32 start = BeginRecord(stream, hasTwo);
    WriteStreamF32(stream, mStrength);
    if (hasTwo)
    {
        WriteStreamU32(stream, mHasFrames);
        if (mHasFrames)
        {
            WriteRecord(stream, mFrames);
        }
    }
    EndRecord(stream, start);
}

void ConstraintState::Load(Stream &stream, u32 layout, StateContext &)
{
    if (layout > 1)
    {
        return;
    }
    const f32 strength = ReadStreamF32(stream);
    mStrength = stream.HasFailed() ? mStrength : strength;
    if (layout == 1 && ReadStreamU32(stream) & 1)
    {
        ReadRecord(stream, mFrames);
        mHasFrames = !stream.HasFailed();
    }
}

// Compounds

CompoundState::CompoundState(CompoundTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer)
    : ObjectState(objectTemplate, owner)
{
    mNesting = outer ? outer->mNesting + 1 : 0;
    const u32 count = mNesting < kDeepestNesting ? objectTemplate.mMembers.GetCount() : 0;
    for (u32 i = 0; i < count && mMembers.ReserveArray(count); ++i)
    {
        mMembers.AppendToArray(CreateObjectState(objectTemplate.mMembers[i], owner, this));
    }
}

CompoundState::~CompoundState()
{
    mOwner.mRuleStates.RemoveTreeMapEntry(mPath);
    for (ObjectState *member : mMembers)
    {
        delete member;
    }
    delete mRules;
    delete mTransform;
    delete mPose;
}

ValueState *CompoundState::FindValueMember() const
{
    const u32 index = GetTemplate().GetValueMember();
    ObjectState *member = index < mMembers.GetCount() ? mMembers[index] : nullptr;
    return member && member->GetType() == WorldObjectType::Value ? static_cast<ValueState *>(member) : nullptr;
}

f32 CompoundState::GetValuePercent() const
{
    const ValueState *value = FindValueMember();
    return value ? value->GetPercent() : 100;
}

bool CompoundState::StateChangesWithValue(f32 fromPercent, f32 toPercent) const
{
    return GetTemplate().StateChangesWithValue(mWords, fromPercent, toPercent);
}

void CompoundState::SetOwnIdList(const StateWords &words, u32 changedIds)
{
    mWords = words;
    mChangedIds = changedIds;
}

bool CompoundState::ApplyIdList()
{
    return SetIdList(mWords);
}

bool CompoundState::ResetIds()
{
    if (Has(LostBody))
    {
        return false;
    }
    mFlags |= LostBody;
    mChangedIds = 0;
    SetIdList({1, {kStateOff}});
    return true;
}

bool CompoundState::SetIdList(const StateWords &words)
{
    bool isChanged = TakeStateWords(mWords, words, mChangedIds);
    isChanged = ObjectState::SetIdList(mWords) || isChanged;
    const StateWords resolved = GetTemplate().ResolveWords(mWords, GetValuePercent());
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        isChanged = (mMembers[i] && mMembers[i]->SetIdList(GetTemplate().GetMemberWords(resolved, i))) || isChanged;
    }
    AggregateMasks();
    if (isChanged && mPath != kNoPath)
    {
        RegisterRules(true, true);
    }
    return isChanged;
}

void CompoundState::RegisterRules(bool outwards, bool toMembers)
{
    if (outwards && mOuter && mOuter->GetType() == WorldObjectType::Compound)
    {
        static_cast<CompoundState *>(mOuter)->RegisterRules(true, false);
    }
    const bool goesOn = toMembers && GetTemplate().mFlags & CompoundTemplate::RegistersMembers;
    for (ObjectState *member : mMembers)
    {
        if (goesOn && member && member->IsRulePart())
        {
            static_cast<CompoundState *>(member)->RegisterRules(false, false);
        }
    }
    if (mRules && mPath != kNoPath)
    {
        MarkEntityForRefresh(mOwnerEntity);
        mOwner.mRuleStates.InsertTreeMapEntry(mPath, this);
    }
}

void CompoundState::Attach(ObjectState *outer, StateContext &context)
{
    ObjectState::Attach(outer, context);
    const CompoundTemplate &compound = GetTemplate();
    SetFlag(HasTriggers, !compound.mTriggers.IsEmpty() || (outer && outer->Has(HasTriggers)));
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        if (mMembers[i])
        {
            mMembers[i]->mPath = GetMemberPath(mPath, i);
            mMembers[i]->Attach(this, context);
        }
    }
    if (!mRules && !compound.mRules.IsEmpty() && (mRules = new (std::nothrow) PartRules))
    {
        mRules->Create({compound.mRules.GetData(), compound.mRules.GetCount()}, RuleSide::Entity);
        RegisterRules(false, false);
    }
    AggregateMasks();
}

void CompoundState::AggregateMasks()
{
    mCapabilities = 3;
    mTypes = TypeBit(WorldObjectType::Compound);
    mFeatures = mRules ? u32(WorldObject::HasRules) : 0;
    for (const ObjectState *member : mMembers)
    {
        if (member)
        {
            mCapabilities |= member->mCapabilities;
            mTypes |= member->mTypes;
            mFeatures |= member->mFeatures;
        }
    }
}

/// Returns the size of the object's own record and of those of its members.
template <class Write>
static u32 WriteWithMembers(Span<ObjectState *const> members, u32 own, Write &&write)
{
    for (const ObjectState *member : members)
    {
        own += member ? write(*member) : 0;
    }
    return own;
}

u32 CompoundState::WriteTransform(Stream &stream) const
{
    if (mTransform)
    {
        WriteMemberTransform(*mTransform, mPath, stream);
    }
    return WriteWithMembers(
        GetMembers(), mTransform != nullptr, [&](const ObjectState &member) { return member.WriteTransform(stream); });
}

u32 CompoundState::WriteValueChange(Stream &stream) const
{
    return WriteWithMembers(
        GetMembers(), 0, [&](const ObjectState &member) { return member.WriteValueChange(stream); });
}

u32 CompoundState::WriteIdChange(Stream &stream) const
{
    const u32 own = ObjectState::WriteIdChange(stream);
    return WriteWithMembers(GetMembers(), own, [&](const ObjectState &member) { return member.WriteIdChange(stream); });
}

u32 CompoundState::WriteChangedIds(Stream &stream) const
{
    const bool hasOwn = mChangedIds & kOwnWords;
    if (hasOwn)
    {
        WriteStreamU32(stream, mPath);
        WriteStreamU32(stream, mChangedIds);
        for (u32 i = 0; i < StateWords::kMost; ++i)
        {
            const bool isOwn = i < mWords.mCount && mChangedIds & (1u << i | 1u << (i + 16));
            WriteStreamU32(stream, isOwn ? mWords.mWords[i] : 0);
        }
    }
    return WriteWithMembers(
        GetMembers(), hasOwn, [&](const ObjectState &member) { return member.WriteChangedIds(stream); });
}

/// Asks the visible object first, because only that knows where its main member was.
bool CompoundState::FindPose(Pose &outPose) const
{
    WorldObject *top = mOwner.FindClientContent();
    WorldObject *object = top && mPath != kNoPath ? top->FindByPath(AlignPath(mPath)) : nullptr;
    if (object && object->GetType() == WorldObjectType::Compound)
    {
        const auto &compound = static_cast<const CompoundObject &>(*object);
        const StoredPose *pose = compound.GetStoredPose();
        if (!pose || compound.HasMainMember() || !compound.Has(WorldObject::UsedPose))
        {
            return false;
        }
        outPose = {pose->mOrientation, pose->mRootPosition, pose->mPosition};
        return true;
    }
    if (mPose)
    {
        outPose = *mPose;
    }
    return mPose != nullptr;
}

u32 CompoundState::WritePose(Stream &stream) const
{
    Pose pose;
    const bool hasPose = FindPose(pose);
    if (hasPose)
    {
        WriteStreamU32(stream, mPath);
        WriteRecord(stream, pose);
    }
    return WriteWithMembers(GetMembers(), hasPose, [&](const ObjectState &member) { return member.WritePose(stream); });
}

void CompoundState::CopyTransforms(Span<MemberTransform> &rest) const
{
    CopyTransform(mTransform, mPath, rest);
    for (const ObjectState *member : mMembers)
    {
        if (member)
        {
            member->CopyTransforms(rest);
        }
    }
}

void CompoundState::ClampPosition(const Bounds &box)
{
    ClampToBox(mTransform, box);
    for (ObjectState *member : mMembers)
    {
        if (member)
        {
            member->ClampPosition(box);
        }
    }
}

void CompoundState::DropTransform()
{
    delete mTransform;
    mTransform = nullptr;
    for (ObjectState *member : mMembers)
    {
        if (member)
        {
            member->DropTransform();
        }
    }
}

const BodyStateRecord *CompoundState::GetTransform() const
{
    return mTransform || !mOuter ? mTransform : mOuter->GetTransform();
}

ObjectState *CompoundState::FindByPath(u32 path)
{
    if (path == 0 || path == kNoPath)
    {
        return path == 0 ? this : nullptr;
    }
    const u32 index = (path >> 24) - 1;
    return index < mMembers.GetCount() && mMembers[index] ? mMembers[index]->FindByPath(path << 8) : nullptr;
}

void CompoundState::Accept(StateVisitor &visitor, const ObjectFilter &filter)
{
    visitor.Visit(*this);
    for (u32 i = 0; !visitor.mIsDone && i < mMembers.GetCount(); ++i)
    {
        if (mMembers[i] && filter.Passes(*mMembers[i]))
        {
            mMembers[i]->Accept(visitor, filter);
        }
    }
}

namespace
{
enum CompoundPart : u32
{
    HasTransformPart = 1,
    HasWordsPart = 2,
    HasPosePart = 4,
};
}

void CompoundState::Save(Stream &stream) const
{
    for (const ObjectState *member : mMembers)
    {
        if (member)
        {
            member->Save(stream);
        }
    }
    Pose pose;
    const u32 parts = (mTransform ? u32(HasTransformPart) : 0) | (mChangedIds & kOwnWords ? u32(HasWordsPart) : 0) |
                      (FindPose(pose) ? u32(HasPosePart) : 0);
    if (parts == 0)
    {
        return;
    }
    const u32 start = BeginRecord(stream, 2);
    WriteStreamU32(stream, parts);
    if (mTransform)
    {
        WriteBodyState(*mTransform, stream);
    }
    if (parts & HasWordsPart)
    {
        WriteStreamU32(stream, mChangedIds);
        WriteRecord(stream, mWords);
    }
    if (parts & HasPosePart)
    {
        WriteRecord(stream, pose);
    }
    EndRecord(stream, start);
}

void CompoundState::Load(Stream &stream, u32 layout, StateContext &context)
{
    if (layout > 2)
    {
        return;
    }
    const u32 parts = layout == 2 ? ReadStreamU32(stream) : u32(HasTransformPart);
    if (parts & HasTransformPart)
    {
        ReadBodyState(mTransform, stream, layout != 0, context);
    }
    if (parts & HasWordsPart)
    {
        const u32 changedIds = ReadStreamU32(stream) | 1u << 31;
        StateWords words;
        ReadRecord(stream, words);
        if (!stream.HasFailed())
        {
            SetOwnIdList(words, changedIds);
            context.mChangedIds += (changedIds & kOwnWords) != 0;
        }
    }
    if (parts & HasPosePart)
    {
        Pose pose;
        ReadRecord(stream, pose);
        mPose = mPose || stream.HasFailed() ? mPose : new (std::nothrow) Pose;
        if (mPose && !stream.HasFailed())
        {
            *mPose = pose;
            ++context.mPoses;
        }
    }
}

CompoundState *FindCompoundState(ObjectState &state, u32 path)
{
    ObjectState *found = path != kNoPath ? state.FindByPath(AlignPath(path)) : nullptr;
    return found && found->GetType() == WorldObjectType::Compound ? static_cast<CompoundState *>(found) : nullptr;
}

// All of an object

void WriteObjectStates(const ObjectState *top, Stream &stream)
{
    WriteStreamU32(stream, top != nullptr);
    if (top)
    {
        top->Save(stream);
        WriteStreamU32(stream, kEndOfStates);
    }
}

void ReadObjectStates(ObjectState *top, Stream &stream, StateContext &context)
{
    const u32 layout = ReadStreamU32(stream);
    if (layout > 1)
    {
        return stream.Fail("states of an object are of a newer form");
    }
    DynamicArray<u8> body;
    while (layout == 1 && !stream.HasFailed())
    {
        const u32 sizes = ReadStreamU32(stream);
        if (sizes == kEndOfStates || stream.HasFailed())
        {
            return;
        }
        const u32 path = ReadStreamU32(stream);
        const u32 templateId = ReadStreamU32(stream);
        const u32 type = ReadStreamU32(stream);
        const u32 size = CheckStreamCount(stream, sizes & 0xFFFF, 1);
        if (!body.ReserveArray(size))
        {
            return stream.Fail("no memory for the state of an object");
        }
        ReadStreamBytes(stream, size, body.GetData());
        ObjectState *state = top && path != kNoPath ? top->FindByPath(AlignPath(path)) : nullptr;
        if (state && !stream.HasFailed() && state->mTemplate.mId == templateId && u32(state->GetType()) == type)
        {
            MemoryStream record(body.GetData(), size);
            state->Load(record, sizes >> 16, context);
        }
    }
}
}
