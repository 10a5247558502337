// Full-screen effects that move the picture.

#include "render/effects.hlsli"

cbuffer DoubleVisionConstants : register(b2)
{
    float g_fXOffset1;
    float g_fYOffset1;
    float g_fXOffset2;
    float g_fYOffset2;
    float m_fXAdd; // for each pixel of the picture's size
    float m_fYAdd;
    float m_fXMul;
    float m_fYMul;
};

// Two copies, enlarged so far that neither shows its edge.
[shader("pixel")]
float4 DoubleVisionPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * float2(m_fXMul, m_fYMul) + float2(m_fXAdd, m_fYAdd) / g_xRcpScreenDims;
    float3 first = SampleScreen(uv + float2(g_fXOffset1, g_fYOffset1));
    float3 second = SampleScreen(uv + float2(g_fXOffset2, g_fYOffset2));
    return float4((first + second) * 0.5, 1);
}

cbuffer RadialBlurConstants : register(b2)
{
    float4x4 g_axVertexTransforms[4]; // from clip space to the texture
    float4 g_xSampleWeights;
};

struct RadialBlurInput
{
    float4 position : SV_Position;
    float4 uv01 : Texcoord0;
    float4 uv23 : Texcoord1;
};

[shader("vertex")]
RadialBlurInput RadialBlurVertex(uint id : SV_VertexID)
{
    RadialBlurInput o;
    o.position = float4(float2((id << 1) & 2, id & 2) * float2(2, -2) + float2(-1, 1), 0, 1);
    o.uv01.xy = mul(o.position, g_axVertexTransforms[0]).xy;
    o.uv01.zw = mul(o.position, g_axVertexTransforms[1]).xy;
    o.uv23.xy = mul(o.position, g_axVertexTransforms[2]).xy;
    o.uv23.zw = mul(o.position, g_axVertexTransforms[3]).xy;
    return o;
}

[shader("pixel")]
float4 RadialBlurPixel(RadialBlurInput i) : SV_Target
{
    float3 colour = SampleScreen(i.uv01.xy) * g_xSampleWeights.x;
    colour += SampleScreen(i.uv01.zw) * g_xSampleWeights.y;
    colour += SampleScreen(i.uv23.xy) * g_xSampleWeights.z;
    colour += SampleScreen(i.uv23.zw) * g_xSampleWeights.w;
    return float4(colour, 1);
}

cbuffer FishEyeConstants : register(b2)
{
    float4 g_xScale; // x, y, and their reciprocals
    float g_fFOV;    // radians, half of the lens's field of view
    float g_fMult;   // 0: no lens
    float g_fOneOverTanFOV;
    float g_fSinHalfFOV;
    float g_fTanHalfFOV;
};

Texture2D g_xMaskTexture : register(t1);

// Where the light for a distance from the centre comes from. 1 is the picture's corner, and stays.
float LensDistance(float distance, int lens)
{
    if (lens == 1)
    {
        return tan(distance * g_fFOV) * g_fOneOverTanFOV; // equal angles
    }
    if (lens == 2)
    {
        return tan(2 * asin(min(distance * g_fSinHalfFOV, 0.7))) * g_fOneOverTanFOV; // equal areas
    }
    if (lens == 3)
    {
        return tan(2 * atan(distance * g_fTanHalfFOV)) * g_fOneOverTanFOV; // equal shapes
    }
    return distance * (0.5 + 0.5 * distance * distance);
}

float4 FishEye(MaskInput i, int lens)
{
    static const float kCorner = 0.70710678; // of a square around the centre
    float2 place = (i.screen * 2 - 1) * kCorner;
    float2 scaled = place * g_xScale.xy;
    float distance = max(length(scaled), 0.0001);
    float2 bent = scaled * (LensDistance(distance, lens) / distance) * g_xScale.zw;
    float strength = g_fMult * g_xMaskTexture.Sample(g_xTrilinearWrap, i.mask).r;
    return float4(SampleScreen(lerp(place, bent, strength) * kCorner + 0.5), 1);
}

[shader("pixel")]
float4 FishEyePixel0(MaskInput i) : SV_Target
{
    return FishEye(i, 0);
}

[shader("pixel")]
float4 FishEyePixel1(MaskInput i) : SV_Target
{
    return FishEye(i, 1);
}

[shader("pixel")]
float4 FishEyePixel2(MaskInput i) : SV_Target
{
    return FishEye(i, 2);
}

[shader("pixel")]
float4 FishEyePixel3(MaskInput i) : SV_Target
{
    return FishEye(i, 3);
}
