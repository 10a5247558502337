#include "data/sluice/flood.h"

#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/level/breakables.h"
#include "data/level/hazards.h"
#include "data/level/level_sounds.h"
#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "data/level/pieces.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sluice/sluice_plan.h"
#include "data/sluice/sluice_sounds.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/entity_record.h"
#include "entity/core/volume_trigger_base.h"
#include "game/objects/damage_volume.h"
#include "game/objects/lift.h"
#include "game/objects/sudden_death.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
namespace
{
constexpr EntityId kSuddenDeathId = 2420, kDeepId = 2421, kTorrentId = 2422;
constexpr EntityId kWaterId = 2424, kGateIds[] = {2428, 2432}; // each followed by its path and the path's ends
constexpr EntityId kFoamIds[] = {2436, 2437};

constexpr char kWater[] = "CanalWater", kGate[] = "SluiceGate";
constexpr f32 kDry = -3.5f, kFull = -1.15f; // heights: below the bed, and at the highest level
constexpr f32 kRise = 16, kDrowning = 8;    // seconds until it is full, and until it is too deep to stand in
constexpr PlanBox kCanal = {-4.9f, 4.9f, -14.4f, 14.4f, -3.2f, -1.7f}; // including the mouths of the sluices
}

static void WriteLift(Stream &file, EntityId id, const char *model, const Vector3 &from, f32 rise, f32 seconds,
                      bool isSolid, Heading heading = Heading::North)
{
    const Vector3 places[] = {from, from + kWorldUp * rise};
    const Vector3 facings[] = {GetDirection(heading), GetDirection(heading)};
    WriteRide(file,
              {.mPath = id + 1,
               .mStart = id + 2,
               .mEnd = id + 3,
               .mPlaces = places,
               .mSeconds = seconds,
               .mFacings = facings,
               .mBlocksWay = false});
    Lift lift(id);
    lift.SetModelPartWord(HashName(model), 0);
    lift.SetTransform(from, MatrixFromDirection(facings[0]), false);
    lift.SetPath(id + 1);
    lift.SetCollisionsOff(!isSolid);
    WriteEntityChunk(lift, 0, file);
}

static void WriteWater(Stream &file)
{
    constexpr f32 kEast = 4.98f, kNorth = 13.4f, kSquare = 3.35f;
    const WorldSurface surface = GetSurface(Stuff::Flood);
    WorldMesh water;
    for (f32 south = -kNorth; south < kNorth - 0.1f; south += kSquare)
    {
        AddFacing(water,
                  {{-kEast, 0, south}, {kEast, 0, south}, {kEast, 0, south + kSquare}, {-kEast, 0, south + kSquare}},
                  kWorldUp,
                  surface);
    }
    WriteSolid(file, kWater, water);
    WriteLift(file, kWaterId, kWater, At(0, 0, kDry), kFull - kDry, kRise, false);
}

/// Bars, and behind them boards that hold back the water.
static void WriteGates(Stream &file)
{
    constexpr f32 kHalfWidth = 2.3f, kHeight = 3.6f, kOpened = 2.4f; // metres
    constexpr u32 kBoards = 10;
    constexpr f32 kBoard = 2 * kHalfWidth / kBoards;
    WorldMesh gate;
    AddPiece(gate, {Shape::Portcullis, Stuff::Iron, {-kHalfWidth, kHalfWidth, -0.04f, 0.04f, 0, kHeight}});
    for (u32 board = 0; board < kBoards; ++board)
    {
        const f32 east = (static_cast<f32>(board) + 0.5f) * kBoard - kHalfWidth;
        AddBeam(gate, At(east, 0.2f, 0), At(east, 0.2f, kHeight), kBoard - 0.01f, 0.08f, GetSurface(Stuff::Planks));
    }
    WriteSolid(file, kGate, gate, true);
    for (u32 i = 0; i < 2; ++i)
    {
        const Heading outwards = i == 0 ? Heading::North : Heading::South;
        const Vector3 north = At(0, 13.6f, -3);
        WriteLift(file, kGateIds[i], kGate, i == 0 ? north : Turned(north), kOpened, 5, true, outwards);
        const Vector3 mouth = At(0, 13.9f, -1.9f);
        PfxEffect foam(kFoamIds[i]);
        foam.mPlace.mEffect = HashName(kTorrentEffect);
        foam.mPlace.mPosition = i == 0 ? mouth : Turned(mouth);
        foam.mPlace.SetOrientation(MatrixFromDirection(-GetDirection(outwards)));
        foam.SetEntityEnabled(false);
        WriteEntityChunk(foam, 0, file);
    }
}

void WriteFlood(Stream &file, LinkSets &links)
{
    WriteWater(file);
    WriteGates(file);
    WriteSwitchedSound(file, kTorrentId, kTorrentPhonon);

    MultiDamageVolume deep(kDeepId);
    deep.mDamage = 20;
    deep.mInterval = 0.5f;
    deep.mDamageType = HashName(kCrushing);
    deep.mVolume.AddShape(MakeVolume(kCanal));
    deep.SetEntityEnabled(false);
    WriteEntityChunk(deep, 0, file);

    EventLinkSet begins;
    for (const EntityId gate : kGateIds)
    {
        begins.AddLink(MessageId::StartLift, gate);
    }
    for (const EntityId foam : kFoamIds)
    {
        begins.AddLink(MessageId::Activate, foam, 1.5f);
    }
    begins.AddLink(MessageId::StartLift, kWaterId);
    begins.AddLink(MessageId::Trigger, kTorrentId);
    begins.AddLink(MessageId::Activate, kDeepId, kDrowning);
    const EventLinkRef link = links.Add(SuddenDeath::EventBegins, std::move(begins));
    SuddenDeath suddenDeath(kSuddenDeathId);
    if (suddenDeath.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(suddenDeath, 0, file);
    }
}
}
