#pragma once

#include "render/world/world_mesh.h"

#include <string>
#include <vector>

namespace Kovra
{
class DataSet;
class Stream;
struct LightDefinition;

/// A model around the origin, with one bone. hasGaps: bullets pass between its parts.
void WriteSolid(Stream &file, const std::string &name, const WorldMesh &solid, bool hasGaps = false);

/// What a thing is made of: whole, and in pieces that lie where they were in it. It stands around the origin.
struct BreakableModel
{
    std::string mName;
    WorldMesh mWhole;
    std::vector<WorldMesh> mPieces;
    f32 mHealth = 50;
    bool mIsLoose = true; // falls even while it is whole
    const char *mPieceKind = "Board";
    bool mHoldsPowder = false;
    bool mBlocksWay = false; // also one that isn't loose
};
/// With its template, NAME.Object, which has the states "whole" and "broken".
void WriteBreakable(Stream &file, const BreakableModel &model);

/// Barrels, crates and window panes, which break: their models, what they are made from, and the things themselves.
void WriteBreakables(Stream &file);
/// How heavy they are, and what they sound like.
void AddBreakableBlueprints(DataSet &data);

/// With all of its damage and impulse up to the inner radius, in metres.
struct BlastValues
{
    f32 mDamage, mInnerRadius, mOuterRadius, mImpulse;
};
void AddBlastBlueprint(DataSet &data, const char *name, const BlastValues &blast);

/// What all lanterns are made from. light: that one of them gives.
void WriteLanternParts(Stream &file, const LightDefinition &light);
/// The glass with the light inside. The iron belongs to the level.
void WriteLantern(Stream &file, EntityId id, const Vector3 &flame);
}
