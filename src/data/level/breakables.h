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

/// Writes a model around the origin, with one bone. hasGaps: bullets pass between its parts.
void WriteSolid(Stream &file, const std::string &name, const WorldMesh &solid, bool hasGaps = false);
/// A part of a model that clips can move.
struct SolidPart
{
    const WorldMesh *mMesh;
    ModelBone mBone;
};
/// collision: what rays hit; null: a box.
void WriteSolid(Stream &file, const std::string &name, Span<const SolidPart> parts,
                const CollisionMesh *collision = nullptr);

/// The models of a breakable object: whole, and its pieces in their original places. It stands at the origin.
struct BreakableModel
{
    std::string mName;
    WorldMesh mWhole;
    std::vector<WorldMesh> mPieces;
    f32 mHealth = 50;
    bool mIsLoose = true; // falls even while it is still whole
    const char *mPieceKind = "Board";
    bool mHoldsPowder = false;
    bool mBlocksWay = false; // even if it isn't loose
    u16 mBrokenEvent = 0;    // event of the object's entity, for links; 0: none
};
/// Also writes its template, NAME.Object, with the states "whole" and "broken".
void WriteBreakable(Stream &file, const BreakableModel &model);

// Parts for custom breakable objects.

inline constexpr NameHash kWhole = HashName("whole"), kBroken = HashName("broken");

/// Fills a compound that is "whole" until its health is gone, and "broken" afterwards. whole: members of the first
/// state.
void FillCompound(Stream &file, const std::string &name, f32 health, std::initializer_list<u32> whole,
                  CompoundTemplate &compound);
/// Adds members to a state.
void AddState(CompoundTemplate &compound, NameHash name, std::initializer_list<u32> members);
void AddRule(CompoundTemplate &compound, ConditionDefinition *condition, ResponseDefinition *response);
/// Adds a piece. It starts at its place in the whole object, and then moves independently.
void AddPieceMember(Stream &file, CompoundTemplate &compound, const std::string &model, const char *kind);
/// An explosion when it breaks.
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
    f32 mInnerRadius, mOuterRadius; // metres: full effect, and no effect
    f32 mImpulse;
};
void AddBlastBlueprint(DataSet &data, const char *name, const BlastReach &reach);

/// Writes all barrels, crates and window panes of a level: models, templates and objects.
void WriteBreakables(Stream &file, const LevelPlan &plan);

/// Toughness of an object. Without one, everything can break it.
inline constexpr char kUnbreakable[] = "Unbreakable", kBreaksByBlasts[] = "BreaksByBlasts";
inline constexpr char kFearsBlasts[] = "FearsBlasts"; // takes more damage from explosions than from bullets
void SetToughness(ContainerEntity &thing, const char *toughness);
/// Writes an object in the level. model: a name written by WriteBreakable.
void WriteThing(Stream &file, EntityId id, const std::string &model, const Vector3 &place, const char *toughness,
                bool isThere, Span<const EventLinkRef> links = {});

/// Writes the shared parts of a kind of lantern. kind: counts from 0, one for each colour. light: the light of each
/// lantern.
void WriteLanternParts(Stream &file, u32 kind, const LightDefinition &light);
/// Writes a lantern's glass and light. Its iron is part of the level.
void WriteLantern(Stream &file, EntityId id, u32 kind, const Vector3 &flame);
}
