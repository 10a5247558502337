#pragma once

// A beam of light in hazy air: under a lamp, or through a window. To place one when building level data:
//
//     LightShaft beam(id);
//     beam.mShaft.mPosition = {4, -2.5f, 10};
//     beam.mShaft.mOrientation = MatrixFromDirection(kWorldDown);
//     WriteEntityChunk(beam, 0, file);
//
// A dynamic light may drive the beam, which then takes the light's position and colour and is switched on and off with
// it.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "render/glow/light_shafts.h"

namespace Kovra
{
struct LightShaftSettings
{
    /// One end of the cone.
    struct End
    {
        f32 mRadius = 1;
        f32 mDistance = 0; // along its axis
        Vector4 mColour{1, 1, 1, 1};
    };
    struct Picture
    {
        NameHash mName = 0; // HashNameNoExtension
        f32 mScale = 1;
        f32 mScrollRate = 0;
    };

    Vector3 mPosition;
    Matrix3 mOrientation;
    u32 mUnused = 0;
    End mEnds[2] = {{}, {2, 5, {0, 0, 0, 1}}};
    Picture mPictures[2];    // scale and scroll rate: around the cone, and along it
    f32 mFarFadeStart = 100; // metres from the camera
    f32 mFarFadeLength = 50;
    f32 mNearFadeStart = 0;
    f32 mNearFadeLength = 10;
    NameHash mGlow = 0;
    f32 mGlowSize = 3;
    f32 mGlowFacing = 0.6f;
    f32 mGlowScale = 2;
    Vector4 mGlowColour{1, 1, 1, 1};
};

class LightShaft : public BaseEntity
{
public:
    static constexpr u16 kClass = 75;

    explicit LightShaft(EntityId id);

    bool GetPosition(Vector3 &outPosition) const override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

    LightShaftSettings mShaft;
};

/// Exists while the entity is active.
class LightShaftClient : public ClientObject
{
public:
    explicit LightShaftClient(EntityId id);
    ~LightShaftClient() override;

    const LightShaftRecord *GetRecord() const { return mRecord; }

    /// Called when a light starts or stops driving the beam.
    void SetDriven(bool isDriven);
    bool IsDriven() const { return mIsDriven; }
    void FollowLight(const Vector3 &position, const Matrix3 &orientation, const Vector3 &colour, bool isLit);

    bool HandleMessage(const EntityMessage &message) override;
    void Activate() override { SyncObjectLight(); }
    void Deactivate() override { SyncObjectLight(); }
    void MarkForDestroy() override;
    bool GetPosition(Vector3 &outPosition) const override;

private:
    void SyncObjectLight();

    LightShaftSettings mSettings;
    LightShaftRecord *mRecord = nullptr;
    bool mIsDriven = false;
};

/// Returns null if there is none.
LightShaftClient *FindLightShaft(EntityId id);
}
