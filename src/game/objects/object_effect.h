#pragma once

// Makes an object appear or disappear: burning up, dissolving, sinking. A blueprint sets the duration and the
// particles. While the effect is on, the object is hidden; during a fade it dissolves with a glowing rim.
//
//     PushDrawHook(effect);      // while IsEffectShowing
//     model.UpdateModelInstance();
//     PopDrawHook();

#include "core/maths/random.h"
#include "core/maths/vector.h"
#include "render/models/draw_list.h"
#include "render/models/skin_effects.h"

namespace Kovra
{
class ModelInstance;
class ModelParticles;

/// Settings from the blueprint.
struct ObjectEffectSettings
{
    enum class Kind : i32
    {
        Plain,
        Other,       // like Plain
        Plane,       // hides the part of the model below a plane
        ByParticles, // lasts as long as its particles
    };

    f32 mPasses = 1;
    f32 mDuration = 2.5f;      // seconds for half a fade
    f32 mFirstEmission = 0.5f; // particles are emitted between these fractions of a fade
    f32 mLastEmission = 0.75f;
    f32 mWobble = 0.05f; // how fast the holes move, in radians a second
    f32 mPlane[4] = {};  // a, b, c, d: hides points with a x + b y + c z < d
    Vector3 mRimColour = {2, 2, 2};
    Kind mKind = Kind::Plain;
    i32 mPriority = 0;          // effects of lower priority don't replace it
    bool mBeginsAtOnce = false; // starts fully on and fades out
};

class ObjectEffect final : public DrawHook, public SkinEffect
{
public:
    enum class State : i32
    {
        On,
        Off,
        FadingIn,
        FadingOut,
    };

    /// Returns null if there is no such blueprint, or if out of memory. The model must outlive the effect.
    static ObjectEffect *Create(NameHash blueprint, ModelInstance *model);
    ~ObjectEffect();
    ObjectEffect(const ObjectEffect &) = delete;
    ObjectEffect &operator=(const ObjectEffect &) = delete;

    NameHash GetBlueprint() const { return mBlueprint; }
    const ObjectEffectSettings &GetSettings() const { return mSettings; }
    State GetState() const { return mState; }
    /// Returns 0 when it is off and 1 when it is on.
    f32 GetFraction() const { return mFraction; }
    /// Returns the variation of the dissolve pattern, 0 to 7. It changes with each fade.
    i32 GetVariation() const { return mVariation; }

    // speed: 2 is twice as fast. emits: with particles. They do nothing if the effect is already there or on its way.
    void FadeEffectIn(f32 speed, bool emits);
    void FadeEffectOut(f32 speed, bool emits);
    /// Skips to the end of the running fade.
    void FinishEffectFade();
    void SetEffectState(State state);

    /// Each frame.
    void StepEffectEmitter(f32 seconds);
    bool IsEffectShowing() const;
    /// Returns the dissolve value for the model's material. Below 0 most of the model is visible.
    f32 ComputeEffectFadeValue() const;
    /// Returns true if the model has dissolved so far that it needn't be drawn.
    bool HidesModel() const { return IsEffectShowing() && ComputeEffectFadeValue() > kHidden; }

    bool TakeInstance(ModelInstance &instance) override;
    void OnOpaqueDrawn() override;
    void OnTranslucentDrawn() override;
    bool FillParams(SkinEffectParams &params) override;

private:
    static constexpr f32 kHidden = 0.5f; // above this fade value nothing is visible

    enum class Emission : u8
    {
        On,
        Paused,
        Stopped,
    };

    ObjectEffect(NameHash blueprint, ModelInstance *model, const ObjectEffectSettings &settings,
                 ModelParticles *particles);
    void PickVariation() { mVariation = RandomIntInRange(mRandom, 0, 7); }
    f32 GetFadeValue() const;
    void BeginFade(State state, f32 speed, bool emits);
    void SetEmission(Emission emission);
    void StepFade(f32 seconds);
    void StepPlane();

    const NameHash mBlueprint;
    ModelInstance *const mModel;
    bool mIsTaken = false; // its model is drawn in this frame
    const ObjectEffectSettings mSettings;
    State mState = State::Off;
    f32 mFraction = 0;
    f32 mSpeed = 1;
    RandomState mRandom; // separate: fades mustn't affect the game's random numbers
    i32 mVariation;
    bool mEmits = true;
    Emission mEmission = Emission::Stopped;
    ModelParticles *mParticles = nullptr;
};
}
