#include "data/level/stuff.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/level/glows.h"
#include "data/level/spruce.h"
#include "data/level/water.h"
#include "data/sounds/surfaces.h"
#include "data/textures/noise.h"
#include "data/textures/painters.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"
#include "render/materials/texture_animation.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cmath>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
enum class Kind : u8
{
    Built,    // with a normal map for lamp light, and weathered
    Solid,    // neither
    CutOut,   // no collisions from here on
    Glowing,  // opaque
    Drifting, // translucent
    Clear,    // water above its bed
};

struct StuffRow
{
    const char *mName;
    Kind mKind;
    ComputedTexture mTexture;
    Vector3 mColour; // average, for reflected light; or the light of glowing surfaces
    f32 mGloss = 0;  // 0 to 1, in the light of lamps
    bool mCastsShadow = true;
};

constexpr char kDrifting[] = "fort_drifting", kFlowing[] = "fort_flowing";

// In the order of Stuff.
constexpr StuffRow kStuff[] = {
    {"masonry", Kind::Built, {PaintMasonry, 512, 3.4f}, {0.34f, 0.31f, 0.27f}},
    {"dressed_stone", Kind::Built, {PaintDressedStone, 256, 1.7f}, {0.38f, 0.35f, 0.3f}},
    {"flagstones", Kind::Built, {PaintFlagstones, 512, 3.4f}, {0.3f, 0.28f, 0.25f}, 0.12f},
    {"cobbles", Kind::Built, {PaintCobbles, 512, 3}, {0.26f, 0.24f, 0.2f}, 0.2f},
    {"plaster", Kind::Built, {PaintPlaster, 256, 3}, {0.58f, 0.52f, 0.42f}},
    {"timber", Kind::Built, {PaintTimber, 256, 1.5f}, {0.2f, 0.14f, 0.09f}},
    {"planks", Kind::Built, {PaintPlanks, 256, 2}, {0.26f, 0.18f, 0.12f}, 0.06f},
    {"roof_tiles", Kind::Built, {PaintRoofTiles, 256, 2.8f}, {0.22f, 0.11f, 0.07f}},
    {"slates", Kind::Built, {PaintSlates, 256, 2.8f}, {0.1f, 0.12f, 0.16f}, 0.1f},
    {"iron", Kind::Solid, {PaintIron, 64, 0.6f}, {0.05f, 0.05f, 0.05f}, 0.25f},
    {"banner", Kind::CutOut, {PaintBanner, 128, 0, true}},
    {"blue_banner", Kind::CutOut, {PaintBlueBanner, 128, 0, true}},
    {"lit_window", Kind::Glowing, {PaintLeadedGlass, 64, 0.7f}, {1.9f, 1.9f, 1.9f}},
    {"lamp_glass", Kind::Glowing, {}, {4.6f, 1.7f, 0.42f}},
    {"cold_lamp_glass", Kind::Glowing, {}, {1.3f, 2.6f, 4.6f}},
    {"embers", Kind::Glowing, {PaintEmbers, 128, 1}, {2.6f, 2.6f, 2.6f}},
    {"water", Kind::Solid, {PaintIron, 64, 6}, {}, 1},
    {"earth", Kind::Built, {PaintEarth, 256, 3}, {0.2f, 0.16f, 0.1f}},
    {"grass", Kind::Solid, {PaintGrass, 512, 4}, {0.12f, 0.15f, 0.06f}},
    {"rock", Kind::Solid, {PaintRock, 512, 9}, {0.22f, 0.22f, 0.2f}},
    {"bark", Kind::Built, {PaintBark, 256, 1.5f}, {0.1f, 0.085f, 0.07f}},
    {"bough", Kind::CutOut, {PaintBough, 512, 0, true}},
    {"spruce", Kind::CutOut, {PaintSpruce, 256, 0, true}, {}, 0, false}, // crossed cards would darken each other
    {"tuft", Kind::CutOut, {PaintTuft, 128, 0, true}},
    {"ivy", Kind::CutOut, {PaintIvy, 512, 0, true}},
    {"mist", Kind::Drifting, {PaintMist, 128, 70}},
    {"flood", Kind::Solid, {PaintFlood, 256, 5}, {0.06f, 0.08f, 0.07f}, 1},
    {"open_water", Kind::Clear, {PaintRipples, 128, 5}},
    {"clouds", Kind::Drifting, {PaintClouds, 512, 1500}},
    {"bottle_glass", Kind::Solid, {}, {0.07f, 0.17f, 0.05f}, 1},
};
static_assert(sizeof(kStuff) / sizeof(kStuff[0]) == static_cast<u32>(Stuff::None));
}

/// Adds large blotches that hide the texture's repetition, and damp that rises from the ground.
static void Weather(WorldCorner &corner)
{
    constexpr Vector3 kDamp = {0.62f, 0.66f, 0.6f};
    const Vector3 &place = corner.mPlace;
    const f32 blotch = LandNoise(place.x + 0.7f * place.y, place.z - 0.6f * place.y, 3.5f, 2, 1);
    const f32 streak = LandNoise(place.x, place.z, 1.1f, 1, 2);
    const f32 wall = 1 - corner.mNormal.y * corner.mNormal.y;
    const f32 damp = wall * SmoothStep(1.6f + 1.5f * streak, -0.3f, std::fabs(place.y));
    const Vector3 tint = LerpVector3({1, 1, 1}, kDamp, damp) * (1 + 0.22f * blotch + 0.14f * streak * wall);
    corner.mTint = MultiplyColours(corner.mTint, tint);
}

static NameHash GetMaterialName(const StuffRow &row)
{
    return HashName((std::string("fort_") + row.mName).c_str());
}

WorldSurface GetSurface(Stuff stuff)
{
    const StuffRow &row = kStuff[static_cast<u32>(stuff)];
    const bool isSolid = row.mKind <= Kind::Solid;
    return {.mMaterial = GetMaterialName(row),
            .mSecondMaterial = row.mKind == Kind::Clear ? GetMaterialName(row) : 0, // two layers of ripples cross
            .mTextureSize = row.mTexture.mMetres,
            .mIsTouched = isSolid,
            .mHasOcclusion = row.mKind <= Kind::CutOut,
            .mBounce = isSolid ? row.mColour : Vector3(),
            .mTileSize = isSolid ? 0 : kUncut,
            .mPaint = row.mKind == Kind::Built ? Weather : nullptr};
}

static std::string GetColoursName(const StuffRow &row)
{
    return std::string("\\Environments\\") + row.mName + ".dds";
}

static std::string GetNormalsName(const StuffRow &row)
{
    return std::string("\\Environments\\") + row.mName + "_normals.dds";
}

/// Clear water has no colours of its own: it shows what lies below it.
static bool HasColours(const StuffRow &row)
{
    return row.mKind != Kind::Clear;
}

static bool HasNormals(const StuffRow &row)
{
    return row.mKind == Kind::Built || row.mKind == Kind::Clear;
}

static void UseTextures(const StuffRow &row, MaterialRecord &material)
{
    const auto use = [&](MaterialTexture slot, const std::string &name)
    {
        material.mTextureKeys[static_cast<u32>(slot)] = HashNameNoExtension(name.c_str());
        material.mShaderKey |= GetMapBit(slot);
    };
    if (HasColours(row))
    {
        use(MaterialTexture::Albedo, GetColoursName(row));
    }
    if (HasNormals(row))
    {
        use(MaterialTexture::Normal, GetNormalsName(row));
    }
    if (row.mKind == Kind::CutOut || row.mKind == Kind::Drifting)
    {
        use(MaterialTexture::Transparency, GetColoursName(row));
    }
}

static MaterialRecord MakeMaterial(const StuffRow &row)
{
    MaterialRecord material;
    material.mHash = GetMaterialName(row);
    material.mPrelightStrength = kBrightestBakedLight;
    if (row.mKind == Kind::Drifting)
    {
        material.mBlend = MaterialBlend::Alpha;
        material.mTextureAnimation = HashName(kDrifting);
    }
    if (row.mTexture.mPaint == PaintFlood)
    {
        material.mTextureAnimation = HashName(kFlowing);
    }
    material.mFlags |= row.mKind == Kind::Drifting ? u32(kMaterialIsSoft) : 0;
    if (row.mKind > Kind::CutOut || !row.mCastsShadow)
    {
        material.mVisibility = MaterialVisibility::NoShadow;
    }
    if (row.mKind == Kind::Clear)
    {
        FillWater(material);
    }
    if (row.mKind == Kind::Solid && !row.mTexture.mPaint)
    {
        material.mAlbedoModifier = row.mColour;
    }
    if (row.mKind == Kind::Glowing)
    {
        material.mPrelightStrength = 0;
        material.mGlowStrength = row.mColour.x;
        material.mAlbedoModifier = row.mColour / row.mColour.x;
    }
    return material;
}

static void WriteAnimations(Stream &file)
{
    constexpr f32 kDriftLoop = 400, kFlowLoop = 14; // seconds
    constexpr TextureAnimationKey kDrift[] = {{{0, 0}, 0}, {{-1, 0}, 1}};
    const TextureAnimationTrack drifting = {
        kDriftLoop, TextureAnimationTrack::Loops | TextureAnimationTrack::Interpolates, kDrift};
    WriteTextureAnimationChunk(file, kDrifting, {&drifting, 1});
    constexpr TextureAnimationKey kFlow[] = {{{0, 0}, 0}, {{0, 1}, 1}};
    const TextureAnimationTrack flowing = {
        kFlowLoop, TextureAnimationTrack::Loops | TextureAnimationTrack::Interpolates, kFlow};
    WriteTextureAnimationChunk(file, kFlowing, {&flowing, 1});
}

static LookupRow MakeLookupRow(f32 gloss)
{
    LookupRow row;
    for (u32 texel = 0; texel < kLookupRowTexels; ++texel)
    {
        row.mTexels[texel][3] += gloss * SmoothStep(0.68f, 1, static_cast<f32>(texel) / kLookupRowTexels);
    }
    return row;
}

static constexpr char kFilmTexture[] = "\\FMV_Output.bmp";

/// A screen that shows the level's film (scenes/films/movie_entities.h).
static MaterialRecord MakeFilmScreen()
{
    MaterialRecord screen;
    screen.mHash = HashName("film_screen");
    screen.mGlowStrength = 1;
    screen.mPrelightStrength = 0;
    screen.mTextureKeys[static_cast<u32>(MaterialTexture::Albedo)] = HashNameNoExtension(kFilmTexture);
    screen.mShaderKey |= GetMapBit(MaterialTexture::Albedo);
    return screen;
}

DynamicArray<MaterialRecord> GetStuffMaterials()
{
    DynamicArray<MaterialRecord> materials;
    for (const StuffRow &row : kStuff)
    {
        MaterialRecord material = MakeMaterial(row);
        material.mPhysicalClass = GetPhysicalClass(static_cast<Stuff>(&row - kStuff));
        if (row.mTexture.mPaint)
        {
            UseTextures(row, material);
        }
        materials.GrowAndAppend(material);
    }
    materials.GrowAndAppend(MakeFilmScreen());
    return materials;
}

/// Adds the materials of all levels: textures with their animations, materials with their lookup rows, and glows. They
/// are loaded at program start, because the menus show a level, too.
void AddStuff(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);
    std::vector<LookupRow> rows;
    for (const StuffRow &row : kStuff)
    {
        if (row.mTexture.mPaint)
        {
            const std::string colours = GetColoursName(row), normals = GetNormalsName(row);
            WriteComputedTexture(file,
                                 row.mTexture,
                                 HasColours(row) ? colours.c_str() : nullptr,
                                 HasNormals(row) ? normals.c_str() : nullptr);
        }
        rows.push_back(MakeLookupRow(row.mGloss));
    }
    rows.push_back(MakeLookupRow(0));         // for the film screen
    Painting(4, 4).Write(file, kFilmTexture); // black while there is no film
    WriteAnimations(file);
    const DynamicArray<MaterialRecord> materials = GetStuffMaterials();
    WriteMaterialChunk(file, {materials.begin(), materials.GetCount()});
    WriteMaterialLookupRows(file, {rows.data(), materials.GetCount()});
    WriteGlowPictures(file);
}
}
