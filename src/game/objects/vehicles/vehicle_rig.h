#pragma once

// What moves on a vehicle: wheels, tracks, doors, guns. The client half has one, made for its model, and tells it each
// frame what has changed. Its parts are bones of the model, which a BoneModifier turns after the clips
// (wheeled_rig.cpp); it also shows exhaust, dust and splashes.
//
// A new kind of rig derives from this one or, with four wheels, from WheeledRig:
//   - the data's four wheel bones say where it stands on the ground: for tracks, the ends of what touches that;
//   - it asks its owner in Update for speed, turn and aim, and moves its bones there.

#include "core/maths/vector.h"
#include "effects/effect_types.h"
#include "game/objects/vehicles/vehicle_springs.h"

namespace Kovra
{
class InstanceAttachment;
class ModelInstance;
class VehicleClient;

class VehicleRig
{
public:
    explicit VehicleRig(VehicleClient &owner);
    virtual ~VehicleRig();
    VehicleRig(const VehicleRig &) = delete;
    VehicleRig &operator=(const VehicleRig &) = delete;

    virtual void Update(f32 time);
    /// 0 and 1: the front ones, left and right. 2 and 3: those behind. isNews: it swings open now, else it already has.
    virtual void OpenDoor(u32 /*door*/, bool /*isNews*/) {}

protected:
    VehicleClient &mOwner;
    ModelInstance &mModel;

private:
    /// Behind a wheel, while it rolls.
    struct Trail
    {
        EffectHandle mHandle = kNoEffect;
        NameHash mEffect = 0;
    };
    void HangParts();
    void UpdateExhaust();
    void UpdateTrail(u32 wheel);

    static constexpr u32 kMostParts = 4;
    InstanceAttachment *mParts[kMostParts] = {}; // turret, drums: models of their own that hang on it

    EffectHandle mExhaust = kNoEffect;
    bool mIsRunning = false; // its engine
    Trail mTrails[VehicleSprings::kWheels];
};
}
