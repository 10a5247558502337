#include "render/screen/layers/layer_drawing.h"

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

void DrawBetween(EffectShader effect, TextureView *target, TextureView *source, u32 slot)
{
    const TextureDesc &desc = target->GetTexture()->GetDesc();
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = static_cast<f32>(desc.mWidth), .mHeight = static_cast<f32>(desc.mHeight)});
    gContext->SetTexture(ShaderStage::Pixel, slot, source);
    SetBlendMode(BlendMode::Off);
    BindEffect(effect);
    DrawScreenEffectTriangle(true);
    gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
}

void BindTexturePlace(const TexturePlace &place)
{
    const FrameSize &size = GetFrameSize();
    const f32 shape = place.mKeepsShape ? static_cast<f32>(size.mWidth) / static_cast<f32>(size.mHeight) : 1;
    const f32 angle = place.mRotation * kPi / 180;
    const Vector2 scale = {place.mScale.x * shape, place.mScale.y};
    BindEffectConstants(3,
                        TextureMaskVSConstants{{{scale.x * std::cos(angle), -scale.y * std::sin(angle), 0, 0},
                                                {scale.x * std::sin(angle), scale.y * std::cos(angle), 0, 0},
                                                {-place.mOffset.x, -place.mOffset.y, 1, 0}}});
}

void UnbindEffectTextures()
{
    constexpr u32 kSlots = 5;
    for (u32 slot = 0; slot < kSlots; ++slot)
    {
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
}

void BindMask(u32 slot, i32 texture, const TexturePlace &place)
{
    BindTexturePlace(texture < 0 ? TexturePlace() : place);
    gContext->SetTexture(ShaderStage::Pixel, slot, texture < 0 ? GetDefaultTexture() : GetTexture(texture));
}
}
