#pragma once

// An object's state on the host: which of its members exist, their health, and where they are. Containers keep one for
// each object; it is saved with them, and sent to joining players.

#include "core/containers/tree_map.h"
#include "physics/physics_component.h"
#include "world/object_templates.h"
#include "world/world_object.h"

namespace Kovra
{
class CompoundState;

/// Owner of an object's state.
class ObjectStateOwner
{
public:
    virtual EntityId GetOwnerId() const = 0;
    /// Returns false if nothing can be blocked yet.
    virtual bool UpdateMemberWaypointBlocks(u32 /*path*/, const ObjectTemplate &, bool /*isBlocked*/) { return false; }
    /// Returns the object that its client half shows on this machine, or null if there is none.
    virtual WorldObject *FindClientContent() const { return nullptr; }

    TreeMap<CompoundState *> mRuleStates;     // compounds whose rules may run, by path
    TreeMap<ObjectState *> mConstraintStates; // by path
    u32 mStateCount = 0;                      // existing states; they count themselves

protected:
    ~ObjectStateOwner() = default;
};

/// Counters that states fill while they are attached and read.
struct StateContext
{
    u32 mValues = 0;       // members with a value that may be sent
    u32 mHealthValues = 0; // of these, the health values
    u32 mTransforms = 0;   // read
    u32 mChangedIds = 0;   // read
    u32 mPoses = 0;        // read
    EntityId mOwner = kNoEntity;
};

/// Position and orientation of a member, in the layout of messages.
struct MemberTransform
{
    Vector3 mPosition;
    Quaternion mOrientation;
    u32 mPath = kNoPath;
};
static_assert(sizeof(MemberTransform) == 32);

class StateVisitor
{
public:
    virtual void Visit(ObjectState &state) = 0;

    bool mIsDone = false;

protected:
    ~StateVisitor() = default;
};

class ObjectState
{
public:
    enum Flag : u32
    {
        IsOff = 1,
        LostBody = 2, // its words were reset
        BlocksWays = 4,
        HasTriggers = 0x80000,
    };

    ObjectState(ObjectTemplate &objectTemplate, ObjectStateOwner &owner);
    /// Unblocks the paths that it blocks.
    virtual ~ObjectState();
    ObjectState(const ObjectState &) = delete;
    ObjectState &operator=(const ObjectState &) = delete;

    WorldObjectType GetType() const { return mTemplate.mType; }
    bool Has(u32 flags) const { return mFlags & flags; }
    void SetFlag(u32 flag, bool isSet) { mFlags = isSet ? mFlags | flag : mFlags & ~flag; }

    virtual void Attach(ObjectState *outer, StateContext &context);

    // Changes for joining players. Each returns the number of records written; those of a compound come after its
    // members'.
    virtual u32 WriteTransform(Stream &) const { return 0; }
    virtual u32 WriteValueChange(Stream &) const { return 0; }
    virtual u32 WriteIdChange(Stream &stream) const; // members that have lost their body
    virtual u32 WriteChangedIds(Stream &) const { return 0; }
    virtual u32 WritePose(Stream &) const { return 0; }
    /// Fills the front of the span and shrinks it to the rest.
    virtual void CopyTransforms(Span<MemberTransform> &) const {}

    // Its transform, if it has moved.
    /// Returns true if it had no transform of its own before.
    virtual bool TakeBodyTransform(const PhysicsComponent &) { return false; }
    virtual void ClampPosition(const Bounds &) {}
    virtual void DropTransform() {}
    /// Returns its own transform, else that of the compound around it, or null if there is none.
    virtual const BodyStateRecord *GetTransform() const { return nullptr; }
    virtual bool GetObjectBounds(Bounds &) const { return false; }

    /// path: aligned.
    virtual ObjectState *FindByPath(u32 path) { return path == 0 ? this : nullptr; }
    /// Visits itself, then the members that pass the filter.
    virtual void Accept(StateVisitor &visitor, const ObjectFilter &) { visitor.Visit(*this); }

    /// Switches it off permanently, as an object that has lost its body. Returns false if that was done before.
    virtual bool ResetIds();
    /// Returns true if anything changed.
    virtual bool SetIdList(const StateWords &words);
    virtual StateWords GetIdList() const { return {1, {Has(IsOff) ? kStateOff : kStateOn}}; }
    virtual bool IsRulePart() const { return false; }

    /// Writes the records of itself and its members: a header with path, template and type, then the body.
    virtual void Save(Stream &) const {}
    /// Reads the body of a record.
    virtual void Load(Stream &, u32 /*layout*/, StateContext &) {}

    // While it blocks, the AI's paths through it are closed.
    bool MayBlockWaypoints() const;
    void SetWaypointBlocking(bool isBlocked);
    /// Call it after the object has moved.
    void ReapplyWaypointBlocking(bool isBlocked);

    ObjectTemplate &mTemplate;
    ObjectStateOwner &mOwner;
    ObjectState *mOuter = nullptr;
    u32 mFlags = 0;
    u32 mPath = kNoPath; // that of the world object
    u32 mFeatures = 0;
    u32 mTypes;
    u32 mCapabilities = 3;
    u8 mNesting = 0; // of compounds within compounds
    EntityId mOwnerEntity = kNoEntity;
    f32 mStartTime; // when it was last switched on; scaled time

protected:
    /// Writes a header with room for the size, which EndRecord fills in. Returns the position of the record.
    u32 BeginRecord(Stream &stream, u16 layout) const;
    static void EndRecord(Stream &stream, u32 start);
};

class ModelState final : public ObjectState
{
public:
    ModelState(ModelTemplate &objectTemplate, ObjectStateOwner &owner) : ObjectState(objectTemplate, owner) {}
    ~ModelState() override { delete mTransform; }

    const ModelTemplate &GetTemplate() const { return static_cast<const ModelTemplate &>(mTemplate); }

    void Attach(ObjectState *outer, StateContext &context) override;
    u32 WriteTransform(Stream &stream) const override;
    u32 WriteValueChange(Stream &stream) const override;
    void CopyTransforms(Span<MemberTransform> &rest) const override;
    bool TakeBodyTransform(const PhysicsComponent &body) override;
    void ClampPosition(const Bounds &box) override;
    void DropTransform() override;
    const BodyStateRecord *GetTransform() const override;
    bool GetObjectBounds(Bounds &outBounds) const override;
    bool SetIdList(const StateWords &words) override;
    void Save(Stream &stream) const override;
    void Load(Stream &stream, u32 layout, StateContext &context) override;

    f32 mValue = 0; // where its clip is

private:
    BodyStateRecord *mTransform = nullptr;
};

/// Health of an object.
class ValueState final : public ObjectState
{
public:
    ValueState(ValueTemplate &objectTemplate, ObjectStateOwner &owner);

    const ValueTemplate &GetTemplate() const { return static_cast<const ValueTemplate &>(mTemplate); }
    f32 GetValue() const { return mValue; }
    f32 GetPercent() const { return GetTemplate().GetPercent(mValue); }
    /// Clamps the value between 0 and the template's maximum.
    void SetValue(f32 value);

    void Attach(ObjectState *outer, StateContext &context) override;
    u32 WriteValueChange(Stream &stream) const override;
    void Save(Stream &stream) const override;
    void Load(Stream &stream, u32 layout, StateContext &context) override;

private:
    f32 mValue;
};

class CompoundState final : public ObjectState
{
public:
    CompoundState(CompoundTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer);
    ~CompoundState() override;

    const CompoundTemplate &GetTemplate() const { return static_cast<const CompoundTemplate &>(mTemplate); }
    /// Returns the members' states. Some may be null: not every member has one.
    Span<ObjectState *const> GetMembers() const { return mMembers; }
    PartRules *GetRules() const { return mRules; }
    ValueState *FindValueMember() const;
    f32 GetValuePercent() const;
    bool StateChangesWithValue(f32 fromPercent, f32 toPercent) const;

    u32 GetChangedIds() const { return mChangedIds; }
    void SetOwnIdList(const StateWords &words, u32 changedIds);
    /// Reapplies the words after its value or its own words have changed.
    bool ApplyIdList();

    void Attach(ObjectState *outer, StateContext &context) override;
    u32 WriteTransform(Stream &stream) const override;
    u32 WriteValueChange(Stream &stream) const override;
    u32 WriteIdChange(Stream &stream) const override;
    u32 WriteChangedIds(Stream &stream) const override;
    u32 WritePose(Stream &stream) const override;
    void CopyTransforms(Span<MemberTransform> &rest) const override;
    void ClampPosition(const Bounds &box) override;
    void DropTransform() override;
    const BodyStateRecord *GetTransform() const override;
    ObjectState *FindByPath(u32 path) override;
    void Accept(StateVisitor &visitor, const ObjectFilter &filter) override;
    bool ResetIds() override;
    bool SetIdList(const StateWords &words) override;
    StateWords GetIdList() const override { return mWords; }
    bool IsRulePart() const override { return GetTemplate().mFlags & CompoundTemplate::IsRulePart; }
    void Save(Stream &stream) const override;
    void Load(Stream &stream, u32 layout, StateContext &context) override;

private:
    struct Pose
    {
        void TransferFields(RecordFields &fields) const { fields(mOrientation, mRootPosition, mPosition); }

        Quaternion mOrientation;
        Vector3 mRootPosition, mPosition;
    };

    bool FindPose(Pose &outPose) const;
    void AggregateMasks();
    void RegisterRules(bool outwards, bool toMembers);

    DynamicArray<ObjectState *> mMembers;
    StateWords mWords;
    u32 mChangedIds = 0;
    PartRules *mRules = nullptr;
    BodyStateRecord *mTransform = nullptr;
    Pose *mPose = nullptr; // as it was read
};

class ShapeVolumeState final : public ObjectState
{
public:
    ShapeVolumeState(ShapeVolumeTemplate &objectTemplate, ObjectStateOwner &owner) : ObjectState(objectTemplate, owner)
    {
        mFlags = IsOff;
    }
};

class ConstraintState final : public ObjectState
{
public:
    /// Where a body was held.
    struct Frame
    {
        void TransferFields(RecordFields &fields) const { fields(mPosition, mOrientation); }

        Vector3 mPosition;
        Quaternion mOrientation;
    };

    ConstraintState(OneBodyConstraintTemplate &objectTemplate, ObjectStateOwner &owner);
    ~ConstraintState() override;

    /// Copies the joint's state, with the places of both bodies if there are two. object: a ConstraintObject.
    void Bind(const WorldObject &object);
    f32 GetStrength() const { return mStrength; }

    void Attach(ObjectState *outer, StateContext &context) override;
    u32 WriteValueChange(Stream &stream) const override;
    void Save(Stream &stream) const override;
    void Load(Stream &stream, u32 layout, StateContext &context) override;

private:
    f32 mStrength; // left in its joint
    bool mHasFrames = false;
    Frame mFrames[2];
};

/// Returns null if there is no compound at this path, which needn't be aligned.
CompoundState *FindCompoundState(ObjectState &state, u32 path);
/// Reads what Save wrote, up to its end mark. Skips objects that have changed since or no longer exist.
void ReadObjectStates(ObjectState *top, Stream &stream, StateContext &context);
/// Writes the states with their end mark. Null: writes that there are none.
void WriteObjectStates(const ObjectState *top, Stream &stream);

/// Calls call(state) for states of some types, in the order of members. types: TypeBit.
template <class Call>
void VisitStatesOfTypes(ObjectState &top, u32 types, Call &&call)
{
    class Visitor final : public StateVisitor
    {
    public:
        Visitor(u32 types, std::remove_reference_t<Call> &call) : mTypes(types), mCall(call) {}

        void Visit(ObjectState &state) override
        {
            if (TypeBit(state.GetType()) & mTypes)
            {
                mCall(state);
            }
        }

    private:
        u32 mTypes;
        std::remove_reference_t<Call> &mCall;
    };
    Visitor visitor(types, call);
    top.Accept(visitor, {.mTypes = types, .mFlags = ObjectFilter::ByTypes});
}
}
