// Less light comes into corners and where things touch. The surroundings of a pixel are looked up in the G-buffer; how
// many of them rise above its surface says how much of the sky is hidden.

#include "render/common.hlsli"

cbuffer SSAOConstants : register(b1)
{
    float g_fBrightnessContrast;
    float g_fDistanceFade; // metres: what is further away hides nothing
    float g_fDistanceBiasMul;
    float g_fDistanceBiasAdd;
};

Texture2D g_txNormalDepth : register(t1); // G-buffer 1
Texture2D g_txOcclusion : register(t2);   // of the first step

static const int kSamples = 12;
static const int kPatternSize = 4; // pixels, after which the directions repeat

// Right, down and forward of the camera, in metres.
float3 PlaceInView(float2 uv, float depth)
{
    float2 tanHalfFov = float2(g_xInvProj[0][0], -g_xInvProj[1][1]);
    return float3((uv * 2 - 1) * tanHalfFov, 1) * depth;
}

// The sixteen pixels of the pattern look in sixteen directions, neighbours in very different ones.
float PatternPlace(int2 pixel)
{
    int2 p = pixel & (kPatternSize - 1);
    int x = p.x ^ p.y;
    return float((x & 1) * 8 + (p.y & 1) * 4 + (x & 2) * 1 + (p.y >> 1 & 1)) / 16;
}

// Light that is left, 0 to 1, and the view depth for the second step.
[shader("pixel")]
float2 OcclusionPixel(float4 position : SV_Position) : SV_Target
{
    float4 texel = g_txNormalDepth.Load(int3(position.xy, 0));
    float depth = texel.w;
    float2 uv = position.xy * g_xRcpScreenDims;
    float3 normal = mul(float4(UnpackNormal(texel.xy), 0), g_xView).xyz;
    float3 place = PlaceInView(uv, depth * g_fDistanceBiasMul - g_fDistanceBiasAdd);
    float2 radius = g_fDistanceFade / (depth * 2 * float2(g_xInvProj[0][0], -g_xInvProj[1][1])); // of the picture
    radius = min(radius, 0.12 * float2(g_xRcpScreenDims.x / g_xRcpScreenDims.y, 1));
    if (radius.y < 1.5 * g_xRcpScreenDims.y)
    {
        return float2(1, depth); // too far away to be seen
    }
    float turn = PatternPlace(int2(position.xy));
    float hidden = 0;
    [unroll]
    for (int i = 0; i < kSamples; ++i)
    {
        float angle = (i + turn) * 2.39996;
        float distance = (i + 0.3 + 0.7 * turn) / kSamples;
        float2 there = uv + float2(cos(angle), sin(angle)) * distance * radius;
        float3 way = PlaceInView(there, g_txNormalDepth.SampleLevel(g_xPointClamp, there, 0).w) - place;
        float squared = dot(way, way) + 0.0001;
        float height = dot(way, normal) * rsqrt(squared); // 1: right above
        hidden += saturate(height - 0.12) * saturate(1 - squared / (g_fDistanceFade * g_fDistanceFade));
    }
    // Most samples hide nothing even in a deep corner: half of them lie on its own side.
    // Each takes a part of what the others leave, or the narrow side of a stone beside a bright wall would be black.
    float light = saturate(exp(-hidden * g_fBrightnessContrast / (0.35 * kSamples)));
    return float2(light, depth);
}

// The mean over one pattern, of what lies on the same surface.
[shader("pixel")]
float4 OcclusionSmoothPixel(float4 position : SV_Position) : SV_Target
{
    int2 pixel = int2(position.xy);
    float2 centre = g_txOcclusion.Load(int3(pixel, 0)).rg;
    float sum = centre.r;
    float weights = 1;
    [unroll]
    for (int i = 0; i < kPatternSize * kPatternSize; ++i)
    {
        int2 beside = pixel + int2(i % kPatternSize, i / kPatternSize) - kPatternSize / 2;
        float2 texel = g_txOcclusion.Load(int3(beside, 0)).rg;
        float weight = saturate(1 - abs(texel.g - centre.g) / (0.02 * centre.g + 0.03));
        sum += texel.r * weight;
        weights += weight;
    }
    return float4((sum / weights).xxx, 1);
}
