/*
 * Writes the fort's level file: materials, the world mesh with its baked light, sky and fog, and
 * the player's start. The materials come first, since baking the mesh needs their records. Sky,
 * land and baked light all take the sun's heading from one constant, so that the glow in the sky
 * and the shadows on the ground agree.
 */
#include "data/data_set.h"

#include "data/level/blocks.h"
#include "data/level/land.h"
#include "data/level/pieces.h"
#include "data/level/shapes.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_record.h"
#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>
#include <vector>

// The sun's light and most of the lamps' is baked, because only then do they cast shadows.

namespace Kovra
{
namespace
{
constexpr f32 kSunHeading = -1.8f; // radians: a little south of west
constexpr f32 kSunHeight = 0.075f;

constexpr Vector3 kSkyLight = {0.2f, 0.27f, 0.44f};
constexpr Vector3 kGroundLight = {0.07f, 0.085f, 0.12f};
constexpr Vector3 kSunlight = {1.5f, 0.66f, 0.26f};
constexpr Vector3 kAfterglow = {0.3f, 0.19f, 0.15f}; // of the sky around the sun
constexpr Vector3 kLanternLight = {1.9f, 0.95f, 0.33f};
constexpr Vector3 kFireLight = {2.4f, 1, 0.28f};
constexpr f32 kLampRange = 13; // metres

constexpr EntityId kStartPointId = 2000;
}

/// The way that light travels from so high above the sunset.
static Vector3 GetSunDirection(f32 height)
{
    // height is an angle in radians over the horizon, and below it when negative. The sum points
    // to the sun, and the minus turns it into the way its light travels.
    return -(GetLevelDirection(kSunHeading) * std::cos(height) + kWorldUp * std::sin(height));
}

static void WriteSky(Stream &file)
{
    // Two suns make one sunset: a dim one below the horizon, at -0.12, and the bright one at
    // kSunHeight.
    const SkySettings sky = {.mIsOn = true,
                             .mColour = {0.03f, 0.06f, 0.17f},
                             .mHazes = {{.mColour = {0.1f, 0.16f, 0.32f}, .mPower = 2.5f, .mIsOn = true},
                                        {.mColour = {0.24f, 0.26f, 0.38f}, .mPower = 9, .mIsOn = true}},
                             .mSuns = {{{1.25f, 0.5f, 0.2f}, GetSunDirection(-0.12f), 11, true},
                                       {{9, 4.5f, 1.6f}, GetSunDirection(kSunHeight), 5000, true}}};
    WriteSkyChunk(file, sky);
    // Derived from the sky, so that distant land fades into the same colours.
    FogSettings fog = MakeHazeFog(sky, 10, 1500);
    fog.mMaxDensity = 0.9f;
    fog.mCurveShape = {0.3f, 0.55f};
    // Must follow the changes to density and shape, and come before the fog is written.
    BuildFogCurve(fog);
    WriteFogChunk(file, fog);
}

static bool WriteWorld(Stream &file, Span<const MaterialRecord> materials)
{
    // Baked light is stored as a share of the brightest value, so each light handed to the baker
    // has to be scaled by this. One left out would be too bright against the rest.
    constexpr f32 kScale = 1 / kBrightestBakedLight;
    WorldMesh mesh;
    AddBlocks(mesh, GetFortPieces());
    for (const Piece &piece : GetFortPieces())
    {
        AddPiece(mesh, piece);
    }
    AddLand(mesh, GetLevelDirection(kSunHeading));
    std::vector<BakedLamp> lamps;
    // One loop adds both the lamp that is seen and the light it casts, so that neither can be
    // there without the other. Any kind but a brazier shines like a lantern.
    for (const FortLamp &lamp : GetFortLamps())
    {
        AddLamp(mesh, lamp);
        lamps.push_back(
            {lamp.mPlace, (lamp.mKind == LampKind::Brazier ? kFireLight : kLanternLight) * kScale, kLampRange});
    }
    // Baked from slightly higher than the sun that is seen, 0.105 instead of 0.075 radians. At
    // that angle a wall one metre high throws a shadow of 9.5 metres instead of 13.3.
    const BakedSun suns[] = {{kSunlight * kScale, GetSunDirection(kSunHeight + 0.03f), 0.06f, 4},
                             {kAfterglow * kScale, GetSunDirection(0.45f), 0.6f, 6}};
    // Suns and lamps are passed as views of the local arrays. The result is false when the world
    // doesn't fit, which AddFort reports.
    return WriteWorldMesh(file,
                          mesh,
                          materials,
                          {.mSky = kSkyLight * kScale,
                           .mGround = kGroundLight * kScale,
                           .mLeast = kSkyLight * (0.07f * kScale),
                           .mReach = 20,
                           .mRays = 24,
                           .mSmoothing = 1,
                           .mBounces = 2,
                           .mTileSize = 0.6f,
                           .mSuns = suns,
                           .mLamps = {lamps.data(), static_cast<u32>(lamps.size())}});
}

static void WriteStartPoint(Stream &file)
{
    // Only the direction of the first view is used; the place is kFortStart.
    const FortView &view = GetFortViews()[0];
    StartPoint start(kStartPointId);
    start.mPosition = kFortStart;
    start.mRotation = BasisFromDirection(kWorldUp, view.mTarget - view.mEye);
    WriteEntityChunk(start, 0, file);
}

void AddFort(DataSet &data)
{
    ChunkFileWriter &file = data.File(kFortFile);
    // Has to stay alive during WriteWorld, which gets a view of it.
    const DynamicArray<MaterialRecord> materials = WriteStuff(file);
    if (!WriteWorld(file, {materials.begin(), materials.GetCount()}))
    {
        file.Fail("the fort is too large");
    }
    WriteSky(file);
    WriteStartPoint(file);
}
}
