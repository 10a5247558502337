#pragma once

// Simpler senses than those of perception_component.h: hearing that needs a certain loudness, reports that are
// forgotten after two seconds, and sight within a frustum. Their owner sets the position from which they sense.
//
// No AI of the game uses them yet. Main thread.

#include "ai/perception/perception_record.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
struct StimulusRecord;

struct LightPercept
{
    u32 mSerial = 0; // unique
    EntityId mEntity = kNoEntity;
    u32 mClass = 0;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    u32 mKind = 0;  // StimulusKind
    f32 mAge = 0;   // seconds
    u32 mExtra = 0; // set by the reporter
    Vector3 mPosition;
    Vector3 mDirection; // from the eyes, unit vector
    f32 mDistance = 0;
    u32 mStimulusSerial = 0;
};

void TransferFields(RecordFields &fields, const LightPercept &percept);

class LightSense
{
public:
    const DynamicArray<LightPercept> &GetPercepts() const { return mPercepts; }
    LightPercept *FindPercept(EntityId entity);

    Vector3 mEye;
    Vector3 mLook{0, 0, 1};
    f32 mGain = 1;

protected:
    ~LightSense() = default;

    void TransferPercepts(RecordFields &fields, bool isOnePerEntity) const;

    DynamicArray<LightPercept> mPercepts;
};

/// Lists the noises of this moment, newest first. Each stimulus determines how far it can be heard.
class StimulusListener final : public LightSense
{
public:
    void Update();
    void TransferFields(RecordFields &fields) const;

    f32 mGainScale = 1;

private:
    bool IsOutOfHearing(const StimulusRecord &stimulus) const;
};

/// Remembers reported entities for two seconds.
class PerceptTableLite final : public LightSense
{
public:
    PerceptTableLite() { mGain = 0; } // until it is turned on

    void Update(f32 step);
    /// Records a report. Sets its serial, origin and age.
    void Consider(const LightPercept &percept);
    void TransferFields(RecordFields &fields) const;

    f32 mGainScale = 1;
};

/// Tests what is in view. Its percepts come from checkpoints alone.
class SightFrustum final : public LightSense
{
public:
    SightFrustum() { mGain = 0; }

    bool IsOutOfRange(f32 distance) const { return distance > mRange * mGain; }
    bool IsOutsideView(const Vector3 &direction) const;
    /// direction: in view space.
    bool IsInsideFrustum(const Vector3 &direction) const;
    void TransferFields(RecordFields &fields) const;

    f32 mSideTangent = 1, mDownTangent = 1, mUpTangent = 1;
    f32 mRange = 1; // metres
};
}
