#pragma once

// The visible and audible side of an object: a model with its body, a sound, a light, or a compound of several. Its
// holder creates it, sets its states, attaches it and places it:
//
//     mObject = CreateWorldObject(mTemplate, mRecord, nullptr);
//     mRecord.mTop = mObject;
//     mObject->SetIdList(words);
//     mObject->Attach(nullptr, context);
//     mObject->SetTransform(position, orientation);
//     ...
//     DestroyWorldObject(mObject);
//
// Attach it again after a change of states, since new members have no path yet.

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

/// A path has steps of 8 bits, each the number of a member of a compound, from 1 on. 0 is the top object.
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

/// Identifies an object across frames.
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

/// Counters that objects fill while they are attached.
struct AttachContext
{
    u32 mDrawnModels = 0; // that also cast shadows
    u32 mBodies = 0;
    u32 mBlockRequests = 0;
    u32 mRayModels = 0; // for which the owner must test rays
    u32 mValues = 0;
    PhysicsBlockAssigner *mAssigner = nullptr; // null: all may move, as in this game
    EntityId mOwner = kNoEntity;
};

/// Selects members to visit. The default selects all.
struct ObjectFilter
{
    enum Flag : u32
    {
        ByFeatures = 1,
        ByTypes = 2,
    };

    /// object: a WorldObject or an ObjectState.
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

/// Changes that a colour curve makes to lights.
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
        Carried = 0x1,   // moved by its holder, not by itself
        BodyMoves = 0x2, // the object follows its body
        Shown = 0x4,
        IsModulated = 0x8,
        LeadsPlaces = 0x10,
        Hidden = 0x20, // switched off
        GivesPlaces = 0x40,
        LostBody = 0x80,
        Attached = 0x100,
        Placed = 0x200,

        // These depend on the kind of object.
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
    /// Use DestroyWorldObject instead.
    virtual ~WorldObject();
    WorldObject(const WorldObject &) = delete;
    WorldObject &operator=(const WorldObject &) = delete;

    WorldObjectType GetType() const { return mTemplate.mType; }
    bool Has(u32 flags) const { return mFlags & flags; }
    void SetFlag(u32 flag, bool isSet) { mFlags = isSet ? mFlags | flag : mFlags & ~flag; }
    ObjectReference GetReference() const;

    /// Returns true if anything changed; then attach it again.
    virtual bool SetIdList(const StateWords &) { return false; }

    // Place. MoveTo and SetTransform are for its holder, SetTransformEx also for objects that move by themselves.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation);
    virtual void MoveTo(const Vector3 &position, const Matrix3 &orientation);
    virtual void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter);
    virtual void SyncFromBody() {}

    // Visibility. Hiding switches the object off; not showing it only makes it dark and quiet.
    virtual void SetShown(bool isShown) { SetFlag(Shown, isShown); }
    void SetHidden(bool isHidden);
    virtual void OnHidden() {}
    virtual void OnShownAgain();

    // For the renderer.
    /// Draws it, if it is in view. drawFlags: of ModelInstance.
    virtual void UpdatePose(u32 /*drawFlags*/, const ObjectFilter &) {}
    virtual void VisitModel(void (*)(ModelInstance &model, void *argument), void *) {}
    virtual bool GetBoundingSphere(f32 &, Vector3 &) { return false; }
    virtual bool GetBounds(Bounds &) { return false; }
    virtual void RefreshBounds() {}
    virtual bool BoundsMayChange() const { return false; }
    /// Stores a nearer hit, with its path as the part.
    virtual bool TestRay(const RayQuery &, RayHit &) { return false; }
    virtual ModelInstance *GetModel() { return nullptr; }
    virtual PhysicsComponent *GetBody() { return nullptr; }

    virtual void Attach(WorldObject *outer, AttachContext &context);
    /// Returns the model that has such a locator, or null if there is none.
    virtual ModelObject *FindLocatorModel(NameHash) { return nullptr; }
    /// From now on its holder moves it.
    virtual void MarkDirty() { mFlags |= Carried; }
    virtual void JoinUpdateList() {}
    virtual void Rebuild() {}

    /// Returns false and changes nothing if no colour curve runs.
    virtual bool UpdateModulation(ColourModulation &) { return false; }

    /// Returns the target of an alias, else the object itself. Null for compounds.
    virtual WorldObject *GetPrimary() { return this; }
    /// path: aligned.
    virtual WorldObject *FindByPath(u32 path) { return path == 0 ? this : nullptr; }
    virtual WorldObject *FindByTemplateId(u32 id) { return id == mTemplate.mId ? this : nullptr; }
    virtual WorldObject *FindByBodyId(i32) { return nullptr; }
    /// Visits itself, then the members that pass the filter, until the visitor is done.
    virtual void Accept(ObjectVisitor &visitor, const ObjectFilter &) { visitor.Visit(*this); }

    virtual void Update() {}
    virtual void HandleEvent(u32 /*event*/) {}
    /// Returns true if this event happens only once, and not again after a checkpoint.
    virtual bool GoesOffOnce(u32 /*event*/) const { return false; }
    virtual void SetValue(f32) {}
    /// Returns true if a compound's rules run for it.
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
    Vector3 mPosition;
    Matrix3 mOrientation;

protected:
    /// Call it in the constructors of kinds that may start hidden.
    void StartHidden(bool isWanted);
    void TakeMasks(const WorldObject &inner);
    /// Updates the bounds of all objects around it, outwards.
    void RecomputeOuterBounds();
    bool IsInView();
};

/// Accepts null.
void DestroyWorldObject(WorldObject *object);

/// Returns true if the place is the same, so that the holder has nothing to do.
bool IsSamePlace(const Vector3 &position, const Matrix3 &orientation, const Vector3 &otherPosition,
                 const Matrix3 &otherOrientation);

/// Calls call(object) for objects of some types, in the order of members. types: TypeBit.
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
