#pragma once

// Particles all over a model: it burns, smokes or crumbles. A blueprint lists effects, and from which size of a bone on
// each is for it; every bone gets the one that is meant for the largest of those that it reaches.

#include "core/containers/dynamic_array.h"
#include "effects/effect_types.h"

namespace Kovra
{
struct Blueprint;
class ModelInstance;

class ModelParticles
{
public:
    /// Null when the blueprint lists none, and without memory. They are at rest. The model outlives them.
    static ModelParticles *Create(const Blueprint &blueprint, ModelInstance &model);
    ~ModelParticles();
    ModelParticles(const ModelParticles &) = delete;
    ModelParticles &operator=(const ModelParticles &) = delete;

    /// Off: those in the air live on.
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
