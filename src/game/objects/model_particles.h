#pragma once

// Particles all over a model that burns, smokes or crumbles. A blueprint lists effects, each with the smallest bone
// volume it is meant for. Every bone gets the effect with the highest minimum that it reaches.

#include "core/containers/dynamic_array.h"
#include "effects/effect_types.h"

namespace Kovra
{
struct Blueprint;
class ModelInstance;

class ModelParticles
{
public:
    /// Returns null if the blueprint lists no effects, or if out of memory. The emitters are off at first. The model
    /// must outlive the particles.
    static ModelParticles *Create(const Blueprint &blueprint, ModelInstance &model);
    ~ModelParticles();
    ModelParticles(const ModelParticles &) = delete;
    ModelParticles &operator=(const ModelParticles &) = delete;

    /// When switched off, existing particles live on.
    void SetEmitting(bool isOn);
    /// Each frame.
    void FollowModel();

private:
    struct BoneEffect
    {
        u32 mBone;
        EffectHandle mEffect;
    };

    explicit ModelParticles(ModelInstance &model) : mModel(model) {}

    ModelInstance &mModel;
    DynamicArray<BoneEffect> mEffects;
};
}
