#pragma once

// Particle effects that hang on a model: fire on a torch, blood at a wound.
//
//     AttachEffect(torch, HashName("fire"), HashName("top"));          // at a locator
//     AttachEffectAtBone(soldier, HashName("blood"), bone, hit, normal);
//
// The model owns them: they are removed when they have ended, or with the model. Main thread.

#include "effects/effect_types.h"
#include "render/models/model_attachment.h"

namespace Kovra
{
class EffectAttachment final : public ModelAttachment
{
public:
    enum class End : u8
    {
        AtOnce,
        DyingOut, // existing particles live on
    };

    /// Takes ownership of the effect.
    explicit EffectAttachment(EffectHandle effect, End end = End::DyingOut) : mEffect(effect), mEnd(end) {}
    ~EffectAttachment() override;

    EffectHandle GetEffect() const { return mEffect; }

    bool IsFinished() const override;
    void SetHidden(bool isHidden) override;
    void Detach() override;
    void Tick(f32 dt, bool force) override;

    bool mRestartsWhenAttached = false;

private:
    EffectHandle mEffect;
    End mEnd;
    bool mHasBegun = false; // since it was attached
};

/// Attaches an effect at a locator, or without one in the middle of the model. Returns false if there is no such
/// effect. outEffect: the handle to stop it with; may be null.
bool AttachEffect(ModelInstance &model, NameHash effect, NameHash locator = 0, EffectHandle *outEffect = nullptr);
/// place and direction are in the world.
bool AttachEffectAtBone(ModelInstance &model, NameHash effect, i32 bone, const Vector3 &place, const Vector3 &direction,
                        EffectHandle *outEffect = nullptr);
}
