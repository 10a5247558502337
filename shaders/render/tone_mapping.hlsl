// Measures how bright the scene is, and turns its light into the picture for an eye that is used to that.

#include "render/common.hlsli"

cbuffer ToneMapParams : register(b1)
{
    float2 g_xMeterScale; // from the measured part of the picture to all of it
    float2 g_xMeterOffset;
    float2 g_xScaleParams; // brings the black level down to 0
    float g_fAdaptationFactor;
    float g_fMinLuminance;
    float g_fMaxLuminance;
    float g_fKeyValue;
    float g_fWhitePointSquared;
    float g_fFixedLuminance;
    bool g_bDynamicExposure;
    float g_fBloom;
};

Texture2D g_xTexture : register(t0);
Texture2D g_xPrevious : register(t1);
Texture2D g_xBloomTexture : register(t2);

// One pixel that isn't a number would stay in the adapted luminance for ever. Comparisons may be compiled as if there
// were no such values, so this one looks at the bits.
float3 Clean(float3 light)
{
    uint3 exponent = asuint(light) & 0x7F800000;
    float3 finite = float3(exponent.x != 0x7F800000 ? light.x : 0,
                           exponent.y != 0x7F800000 ? light.y : 0,
                           exponent.z != 0x7F800000 ? light.z : 0);
    return clamp(finite, 0, 30000);
}

// Lamps are small: spread over their surroundings, little is left of them. The eye makes more of it, but measures the
// light that there is.
static const float kGlow = 30;

float3 Bloom(float2 uv)
{
    return g_fBloom * Clean(g_xBloomTexture.SampleLevel(g_xFilteredClamp, uv, 0).rgb);
}

// The measured part of the scene. Not filtered, so that what isn't a number stays in its pixel.
[shader("pixel")]
float4 QuarterPixel(float4 position : SV_Position) : SV_Target
{
    uint width, height;
    g_xTexture.GetDimensions(width, height);
    float2 uv = position.xy / float2(width / 4, height / 4) * g_xMeterScale + g_xMeterOffset;
    return float4(Clean(g_xTexture.SampleLevel(g_xPointClamp, uv, 0).rgb) + Bloom(uv), 1);
}

// Logarithms are averaged: that is how bright a place looks, whatever a lamp in it may do. Near black, differences
// don't count.
[shader("pixel")]
float MeasurePixel(float4 position : SV_Position) : SV_Target
{
    float sum = 0;
    for (uint i = 0; i < 16; ++i)
    {
        float2 uv = (floor(position.xy) * 4 + float2(i % 4, i / 4) + 0.5) / 256;
        sum += log2(Luminance(g_xTexture.SampleLevel(g_xTrilinearClamp, uv, 0).rgb) + 0.01);
    }
    return sum / 16;
}

float AverageOf16(float2 position)
{
    float sum = 0;
    for (uint i = 0; i < 16; ++i)
    {
        sum += g_xTexture.Load(int3(int2(position) * 4 + int2(i % 4, i / 4), 0)).r;
    }
    return sum / 16;
}

[shader("pixel")]
float ReducePixel(float4 position : SV_Position) : SV_Target
{
    return AverageOf16(position.xy);
}

[shader("pixel")]
float AveragePixel(float4 position : SV_Position) : SV_Target
{
    return exp2(AverageOf16(position.xy)) - 0.01;
}

[shader("pixel")]
float AdaptPixel(float4 position : SV_Position) : SV_Target
{
    float measured = g_xTexture.Load(int3(0, 0, 0)).r;
    float before = g_xPrevious.Load(int3(0, 0, 0)).r;
    float luminance = clamp(lerp(before, measured, g_fAdaptationFactor), g_fMinLuminance, g_fMaxLuminance);
    return Clean(luminance).r;
}

// Dark tones keep their distances, bright ones move together, and the white point becomes white.
float3 Compress(float3 light)
{
    return saturate(light * (1 + light / g_fWhitePointSquared) / (1 + light));
}

// Dark colours keep their hue, bright ones turn white.
float3 ToneCurve(float3 light)
{
    float luminance = max(Luminance(light), 0.0001);
    float3 white = Compress(light);
    return lerp(light * (Compress(luminance).r / luminance), white, white);
}

// The picture has 8 bits: without this, dark skies show where one value ends and the next begins.
float3 Dither(float3 colour, float2 position)
{
    return colour + (PixelNoise(position) - 0.5) * 2 / 255 * sqrt(colour);
}

[shader("pixel")]
float4 ToneMapPixel(float4 position : SV_Position) : SV_Target
{
    float luminance = g_bDynamicExposure ? g_xPrevious.Load(int3(0, 0, 0)).r : g_fFixedLuminance;
    float exposure = g_fKeyValue / max(luminance, 0.0001);
    float3 glow = Bloom(position.xy * g_xRcpScreenDims) * exposure * kGlow;
    glow /= 1 + Luminance(glow) * 2; // large windows and the sky around the sun wash nothing out
    float3 exposed = Clean(g_xTexture.Load(int3(position.xy, 0)).rgb) * exposure + glow;
    float3 colour = ToneCurve(max(exposed * g_xScaleParams.x + g_xScaleParams.y, 0));
    return float4(Dither(colour, position.xy), 1);
}
