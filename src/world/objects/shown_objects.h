#pragma once

// Members of compounds that have something of another subsystem: a sound, an effect, a light.

#include "render/lights/render_light.h"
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
    void OnShownAgain() override;
    void Update() override;
    void HandleEvent(u32 event) override;

private:
    bool GetSwitch(u32 flag, NameHash attribute) const;
    void Start();

    i32 mSound = -1; // a SoundHandle
};

/// Particles. Their owner enters the functions at start-up; null: there are none.
struct ObjectParticleHooks
{
    /// 0: none.
    u32 (*mSpawn)(const EffectObjectTemplate &effect, const Vector3 &position, const Matrix3 &orientation,
                  EntityId owner);
    bool (*mIsAlive)(u32 effect);
    void (*mMove)(u32 effect, const Vector3 &position, const Matrix3 &orientation);
    void (*mSetHidden)(u32 effect, bool isHidden);
    void (*mStop)(u32 effect, bool atOnce);
};
extern ObjectParticleHooks gObjectParticleHooks;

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
    void Update() override;
    void HandleEvent(u32 event) override;

private:
    void Spawn();
    void Forget();

    u32 mEffect = 0;
    bool mHasMoved = true;
};

/// A lamp, a spot or a projector.
class LightWorldObject final : public WorldObject, private LightModifierHook
{
public:
    LightWorldObject(ObjectTemplate &objectTemplate, ContainerRecord &record) : WorldObject(objectTemplate, record) {}
    ~LightWorldObject() override;

    /// Null while it has none: it is off, or there is no room for more lights.
    const RenderLight *GetLight() const { return mLight; }

    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void Attach(WorldObject *outer, AttachContext &context) override;
    void OnHidden() override;
    void OnShownAgain() override;
    void Update() override;

private:
    void ModifyLight(RenderLight &light) override;
    void TakeLight();
    void ReleaseLight();
    void PlaceLight();
    bool IsSwitchable() const;

    RenderLight *mLight = nullptr;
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
