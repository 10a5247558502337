// Particles: quads that face the camera, or that are stretched along their way.

#include "render/common.hlsli"

Texture2D g_xEffectTexture : register(t0);
Texture2D g_xSurfaceTexture : register(t1); // G-buffer 1
Texture2D g_xScreenTexture : register(t2);

struct ParticleInput
{
    float4 position : Position; // w: how much of the first texture coordinates shows
    float4 colour : Colour;
    float2 uv : Texcoord0;
    float2 nextUV : Texcoord1;
    float2 blend : Texcoord2; // metres in which it fades before a surface, fog
};

struct ParticleCorner
{
    float4 position : SV_Position;
    float4 colour : Colour;
    float4 uv : Texcoord0;
    float4 blend : Texcoord1; // the same, frame weight, view depth
};

[shader("vertex")]
ParticleCorner ParticleVertexShader(ParticleInput i)
{
    ParticleCorner o;
    o.position = mul(float4(i.position.xyz, 1), g_xViewProj);
    o.colour = i.colour;
    o.uv = float4(i.uv, i.nextUV);
    o.blend = float4(i.blend, i.position.w, o.position.w);
    return o;
}

// Pictures of trails run on around u; at the other two edges they end.
float4 SampleFrame(float2 uv)
{
    float2 size;
    g_xEffectTexture.GetDimensions(size.x, size.y);
    float edge = 0.5 / size.y;
    return g_xEffectTexture.Sample(g_xTrilinearWrap, float2(uv.x, clamp(uv.y, edge, 1 - edge)));
}

float4 SampleFrames(ParticleCorner i)
{
    float4 current = SampleFrame(i.uv.xy);
    float4 next = SampleFrame(i.uv.zw);
    return lerp(next, current, i.blend.z);
}

// 0 where it cuts through a surface.
float SoftEdge(ParticleCorner i)
{
    float surface = g_xSurfaceTexture.Load(int3(i.position.xy, 0)).w;
    return i.blend.x > 0 ? saturate(abs(surface - i.blend.w) / i.blend.x) : 1;
}

[shader("pixel")]
float4 ParticlePixel(ParticleCorner i) : SV_Target
{
    float4 colour = SampleFrames(i) * i.colour;
    colour.a *= SoftEdge(i);
    if (i.blend.y > 0.5)
    {
        float3 fogColour = i.blend.y > 1.5 ? 0 : FogColour(ViewRay(i.position.xy));
        colour.rgb = lerp(colour.rgb, fogColour, FogAmount(i.blend.w));
    }
    return colour;
}

// Red and green of the texture say how far the scene is moved, the colour how strongly.
[shader("pixel")]
float4 RefractingParticlePixel(ParticleCorner i) : SV_Target
{
    float4 texel = SampleFrames(i);
    float2 strength = texel.a * SoftEdge(i) * i.colour.a * i.colour.rg;
    if (min(strength.x, strength.y) < 0.0001)
    {
        discard;
    }
    float2 offset = (texel.rg - 0.5) * strength / (i.blend.w + 10);
    return float4(g_xScreenTexture.Sample(g_xFilteredClamp, i.position.xy * g_xRcpScreenDims + offset).rgb, 1);
}
