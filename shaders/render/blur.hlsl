// Smooth blurs by compute shaders. Each group of threads reads its part of a line once, for all of them.

#pragma pack_matrix(row_major)

cbuffer BlurConstants : register(b1)
{
    float4 g_xInputRTSizeConsts; // width, height and their reciprocals
    float g_fReach;              // texels, the standard deviation
};

Texture2D g_txInput : register(t0);
RWTexture2D<float4> g_uavOutput : register(u0);

static const int kLine = 128;     // texels of a group, along the blurred axis
static const int kMostReach = 64; // on either side
static const int kShared = kLine + 2 * kMostReach;

groupshared float4 g_texels[2 * kShared];

// place: in the group, along the line. along: 1, 0 or 0, 1.
void ReadLine(int2 pixel, int place, int2 along, int row)
{
    int2 last = int2(g_xInputRTSizeConsts.xy) - 1;
    for (int i = place; i < kShared; i += kLine)
    {
        g_texels[row * kShared + i] = g_txInput.Load(int3(clamp(pixel + along * (i - place - kMostReach), 0, last), 0));
    }
}

// Colours count by their alpha, which spreads with them.
float4 BlurLine(int place, int row)
{
    int reach = min(int(ceil(2.5 * g_fReach)), kMostReach);
    float narrowness = -0.5 / max(g_fReach * g_fReach, 0.01);
    int centre = row * kShared + place + kMostReach;
    float4 own = g_texels[centre];
    float4 sum = 0;
    float weights = 0;
    for (int i = -reach; i <= reach; ++i)
    {
        float weight = exp(narrowness * i * i);
        float4 texel = g_texels[centre + i];
        sum += float4(texel.rgb * texel.a, texel.a) * weight;
        weights += weight;
    }
    return float4(sum.a > 0.0001 * weights ? sum.rgb / sum.a : own.rgb, max(sum.a / weights, own.a));
}

[shader("compute")]
[numthreads(128, 2, 1)]
void BlurAcrossCompute(uint3 id : SV_DispatchThreadID, uint3 thread : SV_GroupThreadID)
{
    ReadLine(int2(id.xy), int(thread.x), int2(1, 0), int(thread.y));
    GroupMemoryBarrierWithGroupSync();
    g_uavOutput[id.xy] = BlurLine(int(thread.x), int(thread.y));
}

[shader("compute")]
[numthreads(2, 128, 1)]
void BlurDownCompute(uint3 id : SV_DispatchThreadID, uint3 thread : SV_GroupThreadID)
{
    ReadLine(int2(id.xy), int(thread.y), int2(0, 1), int(thread.x));
    GroupMemoryBarrierWithGroupSync();
    g_uavOutput[id.xy] = BlurLine(int(thread.y), int(thread.x));
}

// Of a lens: r how large each point becomes (0 to 1), g its depth. What is blurred reaches over what lies behind it, so
// that it has no sharp border.
float4 SpreadCircle(int place, int row)
{
    int reach = min(int(g_fReach), kMostReach);
    int centre = row * kShared + place + kMostReach;
    float4 own = g_texels[centre];
    float size = own.r;
    for (int i = -reach; i <= reach; ++i)
    {
        float4 texel = g_texels[centre + i];
        float share = 1 - abs(i) / (reach + 1.0);
        size = texel.g < own.g * 0.95 ? max(size, texel.r * share) : size;
    }
    return float4(size, own.gba);
}

[shader("compute")]
[numthreads(128, 2, 1)]
void CirclesAcrossCompute(uint3 id : SV_DispatchThreadID, uint3 thread : SV_GroupThreadID)
{
    ReadLine(int2(id.xy), int(thread.x), int2(1, 0), int(thread.y));
    GroupMemoryBarrierWithGroupSync();
    g_uavOutput[id.xy] = SpreadCircle(int(thread.x), int(thread.y));
}

[shader("compute")]
[numthreads(2, 128, 1)]
void CirclesDownCompute(uint3 id : SV_DispatchThreadID, uint3 thread : SV_GroupThreadID)
{
    ReadLine(int2(id.xy), int(thread.y), int2(0, 1), int(thread.x));
    GroupMemoryBarrierWithGroupSync();
    g_uavOutput[id.xy] = SpreadCircle(int(thread.y), int(thread.x));
}
