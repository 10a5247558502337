// Water surfaces: what lies below, bent and coloured by its depth, under a reflection that grows towards the horizon.

#include "render/common.hlsli"

cbuffer WaterParams : register(b1)
{
    float3 g_xUVScroll1; // offset, scale
    float3 g_xUVScroll2;
    float4 g_xWaterFogColour;
    float4 g_xWaterReflectionColour; // 0.5 leaves the reflection as it is
    float4 g_xWaterRefractionColour; // the same
    float g_fWaterFogScale;
    float g_fVolumetricDepthScale; // 5: nothing is seen through a metre of water
    float g_fRippleScale;
    float g_fDistortionScale;
    float3 g_xWavesX; // height in metres, waves along x, their movement
    bool g_bUseNormalMap;
    bool g_bDualNormalMap;
    float3 g_xWavesZ;
    bool g_bUseTransparencyMap;
};

Texture2D g_xDepthTexture : register(t0);      // G-buffer 1
Texture2D g_xBackBufferTexture : register(t1); // the scene without water
TextureCube g_xReflectionMap : register(t2);
Texture2D g_xNormalMap1 : register(t3);
Texture2D g_xNormalMap2 : register(t4);
Texture2D g_xTransparencyMap : register(t5);

struct WaterInput
{
    float4 position : SV_Position;
    float3 place : Texcoord0; // in the world
    float3 normal : Normal;
    float4 uv : Texcoord1;        // scrolled
    float3 uvAndDepth : Texcoord2; // as in the data; view depth
};

[shader("vertex")]
WaterInput WaterVertex(float3 position : Position, float4 normal : Normal, float4 uv : Texcoord0)
{
    WaterInput o;
    o.place = position;
    o.place.y += g_xWavesX.x * sin(position.x * g_xWavesX.y + g_xWavesX.z);
    o.place.y += g_xWavesZ.x * sin(position.z * g_xWavesZ.y + g_xWavesZ.z);
    o.position = mul(float4(o.place, 1), g_xViewProj);
    o.normal = normal.xyz;
    o.uv.xy = uv.xy * g_xUVScroll1.z + g_xUVScroll1.xy;
    o.uv.zw = uv.xy * g_xUVScroll2.z + g_xUVScroll2.xy;
    o.uvAndDepth = float3(uv.xy, o.position.w);
    return o;
}

// Slopes of the ripples along x and z.
float2 Ripples(WaterInput i)
{
    float2 slopes = 0;
    if (g_bUseNormalMap)
    {
        slopes = g_xNormalMap1.Sample(g_xFilteredWrap, i.uv.xy).xy * 2 - 1;
    }
    if (g_bDualNormalMap)
    {
        slopes += g_xNormalMap2.Sample(g_xFilteredWrap, i.uv.zw).xy * 2 - 1;
    }
    return slopes * g_fRippleScale;
}

float WaterThickness(float2 uv, float viewDepth)
{
    return g_xDepthTexture.SampleLevel(g_xPointClamp, uv, 0).w - viewDepth;
}

[shader("pixel")]
float4 WaterPixel(WaterInput i) : SV_Target
{
    float viewDepth = i.uvAndDepth.z;
    float2 slopes = Ripples(i);
    float3 normal = SafeNormalise(i.normal + float3(slopes.x, 0, slopes.y));
    float3 ray = SafeNormalise(i.place - g_xCamPos);
    normal = dot(normal, ray) > 0 ? -normal : normal; // seen from below

    // What is bent must lie behind the water.
    float2 straight = i.position.xy * g_xRcpScreenDims;
    float shallow = saturate(WaterThickness(straight, viewDepth));
    float2 bent = straight + slopes * g_fDistortionScale * 0.05 * shallow / max(viewDepth * 0.1, 1);
    bent = WaterThickness(bent, viewDepth) > 0 ? bent : straight;
    float thickness = max(WaterThickness(bent, viewDepth), 0);
    float3 below = g_xBackBufferTexture.SampleLevel(g_xFilteredClamp, bent, 0).rgb * g_xWaterRefractionColour.rgb * 2;
    float murk = saturate((1 - exp(-thickness * g_fVolumetricDepthScale)) * g_fWaterFogScale);
    below = lerp(below, g_xWaterFogColour.rgb, murk);

    float3 mirrored = g_xReflectionMap.Sample(g_xFilteredWrap, reflect(ray, normal)).rgb;
    float fresnel = 0.02 + 0.98 * pow(saturate(1 + dot(ray, normal)), 5);
    float3 colour = lerp(below, mirrored * g_xWaterReflectionColour.rgb * 2, fresnel);

    // No hard edge where the ground comes out of the water.
    float alpha = saturate(WaterThickness(straight, viewDepth) * 8);
    if (g_bUseTransparencyMap)
    {
        alpha *= Transparency(g_xTransparencyMap.Sample(g_xFilteredWrap, i.uvAndDepth.xy));
    }
    return float4(lerp(colour, FogColour(ray), FogAmount(viewDepth)), alpha);
}
