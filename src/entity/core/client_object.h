#pragma once

#include "core/maths/quaternion.h"
#include "entity/core/entity_object.h"

namespace Kovra
{
class TransformInterpolator;
struct Bounds;
template <class T>
class ClassInstanceTable;

/// The half of an entity that is seen and heard. Every machine has one, driven by the entity's messages.
class ClientObject : public EntityObject
{
public:
    ClientObject(u16 classId, EntityId id);
    ~ClientObject() override;

    void MarkForDestroy() override;
    bool HandleMessage(const EntityMessage &message) override;
    /// Rejoins the update list if Deactivate took the object off it.
    void Activate() override;
    void Deactivate() override;

    // Update runs each frame while the object is on this list. New objects aren't on it.
    void JoinClientUpdateList();
    void LeaveClientUpdateList();

protected:
    void SetUpdated(bool isUpdated) override { isUpdated ? JoinClientUpdateList() : LeaveClientUpdateList(); }

private:
    void NoteDestroyed(f32 time);

    bool mWasUpdated = false;
    bool mDestructionNoted = false;
};

/// A client object with a place in the world. It is shown unless there is a reason to hide it. An object that ray casts
/// can hit is also a CollidableObject (physics/collision/object_tree.h).
class PlacedClientObject : public ClientObject
{
public:
    PlacedClientObject(u16 classId, EntityId id);
    ~PlacedClientObject() override;

    void Activate() override;
    void Deactivate() override;
    bool GetPosition(Vector3 &outPosition) const override;

    // Position and orientation in this frame.
    virtual Vector3 GetPosition() const;
    virtual Matrix3 GetOrientation() const;
    /// In metres per second. Zero unless the object is interpolated.
    virtual Vector3 GetVelocity() const;
    virtual void SetTransform(const Vector3 &position, const Matrix3 &rotation);

    /// From now on SetTransform adds samples, and the object moves smoothly between them. Returns false if out of
    /// memory.
    bool StartInterpolation();
    void StopInterpolation();
    TransformInterpolator *GetInterpolator() const { return mInterpolator; }

    /// Reasons to hide the object. It is shown when there are none.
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

    // Called by the renderer.
    virtual void UpdatePose() = 0;
    /// Queues the object's models for drawing. Returns false if there is nothing to draw.
    virtual bool PrepareDraw() { return false; }
    virtual bool IsDrawn() const { return false; }
    virtual void RequestTextures() {}
    /// Leaves the box unchanged if there is nothing to see.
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

/// Returns null if there is no client object with this id, or if it has no position.
PlacedClientObject *FindPlacedObject(EntityId id);
/// Does nothing if there is no such object.
void PlaceObjectWithQuaternion(EntityId id, const Vector3 &position, const Quaternion &rotation);

/// Represents a player on this machine. Messages to players reach it by the player's id.
class PlayerObjectBase : public EntityObject
{
public:
    /// kNoEntity takes the next player id of this machine. `announce` tells the game's rules about the player.
    PlayerObjectBase(u16 classId, EntityId id, bool announce);
    ~PlayerObjectBase() override;
};

/// The players on this machine.
const ClassInstanceTable<PlayerObjectBase> &GetPlayerObjects();
}
