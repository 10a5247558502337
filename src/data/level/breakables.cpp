#include "data/level/breakables.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/level/glows.h"
#include "data/level/pieces.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/surfaces.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_entity.h"
#include "game/weapons/shot_score.h"
#include "physics/collision/collision_mesh.h"
#include "render/models/model_resource.h"
#include "resources/data_names.h"
#include "world/blast_definition.h"
#include "world/object_templates.h"
#include "world/rules/rule_conditions.h"
#include "world/rules/rule_responses.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPropId = 2200;
constexpr EntityId kFirstPaneId = 2700;

constexpr char kPowder[] = "Powder";
constexpr char kToughnessCategory[] = "Toughness";

constexpr f32 kCrateHalf = 0.4f; // metres
constexpr f32 kBarrelRadius = 0.35f, kBarrelHalfHeight = 0.5f;
constexpr f32 kBoard = 0.04f;

// Flags of unbroken things. Characters walk around those that block ways.
constexpr u32 kLooseFlags = ModelTemplate::FreeBody | ModelTemplate::BlocksWays | ModelTemplate::CollectsWays;
constexpr u32 kFixedFlags = ModelTemplate::FixedBody;
constexpr u32 kWallFlags = ModelTemplate::FixedBody | ModelTemplate::BlocksWays | ModelTemplate::CollectsWays;

/// A blueprint for models.
struct ThingKind
{
    const char *mName;
    Stuff mStuff;
    f32 mMass; // kilograms
};
constexpr ThingKind kKinds[] = {{"Crate", Stuff::Planks, 25},
                                {"Barrel", Stuff::Planks, 35},
                                {"PowderBarrel", Stuff::Iron, 45},
                                {"Board", Stuff::Planks, 3},
                                {"Beam", Stuff::Planks, 20},
                                {"Stone", Stuff::Masonry, 40},
                                {"Glass", Stuff::LitWindow, 1}};
}

/// Returns false if out of memory.
static bool FillCollisionMesh(const WorldMesh &solid, CollisionMesh &mesh)
{
    mesh.mBounds = {{1e9f, -1e9f}, {1e9f, -1e9f}, {1e9f, -1e9f}};
    for (const WorldMesh::Face &face : solid.GetFaces())
    {
        const auto first = static_cast<u16>(mesh.mVertices.GetCount());
        for (const WorldCorner &corner : face.mCorners)
        {
            const Vector3 &place = corner.mPlace;
            mesh.mVertices.GrowAndAppend({place.x, place.y, place.z, 1});
            for (u32 axis = 0; axis < 3; ++axis)
            {
                mesh.mBounds[axis].mMin = std::min(mesh.mBounds[axis].mMin, place[axis]);
                mesh.mBounds[axis].mMax = std::max(mesh.mBounds[axis].mMax, place[axis]);
            }
        }
        mesh.mQuads.GrowAndAppend({{first, u16(first + 1), u16(first + 2), u16(first + 3)}});
        mesh.mDefaultSurface = face.mSurface.mMaterial;
    }
    return BuildCollisionMeshTree(mesh);
}

void WriteSolid(Stream &file, const std::string &name, const WorldMesh &solid, bool hasGaps)
{
    const SolidPart part = {&solid, {}};
    CollisionMesh collision;
    if (hasGaps && !FillCollisionMesh(solid, collision))
    {
        file.Fail("no memory for what rays hit");
    }
    WriteSolid(file, name, {&part, 1}, hasGaps ? &collision : nullptr);
}

void WriteSolid(Stream &file, const std::string &name, Span<const SolidPart> parts, const CollisionMesh *collision)
{
    std::vector<ModelBone> bones;
    std::vector<MeshVertex> vertices;
    std::map<NameHash, std::vector<u16>> triangles; // by material
    for (const SolidPart &part : parts)
    {
        const auto bone = static_cast<u8>(bones.size());
        bones.push_back(part.mBone);
        for (const WorldMesh::Face &face : part.mMesh->GetFaces())
        {
            if (!face.mSurface.mIsSeen)
            {
                continue;
            }
            const auto first = static_cast<u16>(vertices.size());
            for (const WorldCorner &corner : face.mCorners)
            {
                vertices.push_back(
                    {.mPosition = corner.mPlace, .mNormal = corner.mNormal, .mUv = corner.mUv, .mBones = {bone}});
            }
            std::vector<u16> &indices = triangles[face.mSurface.mMaterial];
            for (const u16 corner : {0, 1, 2, 2, 3, 0})
            {
                indices.push_back(static_cast<u16>(first + corner));
            }
        }
    }
    std::vector<u16> indices;
    std::vector<MeshGroup> groups;
    for (const auto &[material, group] : triangles)
    {
        indices.insert(indices.end(), group.begin(), group.end());
        groups.push_back({.mMaterial = material, .mIndexCount = static_cast<u32>(group.size())});
    }
    const bool isWritten = WriteModel(file,
                                      {.mName = name.c_str(),
                                       .mBones = bones,
                                       .mMesh = {vertices, indices, groups},
                                       .mIsSkinned = false,
                                       .mCollision = collision});
    if (!isWritten)
    {
        file.Fail("a thing that breaks can't be written");
    }
}

// Templates

void AddRule(CompoundTemplate &compound, ConditionDefinition *condition, ResponseDefinition *response)
{
    auto *rule = new PartRuleDefinition;
    rule->mCondition = condition;
    rule->mResponse = response;
    compound.mRules.GrowAndAppend(rule);
}

void AddState(CompoundTemplate &compound, NameHash name, std::initializer_list<u32> members)
{
    CompoundTemplate::State state;
    state.mName = name;
    for (const u32 member : members)
    {
        state.mMappings.GrowAndAppend({.mMember = member});
    }
    compound.mStates.GrowAndAppend(std::move(state));
}

void FillCompound(Stream &file, const std::string &name, f32 health, std::initializer_list<u32> whole,
                  CompoundTemplate &compound)
{
    ValueTemplate value;
    value.mId = HashName((name + ".Health").c_str());
    value.mValue = value.mMost = health;
    WriteObjectTemplate(value, file);

    compound.mId = HashName(name.c_str());
    compound.mMembers.GrowAndAppend(value.mId);
    AddState(compound, kWhole, whole);
    AddState(compound, kBroken, {value.mId});
    compound.mStates[0].mMappings.GrowAndAppend({.mMember = value.mId});
    compound.mStates[0].mThresholds.GrowAndAppend({.mState = kBroken, .mPercent = 0});
    for (const u32 member : whole)
    {
        compound.mMembers.GrowAndAppend(member);
    }
}

static u32 WriteModelTemplate(Stream &file, const std::string &model, const char *kind, u32 flags)
{
    ModelTemplate objectTemplate;
    objectTemplate.mId = HashName((model + ".Model").c_str());
    objectTemplate.mModel = HashName(model.c_str());
    objectTemplate.mBlueprintName = HashName(kind);
    objectTemplate.mFlags |= flags;
    const bool isAroundLight = model.starts_with("Lantern"); // its shadow would darken half a room
    objectTemplate.mDrawFlags = ModelTemplate::OtherSwitch | (isAroundLight ? ModelTemplate::NoShadow : 0u);
    WriteObjectTemplate(objectTemplate, file);
    return objectTemplate.mId;
}

void AddPieceMember(Stream &file, CompoundTemplate &compound, const std::string &model, const char *kind)
{
    AliasTemplate alias;
    alias.mId = HashName((model + ".Loose").c_str());
    alias.mTarget =
        WriteModelTemplate(file, model, kind, ModelTemplate::FreeBody | ModelTemplate::WaitsForPhysicsBlock);
    alias.mFlags = AliasTemplate::FollowsMainMember;
    WriteObjectTemplate(alias, file);
    compound.mMembers.GrowAndAppend(alias.mId);
    compound.mStates[1].mMappings.GrowAndAppend({.mMember = alias.mId});
}

/// Adds a member that appears where the main one broke. It starts hidden, so that it doesn't go off again when a
/// checkpoint restores the pieces.
template <class Template>
static void AddHiddenMember(Stream &file, CompoundTemplate &compound, Template &member, const std::string &name)
{
    member.mId = HashName(name.c_str());
    member.mFlags |= Template::StartsHidden;
    WriteObjectTemplate(member, file);
    AliasTemplate alias;
    alias.mId = HashName((name + ".There").c_str());
    alias.mTarget = member.mId;
    alias.mFlags = AliasTemplate::FollowsMainMember;
    WriteObjectTemplate(alias, file);
    compound.mMembers.GrowAndAppend(alias.mId);
    compound.mStates[1].mMappings.GrowAndAppend({.mMember = alias.mId});
}

static void AddCrash(Stream &file, CompoundTemplate &compound, const BreakableModel &model)
{
    const std::string kind = model.mPieceKind;
    SoundTemplate crash;
    crash.mEvent = HashName(kind == "Glass" ? kGlassBreaksSound : kind == "Stone" ? kWallBurstSound : kWoodBreaksSound);
    AddHiddenMember(file, compound, crash, model.mName + ".Crash");
}

void AddPowder(Stream &file, CompoundTemplate &compound, const Powder &powder)
{
    const std::string name = powder.mBlast;
    MessagePulseTemplate blast;
    blast.mBlueprintName = HashName(powder.mBlast);
    blast.mFlags = MessagePulseTemplate::HitsOthers | MessagePulseTemplate::HitsOwner;
    blast.mFirstDelay = 0.05f;
    AddHiddenMember(file, compound, blast, name + ".Blast");
    EffectObjectTemplate fire;
    fire.mEffect = HashName(powder.mEffect);
    AddHiddenMember(file, compound, fire, name + ".Fire");
    SoundTemplate bang;
    bang.mEvent = HashName(powder.mSound);
    AddHiddenMember(file, compound, bang, name + ".Bang");
}

void WriteBreakable(Stream &file, const BreakableModel &model)
{
    WriteSolid(file, model.mName, model.mWhole);
    CompoundTemplate compound;
    FillCompound(file,
                 model.mName + ".Object",
                 model.mHealth,
                 {WriteModelTemplate(file,
                                     model.mName,
                                     model.mIsLoose ? model.mName.c_str() : model.mPieceKind,
                                     model.mIsLoose     ? kLooseFlags
                                     : model.mBlocksWay ? kWallFlags
                                                        : kFixedFlags)},
                 compound);
    for (u32 piece = 0; piece < model.mPieces.size(); ++piece)
    {
        const std::string name = model.mName + "_" + std::to_string(piece);
        WriteSolid(file, name, model.mPieces[piece]);
        AddPieceMember(file, compound, name, model.mPieceKind);
    }
    if (model.mHoldsPowder)
    {
        AddPowder(file, compound, {kPowder, Names::kExplosionEffect, "Blast.Small"});
    }
    else
    {
        AddCrash(file, compound, model);
    }
    if (model.mBrokenEvent != 0)
    {
        AddRule(compound, new PartStateCondition(kBroken), new PartEventResponse(model.mBrokenEvent));
    }
    WriteObjectTemplate(compound, file);
}

void SetToughness(ContainerEntity &thing, const char *toughness)
{
    thing.mBlueprintCategory = HashName(kToughnessCategory);
    thing.mBlueprintName = HashName(toughness);
}

void WriteThing(Stream &file, EntityId id, const std::string &model, const Vector3 &place, const char *toughness,
                bool isThere, Span<const EventLinkRef> links)
{
    ContainerEntity thing(id);
    thing.SetContent(HashName((model + ".Object").c_str()), {1, {kWhole}});
    thing.SetPlace(place, {});
    SetToughness(thing, toughness);
    thing.SetEntityEnabled(isThere);
    if (thing.SetEventLinks(links))
    {
        WriteEntityChunk(thing, 0, file);
    }
}

static void WriteContainer(Stream &file, EntityId id, const std::string &model, const Vector3 &place,
                           const Matrix3 &orientation)
{
    ContainerEntity container(id);
    container.SetContent(HashName((model + ".Object").c_str()), {1, {kWhole}});
    container.SetPlace(place, QuaternionFromMatrix3(orientation));
    WriteEntityChunk(container, 0, file);
}

// Crates and barrels

/// Breaks into two boards for each side.
static BreakableModel MakeCrate()
{
    constexpr f32 h = kCrateHalf;
    BreakableModel crate{.mName = "Crate"};
    AddPiece(crate.mWhole, {Shape::Crate, Stuff::Planks, {-h, h, -h, h, -h, h}});
    for (u32 board = 0; board < 8; ++board)
    {
        const Vector3 out = GetDirection(static_cast<Heading>(board / 2)) * (h - kBoard / 2);
        const Vector3 along = Cross3(kWorldDown, Normalised(out)) * (h - kBoard);
        const Vector3 up = kWorldUp * (board % 2 ? h / 2 : -h / 2);
        WorldMesh &piece = crate.mPieces.emplace_back();
        AddBeam(piece, out + up - along, out + up + along, kBoard, h - 0.02f, GetSurface(Stuff::Planks));
    }
    return crate;
}

/// Makes a barrel that breaks into its staves and its lid.
static BreakableModel MakeBarrel(bool holdsPowder)
{
    constexpr u32 kStaves = 8;
    constexpr f32 r = kBarrelRadius, h = kBarrelHalfHeight;
    const Stuff stuff = holdsPowder ? Stuff::Iron : Stuff::Planks;
    BreakableModel barrel{.mName = holdsPowder ? "PowderBarrel" : "Barrel", .mHealth = 60, .mHoldsPowder = holdsPowder};
    AddPiece(barrel.mWhole, {Shape::Barrel, stuff, {-r, r, -r, r, -h, h}});
    for (u32 stave = 0; stave < kStaves; ++stave)
    {
        const f32 angle = 2 * kPi * (static_cast<f32>(stave) + 0.5f) / kStaves;
        const Vector3 out = GetLevelDirection(angle) * (0.9f * r);
        const Vector3 side = GetLevelDirection(angle + kPi / 2) * (0.37f * r);
        const Vector3 inner = out - GetLevelDirection(angle) * kBoard;
        WorldMesh &piece = barrel.mPieces.emplace_back();
        AddPrism(piece,
                 {out - side + kWorldDown * h,
                  out + side + kWorldDown * h,
                  inner + side * 0.9f + kWorldDown * h,
                  inner - side * 0.9f + kWorldDown * h},
                 kWorldUp * (2 * h),
                 GetSurface(stuff));
    }
    constexpr LatheRing kLid[] = {{0, h - 0.08f}, {0.75f * r, h - 0.08f}, {0.75f * r, h - 0.04f}, {0, h - 0.04f}};
    AddLathe(barrel.mPieces.emplace_back(), {}, kLid, 10, GetSurface(stuff));
    return barrel;
}

static void WriteLooseThings(Stream &file, Span<const PlanThing> things)
{
    WriteBreakable(file, MakeCrate());
    WriteBreakable(file, MakeBarrel(false));
    WriteBreakable(file, MakeBarrel(true));
    EntityId id = kFirstPropId;
    for (const PlanThing &prop : things)
    {
        const bool isBarrel = prop.mShape == Shape::Barrel;
        const Vector3 middle = prop.mPlace + kWorldUp * (isBarrel ? kBarrelHalfHeight : kCrateHalf);
        const Matrix3 turned = MatrixFromEulerAngles({0, prop.mTurn, 0});
        WriteContainer(file, id++, prop.mHoldsPowder ? "PowderBarrel" : isBarrel ? "Barrel" : "Crate", middle, turned);
    }
}

// Window panes

/// Visible only from the front, +z, so that people inside can look out.
static BreakableModel MakePane(const std::string &name, f32 half, f32 height)
{
    const Vector3 corners[] = {{-half, 0, 0}, {half, 0, 0}, {half, -height, 0}, {-half, -height, 0}};
    const Vector3 middle = {0.2f * half, -0.45f * height, 0};
    BreakableModel pane{.mName = name, .mHealth = 1, .mIsLoose = false, .mPieceKind = "Glass"};
    AddFacing(pane.mWhole, {corners[0], corners[1], corners[2], corners[3]}, {0, 0, 1}, GetSurface(Stuff::LitWindow));
    for (u32 side = 0; side < 4; ++side)
    {
        const Vector3 &next = corners[(side + 1) % 4];
        AddPrism(pane.mPieces.emplace_back(),
                 {corners[side] * 0.97f, next * 0.97f, middle, middle},
                 {0, 0, -0.02f},
                 GetSurface(Stuff::Water)); // dark and glossy, without the light behind it
    }
    return pane;
}

static void WritePanes(Stream &file, Span<const Piece> pieces)
{
    constexpr f32 kBehindFrame = 0.14f;
    std::map<std::string, bool> isWritten;
    EntityId id = kFirstPaneId;
    for (const Piece &piece : pieces)
    {
        if (piece.mShape != Shape::Window)
        {
            continue;
        }
        const PlanBox &box = piece.mBox;
        const bool isAlongX = piece.mHeading == Heading::North || piece.mHeading == Heading::South;
        const f32 half = (isAlongX ? box.mEast - box.mWest : box.mNorth - box.mSouth) / 2;
        const f32 depth = (isAlongX ? box.mNorth - box.mSouth : box.mEast - box.mWest) / 2;
        const f32 height = box.mTop - box.mBottom;
        const std::string name =
            "Pane" + std::to_string(std::lround(half * 200)) + "x" + std::to_string(std::lround(height * 100));
        if (!isWritten[name])
        {
            isWritten[name] = true;
            WriteBreakable(file, MakePane(name, half, height));
        }
        const Vector3 ahead = GetDirection(piece.mHeading);
        const Vector3 foot = At((box.mWest + box.mEast) / 2, (box.mSouth + box.mNorth) / 2, box.mBottom);
        WriteContainer(file, id++, name, foot + ahead * (depth - kBehindFrame), MatrixFromDirection(ahead));
    }
}

// Lanterns

static std::string GetLanternName(u32 kind)
{
    return kind == 0 ? "Lantern" : "Lantern" + std::to_string(kind);
}

void WriteLanternParts(Stream &file, u32 kind, const LightDefinition &light)
{
    const std::string name = GetLanternName(kind);
    WorldMesh glass;
    const bool isCold = light.mColour.z > light.mColour.x;
    AddLanternGlass(glass, {}, isCold ? Stuff::ColdLampGlass : Stuff::LampGlass);
    WriteSolid(file, name, glass);
    LightTemplate inside;
    inside.mId = HashName((name + ".Light").c_str());
    inside.mColour = light.mColour * light.mIntensity;
    inside.mRadius = light.mShape.mRadius;
    inside.mFalloffPower = light.mFalloffPower;
    inside.mShadow = light.mShadow;
    WriteObjectTemplate(inside, file);
    CoronaTemplate glow;
    glow.mId = HashName((name + ".Glow").c_str());
    FillCorona(glow, light.mColour, 0.8f);
    WriteObjectTemplate(glow, file);
    CompoundTemplate lantern;
    FillCompound(file,
                 name + ".Object",
                 1,
                 {WriteModelTemplate(file, name, "Glass", kFixedFlags), inside.mId, glow.mId},
                 lantern);
    WriteObjectTemplate(lantern, file);
}

void WriteLantern(Stream &file, EntityId id, u32 kind, const Vector3 &flame)
{
    WriteContainer(file, id, GetLanternName(kind), flame, {});
}

void WriteBreakables(Stream &file, const LevelPlan &plan)
{
    WriteLooseThings(file, plan.mThings);
    WritePanes(file, plan.mPieces);
}

void AddBlastBlueprint(DataSet &data, const char *name, const BlastReach &reach)
{
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Float(BlastAttribute::kInnerDamage, reach.mDamage),
        BlueprintAttributeData::Float(BlastAttribute::kInnerDistance, reach.mInnerRadius),
        BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, reach.mOuterRadius),
        BlueprintAttributeData::Float(BlastAttribute::kInnerImpulse, reach.mImpulse),
        BlueprintAttributeData::Hash(BlastAttribute::kDamageType, kBlastDamage)};
    data.AddBlueprint(kBlastCategory, {HashName(name), 0, attributes});
}

static void AddToughness(DataSet &data, const char *name, f32 bullets, f32 blasts)
{
    const BlueprintAttributeData factors[] = {BlueprintAttributeData::Float(HashName("Bullet"), bullets),
                                              BlueprintAttributeData::Float(kBlastDamage, blasts)};
    const BlueprintAttributeData table = BlueprintAttributeData::Hash(ActorAttribute::kDamageTable, HashName(name));
    data.AddBlueprint(kDamageTableCategory, {HashName(name), 0, factors});
    data.AddBlueprint(kToughnessCategory, {HashName(name), 0, {&table, 1}});
}

/// Adds the mass of things, their surfaces, and what breaks them.
void AddBreakableBlueprints(DataSet &data)
{
    AddToughness(data, kUnbreakable, 0, 0);
    AddToughness(data, kBreaksByBlasts, 0, 1);
    AddToughness(data, kFearsBlasts, 1, 2);
    AddBlastBlueprint(data, kPowder, {.mDamage = 90, .mInnerRadius = 2, .mOuterRadius = 6, .mImpulse = 180});
    for (const ThingKind &kind : kKinds)
    {
        const bool goesOff = std::string("PowderBarrel") == kind.mName; // worth showing by bullet camera
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Float("Mass", kind.mMass),
            BlueprintAttributeData::Hash("Surface", GetPhysicalClass(kind.mStuff)),
            BlueprintAttributeData::Hash("BulletCam", goesOff ? HashName("Powder") : 0),
            BlueprintAttributeData::Float(ScoreAttribute::kScore, goesOff ? 12 : 0)};
        data.AddBlueprint(ObjectTemplate::kBlueprintCategory, {HashName(kind.mName), 0, attributes});
    }
}
}
