#pragma once

// The moving parts of a vehicle: wheels, tracks, doors, guns. The client half creates one for its model and updates it
// each frame. The parts are bones of the model, which a BoneModifier turns after the clips (wheeled_rig.cpp). The rig
// also shows exhaust, dust and splashes.
//
// A new kind of rig derives from this one or, with four wheels, from WheeledRig:
//   - the data's four wheel bones define where it stands on the ground; for tracks, use the ends of the contact area;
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
    /// Doors 0 and 1: front left and right. 2 and 3: rear. isNews: it swings open now; otherwise it is already open.
    virtual void OpenDoor(u32 /*door*/, bool /*isNews*/) {}

protected:
    VehicleClient &mOwner;
    ModelInstance &mModel;

private:
    /// Effect behind a wheel while it rolls.
    struct Trail
    {
        EffectHandle mHandle = kNoEffect;
        NameHash mEffect = 0;
    };
    void HangParts();
    void UpdateExhausts();
    void UpdateTrail(u32 wheel);

    static constexpr u32 kMostParts = 4;
    InstanceAttachment *mParts[kMostParts] = {}; // separate models attached to it: turret, hatch, weak parts

    EffectHandle mExhausts[2] = {kNoEffect, kNoEffect};
    bool mIsRunning = false; // its engine
    Trail mTrails[VehicleSprings::kWheels];
};
}
