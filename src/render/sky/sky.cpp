#include "render/sky/sky.h"

#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/view.h"
#include "render/screen/world_shaders.h"

#include <utility>

namespace Kovra
{
static SkySettings sSky;
static SkyTextures sTextures;

const SkySettings &GetSkySettings()
{
    return sSky;
}

void SetSkySettings(const SkySettings &settings)
{
    sSky = settings;
}

const SkyTextures &GetSkyTextures()
{
    return sTextures;
}

void SetSkyTextures(SkyTextures textures)
{
    sTextures = std::move(textures);
}

void ResetSky()
{
    sSky = {};
    sTextures = {};
}

Vector3 GetSkyHorizonColour(const SkySettings &settings)
{
    const SkyHaze(&hazes)[2] = settings.mHazes;
    return !hazes[0].mIsOn ? settings.mColour : hazes[hazes[1].mIsOn].mColour;
}

static SkyboxConstants MakeSkyConstants(const RenderView &view)
{
    SkyboxConstants constants;
    if (!sSky.mIsOn)
    {
        return constants;
    }
    const SkyHaze(&hazes)[2] = sSky.mHazes;
    const SkySun(&suns)[2] = sSky.mSuns;
    const auto pad = [](const Vector3 &v) { return Vector4{v.x, v.y, v.z, 0}; };
    constants.mFrustumToCamera =
        MakeFrameConstants(view, 1, 1).mInverseProjection * MakeTransform(view.mOrientation, {});
    constants.mColour = pad(sSky.mColour);
    constants.mHazeColour1 = pad(hazes[0].mColour);
    constants.mHazeColour2 = pad(hazes[1].mColour);
    constants.mSunDirection1 = pad(suns[0].mDirection);
    constants.mSunColour1 = pad(suns[0].mColour);
    constants.mSunDirection2 = pad(suns[1].mDirection);
    constants.mSunColour2 = pad(suns[1].mColour);
    constants.mHazePower1 = hazes[0].mPower;
    constants.mHazePower2 = hazes[1].mPower;
    constants.mSunPower1 = suns[0].mPower;
    constants.mSunPower2 = suns[1].mPower;
    constants.mDistance = view.mFar + 500;
    constants.mDisableHaze = !hazes[0].mIsOn;
    constants.mDisableHaze2 = !hazes[1].mIsOn;
    constants.mMirrorBelowHorizon = hazes[0].mIsMirrored;
    constants.mMirrorBelowHorizon2 = hazes[1].mIsMirrored;
    constants.mDisableSun = !suns[0].mIsOn;
    constants.mDisableSun2 = !suns[1].mIsOn;
    return constants;
}

void DrawSky()
{
    const SkyShaderSet &shaders = GetSkyShaderSet();
    const SkyboxConstants constants = MakeSkyConstants(GetCurrentView());
    const FarDepthScope depth;
    gContext->Update(shaders.mConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Vertex, 3, shaders.mConstants);
    gContext->SetConstants(ShaderStage::Pixel, 3, shaders.mConstants);
    gContext->SetLayout(nullptr, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, shaders.mVertex);
    gContext->SetShader(ShaderStage::Pixel, shaders.mPixel);
    gContext->SetRaster();
    gContext->SetDepth(kSkyDepth, kSkyStencil);
    SetBlendMode(BlendMode::Off);
    gContext->Draw(3);
}
}
