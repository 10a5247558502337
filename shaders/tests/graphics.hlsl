// What the tests and benchmarks of the graphics layer draw with.

struct Coloured
{
    float4 position : SV_Position;
    float4 colour : Colour;
};

struct Textured
{
    float4 position : SV_Position;
    float4 colour : Colour;
    float2 uv : Texcoord0;
};

cbuffer TestConstants : register(b1)
{
    float4 g_xColour;
    float4 g_xPlace; // scale and offset in clip space
};

Texture2D g_xTexture : register(t1);
Texture2D g_xDepth : register(t2);
SamplerState g_xSampler : register(s2);

[shader("vertex")]
Coloured TriangleVertex(float2 position : SV_Position, float4 colour : Colour)
{
    Coloured o;
    o.position = float4(position, 0, 1);
    o.colour = colour;
    return o;
}

[shader("pixel")]
float4 TrianglePixel(Coloured i) : SV_Target
{
    return i.colour;
}

struct ThreeTargets
{
    float4 first : SV_Target0;
    float4 second : SV_Target1;
    float4 third : SV_Target2;
};

[shader("pixel")]
ThreeTargets ThreeTargetsPixel(Coloured i)
{
    ThreeTargets o;
    o.first = i.colour;
    o.second = i.colour;
    o.third = i.colour;
    return o;
}

// A rectangle of four vertices, at the place of the constants.
[shader("vertex")]
float4 PlacedVertex(uint id : SV_VertexID) : SV_Position
{
    return float4(float2(id & 1, id >> 1) * g_xPlace.xy + g_xPlace.zw, 0.5, 1);
}

[shader("pixel")]
float4 ColourPixel() : SV_Target
{
    return g_xColour;
}

[shader("pixel")]
float4 ColourAndTexturePixel(float4 position : SV_Position) : SV_Target
{
    return g_xColour + g_xTexture.Sample(g_xSampler, float2(0.5, 0.5));
}

[shader("pixel")]
float4 DepthPixel(float4 position : SV_Position) : SV_Target
{
    return float4(g_xDepth.Load(int3(position.xy, 0)).r, 0, 0, 1);
}

// The colour comes first here and last in the vertex shader: stages are matched by name.
[shader("vertex")]
Textured QuadVertex(float2 position : SV_Position, float2 uv : Texcoords, float4 colour : Colour)
{
    Textured o;
    o.position = float4(position, 0, 1);
    o.uv = uv;
    o.colour = colour;
    return o;
}

[shader("pixel")]
float4 QuadPixel(float2 uv : TEXCOORD, float4 colour : COLOUR0) : SV_Target
{
    return g_xTexture.Sample(g_xSampler, uv) * colour;
}

Texture1D g_xLine : register(t3);
Texture2DArray g_xLayers : register(t4);
Texture3D g_xVolume : register(t5);
TextureCube g_xCube : register(t6);
Texture2D<uint> g_xNumbers : register(t7);

// One channel from each kind of texture: the last texel, the second layer, the second slice, the face below, and what
// the number says.
[shader("pixel")]
float4 KindsPixel(float4 position : SV_Position) : SV_Target
{
    return float4(g_xLine.Sample(g_xSampler, 0.9).r + g_xNumbers.Load(int3(0, 0, 0)) / 255.0,
                  g_xLayers.SampleLevel(g_xSampler, float3(0.5, 0.5, 1), 1).r,
                  g_xVolume.Sample(g_xSampler, float3(0.5, 0.5, 0.9)).r,
                  g_xCube.Sample(g_xSampler, float3(0, -1, 0)).r);
}
