// Depth of field: what isn't in focus is blurred. Blurred colours are weighted by how far out of focus they are, so that
// sharp things don't shine into the blur around them.

#include "render/effects.hlsli"

cbuffer DepthOfFieldConstants : register(b2)
{
    float4 g_xBlurRTSize; // width, height and their reciprocals, here and below
    float4 g_xFramebufferRTSize;
    float4 g_xFocalDistances; // metres: fully blurred before the first, sharp from the second to the third, blurred again
    float4 g_xUVOffset; // from one sample of the blur to the next; for the last step how far out of focus it begins, ends
    float g_fEffectStrength;
    float g_fBleedScale;
    float g_fSaturation;
    float g_fDummy;
    bool g_bDesaturate;
};

Texture2D g_xNormDepthTexture : register(t1); // G-buffer 1
Texture2D g_xMaskTexture : register(t2);

float OutOfFocus(float2 uv)
{
    float depth = g_xNormDepthTexture.SampleLevel(g_xPointClamp, uv, 0).w;
    float near = (g_xFocalDistances.y - depth) / max(g_xFocalDistances.y - g_xFocalDistances.x, 0.001);
    float far = (depth - g_xFocalDistances.z) / max(g_xFocalDistances.w - g_xFocalDistances.z, 0.001);
    return saturate(max(near, far));
}

[shader("pixel")]
float4 FocusDownSamplePixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_xBlurRTSize.zw;
    float3 colour = SampleScreen(uv);
    if (g_bDesaturate)
    {
        colour = lerp(Luminance(colour).xxx, colour, g_fSaturation);
    }
    return float4(colour, saturate(OutOfFocus(uv) * g_fBleedScale));
}

[shader("pixel")]
float4 FocusBlurPixel(float4 position : SV_Position) : SV_Target
{
    static const float kWeights[4] = {0.28, 0.22, 0.1, 0.04};
    float2 uv = position.xy * g_xBlurRTSize.zw;
    float4 centre = g_xScreenTexture.SampleLevel(g_xFilteredClamp, uv, 0);
    float4 sum = 0;
    for (int step = -3; step <= 3; ++step)
    {
        float4 texel = g_xScreenTexture.SampleLevel(g_xFilteredClamp, uv + g_xUVOffset.xy * step, 0);
        sum += float4(texel.rgb * texel.a, texel.a) * kWeights[abs(step)];
    }
    return float4(sum.a > 0.001 ? sum.rgb / sum.a : centre.rgb, max(sum.a, centre.a));
}

// Blended over the sharp picture, first slightly blurred, then fully: a sharp picture that shines through looks like haze.
[shader("pixel")]
float4 FocusCompositePixel(MaskInput i) : SV_Target
{
    float mask = g_xMaskTexture.Sample(g_xTrilinearWrap, i.mask).r;
    float blur = OutOfFocus(i.screen) * mask * g_fEffectStrength;
    return float4(SampleScreen(i.screen), saturate((blur - g_xUVOffset.x) / (g_xUVOffset.y - g_xUVOffset.x)));
}
