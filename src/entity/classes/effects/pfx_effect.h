#pragma once

// A particle effect placed in a level: a fire, a smoking chimney. To place one when building level data:
//
//     PfxEffect smoke(id);
//     smoke.mPlace.mPosition = {4, -2.5f, 10};
//     smoke.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
//     smoke.mPlace.mEffect = HashName("Smoke");
//     WriteEntityChunk(smoke, 0, file);

#include "core/maths/quaternion.h"
#include "core/maths/spline.h"
#include "effects/data/spawn_shape.h"
#include "effects/effect_types.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// Which effect, where, and how often.
struct PfxEffectSettings
{
    enum Flags : u32
    {
        Enabled = 0x1, // in old data only
        BeginsAnywhere = 0x2,
        IsFar = 0x4,
        IsBelowWater = 0x8,
        HasPath = 0x10,
    };

    NameHash mEffect = 0;
    Vector3 mPosition;
    u32 mPackedRotation = PackQuaternion32({});
    Vector3 mPlanePoint; // plane that the particles bounce off
    Vector3 mPlaneNormal;
    SpawnShape mShape; // Point: uses the effect's own shape
    // Range of the random delay in seconds before the effect restarts. If mMostDelay is 0, it plays once, unless the
    // effect itself is endless.
    f32 mLeastDelay = 0;
    f32 mMostDelay = 0;
    u32 mFlags = 0;
    Spline mPath;

    Matrix3 GetOrientation() const { return MatrixFromQuaternion(DecodeQuaternion32(mPackedRotation)); }
    void SetOrientation(const Matrix3 &value) { mPackedRotation = PackQuaternion32(QuaternionFromMatrix3(value)); }
};

void TransferFields(RecordFields &fields, const PfxEffectSettings &settings);

class PfxEffect : public BaseEntity
{
public:
    static constexpr u16 kClass = 33;

    explicit PfxEffect(EntityId id);

    bool GetPosition(Vector3 &outPosition) const override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    bool IsToldWhenInactive() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

    PfxEffectSettings mPlace;

private:
    f32 GetPartBehind() const;

    f32 mPartBehind = 0; // progress (0 to 1) when the state was saved, until a client half shows the effect
};

/// Shows the effect while it is active. Exists even while the entity is off, because each machine may switch it.
class PfxEffectClient : public ClientObject
{
public:
    explicit PfxEffectClient(EntityId id);
    ~PfxEffectClient() override;

    /// Returns the progress through one pass, from 0 to below 1. Returns 1 when the pass is over, and while the effect
    /// isn't shown.
    f32 GetProgress() const;

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Activate() override;
    void Deactivate() override;
    void MarkForDestroy() override;
    bool GetPosition(Vector3 &outPosition) const override;

private:
    friend void MovePfxEffect(EntityId, const Vector3 &, const Matrix3 &, bool);

    void Play();
    void Stop();

    PfxEffectSettings mPlace;
    EffectHandle mHandle = kNoEffect;
    f32 mStart = 0;        // progress at which the pass begins
    bool mWasOver = false; // it ended before this machine could show it
    f32 mNextTime = 0;     // time of the next restart in seconds of game time; 0: playing
};

/// Switches the effect on this machine only.
void SwitchPfxEffect(EntityId id, bool isOn);
/// Moves the effect on this machine only. carry: particles in flight move with it.
void MovePfxEffect(EntityId id, const Vector3 &position, const Matrix3 &orientation, bool carry);
}
