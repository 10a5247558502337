#pragma once

#include "game/objects/game_physical_object.h"

namespace Kovra
{
/// What goes off, once: by itself, or when somebody destroys it.
class ExplosiveObject : public GamePhysicalObject
{
public:
    ExplosiveObject(u16 classId, EntityId id);

    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    /// Nothing when it has gone off already. It is marked for destruction on return.
    void Detonate();

protected:
    struct Charge
    {
        NameHash mDamageType = 0;
        f32 mDamage = 0, mImpulse = 0;
        f32 mInnerRadius = 0, mOuterRadius = 0; // metres
    };
    virtual Charge GetCharge() const = 0;
    /// False: it only disappears.
    virtual bool CanExplode() const { return true; }
    /// Before the blast.
    virtual void OnDetonated() {}
    /// Tells the client halves, and lets it go.
    virtual void EndExploded();
    /// Who gets the credit: the player who has shot it, else its owner.
    EntityId FindInstigator() const;
    /// The character whose it is. Of a player who has died and come back: his new one.
    EntityId FindOwner() const;
    /// Remembers which player its owner belongs to, while that character is there.
    void NoteOwnerPlayer();

    bool mHasExploded = false;
    EntityId mOwnerPlayer = kNoEntity; // not saved
    EntityId mKiller = kNoEntity;      // who has destroyed it
    i32 mKillerShot = 0;
};
}
