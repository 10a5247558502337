// Grass and weeds near the camera: pictures that stand on the ground.

#include "render/common.hlsli"

Texture2D g_xCoverTexture : register(t4);

struct CoverStyle
{
    float4 size; // width, height; how large it is at a distance: z + w x distance
    float4 uv;
    float4 sway;
};

cbuffer GroundCoverConstants : register(b5)
{
    float4 g_xBillboardRight;
    float4 g_xMaterialRow;
    float4 g_axSwings[16];
    CoverStyle g_xCoverStyles[100];
};

struct CoverInput
{
    float3 foot : Position;
    float4 normal : Normal; // w: how large it is
    float4 light : Colour;
    uint4 kind : Texcoord0; // corner, swing, style
};

struct CoverCorner
{
    float4 position : SV_Position;
    float3 normal : Normal;
    float4 light : Colour; // w: view depth
    float3 uv : Texcoord0; // z: how bright it is
};

[shader("vertex")]
CoverCorner GroundCoverVertexShader(CoverInput i)
{
    CoverStyle style = g_xCoverStyles[i.kind.z];
    float top = i.kind.x < 2 ? 1 : 0;
    float side = i.kind.x == 0 || i.kind.x == 3 ? -0.5 : 0.5;
    float2 size = style.size.xy * i.normal.w * saturate(style.size.z + style.size.w * distance(i.foot, g_xCamPos));

    // They don't quite face the camera, each in its own way.
    float3 right = g_xBillboardRight.xyz;
    float3 ahead = float3(-right.z, 0, right.x);
    right = right * 0.8 + ahead * (0.6 * (i.kind.y / 7.5 - 1));

    float3 place = i.foot + right * (side * size.x) + g_axSwings[i.kind.y].xyz * (style.sway.x * top);
    place.y -= top * size.y;
    CoverCorner o;
    o.position = mul(float4(place, 1), g_xViewProj);
    o.normal = i.normal.xyz;
    o.light = float4(i.light.rgb, o.position.w);
    o.uv = float3(style.uv.xy + float2(side + 0.5, 1 - top) * style.uv.zw, lerp(0.7, 1.1, top));
    return o;
}

[shader("pixel")]
GBuffer GroundCoverPixel(CoverCorner i)
{
    float4 texel = g_xCoverTexture.Sample(g_xTrilinearClamp, i.uv.xy);
    if (texel.a < 0.5)
    {
        discard;
    }
    float3 albedo = texel.rgb * i.uv.z;
    GBuffer o = WriteGBuffer(albedo * i.light.rgb, SafeNormalise(i.normal), g_xMaterialRow.x, i.light.w, albedo);
    o.albedo.a = 0;
    return o;
}
