// What shaders share: the frame's constants, the G-buffer, a material's constants.
//
// Space is the program's own: x right, y DOWN, z forward, and pixels count downwards too, so nothing here changes a
// sign. Vectors are rows: mul(v, M). Only registers that an entry point uses are left in its code.

#pragma pack_matrix(row_major)

cbuffer FrameConstants : register(b0)
{
    float4x4 g_xView;
    float4x4 g_xProj;
    float4x4 g_xViewProj;
    float4x4 g_xInvView;
    float4x4 g_xInvProj;
    float4x4 g_xInvViewProj;
    float3 g_xCamPos;
    float2 g_xRcpScreenDims;
    float2 g_xDepthProjViewUnpack; // view depth = x / (y - stored depth)
    float4 g_axViewFrustumPlanes[6];
};

// Three targets of four half floats:
//   0  light: emission and ambient, then what the lights add
//   1  normal (packed), material row, view depth in metres along the camera's forward axis
//   2  albedo, how much of the highlights shows (0 to 1)
struct GBuffer
{
    float4 light : SV_Target0;
    float4 surface : SV_Target1;
    float4 albedo : SV_Target2;
};

struct Surface
{
    float3 normal; // in the world, out of the solid
    float materialRow;
    float viewDepth;
};

// Normals are projected from below the floor: x / (1 - y), z / (1 - y). Decals blend packed normals, so the one
// direction that can't be blended must be a rare one: straight down, a ceiling.
float2 PackNormal(float3 n)
{
    if (n.y > 0.999998)
    {
        return float2(1000, 0);
    }
    return n.xz * (n.y > 0 ? (1 + n.y) / dot(n.xz, n.xz) : 1 / (1 - n.y));
}

float3 UnpackNormal(float2 packed)
{
    float r = dot(packed, packed);
    return float3(2 * packed.x, r - 1, 2 * packed.y) / (r + 1);
}

GBuffer WriteGBuffer(float3 light, float3 normal, float materialRow, float viewDepth, float3 albedo)
{
    GBuffer o;
    o.light = float4(light, 1);
    o.surface = float4(PackNormal(normal), materialRow, viewDepth);
    o.albedo = float4(albedo, 1);
    return o;
}

Surface ReadSurface(float4 texel)
{
    Surface s;
    s.normal = UnpackNormal(texel.xy);
    s.materialRow = texel.z;
    s.viewDepth = texel.w;
    return s;
}

// pixel: SV_Position.xy of a pixel shader.
float3 WorldPosition(float2 pixel, float viewDepth)
{
    float2 tanHalfFov = float2(g_xInvProj[0][0], -g_xInvProj[1][1]);
    float2 screen = pixel * 2 * g_xRcpScreenDims - 1; // right and down
    return mul(float4(float3(screen * tanHalfFov, 1) * viewDepth, 1), g_xInvView).xyz;
}

struct MaterialConstants
{
    float m_fMaterialIndex;
    float m_fReflectivity;
    float m_fRefractivity;
    float m_fParallaxScale;
    float m_fParallaxBias;
    float m_fAlbedoDetailUVScale;
    float m_fAlbedoDetailValueScale;
    float m_fNormalDetailUVScale;
    float m_fNormalDetailValueScale;
    float m_fPrelightDiffuseStrength;
    bool m_bRefractionBlendBackground;
    bool m_bIsDecal;
};

cbuffer Material1 : register(b1)
{
    MaterialConstants g_xMaterial1;
};

cbuffer Material2 : register(b2)
{
    MaterialConstants g_xMaterial2;
};

cbuffer PrimitiveConstants : register(b3)
{
    float4 g_xRedSH;
    float4 g_xGreenSH;
    float4 g_xBlueSH;
    float4 g_xSelfIlluminationParameters;
    float3 g_xAlbedoModifier;
    float g_fFogColourMult;
    float4 g_xUV_Offsets;
};

// What the vertex shaders of the world, models and instanced meshes hand to any material.
struct MaterialInput
{
    float4 position : SV_Position;
    float3 normal : Normal;
    float4 tangent : Tangent;
    float4 uv : Texcoord0;
    float4 colour : Colour;
    float viewDepth : Depth;
};

float3 AmbientLight(float3 n)
{
    float4 basis = float4(n, 1);
    return max(float3(dot(g_xRedSH, basis), dot(g_xGreenSH, basis), dot(g_xBlueSH, basis)), 0);
}
