// Models that are drawn in another way: with a skin effect, which lets them come, go and shimmer, and cut open by an
// x-ray.

#include "render/material.hlsli"
#include "render/models.hlsli"

cbuffer SkinEffectParams : register(b7)
{
    float4 g_fOffset;                   // how far the scene behind is bent, or where holes begin; w: how much is gone
    float4 g_xPlane;                    // in the model's space: what lies in front of it is gone
    float4 g_xObjectSpaceCameraPosition;
    float4 g_fTransitionColour;         // of the rim along the plane, and of the shimmer; a: how strong
    float2 g_fParams;                   // width of the rim in metres, size of the noise in metres
    float g_fCurrentTime;
    uint g_iDistortionType;             // 0: along the surface, 1: waves that run upwards
    bool g_bUseNoise;
    bool g_bPlane;
    bool g_bUseSecondary;
    bool g_bUseDamageMaps;
};

struct EffectInput
{
    MaterialInput surface;
    float3 place : Texcoord1; // in the model's space
};

EffectInput PlaceEffectVertex(SkinnedVertexInput i)
{
    EffectInput o;
    o.surface = PlaceSkinnedVertex(i);
    o.place = ApplyBone(BlendBones(i), float4(i.position.xyz, 1));
    return o;
}

[shader("vertex")]
EffectInput SkinEffectVertex(SkinnedVertexInput i)
{
    return PlaceEffectVertex(i);
}

float Hash(float3 cell)
{
    return frac(sin(dot(cell, float3(12.9898, 78.233, 37.719))) * 43758.5453);
}

// 0 to 1, smooth.
float Noise(float3 place)
{
    float3 cell = floor(place);
    float3 t = place - cell;
    t = t * t * (3 - 2 * t);
    float4 low = float4(Hash(cell), Hash(cell + float3(1, 0, 0)), Hash(cell + float3(0, 1, 0)), Hash(cell + float3(1, 1, 0)));
    float4 high = float4(Hash(cell + float3(0, 0, 1)), Hash(cell + float3(1, 0, 1)), Hash(cell + float3(0, 1, 1)),
                         Hash(cell + 1));
    float4 layer = lerp(low, high, t.z);
    float2 row = lerp(layer.xy, layer.zw, t.y);
    return lerp(row.x, row.y, t.x);
}

// How far the place lies from where the surface ends, in metres. Cuts off what is gone: in front of the plane, or
// without one in holes that grow.
float CutSurface(float3 place)
{
    float size = max(g_fParams.y, 0.01);
    float left = 1e6;
    if (g_bPlane)
    {
        left = -(dot(g_xPlane.xyz, place) + g_xPlane.w);
        left -= g_bUseNoise ? Noise(place / size + float3(0, g_fCurrentTime, 0)) * size : 0;
    }
    else if (g_bUseNoise)
    {
        float3 start = g_fOffset.xyz * 8; // so that a half is another pattern
        float grain = 0.7 * Noise(place / size + start) + 0.3 * Noise(place * 3 / size + start);
        left = (grain - lerp(0.05, 0.95, g_fOffset.w)) * size;
    }
    clip(left);
    return left;
}

float3 RimLight(float left)
{
    float nearness = saturate(1 - left / max(g_fParams.x, 0.001));
    return g_fTransitionColour.rgb * (g_fTransitionColour.a * nearness * nearness);
}

[shader("pixel")]
GBuffer SkinEffectPixel(EffectInput i)
{
    float left = CutSurface(i.place);
    GBuffer o = WriteMaterial(i.surface, ~0);
    o.light.rgb += RimLight(left);
    return o;
}

[shader("pixel")]
float4 SkinEffectTranslucentPixel(EffectInput i) : SV_Target
{
    float left = CutSurface(i.place);
    float4 colour = WriteTranslucentMaterial(i.surface, ~0);
    colour.rgb += RimLight(left);
    return colour;
}

// The scene behind, bent.
float4 Distort(EffectInput i, bool hasNoise)
{
    float left = CutSurface(i.place);
    float3 normal = SafeNormalise(i.surface.normal);
    float2 lean = mul(float4(normal, 0), g_xView).xy;
    if (g_iDistortionType == 1)
    {
        lean = float2(sin(i.place.y * 40 + g_fCurrentTime * 8), 0);
    }
    if (hasNoise)
    {
        lean += Noise(i.place * 20 + g_fCurrentTime) - 0.5;
    }
    float2 screen = i.surface.position.xy * g_xRcpScreenDims;
    float3 scene = g_xSceneCopy.SampleLevel(g_xFilteredClamp, screen + lean * g_fOffset.xy, 0).rgb;
    float rim = 1 - abs(dot(normal, ViewRay(i.surface.position.xy)));
    return float4(scene + g_fTransitionColour.rgb * (g_fTransitionColour.a * rim * rim) + RimLight(left),
                  1 - g_fOffset.w);
}

[shader("pixel")]
float4 SkinDistortionPixel(EffectInput i) : SV_Target
{
    return Distort(i, false);
}

[shader("pixel")]
float4 SkinNoisyDistortionPixel(EffectInput i) : SV_Target
{
    return Distort(i, true);
}
