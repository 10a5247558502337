#include "game/objects/object_effect.h"

#include "core/maths/bounds.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "game/objects/model_particles.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
static constexpr NameHash kEffectCategory = 0xBE07CD4E;

static f32 AtLeastZero(f32 value)
{
    return value > 0 ? value : 0;
}

static f32 DrawBetween(const Blueprint *blueprint, NameHash low, NameHash high, f32 otherwise)
{
    return RandomFloatInRange(GetBlueprintFloat(blueprint, low, otherwise),
                              GetBlueprintFloat(blueprint, high, otherwise));
}

static ObjectEffectSettings ReadSettings(const Blueprint *blueprint)
{
    const i32 kind = GetBlueprintInteger(blueprint, 0x87AB6833, 0);
    return {.mPasses = AtLeastZero(GetBlueprintFloat(blueprint, 0x6DA94F71, 1)),
            .mDuration = AtLeastZero(GetBlueprintFloat(blueprint, 0x87AB2BC6, 2.5f)),
            .mFirstEmission = DrawBetween(blueprint, 0x9B852D1A, 0x9B852C2C, 0.5f),
            .mLastEmission = DrawBetween(blueprint, 0x43FD9213, 0x43FD9125, 0.75f),
            .mWobble = GetBlueprintFloat(blueprint, 0x64FA74AC, 0.05f),
            .mPlane = {GetBlueprintFloat(blueprint, 0xB5742483, 0),
                       GetBlueprintFloat(blueprint, 0xB5742484, 0),
                       GetBlueprintFloat(blueprint, 0xB5742485, 1),
                       GetBlueprintFloat(blueprint, 0xB3DC1065, 0)},
            .mRimColour = {GetBlueprintFloat(blueprint, 0x294C13A8, 2),
                           GetBlueprintFloat(blueprint, 0x0600C05A, 2),
                           GetBlueprintFloat(blueprint, 0x002F3823, 2)},
            .mKind = kind >= 0 && kind <= 3 ? ObjectEffectSettings::Kind(kind) : ObjectEffectSettings::Kind::Plain,
            .mPriority = GetBlueprintInteger(blueprint, 0xBA8879A4, 0),
            .mBeginsAtOnce = GetBlueprintBool(blueprint, 0x8F39BE3B, false)};
}

ObjectEffect *ObjectEffect::Create(NameHash blueprint, ModelInstance *model)
{
    const Blueprint *record = FindBlueprint(kEffectCategory, blueprint);
    if (!record)
    {
        return nullptr;
    }
    ModelParticles *particles = model ? ModelParticles::Create(*record, *model) : nullptr;
    auto *effect = new (std::nothrow) ObjectEffect(blueprint, model, ReadSettings(record), particles);
    if (!effect)
    {
        delete particles;
    }
    return effect;
}

ObjectEffect::ObjectEffect(NameHash blueprint, ModelInstance *model, const ObjectEffectSettings &settings,
                           ModelParticles *particles)
    : mBlueprint(blueprint), mModel(model), mSettings(settings), mRandom(GetThreadRandom()), mParticles(particles)
{
    PickVariation();
}

ObjectEffect::~ObjectEffect()
{
    ForgetSkinEffect(*this);
    delete mParticles;
}

void ObjectEffect::SetEmission(Emission emission)
{
    if (emission != mEmission && mParticles)
    {
        mParticles->SetEmitting(emission == Emission::On);
    }
    mEmission = emission;
}

void ObjectEffect::BeginFade(State state, f32 speed, bool emits)
{
    if (mState == State::On || mState == State::Off)
    {
        PickVariation();
    }
    SetEffectState(state);
    mSpeed = speed;
    mEmits = emits;
}

void ObjectEffect::FadeEffectIn(f32 speed, bool emits)
{
    if (mState == State::Off || mState == State::FadingOut)
    {
        BeginFade(State::FadingIn, speed, emits);
    }
}

void ObjectEffect::FadeEffectOut(f32 speed, bool emits)
{
    if (mState == State::On || mState == State::FadingIn)
    {
        BeginFade(State::FadingOut, speed, emits);
    }
}

void ObjectEffect::FinishEffectFade()
{
    if (mState == State::FadingIn || mState == State::FadingOut)
    {
        SetEffectState(mState == State::FadingIn ? State::On : State::Off);
    }
}

void ObjectEffect::SetEffectState(State state)
{
    const bool isNew = state != mState;
    mState = state;
    if (state == State::On || state == State::Off)
    {
        mFraction = state == State::On ? 1 : 0;
        SetEmission(Emission::Stopped);
    }
    else if (isNew && mSettings.mKind == ObjectEffectSettings::Kind::ByParticles)
    {
        SetEmission(state == State::FadingIn ? Emission::On : Emission::Paused);
    }
}

void ObjectEffect::StepFade(f32 seconds)
{
    const bool isIn = mState == State::FadingIn;
    const f32 step = mSettings.mDuration > 0 ? 0.5f / mSettings.mDuration * seconds * mSpeed : 1;
    mFraction += isIn ? step : -step;
    const f32 low = mSettings.mFirstEmission, high = mSettings.mLastEmission;
    if (!mEmits || (isIn ? mFraction > high : mFraction < low))
    {
        SetEmission(Emission::Paused);
    }
    else if (isIn ? mFraction > low : mFraction < high)
    {
        SetEmission(Emission::On);
    }
    if (isIn ? mFraction >= 1 : mFraction <= 0)
    {
        SetEffectState(isIn ? State::On : State::Off);
    }
}

/// Switches the effect on once the model is wholly below the plane, off once it is wholly above.
void ObjectEffect::StepPlane()
{
    Bounds box;
    mModel->GetModelBounds(box);
    const f32(&plane)[4] = mSettings.mPlane;
    u32 below = 0;
    for (u32 corner = 0; corner < 8; ++corner)
    {
        const f32 x = corner & 1 ? box.x.mMax : box.x.mMin;
        const f32 y = corner & 2 ? box.y.mMax : box.y.mMin;
        const f32 z = corner & 4 ? box.z.mMax : box.z.mMin;
        below += plane[0] * x + plane[1] * y + plane[2] * z < plane[3];
    }
    mState = State::FadingIn;
    mFraction = 0; // the plane alone decides what has vanished
    if (below == 0 || below == 8)
    {
        SetEffectState(below == 0 ? State::Off : State::On);
    }
}

void ObjectEffect::StepEffectEmitter(f32 seconds)
{
    if (!mModel)
    {
        return;
    }
    if (mParticles)
    {
        mParticles->FollowModel();
    }
    if (mSettings.mKind == ObjectEffectSettings::Kind::Plane)
    {
        StepPlane();
        return;
    }
    if (mSettings.mKind == ObjectEffectSettings::Kind::ByParticles)
    {
        if (mEmission == Emission::Stopped)
        {
            mState = State::Off;
        }
        return;
    }
    if (mState == State::FadingIn || mState == State::FadingOut)
    {
        StepFade(seconds);
    }
}

f32 ObjectEffect::GetFadeValue() const
{
    const f32 d = mFraction <= 0 ? -1 : mFraction >= 1 ? 1 : 2 * mFraction - 1;
    return (mSettings.mPasses + 1.0001f) * d;
}

bool ObjectEffect::IsEffectShowing() const
{
    return mSettings.mKind != ObjectEffectSettings::Kind::ByParticles && mState != State::Off;
}

f32 ObjectEffect::ComputeEffectFadeValue() const
{
    const f32 t = 2 * GetFadeValue() + 1;
    return (mSettings.mPasses + 1.0001f) * (t < -1 ? -1 : t > 1 ? 1 : t);
}

// Drawing

/// Takes over the model and all that is attached to it: the effect draws them itself.
bool ObjectEffect::TakeInstance(ModelInstance &)
{
    mIsTaken = true;
    return true;
}

void ObjectEffect::OnOpaqueDrawn()
{
    if (mIsTaken)
    {
        DrawSkinEffectEntity(*this, *mModel);
    }
}

void ObjectEffect::OnTranslucentDrawn()
{
    if (mIsTaken)
    {
        DrawSkinEffectEntity(*this, *mModel);
    }
    mIsTaken = false;
}

bool ObjectEffect::FillParams(SkinEffectParams &params)
{
    const f32 least = -(mSettings.mPasses + 1);
    params = MakeDissolvingParams((ComputeEffectFadeValue() - least) / (kHidden - least), mSettings.mRimColour);
    const f32 wobble = mSettings.mWobble * gFrameTimer.mScaledTime;
    params.mOffset.x = (mVariation & 1 ? 0.5f : 0) + std::sin(wobble);
    params.mOffset.y = (mVariation & 2 ? 0.5f : 0) + std::cos(1.53f * wobble);
    params.mOffset.z = (mVariation & 4 ? 0.5f : 0) + std::cos(1.17f * wobble);
    params.mTime = gFrameTimer.mScaledTime;
    if (mSettings.mKind == ObjectEffectSettings::Kind::Plane)
    {
        // Everything below the plane has vanished.
        const f32(&plane)[4] = mSettings.mPlane;
        const Matrix4 &world = mModel->GetModelBoneMatrices().mWorld;
        const auto along = [&](u32 row)
        { return world.m[row][0] * plane[0] + world.m[row][1] * plane[1] + world.m[row][2] * plane[2]; };
        params.mPlane = {-along(0), -along(1), -along(2), plane[3] - along(3)};
        params.mUsePlane = 1;
    }
    return true;
}
}
