// Full-screen effects that change colours.

#include "render/effects.hlsli"

// Full-screen triangle with places in a second texture.
[shader("vertex")]
MaskInput EffectMaskVertex(uint id : SV_VertexID)
{
    MaskInput o;
    o.screen = float2((id << 1) & 2, id & 2);
    o.position = float4(o.screen * float2(2, -2) + float2(-1, 1), 0, 1);
    o.mask = (o.screen.x * g_axTextureRows[0] + o.screen.y * g_axTextureRows[1] + g_axTextureRows[2]).xy;
    return o;
}

cbuffer BrightnessAndContrastConstants : register(b2)
{
    float2 g_xCoefficients; // what is added, what is multiplied
};

[shader("pixel")]
float4 BrightnessContrastPixel(float4 position : SV_Position) : SV_Target
{
    float3 colour = ToDisplay(ReadScreen(position)) * g_xCoefficients.y + g_xCoefficients.x;
    return float4(FromDisplay(saturate(colour)), 1);
}

cbuffer DesaturateAndTintConstants : register(b2)
{
    float3 g_xTintColour;
    float g_fStrength;
};

[shader("pixel")]
float4 DesaturateTintPixel(float4 position : SV_Position) : SV_Target
{
    float3 colour = ReadScreen(position);
    return float4(lerp(colour, Luminance(colour) * g_xTintColour, g_fStrength), 1);
}

cbuffer GammaConstants : register(b2)
{
    float4 g_axCoefficients[4]; // of a cubic curve for each channel
};

[shader("pixel")]
float4 GammaCurvePixel(float4 position : SV_Position) : SV_Target
{
    float3 x = ReadScreen(position);
    float3 curve = g_axCoefficients[3].rgb;
    curve = curve * x + g_axCoefficients[2].rgb;
    curve = curve * x + g_axCoefficients[1].rgb;
    return float4(curve * x + g_axCoefficients[0].rgb, 1);
}

cbuffer ColourMapConstants : register(b2)
{
    float g_fIntensity;
};

Texture2D g_xColourMapTexture : register(t1); // colours from dark to bright, left to right

[shader("pixel")]
float4 ColourMapPixel(float4 position : SV_Position) : SV_Target
{
    float3 colour = ReadScreen(position);
    float brightness = ToDisplay(Luminance(colour).xxx).x;
    float3 mapped = g_xColourMapTexture.SampleLevel(g_xFilteredClamp, float2(brightness, 0.5), 0).rgb;
    return float4(lerp(colour, mapped, g_fIntensity), 1);
}

Texture3D g_xColourCorrectionLutTexture : register(t1);

// Reads colours as they are displayed, not as light. Blended over the picture.
[shader("pixel")]
float4 ColourLutPixel(float4 position : SV_Position) : SV_Target
{
    uint3 size;
    g_xColourCorrectionLutTexture.GetDimensions(size.x, size.y, size.z);
    float3 place = (saturate(ReadScreen(position)) * (float3(size) - 1) + 0.5) / float3(size);
    return float4(g_xColourCorrectionLutTexture.SampleLevel(g_xFilteredClamp, place, 0).rgb, g_fIntensity);
}

cbuffer NoiseConstants : register(b2)
{
    float2 g_xUVFrom;
    float2 g_xUVMult;
    float g_fNoiseIntensity;
};

Texture2D g_xNoiseTexture : register(t1);

// Brightens the picture where the noise is bright: blended by MultiplyAndAdd.
[shader("pixel")]
float4 NoisePixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = g_xUVFrom + position.xy * g_xRcpScreenDims * g_xUVMult;
    return float4(g_xNoiseTexture.Sample(g_xFilteredWrap, uv).rgb * g_fNoiseIntensity, 0);
}

cbuffer TextureBlendConstants : register(b2)
{
    float g_fBlendIntensity;
    float g_fTextureBlendAmount;
    float g_fColourModeAdjust; // 0: blended by alpha, 1: multiplied, 2: multiplied by the inverse
    float g_fClampTexture;
};

Texture2D g_xTextureMap : register(t1);

[shader("pixel")]
float4 TextureBlendPixel(MaskInput i) : SV_Target
{
    float4 wrapped = g_xTextureMap.Sample(g_xTrilinearWrap, i.mask);
    float4 clamped = g_xTextureMap.Sample(g_xTrilinearClamp, i.mask);
    float4 texel = g_fClampTexture > 0 ? clamped : wrapped;
    float amount = texel.a * g_fBlendIntensity * g_fTextureBlendAmount;
    if (g_fColourModeAdjust > 1)
    {
        return float4(texel.rgb * amount, 0);
    }
    return g_fColourModeAdjust > 0 ? float4(lerp(1, texel.rgb, amount), 1) : float4(texel.rgb, amount);
}
