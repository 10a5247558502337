// What the vertex shaders of models share: vertices that follow up to four bones each.
// Include render/common.hlsli or render/material.hlsli before it.

static const uint kMostBones = 128;

cbuffer SkinConstants : register(b5)
{
    float4x4 g_xWorld; // of the root bone
    float4x4 g_xWorldViewProj;
    float4 g_xShadowFrustum;
    float4 g_xLightPos;
};

cbuffer SkinBones : register(b9)
{
    float4 g_axBoneMatrices[kMostBones * 3]; // the columns of each bone's matrix, but see GetBone
};

struct SkinnedVertexInput
{
    float4 position : Position;
    float4 tangent : Tangent;
    float4 binormal : Binormal;
    float4 normal : Normal; // w: as the alpha of the world's vertex colours
    float4 uv : Texcoord0;
    float4 weights : BlendWeight;
    uint4 bones : BlendIndices;
};

struct Bone
{
    float4 x;
    float4 y;
    float4 z;
};

// One number of the rotation isn't stored: the others tell it.
Bone GetBone(uint bone, float weight)
{
    Bone o;
    o.x = g_axBoneMatrices[bone * 3];
    o.y = g_axBoneMatrices[bone * 3 + 1];
    o.z = g_axBoneMatrices[bone * 3 + 2];
    o.z.z = o.x.x * o.y.y - o.x.y * o.y.x;
    o.x *= weight;
    o.y *= weight;
    o.z *= weight;
    return o;
}

Bone BlendBones(SkinnedVertexInput i)
{
    Bone sum = GetBone(i.bones.x, i.weights.x);
    [unroll]
    for (uint n = 1; n < 4; ++n)
    {
        // Most vertices follow one or two bones.
        if (i.weights[n] > 0)
        {
            Bone next = GetBone(i.bones[n], i.weights[n]);
            sum.x += next.x;
            sum.y += next.y;
            sum.z += next.z;
        }
    }
    return sum;
}

float3 ApplyBone(Bone bone, float4 v)
{
    return float3(dot(bone.x, v), dot(bone.y, v), dot(bone.z, v));
}

MaterialInput PlaceSkinnedVertex(SkinnedVertexInput i)
{
    Bone bone = BlendBones(i);
    float3 normal = ApplyBone(bone, float4(i.normal.xyz, 0));
    float3 tangent = ApplyBone(bone, float4(i.tangent.xyz, 0));
    MaterialInput o;
    o.position = mul(float4(ApplyBone(bone, float4(i.position.xyz, 1)), 1), g_xWorldViewProj);
    o.normal = mul(float4(normal, 0), g_xWorld).xyz;
    float side = dot(cross(i.normal.xyz, i.tangent.xyz), i.binormal.xyz);
    o.tangent = float4(mul(float4(tangent, 0), g_xWorld).xyz, side < 0 ? -1 : 1);
    o.uv = i.uv + g_xUV_Offsets;
    o.colour = float4(1, 1, 1, i.normal.w);
    o.viewDepth = o.position.w;
    return o;
}
