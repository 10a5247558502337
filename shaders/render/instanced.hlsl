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

[shader("vertex")]
MaterialInput InstancedVertex(InstancedVertexInput i)
{
    float3 place = Turn(i, i.position.xyz);
    if (g_bIsBillboard)
    {
        float scale = length(float3(i.row0.x, i.row1.x, i.row2.x));
        place = (g_xCameraRight * i.position.x + g_xCameraUp * i.position.y) * scale;
    }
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
    o.colour = float4(max(float3(dot(i.red, basis), dot(i.green, basis), dot(i.blue, basis)), 0) * i.normal.w, 1);
    o.viewDepth = o.position.w;
    return o;
}
