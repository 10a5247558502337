// Fog over the lit scene.

#include "render/common.hlsli"

Texture2D g_xDepthTexture : register(t0); // as the depth target holds it

// Blended over the picture, where the sky isn't.
[shader("pixel")]
float4 FogPixel(float4 position : SV_Position) : SV_Target
{
    float depth = g_xDepthTexture.Load(int3(position.xy, 0)).r;
    float viewDepth = g_xDepthProjViewUnpack.x / (g_xDepthProjViewUnpack.y - depth);
    return float4(FogColour(ViewRay(position.xy)), FogAmount(viewDepth));
}
