// The sun, with its shadows.

#include "render/lights.hlsli"

static const uint kCascades = 6;
static const float kBlendedRim = 0.12; // of a cascade's half width, in which it passes into the next one

cbuffer SunlightParams : register(b4)
{
    float4 g_xLightDir; // towards the sun
    float4 g_xLightColour;
    float2 g_xCameraTanHalfFOV;
    float2 g_xTwoOverScreenDims;
    float g_fCSMStrength; // 0: no shadows
    float3 g_xUnused;
    float4 g_axCSMBlurKernel[2];
    float4x4 g_xWorldToSun;
    float4 g_axCascades[kCascades]; // the middle in the sun's space, 1 / half the width
    float4 g_axCSMBlurKernelWeights[kCascades];
    float g_fReach;
    float g_fCSMSize;
};

Texture2DArray g_xCSM : register(t26);

float GetDepth(uint cascade, float3 offset)
{
    return (offset.z + g_fReach) / (g_fReach + 1 / g_axCascades[cascade].w);
}

float ReadSoftCascade(uint cascade, float3 offset, float3 normal)
{
    float4 middle = g_axCascades[cascade];
    float radius = max(g_fShadowSpread * g_axCSMBlurKernelWeights[cascade].x, 1) / g_fCSMSize;
    // A surface that slopes away from the sun lies deeper at one side of the disc, and would shade itself.
    offset += normal * (length(normal.xy) * radius * 2 / middle.w);
    float3 place = float3(offset.xy * middle.w * 0.5 + 0.5, cascade);
    float depth = GetDepth(cascade, offset);
    float lit = 0;
    for (uint i = 0; i < g_uShadowSamples; ++i)
    {
        float3 there = place + float3(ShadowPlace(i) * radius, 0);
        lit += g_xCSM.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, there, depth);
    }
    return lit / g_uShadowSamples;
}

// How much of the sun reaches a place within the cascade. normal: of the surface, in the sun's space.
float ReadCascade(uint cascade, float3 offset, float3 normal)
{
    [branch] if (g_uShadowSamples > 0)
    {
        return ReadSoftCascade(cascade, offset, normal);
    }
    float2 uv = offset.xy * g_axCascades[cascade].w * 0.5 + 0.5;
    float depth = GetDepth(cascade, offset);
    float weight = g_axCSMBlurKernelWeights[cascade].x;
    float2 places[3] = {g_axCSMBlurKernel[0].xy, g_axCSMBlurKernel[0].zw, g_axCSMBlurKernel[1].xy};
    float lit = 0;
    for (uint i = 0; i < 3; ++i)
    {
        float3 place = float3(uv + places[i] * weight, cascade);
        lit += g_xCSM.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, place, depth);
    }
    return lit / 3;
}

// The nearest cascade counts; at its rim more and more the next. Beyond the last one all is lit.
float ReadSunShadow(float3 position, float3 normal)
{
    normal = mul(float4(normal, 0), g_xWorldToSun).xyz;
    float3 place = mul(float4(position, 1), g_xWorldToSun).xyz;
    float left = 1;
    float lit = 0;
    [loop] for (uint i = 0; i < kCascades && left > 0; ++i)
    {
        float3 offset = place - g_axCascades[i].xyz;
        float3 way = float3(abs(offset.xy), offset.z) * g_axCascades[i].w;
        float share = left * saturate((1 - max(max(way.x, way.y), way.z)) / kBlendedRim);
        if (share > 0)
        {
            lit += share * ReadCascade(i, offset, normal);
            left -= share;
        }
    }
    return lit + left;
}

[shader("pixel")]
float4 SunlightPixel(float4 position : SV_Position) : SV_Target
{
    LitPixel pixel = ReadLitPixel(position.xy, g_xCameraTanHalfFOV, g_xTwoOverScreenDims);
    float shadow = 1;
    [branch] if (g_fCSMStrength > 0 && dot(pixel.surface.normal, g_xLightDir.xyz) > 0)
    {
        shadow = lerp(1, ReadSunShadow(pixel.position, pixel.surface.normal), g_fCSMStrength);
    }
    return Shade(pixel, g_xLightDir.xyz, g_xLightColour.rgb * shadow);
}
