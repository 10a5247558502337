#pragma once

// The land around a level out to the horizon: ground, mist in the valleys, mountains, woods and clouds.

#include "data/level/plan.h"
#include "render/models/light_probes.h"
#include "render/world/ground_cover.h"
#include "render/world/world_mesh.h"

#include <vector>

namespace Kovra
{
/// A horizontal sheet of mist, which fades towards the ground and towards its edge.
struct MistLayer
{
    f32 mHeight;
    f32 mOpacity;
    f32 mRadius;
};

/// The land of a single level. In metres.
struct LandShape
{
    /// The middle of the built area.
    Vector3 mCentre;
    /// Half the width of a square around it that has its own floor and walls: it gets neither ground nor mist.
    f32 mHalfWidth = 0;
    f32 (*mGetHeight)(f32 x, f32 z) = nullptr;
    /// 1 on a path, 0 beside it. Paths are bare earth without plants.
    f32 (*mGetPath)(f32 x, f32 z) = nullptr;

    Span<const MistLayer> mMists; // the first one lies in the valleys, and hides their woods
    PlanBox mMeadow{};            // area with short grass and flowers
    PlanBox mTufts{};             // area with higher grass between them
    Span<const PlanTree> mTrees;  // trees that players can come near; the woods are generated
    Span<const Piece> mPieces;    // nothing grows on their blocks; ruins get weeds
    Vector3 mClearing;            // centre of an area without woods

    // Cliffs need more ground faces: between these distances from the middle, and towards this side of it.
    Bounds::Range mCliffs{0, 0};
    f32 mSouthwards = 0; // 0: the same on all sides; below 1
    LevelLight mLight;
};

/// Returns the height of the mountains at the horizon, starting from this height. fromCentre: horizontal way from the
/// centre. Mountains leave the sunset free.
f32 AddMountains(f32 height, f32 x, f32 z, const Vector3 &fromCentre, const LevelLight &light = {});

/// Returns a corner of the distant ground, with the average normal of `step` metres around it.
WorldCorner MakeGroundCorner(const LandShape &shape, f32 x, f32 z, f32 step);
/// Adds grass, with the path or rock showing through. isFar: out of players' reach.
void AddGroundFace(WorldMesh &mesh, const LandShape &shape, WorldMesh::Face &face, bool isFar);

/// A tuft of grass.
struct Tuft
{
    Vector3 mFoot;
    f32 mSize; // metres
    f32 mTurn; // radians
};

void AddClouds(WorldMesh &mesh, const LandShape &shape);
/// Adds short grass and flowers in these areas, for levels that build their own ground.
void AddMeadow(WorldMesh &mesh, const LandShape &shape, Span<const PlanBox> parts, GroundCover &cover);
void AddLand(WorldMesh &mesh, const LandShape &shape, std::vector<Tuft> &tufts, GroundCover &cover);

/// A tree in the woods, without collision.
struct Spruce
{
    Vector3 mFoot;
    f32 mHeight; // metres
    f32 mTurn;   // radians
};

/// Writes thousands of instances of a bending tuft and of a tree. The probes give the light at each. Call it once for
/// each level: a second call would replace the first.
[[nodiscard]] bool WritePlants(Stream &file, const std::vector<Tuft> &tufts, const std::vector<Spruce> &trees,
                               const LightProbeSet &probes);

void WriteMeadow(Stream &file, GroundCover &cover);
}
