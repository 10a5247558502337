#pragma once

#include "core/text/name_hash.h"
#include "render/models/model_resource.h"
#include "render/world/world_mesh.h"

#include <initializer_list>
#include <string>
#include <vector>

namespace Kovra
{
class ConditionDefinition;
class ContainerEntity;
class DataSet;
class ResponseDefinition;
class Stream;
struct CollisionMesh;
struct CompoundTemplate;
struct EventLinkRef;
struct LevelPlan;
struct LightDefinition;

/// A model around the origin, with one bone. hasGaps: bullets pass between its parts.
void WriteSolid(Stream &file, const std::string &name, const WorldMesh &solid, bool hasGaps = false);
/// One whose parts clips can move.
struct SolidPart
{
    const WorldMesh *mMesh;
    ModelBone mBone;
};
/// collision: what rays hit. Null: a box.
void WriteSolid(Stream &file, const std::string &name, Span<const SolidPart> parts,
                const CollisionMesh *collision = nullptr);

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
    u16 mBrokenEvent = 0;    // of the thing's entity, for links; 0: none
};
/// With its template, NAME.Object, which has the states "whole" and "broken".
void WriteBreakable(Stream &file, const BreakableModel &model);

// To make something that breaks by hand.

inline constexpr NameHash kWhole = HashName("whole"), kBroken = HashName("broken");

/// In state "whole" until its health is gone, then "broken". whole: the members of the first state.
void FillCompound(Stream &file, const std::string &name, f32 health, std::initializer_list<u32> whole,
                  CompoundTemplate &compound);
/// Members of one state more.
void AddState(CompoundTemplate &compound, NameHash name, std::initializer_list<u32> members);
void AddRule(CompoundTemplate &compound, ConditionDefinition *condition, ResponseDefinition *response);
/// A piece begins where the whole thing was, and then moves by itself.
void AddPieceMember(Stream &file, CompoundTemplate &compound, const std::string &model, const char *kind);
/// What goes off when it breaks.
struct Powder
{
    const char *mBlast; // blueprint, see AddBlastBlueprint
    const char *mEffect;
    const char *mSound;
};
void AddPowder(Stream &file, CompoundTemplate &compound, const Powder &powder);

struct BlastReach
{
    f32 mDamage;
    f32 mInnerRadius, mOuterRadius; // metres with all of it, and without any
    f32 mImpulse;
};
void AddBlastBlueprint(DataSet &data, const char *name, const BlastReach &reach);

/// Barrels, crates and window panes, which break: their models, what they are made from, and the things themselves.
void WriteBreakables(Stream &file, const LevelPlan &plan);

/// What can break a thing. Without any of these everything does.
inline constexpr char kUnbreakable[] = "Unbreakable", kBreaksByBlasts[] = "BreaksByBlasts";
inline constexpr char kFearsBlasts[] = "FearsBlasts"; // more than bullets
void SetToughness(ContainerEntity &thing, const char *toughness);
/// One that stands in the level. model: what WriteBreakable has written.
void WriteThing(Stream &file, EntityId id, const std::string &model, const Vector3 &place, const char *toughness,
                bool isThere, Span<const EventLinkRef> links = {});

/// What all lanterns of a kind are made from. kind: from 0 on, one for each colour. light: that one of them gives.
void WriteLanternParts(Stream &file, u32 kind, const LightDefinition &light);
/// The glass with the light inside. The iron belongs to the level.
void WriteLantern(Stream &file, EntityId id, u32 kind, const Vector3 &flame);
}
