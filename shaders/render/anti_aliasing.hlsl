// Smooths the steps of slanted edges in the finished picture. An edge is where brightness jumps; how far a pixel is from
// the ends of its step says how much of the other side shows in it.

#include "render/effects.hlsli"

struct StepsOfEdge
{
    float threshold; // jumps below this share of the brightness stay
    int count;       // how far the ends are looked for
};

// As the eye sees it.
float EyeBrightness(float3 light)
{
    return sqrt(Luminance(light));
}

float BrightnessAt(float2 uv)
{
    return EyeBrightness(SampleScreen(uv));
}

float BrightnessBeside(int2 pixel, int x, int y)
{
    return EyeBrightness(g_xScreenTexture.Load(int3(pixel + int2(x, y), 0)).rgb);
}

// Far ends are looked for in longer steps.
float StepLength(int step)
{
    return step < 4 ? 1 : step < 8 ? 2 : 4;
}

// Signed pixels to the place along the edge where its two sides are no longer alike. side: their mean brightness.
float2 FindEnd(float2 uv, float2 along, float side, float jump, int steps)
{
    float distance = 0;
    float difference = 0;
    [loop]
    for (int i = 0; i < steps; ++i)
    {
        distance += StepLength(i);
        difference = BrightnessAt(uv + along * distance) - side;
        if (abs(difference) >= jump * 0.25)
        {
            break;
        }
    }
    return float2(distance, difference);
}

float3 SmoothPixel(float4 position, StepsOfEdge quality)
{
    int2 pixel = int2(position.xy);
    float3 colour = g_xScreenTexture.Load(int3(pixel, 0)).rgb;
    float m = EyeBrightness(colour);
    float n = BrightnessBeside(pixel, 0, -1);
    float s = BrightnessBeside(pixel, 0, 1);
    float w = BrightnessBeside(pixel, -1, 0);
    float e = BrightnessBeside(pixel, 1, 0);
    float darkest = min(m, min(min(n, s), min(w, e)));
    float brightest = max(m, max(max(n, s), max(w, e)));
    float range = brightest - darkest;
    [branch]
    if (range < max(0.03, brightest * quality.threshold))
    {
        return colour;
    }
    float nw = BrightnessBeside(pixel, -1, -1);
    float ne = BrightnessBeside(pixel, 1, -1);
    float sw = BrightnessBeside(pixel, -1, 1);
    float se = BrightnessBeside(pixel, 1, 1);

    // Lines that are thinner than a pixel have no ends: there, what stands out is brought nearer to its surroundings.
    float mean = (2 * (n + s + w + e) + nw + ne + sw + se) / 12;
    float thin = smoothstep(0, 1, saturate(abs(mean - m) / range));
    float shift = thin * thin * 0.75;

    float steepness = abs(n + s - 2 * m) * 2 + abs(ne + se - 2 * e) + abs(nw + sw - 2 * w);
    float slope = abs(w + e - 2 * m) * 2 + abs(nw + ne - 2 * n) + abs(sw + se - 2 * s);
    bool isLevel = steepness >= slope;
    float before = isLevel ? n : w;
    float after = isLevel ? s : e;
    bool isBefore = abs(before - m) >= abs(after - m);
    float other = isBefore ? before : after;
    float2 across = (isLevel ? float2(0, 1) : float2(1, 0)) * g_xRcpScreenDims * (isBefore ? -1 : 1);
    float2 along = (isLevel ? float2(1, 0) : float2(0, 1)) * g_xRcpScreenDims;

    // Between the two rows of pixels one sample shows both.
    float2 uv = position.xy * g_xRcpScreenDims;
    float2 edge = uv + across * 0.5;
    float side = (m + other) * 0.5;
    float jump = abs(other - m);
    float2 left = FindEnd(edge, -along, side, jump, quality.count);
    float2 right = FindEnd(edge, along, side, jump, quality.count);
    float2 nearest = left.x < right.x ? left : right;
    bool isInside = (nearest.y < 0) != (m < side); // this side of the step reaches over into the other one
    if (isInside)
    {
        shift = max(shift, 0.5 - nearest.x / (left.x + right.x));
    }
    return SampleScreen(uv + across * shift);
}

[shader("pixel")]
float4 SmoothLowPixel(float4 position : SV_Position) : SV_Target
{
    StepsOfEdge quality = {0.2, 3};
    return float4(SmoothPixel(position, quality), 1);
}

[shader("pixel")]
float4 SmoothMediumPixel(float4 position : SV_Position) : SV_Target
{
    StepsOfEdge quality = {0.125, 7};
    return float4(SmoothPixel(position, quality), 1);
}

[shader("pixel")]
float4 SmoothHighPixel(float4 position : SV_Position) : SV_Target
{
    StepsOfEdge quality = {0.08, 12};
    return float4(SmoothPixel(position, quality), 1);
}
