// Glows around lamps, and shafts of light in hazy air.

#include "render/common.hlsli"

Texture2D g_xTexture : register(t0);
Texture2D g_xSurfaceTexture : register(t1); // G-buffer 1
Texture2D g_xTexture2 : register(t2);

struct GlowInput
{
    float4 position : Position; // w: metres in which it fades before a surface
    float4 colour : Colour; // w: the most that fog takes of it
    float2 uv : Texcoord0;
};

struct GlowCorner
{
    float4 position : SV_Position;
    float4 colour : Colour;
    float4 uv : Texcoord0; // soft range, view depth
};

[shader("vertex")]
GlowCorner GlowVertexShader(GlowInput i)
{
    GlowCorner o;
    o.position = mul(float4(i.position.xyz, 1), g_xViewProj);
    o.colour = i.colour;
    o.uv = float4(i.uv, i.position.w, o.position.w);
    return o;
}

// 0 where a surface cuts through it, 1 from so many metres before one on.
float SoftEdge(float2 pixel, float viewDepth, float range)
{
    float surface = g_xSurfaceTexture.Load(int3(pixel, 0)).w;
    return range > 0 ? saturate((surface - viewDepth) / range) : 1;
}

[shader("pixel")]
float4 GlowPixel(GlowCorner i) : SV_Target
{
    float4 texel = g_xTexture.Sample(g_xTrilinearClamp, i.uv.xy);
    float fog = min(FogAmount(i.uv.w), i.colour.w);
    float strength = texel.a * SoftEdge(i.position.xy, i.uv.w, i.uv.z) * (1 - fog);
    return float4(texel.rgb * i.colour.rgb, strength);
}

cbuffer LightshaftConstants : register(b1)
{
    float4x4 g_xPosOrient;
    float4 g_xConeGeometry; // start and end: radii, distances
    float4 g_xNearColour;
    float4 g_xFarColour;
    float4 g_xTextureParams; // scale, offset
};

struct ShaftInput
{
    float2 direction : Position; // round the axis
    float2 uv : Texcoord0;       // round it, along it
};

struct ShaftCorner
{
    float4 position : SV_Position;
    float3 normal : Normal;
    float4 uv : Texcoord0; // view depth, part of the way
    float3 place : Texcoord1;
};

[shader("vertex")]
ShaftCorner ShaftVertexShader(ShaftInput i)
{
    float radius = lerp(g_xConeGeometry.x, g_xConeGeometry.y, i.uv.y);
    float along = lerp(g_xConeGeometry.z, g_xConeGeometry.w, i.uv.y);
    float slope = (g_xConeGeometry.y - g_xConeGeometry.x) / (g_xConeGeometry.w - g_xConeGeometry.z);
    ShaftCorner o;
    o.place = mul(float4(i.direction * radius, along, 1), g_xPosOrient).xyz;
    o.normal = mul(float4(i.direction, -slope, 0), g_xPosOrient).xyz;
    o.position = mul(float4(o.place, 1), g_xViewProj);
    o.uv = float4(i.uv * g_xTextureParams.xy + g_xTextureParams.zw, o.position.w, i.uv.y);
    return o;
}

// The outside alone is drawn. It is as bright as the way through the shaft is long there.
[shader("pixel")]
float4 ShaftPixel(ShaftCorner i) : SV_Target
{
    float3 ray = SafeNormalise(i.place - g_xCamPos);
    float across = 1 - pow(dot(ray, g_xPosOrient[2].xyz), 2);
    float facing = saturate(-dot(ray, SafeNormalise(i.normal)));
    float depth = facing * facing / max(across, 0.2);
    float radius = lerp(g_xConeGeometry.x, g_xConeGeometry.y, i.uv.w);
    // Players who stand in a tall beam see past it.
    float nearFade = max(1 + radius, (g_xConeGeometry.w - g_xConeGeometry.z) / 10);
    float edges = SoftEdge(i.position.xy, i.uv.z, max(radius, 0.1)) * saturate(i.uv.z / nearFade);
    float3 dust = g_xTexture.Sample(g_xTrilinearWrap, i.uv.xy).rgb;
    dust *= g_xTexture2.Sample(g_xTrilinearWrap, i.uv.xy * float2(2, 1.7) - g_xTextureParams.zw * 2.3).rgb;
    float4 colour = lerp(g_xNearColour, g_xFarColour, i.uv.w);
    return float4(colour.rgb * dust, colour.a * depth * edges * (1 - FogAmount(i.uv.z)));
}
