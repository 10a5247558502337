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

// How much of the sun reaches a place within the cascade.
float ReadCascade(uint cascade, float3 offset)
{
    float4 middle = g_axCascades[cascade];
    float2 uv = offset.xy * middle.w * 0.5 + 0.5;
    float depth = (offset.z + g_fReach) / (g_fReach + 1 / middle.w);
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
float ReadSunShadow(float3 position)
{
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
            lit += share * ReadCascade(i, offset);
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
        shadow = lerp(1, ReadSunShadow(pixel.position), g_fCSMStrength);
    }
    return Shade(pixel, g_xLightDir.xyz, g_xLightColour.rgb * shadow);
}
