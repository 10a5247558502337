// The 2D layer: pictures, text and lines over the finished scene. Colours are those of the screen: the layer draws into
// a target that doesn't convert them.

#include "render/common.hlsli"

struct Vertex2D
{
    float4 position : SV_Position;
    float2 uv : Texcoords;
    float4 colour : Colour;
};

Texture2D g_xTexture2D : register(t0);

[shader("vertex")]
Vertex2D Vertex2DVertex(float2 position : SV_Position, float2 uv : Texcoords, float4 colour : Colour)
{
    Vertex2D o;
    o.position = float4(position, 0, 1);
    o.uv = uv;
    o.colour = colour;
    return o;
}

[shader("pixel")]
float4 Untextured2DPixel(Vertex2D input) : SV_Target
{
    // A long gradient has fewer steps than pixels: without noise they are seen as bands.
    float noise = (PixelNoise(input.position.xy) - 0.5) / 255 * step(1e-5, fwidth(input.colour.a));
    return float4(input.colour.rgb + noise / max(input.colour.a, 1.0 / 255), input.colour.a);
}

float4 DropTransparent(float4 colour)
{
    if (colour.a <= 1.0 / 255)
    {
        discard;
    }
    return colour;
}

[shader("pixel")]
float4 Textured2DPixel(Vertex2D input) : SV_Target
{
    return DropTransparent(g_xTexture2D.Sample(g_xTrilinearWrap, input.uv) * input.colour);
}

[shader("pixel")]
float4 PointTextured2DPixel(Vertex2D input) : SV_Target
{
    return DropTransparent(g_xTexture2D.Sample(g_xMagPointWrap, input.uv) * input.colour);
}

// Text whose texture holds in red how far a texel is from the letter's edge: below the tolerance it lies outside.

cbuffer DistanceFieldConstants : register(b1)
{
    float4 g_xOutlineColour;
    float4 g_xOuterGlowColour;
    float2 g_fTextureSize;
    float g_fOuterGlowMin;
    float g_fOuterGlowMax;
    float g_fOutlineHalfThickness;
    float g_fAntiAliasDistance;
    float g_fInnerAlpha;
    float g_fTolerance;
    bool g_bOutline;
    bool g_bAntiAlias;
    bool g_bOuterGlow;
};

float SmoothStep(float from, float to, float value)
{
    float t = saturate((value - from) / max(to - from, 1e-5));
    return t * t * (3 - 2 * t);
}

[shader("pixel")]
float4 DistanceFieldPixel(Vertex2D input) : SV_Target
{
    float4 colour = input.colour;
    float hasOutline = float(g_bOutline);
    float distance = g_xTexture2D.Sample(g_xTrilinearWrap, input.uv).r;
    float softness = saturate(length(ddx(input.uv * g_fTextureSize)) * g_fAntiAliasDistance); // of a pixel's width

    float edge = g_fTolerance + g_fOutlineHalfThickness + softness; // where the outline ends
    float outline = hasOutline * SmoothStep(0, softness, edge - distance) * step(distance, edge);
    outline = max(outline, hasOutline * (1 - step(g_fTolerance, distance)));
    float4 fill = lerp(colour, g_xOutlineColour * colour.a, outline);

    float threshold = g_fTolerance - hasOutline * step(distance, edge) * g_fOutlineHalfThickness;
    float soft = SmoothStep(saturate(threshold - softness), saturate(threshold + softness), distance);
    float coverage = lerp(step(threshold, distance), soft, float(g_bAntiAlias));

    float glow = SmoothStep(g_fOuterGlowMin, g_fOuterGlowMax, distance);
    float4 glowColour = float4(g_xOuterGlowColour.rgb * colour.a, g_xOuterGlowColour.a * colour.a * glow);
    float4 plain = float4(fill.rgb, fill.a * coverage);
    return lerp(plain, lerp(glowColour, fill * g_fInnerAlpha, coverage), float(g_bOuterGlow));
}

// Lines of one colour from end to end, in pixels of the picture or in the world.

struct LineVertex
{
    float4 position : SV_Position;
    float4 colour : Colour;
};

[shader("vertex")]
LineVertex LineVertexShader(float3 position : SV_Position, float4 colour : Colour, uint isWorld : IsWorld)
{
    LineVertex o;
    float2 screen = position.xy * 2 * g_xRcpScreenDims;
    o.position = isWorld != 0 ? mul(float4(position, 1), g_xViewProj) : float4(screen.x - 1, 1 - screen.y, 0, 1);
    o.colour = colour;
    return o;
}

// Into a target that converts to the screen's colours.
[shader("pixel")]
float4 LinePixel(LineVertex input) : SV_Target
{
    return float4(pow(input.colour.rgb, 2.2), input.colour.a);
}
