#include "data/fort/graves.h"

#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/level/shapes.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/entity_record.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_ids.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstEarthId = 2690;

constexpr u32 kHeadsToTheWest = 2; // of the first graves; in the others the head is in the south

constexpr f32 kHalfLength = 1.15f, kHalfWidth = 0.62f, kHeight = 0.2f; // metres
}

/// Freshly dug, so it is darker than its surroundings.
static void PaintFreshEarth(WorldCorner &corner)
{
    const f32 blotch = LandNoise(corner.mPlace.x, corner.mPlace.z, 0.6f, 2, 40);
    corner.mTint = MultiplyColours(corner.mTint, Vector3{0.62f, 0.5f, 0.42f} * (1 + 0.25f * blotch));
}

static WorldSurface GetFreshEarth()
{
    WorldSurface earth = GetSurface(Stuff::Earth);
    earth.mIsTouched = false; // feet sink in
    earth.mTileSize = kUncut;
    earth.mPaint = PaintFreshEarth;
    return earth;
}

/// head: direction of the head.
static void AddMound(WorldMesh &mesh, const Vector3 &middle, const Vector3 &head)
{
    constexpr i32 kAlong = 14, kAcross = 8; // faces
    const Vector3 side = Cross3(kWorldDown, head);
    const auto getPlace = [&](i32 along, i32 across)
    {
        const f32 u = 2 * static_cast<f32>(along) / kAlong - 1, v = 2 * static_cast<f32>(across) / kAcross - 1;
        const auto round = [](f32 other) { return std::sqrt(1 - 0.4f * std::min(other * other, 1.0f)); };
        const Vector3 level = middle + head * (kHalfLength * u * round(v)) + side * (kHalfWidth * v * round(u));
        const f32 ragged = 1 + 0.1f * LandNoise(level.x, level.z, 0.5f, 1, 41);
        const f32 lumps = 1 + 0.35f * LandNoise(level.x, level.z, 0.4f, 2, 42);
        const bool isRim = std::max(std::fabs(u), std::fabs(v)) >= 1;
        return middle + (level - middle) * ragged +
               kWorldUp * (isRim ? -0.02f : kHeight * lumps * std::sqrt((1 - u * u) * (1 - v * v)));
    };
    const auto getCorner = [&](i32 along, i32 across) -> WorldCorner
    {
        const Vector3 place = getPlace(along, across);
        const Vector3 normal = Normalised(Cross3(getPlace(along, across + 1) - getPlace(along, across - 1),
                                                 getPlace(along + 1, across) - getPlace(along - 1, across)));
        return {place, normal, Vector2{place.x, place.z} * 0.5f};
    };
    for (i32 along = 0; along < kAlong; ++along)
    {
        for (i32 across = 0; across < kAcross; ++across)
        {
            WorldMesh::Face face = {{getCorner(along, across),
                                     getCorner(along, across + 1),
                                     getCorner(along + 1, across + 1),
                                     getCorner(along + 1, across)},
                                    GetFreshEarth()};
            mesh.AddFace(face);
        }
    }
}

static void AddClods(WorldMesh &mesh, const Vector3 &middle, const Vector3 &head, i32 grave)
{
    constexpr i32 kClods = 26;
    const Vector3 side = Cross3(kWorldDown, head);
    for (i32 clod = 0; clod < kClods; ++clod)
    {
        const auto draw = [&](u32 seed) { return Scatter(clod, grave, seed); };
        const Vector3 out = GetLevelDirection(2 * kPi * draw(1)) * (0.85f + 0.35f * draw(2));
        const f32 size = 0.025f + 0.045f * draw(3) * draw(4);
        AddStone(mesh,
                 middle + head * (Dot3(out, head) * kHalfLength) + side * (Dot3(out, side) * kHalfWidth),
                 {(1 + draw(5)) * size, size, (1 + 0.5f * draw(6)) * size},
                 MatrixFromEulerAngles(Vector3{draw(7), draw(8), draw(9)} * kPi),
                 GetFreshEarth());
    }
}

/// Two boards, put up in a hurry.
static void AddMarker(WorldMesh &mesh, const Vector3 &foot, const Vector3 &side, i32 grave)
{
    constexpr f32 kHeight = 0.95f, kArm = 0.27f;
    WorldSurface board = GetSurface(Stuff::Timber);
    board.mIsTouched = false;
    board.mCastsShadow = true;
    board.mTileSize = kUncut;
    const Vector3 up = Normalised(kWorldUp + side * (0.3f * (Scatter(grave, 0, 6) - 0.5f)));
    const Vector3 across = Normalised(side + kWorldUp * (0.3f * (Scatter(grave, 1, 6) - 0.5f))) * kArm;
    const Vector3 middle = foot + up * (0.72f * kHeight);
    AddBeam(mesh, foot + kWorldDown * 0.1f, foot + up * kHeight, 0.1f, 0.05f, board);
    AddBeam(mesh, middle - across, middle + across, 0.06f, 0.09f, board);
}

void AddGraves(WorldMesh &mesh)
{
    for (u32 i = 0; i < std::size(kGraves); ++i)
    {
        const Vector3 head = GetDirection(i < kHeadsToTheWest ? Heading::West : Heading::South);
        const i32 grave = static_cast<i32>(i);
        AddMound(mesh, kGraves[i], head);
        AddClods(mesh, kGraves[i], head, grave);
        AddMarker(mesh, kGraves[i] + head * (kHalfLength + 0.02f), Cross3(kWorldDown, head), grave);
    }
}

void WriteGraves(Stream &file)
{
    EntityId id = kFirstEarthId;
    for (const Vector3 &grave : kGraves)
    {
        PfxEffect earth(id++);
        earth.mPlace.mEffect = HashName(kGraveEffect);
        earth.mPlace.mPosition = grave;
        earth.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
        earth.SetEntityEnabled(false);
        WriteEntityChunk(earth, 0, file);
    }
}

void AddStirring(EventLinkSet &links, u32 grave, f32 delay)
{
    constexpr f32 kSeconds = 4.5f;
    links.AddLink(MessageId::Activate, kFirstEarthId + grave, delay);
    links.AddLink(MessageId::Deactivate, kFirstEarthId + grave, delay + kSeconds);
}

void AddStirringOfAll(EventLinkSet &links)
{
    constexpr f32 kBetween = 0.3f; // seconds
    for (u32 grave = 0; grave < std::size(kGraves); ++grave)
    {
        AddStirring(links, grave, kBetween * static_cast<f32>(grave));
    }
}
}
