#pragma once

// Steps that the effect layers share. Within a frame.

#include "render/screen/effects.h"
#include "render/screen/layers/effect_layer.h"
#include "render/screen/scene_copy.h"

namespace Kovra
{
/// Draws a new picture from the current one.
void DrawEffectStep(EffectShader effect);

template <class Constants>
void DrawEffectStep(EffectShader effect, const Constants &constants)
{
    BindEffectConstants(2, constants);
    DrawEffectStep(effect);
}

/// Placement of a mask or a texture over the picture. Scale 1, 1 without an offset covers exactly all of it.
struct TexturePlace
{
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    bool mKeepsShape = false; // the texture's pixels stay squares
    f32 mRotation = 0;        // degrees
};
void BindTexturePlace(const TexturePlace &place);

/// Binds a white texture if there is no mask.
void BindMask(u32 slot, const LayerMask &mask);
}
