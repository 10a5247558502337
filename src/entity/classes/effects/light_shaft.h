#pragma once

// A beam of light in hazy air: under a lamp, or through a window. To place one where data is made:
//
//     LightShaft beam(id);
//     beam.mShaft.mPosition = {4, -2.5f, 10};
//     beam.mShaft.mOrientation = MatrixFromDirection(kWorldDown);
//     WriteEntityChunk(beam, 0, file);
//
// A dynamic light may drive it: then it is where the light is, in its colour, and goes on and off with it.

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
    Picture mPictures[2];    // their scale and rate: round the cone, and along it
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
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

    /// A light has it from now on, or no longer.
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

/// Null when there is none.
LightShaftClient *FindLightShaft(EntityId id);
}
