#pragma once

// The land around a level, out to the horizon: the ground, mist in its valleys, mountains, woods, clouds.

#include "data/level/plan.h"
#include "render/models/light_probes.h"
#include "render/world/ground_cover.h"
#include "render/world/world_mesh.h"

#include <vector>

namespace Kovra
{
/// A level sheet of it, which thins out towards the ground and towards its rim.
struct MistLayer
{
    f32 mHeight;
    f32 mOpacity;
    f32 mRadius;
};

/// What each level's land has of its own. Metres.
struct LandShape
{
    /// The middle of what is built.
    Vector3 mCentre;
    /// Half of the square around it that has a floor and walls of its own: neither ground nor mist comes in there.
    f32 mHalfWidth = 0;
    f32 (*mGetHeight)(f32 x, f32 z) = nullptr;
    /// 1 on a way, 0 beside it: bare earth, where nothing grows.
    f32 (*mGetPath)(f32 x, f32 z) = nullptr;

    Span<const MistLayer> mMists; // the first one lies in the valleys, and hides their woods
    PlanBox mMeadow{};            // where short grass and flowers grow
    PlanBox mTufts{};             // and higher grass between them
    Span<const PlanTree> mTrees;  // those that one comes near to. The woods grow by themselves
    Span<const Piece> mPieces;    // nothing grows on their blocks, and weeds at their ruins
    Vector3 mClearing;            // woods keep away from there

    // Cliffs need more of the ground's faces: those at these distances from the middle, and on this side of it.
    Bounds::Range mCliffs{0, 0};
    f32 mSouthwards = 0; // 0: all sides alike; below 1
    LevelLight mLight;
};

/// What rises from this height towards the horizon. fromCentre: the level way there. Mountains leave the sunset free.
f32 AddMountains(f32 height, f32 x, f32 z, const Vector3 &fromCentre, const LevelLight &light = {});

/// A corner of the ground, seen from so far that its normal is that of `step` metres around it.
WorldCorner MakeGroundCorner(const LandShape &shape, f32 x, f32 z, f32 step);
/// Grass, and through it the path or the rock. isFar: nobody comes there.
void AddGroundFace(WorldMesh &mesh, const LandShape &shape, WorldMesh::Face &face, bool isFar);

/// Of grass.
struct Tuft
{
    Vector3 mFoot;
    f32 mSize; // metres
    f32 mTurn; // radians
};

void AddClouds(WorldMesh &mesh, const LandShape &shape);
/// Short grass and flowers in these parts: for a land that makes its ground itself.
void AddMeadow(WorldMesh &mesh, const LandShape &shape, Span<const PlanBox> parts, GroundCover &cover);
void AddLand(WorldMesh &mesh, const LandShape &shape, std::vector<Tuft> &tufts, GroundCover &cover);

/// A tree of a wood, whose trunk nobody touches.
struct Spruce
{
    Vector3 mFoot;
    f32 mHeight; // metres
    f32 mTurn;   // radians
};

/// Thousands of copies of a tuft, which bend, and of a tree. The probes tell in which light each stands. All of a level
/// at once: a second call would replace the first.
[[nodiscard]] bool WritePlants(Stream &file, const std::vector<Tuft> &tufts, const std::vector<Spruce> &trees,
                               const LightProbeSet &probes);

void WriteMeadow(Stream &file, GroundCover &cover);
}
