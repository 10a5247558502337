#include "render/screen/layers/layer_drawing.h"

#include "core/maths/scalar.h"
#include "render/core/states.h"
#include "resources/textures/texture_views.h"

#include <cmath>

namespace Kovra
{
void DrawEffectStep(EffectShader effect)
{
    BeginScreenEffectStep();
    SetBlendMode(BlendMode::Off);
    BindEffect(effect);
    DrawScreenEffectTriangle();
}

void BindTexturePlace(const TexturePlace &place)
{
    const FrameSize &size = GetFrameSize();
    const f32 shape = place.mKeepsShape ? static_cast<f32>(size.mWidth) / static_cast<f32>(size.mHeight) : 1;
    const f32 angle = place.mRotation * kDegree;
    const Vector2 scale = {place.mScale.x * shape, place.mScale.y};
    BindEffectConstants(3,
                        TextureMaskVSConstants{{{scale.x * std::cos(angle), -scale.y * std::sin(angle), 0, 0},
                                                {scale.x * std::sin(angle), scale.y * std::cos(angle), 0, 0},
                                                {-place.mOffset.x, -place.mOffset.y, 1, 0}}});
}

void BindMask(u32 slot, const LayerMask &mask)
{
    const bool isNone = mask.mTexture < 0;
    BindTexturePlace(
        isNone ? TexturePlace()
               : TexturePlace{.mOffset = mask.mOffset, .mScale = mask.mScale, .mKeepsShape = mask.mKeepsShape});
    gContext->SetTexture(ShaderStage::Pixel, slot, isNone ? GetDefaultTexture() : GetTexture(mask.mTexture));
}
}
