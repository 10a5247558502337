// What a material makes of a surface. One set of functions serves every material: each looks at the features that the
// program found in the material's key and record. Entry points pass as `kept` those that they can do; what is left out
// costs nothing.

#include "render/common.hlsli"

// Maps: the first material's at even bits, the second's at odd ones, in the order of the slots.
static const uint kAlbedoMap = 1 << 0;
static const uint kNormalMap = 1 << 2;
static const uint kSpecularMap = 1 << 4;
static const uint kTransparencyMap = 1 << 6;
static const uint kGlowMap = 1 << 8;
static const uint kSurroundingsMap = 1 << 10;
static const uint kMirrorMap = 1 << 12;
static const uint kHeightMap = 1 << 14;
static const uint kAlbedoDetailMap = 1 << 16;
static const uint kNormalDetailMap = 1 << 18;
static const uint kAllMaps = 0x55555;

static const uint kHasSecond = 1 << 20;
static const uint kRefracts = 1 << 22;
static const uint kIsAdditive = 1 << 23;
static const uint kIsBlended = 1 << 24;
static const uint kIsAlbedoOnly = 1 << 26; // a decal that leaves the light below it
static const uint kIsSoft = 1 << 27;
static const uint kIsModel = 1 << 28;      // its vertices carry no baked light

cbuffer MaterialFlagsConstants : register(b6)
{
    uint g_uMaterialFeatures;
};

Texture2D g_xSceneCopy : register(t2);
Texture2D g_xSceneSurface : register(t3); // G-buffer 1

Texture2D g_xAlbedoMap1 : register(t4);
Texture2D g_xNormalMap1 : register(t5);
Texture2D g_xSpecularMap1 : register(t6);
Texture2D g_xTransparencyMap1 : register(t7);
Texture2D g_xGlowMap1 : register(t8);
TextureCube g_xSurroundingsMap1 : register(t9);
Texture2D g_xMirrorMap1 : register(t10);
Texture2D g_xHeightMap1 : register(t11);
Texture2D g_xAlbedoDetailMap1 : register(t12);
Texture2D g_xNormalDetailMap1 : register(t13);

Texture2D g_xAlbedoMap2 : register(t14);
Texture2D g_xNormalMap2 : register(t15);
Texture2D g_xSpecularMap2 : register(t16);
Texture2D g_xTransparencyMap2 : register(t17);
Texture2D g_xGlowMap2 : register(t18);
TextureCube g_xSurroundingsMap2 : register(t19);
Texture2D g_xMirrorMap2 : register(t20);
Texture2D g_xHeightMap2 : register(t21);
Texture2D g_xAlbedoDetailMap2 : register(t22);
Texture2D g_xNormalDetailMap2 : register(t23);

// One material at one place.
struct MaterialLayer
{
    float3 albedo;
    float opacity;
    float2 slope; // of the normal along tangent and binormal
    float specular;
    float glow;
    float3 mirrored;
    float materialRow;
};

// All the surface's own properties.
struct MaterialSurface
{
    float3 albedo;
    float opacity;
    float3 normal;
    float specular;
    float3 light; // that it has without any lamp
    float materialRow;
};

struct TangentFrame
{
    float3 normal;
    float3 tangent;
    float3 binormal;
    float3 ray; // from the camera
};

TangentFrame MakeTangentFrame(MaterialInput i)
{
    TangentFrame frame;
    frame.normal = SafeNormalise(i.normal);
    frame.tangent = SafeNormalise(i.tangent.xyz);
    frame.binormal = cross(frame.normal, frame.tangent) * i.tangent.w;
    frame.ray = ViewRay(i.position.xy);
    return frame;
}

float3 TurnNormal(TangentFrame frame, float2 slope)
{
    float depth = sqrt(max(1 - dot(slope, slope), 0.01));
    return SafeNormalise(frame.tangent * slope.x + frame.binormal * slope.y + frame.normal * depth);
}

// Moves the texture where the surface looks higher or lower than it is.
float2 ShiftByHeight(TangentFrame frame, float2 uv, float height, MaterialConstants material)
{
    float2 along = float2(dot(frame.ray, frame.tangent), dot(frame.ray, frame.binormal));
    float towards = max(-dot(frame.ray, frame.normal), 0.2);
    return uv - along / towards * (height * material.m_fParallaxScale + material.m_fParallaxBias);
}

// Both sides of ?: are always worked out, so what costs something stands in an if.
bool Has(uint kept, uint feature)
{
    return (kept & feature) != 0 && (g_uMaterialFeatures & feature) != 0;
}

// The same text for the textures of either material.
#define MATERIAL_LAYER(Name, N)                                                                                        \
    MaterialLayer Name(TangentFrame frame, float2 uv, uint kept)                                                       \
    {                                                                                                                  \
        MaterialConstants material = g_xMaterial##N;                                                                   \
        MaterialLayer o;                                                                                               \
        o.albedo = 1;                                                                                                  \
        o.opacity = 1;                                                                                                 \
        o.slope = 0;                                                                                                   \
        o.specular = 1;                                                                                                \
        o.glow = 1;                                                                                                    \
        o.mirrored = 0;                                                                                                \
        o.materialRow = material.m_fMaterialIndex;                                                                     \
        if (Has(kept, kHeightMap * N))                                                                                 \
        {                                                                                                              \
            uv = ShiftByHeight(frame, uv, g_xHeightMap##N.Sample(g_xTrilinearWrap, uv).r, material);                   \
        }                                                                                                              \
        if (Has(kept, kAlbedoMap * N))                                                                                 \
        {                                                                                                              \
            o.albedo = g_xAlbedoMap##N.Sample(g_xFilteredWrap, uv).rgb;                                                \
        }                                                                                                              \
        if (Has(kept, kAlbedoDetailMap * N))                                                                           \
        {                                                                                                              \
            float2 place = uv * material.m_fAlbedoDetailUVScale;                                                       \
            float3 detail = g_xAlbedoDetailMap##N.Sample(g_xFilteredWrap, place).rgb * 2 - 1;                          \
            o.albedo *= 1 + detail * material.m_fAlbedoDetailValueScale;                                               \
        }                                                                                                              \
        if (Has(kept, kTransparencyMap * N))                                                                           \
        {                                                                                                              \
            o.opacity = Transparency(g_xTransparencyMap##N.Sample(g_xTrilinearWrap, uv));                              \
        }                                                                                                              \
        if (Has(kept, kNormalMap * N))                                                                                 \
        {                                                                                                              \
            o.slope = g_xNormalMap##N.Sample(g_xFilteredWrap, uv).xy * 2 - 1;                                          \
        }                                                                                                              \
        if (Has(kept, kNormalDetailMap * N))                                                                           \
        {                                                                                                              \
            float2 place = uv * material.m_fNormalDetailUVScale;                                                       \
            float2 detail = g_xNormalDetailMap##N.Sample(g_xFilteredWrap, place).xy * 2 - 1;                           \
            o.slope += detail * material.m_fNormalDetailValueScale;                                                    \
        }                                                                                                              \
        if (Has(kept, kSpecularMap * N))                                                                               \
        {                                                                                                              \
            o.specular = g_xSpecularMap##N.Sample(g_xTrilinearWrap, uv).r;                                             \
        }                                                                                                              \
        if (Has(kept, kGlowMap * N))                                                                                   \
        {                                                                                                              \
            o.glow = g_xGlowMap##N.Sample(g_xTrilinearWrap, uv).r;                                                     \
        }                                                                                                              \
        if (Has(kept, kSurroundingsMap * N))                                                                           \
        {                                                                                                              \
            float3 way = reflect(frame.ray, TurnNormal(frame, o.slope));                                               \
            o.mirrored = g_xSurroundingsMap##N.Sample(g_xTrilinearWrap, way).rgb * material.m_fReflectivity;           \
        }                                                                                                              \
        if (Has(kept, kMirrorMap * N))                                                                                 \
        {                                                                                                              \
            o.mirrored *= g_xMirrorMap##N.Sample(g_xTrilinearWrap, uv).r;                                              \
        }                                                                                                              \
        return o;                                                                                                      \
    }

MATERIAL_LAYER(ReadFirstLayer, 1)
MATERIAL_LAYER(ReadSecondLayer, 2)

MaterialLayer BlendLayers(MaterialLayer a, MaterialLayer b, float share)
{
    MaterialLayer o;
    o.albedo = lerp(a.albedo, b.albedo, share);
    o.opacity = lerp(a.opacity, b.opacity, share);
    o.slope = lerp(a.slope, b.slope, share);
    o.specular = lerp(a.specular, b.specular, share);
    o.glow = lerp(a.glow, b.glow, share);
    o.mirrored = lerp(a.mirrored, b.mirrored, share);
    o.materialRow = share < 0.5 ? a.materialRow : b.materialRow;
    return o;
}

// With a second material the vertices' alpha is the first one's share, else the opacity of what is blended.
MaterialSurface ReadMaterial(MaterialInput i, uint kept)
{
    TangentFrame frame = MakeTangentFrame(i);
    MaterialLayer layer = ReadFirstLayer(frame, i.uv.xy, kept);
    if (Has(kept, kHasSecond))
    {
        layer = BlendLayers(layer, ReadSecondLayer(frame, i.uv.zw, kept), 1 - i.colour.a);
    }
    else if (Has(kept, kIsBlended))
    {
        layer.opacity *= i.colour.a;
    }

    MaterialSurface o;
    o.albedo = layer.albedo * g_xAlbedoModifier;
    o.opacity = layer.opacity;
    o.normal = TurnNormal(frame, layer.slope);
    o.specular = layer.specular;
    o.materialRow = layer.materialRow;
    float3 light = AmbientLight(o.normal);
    if (!Has(kept, kIsModel))
    {
        light += i.colour.rgb * g_xMaterial1.m_fPrelightDiffuseStrength;
    }
    float3 glow = g_xSelfIlluminationParameters.rgb + o.albedo * g_xSelfIlluminationParameters.w;
    o.light = o.albedo * light + glow * layer.glow + layer.mirrored;
    return o;
}

// Boughs before the camera would hide who walks below them: they dissolve. Their vertices have no alpha.
float DissolveNearCamera(MaterialInput i)
{
    static const float kGone = 1.2, kWhole = 4; // metres
    return saturate((i.viewDepth - kGone) / (kWhole - kGone)) + i.colour.a - PixelNoise(i.position.xy);
}

// For opaque materials and decals. Each target of a decal is blended by its own alpha.
GBuffer WriteMaterial(MaterialInput i, uint kept)
{
    MaterialSurface surface = ReadMaterial(i, kept);
    GBuffer o = WriteGBuffer(surface.light, surface.normal, surface.materialRow, i.viewDepth, surface.albedo);
    o.albedo.a = surface.specular;
    if (Has(kept, kIsBlended))
    {
        o.light.a = Has(kept, kIsAlbedoOnly) ? 0 : surface.opacity;
        o.surface.a = surface.opacity;
        o.albedo.a = surface.opacity;
        if (Has(kept, kIsAdditive))
        {
            o.light.rgb *= o.light.a;
            o.surface.rgb = 0;
            o.albedo.rgb *= surface.opacity;
        }
    }
    else if (kept & (kTransparencyMap | kTransparencyMap << 1))
    {
        clip(surface.opacity - 0.5);
        if (!Has(kept, kHasSecond))
        {
            clip(DissolveNearCamera(i));
        }
    }
    return o;
}

// For what is drawn over the lit picture.
float4 WriteTranslucentMaterial(MaterialInput i, uint kept)
{
    MaterialSurface surface = ReadMaterial(i, kept);
    float3 fog = FogColour(ViewRay(i.position.xy)) * g_fFogColourMult;
    float3 colour = lerp(surface.light, fog, FogAmount(i.viewDepth));
    if (Has(kept, kRefracts))
    {
        // The surface itself covers what it bends, so nothing is blended. What is bent must lie behind it.
        float2 straight = i.position.xy * g_xRcpScreenDims;
        float2 lean = mul(float4(surface.normal, 0), g_xView).xy;
        float2 bent = straight + lean * g_xMaterial1.m_fRefractivity * 0.1 / max(i.viewDepth, 1);
        bent = g_xSceneSurface.SampleLevel(g_xPointClamp, bent, 0).w > i.viewDepth ? bent : straight;
        float3 behind = g_xSceneCopy.SampleLevel(g_xFilteredClamp, bent, 0).rgb;
        float share = g_xMaterial1.m_bRefractionBlendBackground ? 1 - surface.opacity : 1;
        return float4(colour * surface.opacity + behind * share, 1);
    }
    if (Has(kept, kIsSoft))
    {
        // Mist has no edge where something stands in it.
        static const float kDepthToHide = 14; // metres
        float behind = g_xSceneSurface.Load(int3(i.position.xy, 0)).w - i.viewDepth;
        surface.opacity *= saturate(behind / kDepthToHide);
    }
    return float4(colour, surface.opacity);
}
