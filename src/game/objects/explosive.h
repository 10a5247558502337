#pragma once

#include "game/objects/game_physical_object.h"

namespace Kovra
{
/// An object that explodes once: by itself, or when it is destroyed.
class ExplosiveObject : public GamePhysicalObject
{
public:
    ExplosiveObject(u16 classId, EntityId id);

    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    /// Does nothing if it has already exploded. It is marked for destruction on return.
    void Detonate();

protected:
    struct Charge
    {
        NameHash mDamageType = 0;
        f32 mDamage = 0, mImpulse = 0;
        f32 mInnerRadius = 0, mOuterRadius = 0; // metres
    };
    virtual Charge GetCharge() const = 0;
    /// Returns false if it only disappears.
    virtual bool CanExplode() const { return true; }
    /// Called before the blast.
    virtual void OnDetonated() {}
    /// Tells the client halves and removes the object.
    virtual void EndExploded();
    /// Returns who gets the credit: the player who shot it, or else its owner.
    EntityId FindInstigator() const;
    /// Returns the character that owns it. If that player has respawned, returns his new character.
    EntityId FindOwner() const;
    /// Records the owner's player while the owner's character exists.
    void NoteOwnerPlayer();

    bool mHasExploded = false;
    EntityId mOwnerPlayer = kNoEntity; // not saved
    EntityId mKiller = kNoEntity;      // who destroyed it
    i32 mKillerShot = 0;
};
}
