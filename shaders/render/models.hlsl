// Models in the picture and in shadow maps.

#include "render/common.hlsli"
#include "render/models.hlsli"

[shader("vertex")]
MaterialInput SkinnedVertex(SkinnedVertexInput i)
{
    return PlaceSkinnedVertex(i);
}

cbuffer SkinTexAnimConstants : register(b12)
{
    float4 g_xShadowUV_Offsets; // as g_xUV_Offsets
};

struct SkinnedShadowInput
{
    float4 position : SV_Position;
    float2 uv : Texcoord0;
};

[shader("vertex")]
float4 SkinnedShadowVertex(SkinnedVertexInput i) : SV_Position
{
    return mul(float4(ApplyBone(BlendBones(i), float4(i.position.xyz, 1)), 1), g_xWorldViewProj);
}

[shader("vertex")]
SkinnedShadowInput SkinnedShadowTexturedVertex(SkinnedVertexInput i)
{
    SkinnedShadowInput o;
    o.position = mul(float4(ApplyBone(BlendBones(i), float4(i.position.xyz, 1)), 1), g_xWorldViewProj);
    o.uv = i.uv.xy + g_xShadowUV_Offsets.xy;
    return o;
}
