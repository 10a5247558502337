#pragma once

// Steps that the effect layers share. Within a frame.

#include "render/screen/effects.h"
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

/// From one picture into another one, all of it, which stays the target. What is bound as target can't be read, so
/// further textures are bound after SetTarget(nullptr).
void DrawBetween(EffectShader effect, TextureView *target, TextureView *source, u32 slot = 0);

/// Where a mask or a texture lies over the picture. 1, 1 and no offset: just over all of it.
struct TexturePlace
{
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    bool mKeepsShape = false; // the texture's pixels stay squares
    f32 mRotation = 0;        // degrees
};
void BindTexturePlace(const TexturePlace &place);

/// After a step that read more than the picture.
void UnbindEffectTextures();

/// The mask of an effect, white without one.
void BindMask(u32 slot, i32 texture, const TexturePlace &place);
}
