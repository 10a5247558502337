// What all full-screen effects share: the picture at t0, and helpers to read it.

#include "render/common.hlsli"

Texture2D g_xScreenTexture : register(t0);

// For steps that change each texel by itself.
float3 ReadScreen(float4 position)
{
    return g_xScreenTexture.Load(int3(position.xy, 0)).rgb;
}

float3 SampleScreen(float2 uv)
{
    return g_xScreenTexture.SampleLevel(g_xFilteredClamp, uv, 0).rgb;
}

// Rows of a 3x2 matrix that turns, scales and moves a texture, for the place (u, v, 1).
cbuffer TextureMaskVSConstants : register(b3)
{
    float4 g_axTextureRows[3];
};

struct MaskInput
{
    float4 position : SV_Position;
    float2 screen : Texcoord0; // 0 to 1 over the whole picture
    float2 mask : Texcoord1;   // where that is in the texture
};
