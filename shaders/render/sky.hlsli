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
    float g_fGlowInFog;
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

float3 AddSuns(float3 colour, float3 direction, float amount1, float amount2)
{
    if (!g_bDisableSun)
    {
        colour = lerp(colour, g_xSunColour1.rgb, amount1 * SunAmount(direction, g_xSunDir1.xyz, g_fSunGradientPower1));
    }
    if (!g_bDisable2Sun)
    {
        colour = lerp(colour, g_xSunColour2.rgb, amount2 * SunAmount(direction, g_xSunDir2.xyz, g_fSunGradientPower2));
    }
    return colour;
}
