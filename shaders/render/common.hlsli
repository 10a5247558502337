// For all shaders of the renderer: shared.hlsli and the samplers that are always bound.

#include "shared.hlsli"

SamplerState g_xPointWrap : register(s0);
SamplerState g_xPointClamp : register(s1);
SamplerState g_xTrilinearWrap : register(s2);
SamplerState g_xTrilinearClamp : register(s3);
SamplerState g_xFilteredWrap : register(s4);
SamplerState g_xFilteredClamp : register(s5);
SamplerState g_xMagPointWrap : register(s6);
SamplerState g_xMagPointClamp : register(s7);

static const float3 kLuminance = {0.2126, 0.7152, 0.0722};

float Luminance(float3 colour)
{
    return dot(colour, kLuminance);
}

// From 0 to 1, evenly spread among neighbouring pixels.
float PixelNoise(float2 position)
{
    return frac(52.98 * frac(dot(position, float2(0.06711, 0.005837))));
}

// Pictures are read and written as linear light. Brightness and contrast are what the eye sees.
float3 ToDisplay(float3 colour)
{
    return pow(max(colour, 0), 1 / 2.2);
}

float3 FromDisplay(float3 colour)
{
    return pow(max(colour, 0), 2.2);
}

// Zero stays zero.
float3 SafeNormalise(float3 v)
{
    return v * rsqrt(max(dot(v, v), 1e-12));
}

// From the camera through a pixel, of length 1.
float3 ViewRay(float2 pixel)
{
    float2 tanHalfFov = float2(g_xInvProj[0][0], -g_xInvProj[1][1]);
    float2 screen = pixel * 2 * g_xRcpScreenDims - 1;
    return SafeNormalise(mul(float4(screen * tanHalfFov, 1, 0), g_xInvView).xyz);
}

// How much of a surface is there. Below a half it is a hole for alpha tests and shadows.
float Transparency(float4 texel)
{
    return texel.a;
}

// What lies between the camera and a place.
cbuffer FogParams : register(b12)
{
    float3 g_xFogColour;
    float g_fFogNearPlane;
    float g_fRcpFogVolumeDepth;
    float g_fFarClipPlane;
    bool g_bFogEnabled;
    float4 g_axFogGlowDirections[2]; // the way a sun's light travels; w: how narrow its glow is
    float4 g_axFogGlowColours[2];    // w: 0 to 1, how much of it shows
};

Texture1D g_xFogTexture : register(t30);

// 0 to 1, for a view depth in metres.
float FogAmount(float viewDepth)
{
    float place = (viewDepth - g_fFogNearPlane) * g_fRcpFogVolumeDepth;
    return g_bFogEnabled ? g_xFogTexture.SampleLevel(g_xTrilinearClamp, place, 0).r : 0;
}

// With the glow around the suns. ray: from the camera, of length 1.
float3 FogColour(float3 ray)
{
    float3 colour = g_xFogColour;
    [unroll]
    for (uint i = 0; i < 2; ++i)
    {
        float nearness = max(0.5 - 0.5 * dot(ray, g_axFogGlowDirections[i].xyz), 0.00001);
        float glow = pow(nearness, g_axFogGlowDirections[i].w) * g_axFogGlowColours[i].w;
        colour = lerp(colour, g_axFogGlowColours[i].rgb, glow);
    }
    return colour;
}
