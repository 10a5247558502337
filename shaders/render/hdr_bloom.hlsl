// What shines brightly lights up the air and the lens around it: bright parts of the scene, blurred. Tone mapping adds
// them to the picture.

#include "render/common.hlsli"

cbuffer HDRBloomConstants : register(b1)
{
    float4 g_xQuarterScreenRTSizeConsts; // width, height and their reciprocals, here and below
    float4 g_xBloomRTSizeConsts;
    float4 g_xScreenRTSizeConsts;
    float4 g_xBlurParams; // width of the blur; brightness from which something shines, for an eye used to the scene;
                          // how soft that limit is
    float4 g_xBloomConsts; // reciprocal of the scale in which the result is stored, strength, key value of the exposure,
                           // luminance that the eye is used to (0: it is measured)
};

cbuffer HDRBloomBlurIterationConsts : register(b2)
{
    float g_fIterationStep;
};

Texture2D g_xScreenTexture : register(t0);
Texture2D g_xBloomTexture : register(t1);
Texture2D g_xQuarterScreenTexture : register(t2);
Texture2D g_xAdaptedLuminance : register(t3); // of the frame before

// Of 4 x 4 pixels. A single very bright one counts for little: it would flicker as the camera moves.
[shader("pixel")]
float4 BloomBrightPixel(float4 position : SV_Position) : SV_Target
{
    float luminance = g_xBloomConsts.w > 0 ? g_xBloomConsts.w : g_xAdaptedLuminance.Load(int3(0, 0, 0)).r;
    float exposure = g_xBloomConsts.z / max(luminance, 0.01);
    float3 sum = 0;
    float weights = 0;
    [unroll]
    for (int i = 0; i < 4; ++i)
    {
        float2 offset = float2(i % 2, i / 2) * 2 - 1;
        float2 uv = position.xy * g_xQuarterScreenRTSizeConsts.zw + offset * g_xScreenRTSizeConsts.zw;
        float3 light = clamp(g_xScreenTexture.SampleLevel(g_xFilteredClamp, uv, 0).rgb * exposure, 0, 60);
        float weight = 1 / (1 + Luminance(light));
        sum += light * weight;
        weights += weight;
    }
    float3 light = max(sum / weights, 0);
    float brightness = Luminance(light);
    float over = brightness - g_xBlurParams.y;
    float share = saturate(over / (g_xBlurParams.z + max(over, 0))); // smoothly from nothing to all
    return float4(light * (share / exposure * g_xBloomConsts.x), 1);
}

[shader("pixel")]
float4 BloomDownSamplePixel(float4 position : SV_Position) : SV_Target
{
    return g_xQuarterScreenTexture.SampleLevel(g_xFilteredClamp, position.xy * g_xBloomRTSizeConsts.zw, 0);
}

// Four samples in the corners, further out in each pass: together they are as smooth as a wide blur. What stays in the
// middle makes the glow strongest around its source.
[shader("pixel")]
float4 BloomIterationPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xBloomRTSizeConsts.zw;
    float2 offset = (g_fIterationStep * g_xBlurParams.x * 0.4 - 0.5) * g_xBloomRTSizeConsts.zw;
    float3 sum = 0;
    [unroll]
    for (int i = 0; i < 4; ++i)
    {
        sum += g_xBloomTexture.SampleLevel(g_xFilteredClamp, uv + (float2(i % 2, i / 2) * 2 - 1) * offset, 0).rgb;
    }
    float3 centre = g_xBloomTexture.SampleLevel(g_xFilteredClamp, uv, 0).rgb;
    return float4(lerp(sum * 0.25, centre, 0.35), 1);
}
