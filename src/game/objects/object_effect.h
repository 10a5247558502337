#pragma once

// Lets an object appear and disappear: burning up, dissolving, sinking. A blueprint says how long it takes and which
// particles fly meanwhile. While the effect is on, the object isn't seen; on its way there it is eaten away, with a
// glowing rim.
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

/// What the blueprint says.
struct ObjectEffectSettings
{
    enum class Kind : i32
    {
        Plain,
        Other,       // plain too, with another look
        Plane,       // on where the model is below a plane
        ByParticles, // as long as there are some
    };

    f32 mPasses = 1;
    f32 mDuration = 2.5f;      // seconds; a whole fade takes twice that
    f32 mFirstEmission = 0.5f; // particles fly between these parts of a fade
    f32 mLastEmission = 0.75f;
    f32 mWobble = 0.05f; // how fast the holes wander, in radians a second
    f32 mPlane[4] = {};  // below it: x a + y b + z c < d
    Vector3 mRimColour = {2, 2, 2};
    Kind mKind = Kind::Plain;
    i32 mPriority = 0;          // a lower one doesn't replace it
    bool mBeginsAtOnce = false; // on at first, then off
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

    /// Null without such a blueprint, and without memory. The model outlives the effect.
    static ObjectEffect *Create(NameHash blueprint, ModelInstance *model);
    ~ObjectEffect();
    ObjectEffect(const ObjectEffect &) = delete;
    ObjectEffect &operator=(const ObjectEffect &) = delete;

    NameHash GetBlueprint() const { return mBlueprint; }
    const ObjectEffectSettings &GetSettings() const { return mSettings; }
    State GetState() const { return mState; }
    /// 0 when it is off, 1 when it is on.
    f32 GetFraction() const { return mFraction; }
    /// Where it begins to be eaten away: 0 to 7, another one for each fade.
    i32 GetVariation() const { return mVariation; }

    // speed: 2 is twice as fast. emits: with its particles. Nothing when it is there or on the way.
    void FadeEffectIn(f32 speed, bool emits);
    void FadeEffectOut(f32 speed, bool emits);
    /// To the end of the running fade.
    void FinishEffectFade();
    void SetEffectState(State state);

    /// Each frame.
    void StepEffectEmitter(f32 seconds);
    bool IsEffectShowing() const;
    /// For the material of the model; below 0 it is mostly there. towardsOn: as the fade in has it.
    f32 ComputeEffectFadeValue(bool towardsOn) const;
    /// So far gone that it needn't be drawn.
    bool HidesModel() const { return IsEffectShowing() && ComputeEffectFadeValue(false) > kHidden; }

    bool TakeInstance(ModelInstance &instance) override;
    void OnOpaqueDrawn() override;
    void OnTranslucentDrawn() override;
    bool FillParams(SkinEffectParams &params) override;

private:
    static constexpr f32 kHidden = 0.5f; // fade value from which nothing is left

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
    RandomState mRandom; // no game depends on how something fades
    i32 mVariation;
    bool mEmits = true;
    Emission mEmission = Emission::Stopped;
    ModelParticles *mParticles = nullptr;
};
}
