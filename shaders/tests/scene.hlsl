// A small lit scene for the tests of the renderer.

#include "render/common.hlsli"

// Albedo comes from the vertices' colours, light from the upper left behind the camera.
[shader("pixel")]
GBuffer SceneMaterialPixel(MaterialInput i)
{
    float3 normal = normalize(i.normal);
    float light = 0.2 + 1.2 * saturate(dot(normal, normalize(float3(-0.5, -1, -0.7))));
    return WriteGBuffer(i.colour.rgb * light, normal, 0, i.viewDepth, i.colour.rgb);
}

Texture2D g_xLight : register(t0);

[shader("pixel")]
float4 SceneToneMapPixel(float4 position : SV_Position) : SV_Target
{
    float3 light = g_xLight.Load(int3(position.xy, 0)).rgb;
    return float4(light / (light + 0.6), 1);
}
