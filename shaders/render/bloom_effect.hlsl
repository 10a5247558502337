// Bright parts shine over their surroundings, and keep shining for a while.

#include "render/effects.hlsli"

cbuffer AdvancedBloomConstants : register(b2)
{
    float4 g_xBlurRTSize; // width, height and their reciprocals, here and below
    float4 g_xFramebufferRTSize;
    float4 g_xUVOffset; // from one sample of the blur to the next
    float4 g_xInputThreshold;
    float4 g_xOutputColour;
    float g_fSaturation;
    float g_fInputScale;
    float g_fAccumFade;
};

// Alpha says how the blend mode treats what shone before.
[shader("pixel")]
float4 BloomThresholdPixel(float4 position : SV_Position) : SV_Target
{
    float3 colour = SampleScreen(position.xy * g_xBlurRTSize.zw);
    colour = max(colour - g_xInputThreshold.rgb, 0) * g_fInputScale;
    return float4(lerp(Luminance(colour).xxx, colour, g_fSaturation), g_fAccumFade);
}

[shader("pixel")]
float4 BloomBlurPixel(float4 position : SV_Position) : SV_Target
{
    static const float kWeights[4] = {0.28, 0.22, 0.1, 0.04};
    float2 uv = position.xy * g_xBlurRTSize.zw;
    float3 colour = SampleScreen(uv) * kWeights[0];
    for (int step = 1; step < 4; ++step)
    {
        float2 offset = g_xUVOffset.xy * step;
        colour += (SampleScreen(uv + offset) + SampleScreen(uv - offset)) * kWeights[step];
    }
    return float4(colour, 1);
}

// Added to the picture.
[shader("pixel")]
float4 BloomOutputPixel(float4 position : SV_Position) : SV_Target
{
    return float4(SampleScreen(position.xy * g_xFramebufferRTSize.zw) * g_xOutputColour.rgb, g_xOutputColour.a);
}
