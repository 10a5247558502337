#pragma once

// Members of compounds that own something of another subsystem: a sound, an effect, a light.

#include "effects/effect_types.h"
#include "render/glow/coronas.h"
#include "render/glow/light_shafts.h"
#include "render/lights/light_object.h"
#include "world/object_templates.h"
#include "world/world_object.h"

namespace Kovra
{
class SoundObject final : public WorldObject
{
public:
    static constexpr u32 kStartEvent = 0x077B959A;

    SoundObject(SoundTemplate &objectTemplate, ContainerRecord &record);
    ~SoundObject() override;

    const SoundTemplate &GetTemplate() const { return static_cast<const SoundTemplate &>(mTemplate); }
    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void Attach(WorldObject *outer, AttachContext &context) override;
    void OnHidden() override;
    void Update() override;
    void HandleEvent(u32 event) override;

private:
    bool GetSwitch(u32 flag, NameHash attribute) const;
    void Start();

    i32 mSound = -1; // a SoundHandle
};

class EffectObject final : public WorldObject
{
public:
    static constexpr u32 kSpawnEvent = 0xF6681123;

    EffectObject(EffectObjectTemplate &objectTemplate, ContainerRecord &record);
    ~EffectObject() override;

    const EffectObjectTemplate &GetTemplate() const { return static_cast<const EffectObjectTemplate &>(mTemplate); }
    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void Attach(WorldObject *outer, AttachContext &context) override;
    void OnHidden() override;
    void HandleEvent(u32 event) override;

private:
    void Spawn();

    EffectHandle mEffect = kNoEffect;
};

/// A lamp, a spot or a projector.
class LightWorldObject final : public WorldObject
{
public:
    LightWorldObject(ObjectTemplate &objectTemplate, ContainerRecord &record);
    ~LightWorldObject() override;

    const LightObject &GetLight() const { return mLight; }
    bool IsLit() const;

    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void Attach(WorldObject *outer, AttachContext &context) override;
    void OnHidden() override;
    void OnShownAgain() override;
    void Update() override;

private:
    void ApplyLight();
    void SwitchLight();
    bool MayBeModulated() const;

    LightObject mLight;
    ColourModulation mModulation;
};

/// Common base of coronas and light shafts: they glow while they are lit, and the curves of their compound colour them.
template <class Template, class Record>
class GlowObject : public WorldObject
{
public:
    GlowObject(ObjectTemplate &objectTemplate, ContainerRecord &record) : WorldObject(objectTemplate, record) {}

    const Template &GetTemplate() const { return static_cast<const Template &>(mTemplate); }
    const Record *GetRecord() const { return mGlow; }
    bool IsLit() const;

    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void OnHidden() override { Refresh(); }
    void OnShownAgain() override;

protected:
    /// Allocates, fills or releases its record.
    virtual void Refresh() = 0;
    Vector4 GetModulatedColour(const Vector4 &colour);

    Record *mGlow = nullptr;
};

class CoronaObject final : public GlowObject<CoronaTemplate, Corona>, private CoronaUpdater
{
public:
    using GlowObject::GlowObject;
    ~CoronaObject() override { ReleaseObjectCorona(mGlow); }

private:
    void Refresh() override;
    void UpdateCorona(Corona &corona) override;
};

class LightShaftObject final : public GlowObject<LightShaftTemplate, LightShaftRecord>, private LightShaftModifier
{
public:
    using GlowObject::GlowObject;
    ~LightShaftObject() override { FreeLightShaft(mGlow); }

private:
    void Refresh() override;
    void ModifyLightShaft(LightShaftRecord &shaft) override;
};
}
