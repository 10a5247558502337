// Motion blur: the picture is smeared along the way that the camera's movement takes each point on the screen.

#include "render/effects.hlsli"

cbuffer MotionBlurConstants : register(b2)
{
    float4 g_xSreenRTSizeConsts;     // width, height and their reciprocals, here and below
    float4 g_xHalfScreenRTSizeConsts;
    float4x4 g_xInvViewMatrix;
    float4x4 g_xViewProjMatrix;
    float4x4 g_xPrevViewProjMatrix;
    float4 g_xScreenToWorldConsts; // slopes at the picture's right and lower edge; from half-size pixels to 0 to 2
    float4 g_xDepthCutoffConsts;   // metres: nearer things stay sharp, over this distance it begins
    float4 g_xVelocityMapPackUnpackConsts; // from clip space to -1 to 1, and back
    float4 g_xOtherConsts;                 // the second is the effect's weight
};

cbuffer MotionBlurIterationConstants : register(b3)
{
    float g_fIterationStep;
    float g_fBlurDistanceMultiplier;
};

Texture2D g_xNormDepthTexture : register(t1); // G-buffer 1
Texture2D g_xVelocityMapTexture : register(t2);
Texture2D g_xNoiseTexture : register(t3);
Texture2D g_xBlurTexture : register(t4);

float2 ProjectPoint(float3 place, float4x4 viewProjection)
{
    float4 clip = mul(float4(place, 1), viewProjection);
    return clip.xy / max(clip.w, 0.01);
}

// Direction and length, packed; how much of it shows; a number that differs from pixel to pixel.
[shader("pixel")]
float4 MotionVelocityPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xHalfScreenRTSizeConsts.zw;
    float depth = g_xNormDepthTexture.SampleLevel(g_xPointClamp, uv, 0).w;
    float2 slope = (position.xy * g_xScreenToWorldConsts.zw - 1) * g_xScreenToWorldConsts.xy;
    float3 place = mul(float4(float3(slope, 1) * depth, 1), g_xInvViewMatrix).xyz;
    float2 moved = ProjectPoint(place, g_xViewProjMatrix) - ProjectPoint(place, g_xPrevViewProjMatrix);

    float2 velocity = moved * g_xVelocityMapPackUnpackConsts.xy;
    velocity /= max(length(velocity), 1);
    velocity *= saturate((depth - g_xDepthCutoffConsts.x) / g_xDepthCutoffConsts.y);
    // Slower movements aren't blurred at all (IsMotionBlurNeeded), so it must begin with nothing.
    float amount = saturate((length(velocity) * 2 - 0.43) * 3);
    float noise = g_xNoiseTexture.SampleLevel(g_xPointWrap, position.xy / 64, 0).a;
    return float4(velocity * 0.5 + 0.5, amount, noise);
}

[shader("pixel")]
float4 MotionPreparePixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xHalfScreenRTSizeConsts.zw;
    return float4(SampleScreen(uv), g_xVelocityMapTexture.Load(int3(position.xy, 0)).b);
}

// Each iteration takes samples between those of the one before.
[shader("pixel")]
float4 MotionBlurPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xHalfScreenRTSizeConsts.zw;
    float4 packed = g_xVelocityMapTexture.Load(int3(position.xy, 0));
    float2 velocity = (packed.xy * 2 - 1) * g_xVelocityMapPackUnpackConsts.zw * float2(0.5, -0.5);
    float2 offset = velocity * g_fBlurDistanceMultiplier * 0.25;
    uv += offset * (packed.a - 0.5);
    float4 sum = 0;
    for (int i = 0; i < 4; ++i)
    {
        sum += g_xBlurTexture.SampleLevel(g_xFilteredClamp, uv + offset * (i - 1.5), 0);
    }
    return sum * 0.25;
}

[shader("pixel")]
float4 MotionCompositePixel(float4 position : SV_Position) : SV_Target
{
    float4 blurred = g_xBlurTexture.SampleLevel(g_xFilteredClamp, position.xy * g_xSreenRTSizeConsts.zw, 0);
    return float4(lerp(ReadScreen(position), blurred.rgb, blurred.a * g_xOtherConsts.y), 1);
}
