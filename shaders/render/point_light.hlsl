// Lamps that shine from a point, all round or into a cone.

#include "render/lights.hlsli"

cbuffer PointParams : register(b4)
{
    float2 g_xCameraTanHalfFOV;
    float2 g_xTwoOverScreenDims;
    float3 g_xLightPos;
    float g_fLightRadius;
    float4x4 g_xLightOrientation;
    float4x4 g_xCustomVolumeMatrix;
    float3 g_xLightDir; // backwards
    float g_fRcpLightRadius;
    float g_fLightFalloffScale;
    float g_fLightFalloffPower;
    float g_fLightAngleOuter;
    float g_fRcpLightAngleRange;
    float3 g_xLightColour;
    bool g_bUseLimitAngles;
    float g_fArcCosLimitAngle; // half of the mesh's opening
    float g_fRcpProjCubeLerpDist;
    bool g_bUseProjCube;
    bool g_bUseDualProjCube;
    float g_fLightMeshRadius;
    float2 g_xDepthProjection;
    float g_fShadowStrength;
};

TextureCube g_xProjCubeMap : register(t26);
TextureCube g_xProjCubeMapBlurred : register(t27);
TextureCube g_xShadowCubeMap : register(t29);

// Spheres and cones. place: the angle around the axis, the part of the opening, the part of the radius.
[shader("vertex")]
float4 RoundLightVertex(float3 place : Position) : SV_Position
{
    float opening = place.y * g_fArcCosLimitAngle;
    float3 direction = float3(float2(cos(place.x), sin(place.x)) * sin(opening), cos(opening));
    float3 offset = mul(float4(direction, 0), g_xLightOrientation).xyz * place.z * g_fLightMeshRadius;
    return ProjectVolumeCorner(g_xLightPos + offset);
}

[shader("vertex")]
float4 BoxLightVertex(float3 corner : Position) : SV_Position
{
    return ProjectVolumeCorner(mul(float4(corner, 1), g_xCustomVolumeMatrix).xyz);
}

// Sharp near the lamp, blurred further away.
float3 ReadCubes(float3 toLight, float distance)
{
    float3 direction = mul(g_xLightOrientation, float4(-toLight, 0)).xyz;
    float3 colour = g_xProjCubeMap.SampleLevel(g_xTrilinearClamp, direction, 0).rgb;
    if (g_bUseDualProjCube)
    {
        float3 blurred = g_xProjCubeMapBlurred.SampleLevel(g_xTrilinearClamp, direction, 0).rgb;
        colour = lerp(colour, blurred, saturate(distance * g_fRcpProjCubeLerpDist));
    }
    return colour;
}

// How much of the lamp is seen from a place. A few rays side by side, or edges would be jagged.
float ReadShadow(float3 fromLight, float3 normal)
{
    float spread = g_uShadowSamples > 0 ? 0.003 * g_fShadowSpread : 0.004;
    // A wide disc would meet the surface itself, where that slopes.
    fromLight += g_uShadowSamples > 0 ? normal * (spread * length(fromLight)) : 0;
    float3 size = abs(fromLight);
    float ahead = max(size.x, max(size.y, size.z));
    // A little nearer, or the wall that the lamp hangs on would shade itself.
    float depth = g_xDepthProjection.x + g_xDepthProjection.y / (ahead - 0.015 * min(ahead, 1));
    float3 aside = spread * ahead * SafeNormalise(cross(fromLight, size.y < ahead ? float3(0, 1, 0) : float3(1, 0, 0)));
    float3 across = spread * ahead * SafeNormalise(cross(fromLight, aside));
    float lit = 0;
    [branch] if (g_uShadowSamples > 0)
    {
        for (uint i = 0; i < g_uShadowSamples; ++i)
        {
            float2 place = ShadowPlace(i);
            float3 ray = fromLight + aside * place.x + across * place.y;
            lit += g_xShadowCubeMap.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, ray, depth);
        }
        return lit / g_uShadowSamples;
    }
    lit += g_xShadowCubeMap.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, fromLight + aside, depth);
    lit += g_xShadowCubeMap.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, fromLight - aside, depth);
    lit += g_xShadowCubeMap.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, fromLight + across, depth);
    lit += g_xShadowCubeMap.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, fromLight - across, depth);
    return lit / 4;
}

float4 LightFromPoint(float2 place, bool hasCube)
{
    LitPixel pixel = ReadLitPixel(place, g_xCameraTanHalfFOV, g_xTwoOverScreenDims);
    float distance = max(length(g_xLightPos - pixel.position), 1e-6);
    float3 toLight = (g_xLightPos - pixel.position) / distance;
    float3 colour =
        g_xLightColour * DistanceFalloff(distance * g_fRcpLightRadius, g_fLightFalloffScale, g_fLightFalloffPower);
    float cone = ConeFalloff(dot(toLight, g_xLightDir), g_fLightAngleOuter, g_fRcpLightAngleRange);
    colour *= g_bUseLimitAngles ? cone : 1;
    [branch] if (g_fShadowStrength > 0 && distance < g_fLightRadius && dot(pixel.surface.normal, toLight) > 0)
    {
        colour *= lerp(1, ReadShadow(pixel.position - g_xLightPos, pixel.surface.normal), g_fShadowStrength);
    }
    if (hasCube)
    {
        colour *= ReadCubes(toLight, distance);
    }
    return Shade(pixel, toLight, colour);
}

[shader("pixel")]
float4 PointLightPixel(float4 position : SV_Position) : SV_Target
{
    return LightFromPoint(position.xy, false);
}

[shader("pixel")]
float4 CubePointLightPixel(float4 position : SV_Position) : SV_Target
{
    return LightFromPoint(position.xy, true);
}
