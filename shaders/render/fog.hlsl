// Fog over the lit scene.

#include "render/sky.hlsli"

Texture2D g_xDepthTexture : register(t0); // as the depth target holds it

// The glow around a sun lies in the haze between us and the distance. A disc stands behind it.
float GlowAmount(float power)
{
    return g_fGlowInFog * saturate(2 - power / 100);
}

// Blended over the picture, where the sky isn't.
[shader("pixel")]
float4 FogPixel(float4 position : SV_Position) : SV_Target
{
    float depth = g_xDepthTexture.Load(int3(position.xy, 0)).r;
    float viewDepth = g_xDepthProjViewUnpack.x / (g_xDepthProjViewUnpack.y - depth);
    float3 direction = SafeNormalise(g_xCamPos - WorldPosition(position.xy, 1));
    float3 colour =
        AddSuns(g_xFogColour, direction, GlowAmount(g_fSunGradientPower1), GlowAmount(g_fSunGradientPower2));
    return float4(colour, FogAmount(viewDepth));
}
