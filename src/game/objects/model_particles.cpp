#include "game/objects/model_particles.h"

#include "core/text/name_hash.h"
#include "effects/data/spawn_shape.h"
#include "effects/effects.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_queries.h"

#include <new>

namespace Kovra
{
namespace
{
/// An entry of the blueprint's list.
struct SizedEffect
{
    NameHash mEffect;
    f32 mLeastVolume; // cubic metres that a bone must exceed
};
}

/// "PFX01" and so on are the effects, "PFX01.MinVolume" the sizes.
static DynamicArray<SizedEffect> ReadEffectList(const Blueprint &blueprint)
{
    DynamicArray<SizedEffect> effects;
    const auto add = [&](u32, NameHash name, const AttributeValue &)
    {
        const f32 volume = GetBlueprintFloat(&blueprint, HashNameContinue(name, ".MinVolume"), 0);
        return effects.GrowAndAppend({GetBlueprintInt(&blueprint, name, 0), volume});
    };
    EnumerateIndexedAttributes(&blueprint, HashName("PFX"), 2, add);
    return effects;
}

/// Returns 0 if the bone is too small for any effect.
static NameHash ChooseEffect(const DynamicArray<SizedEffect> &effects, f32 volume)
{
    const SizedEffect *best = nullptr;
    for (const SizedEffect &effect : effects)
    {
        if (effect.mLeastVolume < volume && (!best || effect.mLeastVolume >= best->mLeastVolume))
        {
            best = &effect;
        }
    }
    return best ? best->mEffect : 0;
}

static SpawnShape MakeBoneShape(const Bounds &box)
{
    return {.mKind = SpawnShape::Kind::Box,
            .mSize = {box.x.mMin, box.x.mMax, box.y.mMin, box.y.mMax, box.z.mMin, box.z.mMax},
            .mFlags = SpawnShape::Turns};
}

ModelParticles *ModelParticles::Create(const Blueprint &blueprint, ModelInstance &model)
{
    const DynamicArray<SizedEffect> list = ReadEffectList(blueprint);
    auto *particles = list.IsEmpty() ? nullptr : new (std::nothrow) ModelParticles(model);
    for (u32 bone = 0; particles && bone < model.GetBoneCount(); ++bone)
    {
        Bounds box;
        if (!model.GetBoneBounds(bone, box))
        {
            continue;
        }
        const Vector3 half = box.GetHalfExtents();
        const SpawnShape shape = MakeBoneShape(box);
        const EffectHandle effect = SpawnEffect(model.GetPosition(),
                                                model.GetOrientation(),
                                                ChooseEffect(list, 8 * half.x * half.y * half.z),
                                                kEffectInAllViews | kEffectIsKept | kEffectStartsIdle,
                                                model.mOwner,
                                                &shape);
        if (effect)
        {
            particles->mEffects.GrowAndAppend({bone, effect});
        }
    }
    return particles;
}

ModelParticles::~ModelParticles()
{
    for (BoneEffect &effect : mEffects)
    {
        ReleaseEffect(effect.mEffect);
    }
}

void ModelParticles::SetEmitting(bool isOn)
{
    FollowModel();
    for (const BoneEffect &effect : mEffects)
    {
        if (isOn)
        {
            RestartEffect(effect.mEffect);
        }
        else
        {
            StopEffect(effect.mEffect, false);
        }
    }
}

void ModelParticles::FollowModel()
{
    for (BoneEffect &effect : mEffects)
    {
        ModelPlace place;
        if (mModel.GetBoneModelSpaceTransform(i32(effect.mBone), place, true))
        {
            SetEffectTransform(effect.mEffect, place.mPosition, place.mOrientation);
        }
    }
}
}
