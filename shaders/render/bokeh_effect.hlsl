// Depth of field through a lens with six blades: bright spots become hexagons. One blur along two directions, a second one
// along the third.

#include "render/effects.hlsli"

cbuffer CocConstants : register(b1)
{
    float4 g_xDOFDepths; // metres, as the focal distances of the plain depth of field
};

Texture2D g_txNormalDepth : register(t1); // G-buffer 1

// How large a point becomes, 0 to 1, and its depth.
[shader("pixel")]
float4 BokehCirclePixel(float4 position : SV_Position) : SV_Target
{
    float depth = g_txNormalDepth.Load(int3(position.xy, 0)).w;
    float near = (g_xDOFDepths.y - depth) / max(g_xDOFDepths.y - g_xDOFDepths.x, 0.001);
    float far = (depth - g_xDOFDepths.z) / max(g_xDOFDepths.w - g_xDOFDepths.z, 0.001);
    return float4(saturate(max(near, far)), depth, 0, 0);
}

cbuffer BokehScenePSConstants : register(b1)
{
    float2 g_OneOverColourRTSize;
    float g_fPower;
};

Texture2D g_txDepthBlur : register(t1); // what BokehCirclePixel made

// Spots stand out when bright colours are made brighter before the blur, and darker again after it.
[shader("pixel")]
float4 BokehScenePixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_OneOverColourRTSize;
    float size = g_txDepthBlur.SampleLevel(g_xFilteredClamp, uv, 0).r;
    return float4(pow(SampleScreen(uv), g_fPower), size);
}

cbuffer BokehBlurPSConstants : register(b1)
{
    float2 g_xBlurDir0; // texels from sample to sample
    float2 g_xBlurDir1;
    float2 g_OneOverRTSize;
};

cbuffer PSBrightConstants : register(b2)
{
    float2 g_xUnused;
    float g_fBrightPower;
};

Texture2D g_txBlurBuffer1 : register(t1);

// Along one blade. What is in focus neither spreads nor takes part.
float4 BlurAlong(Texture2D source, float2 uv, float2 direction)
{
    static const int kSamples = 8;
    float4 centre = source.SampleLevel(g_xFilteredClamp, uv, 0);
    float2 offset = direction * g_OneOverRTSize * centre.a;
    float3 sum = centre.rgb * 0.001;
    float weight = 0.001;
    for (int i = 0; i < kSamples; ++i)
    {
        float4 texel = source.SampleLevel(g_xFilteredClamp, uv + offset * (i + 0.5), 0);
        sum += texel.rgb * texel.a;
        weight += texel.a;
    }
    return float4(sum / weight, centre.a);
}

struct TwoBlurs
{
    float4 first : SV_Target0;
    float4 both : SV_Target1;
};

[shader("pixel")]
TwoBlurs BokehFirstBlurPixel(float4 position : SV_Position)
{
    float2 uv = position.xy * g_OneOverRTSize;
    TwoBlurs o;
    o.first = BlurAlong(g_xScreenTexture, uv, g_xBlurDir0);
    float4 second = BlurAlong(g_xScreenTexture, uv, g_xBlurDir1);
    o.both = float4((o.first.rgb + second.rgb) * 0.5, second.a);
    return o;
}

[shader("pixel")]
float4 BokehSecondBlurPixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_OneOverRTSize;
    float3 first = BlurAlong(g_xScreenTexture, uv, g_xBlurDir0).rgb;
    float3 both = BlurAlong(g_txBlurBuffer1, uv, g_xBlurDir1).rgb; // counts for two of the three rhombs
    // Stored in 8 bits: as it is displayed, or dark colours would get steps.
    return float4(ToDisplay(pow((first + 2 * both) / 3, g_fBrightPower)), 1);
}

cbuffer BokehCombineCB : register(b1)
{
    float2 g_invBokehRTSize;
    float g_fWeight;
};

// Blended over the sharp picture.
[shader("pixel")]
float4 BokehCombinePixel(float4 position : SV_Position) : SV_Target
{
    float2 uv = position.xy * g_invBokehRTSize;
    return float4(FromDisplay(SampleScreen(uv)), saturate(g_txDepthBlur.SampleLevel(g_xFilteredClamp, uv, 0).r * 2) * g_fWeight);
}
