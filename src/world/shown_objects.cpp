#include "world/shown_objects.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "effects/effects.h"
#include "render/world/lamp_layers.h"
#include "resources/blueprints/blueprints.h"
#include "world/compound_object.h"
#include "world/container_record.h"
#include "world/object_events.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static constexpr f32 kSoundFade = 0.25f; // seconds
// Attributes of a sound's blueprint, in place of the template's event and flags.
static constexpr NameHash kEvent = 0xEBEBFAEB, kEnabled = 0x1718B968, kRestarts = 0x18437D78;
static constexpr NameHash kStartsHidden = 0x889EDA81, kAudibleWhileHidden = 0x4069DC77;

// Sounds

SoundObject::SoundObject(SoundTemplate &objectTemplate, ContainerRecord &record) : WorldObject(objectTemplate, record)
{
    StartHidden(GetSwitch(SoundTemplate::StartsHidden, kStartsHidden));
}

SoundObject::~SoundObject()
{
    StopSound(&mSound, kSoundFade);
}

bool SoundObject::GetSwitch(u32 flag, NameHash attribute) const
{
    return GetBlueprintBool(mTemplate.FindObjectBlueprint(), attribute, GetTemplate().mFlags & flag);
}

void SoundObject::Start()
{
    const NameHash event = GetBlueprintInt(mTemplate.FindObjectBlueprint(), kEvent, GetTemplate().mEvent);
    if (event)
    {
        PlaySound(
            {.mEvent = FindSoundEvent(event), .mOutHandle = &mSound, .mPosition = &mPosition, .mOwner = mOwnerEntity});
        AddToUpdateList(GetReference()); // to let go of it at its end
    }
}

void SoundObject::SetShown(bool isShown)
{
    SetFlag(Shown, isShown);
    if (!GetSwitch(SoundTemplate::Enabled, kEnabled))
    {
        return;
    }
    const bool isActive = isShown != GetSwitch(SoundTemplate::AudibleWhileHidden, kAudibleWhileHidden);
    if (!GetSwitch(SoundTemplate::Restarts, kRestarts))
    {
        if (!Has(Hidden))
        {
            SetSoundVolume(mSound, isActive ? 1 : 0);
        }
    }
    else if (!isActive)
    {
        StopSound(&mSound, kSoundFade);
        Start();
    }
}

void SoundObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    SetSoundPosition(mSound, position);
    WorldObject::SetTransform(position, orientation);
}

void SoundObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    SetSoundPosition(mSound, position);
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}

void SoundObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew && !Has(Hidden))
    {
        ScheduleObjectEvent(0, GetReference(), kStartEvent);
        AddToUpdateList(GetReference());
    }
}

/// Sounds that are switched off stop at once.
void SoundObject::OnHidden()
{
    StopSound(&mSound, kSoundFade);
}

void SoundObject::Update()
{
    if (mSound != kNoSound && !IsSoundPlaying(mSound))
    {
        ReleaseSound(&mSound);
        SetHidden(true);
        RemoveFromUpdateList(GetReference());
    }
}

/// Ignores the start event for sounds that restart by themselves, because they also start that way.
void SoundObject::HandleEvent(u32 event)
{
    const bool waits = GetSwitch(SoundTemplate::Enabled, kEnabled) && GetSwitch(SoundTemplate::Restarts, kRestarts);
    if (event == kStartEvent && !Has(Hidden) && !waits)
    {
        Start();
        SetShown(Has(Shown));
    }
}

// Particles

EffectObject::EffectObject(EffectObjectTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record)
{
    StartHidden(objectTemplate.mFlags & EffectObjectTemplate::StartsHidden);
}

/// If it is removed because its compound changes, existing particles may live out their lives.
EffectObject::~EffectObject()
{
    StopEffect(mEffect, !gWorldObjectSwitches.mIsUpdatingPlacement);
}

void EffectObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew)
    {
        ScheduleObjectEvent(GetTemplate().mStartDelay, GetReference(), kSpawnEvent);
    }
}

void EffectObject::HandleEvent(u32 event)
{
    if (event != kSpawnEvent)
    {
        return;
    }
    Spawn();
    const EffectObjectTemplate &effect = GetTemplate();
    if (effect.mMostDelay > 0)
    {
        ScheduleObjectEvent(RandomFloatInRange(effect.mLeastDelay, effect.mMostDelay), GetReference(), kSpawnEvent);
    }
}

void EffectObject::Spawn()
{
    StopEffect(std::exchange(mEffect, kNoEffect), true);
    const EffectObjectTemplate &effect = GetTemplate();
    if (Has(Hidden) || effect.mEffect == 0)
    {
        return;
    }
    const SpawnShape *shape = effect.mShape.mKind == SpawnShape::Kind::Point ? nullptr : &effect.mShape;
    mEffect = SpawnEffect(mPosition, mOrientation, effect.mEffect, kEffectInAllViews, mOwnerEntity, shape);
    if (effect.mMostDelay <= 0 && IsLastingEffectMissing(mEffect, effect.mEffect))
    {
        ScheduleObjectEvent(kEffectRetryTime, GetReference(), kSpawnEvent);
    }
    if (effect.mEffectFlags & EffectObjectTemplate::kHasPath)
    {
        SetEffectPath(mEffect, &effect.mPath);
    }
    if (!Has(Shown))
    {
        SetShown(false);
    }
}

/// Lets existing particles live out their lives.
void EffectObject::OnHidden()
{
    StopEffect(std::exchange(mEffect, kNoEffect), false);
}

void EffectObject::SetShown(bool isShown)
{
    SetFlag(Shown, isShown);
    if (GetTemplate().mFlags & EffectObjectTemplate::HidesWithObject)
    {
        SetEffectHidden(mEffect, !isShown);
    }
}

void EffectObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    SetTransformEx(position, orientation, false);
    WorldObject::SetTransform(position, orientation);
}

void EffectObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    if (mEffect != kNoEffect && !IsSamePlace(position, orientation, mPosition, mOrientation))
    {
        SetEffectTransform(mEffect, position, orientation);
    }
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}

// Lights

LightWorldObject::LightWorldObject(ObjectTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record)
{
}

LightWorldObject::~LightWorldObject()
{
    if (Has(Placed))
    {
        SetLampLit(mPosition, false);
    }
}

static LightDefinition DefineLight(const LightTemplate &lamp)
{
    LightDefinition light;
    light.mFlags |= (lamp.mFlags & LightTemplate::ClipBox ? u32(LightDefinition::ClipBox) : 0) |
                    (lamp.mFlags & LightTemplate::LimitCone ? u32(LightDefinition::LimitCone) : 0);
    light.mColour = lamp.mColour;
    light.mShape = {.mRadius = lamp.mRadius,
                    .mClipBox = lamp.mClipBox,
                    .mClipRotation = lamp.mClipRotation,
                    .mInnerLimit = lamp.mInnerLimit,
                    .mOuterLimit = lamp.mOuterLimit,
                    .mCubeTextures = {lamp.mCubeTextures[0], lamp.mCubeTextures[1]},
                    .mCubeLerpDistance = lamp.mCubeLerpDistance};
    light.mFalloffStart = lamp.mFalloffStart;
    light.mFalloffPower = lamp.mFalloffPower;
    light.mFadeStart = lamp.mFadeStart;
    light.mFadeLength = lamp.mFadeLength;
    light.mShadow = lamp.mShadow;
    return light;
}

static LightDefinition DefineLight(const ProjectorTemplate &projector)
{
    LightDefinition light;
    light.mKind = projector.mFlags & ProjectorTemplate::Spot ? LightKind::Spot : LightKind::Projector;
    light.mFlags |= projector.mFlags & ProjectorTemplate::FixedSize ? u32(LightDefinition::FixedSize) : 0;
    light.mColour = projector.mColour;
    light.mProjection = {.mTexture = projector.mTexture,
                         .mDetailTexture = projector.mDetailTexture,
                         .mDetailScale = projector.mDetailScale,
                         .mNear = projector.mNear,
                         .mFar = projector.mFar,
                         .mFieldOfView = projector.mFieldOfView,
                         .mInnerAngle = projector.mInnerAngle,
                         .mFixedHalfSize = projector.mFixedHalfSize,
                         .mAspect = projector.mAspect,
                         .mDetailScrollRate = projector.mDetailScrollRate,
                         .mDetailScrollAmplitude = projector.mDetailScrollAmplitude};
    light.mFalloffStart = projector.mFalloffStart < 0.99f ? projector.mFalloffStart : 0.99f;
    light.mFalloffPower = projector.mFalloffPower;
    light.mFadeStart = projector.mFadeStart;
    light.mFadeLength = projector.mFadeLength;
    light.mShadow = projector.mShadow;
    return light;
}

/// Applies the current values of the compound's curves.
void LightWorldObject::ApplyLight()
{
    const bool isLamp = GetType() == WorldObjectType::Light;
    LightDefinition light = isLamp ? DefineLight(static_cast<const LightTemplate &>(mTemplate))
                                   : DefineLight(static_cast<const ProjectorTemplate &>(mTemplate));
    const u32 flags = isLamp ? static_cast<const LightTemplate &>(mTemplate).mFlags
                             : static_cast<const ProjectorTemplate &>(mTemplate).mFlags;
    light.mPosition = mPosition;
    light.mOrientation = mOrientation;
    if (flags & (isLamp ? u32(LightTemplate::ModulatesColour) : u32(ProjectorTemplate::ModulatesColour)))
    {
        const Vector3 &colour = light.mColour;
        light.mColour = {colour.x * mModulation.mRed, colour.y * mModulation.mGreen, colour.z * mModulation.mBlue};
    }
    if (flags & (isLamp ? u32(LightTemplate::ModulatesStrength) : u32(ProjectorTemplate::ModulatesStrength)))
    {
        light.mIntensity *= mModulation.mIntensity;
    }
    if (flags & (isLamp ? u32(LightTemplate::ModulatesSize) : u32(ProjectorTemplate::ModulatesSize)))
    {
        constexpr f32 kNarrowest = 0.01f, kWidest = 150 * kDegree; // radians
        light.mShape.mRadius *= mModulation.mAlpha;
        light.mProjection.mFieldOfView =
            std::clamp(light.mProjection.mFieldOfView * mModulation.mAlpha, kNarrowest, kWidest);
        light.mProjection.mInnerAngle *= mModulation.mAlpha;
    }
    mLight.ApplyLightSettings(light);
}

bool LightWorldObject::IsLit() const
{
    const u32 flags =
        GetType() == WorldObjectType::Light
            ? static_cast<const LightTemplate &>(mTemplate).mFlags & LightTemplate::SwitchesWithObject
            : static_cast<const ProjectorTemplate &>(mTemplate).mFlags & ProjectorTemplate::SwitchesWithObject;
    return Has(Placed) && !Has(Hidden) && (Has(Shown) || !flags);
}

/// Lights can't be had while a frame is drawn: it tries again in the next one.
void LightWorldObject::SwitchLight()
{
    mLight.SetLive(IsLit());
    if (Has(Placed))
    {
        SetLampLit(mPosition, IsLit());
    }
    if (IsLit() && (!mLight.GetRenderLight() || IsLightSetFrozen()))
    {
        AddToUpdateList(GetReference());
    }
}

bool LightWorldObject::MayBeModulated() const
{
    return GetType() == WorldObjectType::Light
               ? static_cast<const LightTemplate &>(mTemplate).mFlags & LightTemplate::Modulated
               : static_cast<const ProjectorTemplate &>(mTemplate).mFlags & ProjectorTemplate::Modulated;
}

void LightWorldObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew && MayBeModulated())
    {
        AddToUpdateList(GetReference());
    }
}

/// Runs only for lights that something modulates, and for those that don't shine yet.
void LightWorldObject::Update()
{
    mLight.RefreshMovingLightObject();
    if (!MayBeModulated())
    {
        if (mLight.GetRenderLight() || !IsLit())
        {
            RemoveFromUpdateList(GetReference());
        }
        return;
    }
    ColourModulation modulation;
    const bool isModulated = mOuter && mOuter->UpdateModulation(modulation);
    if (isModulated || Has(IsModulated))
    {
        SetFlag(IsModulated, isModulated);
        mModulation = modulation;
        ApplyLight();
    }
}

void LightWorldObject::SetShown(bool isShown)
{
    SetFlag(Shown, isShown);
    SwitchLight();
}

void LightWorldObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    WorldObject::SetTransform(position, orientation);
    ApplyLight();
    SwitchLight();
}

void LightWorldObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    const bool hasMoved = !IsSamePlace(position, orientation, mPosition, mOrientation);
    WorldObject::SetTransformEx(position, orientation, updateOuter);
    if (hasMoved)
    {
        ApplyLight();
    }
}

void LightWorldObject::OnHidden()
{
    SwitchLight();
}

void LightWorldObject::OnShownAgain()
{
    WorldObject::OnShownAgain();
    SwitchLight();
}

// Glows

template <class Template, class Record>
bool GlowObject<Template, Record>::IsLit() const
{
    return Has(Placed) && !Has(Hidden) && (Has(Shown) || !(GetTemplate().mFlags & Template::SwitchesWithObject));
}

template <class Template, class Record>
void GlowObject<Template, Record>::SetShown(bool isShown)
{
    WorldObject::SetShown(isShown);
    Refresh();
}

template <class Template, class Record>
void GlowObject<Template, Record>::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    WorldObject::SetTransform(position, orientation);
    Refresh();
}

template <class Template, class Record>
void GlowObject<Template, Record>::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    WorldObject::SetTransformEx(position, orientation, updateOuter);
    Refresh();
}

template <class Template, class Record>
void GlowObject<Template, Record>::OnShownAgain()
{
    WorldObject::OnShownAgain();
    Refresh();
}

template <class Template, class Record>
Vector4 GlowObject<Template, Record>::GetModulatedColour(const Vector4 &colour)
{
    ColourModulation modulation;
    if (!mOuter || !(GetTemplate().mFlags & Template::Modulated) || !mOuter->UpdateModulation(modulation))
    {
        return colour;
    }
    const f32 strength = modulation.mIntensity;
    return {colour.x * modulation.mRed * strength,
            colour.y * modulation.mGreen * strength,
            colour.z * modulation.mBlue * strength,
            colour.w};
}

template class GlowObject<CoronaTemplate, Corona>;
template class GlowObject<LightShaftTemplate, LightShaftRecord>;

void CoronaObject::Refresh()
{
    const CoronaTemplate &corona = GetTemplate();
    const i32 texture = GetTextureIndex(corona.mTexture);
    if (!IsLit() || texture < 0)
    {
        ReleaseObjectCorona(std::exchange(mGlow, nullptr));
        return;
    }
    mGlow = mGlow ? mGlow : AllocCoronaRecord();
    if (mGlow)
    {
        mGlow->mPosition = mPosition;
        mGlow->mDirection = mOrientation.GetForward();
        mGlow->mFlags = (corona.mFlags & CoronaTemplate::FacesForward ? u32(Corona::Directional) : 0) |
                        (corona.mFlags & CoronaTemplate::StaysFarAway ? u32(Corona::StaysFarAway) : 0) |
                        (corona.mFlags & CoronaTemplate::StaysNear ? u32(Corona::StaysNear) : 0);
        mGlow->mSize = corona.mSize;
        mGlow->mTexture = texture;
        mGlow->mOffset = corona.mOffset;
        mGlow->mUpdater = this;
        UpdateCorona(*mGlow);
    }
}

void CoronaObject::UpdateCorona(Corona &corona)
{
    const Vector4 colour = GetModulatedColour(GetTemplate().mColour);
    corona.mColour = Vector3{colour.x, colour.y, colour.z} * colour.w;
}

void LightShaftObject::Refresh()
{
    if (!IsLit())
    {
        FreeLightShaft(std::exchange(mGlow, nullptr));
        return;
    }
    mGlow = mGlow ? mGlow : AllocLightShaft();
    if (!mGlow)
    {
        return;
    }
    const LightShaftTemplate &shaft = GetTemplate();
    const LightShaftTemplate::Channel &start = shaft.mChannels[0], &end = shaft.mChannels[1];
    mGlow->mPosition = mPosition;
    mGlow->mOrientation = mOrientation;
    mGlow->mStartRadius = start.mValues[0];
    mGlow->mEndRadius = end.mValues[0];
    mGlow->mStartDistance = start.mValues[1];
    mGlow->mEndDistance = end.mValues[1];
    mGlow->mNearColour = start.mColour;
    mGlow->mFarColour = end.mColour;
    mGlow->mTexture = GetTextureIndex(start.mTexture);
    mGlow->mTexture2 = GetTextureIndex(end.mTexture);
    mGlow->mTextureScale = {start.mScale, end.mScale};
    mGlow->mTextureScrollRate = {start.mScrollRate, end.mScrollRate};
    mGlow->mFarFadeStart = shaft.mFadeStart;
    mGlow->mFarFadeLength = shaft.mFadeLength;
    mGlow->mNearFadeStart = shaft.mNearFadeStart;
    mGlow->mNearFadeLength = shaft.mNearFadeLength;
    mGlow->mGlowTexture = GetTextureIndex(shaft.mGlow);
    mGlow->mGlowFacing = shaft.mGlowFacing;
    mGlow->mGlowSize = shaft.mGlowSize;
    mGlow->mGlowScale = shaft.mGlowScale;
    mGlow->mGlowColour = shaft.mColour;
    mGlow->mModifier = this;
    UpdateLightShaftBounds(*mGlow);
}

void LightShaftObject::ModifyLightShaft(LightShaftRecord &shaft)
{
    shaft.mColourMultiplier = GetModulatedColour({1, 1, 1, 1});
}
}
