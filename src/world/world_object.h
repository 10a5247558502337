#pragma once

// What is seen and heard of an object: a model with its body, a sound, a light, or a compound of several. Its holder
// makes it, tells it its states, attaches it and puts it somewhere:
//
//     mObject = CreateWorldObject(mTemplate, mRecord, nullptr);
//     mRecord.mTop = mObject;
//     mObject->SetIdList(words);
//     mObject->Attach(nullptr, context);
//     mObject->SetTransform(position, orientation);
//     ...
//     DestroyWorldObject(mObject);
//
// After a change of states it is attached again: members may have come, and have no path yet.

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"
#include "world/object_template.h"

#include <type_traits>

namespace Kovra
{
class CompoundObject;
class ModelInstance;
class ModelObject;
class PartRules;
class PhysicsComponent;
struct RayHit;
struct RayQuery;

/// Steps of 8 bits, each the number of a member of a compound, from 1 on. 0 is the top object.
inline constexpr u32 kNoPath = ~0u;
inline constexpr u32 kDeepestPath = 0xFFFFFF; // whose members still have paths

/// Moves the first step of a path to its top byte. 0 stays.
constexpr u32 AlignPath(u32 path)
{
    while (path != 0 && path <= kDeepestPath)
    {
        path <<= 8;
    }
    return path;
}

constexpr u32 GetMemberPath(u32 path, u32 member)
{
    return path <= kDeepestPath && member < 255 ? (path << 8) + member + 1 : kNoPath;
}

/// Names an object across frames.
struct ObjectReference
{
    u32 mContainer = ~0u;
    u32 mPath = 0;

    bool operator==(const ObjectReference &) const = default;
};

/// Grants parts the right to move by themselves.
class PhysicsBlockAssigner
{
public:
    /// key: of the part that the body belongs to.
    virtual bool AssignBlock(PhysicsComponent &body, u32 key, u32 path, bool wantsBlock, bool comesFirst) = 0;

protected:
    ~PhysicsBlockAssigner() = default;
};

/// What objects tell those who attach them.
struct AttachContext
{
    u32 mDrawnModels = 0; // that also throw shadows
    u32 mBodies = 0;
    u32 mBlockRequests = 0;
    u32 mRayModels = 0; // that their owner must answer rays for
    u32 mValues = 0;
    PhysicsBlockAssigner *mAssigner = nullptr; // null: all may, as in this game
    EntityId mOwner = kNoEntity;
};

/// Which members a walk goes into. The default takes all.
struct ObjectFilter
{
    enum Flag : u32
    {
        ByFeatures = 1,
        ByTypes = 2,
    };

    /// An object or a state.
    template <class Object>
    bool Passes(const Object &object) const
    {
        return !(object.mCapabilities & mFlags & ByFeatures && !(object.mFeatures & mFeatures)) &&
               !(object.mCapabilities & mFlags & ByTypes && !(object.mTypes & mTypes));
    }

    u32 mFeatures = 0;
    u32 mTypes = 0; // TypeBit
    u32 mFlags = 0;
};

class ObjectVisitor
{
public:
    virtual void Visit(WorldObject &object) = 0;

    bool mIsDone = false;

protected:
    ~ObjectVisitor() = default;
};

/// What a colour curve makes of lights.
struct ColourModulation
{
    f32 mIntensity = 1;
    f32 mRed = 1, mGreen = 1, mBlue = 1;
    f32 mAlpha = 1; // or size
};

class WorldObject
{
public:
    enum Flag : u32
    {
        Carried = 0x1,   // goes where its holder has it, and not by itself
        BodyMoves = 0x2, // the object follows its body
        Shown = 0x4,
        IsModulated = 0x8,
        LeadsPlaces = 0x10,
        Hidden = 0x20, // switched off
        GivesPlaces = 0x40,
        LostBody = 0x80,
        Attached = 0x100,
        Placed = 0x200,

        // Of one kind each.
        HasPhysicsBlock = 0x10000, // models
        IsPlacedOnce = 0x10000,    // aliases
        HasToggle = 0x10000,       // compounds
        Inactive = 0x20000,        // models: the body takes no part
        HasPose = 0x20000,         // compounds
        HeldByBlock = 0x40000,     // models
        UsedPose = 0x40000,        // compounds
        StaysAsleep = 0x80000,     // models
        HasTriggers = 0x80000,     // compounds
    };
    enum Feature : u32
    {
        HasRules = 1,
        IsDrawn = 2,
    };

    WorldObject(ObjectTemplate &objectTemplate, ContainerRecord &record);
    /// Through DestroyWorldObject only.
    virtual ~WorldObject();
    WorldObject(const WorldObject &) = delete;
    WorldObject &operator=(const WorldObject &) = delete;

    WorldObjectType GetType() const { return mTemplate.mType; }
    bool Has(u32 flags) const { return mFlags & flags; }
    void SetFlag(u32 flag, bool isSet) { mFlags = isSet ? mFlags | flag : mFlags & ~flag; }
    ObjectReference GetReference() const;

    /// True: something changed, and it must be attached anew.
    virtual bool SetIdList(const StateWords &) { return false; }

    // Where it is. MoveTo and SetTransform are for its holder; SetTransformEx also for what moves by itself.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation);
    virtual void MoveTo(const Vector3 &position, const Matrix3 &orientation);
    virtual void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter);
    virtual void SyncFromBody() {}

    // Whether it is there. Hiding switches it off, not showing it only makes it dark and quiet.
    virtual void SetShown(bool isShown) { SetFlag(Shown, isShown); }
    void SetHidden(bool isHidden);
    virtual void OnHidden() {}
    virtual void OnShownAgain();

    // What the renderer wants.
    /// Draws it, if it is in view. drawFlags: of ModelInstance.
    virtual void UpdatePose(u32 /*drawFlags*/, const ObjectFilter &) {}
    virtual void VisitModel(void (*)(ModelInstance &model, void *argument), void *) {}
    virtual bool GetBoundingSphere(f32 &, Vector3 &) { return false; }
    virtual bool GetBounds(Bounds &) { return false; }
    virtual void RefreshBounds() {}
    virtual bool BoundsMayChange() const { return false; }
    /// Enters a nearer hit, with its path as the part.
    virtual bool TestRay(const RayQuery &, RayHit &) { return false; }
    virtual ModelInstance *GetModel() { return nullptr; }
    virtual PhysicsComponent *GetBody() { return nullptr; }

    virtual void Attach(WorldObject *outer, AttachContext &context);
    /// The model that has such a locator. Null when there is none.
    virtual ModelObject *FindLocatorModel(NameHash) { return nullptr; }
    /// From now on it goes where its holder has it.
    virtual void MarkDirty() { mFlags |= Carried; }
    virtual void JoinUpdateList() {}
    virtual void Rebuild() {}

    /// False, and nothing changes: no colour curve runs.
    virtual bool UpdateModulation(ColourModulation &) { return false; }

    /// What an alias stands for. Null for compounds.
    virtual WorldObject *GetPrimary() { return this; }
    /// path: aligned.
    virtual WorldObject *FindByPath(u32 path) { return path == 0 ? this : nullptr; }
    virtual WorldObject *FindByTemplateId(u32 id) { return id == mTemplate.mId ? this : nullptr; }
    virtual WorldObject *FindByBodyId(i32) { return nullptr; }
    /// Itself, then what it holds and passes the filter, until the visitor is done.
    virtual void Accept(ObjectVisitor &visitor, const ObjectFilter &) { visitor.Visit(*this); }

    virtual void Update() {}
    virtual void HandleEvent(u32 /*event*/) {}
    /// Whether this event is something that happens once, and not again after a checkpoint.
    virtual bool GoesOffOnce(u32 /*event*/) const { return false; }
    virtual void SetValue(f32) {}
    /// Whether a compound's rules run for it.
    virtual bool IsRulePart() const { return false; }

    ObjectTemplate &mTemplate;
    ContainerRecord &mRecord;
    WorldObject *mOuter = nullptr; // that holds it
    u32 mFlags = Shown;
    u32 mPath = kNoPath;
    u32 mFeatures = 0;
    u32 mTypes; // TypeBit of itself and of what it holds
    u32 mCapabilities = 3;
    u8 mNesting = 0; // of compounds and aliases within others
    EntityId mOwnerEntity = kNoEntity;
    u32 mSeenFrame;
    u32 mMoveFrame = 0;
    Vector3 mPosition;
    Matrix3 mOrientation;

protected:
    /// For kinds that may start hidden, in their constructors.
    void StartHidden(bool isWanted);
    void TakeMasks(const WorldObject &inner);
    /// Of all that hold it, outwards.
    void RecomputeOuterBounds();
    bool IsInView();
};

/// Null is fine.
void DestroyWorldObject(WorldObject *object);

/// Nothing that a holder has to do about a place that stays.
bool IsSamePlace(const Vector3 &position, const Matrix3 &orientation, const Vector3 &otherPosition,
                 const Matrix3 &otherOrientation);

/// Calls call(object) for those of some types, in the order of members. types: TypeBit.
template <class Call>
void VisitObjectsOfTypes(WorldObject &top, u32 types, Call &&call)
{
    class Visitor final : public ObjectVisitor
    {
    public:
        Visitor(u32 types, std::remove_reference_t<Call> &call) : mTypes(types), mCall(call) {}

        void Visit(WorldObject &object) override
        {
            if (TypeBit(object.GetType()) & mTypes)
            {
                mCall(object);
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
