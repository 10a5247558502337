// Small things that a level has thousands of. Each copy brings its place, its light and how far it bends.

#include "render/common.hlsli"

cbuffer InstanceParams : register(b4)
{
    float3 g_xCameraForwards;
    float3 g_xCameraUp; // points down, as all of them do
    float3 g_xCameraRight;
};

cbuffer InstanceFlagParams : register(b5)
{
    bool g_bIsBillboard;
    bool g_bIsInteractive;
};

struct InstancedVertexInput
{
    float4 position : Position0; // w: how far it bends
    float4 uv : Texcoord0;
    float4 normal : Texcoord1; // w: how bright it is
    float4 tangent : Texcoord2;

    float3 place : Position1;
    float4 row0 : Position2; // w: the bend
    float4 row1 : Position3;
    float4 row2 : Position4;
    float4 red : Color0;
    float4 green : Color1;
    float4 blue : Color2;
};

float3 Turn(InstancedVertexInput i, float3 v)
{
    return float3(dot(i.row0.xyz, v), dot(i.row1.xyz, v), dot(i.row2.xyz, v));
}

// From its foot, with the card turned to the eye if it is one.
float3 PlaceVertex(InstancedVertexInput i, float3 right, float3 down)
{
    if (g_bIsBillboard)
    {
        float scale = length(float3(i.row0.x, i.row1.x, i.row2.x));
        return (right * i.position.x + down * i.position.y) * scale;
    }
    return Turn(i, i.position.xyz);
}

[shader("vertex")]
MaterialInput InstancedVertex(InstancedVertexInput i)
{
    float3 place = PlaceVertex(i, g_xCameraRight, g_xCameraUp);
    if (g_bIsInteractive)
    {
        place += float3(i.row0.w, i.row1.w, i.row2.w) * i.position.w;
    }
    MaterialInput o;
    o.position = mul(float4(i.place + place, 1), g_xViewProj);
    o.normal = SafeNormalise(Turn(i, i.normal.xyz));
    o.tangent = float4(SafeNormalise(Turn(i, i.tangent.xyz)), i.tangent.w);
    o.uv = i.uv + g_xUV_Offsets;
    float4 basis = float4(o.normal, 1);
    o.colour = float4(max(float3(dot(i.red, basis), dot(i.green, basis), dot(i.blue, basis)), 0) * i.normal.w, g_bIsInteractive ? 1 : 0);
    o.viewDepth = o.position.w;
    return o;
}

// Into shadow maps, which are kept for a while: there nothing bends.

cbuffer InstanceShadowParams : register(b11)
{
    float4x4 g_xViewProjMat;
    float3 g_xLightDown;
    float3 g_xLightRight;
};

struct InstancedShadowInput
{
    float4 position : SV_Position;
    float2 uv : Texcoord0;
};

[shader("vertex")]
float4 InstancedShadowVertex(InstancedVertexInput i) : SV_Position
{
    return mul(float4(i.place + PlaceVertex(i, g_xLightRight, g_xLightDown), 1), g_xViewProjMat);
}

[shader("vertex")]
InstancedShadowInput InstancedShadowTexturedVertex(InstancedVertexInput i)
{
    InstancedShadowInput o;
    o.position = mul(float4(i.place + PlaceVertex(i, g_xLightRight, g_xLightDown), 1), g_xViewProjMat);
    o.uv = i.uv.xy;
    return o;
}
