#pragma once

#include "core/maths/quaternion.h"
#include "entity/core/entity_object.h"

namespace Kovra
{
class TransformInterpolator;
struct Bounds;
template <class T>
class ClassInstanceTable;

/// The half of an entity that is seen and heard. Every machine has one; messages of the entity drive it.
class ClientObject : public EntityObject
{
public:
    ClientObject(u16 classId, EntityId id);
    ~ClientObject() override;

    void MarkForDestroy() override;
    bool HandleMessage(const EntityMessage &message) override;
    /// Goes back among the updated ones if it was there.
    void Activate() override;
    void Deactivate() override;

    // Whether Update runs each frame. Not so at first.
    void JoinClientUpdateList();
    void LeaveClientUpdateList();

protected:
    void SetUpdated(bool isUpdated) override { isUpdated ? JoinClientUpdateList() : LeaveClientUpdateList(); }

private:
    void NoteDestroyed(f32 time);

    bool mWasUpdated = false;
    bool mDestructionNoted = false;
};

/// A client object with a place in the world. It is shown while it has no reason to be hidden. One that rays find is
/// also a CollidableObject (physics/collision/object_tree.h).
class PlacedClientObject : public ClientObject
{
public:
    PlacedClientObject(u16 classId, EntityId id);
    ~PlacedClientObject() override;

    void Activate() override;
    void Deactivate() override;
    bool GetPosition(Vector3 &outPosition) const override;

    // Where it is in this frame.
    virtual Vector3 GetPosition() const;
    virtual Matrix3 GetOrientation() const;
    /// Metres a second. Zero without interpolation.
    virtual Vector3 GetVelocity() const;
    virtual void SetTransform(const Vector3 &position, const Matrix3 &rotation);

    /// From now on the transforms that are set are samples, between which the object moves. False without memory.
    bool StartInterpolation();
    void StopInterpolation();
    TransformInterpolator *GetInterpolator() const { return mInterpolator; }

    /// Who hides the object. It is shown when nobody does.
    enum HiddenBy : u8
    {
        HiddenByItself = 1, // taken, found, faded out, or drawn by the HUD instead
        HiddenByHost = 2,   // its entity is hidden (PhysicalObject::Hidden, MessageId::Hide)
        HiddenByScene = 4,  // a cutscene, or whatever else owns it (MessageId::HideByOwner)
        HiddenWhileInactive = 8,
    };
    void SetHiddenBit0(bool isHiddenByItself) { SetHidden(HiddenByItself, isHiddenByItself); }
    void SetHiddenBit1(bool isHiddenByHost) { SetHidden(HiddenByHost, isHiddenByHost); }
    void SetHiddenBit2(bool isHiddenByScene) { SetHidden(HiddenByScene, isHiddenByScene); }
    bool IsHidden() const { return mHideBits != 0; }
    /// Returns a combination of HiddenBy.
    u8 GetHideBits() const { return mHideBits; }
    virtual void OnVisibilityChanged() {}

    // What the renderer asks for.
    virtual void UpdatePose() = 0;
    /// Queues the object's models for drawing. False: nothing is drawn.
    virtual bool PrepareDraw() { return false; }
    virtual bool IsDrawn() const { return false; }
    virtual void RequestTextures() {}
    /// Leaves the box as it is when there is nothing to see.
    virtual void GetBounds(Bounds &) const {}
    virtual void GetDrawBounds(Bounds &outBounds) const { GetBounds(outBounds); }

private:
    void SetHidden(u8 bit, bool hidden);
    void Refresh() const;
    void JoinShownList();
    void LeaveShownList();

    TransformInterpolator *mInterpolator = nullptr;
    mutable u32 mRefreshedFrame = ~0u;
    mutable Vector3 mPosition;
    mutable Matrix3 mRotation;
    mutable Vector3 mVelocity;
    u8 mHideBits = 0;
};

/// Null when there is no client object of this id, or it has no place.
PlacedClientObject *FindPlacedObject(EntityId id);
/// Does nothing when there is none.
void PlaceObjectWithQuaternion(EntityId id, const Vector3 &position, const Quaternion &rotation);

/// Stands for a player of this machine. Messages to players reach it by the player's id.
class PlayerObjectBase : public EntityObject
{
public:
    /// kNoEntity: the next id of this machine's players. `announce` tells the game's rules about it.
    PlayerObjectBase(u16 classId, EntityId id, bool announce);
    ~PlayerObjectBase() override;
};

/// Those of this machine.
const ClassInstanceTable<PlayerObjectBase> &GetPlayerObjects();
}
