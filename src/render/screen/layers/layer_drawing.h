#pragma once

// Steps that the effect layers share. Within a frame.

#include "render/screen/effects.h"
#include "render/screen/layers/effect_layer.h"
#include "render/screen/scene_copy.h"

namespace Kovra
{
/// A new picture from the one that there is.
void DrawEffectStep(EffectShader effect);

template <class Constants>
void DrawEffectStep(EffectShader effect, const Constants &constants)
{
    BindEffectConstants(2, constants);
    DrawEffectStep(effect);
}

/// Where a mask or a texture lies over the picture. 1, 1 and no offset: just over all of it.
struct TexturePlace
{
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    bool mKeepsShape = false; // the texture's pixels stay squares
    f32 mRotation = 0;        // degrees
};
void BindTexturePlace(const TexturePlace &place);

/// White without one.
void BindMask(u32 slot, const LayerMask &mask);
}
