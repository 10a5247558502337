// The light of the sky: a base colour, two layers of haze that grow towards the horizon, two suns.

#include "render/common.hlsli"

cbuffer SkyboxConstants : register(b3)
{
    float4x4 g_xFrustumToCamDir;
    float4 g_xSkyboxColour;
    float4 g_xHazeColour1;
    float4 g_xHazeColour2;
    float4 g_xSunDir1; // the way its light travels
    float4 g_xSunColour1;
    float4 g_xSunDir2;
    float4 g_xSunColour2;
    float g_fHazeGradientPower1;
    float g_fHazeGradientPower2;
    float g_fSunGradientPower1;
    float g_fSunGradientPower2;
    float g_fDistance;
    bool g_bDisableHaze;
    bool g_bDisable2Haze;
    bool g_bMirrorBelowHorizon;
    bool g_b2MirrorBelowHorizon;
    bool g_bDisableSun;
    bool g_bDisable2Sun;
};

// Directions run from what is seen to the camera.

float HazeAmount(float height, bool mirrored, float power)
{
    float distance = mirrored ? abs(height) : max(height, 0);
    return pow(max(1 - distance, 0.00001), power);
}

float SunAmount(float3 direction, float3 sun, float power)
{
    return pow(saturate(dot(direction, SafeNormalise(sun)) * 0.5 + 0.5), power);
}

float3 SkyColour(float3 direction)
{
    float3 colour = g_xSkyboxColour.rgb;
    if (!g_bDisableHaze)
    {
        colour = lerp(colour,
                      g_xHazeColour1.rgb,
                      HazeAmount(direction.y, g_bMirrorBelowHorizon, g_fHazeGradientPower1));
        if (!g_bDisable2Haze)
        {
            colour = lerp(colour,
                          g_xHazeColour2.rgb,
                          HazeAmount(direction.y, g_b2MirrorBelowHorizon, g_fHazeGradientPower2));
        }
    }
    return colour;
}

float3 AddSuns(float3 colour, float3 direction)
{
    if (!g_bDisableSun)
    {
        colour = lerp(colour, g_xSunColour1.rgb, SunAmount(direction, g_xSunDir1.xyz, g_fSunGradientPower1));
    }
    if (!g_bDisable2Sun)
    {
        colour = lerp(colour, g_xSunColour2.rgb, SunAmount(direction, g_xSunDir2.xyz, g_fSunGradientPower2));
    }
    return colour;
}

struct SkyInput
{
    float4 position : SV_Position;
    float3 direction : Texcoords;
};

// The whole target, just before the far end of the depth range.
[shader("vertex")]
SkyInput SkyVertex(uint id : SV_VertexID)
{
    SkyInput o;
    o.position = float4(float2((id << 1) & 2, id & 2) * float2(2, -2) + float2(-1, 1), 0.999999, 1);
    o.direction = -mul(o.position, g_xFrustumToCamDir).xyz;
    return o;
}

[shader("pixel")]
GBuffer SkyPixel(SkyInput i)
{
    float3 direction = SafeNormalise(i.direction);
    GBuffer o;
    o.light = float4(min(AddSuns(SkyColour(direction), direction), 31.875), 1);
    o.surface = float4(0.000158114, 0.000158114, 0, g_fDistance);
    o.albedo = 0;
    return o;
}
