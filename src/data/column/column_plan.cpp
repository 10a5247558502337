#include "data/column/column_plan.h"

#include "data/column/valley.h"
#include "data/fort/fort_plan.h"
#include "data/level/hazards.h"

#include <iterator>

namespace Kovra
{
using enum Shape;
using enum Stuff;
using enum Heading;

// West, east, south, north, bottom, top.
static constexpr Piece kPieces[] = {
    // Ruined walls before the ford.
    {Ruin, DressedStone, {13.6f, 17.4f, 363.6f, 364.1f, -0.9f, 0.9f}, West},
    {Ruin, DressedStone, {26.4f, 32.4f, 361.6f, 362.1f, -0.6f, 1}, East},
    {Ruin, DressedStone, {31.9f, 32.4f, 356.4f, 361.6f, -0.4f, 1.05f}, South},

    // The mill.
    {Block, Masonry, {8.4f, 17.4f, 406, 418, -2, 2.7f}},
    {Block, Plaster, {8.4f, 17.4f, 406, 418, 2.7f, 5.6f}},
    {Hollow, None, {9, 16.8f, 406.6f, 417.4f, 0.25f, 5.6f}},
    {Block, Flagstones, {9, 16.8f, 406.6f, 417.4f, -0.6f, 0.25f}},
    {Quoins, DressedStone, {8.4f, 17.4f, 406, 418, 0, 2.7f}},
    {Arch, DressedStone, {8.4f, 9, 410, 412.4f, 0.25f, 2.9f}, East},
    {Arch, DressedStone, {12.2f, 13.6f, 417.4f, 418, 0.25f, 2.7f}, North},
    {Window, Timber, {8.4f, 9, 407.4f, 408.4f, 1.3f, 2.5f}, West},
    {Window, Timber, {8.4f, 9, 414.4f, 415.4f, 1.3f, 2.5f}, West},
    {Window, Timber, {8.4f, 9, 410.7f, 411.7f, 3.6f, 4.9f}, West},
    {Window, Timber, {10.4f, 11.4f, 406, 406.6f, 3.5f, 4.8f}, South},
    {Window, Timber, {14.2f, 15.2f, 406, 406.6f, 3.5f, 4.8f}, South},
    {Framing, Timber, {8.34f, 8.4f, 406, 418, 2.7f, 5.6f}, West},
    {Framing, Timber, {17.4f, 17.46f, 406, 418, 2.7f, 5.6f}, East},
    {Framing, Timber, {8.4f, 17.4f, 405.94f, 406, 2.7f, 5.6f}, South},
    {Framing, Timber, {8.4f, 17.4f, 418, 418.06f, 2.7f, 5.6f}, North},
    {Gable, Plaster, {8.4f, 17.4f, 406, 406.6f, 5.6f, 10.1f}, South},
    {Gable, Plaster, {8.4f, 17.4f, 417.4f, 418, 5.6f, 10.1f}, North},
    {Roof, RoofTiles, {7.8f, 18, 405.2f, 418.8f, 5.05f, 10.1f}, North},
    {Beam, Timber, {9, 16.8f, 409.9f, 410.2f, 3, 3.3f}},
    {Beam, Timber, {9, 16.8f, 413.8f, 414.1f, 3, 3.3f}},
    {Table, Planks, {14.6f, 16, 408, 411, 0.25f, 1.05f}, North},
    {Barrel, Planks, {15.8f, 16.7f, 416.2f, 417.1f, 0.25f, 1.5f}},
    {Barrel, Planks, {14.7f, 15.6f, 416.3f, 417.2f, 0.25f, 1.5f}},
    {Crate, Planks, {9.2f, 10.3f, 416.1f, 417.2f, 0.25f, 1.3f}},

    // The posts of the toll bar, one with its crank.
    {Beam, Timber, {10.95f, 11.25f, 398.55f, 398.85f, -1, 1.3f}},
    {Wheel, Timber, {10.72f, 11.48f, 399.1f, 399.18f, 0.5f, 1.26f}, North},
    {Beam, Iron, {11.07f, 11.13f, 398.8f, 399.24f, 0.85f, 0.91f}},
    {Beam, Iron, {11.36f, 11.41f, 399.1f, 399.4f, 0.86f, 0.91f}},
    {Beam, Timber, {3.5f, 3.8f, 395.25f, 395.55f, -1, 1.36f}},

    // Ruined walls before it, for cover.
    {Ruin, DressedStone, {13.4f, 17.8f, 398.6f, 399.1f, -0.5f, 1.1f}, East},
    {Ruin, DressedStone, {-9.4f, -5.6f, 402.6f, 403.1f, -0.4f, 1.1f}, West},
    {Ruin, DressedStone, {1.4f, 5.4f, 424.6f, 425.1f, -0.2f, 1.2f}, East},
    {Crate, Planks, {20.2f, 21.4f, 407, 408.2f, -0.2f, 1.1f}},
    {Crate, Planks, {20.4f, 21.4f, 408.6f, 409.6f, -0.2f, 0.9f}},

    // The sawmill, open towards its yard.
    {Block, Masonry, {-45, -33, 632, 652, 3, 6.4f}},
    {Block, Planks, {-45, -33, 632, 652, 6.4f, 9.8f}},
    {Hollow, None, {-44.6f, -33.4f, 632.4f, 651.6f, 5.6f, 9.8f}},
    {Block, Planks, {-44.6f, -33.4f, 632.4f, 651.6f, 5.2f, 5.6f}},
    {Hollow, None, {-33.4f, -33, 638, 642, 5.6f, 8.9f}},
    {Hollow, None, {-40.6f, -38.4f, 651.6f, 652, 5.6f, 8.2f}},
    {Hollow, None, {-33.4f, -33, 633.6f, 636.4f, 7.2f, 8.6f}},
    {Hollow, None, {-33.4f, -33, 644, 649, 7.2f, 8.6f}},
    {Hollow, None, {-45, -44.6f, 640, 643, 7.4f, 8.6f}},
    {Framing, Timber, {-33, -32.94f, 632, 638, 6.4f, 9.8f}, East},
    {Framing, Timber, {-33, -32.94f, 642, 652, 6.4f, 9.8f}, East},
    {Framing, Timber, {-45, -33, 631.94f, 632, 6.4f, 9.8f}, South},
    {Framing, Timber, {-45, -33, 652, 652.06f, 8.2f, 9.8f}, North},
    {Gable, Planks, {-45, -33, 632, 632.4f, 9.8f, 14.6f}, South},
    {Gable, Planks, {-45, -33, 651.6f, 652, 9.8f, 14.6f}, North},
    {Roof, RoofTiles, {-45.8f, -32.2f, 631, 653, 9.2f, 14.6f}, North},
    {Beam, Timber, {-44.6f, -33.4f, 637.2f, 637.5f, 9.4f, 9.8f}},
    {Beam, Timber, {-44.6f, -33.4f, 642.5f, 642.8f, 9.4f, 9.8f}},
    {Beam, Timber, {-44.6f, -33.4f, 647.2f, 647.5f, 9.4f, 9.8f}},
    {Beam, Timber, {-39.2f, -38.9f, 637.2f, 637.5f, 5.6f, 9.4f}},
    {Beam, Timber, {-39.2f, -38.9f, 642.5f, 642.8f, 5.6f, 9.4f}},
    {Beam, Timber, {-39.2f, -38.9f, 647.2f, 647.5f, 5.6f, 9.4f}},
    // The saw bench with a log on it, and clutter.
    {Table, Planks, {-38.2f, -36.8f, 639, 646, 5.6f, 6.5f}, North},
    {Beam, Timber, {-37.9f, -37.1f, 638, 643.6f, 6.5f, 7.2f}},
    {Beam, Iron, {-37.53f, -37.47f, 643.7f, 644.9f, 6, 7.3f}},
    {Beam, Timber, {-44.4f, -43.7f, 633, 639.4f, 5.6f, 6.3f}},
    {Beam, Timber, {-43.7f, -43, 633.2f, 639, 5.6f, 6.3f}},
    {Beam, Timber, {-44.1f, -43.4f, 633.1f, 639.2f, 6.3f, 7}},
    {Block, Planks, {-44.2f, -41.4f, 644.6f, 646.2f, 5.6f, 6.7f}},
    {Crate, Planks, {-34.6f, -33.4f, 650.4f, 651.6f, 5.6f, 6.8f}},
    {Crate, Planks, {-36.4f, -35.3f, 650.5f, 651.6f, 5.6f, 6.6f}},
    {Crate, Planks, {-42.6f, -41.4f, 649.8f, 651, 5.6f, 6.8f}},

    // The quarry: blocks that were left behind, and a crane at the ledge.
    {Block, DressedStone, {34, 35.8f, 851, 852.6f, 9, 10.75f}},
    {Block, DressedStone, {36.4f, 38.4f, 852.2f, 853.6f, 9, 10.7f}},
    {Block, DressedStone, {29.4f, 31, 860, 861.8f, 9, 10.75f}},
    {Block, DressedStone, {40, 42.2f, 862, 863.6f, 9, 10.8f}},
    {Block, DressedStone, {22.6f, 24.2f, 852, 853.4f, 8.6f, 10.7f}},
    {Block, DressedStone, {24.6f, 26.2f, 844.6f, 846, 8.6f, 10.6f}},
    {Ruin, DressedStone, {52.6f, 57.4f, 869.4f, 869.9f, 14.8f, 16.1f}, East},
    {Ruin, DressedStone, {58.8f, 62.8f, 869.4f, 869.9f, 14.8f, 16.1f}, West},
    {Ruin, DressedStone, {50.6f, 51.1f, 862, 868, 14.8f, 16}, South},
    {Beam, Timber, {51.2f, 51.6f, 855.8f, 856.2f, 14.6f, 20}},
    {Beam, Timber, {44.3f, 53.4f, 855.86f, 856.14f, 20, 20.36f}},
    {Beam, Iron, {44.92f, 44.98f, 855.97f, 856.03f, 12.4f, 20}},
    {Block, DressedStone, {44.1f, 45.8f, 855.2f, 856.8f, 11.2f, 12.4f}},
    {Crate, Planks, {59.4f, 60.6f, 867.9f, 869.1f, 15, 16.2f}},
    {Crate, Planks, {60.8f, 61.8f, 868.1f, 869.1f, 15, 16}},

    // Ruined walls at the pass, beside the tank's path.
    {Ruin, DressedStone, {20, 24.6f, 1064, 1064.5f, 26.8f, 29}, East},
    {Ruin, DressedStone, {27.6f, 32, 1050, 1050.5f, 25.6f, 28.2f}, West},
    {Ruin, DressedStone, {34.6f, 39.4f, 1022, 1022.5f, 22.2f, 24.7f}, East},
    {Ruin, DressedStone, {52.4f, 57, 1010, 1010.5f, 20.6f, 22.9f}, West},
    {Ruin, DressedStone, {38.6f, 43, 992, 992.5f, 19.2f, 21.2f}, West},
    {Ruin, DressedStone, {55.6f, 60.2f, 984, 984.5f, 18.4f, 20.5f}, East},
    // A lookout's crate behind one of them.
    {Crate, Planks, {35.2f, 36.4f, 1020.5f, 1021.7f, 23, 24.4f}},
};

static constexpr PlanLamp kLamps[] = {
    {LampKind::OnPost, At(10.4f, 47.5f, 7.4f), West, 2.5f},
    {LampKind::OnPost, At(14.8f, 365.8f, 2.3f), East, 2.5f},
    {LampKind::Brazier, At(8.6f, 402, 1.4f)},
    {LampKind::Hanging, At(12.4f, 411.8f, 2.7f), North, 0.4f},
    {LampKind::OnPost, At(-27.4f, 637, 8.2f), East, 2.5f},
    // Where the fuel cans are.
    {LampKind::Hanging, At(-41.6f, 642.65f, 7.9f), North, 1.5f},
    {LampKind::Hanging, At(-36, 647.35f, 7.9f), North, 1.5f},
    {LampKind::OnPost, At(16, 838, 11.8f), West, 2.5f},
    // At the foot of the ramp, on the ledge, and at the ruins where a satchel lies.
    {LampKind::OnPost, At(34.4f, 838.6f, 12.2f), East, 2.5f},
    {LampKind::Brazier, At(53, 860.5f, 16.4f)},
    {LampKind::Brazier, At(40.4f, 1024.6f, 24.4f)},
    {LampKind::OnPost, At(-3.9f, 1160, 40.4f), West, 2.5f},
};

static constexpr PlanThing kThings[] = {
    {Crate, At(20.6f, 411, 0.25f), 0.4f},
    {Barrel, At(7.3f, 415.4f, 0.25f)},
    {Barrel, At(7.4f, 416.4f, 0.25f)},
    {Barrel, At(-34.4f, 634.2f, 5.6f)},
    {Barrel, At(-35.4f, 633.6f, 5.6f)},
    {Crate, At(-41.2f, 648, 5.6f), 0.7f},
    {Crate, At(-36.2f, 635.4f, 5.6f), 0.2f},
    {Barrel, At(32.6f, 868, 9.6f)},
    {Crate, At(37.2f, 868.4f, 9.6f), 0.5f},
};

static constexpr PlanPickup kPickups[] = {
    {"rifle_rounds", At(15.3f, 409, 1.05f)},
    {"bandages", At(15.3f, 410.2f, 1.05f)},
    {"grenades", At(9.7f, 416.6f, 1.3f)},
    {"shotgun", At(-37.5f, 645.4f, 6.5f)},
    {"shells", At(-37.9f, 645.6f, 6.5f)},
    {"bandages", At(-42, 650.4f, 6.8f)},
    {"rifle_rounds", At(60, 868.5f, 16.2f)}, // beside the marksmen's post: they need many
    {"bandages", At(61.3f, 868.6f, 16)},
    {"grenades", At(35.5f, 851.4f, 10.75f)},
    {"satchels", At(30.7f, 860.4f, 10.75f)},
    {"satchels", At(38, 1021.2f, 23.3f)},
    {"satchels", At(37, 1021.4f, 23.5f)},
    {"rifle_rounds", At(35.6f, 1020.9f, 24.4f)},
    {"bandages", At(35.9f, 1021.4f, 24.4f)},
    {"rifle_rounds", At(36.1f, 1020.8f, 24.4f)}, // only the rifle can hit a satchel from far away
};

static PlanBox MoveToFort(const PlanBox &box)
{
    const f32 x = kFortInValley.x, z = kFortInValley.z, height = -kFortInValley.y;
    return {box.mWest + x, box.mEast + x, box.mSouth + z, box.mNorth + z, box.mBottom + height, box.mTop + height};
}

u32 CountValleyPieces()
{
    return static_cast<u32>(std::size(kPieces));
}

std::vector<Piece> GetColumnPieces()
{
    std::vector<Piece> pieces(std::begin(kPieces), std::end(kPieces));
    for (Piece piece : GetFortPieces())
    {
        piece.mBox = MoveToFort(piece.mBox);
        piece.mShape = piece.mShape == BridgeSpan ? Bridge : piece.mShape; // it can't be blown up here
        pieces.push_back(piece);
    }
    pieces.push_back(
        {Portcullis, Iron, MoveToFort({-1.7f, 1.7f, -15.5f, -15.42f, 0, 2.6f}), South}); // the gate is shut
    return pieces;
}

void WriteColumnHazards(Stream &file)
{
    constexpr EntityId kRavineId = 2484, kFlamesId = 2485;
    const std::vector<PlanLamp> lamps = GetColumnLamps();
    WriteRavine(file, kRavineId, MoveToFort({-110, 110, -42, -18, -45, -12}));
    WriteFlames(file, kFlamesId, {lamps.data(), static_cast<u32>(lamps.size())});
}

std::vector<PlanLamp> GetColumnLamps()
{
    std::vector<PlanLamp> lamps(std::begin(kLamps), std::end(kLamps));
    for (PlanLamp lamp : GetFortLamps())
    {
        lamp.mPlace += kFortInValley;
        lamps.push_back(lamp);
    }
    return lamps;
}

Span<const PlanThing> GetColumnThings()
{
    return kThings;
}

Span<const PlanPickup> GetColumnPickups()
{
    return kPickups;
}
}
