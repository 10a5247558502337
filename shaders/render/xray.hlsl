// Cuts a model open along a capsule, as an x-ray shows it: darkness where the capsule covers the model, its skin as a
// thin shell, and what is inside.

#include "render/material.hlsli"

cbuffer XRaySphereCB_VS : register(b7)
{
    float4x4 g_xCapsuleWorldViewProj;
    float4 g_xSphereCentre; // radius along each axis, length of the segment
};

cbuffer XRaySphereConstants : register(b8)
{
    float4 g_x2DCapsule1; // as slopes from the camera: right, down; view depth; radius
    float4 g_x2DCapsule2;
    float4 g_xFadeParams; // 1 / the share of the radius in which it fades; how much of the skin is left; unused
    float4 g_xTwoOverScreen; // from pixels to slopes: scale, then offset
    float4 g_xCameraTanHalfFOV;
    float4 g_xSphereColour;
};

// position.w: 0 at the segment's start, 1 at its end.
[shader("vertex")]
float4 XRayCapsuleVertex(float4 position : Position) : SV_Position
{
    float3 place = position.xyz * g_xSphereCentre.xyz + float3(0, 0, position.w * g_xSphereCentre.w);
    return mul(float4(place, 1), g_xCapsuleWorldViewProj);
}

// 1 well inside the capsule as it is seen, 0 at its rim.
float CapsuleFade(float2 pixel)
{
    float2 slope = (pixel * g_xTwoOverScreen.xy - g_xTwoOverScreen.zw) * g_xCameraTanHalfFOV.xy;
    float2 way = g_x2DCapsule2.xy - g_x2DCapsule1.xy;
    float share = saturate(dot(slope - g_x2DCapsule1.xy, way) / max(dot(way, way), 1e-9));
    float radius = lerp(g_x2DCapsule1.w, g_x2DCapsule2.w, share);
    float distance = length(slope - g_x2DCapsule1.xy - way * share);
    return saturate((1 - distance / max(radius, 1e-6)) * g_xFadeParams.x);
}

[shader("pixel")]
float4 XRayCapsulePixel(float4 position : SV_Position) : SV_Target
{
    return float4(g_xSphereColour.rgb, saturate(CapsuleFade(position.xy) * g_xSphereColour.a));
}

[shader("pixel")]
float4 XRayModelPixel(MaterialInput i) : SV_Target
{
    MaterialSurface surface = ReadMaterial(i, ~0);
    float rim = 1 - abs(dot(surface.normal, ViewRay(i.position.xy)));
    float3 bone = lerp(Luminance(surface.albedo), surface.albedo, 0.35);
    float3 colour = bone * (0.25 + 0.75 * (1 - rim)) + float3(0.2, 0.35, 0.5) * rim * rim;
    float kept = lerp(rim * rim, 1, g_xFadeParams.y);
    return float4(colour, CapsuleFade(i.position.xy) * kept);
}
