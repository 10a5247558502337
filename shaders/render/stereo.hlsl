// A picture for each eye from one picture of the scene.

#include "render/common.hlsli"

cbuffer StereovisionConsts : register(b2)
{
    float2 g_xPixelSize;
    float g_fZPP;           // metres: what is there is seen at the same place by both eyes
    float g_fMaxSeperation; // of the picture's width: how far the most distant things are moved
};

Texture2D g_xColourBuffer : register(t0);
Texture2D g_xDepthStencil : register(t1);

struct EyePair
{
    float4 left : SV_Target0;
    float4 right : SV_Target1;
};

// side: 1 or -1. The nearest of what might be moved here counts: it hides the rest.
float3 ReadEye(float2 uv, float side)
{
    static const float kPlaces[3] = {0.5, 0.66, 1};
    float depth = 1;
    [unroll]
    for (int i = 0; i < 3; ++i)
    {
        float2 place = uv + float2(side * kPlaces[i] * g_fMaxSeperation, 0);
        depth = min(depth, g_xDepthStencil.SampleLevel(g_xPointClamp, place, 0).r);
    }
    float distance = g_xDepthProjViewUnpack.x / (g_xDepthProjViewUnpack.y - depth);
    float shift = g_fMaxSeperation * (1 - g_fZPP / distance);
    return g_xColourBuffer.SampleLevel(g_xFilteredClamp, uv + float2(side * shift, 0), 0).rgb;
}

[shader("pixel")]
EyePair EyePairPixel(float4 position : SV_Position)
{
    float2 uv = position.xy * g_xPixelSize;
    EyePair o;
    o.left = float4(ReadEye(uv, 1), 1);
    o.right = float4(ReadEye(uv, -1), 1);
    return o;
}
