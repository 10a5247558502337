/*
 * Builds a tunnel's stone wall, the beam under its roof and the rubble that closes it, and joins
 * them by two link sets. One set runs when the wall breaks, the other when the beam does. The wall
 * is broken by blast messages sent to it, either from AddSapBurst or from the beam's fall. Dust,
 * rubble and the deadly volume wait for their Activate messages. AddSapBlueprints supplies the
 * blast and the damage type, which the entities and messages name by hash.
 */
#include "data/fort/sap.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "data/fort/assault.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/level/breakables.h"
#include "data/level/hazards.h"
#include "data/level/link_sets.h"
#include "data/level/shapes.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/damage_volume.h"

#include <algorithm>

// No weapon can break the wall: the undead do when they attack, and then its stones lie in the cellar. The beam
// withstands bullets, but not a satchel charge. When it breaks, the roof collapses and closes the tunnel for good.

namespace Kovra
{
namespace
{
constexpr EntityId kWallId = 2620, kBeamId = 2621, kRubbleId = 2622, kCrushId = 2623;
constexpr EntityId kBurstDustId = 2624, kFallDustId = 2625;

constexpr char kWall[] = "SapWall", kBeam[] = "SapBeam", kRubble[] = "SapRubble";
constexpr char kBlow[] = "SapBlow";

// Metres. The tunnel runs east from its mouth.
constexpr Vector3 kMouth = At(0, 10.1f, -2.05f);
constexpr f32 kHalfWidth = 0.8f, kHalfHeight = 1.15f;
constexpr f32 kWallDepth = 0.3f, kRubbleDepth = 1.3f;
constexpr f32 kBeamHealth = 330; // a satchel charge within three metres, or two mines
// Starts 0.4 metres behind the mouth, past the wall's depth of 0.3, so that it leaves out the
// cellar in front. The floor is at -2.05 - 1.15 = -3.2, just above the lower limit. The places
// where attackers appear in the tunnel, such as At(7.1f, 12.3f, -3.2f), are inside.
constexpr PlanBox kTunnel = {0.4f, 8, 9.3f, 13, -3.3f, -0.9f};
}

/// Rows of stones, each of which breaks off as a piece.
static BreakableModel MakeWall()
{
    constexpr u32 kRows = 7, kInRow = 3;
    constexpr f32 kHeight = 2 * kHalfHeight / kRows, kLength = 2 * kHalfWidth / kInRow, kJoint = 0.012f;
    BreakableModel wall{.mName = kWall, .mHealth = 1, .mIsLoose = false, .mPieceKind = "Stone", .mBlocksWay = true};
    for (u32 row = 0; row < kRows; ++row)
    {
        // Every other row is shifted by half a stone, so that the upright joints don't line up.
        const f32 shift = row % 2 ? kLength / 2 : 0;
        // One more than kInRow, because a shifted row needs two half stones at its ends. With a
        // length of 0.533 it gets 0 to 0.267, two full stones, and 1.333 to 1.6.
        for (u32 number = 0; number <= kInRow; ++number)
        {
            const f32 start = kLength * static_cast<f32>(number) - shift;
            const f32 from = std::max(start, 0.0f), to = std::min(start + kLength, 2 * kHalfWidth);
            // Drops what clipping has left without a useful width: in an unshifted row the fourth
            // stone would start at 1.6, where the wall ends.
            if (to - from < 0.1f)
            {
                continue;
            }
            const f32 out = 0.05f * Scatter(static_cast<i32>(row), static_cast<i32>(number), 4);
            const Vector3 centre = {kWallDepth / 2 - out,
                                    kHalfHeight - (static_cast<f32>(row) + 0.5f) * kHeight,
                                    (from + to) / 2 - kHalfWidth};
            const Vector3 half = {kWallDepth / 2, kHeight / 2 - kJoint, (to - from) / 2 - kJoint};
            AddStone(wall.mWhole, centre, half, {}, GetSurface(Stuff::Masonry));
            // The piece has the same centre and size as the stone in the whole wall, so nothing
            // jumps when it breaks. The mortar below goes into the whole alone and is gone
            // afterwards.
            AddStone(wall.mPieces.emplace_back(), centre, half, {}, GetSurface(Stuff::Masonry));
        }
    }
    // Mortar.
    AddBeam(wall.mWhole,
            {kWallDepth / 2, 0, -kHalfWidth},
            {kWallDepth / 2, 0, kHalfWidth},
            kWallDepth - 0.05f,
            2 * kHalfHeight,
            GetSurface(Stuff::Earth));
    return wall;
}

/// The collapsed roof, as seen from the mouth.
static BreakableModel MakeRubble()
{
    constexpr i32 kRows = 6, kInRow = 5;
    BreakableModel rubble{.mName = kRubble, .mHealth = 1, .mIsLoose = false, .mPieceKind = "Stone", .mBlocksWay = true};
    for (i32 row = 0; row < kRows; ++row)
    {
        for (i32 number = 0; number < kInRow; ++number)
        {
            // Each seed gives a separate draw for this stone, so that place, size and turn vary
            // independently. Seeds start at 20, away from the 4 used for the wall.
            const auto draw = [&](u32 seed) { return Scatter(row, number, 20 + seed) - 0.5f; };
            // Middle of the stone's cell as a share of the opening. up counts from the top: row 0
            // gives 0.083 and lies 0.96 metres above the centre, row 5 gives 0.917 and lies as far
            // below it.
            const f32 up = (static_cast<f32>(row) + 0.5f) / kRows, side = (static_cast<f32>(number) + 0.5f) / kInRow;
            AddStone(rubble.mWhole,
                     {0.35f + 0.45f * up + 0.25f * draw(0),
                      kHalfHeight * (1 - 2 * up) + 0.1f * draw(1),
                      kHalfWidth * (2 * side - 1) + 0.1f * draw(2)},
                     {0.3f + 0.1f * draw(3), 0.23f + 0.12f * draw(4), 0.2f + 0.1f * draw(5)},
                     MatrixFromEulerAngles({draw(6), 1.5f * draw(7), draw(8)}),
                     GetSurface(Stuff::Masonry));
        }
    }
    AddBeam(rubble.mWhole,
            {kRubbleDepth - 0.2f, 0, -kHalfWidth},
            {kRubbleDepth - 0.2f, 0, kHalfWidth},
            0.4f,
            2 * kHalfHeight,
            GetSurface(Stuff::Earth));
    return rubble;
}

// Lies across the full width of the tunnel, centred on its origin, so that its height is decided
// in WriteSap alone.
static BreakableModel MakeBeam()
{
    BreakableModel beam{.mName = kBeam, .mHealth = kBeamHealth, .mIsLoose = false};
    AddBeam(beam.mWhole, {0, 0, -kHalfWidth}, {0, 0, kHalfWidth}, 0.26f, 0.22f, GetSurface(Stuff::Timber));
    return beam;
}

static void WriteDust(Stream &file, EntityId id, const char *effect, const Vector3 &place)
{
    PfxEffect dust(id);
    dust.mPlace.mEffect = HashName(effect);
    dust.mPlace.mPosition = place;
    // The tunnel runs east, so west is out through the mouth into the cellar.
    dust.mPlace.SetOrientation(MatrixFromDirection(GetDirection(Heading::West)));
    dust.SetEntityEnabled(false);
    WriteEntityChunk(dust, 0, file);
}

/// Activates an entity for this many seconds.
static void AddMoment(EventLinkSet &links, EntityId id, f32 seconds)
{
    // Both links leave at the same event, and only the delay parts them: with 6 the entity is on
    // from 0 to 6 seconds.
    links.AddLink(MessageId::Activate, id);
    links.AddLink(MessageId::Deactivate, id, seconds);
}

static void AddShake(EventLinkSet &links, const char *name, EntityId source)
{
    links.AddLink(MessageId::StartCameraShake, ToAllMachines, EntityValuePayload{HashName(name), source});
}

/// A blow against the stones, from behind and above.
static void AddBlow(EventLinkSet &links, f32 delay)
{
    // The beam serves as the source because it lies 1.6 metres behind the mouth and about one
    // metre above its middle.
    links.AddLink(
        MessageId::BlastRequest, kWallId, BlastPayload{.mSource = kBeamId, .mBlueprint = HashName(kBlow)}, delay);
}

/// Kills everybody in the tunnel, also those who get up again, so that nobody is trapped.
static void WriteCrush(Stream &file)
{
    MultiDamageVolume crush(kCrushId);
    crush.mShapeFlags |= MultiDamageVolume::IsLethal;
    crush.mDamageType = HashName(kCrushing);
    crush.mVolume.AddShape(MakeVolume(kTunnel));
    // Stays off until the beam falls. Otherwise it would kill whoever enters the tunnel, the
    // attackers too.
    crush.SetEntityEnabled(false);
    WriteEntityChunk(crush, 0, file);
}

void WriteSap(Stream &file, LinkSets &links)
{
    // bursts belongs to the wall and falls to the beam. The blow in falls breaks the wall if it
    // still stands, and that sets off bursts as well. The one in bursts comes 0.03 seconds after
    // the break, when there are loose pieces to hit.
    EventLinkSet bursts, falls;
    AddMoment(bursts, kBurstDustId, 6);
    AddShake(bursts, kWallBurstEffect, kWallId);
    AddBlow(bursts, 0.03f); // throws the stones
    AddBlow(falls, 0);
    AddMoment(falls, kFallDustId, 8);
    AddShake(falls, kRockfallEffect, kWallId);
    falls.AddLink(MessageId::Activate, kCrushId);
    falls.AddLink(MessageId::Activate, kRubbleId);
    AddBuriedTunnel(falls);
    // The sets are moved away here, so every link must have been added before.
    const EventLinkRef burst = links.Add(EventFirstThreshold, std::move(bursts));
    const EventLinkRef fall = links.Add(EventFirstThreshold, std::move(falls));
    WriteBreakable(file, MakeWall());
    WriteBreakable(file, MakeBeam());
    WriteBreakable(file, MakeRubble());
    WriteThing(file, kWallId, kWall, kMouth, kUnbreakable, true, {&burst, 1});
    WriteThing(file, kBeamId, kBeam, At(1.6f, 10.1f, -1.03f), kBreaksByBlasts, true, {&fall, 1});
    // Shifted by the wall's depth, so that the rubble stands behind the wall's place and not in
    // it. It appears when falls activates it.
    WriteThing(file, kRubbleId, kRubble, kMouth + Vector3{kWallDepth, 0, 0}, kUnbreakable, false);
    WriteDust(file, kBurstDustId, kWallBurstEffect, kMouth + Vector3{1.2f, 0.1f, 0});
    WriteDust(file, kFallDustId, kRockfallEffect, kMouth + Vector3{0.2f, -0.6f, 0});
    WriteCrush(file);
}

void AddSapBlueprints(DataSet &data)
{
    // Belongs to the damage type that WriteCrush gives its volume; both must use kCrushing.
    const BlueprintAttributeData crushing[] = {BlueprintAttributeData::Bool(DamageTypeAttribute::kIsFinishing, true),
                                               BlueprintAttributeData::Bool(DamageTypeAttribute::kPutsDown, false)};
    data.AddBlueprint("damagetype", {HashName(kCrushing), HashName("Base"), crushing});
    // 100 is far more than the wall's health of 1. The source is 1.9 metres from the middle of the
    // wall, within the inner radius of 3.
    AddBlastBlueprint(data, kBlow, {.mDamage = 100, .mInnerRadius = 3, .mOuterRadius = 4, .mImpulse = 9000});
}

void AddSapBurst(EventLinkSet &links)
{
    // The blow is enough here: dust, shake and the flying stones follow from the wall's own link
    // set.
    AddBlow(links, 0);
    AddOpenWay(links, WayIn::Tunnel);
}
}
