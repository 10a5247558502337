// What the tests of the graphics layer draw with.

struct Varying
{
    float4 position : SV_Position;
    float4 colour : Colour;
};

[shader("vertex")]
Varying TriangleVertex(float2 position : Position, float4 colour : Colour)
{
    Varying o;
    o.position = float4(position, 0, 1);
    o.colour = colour;
    return o;
}

[shader("pixel")]
float4 TrianglePixel(Varying i) : SV_Target
{
    return i.colour;
}
