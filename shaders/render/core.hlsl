// Drawing that belongs to every frame: full-screen passes and copies.

#include "render/common.hlsli"

// Three vertices that cover the whole target: (-1, 1), (3, 1), (-1, -3).
[shader("vertex")]
float4 FullScreenVertex(uint id : SV_VertexID) : SV_Position
{
    return float4(float2((id << 1) & 2, id & 2) * float2(2, -2) + float2(-1, 1), 0, 1);
}

cbuffer CopyToDestConsts : register(b7)
{
    float4 g_xMulAddConsts; // from pixels to the place in the source: scale, offset
    float4 g_xGamma;
};

Texture2D g_xSourceTexture : register(t0);

[shader("pixel")]
float4 CopyPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xMulAddConsts.xy + g_xMulAddConsts.zw;
    return g_xSourceTexture.Sample(g_xFilteredClamp, uv);
}

[shader("pixel")]
float4 GammaCopyPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xMulAddConsts.xy + g_xMulAddConsts.zw;
    return float4(pow(g_xSourceTexture.Sample(g_xFilteredClamp, uv).xyz, g_xGamma.x), 1);
}

// Texel by texel, for a source as large as the target.
[shader("pixel")]
float4 ExactCopyPixel(float4 position : SV_Position) : SV_Target
{
    return g_xSourceTexture.Load(int3(position.xy, 0));
}
