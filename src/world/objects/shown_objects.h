#pragma once

// Members of compounds that have something of another subsystem: a sound, an effect, a light.

#include "effects/effect_types.h"
#include "render/lights/light_object.h"
#include "world/objects/object_templates.h"
#include "world/objects/world_object.h"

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

/// Coronas and light shafts. Whoever draws them walks over those that are there.
class GlowObject final : public WorldObject
{
public:
    GlowObject(ObjectTemplate &objectTemplate, ContainerRecord &record);
    ~GlowObject() override;

    bool IsLit() const;
    /// With the colour that the curves of its compound give it now.
    ColourModulation GetModulation();
    GlowObject *GetNext() const { return mNext; }

private:
    GlowObject *mNext;
    GlowObject *mPrevious = nullptr;
};
/// The first of all. Null when there is none.
GlowObject *GetGlowObjects();
}
