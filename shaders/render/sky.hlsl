#include "render/sky.hlsli"

struct SkyInput
{
    float4 position : SV_Position;
    float3 direction : Texcoords;
};

// The whole target, just before the far end of the depth range.
[shader("vertex")]
SkyInput SkyVertex(uint id : SV_VertexID)
{
    SkyInput o;
    o.position = float4(float2((id << 1) & 2, id & 2) * float2(2, -2) + float2(-1, 1), 0.999999, 1);
    o.direction = -mul(o.position, g_xFrustumToCamDir).xyz;
    return o;
}

[shader("pixel")]
GBuffer SkyPixel(SkyInput i)
{
    float3 direction = SafeNormalise(i.direction);
    GBuffer o;
    o.light = float4(min(AddSuns(SkyColour(direction), direction, 1, 1), 31.875), 1);
    o.surface = float4(0.000158114, 0.000158114, 0, g_fDistance);
    o.albedo = 0;
    return o;
}
