#pragma once

// Simpler senses than those of perception_component.h, for minds that need no more: who hears only what is loud enough,
// who forgets after two seconds, who sees a part of a pyramid. Their owner sets from where they sense.
//
// No mind of the game has them yet. Main thread.

#include "ai/perception/perception_record.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
struct StimulusRecord;

struct LightPercept
{
    u32 mSerial = 0; // unlike that of any other one
    EntityId mEntity = kNoEntity;
    u32 mClass = 0;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    u32 mKind = 0;  // StimulusKind
    f32 mAge = 0;   // seconds
    u32 mExtra = 0; // of whoever told of it
    Vector3 mPosition;
    Vector3 mDirection; // from the eyes, of length 1
    f32 mDistance = 0;
    u32 mStimulusSerial = 0;
};

LightPercept ReadLightPercept(Stream &stream);
void WriteLightPercept(const LightPercept &percept, Stream &stream);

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

    // What all of them store. A newer version isn't read.
    void SavePercepts(Stream &stream) const;
    void LoadPercepts(Stream &stream, bool isOnePerEntity);

    DynamicArray<LightPercept> mPercepts;
};

/// Knows the noises of this moment, the newest first. A stimulus says itself how far it is heard.
class StimulusListener final : public LightSense
{
public:
    void Update();
    void Save(Stream &stream) const;
    void Load(Stream &stream);

    f32 mGainScale = 1;

private:
    bool IsOutOfHearing(const StimulusRecord &stimulus) const;
};

/// Knows whom it was told of, for two seconds.
class PerceptTableLite final : public LightSense
{
public:
    PerceptTableLite() { mGain = 0; } // until it is turned on

    void Update(f32 step);
    /// Its serial, origin and age are set here.
    void Consider(const LightPercept &percept);
    void Save(Stream &stream) const;
    void Load(Stream &stream);

    f32 mGainScale = 1;
};

/// Tells what is in view. What it knows comes from checkpoints alone.
class SightFrustum final : public LightSense
{
public:
    SightFrustum() { mGain = 0; }

    bool IsOutOfRange(f32 distance) const { return distance > mRange * mGain; }
    bool IsOutsideView(const Vector3 &direction) const;
    /// In the space of the view.
    bool IsInsideFrustum(const Vector3 &direction) const;
    void Save(Stream &stream) const;
    void Load(Stream &stream);

    f32 mSideTangent = 1, mDownTangent = 1, mUpTangent = 1;
    f32 mRange = 1; // metres
};
}
