#include "data/fort/fort_plan.h"

#include <cstring>

//                          north
//        (O)---------------------------[tower]      The wall walk runs all round at 5 m. The cellar lies under the
//         |   [     hall     ]            |         hall. From the tower's top at 17 m one sees the land.
//         |   [______  ______]          stairs
//       stairs                  ruins     |
//         |     ruins     well            |
//         |                        shed   |
//        (O)---------(O) gate (O)--------(O)
//        ~~~~~~~~~~~~~~~ bridge ~~~~~~~~~~~~~ ravine
//                            start

namespace Kovra
{
using enum Shape;
using enum Stuff;
using enum Heading;

// West, east, south, north, bottom, top.
static constexpr Piece kPieces[] = {
    // The curtain wall, its parapet, and the courtyard within.
    {Block, Masonry, {-18, 18, -16, 20, -1.5f, 6}},
    {Hollow, None, {-17.5f, 17.5f, -15.5f, 19.5f, 5, 6}},
    {Hollow, None, {-15.6f, 15.6f, -13.6f, 17.6f, 0, 5}},
    {Block, Cobbles, {-15.6f, 15.6f, -13.6f, 17.6f, -1.5f, 0}},
    {Battlements, Masonry, {-16.4f, -6.4f, -16, -15.5f, 6, 6.9f}, South},
    {Battlements, Masonry, {6.4f, 16.4f, -16, -15.5f, 6, 6.9f}, South},
    {Battlements, Masonry, {-18, -17.5f, -14.4f, 18.4f, 6, 6.9f}, West},
    {Battlements, Masonry, {17.5f, 18, -14.4f, 13.4f, 6, 6.9f}, East},
    {Battlements, Masonry, {-16.4f, -6.8f, 19.5f, 20, 6, 6.9f}, North},
    {Battlements, Masonry, {-2.2f, 4.2f, 19.5f, 20, 6, 6.9f}, North},
    {Battlements, Masonry, {8.8f, 11.4f, 19.5f, 20, 6, 6.9f}, North},
    {Beam, DressedStone, {-17, 17, -16.12f, -16, 4.75f, 5}},
    {Beam, DressedStone, {-18.12f, -18, -15, 19, 4.75f, 5}},
    {Beam, DressedStone, {18, 18.12f, -15, 13, 4.75f, 5}},
    {Beam, DressedStone, {-17, -6.6f, 20, 20.12f, 4.75f, 5}},
    {Beam, DressedStone, {-2.4f, 4.4f, 20, 20.12f, 4.75f, 5}},
    {Beam, DressedStone, {8.6f, 11, 20, 20.12f, 4.75f, 5}},
    {Turret, Masonry, {-21.6f, -16.4f, -19.6f, -14.4f, -9, 8.4f}},
    {Turret, Masonry, {16.4f, 21.6f, -19.6f, -14.4f, -9, 8.4f}},
    {Turret, Masonry, {-21.6f, -16.4f, 18.4f, 23.6f, -3, 9.4f}},

    // Two breaches in the north, and the rubble below them.
    {Hollow, None, {-6.4f, -2.6f, 19.5f, 20, 5, 6}},
    {Block, Masonry, {-6.4f, -5.9f, 19.5f, 20, 5, 5.6f}},
    {Block, Masonry, {-3, -2.6f, 19.5f, 20, 5, 5.35f}},
    {Rubble, Masonry, {-10.3f, 1.3f, 20, 30, -2.2f, 5.01f}, South},
    {Hollow, None, {4.6f, 8.4f, 19.5f, 20, 5, 6}},
    {Block, Masonry, {4.6f, 4.9f, 19.5f, 20, 5, 5.3f}},
    {Block, Masonry, {7.9f, 8.4f, 19.5f, 20, 5, 5.65f}},
    {Rubble, Masonry, {0.7f, 12.3f, 20, 30, -2.2f, 5.01f}, South},

    // The gate, with a gun room over the wall walk.
    {Block, Cobbles, {-3, 3, -21.5f, -16, -0.4f, 0}},
    {Block, Masonry, {-3, 3, -21.5f, -16, -16, -0.4f}},
    {Arch, DressedStone, {-1.7f, 1.7f, -16, -13.6f, 0, 4.1f}, North},
    {Portcullis, Iron, {-1.7f, 1.7f, -15.5f, -15.42f, 2.6f, 4.1f}, South}, // above the one in gate.cpp
    {Turret, Masonry, {-7, -2.4f, -20, -15.4f, -9, 10}},
    {Turret, Masonry, {2.4f, 7, -20, -15.4f, -9, 10}},
    {Block, Plaster, {-3, 3, -16.4f, -15.5f, 5, 8.2f}},
    {Hollow, None, {-2.2f, 2.2f, -16, -15.5f, 5, 7.6f}},
    {Hollow, None, {-1.2f, 1.2f, -16.4f, -16, 5.95f, 7.4f}},
    {Corbels, DressedStone, {-2.7f, 2.7f, -16.4f, -16, 4.4f, 5}, South},
    {Framing, Timber, {-3, 3, -16.46f, -16.4f, 7.4f, 8.2f}, South},
    {Framing, Timber, {-3, 3, -13.8f, -13.6f, 7.4f, 8.2f}, North},
    {Beam, Timber, {-3, -2.78f, -13.82f, -13.6f, 5, 7.4f}},
    {Beam, Timber, {2.78f, 3, -13.82f, -13.6f, 5, 7.4f}},
    {Railing, Timber, {-2.78f, 2.78f, -13.76f, -13.66f, 5, 6.05f}, East},
    {Roof, RoofTiles, {-3.5f, 3.5f, -16.9f, -13.1f, 7.9f, 10}, East},
    {Hanging, Banner, {-5.3f, -4.1f, -20.16f, -20.1f, 3.4f, 6.6f}, South},
    {Hanging, Banner, {4.1f, 5.3f, -20.16f, -20.1f, 3.4f, 6.6f}, South},
    {Hanging, Ivy, {8, 13, -16.16f, -16.14f, -0.6f, 5.4f}, South},
    {Hanging, Ivy, {-15.5f, -11, -16.16f, -16.14f, -0.6f, 4.4f}, South},

    // The footbridge.
    {Bridge, Timber, {-1.3f, 1.3f, -31.5f, -21.5f, -5, 0}, North},
    {BridgeSpan, Timber, {-1.3f, 1.3f, -38.5f, -31.5f, -5, 0}, North},
    {Block, Masonry, {-1.5f, 1.5f, -32, -31, -34, -0.5f}},
    {Block, Masonry, {-2.4f, 2.4f, -41.5f, -38.5f, -14, 0}},
    {Ruin, DressedStone, {-2.4f, -1.95f, -41.5f, -38.5f, 0, 1.1f}, South},
    {Ruin, DressedStone, {1.95f, 2.4f, -40.5f, -38.5f, 0, 1.1f}, South},
    {Ruin, DressedStone, {-3, -2.55f, -21.5f, -19, 0, 1.1f}, South},
    {Ruin, DressedStone, {2.55f, 3, -21.5f, -19, 0, 1.1f}, South},

    // The ruins of an outwork, where players start.
    {Block, Masonry, {9, 14.6f, -43, -37.4f, -16, 0}},
    {Ruin, DressedStone, {12.6f, 14.6f, -37.85f, -37.4f, 0, 1.1f}, West},
    {Ruin, DressedStone, {14.15f, 14.6f, -42.5f, -37.85f, 0, 1.1f}, South},
    {Ruin, DressedStone, {9, 9.45f, -42.5f, -40.4f, 0, 1.1f}, North},
    {Railing, Timber, {9.05f, 12.6f, -37.5f, -37.4f, 0, 1.05f}, East},
    {Railing, Timber, {9.05f, 9.15f, -40.4f, -37.5f, 0, 1.05f}, North},

    // The road guards' house, in which a team starts. Its doors face away from the fort.
    {Block, Masonry, {15, 24, -52.8f, -46.6f, -1.5f, 2.9f}},
    {Hollow, None, {15.6f, 23.4f, -52.2f, -47.2f, 0, 2.8f}},
    {Block, Planks, {15.6f, 23.4f, -52.2f, -47.2f, 2.7f, 2.8f}},
    {Beam, Timber, {15.6f, 23.4f, -49.82f, -49.58f, 2.46f, 2.7f}},
    {Block, Flagstones, {15.6f, 23.4f, -52.2f, -47.2f, -0.3f, 0}},
    {Quoins, DressedStone, {15, 24, -52.8f, -46.6f, 0, 2.9f}},
    {Arch, DressedStone, {15, 15.6f, -51.8f, -50.4f, 0, 2.4f}, East},
    {Arch, DressedStone, {20.6f, 22, -52.8f, -52.2f, 0, 2.4f}, North},
    {Gable, Plaster, {15, 15.5f, -52.8f, -46.6f, 2.9f, 5.5f}, West},
    {Gable, Plaster, {23.5f, 24, -52.8f, -46.6f, 2.9f, 5.5f}, East},
    {Roof, RoofTiles, {14.4f, 24.6f, -53.4f, -46, 2.4f, 5.5f}, East},
    {Table, Planks, {16.6f, 18.6f, -47.7f, -47.3f, 0, 0.46f}, East},
    {Crate, Planks, {15.8f, 16.8f, -49.4f, -48.4f, 0, 0.9f}},

    // Ruined walls along the road.
    {Ruin, DressedStone, {8.6f, 11.6f, -46.2f, -45.75f, -0.15f, 1.05f}, East},
    {Ruin, DressedStone, {5.4f, 8.4f, -52.2f, -51.75f, -0.25f, 1}, West},
    {Ruin, DressedStone, {11, 14, -60.2f, -59.75f, -0.2f, 1.03f}, East},
    {Ruin, DressedStone, {-2.5f, 0.5f, -68.2f, -67.75f, -1.65f, -0.43f}, West},

    // The courtyard.
    {Well, Masonry, {kFortWell.x - 1.1f, kFortWell.x + 1.1f, kFortWell.z - 1.1f, kFortWell.z + 1.1f, 0, 3.3f}},
    {Ruin, DressedStone, {-10, -5, -7, -6.55f, 0, 1.1f}, East},
    {Ruin, DressedStone, {-10, -9.55f, -6.55f, -3, 0, 1.1f}, North},
    {Ruin, DressedStone, {-7.5f, -3, 0, 0.45f, 0, 1.1f}, West},
    {Ruin, DressedStone, {6, 10.5f, 3, 3.45f, 0, 1.1f}, West},
    {Ruin, DressedStone, {10.05f, 10.5f, 3.45f, 8, 0, 1.1f}, North},
    {Ruin, DressedStone, {8, 8.45f, -6.5f, -2.5f, 0, 1.1f}, South},
    {LeanTo, RoofTiles, {6.6f, 15.6f, -13.6f, -9.8f, 2.5f, 4.2f}, South},
    {Framing, Timber, {7, 15.4f, -10.4f, -10.2f, 2, 2.7f}, North},
    {Beam, Timber, {7, 7.2f, -10.4f, -10.2f, 0, 2}},
    {Beam, Timber, {11.1f, 11.3f, -10.4f, -10.2f, 0, 2}},
    {Beam, Timber, {15.2f, 15.4f, -10.4f, -10.2f, 0, 2}},
    {Crate, Planks, {13.9f, 15.1f, -13.3f, -12.1f, 0, 1.2f}},
    {Crate, Planks, {14.1f, 14.9f, -13.1f, -12.3f, 1.2f, 2}},
    {Crate, Planks, {12.7f, 13.6f, -13.2f, -12.3f, 0, 0.9f}},
    {Crate, Planks, {0.3f, 1.3f, 4.8f, 5.8f, 0, 1.2f}},
    {Table, Planks, {-10.5f, -8, 5.3f, 5.75f, 0, 0.48f}, East},
    {Hanging, Ivy, {-12, -7, -13.56f, -13.54f, 0, 4.9f}, North},
    {Hanging, Ivy, {15.54f, 15.56f, -9.5f, -5, 0, 4.8f}, West},
    {Hanging, Ivy, {5, 10, 17.54f, 17.56f, 0, 4.9f}, South},

    // Two ways up to the wall walk.
    {Stairs, Masonry, {-15.6f, -13.8f, -6.4f, 2, 0, 5}, South},
    {Block, Masonry, {-15.6f, -13.8f, -8.4f, -6.4f, 0, 5}},
    {Stairs, Timber, {14, 15.6f, -2, 6.4f, 0, 5}, North},
    {Block, Planks, {14, 15.6f, 6.4f, 8.4f, 4.8f, 5}},
    {Beam, Timber, {14, 14.2f, 6.4f, 6.6f, 0, 4.8f}},
    {Beam, Timber, {14, 14.2f, 8.2f, 8.4f, 0, 4.8f}},
    {Railing, Timber, {14, 14.1f, 6.4f, 8.4f, 5, 6.05f}, North},
    {Railing, Timber, {14.1f, 15.6f, 8.3f, 8.4f, 5, 6.05f}, East},
    {Railing, Timber, {15.6f, 15.7f, 11.6f, 13, 5, 6.05f}, North}, // between the hoist and the tower

    // The posts and chains of the hoist.
    {Beam, Timber, {15.25f, 15.45f, 9.25f, 9.43f, 0, 7.4f}},
    {Beam, Timber, {15.25f, 15.45f, 11.27f, 11.45f, 0, 7.4f}},
    {Beam, Timber, {15.24f, 15.46f, 9.1f, 11.6f, 7.4f, 7.62f}},
    {Beam, Iron, {15.33f, 15.36f, 9.44f, 9.47f, 0, 7.4f}},
    {Beam, Iron, {15.33f, 15.36f, 11.23f, 11.26f, 0, 7.4f}},

    // The hall.
    {Block, Masonry, {-13, 3, 6, 16, -4, 3.4f}},
    {Block, Plaster, {-13, 3, 6, 16, 3.4f, 7}},
    {Hollow, None, {-12.3f, 2.3f, 6.7f, 15.3f, 0, 7}},
    {Quoins, DressedStone, {-13, 3, 6, 16, 0, 3.4f}},
    {Arch, DressedStone, {-6.1f, -3.9f, 6, 6.7f, 0, 2.95f}, North},
    {Arch, DressedStone, {-2.4f, -1, 15.3f, 16, 0, 2.6f}, North},
    {Window, Timber, {-10.5f, -9.5f, 6, 6.7f, 1.3f, 2.6f}, South},
    {Window, Timber, {-0.9f, 0.1f, 6, 6.7f, 1.3f, 2.6f}, South},
    {Window, Timber, {-10.5f, -9.5f, 6, 6.7f, 4.5f, 6}, South},
    {Window, Timber, {-6.5f, -5.5f, 6, 6.7f, 4.5f, 6}, South},
    {Window, Timber, {-4.5f, -3.5f, 6, 6.7f, 4.5f, 6}, South},
    {Window, Timber, {-0.5f, 0.5f, 6, 6.7f, 4.5f, 6}, South},
    {Window, Timber, {2.3f, 3, 10.5f, 11.5f, 4.5f, 6}, East},
    {Window, Timber, {-13, -12.3f, 10.5f, 11.5f, 4.5f, 6}, West},
    {Framing, Timber, {-13.06f, 3.06f, 5.94f, 6, 3.4f, 7}, South},
    {Framing, Timber, {-13.06f, 3.06f, 16, 16.06f, 3.4f, 7}, North},
    {Framing, Timber, {3, 3.06f, 6, 16, 3.4f, 7}, East},
    {Framing, Timber, {-13.06f, -13, 6, 16, 3.4f, 7}, West},
    {Gable, Plaster, {-13, -12.3f, 6, 16, 7, 12}, West},
    {Gable, Plaster, {2.3f, 3, 6, 16, 7, 12}, East},
    {Roof, RoofTiles, {-13.6f, 3.6f, 5.4f, 16.6f, 6.4f, 12}, East},
    {Beam, Timber, {-9.15f, -8.85f, 6.7f, 15.3f, 6.65f, 7}},
    {Beam, Timber, {-5.15f, -4.85f, 6.7f, 15.3f, 6.65f, 7}},
    {Beam, Timber, {-1.15f, -0.85f, 6.7f, 15.3f, 6.65f, 7}},
    {Beam, Timber, {-9.12f, -8.88f, 10.88f, 11.12f, 7, 11.8f}},
    {Beam, Timber, {-5.12f, -4.88f, 10.88f, 11.12f, 7, 11.8f}},
    {Beam, Timber, {-1.12f, -0.88f, 10.88f, 11.12f, 7, 11.8f}},
    {Table, Planks, {-3.4f, -0.4f, 9.9f, 10.9f, 0, 0.8f}, East},
    {Table, Planks, {-3.3f, -0.5f, 9.2f, 9.55f, 0, 0.46f}, East},
    {Table, Planks, {-3.3f, -0.5f, 11.25f, 11.6f, 0, 0.46f}, East},
    {Crate, Planks, {-7.4f, -6.4f, 14.2f, 15.2f, 0, 1}},
    {Hanging, Banner, {-7.6f, -6.4f, 15.2f, 15.26f, 4.2f, 6.8f}, South},
    {Hanging, Banner, {-3.6f, -2.4f, 15.2f, 15.26f, 4.2f, 6.8f}, South},

    // Its gallery.
    {Block, Planks, {-12.3f, 2.3f, 13, 15.3f, 3.2f, 3.4f}},
    {Block, Planks, {-12.3f, -10, 6.7f, 13, 3.2f, 3.4f}},
    {Stairs, Timber, {0.8f, 2.3f, 7.7f, 13, 0, 3.4f}, North},
    {Crate, Planks, {0.95f, 2.2f, 11.7f, 12.9f, 0, 1.2f}}, // a player's camera wouldn't fit below the stairs
    {Crate, Planks, {1.1f, 2.1f, 11.8f, 12.8f, 1.2f, 2.1f}},
    {Barrel, Planks, {0.95f, 1.75f, 10.8f, 11.6f, 0, 1}},
    {Crate, Planks, {0.95f, 2.2f, 9.7f, 10.7f, 0, 0.8f}},
    {Railing, Timber, {-10, 0.8f, 13, 13.1f, 3.4f, 4.45f}, East},
    {Railing, Timber, {-10.1f, -10, 6.7f, 13.1f, 3.4f, 4.45f}, North},
    {Beam, Timber, {-12.3f, 0.8f, 13.02f, 13.28f, 2.9f, 3.2f}},
    {Beam, Timber, {-10.28f, -10.02f, 6.7f, 13.02f, 2.9f, 3.2f}},
    {Beam, Timber, {-10.28f, -10.02f, 13.02f, 13.28f, 0, 2.9f}},
    {Beam, Timber, {-6.68f, -6.42f, 13.02f, 13.28f, 0, 2.9f}},
    {Beam, Timber, {-3.08f, -2.82f, 13.02f, 13.28f, 0, 2.9f}},
    {Beam, Timber, {0.5f, 0.76f, 13.02f, 13.28f, 0, 2.9f}},

    // Its cellar.
    {Hollow, None, {-12.3f, 0, 7.5f, 15.3f, -3.2f, -0.4f}},
    {Hollow, None, {-12.3f, -10.4f, 8.4f, 13.4f, -0.4f, 0}}, // wider than the stairs, to leave room for heads
    {Hollow, None, {-1.35f, 0, 7.5f, 8.95f, -0.4f, 0}},      // a hatch over the crate, to climb out
    {Stairs, Masonry, {-12.3f, -10.8f, 8.4f, 13.4f, -3.2f, 0}, South},
    {Railing, Timber, {-10.4f, -10.3f, 8.4f, 13.5f, 0, 1.05f}, North},
    {Railing, Timber, {-12.3f, -10.4f, 13.4f, 13.5f, 0, 1.05f}, East},
    {Block, Masonry, {-8, -7.4f, 7.5f, 15.3f, -3.2f, -0.4f}},
    {Block, Masonry, {-4, -3.4f, 7.5f, 15.3f, -3.2f, -0.4f}},
    {Arch, DressedStone, {-8, -7.4f, 8.1f, 10.9f, -3.2f, -0.7f}, East},
    {Arch, DressedStone, {-8, -7.4f, 11.9f, 14.7f, -3.2f, -0.7f}, East},
    {Arch, DressedStone, {-4, -3.4f, 8.1f, 10.9f, -3.2f, -0.7f}, East},
    {Arch, DressedStone, {-4, -3.4f, 11.9f, 14.7f, -3.2f, -0.7f}, East},
    {Barrel, Planks, {-1.1f, -0.1f, 14.1f, 15.1f, -3.2f, -1.9f}},
    {Barrel, Planks, {-1.1f, -0.1f, 13, 14, -3.2f, -1.9f}},
    {Barrel, Planks, {-1, -0.2f, 12, 12.8f, -3.2f, -2.15f}},
    {Barrel, Planks, {-6.2f, -5.4f, 14.4f, 15.2f, -3.2f, -2.15f}},
    {Crate, Planks, {-1.3f, -0.1f, 7.7f, 8.9f, -3.2f, -2.3f}}, // players step off it under the ceiling
    {Crate, Planks, {-6.2f, -5.3f, 7.6f, 8.5f, -3.2f, -2.3f}},

    // An old tunnel that leads to it. Attackers from there are heard before they are seen.
    {Block, Masonry, {0, 9, 8, 14, -4, -0.6f}},
    {Hollow, None, {-0.1f, 8, 9.3f, 10.9f, -3.2f, -0.9f}},
    {Hollow, None, {6.2f, 8, 10.9f, 13, -3.2f, -0.9f}},
    {Beam, Timber, {1.5f, 1.7f, 9.3f, 9.46f, -3.2f, -1.14f}}, // they carry the beam in sap.cpp
    {Beam, Timber, {1.5f, 1.7f, 10.74f, 10.9f, -3.2f, -1.14f}},

    // The tower, entered from the wall walk.
    {Block, Masonry, {11, 19, 13, 21, -1.5f, 16.4f}},
    {Block, Masonry, {10.6f, 19.4f, 12.6f, 21.4f, 16.4f, 18.05f}},
    {Hollow, None, {11.1f, 18.9f, 13.1f, 20.9f, 17, 18.05f}},
    {Hollow, None, {12, 18, 14, 20, 5, 17}},
    {Quoins, DressedStone, {11, 19, 13, 21, 0, 15.7f}},
    {Corbels, DressedStone, {11, 19, 12.6f, 13, 15.7f, 16.4f}, South},
    {Corbels, DressedStone, {11, 19, 21, 21.4f, 15.7f, 16.4f}, North},
    {Corbels, DressedStone, {10.6f, 11, 13, 21, 15.7f, 16.4f}, West},
    {Corbels, DressedStone, {19, 19.4f, 13, 21, 15.7f, 16.4f}, East},
    {Arch, DressedStone, {15.9f, 17.2f, 13, 14, 5, 7.5f}, North},
    {Arch, DressedStone, {11, 12, 17.9f, 19.2f, 5, 7.5f}, East},
    {Window, Timber, {13.2f, 14, 13, 14, 12, 13.5f}, South},
    {Window, Timber, {16, 16.8f, 13, 14, 10, 11.5f}, South},
    {Window, Timber, {11, 12, 16.6f, 17.4f, 13.4f, 14.9f}, West},
    {Window, Timber, {18, 19, 16.6f, 17.4f, 9.4f, 10.9f}, East},
    {Window, Timber, {14.6f, 15.4f, 20, 21, 7.6f, 9.1f}, North},
    {Flight, Timber, {13.5f, 16.5f, 18.5f, 20, 5, 7}, East},
    {Block, Planks, {16.5f, 18, 18.5f, 20, 6.8f, 7}},
    {Flight, Timber, {16.5f, 18, 15.5f, 18.5f, 7, 9}, South},
    {Block, Planks, {16.5f, 18, 14, 15.5f, 8.8f, 9}},
    {Flight, Timber, {13.5f, 16.5f, 14, 15.5f, 9, 11}, West},
    {Block, Planks, {12, 13.5f, 14, 15.5f, 10.8f, 11}},
    {Flight, Timber, {12, 13.5f, 15.5f, 18.5f, 11, 13}, North},
    {Block, Planks, {12, 13.5f, 18.5f, 20, 12.8f, 13}},
    {Flight, Timber, {13.5f, 16.5f, 18.5f, 20, 13, 15}, East},
    {Block, Planks, {16.5f, 18, 18.5f, 20, 14.8f, 15}},
    {Flight, Timber, {16.5f, 18, 15.5f, 18.5f, 15, 17}, South},
    {Block, Planks, {12, 18, 14, 20, 16.8f, 17}},
    {Hollow, None, {16.5f, 18, 15.5f, 20, 16.8f, 17}},
    {Hollow, None, {14.5f, 16.5f, 18.5f, 20, 16.8f, 17}},
    {Railing, Timber, {16.4f, 16.5f, 15.5f, 18.5f, 17, 18.05f}, North},
    {Railing, Timber, {14.4f, 16.4f, 18.4f, 18.5f, 17, 18.05f}, East},
    {Railing, Timber, {14.4f, 14.5f, 18.5f, 20, 17, 18.05f}, North},
    {Beam, Timber, {10.7f, 11, 12.7f, 13, 18.05f, 20.2f}},
    {Beam, Timber, {19, 19.3f, 12.7f, 13, 18.05f, 20.2f}},
    {Beam, Timber, {10.7f, 11, 21, 21.3f, 18.05f, 20.2f}},
    {Beam, Timber, {19, 19.3f, 21, 21.3f, 18.05f, 20.2f}},
    {Framing, Timber, {10.7f, 19.3f, 12.72f, 12.98f, 20.2f, 20.9f}, South},
    {Framing, Timber, {10.7f, 19.3f, 21.02f, 21.28f, 20.2f, 20.9f}, North},
    {Framing, Timber, {10.72f, 10.98f, 13, 21, 20.2f, 20.9f}, West},
    {Framing, Timber, {19.02f, 19.28f, 13, 21, 20.2f, 20.9f}, East},
    {Spire, RoofTiles, {9.9f, 20.1f, 11.9f, 22.1f, 20.3f, 27}},

    // The great lamp up there.
    {Block, DressedStone, {12.4f, 13.4f, 17.2f, 18.2f, 17, 17.9f}},
    {Beam, Iron, {12.42f, 12.5f, 17.22f, 17.3f, 17.9f, 19}},
    {Beam, Iron, {13.3f, 13.38f, 17.22f, 17.3f, 17.9f, 19}},
    {Beam, Iron, {12.42f, 12.5f, 18.1f, 18.18f, 17.9f, 19}},
    {Beam, Iron, {13.3f, 13.38f, 18.1f, 18.18f, 17.9f, 19}},
    {Spire, Iron, {12.3f, 13.5f, 17.1f, 18.3f, 19, 19.6f}},
    {Hanging, Banner, {12.2f, 13.8f, 12.86f, 12.92f, 6.2f, 10.6f}, South},
};

static constexpr PlanLamp kLamps[] = {
    {LampKind::OnPost, At(-1.2f, -40.6f, 2.5f), East, 2.5f},
    {LampKind::Brazier, At(13.6f, -38.4f, 1.25f)},
    {LampKind::Hanging, At(19, -49.7f, 2.1f), North, 0.6f},
    {LampKind::Brazier, At(-1.85f, -20.3f, 1.25f)},
    {LampKind::Brazier, At(1.85f, -20.3f, 1.25f)},
    {LampKind::Hanging, At(0, -14.4f, 3.3f), North, 0.8f},
    {LampKind::Hanging, At(0, -14.6f, 7.6f), North, 2},
    {LampKind::OnWall, At(-3.6f, -13.1f, 2.7f), North},
    {LampKind::Hanging, At(11.2f, -11.6f, 2.4f), North, 0.95f},
    {LampKind::OnPost, At(0.5f, -3.6f, 2.5f), East, 2.5f},
    {LampKind::OnWall, At(-7.1f, 5.5f, 2.5f), South},
    {LampKind::OnWall, At(-2.9f, 5.5f, 2.5f), South},
    {LampKind::OnWall, At(-13.3f, -7.4f, 2.7f), East},
    {LampKind::OnWall, At(10.5f, 15.2f, 2.7f), West},
    {LampKind::OnWall, At(14.9f, 12.5f, 7.2f), South},
    {LampKind::Brazier, At(-16.9f, 17, 6.25f)},
    {LampKind::Brazier, At(-7.6f, 10.2f, 1.25f)},
    {LampKind::Hanging, At(-1, 10.4f, 3.4f), North, 3.25f},
    {LampKind::Hanging, At(-5, 13.6f, 5.9f), North, 0.75f},
    {LampKind::OnWall, At(-9.6f, 14.8f, -0.85f), South},
    {LampKind::Hanging, At(-5.7f, 11.4f, -0.85f), North, 0.45f},
    {LampKind::OnWall, At(-0.5f, 11.5f, -0.85f), West},
    {LampKind::Hanging, At(15, 17, 8), North, 8.8f},
    {LampKind::Hanging, At(15, 17, 14), North, 2.8f},
    {LampKind::Torch, At(-13.45f, -10.6f, 2.2f), East},
    {LampKind::Torch, At(-13.45f, -4.2f, 2.2f), East},
};

static constexpr PlanThing kProps[] = {
    {Crate, At(10.1f, -41.6f, 0), 0.3f},
    {Crate, At(10.2f, -41.5f, 0.8f), 0.9f},
    {Barrel, At(10.2f, -38.3f, 0)},
    {Crate, At(11.9f, -12.7f, 0), -0.2f},
    {Barrel, At(9.6f, -12, 0)},
    {Crate, At(3.2f, 5.2f, 0), 0.6f},
    {Barrel, At(-8.1f, 13.6f, 0), 0, true},
    {Barrel, At(8, -12.9f, 0)},
    {Barrel, At(8.9f, -13, 0)},
    {Barrel, At(8.5f, -12.1f, 0)},
    {Barrel, At(2, 5.4f, 0)},
    {Barrel, At(-8, 14.7f, 0)},
};

static constexpr PlanPickup kPickups[] = {
    {"shotgun", At(-3.05f, 10.4f, 0.8f)},
    {"submachine_gun", At(13, -12.5f, 0.9f)},
    {"grenades", At(11.2f, -11.4f, 0)},
    {"grenades", At(18.3f, 13.7f, 17)},
    {"mines", At(3.6f, -14.4f, 5)},
    {"tripmines", At(4.5f, -14.5f, 5)},
    {"satchels", At(-4.3f, 9.2f, 0)},
    {"bandages", At(-9.2f, 5.5f, 0.48f)},
    {"bandages", At(-4.2f, -14.5f, 5)},
    {"bandages", At(17.2f, 13.5f, 17)},
    {"rifle_rounds", At(13.2f, -11, 0)},
    {"rifle_rounds", At(1.9f, -14.4f, 5)},
    {"rifle_rounds", At(12.6f, 14.6f, 17)},
    {"submachine_gun_rounds", At(13.5f, 14.6f, 17)},
    {"shells", At(14.4f, 14.6f, 17)},
    {"rifle_rounds", At(-4.3f, 10.4f, 0)},
    {"submachine_gun_rounds", At(9.8f, -10.8f, 0)},
    {"submachine_gun_rounds", At(-1.9f, -14.4f, 5)},
    {"shells", At(0.1f, 10.4f, 0)},
    {"shells", At(-9.5f, 7.6f, 0)},
};

static constexpr PlanTree kTrees[] = {
    {-13, -43, 13},
    {-19, -47, 16},
    {-8, -52, 11},
    {-26, -43, 10},
    {19, -43, 12},
    {27, -50, 15},
    {-27, -8, 12},
    {-30, 3, 15},
    {-26, 12, 9},
    {27, -7, 13},
    {30, 4, 10},
    {26, 27, 14},
    {-14, 27, 12},
    {1, 35, 15},
    {-29, 27, 13},
    {31, -17, 9},
    {9, -66, 12},
    {-16, -60, 14},
};

static constexpr FortView kViews[] = {
    {"start", kFortStart + At(0, 0, 1.7f), At(3, -14, 4)},
    {"bridge", At(0.3f, -31, 1.7f), At(0, -16, 4)},
    {"ravine", At(21, -34.5f, 2.5f), At(-6, -22, 1.5f)},
    {"courtyard", At(-2.5f, -10.5f, 1.7f), At(2, 6, 4)},
    {"gate", At(-3, 3.5f, 1.7f), At(3, -14, 3)},
    {"hall", At(-0.4f, 7.4f, 1.7f), At(-9, 13, 2.6f)},
    {"gallery", At(-11, 14.2f, 5.1f), At(-2, 8.5f, 2.4f)},
    {"cellar", At(-10.3f, 13.6f, -1.6f), At(-2, 11, -2)},
    {"wall_walk", At(-15.9f, -10, 6.7f), At(4, 10, 6)},
    {"tower_stairs", At(12.6f, 14.6f, 6.7f), At(17, 19, 8.5f)},
    {"tower", At(10.9f, 15.6f, 19), At(-14, 1, 11.5f)},
    {"above", At(33, -39, 17), At(0, -5, 4)},
};

static constexpr Vector3 kToTheHall[] = {kFortStart,
                                         At(11, -44, 0),
                                         At(0, -44, 0),
                                         At(0, -9, 0),
                                         At(-1.5f, -4, 0),
                                         At(-1.5f, 3, 0),
                                         At(-5, 3, 0),
                                         At(-5, 8, 0)};
static constexpr Vector3 kToTheGallery[] = {At(-5, 8, 0),
                                            At(0, 7.2f, 0),
                                            At(1.6f, 7.2f, 0),
                                            At(1.6f, 14.2f, 3.4f),
                                            At(-11.2f, 14.2f, 3.4f),
                                            At(-11.2f, 7.5f, 3.4f)};
static constexpr Vector3 kToTheCellar[] = {At(-5, 8, 0),
                                           At(-11.55f, 7.5f, 0),
                                           At(-11.55f, 14.2f, -3.2f),
                                           At(-10, 14.2f, -3.2f),
                                           At(-9, 13.3f, -3.2f),
                                           At(-2.2f, 13.3f, -3.2f),
                                           At(-2.2f, 9.5f, -3.2f),
                                           At(-9, 9.5f, -3.2f)};
static constexpr Vector3 kToTheBackDoor[] = {
    At(-5, 8, 0), At(-5, 14.2f, 0), At(-1.7f, 14.2f, 0), At(-1.7f, 16.8f, 0), At(4, 16.8f, 0), At(4, 3, 0)};
static constexpr Vector3 kUpTheStoneStairs[] = {
    At(-5, 3, 0), At(-14.7f, 3, 0), At(-14.7f, -7.4f, 5), At(-16.4f, -7.4f, 5)};
static constexpr Vector3 kUpTheTimberStairs[] = {
    At(0, -9, 0), At(14.85f, -8, 0), At(14.85f, 7.4f, 5), At(16.55f, 7.4f, 5)};
static constexpr Vector3 kRoundTheWall[] = {At(16.55f, 7.4f, 5),
                                            At(16.4f, -14.5f, 5),
                                            At(-16.1f, -14.5f, 5),
                                            At(-16.1f, 18.55f, 5),
                                            At(12.8f, 18.55f, 5),
                                            At(12.8f, 16.5f, 5),
                                            At(16.55f, 14.8f, 5),
                                            At(16.55f, 7.4f, 5)};
static constexpr Vector3 kUpTheTower[] = {At(12.8f, 18.55f, 5),
                                          At(12.8f, 19.3f, 5),
                                          At(17.3f, 19.3f, 7),
                                          At(17.3f, 14.7f, 9),
                                          At(12.7f, 14.7f, 11),
                                          At(12.7f, 19.3f, 13),
                                          At(17.3f, 19.3f, 15),
                                          At(17.3f, 14.7f, 17),
                                          At(15, 14.7f, 17),
                                          kFortTowerTop};

static constexpr FortWay kWays[] = {
    {"to the hall", kToTheHall},
    {"to the gallery", kToTheGallery},
    {"to the cellar", kToTheCellar},
    {"to the back door", kToTheBackDoor},
    {"up the stone stairs", kUpTheStoneStairs},
    {"up the timber stairs", kUpTheTimberStairs},
    {"round the wall", kRoundTheWall},
    {"up the tower", kUpTheTower},
};

Span<const Piece> GetFortPieces()
{
    return kPieces;
}

Span<const PlanLamp> GetFortLamps()
{
    return kLamps;
}

Span<const PlanThing> GetFortThings()
{
    return kProps;
}

Span<const PlanPickup> GetFortPickups()
{
    return kPickups;
}

Span<const PlanTree> GetFortTrees()
{
    return kTrees;
}

Span<const FortView> GetFortViews()
{
    return kViews;
}

const FortView *FindFortView(const char *name)
{
    for (const FortView &view : kViews)
    {
        if (std::strcmp(view.mName, name) == 0)
        {
            return &view;
        }
    }
    return nullptr;
}

Span<const FortWay> GetFortWays()
{
    return kWays;
}
}
