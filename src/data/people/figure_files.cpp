#include "data/people/figure_files.h"

#include "core/streams/stream.h"
#include "core/text/name_hash.h"
#include "data/textures/computed_texture.h"
#include "data/textures/noise.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
/// Returns the part of a bone that bullets and blows can hit, without cloth, pack and fingers.
static Bounds GetHitBox(const BodyPlan &plan, u32 bone)
{
    struct Row
    {
        u32 mBone;
        f32 mRadius;
        f32 mFrom, mTo; // share of the bone; helper bones on it have the rest
    };
    constexpr Row kRows[] = {{kHips, 0.14f, 0, 0.6f},
                             {kBelly, 0.14f, 0, 1},
                             {kRibs, 0.15f, 0, 1},
                             {kChest, 0.15f, 0, 0.6f},
                             {kNeck, 0.06f, 0, 1},
                             {kHead, 0.095f, 0.2f, 0.8f},
                             {kUpperArm, 0.055f, 0, 0.4f},
                             {kForearm, 0.05f, 0, 0.33f},
                             {kPalm, 0.04f, 0, 1},
                             {kThigh, 0.085f, 0.1f, 1},
                             {kShin, 0.062f, 0, 1},
                             {kFoot, 0.045f, 0, 1}};
    const u32 left = plan.mJoints[bone].x > 0 ? GetMirroredBone(bone) : bone;
    Bounds box = {{0, 0}, {0, 0}, {0, 0}};
    const auto include = [&](u32 limb, f32 from, f32 to, f32 radius)
    {
        const u32 own = left == bone ? limb : GetMirroredBone(limb);
        const Vector3 way = plan.mEnds[own] - plan.mJoints[own];
        const Vector3 offset = plan.mJoints[own] - plan.mJoints[bone];
        box = {};
        for (const f32 share : {from, to})
        {
            box.IncludePoint(offset + way * share + Vector3{radius, radius, radius});
            box.IncludePoint(offset + way * share - Vector3{radius, radius, radius});
        }
    };
    for (const Row &row : kRows)
    {
        if (row.mBone == left)
        {
            include(left, row.mFrom, row.mTo, row.mRadius);
        }
    }
    switch (left)
    {
    case kUpperArmTwist:
        include(kUpperArm, 0.4f, 1, 0.05f);
        break;
    case kForearmTwist1:
        include(kForearm, 0.33f, 0.7f, 0.048f);
        break;
    case kForearmTwist2:
        include(kForearm, 0.7f, 1, 0.045f);
        break;
    default:
        break;
    }
    return box;
}

constexpr char kGlowSuffix[] = "_glow";

static std::string GetMaterialName(const FigureFile &figure)
{
    return figure.mMaterial.empty() ? figure.mName : figure.mMaterial;
}

static PackedMesh PackMesh(const FigureFile &figure, f32 detail)
{
    const FigureMesh mesh = figure.mFigure->MakeMesh(detail, figure.mVariant, figure.mHats);
    PackedMesh packed;
    for (const FigureVertex &from : mesh.mVertices)
    {
        MeshVertex vertex;
        vertex.mPosition = from.mPlace - figure.mOrigin;
        vertex.mNormal = from.mNormal;
        vertex.mTangent = from.mTangent;
        vertex.mBinormal = from.mBinormal;
        vertex.mUv = from.mUv;
        for (u32 i = 0; i < kMaxBonesOfVertex && figure.mIsPerson; ++i)
        {
            vertex.mBones[i] = static_cast<u8>(from.mSkin.mBones[i]);
            vertex.mWeights[i] = from.mSkin.mWeights[i];
        }
        if (!figure.mMoreBones.empty())
        {
            vertex.mBones[0] = static_cast<u8>(from.mSkin.mBones[0]);
        }
        packed.mVertices.push_back(vertex);
    }
    for (const std::vector<u32> &group : mesh.mGroups)
    {
        const u32 index = static_cast<u32>(&group - mesh.mGroups.data());
        const bool isGlowing = index == kGlowing;
        if (!group.empty())
        {
            packed.mIndices.insert(packed.mIndices.end(), group.begin(), group.end());
            packed.mGroups.push_back(
                {.mMaterial = HashName((GetMaterialName(figure) + (isGlowing ? kGlowSuffix : "")).c_str()),
                 .mIndexCount = static_cast<u32>(group.size()),
                 .mVisibilitySlot = index == kUnbroken ? kUnbrokenSlot
                                    : index == kBroken ? kBrokenSlot
                                                       : 0});
        }
    }
    return packed;
}

static std::vector<ModelBone> GetBones(const FigureFile &figure)
{
    if (!figure.mIsPerson)
    {
        std::vector<ModelBone> bones = {ModelBone()};
        bones.insert(bones.end(), figure.mMoreBones.begin(), figure.mMoreBones.end());
        return bones;
    }
    const BodyPlan &plan = figure.mFigure->GetPlan();
    std::vector<ModelBone> bones;
    for (u32 bone = 0; bone < kPeopleBones; ++bone)
    {
        bones.push_back({.mParent = GetParentBone(bone),
                         .mReference = {plan.GetOffset(bone)},
                         .mMirror = GetMirroredBone(bone),
                         .mBox = GetHitBox(plan, bone)});
    }
    return bones;
}

void FigureWriter::AddTextures(const std::string &name, FigureTexture texture, bool hasHoles, NameHash physicalClass)
{
    MaterialRecord material;
    material.mHash = HashName(name.c_str());
    material.mPhysicalClass = physicalClass;
    // The texture option reduces everything in "Characters". The player's own soldier is seen from close up and always
    // keeps full quality.
    const std::string path = (name.starts_with("soldier") ? "\\People\\" : "\\Characters\\") + name;
    const auto write = [&](MaterialTexture slot, const char *suffix, std::vector<Vector4> texels, TexelStorage storage)
    {
        const std::string file = path + suffix + ".dds";
        WriteTexels(mPictures, file.c_str(), std::move(texels), hasHoles, storage);
        material.mTextureKeys[static_cast<u32>(slot)] = HashNameNoExtension(file.c_str());
        material.mShaderKey |= GetMapBit(slot);
    };
    std::vector<Vector4> normals;
    normals.reserve(texture.mNormals.size());
    for (const Vector3 &normal : texture.mNormals)
    {
        normals.push_back(Vector4{normal.x + 1, normal.y + 1, normal.z + 1, 2} * 0.5f);
    }
    std::vector<Vector4> gloss; // gloss changes slowly, so a quarter of the texels is enough
    gloss.reserve(texture.mGloss.size() / 4);
    for (u32 i = 0; i < texture.mGloss.size() / 4; ++i)
    {
        const u32 half = texture.mSide / 2;
        const f32 *corner = &texture.mGloss[(i / half) * 2 * texture.mSide + i % half * 2];
        const f32 mean = 0.25f * (corner[0] + corner[1] + corner[texture.mSide] + corner[texture.mSide + 1]);
        gloss.push_back({mean, mean, mean, 1});
    }
    write(MaterialTexture::Albedo, "", std::move(texture.mColours), TexelStorage::SmallColours);
    write(MaterialTexture::Normal, "_normals", std::move(normals), TexelStorage::SmallDirections);
    write(MaterialTexture::Specular, "_gloss", std::move(gloss), TexelStorage::SmallNumbers);
    if (hasHoles)
    {
        const u32 colours = static_cast<u32>(MaterialTexture::Albedo);
        material.mTextureKeys[static_cast<u32>(MaterialTexture::Transparency)] = material.mTextureKeys[colours];
        material.mShaderKey |= GetMapBit(MaterialTexture::Transparency);
    }
    mMaterials.push_back(material);
}

void FigureWriter::AddGlow(const std::string &name, const Vector3 &colour)
{
    const f32 strength = std::max({colour.x, colour.y, colour.z});
    if (strength <= 0)
    {
        return;
    }
    MaterialRecord glow;
    glow.mHash = HashName((name + kGlowSuffix).c_str());
    glow.mGlowStrength = strength;
    glow.mAlbedoModifier = colour / strength;
    glow.mVisibility = MaterialVisibility::NoShadow;
    mMaterials.push_back(glow);
}

void FigureWriter::WriteTextures(const FigureFile &figure)
{
    const std::string name = GetMaterialName(figure);
    const auto isIt = [&](const MaterialRecord &other) { return other.mHash == HashName(name.c_str()); };
    if (std::any_of(mMaterials.begin(), mMaterials.end(), isIt))
    {
        return;
    }
    AddTextures(name, figure.mFigure->PaintTexture(), figure.mHasHoles);
    AddGlow(name, figure.mGlow);
}

void FigureWriter::Write(const FigureFile &figure)
{
    constexpr f32 kDetails[] = {0.6f, 0.36f};
    const std::vector<ModelBone> bones = GetBones(figure);
    const PackedMesh finest = PackMesh(figure, 1);
    PackedMesh coarser[2];
    std::string names[2];
    ModelLevel levels[2];
    for (u32 i = 0; i < 2; ++i)
    {
        coarser[i] = PackMesh(figure, kDetails[i]);
        names[i] = figure.mName + "_far" + std::to_string(i); // no other model's name, such as "soldier_1"
        levels[i] = {names[i].c_str(), figure.mLevelDistances[i], coarser[i].Get()};
    }
    // Toes and eyes stop moving at the first distance, fingers at the second. From there on no left hand is attached to
    // its weapon, which would need the grip.
    constexpr BoneDetail kFarOff[] = {{15, kGrip}, {24.5f, kCoatBackSide + 1}};
    const ModelDesc model = {.mName = figure.mName.c_str(),
                             .mBones = bones,
                             .mMesh = finest.Get(),
                             .mLevels = levels,
                             .mLocators = figure.mLocators,
                             .mSounds = figure.mSounds,
                             .mBoneDetails =
                                 figure.mIsPerson ? Span<const BoneDetail>(kFarOff) : Span<const BoneDetail>(),
                             .mIsSkinned = figure.mIsPerson};
    if (!WriteModel(mFile, model))
    {
        mFile.Fail("a figure doesn't fit together");
    }
    WriteTextures(figure);
}

static void MoveChunks(MemoryStream &from, MemoryStream &to)
{
    const Span<const u8> chunks = from.GetData();
    to.Write(chunks.mCount, chunks.mData);
    if (from.HasFailed())
    {
        to.Fail(from.GetFailure());
    }
}

void FigureWriter::Append(FigureWriter &other)
{
    MoveChunks(other.mFile, mFile);
    MoveChunks(other.mPictures, mPictures);
    mMaterials.insert(mMaterials.end(), other.mMaterials.begin(), other.mMaterials.end());
    mClips.merge(other.mClips);
    other.mFile.Clear();
    other.mPictures.Clear();
    other.mMaterials.clear();
}

void FigureWriter::WriteMaterials()
{
    // The gloss texture controls how much of this each place shows.
    LookupRow row;
    for (u32 texel = 0; texel < kLookupRowTexels; ++texel)
    {
        row.mTexels[texel][3] += 0.8f * SmoothStep(0.6f, 1, static_cast<f32>(texel) / kLookupRowTexels);
    }
    const std::vector<LookupRow> rows(mMaterials.size(), row);
    const auto count = static_cast<u32>(rows.size());
    WriteMaterialChunk(mFile, {mMaterials.data(), count});
    WriteMaterialLookupRows(mFile, {rows.data(), count});
    mMaterials.clear();
}

void FigureWriter::WritePictures(Stream &file)
{
    const Span<const u8> chunks = mPictures.GetData();
    file.Write(chunks.mCount, chunks.mData);
    if (mPictures.HasFailed())
    {
        file.Fail(mPictures.GetFailure());
    }
}
}
