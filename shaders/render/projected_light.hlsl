// Lamps that shine into a frustum: spots, and projectors of pictures.

#include "render/lights.hlsli"

cbuffer ProjectorParams : register(b4)
{
    float2 g_xCameraTanHalfFOV;
    float2 g_xTwoOverScreenDims;
    float4x4 g_xProjectorMatrix; // from the camera's space to the picture
    float4 g_xProjectionDirection;
    float4 g_xDetailOffsetScale;
    float3 g_xProjectorPos;
    bool g_bUseTexture;
    float3 g_xLightColour;
    float g_fDistanceFade;
    float g_fLightFalloffScale;
    float g_fLightFalloffPower;
    float g_fAngularFalloffOfs;
    float g_fAngularFalloffScale;
    float g_fMinRange;
    float g_fRcpRange;
    float g_fShadowStrength;
    bool g_bUseDetailTexture;
};

Texture2D g_xProjectedTexture : register(t1);
Texture2D g_xProjectedDetailTexture : register(t2);
Texture2D g_xShadowTexture : register(t3);

[shader("vertex")]
float4 ProjectedLightVertex(float3 corner : Position) : SV_Position
{
    return ProjectVolumeCorner(corner);
}

// What arrives at a place, but for picture and cone.
float3 ProjectedColour(float3 position)
{
    float part = (dot(position - g_xProjectorPos, g_xProjectionDirection.xyz) - g_fMinRange) * g_fRcpRange;
    float falloff = part > 0 ? DistanceFalloff(part, g_fLightFalloffScale, g_fLightFalloffPower) : 0;
    return g_xLightColour * g_fDistanceFade * falloff;
}

// How much of the light reaches a place in the camera's space.
float ReadShadow(float3 viewPosition)
{
    float4 place = mul(float4(viewPosition, 1), g_xProjectorMatrix);
    place.xyz /= max(place.w, 1e-6);
    float lit = 1;
    [branch] if (g_fShadowStrength > 0 && place.z < 1)
    {
        lit = g_xShadowTexture.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, place.xy, place.z);
        for (uint i = 0; i < g_uShadowSamples; ++i)
        {
            float2 there = place.xy + ShadowPlace(i) * (0.0015 * g_fShadowSpread);
            lit += g_xShadowTexture.SampleCmpLevelZero(g_xShadowCmpSamplerLessEqual, there, place.z);
        }
        lit /= g_uShadowSamples + 1;
    }
    return lerp(1, lit, g_fShadowStrength);
}

[shader("pixel")]
float4 SpotLightPixel(float4 position : SV_Position) : SV_Target
{
    LitPixel pixel = ReadLitPixel(position.xy, g_xCameraTanHalfFOV, g_xTwoOverScreenDims);
    float3 toLight = SafeNormalise(g_xProjectorPos - pixel.position);
    float cone = ConeFalloff(-dot(toLight, g_xProjectionDirection.xyz), g_fAngularFalloffOfs, g_fAngularFalloffScale);
    return Shade(pixel, toLight, ProjectedColour(pixel.position) * cone * ReadShadow(pixel.viewPosition));
}

[shader("pixel")]
float4 ProjectorPixel(float4 position : SV_Position) : SV_Target
{
    LitPixel pixel = ReadLitPixel(position.xy, g_xCameraTanHalfFOV, g_xTwoOverScreenDims);
    float4 projected = mul(float4(pixel.viewPosition, 1), g_xProjectorMatrix);
    float2 uv = projected.xy / max(projected.w, 1e-6);

    // With a little room: the volume's own edge is straighter than one from the G-buffer's depth.
    float3 colour = all(abs(uv - 0.5) < 0.503) ? ProjectedColour(pixel.position) : 0;

    // The largest mip: neighbours on the screen may be far apart in the picture, which would show as seams.
    if (g_bUseTexture)
    {
        colour *= g_xProjectedTexture.SampleLevel(g_xTrilinearClamp, uv, 0).rgb;
    }
    if (g_bUseDetailTexture)
    {
        float2 detailUv = uv * g_xDetailOffsetScale.zw + g_xDetailOffsetScale.xy;
        colour *= g_xProjectedDetailTexture.SampleLevel(g_xTrilinearWrap, detailUv, 0).rgb;
    }
    bool isParallel = all(mul(g_xProjectorMatrix, float4(0, 0, 0, 1)).xyz == 0);
    float3 toLight = isParallel ? -g_xProjectionDirection.xyz : SafeNormalise(g_xProjectorPos - pixel.position);
    return Shade(pixel, toLight, colour * ReadShadow(pixel.viewPosition));
}
