// The static world, whose vertices are in world space, and its shadows.

#include "render/common.hlsli"

struct WorldVertexInput
{
    float3 position : Position;
    float4 colour : Color;
    float4 normal : Normal;
    float4 tangent : Tangent0;
    float4 binormal : Tangent1;
    float4 uv : Texcoord0; // of the first material, then of the second
};

[shader("vertex")]
MaterialInput WorldVertex(WorldVertexInput i)
{
    MaterialInput o;
    o.position = mul(float4(i.position, 1), g_xViewProj);
    o.normal = i.normal.xyz;
    float side = dot(cross(i.normal.xyz, i.tangent.xyz), i.binormal.xyz);
    o.tangent = float4(i.tangent.xyz, side < 0 ? -1 : 1);
    o.uv = i.uv + g_xUV_Offsets;
    o.colour = i.colour;
    o.viewDepth = o.position.w;
    return o;
}

cbuffer ShadowCreateConstants : register(b11)
{
    float4x4 g_xShadowViewProj;
};

cbuffer ShadowCreateConstants2 : register(b12)
{
    float4 g_xTexAnim; // as g_xUV_Offsets
};

Texture2D xAlphaTexture : register(t7);

struct ShadowInput
{
    float4 position : SV_Position;
    float2 uv : Texcoord0;
};

[shader("vertex")]
float4 WorldShadowVertex(float3 position : Position) : SV_Position
{
    return mul(float4(position, 1), g_xShadowViewProj);
}

[shader("vertex")]
ShadowInput WorldShadowTexturedVertex(float3 position : Position, float4 uv : Texcoord0)
{
    ShadowInput o;
    o.position = mul(float4(position, 1), g_xShadowViewProj);
    o.uv = uv.xy + g_xTexAnim.xy;
    return o;
}

// Only depth is drawn, so all there is to do is to leave the holes open.
[shader("pixel")]
void ShadowAlphaTestPixel(ShadowInput i)
{
    clip(Transparency(xAlphaTexture.Sample(g_xTrilinearWrap, i.uv)) - 0.5);
}
