// The sun, where no shadow map reaches.

#include "render/lights.hlsli"

cbuffer SunlightParams : register(b4)
{
    float4 g_xLightDir; // towards the sun
    float4 g_xLightColour;
    float4 g_axCSMBlurKernel[2];
    float2 g_xCameraTanHalfFOV;
    float2 g_xTwoOverScreenDims;
    float g_fCSMStrength;
    float g_fCSMSize;
};

[shader("pixel")]
float4 SunlightPixel(float4 position : SV_Position) : SV_Target
{
    LitPixel pixel = ReadLitPixel(position.xy, g_xCameraTanHalfFOV, g_xTwoOverScreenDims);
    return Shade(pixel, g_xLightDir.xyz, g_xLightColour.rgb);
}
