// Smooths edges by their shape. Where the steps of an edge end, one side reaches over into the other; half a step further
// it no longer does. So the two ends of a step say how much of the other side each of its pixels shows.
//
// 1. Edges: which pixels differ from the one above and the one to the left.
// 2. Weights: each edge is followed to both its ends.
// 3. The picture, mixed by these weights.

#include "render/effects.hlsli"

Texture2D g_normalDepthTexture : register(t1); // G-buffer 1
Texture2D g_edges : register(t3);
Texture2D g_weights : register(t4);
RWTexture2D<float4> g_resultTexture : register(u0);

cbuffer RMLAAGlobals : register(b4)
{
    float g_depthThreshold;  // share of the distance
    float g_alwaysThreshold; // a difference of colour that is always an edge
    float g_allowThreshold;  // one that is an edge between two surfaces
    float g_normalThreshold;
};

static const uint kTopEdge = 1;
static const uint kLeftEdge = 2;
static const int kLongestWay = 24; // pixels, to either side

float Difference(float3 a, float3 b)
{
    float3 difference = abs(sqrt(a) - sqrt(b));
    return max(difference.r, max(difference.g, difference.b));
}

bool IsEdge(int2 pixel, int2 other, float3 colour, Surface surface)
{
    float difference = Difference(colour, g_xScreenTexture.Load(int3(other, 0)).rgb);
    Surface beside = ReadSurface(g_normalDepthTexture.Load(int3(other, 0)));
    float nearest = min(surface.viewDepth, beside.viewDepth);
    bool isBorder = abs(surface.viewDepth - beside.viewDepth) > nearest * g_depthThreshold ||
                    dot(surface.normal, beside.normal) < 1 - g_normalThreshold;
    return difference > (isBorder ? g_allowThreshold : g_alwaysThreshold);
}

[shader("pixel")]
float EdgesPixel(float4 position : SV_Position) : SV_Target
{
    int2 pixel = int2(position.xy);
    float3 colour = g_xScreenTexture.Load(int3(pixel, 0)).rgb;
    Surface surface = ReadSurface(g_normalDepthTexture.Load(int3(pixel, 0)));
    uint edges = 0;
    edges |= pixel.y > 0 && IsEdge(pixel, pixel - int2(0, 1), colour, surface) ? kTopEdge : 0;
    edges |= pixel.x > 0 && IsEdge(pixel, pixel - int2(1, 0), colour, surface) ? kLeftEdge : 0;
    return edges / 255.0;
}

uint EdgesAt(int2 pixel)
{
    return uint(g_edges.Load(int3(pixel, 0)).r * 255 + 0.5);
}

struct EdgeEnd
{
    int distance; // pixels of the edge before it, without this one
    int turn;     // 1: the edge goes on into this side, -1: into the other, 0: it just ends
};

// along: 1, 0 for edges above pixels, 0, 1 for those to the left. way: -1 back, 1 forth.
EdgeEnd FindEnd(int2 pixel, int2 along, int way)
{
    int2 across = along.yx;
    uint same = along.x != 0 ? kTopEdge : kLeftEdge;
    uint crossing = along.x != 0 ? kLeftEdge : kTopEdge;
    EdgeEnd end;
    end.turn = 0;
    end.distance = kLongestWay;
    [loop]
    for (int i = 0; i < kLongestWay; ++i)
    {
        int2 here = pixel + along * (i * way);
        int2 border = way < 0 ? here : here + along; // the crossing edge stands at this pixel's near side
        bool turnsHere = (EdgesAt(border) & crossing) != 0;
        bool turnsThere = (EdgesAt(border - across) & crossing) != 0;
        if (turnsHere || turnsThere || (EdgesAt(here + along * way) & same) == 0)
        {
            end.distance = i;
            end.turn = int(turnsHere) - int(turnsThere);
            break;
        }
    }
    return end;
}

// How much this side shows of the other, and the other of this one.
float2 EdgeWeights(int2 pixel, int2 along)
{
    EdgeEnd before = FindEnd(pixel, along, -1);
    EdgeEnd after = FindEnd(pixel, along, 1);
    float middle = (before.distance + after.distance + 1) * 0.5;
    float place = before.distance + 0.5;
    float nearness = abs(place - middle) / middle; // 1 at either end
    // In the very middle both ends count, a little.
    float height = place < middle - 0.25   ? before.turn * nearness
                   : place > middle + 0.25 ? after.turn * nearness
                                           : (before.turn + after.turn) * 0.125 / middle;
    return saturate(float2(height, -height)) * 0.5;
}

[shader("compute")]
[numthreads(16, 8, 1)]
void EdgeWeightsCompute(uint3 id : SV_DispatchThreadID)
{
    int2 pixel = int2(id.xy);
    uint edges = EdgesAt(pixel);
    float4 weights = 0;
    if ((edges & kTopEdge) != 0)
    {
        weights.xy = EdgeWeights(pixel, int2(1, 0));
    }
    if ((edges & kLeftEdge) != 0)
    {
        weights.zw = EdgeWeights(pixel, int2(0, 1));
    }
    g_resultTexture[id.xy] = weights;
}

[shader("pixel")]
float4 MixEdgesPixel(float4 position : SV_Position) : SV_Target
{
    int2 pixel = int2(position.xy);
    float4 here = g_weights.Load(int3(pixel, 0));
    float below = g_weights.Load(int3(pixel + int2(0, 1), 0)).y;
    float right = g_weights.Load(int3(pixel + int2(1, 0), 0)).w;
    float3 colour = g_xScreenTexture.Load(int3(pixel, 0)).rgb;
    float sum = here.x + below + here.z + right;
    [branch]
    if (sum == 0)
    {
        return float4(colour, 1);
    }
    float3 mixed = g_xScreenTexture.Load(int3(pixel - int2(0, 1), 0)).rgb * here.x;
    mixed += g_xScreenTexture.Load(int3(pixel + int2(0, 1), 0)).rgb * below;
    mixed += g_xScreenTexture.Load(int3(pixel - int2(1, 0), 0)).rgb * here.z;
    mixed += g_xScreenTexture.Load(int3(pixel + int2(1, 0), 0)).rgb * right;
    float share = min(sum, 0.75); // a pixel between several edges keeps some of its own
    return float4(colour * (1 - share) + mixed * (share / sum), 1);
}

// For the developer.

[shader("pixel")]
float4 ShowEdgesPixel(float4 position : SV_Position) : SV_Target
{
    uint edges = EdgesAt(int2(position.xy));
    return float4((edges & kTopEdge) != 0, (edges & kLeftEdge) != 0, 0, 1);
}

[shader("pixel")]
float4 ShowWeightsPixel(float4 position : SV_Position) : SV_Target
{
    float4 weights = g_weights.Load(int3(position.xy, 0));
    return float4(2 * (weights.xz + weights.yw), 0, 1);
}
