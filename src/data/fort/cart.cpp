#include "data/fort/cart.h"

#include "animation/animation_clip.h"
#include "data/effects/effect_parts.h"
#include "data/fort/assault.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/gate.h"
#include "data/fort/land.h"
#include "data/fort/mission.h"
#include "data/level/breakables.h"
#include "data/level/glows.h"
#include "data/level/link_sets.h"
#include "data/level/pieces.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "data/textures/noise.h"
#include "entity/core/entity_record.h"
#include "game/objects/containers/container_entity.h"
#include "physics/collision/volume_shapes.h"
#include "resources/data_names.h"
#include "world/object_templates.h"
#include "world/rules/rule_conditions.h"
#include "world/rules/rule_responses.h"

#include <cmath>
#include <string>
#include <vector>

// A wagon full of powder. A clip moves it up the road to the gate, where it burns for a moment and explodes. If
// somebody breaks it on the way, it explodes there. If it is on the outer span of the bridge then, the span falls;
// nothing else can break that. A few planks remain: the undead don't dare to cross them, but players who were on the
// wrong side can return to the lamp.

namespace Kovra
{
namespace
{
constexpr char kCart[] = "Cart", kSpan[] = "Span", kFootway[] = "SpanFootway";
constexpr EntityId kFootwayId = 2798;
constexpr char kCartPowder[] = "CartPowder", kSpanPowder[] = "SpanPowder";
constexpr char kRolls[] = "cart_rolls", kStands[] = "cart_stands";
constexpr NameHash kAtGate = HashName("at_gate"); // a state between whole and broken
constexpr u16 kArrived = 300, kBroke = 301;       // events, numbered above those of health

constexpr f32 kSouth = -97, kNorth = -18.4f; // where it comes from, and where it stops
constexpr f32 kSpeed = 1;                    // metres a second
constexpr f32 kFuse = 6;                     // seconds
constexpr f32 kHealth = 150;                 // two shots of a rifle
constexpr f32 kWheel = 0.5f, kAxle = 0.78f, kTrack = 0.72f;
constexpr f32 kSpanHealth = 10000;                   // more damage than players can do with all they carry
constexpr Vector3 kLantern = At(0.5f, 1.25f, 1.45f); // from the midpoint between the axles

constexpr PlanBox kSpanBox = {-1.3f, 1.3f, -38.5f, -31.5f, -5, 0};
constexpr Vector3 kSpanPlace = At(0, (kSpanBox.mSouth + kSpanBox.mNorth) / 2, 0);
constexpr f32 kSpanHalf = (kSpanBox.mNorth - kSpanBox.mSouth) / 2;
constexpr f32 kFootwayWest = 0.42f, kFootwayEast = 1.02f;
}

// The model. North is ahead, heights are relative to the axles.

static void AddWheel(WorldMesh &mesh, const Vector3 &hub)
{
    constexpr u32 kParts = 20;
    const auto getRim = [&](u32 part, f32 radius)
    {
        const f32 angle = 2 * kPi * static_cast<f32>(part) / kParts;
        return hub + Vector3{0, radius * std::cos(angle), radius * std::sin(angle)};
    };
    for (u32 part = 0; part < kParts; ++part)
    {
        AddBeam(mesh,
                getRim(part, kWheel - 0.04f),
                getRim(part + 1, kWheel - 0.04f),
                0.08f,
                0.08f,
                GetSurface(Stuff::Timber));
        if (part % 2 == 0)
        {
            AddBeam(mesh, hub, getRim(part, kWheel - 0.05f), 0.05f, 0.05f, GetSurface(Stuff::Timber));
        }
    }
    AddBeam(mesh, hub - Vector3{0.1f, 0, 0}, hub + Vector3{0.1f, 0, 0}, 0.16f, 0.16f, GetSurface(Stuff::Iron));
}

static WorldMesh MakeAxle(f32 north)
{
    WorldMesh axle;
    AddBeam(axle, At(-kTrack, north, 0), At(kTrack, north, 0), 0.07f, 0.07f, GetSurface(Stuff::Iron));
    AddWheel(axle, At(-kTrack, north, 0));
    AddWheel(axle, At(kTrack, north, 0));
    return axle;
}

static void AddBox(WorldMesh &mesh, const PlanBox &box, Stuff stuff = Stuff::Planks)
{
    const bool isAcross = box.mEast - box.mWest > box.mNorth - box.mSouth;
    AddPiece(mesh, {Shape::Beam, stuff, box, isAcross ? Heading::East : Heading::North});
}

/// Returns the wagon's boards separately, because they fly apart.
static std::vector<WorldMesh> MakeBoards()
{
    std::vector<WorldMesh> boards;
    constexpr f32 kBoard = 0.31f;
    for (const f32 west : {-0.62f, -0.31f, 0.0f, 0.31f})
    {
        AddBox(boards.emplace_back(), {west, west + kBoard - 0.01f, -1.3f, 1.3f, 0.2f, 0.26f});
    }
    for (const f32 west : {-0.66f, 0.61f})
    {
        AddBox(boards.emplace_back(), {west, west + 0.05f, -1.3f, 1.3f, 0.28f, 0.48f});
        AddBox(boards.emplace_back(), {west, west + 0.05f, -1.3f, 1.3f, 0.52f, 0.66f});
    }
    for (const f32 south : {-1.32f, 1.27f})
    {
        AddBox(boards.emplace_back(), {-0.6f, 0.6f, south, south + 0.05f, 0.28f, 0.6f});
    }
    for (const f32 side : {-0.4f, 0.4f})
    {
        WorldMesh &shaft = boards.emplace_back();
        AddBeam(shaft, At(side, -1.2f, 0.14f), At(side, 1.3f, 0.14f), 0.1f, 0.12f, GetSurface(Stuff::Timber));
        AddBeam(shaft, At(side, 1.25f, 0.14f), At(0.8f * side, 2.2f, 0.3f), 0.08f, 0.08f, GetSurface(Stuff::Timber));
    }
    return boards;
}

static void Join(WorldMesh &mesh, const WorldMesh &other)
{
    for (const WorldMesh::Face &face : other.GetFaces())
    {
        mesh.AddFace(face);
    }
}

static void AddKegs(WorldMesh &mesh)
{
    constexpr f32 kRadius = 0.27f, kHeight = 0.66f;
    const auto add = [&](f32 x, f32 north, f32 bottom)
    {
        const PlanBox box = {x - kRadius, x + kRadius, north - kRadius, north + kRadius, bottom, bottom + kHeight};
        AddPiece(mesh, {Shape::Barrel, Stuff::Iron, box});
    };
    for (const f32 north : {-0.93f, -0.31f, 0.31f, 0.93f})
    {
        add(-0.3f, north, 0.26f);
        add(0.3f, north, 0.26f);
    }
    add(0.02f, -0.6f, 0.26f + kHeight);
    add(-0.05f, 0, 0.26f + kHeight);
}

static void WriteModels(Stream &file, std::vector<std::string> &outPieces)
{
    const std::vector<WorldMesh> boards = MakeBoards();
    WorldMesh body;
    for (const WorldMesh &board : boards)
    {
        Join(body, board);
        outPieces.push_back(std::string(kCart) + "_" + std::to_string(outPieces.size()));
        WriteSolid(file, outPieces.back(), board);
    }
    AddKegs(body);
    AddLamp(body, {LampKind::OnPost, kLantern, Heading::West, 0.95f});
    AddLanternGlass(body, kLantern);

    const WorldMesh front = MakeAxle(kAxle), back = MakeAxle(-kAxle);
    const SolidPart parts[] = {
        {&body, {.mBox = {{-0.66f, 0.66f}, {-1.25f, 0}, {-1.3f, 1.3f}}}}, // around the kegs, not the lantern
        {&front, {.mParent = 0, .mReference = {At(0, kAxle, 0), {}}}},
        {&back, {.mParent = 0, .mReference = {At(0, -kAxle, 0), {}}}}};
    WriteSolid(file, kCart, parts);
    for (const Vector3 &hub :
         {At(-kTrack, kAxle, 0), At(kTrack, kAxle, 0), At(-kTrack, -kAxle, 0), At(kTrack, -kAxle, 0)})
    {
        WorldMesh wheel;
        AddWheel(wheel, hub);
        outPieces.push_back(std::string(kCart) + "_" + std::to_string(outPieces.size()));
        WriteSolid(file, outPieces.back(), wheel);
    }
}

// The path

static Vector3 FindWay(f32 north)
{
    constexpr f32 kBridgehead = -41.5f;
    return (north > kBridgehead ? At(0, north, 0) : FindRoad(north)) + kWorldUp * kWheel;
}

/// Writes a clip that drives the cart from one place to another, relative to its start.
static void WriteDrive(Stream &file, const char *name, f32 from, f32 to, f32 seconds)
{
    constexpr f32 kStep = 1.5f; // metres
    const auto count = static_cast<u32>((to - from) / kStep) + 2;
    std::vector<RotationKey> turns;
    std::vector<Vector3> places;
    for (u32 key = 0; key < count; ++key)
    {
        const f32 time = static_cast<f32>(key) / static_cast<f32>(count - 1), north = from + (to - from) * time;
        const Vector3 ahead = Normalised(FindWay(north + kAxle) - FindWay(north - kAxle));
        turns.push_back({QuaternionFromMatrix3(MatrixFromDirection(ahead)), time});
        places.push_back(FindWay(north) - FindWay(kSouth));
    }
    std::vector<RotationKey> wheel; // keys must not be more than half a turn apart
    const f32 angle = (to - from) / kWheel;
    const auto quarters = static_cast<u32>(angle / (kPi / 2)) + 2;
    for (u32 key = 0; key < quarters; ++key)
    {
        const f32 time = static_cast<f32>(key) / static_cast<f32>(quarters - 1);
        wheel.push_back({QuaternionFromAxisAngle({1, 0, 0}, -angle * time), time});
    }
    AnimationClip clip;
    clip.mName.AssignText(name);
    clip.mDuration = seconds;
    AddClipTrack(clip, {turns.data(), count}, {places.data(), count});
    for (const f32 north : {kAxle, -kAxle})
    {
        const Vector3 place = At(0, north, 0);
        AddClipTrack(clip, {wheel.data(), quarters}, {&place, 1});
    }
    WriteAnimationClip(file, clip);
}

// Templates

static u32 WriteDrivenModel(Stream &file, const char *clip)
{
    ModelTemplate model;
    model.mId = HashName((std::string(kCart) + "." + clip).c_str());
    model.mModel = HashName(kCart);
    model.mBlueprintName = HashName("PowderBarrel");
    model.mClip = HashName(clip);
    model.mPlayerFlags |= ModelTemplate::FollowsRoot;
    model.mDrawFlags = ModelTemplate::OtherSwitch;
    model.mFlags |= ModelTemplate::SavesClipPosition;
    WriteObjectTemplate(model, file);
    return model.mId;
}

/// Writes something that the cart carries while it moves. Returns the template's id.
template <class Template>
static u32 WriteLoad(Stream &file, Template &load, const char *name, const Vector3 &place)
{
    load.mId = HashName((std::string(kCart) + "." + name).c_str());
    WriteObjectTemplate(load, file);
    AliasTemplate alias;
    alias.mId = HashName((std::string(kCart) + "." + name + ".There").c_str());
    alias.mTarget = load.mId;
    alias.mOffset = place;
    alias.mFlags = AliasTemplate::HasOffset | AliasTemplate::FollowsMainMember | AliasTemplate::AtRoot;
    WriteObjectTemplate(alias, file);
    return alias.mId;
}

static void WriteCartTemplate(Stream &file, const std::vector<std::string> &pieces)
{
    constexpr Vector3 kColour = {1, 0.54f, 0.22f};
    LightTemplate light;
    light.mColour = kColour * 2.2f;
    light.mRadius = 7;
    light.mFalloffPower = 1.5f;
    CoronaTemplate glow;
    FillCorona(glow, kColour * 1.2f, 2);
    glow.mFlags |= CoronaTemplate::StaysFarAway; // visible from the tower
    SoundTemplate creak;
    creak.mEvent = HashName(kCartSound);
    EffectObjectTemplate fuse;
    fuse.mEffect = HashName(Names::kFuseEffect);
    const u32 lightId = WriteLoad(file, light, "Light", kLantern), glowId = WriteLoad(file, glow, "Glow", kLantern);
    const u32 creakId = WriteLoad(file, creak, "Creak", {});
    const u32 fuseId = WriteLoad(file, fuse, "Fuse", At(0.02f, -0.6f, 1.6f));
    const u32 rolling = WriteDrivenModel(file, kRolls), standing = WriteDrivenModel(file, kStands);

    CompoundTemplate cart;
    FillCompound(file, std::string(kCart) + ".Object", kHealth, {rolling, lightId, glowId, creakId}, cart);
    const u32 health = cart.mMembers[0];
    AddState(cart, kAtGate, {health, standing, lightId, glowId, fuseId});
    cart.mStates[2].mThresholds.GrowAndAppend({.mState = kBroken, .mPercent = 0});
    cart.mMembers.GrowAndAppend(standing);
    cart.mMembers.GrowAndAppend(fuseId);
    for (const std::string &piece : pieces)
    {
        AddPieceMember(file, cart, piece, "Beam");
    }
    AddPowder(file, cart, {kCartPowder, kCartBlastEffect, Names::kLargeBlast});
    AddPowder(file, cart, {kSpanPowder, Names::kExplosionEffect, Names::kSmallBlast});

    cart.mTriggers.GrowAndAppend(rolling);
    cart.mTriggers.GrowAndAppend(standing);
    AddRule(cart, new EventCondition(rolling), new PartPiecesResponse({1, {kAtGate}}));
    auto *blast = new DamagePartResponse;
    blast->mDamage = {kHealth, kHealth};
    AddRule(cart, new EventCondition(standing), blast);
    AddRule(cart, new PartStateCondition(kAtGate), new PartEventResponse(kArrived));
    AddRule(cart, new PartStateCondition(kBroken), new PartEventResponse(kBroke));
    WriteObjectTemplate(cart, file);
}

// The span

static constexpr PlanBox kSpanAtOrigin = {kSpanBox.mWest, kSpanBox.mEast, -kSpanHalf, kSpanHalf, kSpanBox.mBottom, 0};

void AddSpan(WorldMesh &mesh)
{
    AddPiece(mesh, {Shape::Bridge, Stuff::Timber, kSpanBox});
}

/// Collision bodies are boxes, so the deck, each rail and the struts have their own.
static std::vector<u32> WriteWholeSpan(Stream &file)
{
    constexpr f32 kAboveDeck = 0.03f, kUnderBeams = -0.6f;
    WorldMesh span, parts[4];
    AddPiece(span, {Shape::Bridge, Stuff::Timber, kSpanAtOrigin});
    for (const WorldMesh::Face &face : span.GetFaces())
    {
        Bounds box;
        for (const WorldCorner &corner : face.mCorners)
        {
            box.IncludePoint(corner.mPlace);
        }
        const bool isRail = -box.y.mMin > kAboveDeck, isStrut = -box.y.mMax < kUnderBeams;
        parts[isRail ? (box.GetCentre().x < 0 ? 1 : 2) : isStrut ? 3 : 0].AddFace(face);
    }
    std::vector<u32> members;
    for (u32 part = 0; part < 4; ++part)
    {
        const std::string name = std::string(kSpan) + ".Whole" + std::to_string(part);
        WriteSolid(file, name, parts[part]);
        ModelTemplate model;
        model.mId = HashName((name + ".Model").c_str());
        model.mModel = HashName(name.c_str());
        model.mBlueprintName = HashName("Board");
        model.mDrawFlags = ModelTemplate::OtherSwitch;
        model.mFlags |= ModelTemplate::FixedBody | (part > 0 ? ModelTemplate::PassesRays : 0u);
        WriteObjectTemplate(model, file);
        members.push_back(model.mId);
    }
    return members;
}

/// A beam with the remaining planks on it, along one side.
static BreakableModel MakeFootway()
{
    constexpr f32 kPlank = 0.29f;
    constexpr i32 kPlanks = 24;
    BreakableModel footway{.mName = kFootway, .mHealth = 1, .mIsLoose = false};
    for (i32 plank = 0; plank < kPlanks; ++plank)
    {
        const f32 north = -kSpanHalf + kPlank * (static_cast<f32>(plank) + 0.5f);
        AddBeam(footway.mWhole,
                At(kFootwayWest + 0.12f * Scatter(plank, 0, 6), north, -0.04f),
                At(kFootwayEast - 0.12f * Scatter(plank, 1, 6), north, -0.04f),
                kPlank - 0.02f,
                0.08f,
                GetSurface(Stuff::Planks));
    }
    constexpr f32 kMiddle = (kFootwayWest + kFootwayEast) / 2;
    AddBeam(footway.mWhole,
            At(kMiddle, -kSpanHalf, -0.2f),
            At(kMiddle, kSpanHalf, -0.2f),
            0.24f,
            0.24f,
            GetSurface(Stuff::Timber));
    return footway;
}

static std::vector<WorldMesh> MakeWreck()
{
    constexpr f32 kWest = -1.4f, kPlank = 0.29f;
    constexpr u32 kBundles = 8, kPlanks = 3;
    std::vector<WorldMesh> pieces;
    for (u32 bundle = 0; bundle < kBundles; ++bundle)
    {
        WorldMesh &piece = pieces.emplace_back();
        for (u32 plank = 0; plank < kPlanks; ++plank)
        {
            const f32 north = -kSpanHalf + kPlank * (static_cast<f32>(kPlanks * bundle + plank) + 0.5f);
            AddBeam(piece,
                    At(kWest, north, -0.04f),
                    At(kFootwayWest - 0.05f, north, -0.04f),
                    kPlank - 0.02f,
                    0.08f,
                    GetSurface(Stuff::Planks));
        }
    }
    const auto add = [&](const Vector3 &from, const Vector3 &to, f32 thickness)
    { AddBeam(pieces.emplace_back(), from, to, thickness, thickness, GetSurface(Stuff::Timber)); };
    for (const f32 side : {-1.22f, 1.22f})
    {
        for (const f32 end : {-kSpanHalf, kSpanHalf})
        {
            add(At(side, end, -0.3f), At(side, 0.02f * end, -0.3f), 0.34f);
            add(At(side, end, 1), At(side, 0.02f * end, 1), 0.09f);
            add(At(side, end, -5), At(side, 0.2f * end, -0.6f), 0.24f);
        }
        for (const f32 north : {-2.1f, 0.0f, 2.1f})
        {
            add(At(side, north, 0), At(side, north, 1.1f), 0.11f);
        }
    }
    return pieces;
}

void WriteSpan(Stream &file, LinkSets &links)
{
    const std::vector<u32> whole = WriteWholeSpan(file);
    CompoundTemplate span;
    FillCompound(file, std::string(kSpan) + ".Object", kSpanHealth, {whole[0], whole[1], whole[2], whole[3]}, span);
    u32 number = 0;
    for (const WorldMesh &piece : MakeWreck())
    {
        const std::string name = std::string(kSpan) + "_" + std::to_string(number++);
        WriteSolid(file, name, piece);
        AddPieceMember(file, span, name, "Beam");
    }
    ShapeVolumeTemplate gap;
    gap.mId = HashName("Span.Gap");
    gap.mFlags = ShapeVolumeTemplate::kBlocksWays;
    gap.mShapes.AddShape(MakeVolume({-2, 2, 0.4f - kSpanHalf, kSpanHalf - 0.4f, -1, 1.5f}));
    WriteObjectTemplate(gap, file);
    span.mStates[1].mMappings.GrowAndAppend({.mMember = gap.mId});
    span.mMembers.GrowAndAppend(gap.mId);
    AddRule(span, new PartStateCondition(kBroken), new PartEventResponse(kBroke));
    WriteObjectTemplate(span, file);

    EventLinkSet fallen;
    AddCutRoad(fallen);
    AddFallenBridge(fallen);
    fallen.AddLink(MessageId::Activate, kFootwayId, 1.5f); // when everything that stood on it is falling
    WriteBreakable(file, MakeFootway());
    WriteThing(file, kFootwayId, kFootway, kSpanPlace, kUnbreakable, false);
    const EventLinkRef link = links.Add(kBroke, std::move(fallen));
    ContainerEntity entity(kSpanId);
    entity.SetContent(HashName("Span.Object"), {1, {kWhole}});
    entity.SetPlace(kSpanPlace, {});
    if (entity.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(entity, 0, file);
    }
}

void WriteCart(Stream &file, LinkSets &links)
{
    std::vector<std::string> pieces;
    WriteModels(file, pieces);
    WriteDrive(file, kRolls, kSouth, kNorth, (kNorth - kSouth) / kSpeed);
    WriteDrive(file, kStands, kNorth, kNorth, kFuse);
    WriteCartTemplate(file, pieces);

    EventLinkSet arrived, broke;
    arrived.AddLink(MessageId::FailObjective, StopCartObjective);
    arrived.AddLink(MessageId::Activate, kGateBurstId);
    broke.AddLink(MessageId::CompleteObjective, StopCartObjective);
    broke.AddLink(MessageId::Destroy, kCartEscortId);
    broke.AddLink(MessageId::Trigger, kGateBurstId);
    const EventLinkRef events[] = {links.Add(kArrived, std::move(arrived)), links.Add(kBroke, std::move(broke))};
    ContainerEntity cart(kCartId);
    cart.SetContent(HashName("Cart.Object"), {1, {kStateOff}});
    cart.SetPlace(FindWay(kSouth), {});
    SetToughness(cart, kFearsBlasts);
    if (cart.SetEventLinks(events))
    {
        WriteEntityChunk(cart, 0, file);
    }
    WriteEntityChunk(ContainerEntity(kCartEscortId), 0, file);
    WriteObjective(file, {StopCartObjective, "StopCart", 0, {{FindWay(kSouth), {}, kCartId}}}, {});
}

void AddStartOfCart(EventLinkSet &links)
{
    links.AddLink(MessageId::ReplaceFirstPart, kCartId, WordPayload{kWhole});
    links.AddLink(MessageId::ReadyObjective, StopCartObjective, 3);
}

void AddCartBlasts(DataSet &data)
{
    AddBlastBlueprint(data, kCartPowder, {.mDamage = 260, .mInnerRadius = 3, .mOuterRadius = 9, .mImpulse = 260});
    AddBlastBlueprint(
        data, kSpanPowder, {.mDamage = 4 * kSpanHealth, .mInnerRadius = 0.3f, .mOuterRadius = 0.4f, .mImpulse = 0});
}
}
