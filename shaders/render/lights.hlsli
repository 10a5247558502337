// What all lights share: what a pixel of the G-buffer shows, and what a surface makes of light.

#include "render/common.hlsli"

Texture2D g_xMaterialsTexture : register(t0); // halves of what LookupRow describes; the lights' colours are doubled
Texture2D g_xNormalBuffer : register(t24);
Texture2D g_xAlbedoBuffer : register(t25);
Texture2D g_xDepthBuffer : register(t28); // the device's: the G-buffer's own depth is off by centimetres far away

SamplerComparisonState g_xShadowCmpSamplerLessEqual : register(s9);

cbuffer ShadowReadConstants : register(b5)
{
    uint g_uShadowSamples; // for soft edges; 0: as few as will do
    float g_fShadowSpread; // how soft, in texels of the sun's nearest map
};

// Of the places that are read for a soft edge: evenly spread over a disc with a radius of 1.
float2 ShadowPlace(uint i)
{
    float angle = i * 2.39996;
    return float2(cos(angle), sin(angle)) * sqrt((i + 0.5) / g_uShadowSamples);
}

struct LitPixel
{
    Surface surface;
    float4 albedo;
    float3 viewPosition; // in the camera's own space
    float3 position;
};

LitPixel ReadLitPixel(float2 pixel, float2 tanHalfFov, float2 twoOverSize)
{
    LitPixel o;
    o.surface = ReadSurface(g_xNormalBuffer.Load(int3(pixel, 0)));
    o.albedo = g_xAlbedoBuffer.Load(int3(pixel, 0));
    float depth = g_xDepthBuffer.Load(int3(pixel, 0)).r;
    o.surface.viewDepth = g_xDepthProjViewUnpack.x / (g_xDepthProjViewUnpack.y - depth);
    o.viewPosition = float3((pixel * twoOverSize - 1) * tanHalfFov, 1) * o.surface.viewDepth;
    o.position = mul(float4(o.viewPosition, 1), g_xInvView).xyz;
    return o;
}

float4 LookUpMaterial(float place, float row)
{
    return g_xMaterialsTexture.SampleLevel(g_xTrilinearClamp, float2(place, row), 0);
}

// What goes towards the camera, for additive blending. toLight has a length of 1.
float4 Shade(LitPixel pixel, float3 toLight, float3 colour)
{
    float facing = saturate(dot(pixel.surface.normal, toLight));
    float3 halfway = SafeNormalise(toLight + SafeNormalise(g_xCamPos - pixel.position));
    float mirroring = 1 - sqrt(1 - saturate(dot(pixel.surface.normal, halfway)));
    float3 scattered = pixel.albedo.rgb * LookUpMaterial(facing, pixel.surface.materialRow).rgb;
    float highlight = pixel.albedo.a * max(LookUpMaterial(mirroring, pixel.surface.materialRow).a - 0.5, 0);
    return float4((scattered + highlight) * facing * colour, 1);
}

// part: how far a place lies on the way to the end of the range. The scale may be infinite or negative.
float DistanceFalloff(float part, float scale, float power)
{
    return part < 1 && scale > 0 ? min(pow(min((1 - part) * scale, 1), power), 1) : 0;
}

float ConeFalloff(float cosine, float offset, float scale)
{
    return saturate((cosine + offset) * scale);
}

// The far plane must not cut a volume open: what lies beyond is pressed against it.
float4 ProjectVolumeCorner(float3 position)
{
    float4 o = mul(float4(position, 1), g_xViewProj);
    o.z = min(o.z, o.w * 0.9999999);
    return o;
}
