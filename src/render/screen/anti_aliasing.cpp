#include "render/screen/anti_aliasing.h"

#include "render/core/options.h"
#include "render/core/states.h"
#include "render/screen/layers/motion_blur.h"
#include "render/screen/morphological.h"
#include "render/screen/scene_copy.h"
#include "shaders/render.h"

namespace Kovra
{
static constexpr u32 kQualities = 3;
static Ref<Shader> sShaders[kQualities]; // from low to high

void CreateAntiAliasing()
{
    sShaders[0] = GraphicsDevice::CreateShader(Shaders::SmoothLowPixel);
    sShaders[1] = GraphicsDevice::CreateShader(Shaders::SmoothMediumPixel);
    sShaders[2] = GraphicsDevice::CreateShader(Shaders::SmoothHighPixel);
}

void ReleaseAntiAliasing()
{
    for (Ref<Shader> &shader : sShaders)
    {
        shader = nullptr;
    }
}

void ApplyAntiAliasing()
{
    const u32 quality = gGraphicsOptions.mAntiAliasing;
    if (quality == 0 || quality > kQualities || MotionBlurDrawnRecently())
    {
        return;
    }
    TextureView *picture = ResolveSceneCopy();
    if (!picture || (IsMlaaSelected() && DrawMlaa(picture))) // there is no memory for a copy
    {
        return;
    }
    gContext->SetTexture(ShaderStage::Pixel, 0, picture);
    SetBlendMode(BlendMode::Off);
    DrawFullScreenTriangle(sShaders[quality - 1]);
    gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
}
}
