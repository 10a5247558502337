/*
 * Lists the level's masonry, lamps, loose objects, pickups and trees in tables, and turns them
 * into lists that cover both halves. A table row is written once, and its twin is made by a half
 * turn about the origin, so editing a row changes both halves. The Get functions each build their
 * list on the first call and hand out views of that same list afterwards. Pieces are ordered so
 * that overlaps resolve alike in both halves, while the other lists hold the table's rows first
 * and their twins after them. The pieces in kMiddle are not turned, so each must be symmetrical
 * about the origin by itself.
 */
#include "data/sluice/sluice_plan.h"

//                              north
//        [tower]-----------[ dam ]-----------(O)        Two gatehouses face each other over a dry canal, 3 m deep.
//           |   shed  house |   | shed         |        The wall walk runs all round at 4 m, over the dams and the
//           |[ gate         |   |       screen |        platforms. The towers rise to 8 m. Each team starts in its
//           |[ house ]   ===bridge===  [ house]|        gatehouse, out of sight of the other half.
//           | screen        |   |         gate]|
//           |      well     |   | house  shed  |
//          (O)-----------[ dam ]-----------[tower]

namespace Kovra
{
using enum Shape;
using enum Stuff;
using enum Heading;

// West, east, south, north, bottom, top.

/// Pieces shared by both halves.
static constexpr Piece kMiddle[] = {
    {Block, Masonry, {-28, 28, -18, 18, -5, 5}},
    {Hollow, None, {-27.5f, 27.5f, -17.5f, 17.5f, 4, 5}},
    {Hollow, None, {-25.6f, 25.6f, -15.6f, 15.6f, 0, 4}},
    {Block, Cobbles, {-25.6f, 25.6f, -15.6f, 15.6f, -1.5f, 0}},
    {Block, DressedStone, {-5.5f, 5.5f, -15.6f, 15.6f, -0.4f, 0}},
    {Hollow, None, {-5, 5, -15.6f, 15.6f, -3, 0}},
    {Block, Earth, {-5, 5, -15.6f, 15.6f, -3.6f, -3}},
    {Block, Planks, {-1.4f, 1.4f, -4.8f, 4.8f, -3, -2.88f}},     // the floor of the lighter
    {BridgeSpan, Timber, {-5, 5, -1.3f, 1.3f, -0.35f, 0}, East}, // see bridge.cpp
};

// The order of rows matters: a Block comes first, then the Hollows that carve it, then what stands
// inside. The gatehouse, for example, is solid from 0 to 5; one Hollow clears 4 to 5 for the
// platform and leaves a parapet 0.5 thick at x -14 to -13.5, and others clear the rooms from 0 to
// 3.4, so 0.6 of masonry stays between ceiling and platform. Moving a Block below its Hollows
// would fill the rooms again. Rows may lie east of the middle too: the battlements at x 5.6 to
// 26.4 in the north give those at -26.4 to -5.6 in the south.
static constexpr Piece kHalf[] = {
    // The wall, its parapet, and a corner turret.
    {Battlements, Masonry, {-21.4f, -5.6f, 17.5f, 18, 5, 5.9f}, North},
    {Battlements, Masonry, {5.6f, 26.4f, 17.5f, 18, 5, 5.9f}, North},
    {Battlements, Masonry, {-28, -27.5f, -16.4f, 10.4f, 5, 5.9f}, West},
    {Beam, DressedStone, {-21, 27, 18, 18.12f, 3.75f, 4}},
    {Beam, DressedStone, {-28.12f, -28, -17, 10.6f, 3.75f, 4}},
    {Turret, Masonry, {-30.6f, -26.4f, -20.6f, -16.4f, -6, 6.4f}},

    // A dam with its sluice. The path over it goes around the winch house in the middle.
    {Block, Masonry, {-5, 5, 12.6f, 15.6f, -3.6f, 5}},
    {Hollow, None, {-5, 5, 13, 17.5f, 4, 5}},
    {Arch, DressedStone, {-2.3f, 2.3f, 12.6f, 14.6f, -3, 0.6f}, North}, // for its gate see flood.cpp
    {Block, Water, {-2.3f, 2.3f, 14.3f, 14.6f, -3, 0.6f}},              // the dark behind it
    {Corbels, DressedStone, {-5, 5, 12.3f, 12.6f, 3.4f, 4}, South},
    {Block, Plaster, {-1.9f, 1.9f, 14.8f, 17.6f, 4, 6.6f}},
    {Framing, Timber, {-1.9f, 1.9f, 14.74f, 14.8f, 4, 6.6f}, South},
    {Framing, Timber, {-1.96f, -1.9f, 14.8f, 17.6f, 4, 6.6f}, West},
    {Framing, Timber, {1.9f, 1.96f, 14.8f, 17.6f, 4, 6.6f}, East},
    {Wheel, Timber, {-0.95f, 0.95f, 14.5f, 14.7f, 4.25f, 6.15f}, South},
    {Beam, Iron, {0.86f, 0.9f, 14.58f, 14.62f, 4, 5.2f}},
    {Roof, RoofTiles, {-2.5f, 2.5f, 14.2f, 18.2f, 6.15f, 8.1f}, East},
    {Gable, Plaster, {-1.9f, -1.5f, 14.8f, 17.6f, 6.6f, 8.1f}, West},
    {Gable, Plaster, {1.5f, 1.9f, 14.8f, 17.6f, 6.6f, 8.1f}, East},

    // The gatehouse: the room where a team starts, the flag's room, and the platform above both.
    {Block, Masonry, {-25.6f, -13.5f, -7, 7, 0, 5}},
    {Hollow, None, {-25.6f, -14, -6.5f, 6.5f, 4, 5}},
    {Hollow, None, {-25.6f, -23.8f, -7, -6.5f, 4, 5}},
    {Hollow, None, {-24.8f, -18.6f, -6.3f, 6.3f, 0, 3.4f}},
    {Hollow, None, {-17.8f, -14.2f, -3.6f, 3.6f, 0, 3.4f}},
    {Block, Flagstones, {-24.8f, -18.6f, -6.3f, 6.3f, -0.3f, 0}},
    {Block, Flagstones, {-17.8f, -14.2f, -3.6f, 3.6f, -0.3f, 0}},
    {Quoins, DressedStone, {-25.6f, -13.5f, -7, 7, 0, 4}},
    {Corbels, DressedStone, {-13.5f, -13.2f, -7, 7, 3.4f, 4}, East},
    {Arch, DressedStone, {-18.6f, -17.8f, -2.9f, -1.3f, 0, 2.6f}, East},
    {Arch, DressedStone, {-14.2f, -13.5f, 1.3f, 2.9f, 0, 2.6f}, East},
    {Arch, DressedStone, {-24.4f, -22.8f, 6.3f, 7, 0, 2.6f}, North},
    {Arch, DressedStone, {-20.8f, -19.2f, -7, -6.3f, 0, 2.6f}, North},
    {Block, Plaster, {-18.5f, -13.5f, -3.5f, 3.5f, 4, 7.2f}},
    {Hollow, None, {-18, -14, -3, 3, 4, 6.9f}},
    {Hollow, None, {-14, -13.5f, -1.5f, 1.5f, 5.05f, 6.5f}},
    {Arch, Timber, {-17.2f, -15.8f, 3, 3.5f, 4, 6.4f}, North},
    {Arch, Timber, {-17.2f, -15.8f, -3.5f, -3, 4, 6.4f}, North},
    {Framing, Timber, {-13.5f, -13.44f, -3.5f, 3.5f, 6.5f, 7.2f}, East},
    {Framing, Timber, {-18.56f, -18.5f, -3.5f, 3.5f, 4, 7.2f}, West},
    {Roof, RoofTiles, {-19.1f, -12.9f, -4.1f, 4.1f, 6.66f, 9.46f}, North},
    {Gable, Plaster, {-18.5f, -13.5f, 3, 3.5f, 7.2f, 9.46f}, North},
    {Gable, Plaster, {-18.5f, -13.5f, -3.5f, -3, 7.2f, 9.46f}, South},
    {Hanging, Banner, {-13.46f, -13.4f, -1, 0.2f, 0.6f, 3.2f}, East},
    {Hanging, Banner, {-13.46f, -13.4f, -5.6f, -4.4f, 0.6f, 3.2f}, East},
    {Table, Planks, {-17.2f, -16.4f, 1.2f, 3, 0, 0.8f}, North},
    {Hanging, Banner, {-24.78f, -24.74f, -0.65f, 0.65f, 1.1f, 3.2f}, East},
    {Block, DressedStone, {-16.7f, -15.3f, -2.7f, -1.3f, -0.3f, 0.1f}}, // where the flag stands
    {Hanging, Banner, {-17.3f, -16.1f, -3.58f, -3.54f, 0.9f, 3}, North},
    {Hanging, Banner, {-15.9f, -14.7f, -3.58f, -3.54f, 0.9f, 3}, North},
    {Table, Planks, {-17.75f, -17.4f, -0.6f, 0.9f, 0, 0.46f}, North},
    {Crate, Planks, {-15, -14.25f, -3.5f, -2.75f, 0, 0.7f}},
    {Beam, Timber, {-17.78f, -17.68f, 1.1f, 3.3f, 1.5f, 1.62f}}, // a rack with poles
    {Beam, Timber, {-17.76f, -17.7f, 1.4f, 1.46f, 0, 2.5f}},
    {Beam, Timber, {-17.76f, -17.7f, 1.9f, 1.96f, 0, 2.2f}},
    {Beam, Timber, {-17.76f, -17.7f, 2.3f, 2.36f, 0, 2.6f}},
    {Beam, Timber, {-17.76f, -17.7f, 2.9f, 2.96f, 0, 2.4f}},

    // Living quarters: bunks, a table, stores.
    {Block, Planks, {-24.8f, -23.95f, -5.9f, -3.9f, 0.35f, 0.45f}},
    {Block, Planks, {-24.8f, -23.95f, -5.9f, -3.9f, 1.35f, 1.45f}},
    {Beam, Timber, {-24.05f, -23.93f, -5.92f, -5.8f, 0, 1.8f}},
    {Beam, Timber, {-24.05f, -23.93f, -4, -3.88f, 0, 1.8f}},
    {Block, Planks, {-24.8f, -23.95f, -3.4f, -1.4f, 0.35f, 0.45f}},
    {Block, Planks, {-24.8f, -23.95f, -3.4f, -1.4f, 1.35f, 1.45f}},
    {Beam, Timber, {-24.05f, -23.93f, -3.42f, -3.3f, 0, 1.8f}},
    {Beam, Timber, {-24.05f, -23.93f, -1.5f, -1.38f, 0, 1.8f}},
    {Block, Planks, {-24.8f, -23.95f, 1.4f, 3.4f, 0.35f, 0.45f}},
    {Block, Planks, {-24.8f, -23.95f, 1.4f, 3.4f, 1.35f, 1.45f}},
    {Beam, Timber, {-24.05f, -23.93f, 1.38f, 1.5f, 0, 1.8f}},
    {Beam, Timber, {-24.05f, -23.93f, 3.3f, 3.42f, 0, 1.8f}},
    {Beam, Plaster, {-24.76f, -24.06f, -5.76f, -4.02f, 0.45f, 0.57f}},
    {Beam, Plaster, {-24.76f, -24.06f, -3.26f, -1.52f, 0.45f, 0.57f}},
    {Beam, Plaster, {-24.76f, -24.06f, -3.26f, -1.52f, 1.45f, 1.57f}},
    {Beam, Plaster, {-24.76f, -24.06f, 1.52f, 3.26f, 0.45f, 0.57f}},
    {Beam, Plaster, {-24.76f, -24.06f, 1.52f, 3.26f, 1.45f, 1.57f}},
    {Beam, Timber, {-24.8f, -18.6f, -5.1f, -4.85f, 3.1f, 3.4f}},
    {Beam, Timber, {-24.8f, -18.6f, -1.75f, -1.5f, 3.1f, 3.4f}},
    {Beam, Timber, {-24.8f, -18.6f, 1.5f, 1.75f, 3.1f, 3.4f}},
    {Beam, Timber, {-24.8f, -18.6f, 4.85f, 5.1f, 3.1f, 3.4f}},
    {Beam, Timber, {-17.8f, -14.2f, -1.3f, -1.1f, 3.15f, 3.4f}},
    {Beam, Timber, {-17.8f, -14.2f, 1.1f, 1.3f, 3.15f, 3.4f}},
    {Table, Planks, {-22.05f, -21.35f, -0.9f, 0.9f, 0, 0.78f}, North},
    {Table, Planks, {-21.2f, -20.9f, -0.8f, 0.8f, 0, 0.45f}, North},
    {Crate, Planks, {-19.6f, -18.7f, 4.9f, 5.8f, 0, 0.9f}},
    {Crate, Planks, {-19.5f, -18.8f, 5, 5.7f, 0.9f, 1.55f}},
    {Barrel, Planks, {-19.4f, -18.7f, 4.1f, 4.8f, 0, 0.95f}},
    {Barrel, Planks, {-19.4f, -18.7f, 3.3f, 4, 0, 0.95f}},

    {Battlements, Masonry, {-14, -13.5f, -7, -3.1f, 5, 5.9f}, East},
    {Battlements, Masonry, {-14, -13.5f, 3.1f, 7, 5, 5.9f}, East},
    {Battlements, Masonry, {-2, 5, 12.6f, 13, 5, 5.9f}, South}, // the gun needs room

    // The stairs to the platform and to the wall walk.
    {Stairs, Masonry, {-25.6f, -23.8f, -14.4f, -8.2f, 0, 4}, North},
    {Block, Masonry, {-25.6f, -23.8f, -8.2f, -7, 0, 4}},

    // The tower, with a door to the yard and one to the wall walk.
    {Block, Masonry, {-29, -21, 10.6f, 18.6f, -1.5f, 7.4f}},
    {Block, Masonry, {-29.4f, -20.6f, 10.2f, 19, 7.4f, 9.05f}},
    {Hollow, None, {-28.9f, -21.1f, 10.7f, 18.5f, 8, 9.05f}},
    {Hollow, None, {-28, -22, 11.6f, 17.6f, 0, 8}},
    {Quoins, DressedStone, {-29, -21, 10.6f, 18.6f, 0, 6.7f}},
    {Corbels, DressedStone, {-29, -21, 10.2f, 10.6f, 6.7f, 7.4f}, South},
    {Corbels, DressedStone, {-29, -21, 18.6f, 19, 6.7f, 7.4f}, North},
    {Corbels, DressedStone, {-29.4f, -29, 10.6f, 18.6f, 6.7f, 7.4f}, West},
    {Corbels, DressedStone, {-21, -20.6f, 10.6f, 18.6f, 6.7f, 7.4f}, East},
    {Arch, DressedStone, {-25.8f, -24.4f, 10.6f, 11.6f, 0, 2.5f}, North},
    {Arch, DressedStone, {-22, -21, 16.15f, 17.45f, 4, 6.5f}, East},
    {Window, Timber, {-22, -21, 13.8f, 14.6f, 1.6f, 3.1f}, East},
    {Flight, Timber, {-28, -26.5f, 13.1f, 16.1f, 0, 2}, North},
    {Flight, Timber, {-26.5f, -23.5f, 16.1f, 17.6f, 2, 4}, East},
    {Flight, Timber, {-23.5f, -22, 13.1f, 16.1f, 4, 6}, South},
    {Flight, Timber, {-26.5f, -23.5f, 11.6f, 13.1f, 6, 8}, West},
    {Block, Planks, {-28, -26.5f, 16.1f, 17.6f, 1.8f, 2}},
    {Block, Planks, {-23.5f, -22, 16.1f, 17.6f, 3.8f, 4}},
    {Block, Planks, {-23.5f, -22, 11.6f, 13.1f, 5.8f, 6}},
    {Block, Planks, {-28, -22, 11.6f, 17.6f, 7.8f, 8}},
    {Hollow, None, {-26.5f, -22, 11.6f, 13.1f, 7.8f, 8}},
    {Hollow, None, {-23.5f, -22, 13.1f, 15.1f, 7.8f, 8}},
    {Railing, Timber, {-26.5f, -23.6f, 13.1f, 13.2f, 8, 9.05f}, East},
    {Railing, Timber, {-23.6f, -23.5f, 13.2f, 15.2f, 8, 9.05f}, North},
    {Railing, Timber, {-23.5f, -22, 15.1f, 15.2f, 8, 9.05f}, East},
    {Beam, Timber, {-29.3f, -29, 10.3f, 10.6f, 9.05f, 11.2f}},
    {Beam, Timber, {-21, -20.7f, 10.3f, 10.6f, 9.05f, 11.2f}},
    {Beam, Timber, {-29.3f, -29, 18.6f, 18.9f, 9.05f, 11.2f}},
    {Beam, Timber, {-21, -20.7f, 18.6f, 18.9f, 9.05f, 11.2f}},
    {Framing, Timber, {-29.3f, -20.7f, 10.32f, 10.58f, 11.2f, 11.9f}, South},
    {Framing, Timber, {-29.3f, -20.7f, 18.62f, 18.88f, 11.2f, 11.9f}, North},
    {Framing, Timber, {-29.28f, -29.02f, 10.6f, 18.6f, 11.2f, 11.9f}, West},
    {Framing, Timber, {-20.98f, -20.72f, 10.6f, 18.6f, 11.2f, 11.9f}, East},
    {Spire, RoofTiles, {-30.1f, -19.9f, 9.5f, 19.7f, 11.3f, 17}},

    // The frame that carries the bridge, and its windlass.
    {Beam, Timber, {-5.6f, -5.36f, 1.45f, 1.69f, 0, 3.3f}},
    {Beam, Timber, {-5.6f, -5.36f, -1.69f, -1.45f, 0, 3.3f}},
    {Beam, Timber, {-5.62f, -5.34f, -2.1f, 2.1f, 3.3f, 3.56f}},
    {Beam, Timber, {-8.6f, -2.1f, 1.46f, 1.66f, 3.56f, 3.78f}},
    {Beam, Timber, {-8.6f, -2.1f, -1.66f, -1.46f, 3.56f, 3.78f}},
    {Beam, Timber, {-8.64f, -8.24f, -1.8f, 1.8f, 3.4f, 3.86f}},
    {Beam, Iron, {-2.26f, -2.22f, 1.54f, 1.58f, 0, 3.56f}},
    {Beam, Iron, {-2.26f, -2.22f, -1.58f, -1.54f, 0, 3.56f}},
    {Beam, Timber, {-7, -6.86f, -3.1f, -2.96f, 0, 0.95f}},
    {Beam, Timber, {-7, -6.86f, -2.04f, -1.9f, 0, 0.95f}},
    {Beam, Timber, {-7.06f, -6.8f, -2.96f, -2.04f, 0.66f, 0.92f}},
    {Beam, Iron, {-6.95f, -6.91f, -1.9f, -1.7f, 0.78f, 0.82f}},
    {Beam, Iron, {-6.95f, -6.91f, -1.74f, -1.7f, 0.78f, 1.16f}},

    // In the canal: stairs, a breach, and half of a lighter that lies on the bed. Players who fall off the bridge land
    // in it and couldn't climb over the gunwale, so its side is broken.
    {Stairs, Masonry, {-5, -3.4f, 4.4f, 9.4f, -3, 0}, North},
    {Block, Masonry, {-5, -3.4f, 9.4f, 12.6f, -3, 0}},
    {Rubble, Masonry, {-5, 0.4f, -12.4f, -6.6f, -3.1f, 0.01f}, West},
    {Block, Planks, {-1.75f, -1.35f, -5, 1.4f, -3, -1.9f}},
    {Block, Planks, {-1.75f, -1.35f, 1.4f, 1.6f, -3, -2.3f}},
    {Block, Planks, {-1.75f, -1.35f, 3, 3.25f, -3, -2.5f}},
    {Block, Planks, {-1.75f, -1.35f, 3.25f, 5, -3, -1.9f}},
    {Block, Planks, {-1.35f, 1.35f, 4.7f, 5, -3, -1.9f}},
    {Beam, Timber, {-1.82f, -1.28f, -5.06f, 1.3f, -1.9f, -1.82f}},
    {Beam, Timber, {-1.82f, -1.28f, 3.35f, 5.06f, -1.9f, -1.82f}},
    {Beam, Timber, {-1.35f, 1.35f, 4.66f, 5.06f, -1.9f, -1.82f}},
    {Beam, Timber, {-1.35f, -1.25f, 1.2f, 1.35f, -2.88f, -1.9f}},
    {Beam, Timber, {-1.35f, -1.25f, -2.4f, -2.25f, -2.88f, -1.9f}},
    {Crate, Planks, {-1.1f, 0, 3.3f, 4.4f, -2.88f, -1.9f}},
    {Barrel, Planks, {0.25f, 0.95f, 3.7f, 4.4f, -2.88f, -1.95f}},
    {Block, DressedStone, {-5.5f, -5.2f, 3.2f, 3.5f, 0, 0.6f}}, // its mooring post
    {Block, DressedStone, {-5.5f, -5.2f, -5.9f, -5.6f, 0, 0.6f}},

    // The lock-keeper's house, and crates behind it.
    {Block, Masonry, {-10.2f, -6.2f, 6.8f, 10.4f, 0, 1.4f}},
    {Block, Plaster, {-10.2f, -6.2f, 6.8f, 10.4f, 1.4f, 2.9f}},
    {Framing, Timber, {-10.2f, -6.2f, 6.74f, 6.8f, 1.4f, 2.9f}, South},
    {Framing, Timber, {-10.2f, -6.2f, 10.4f, 10.46f, 1.4f, 2.9f}, North},
    {Framing, Timber, {-6.2f, -6.14f, 6.8f, 10.4f, 1.4f, 2.9f}, East},
    {Framing, Timber, {-10.26f, -10.2f, 6.8f, 10.4f, 1.4f, 2.9f}, West},
    {Roof, RoofTiles, {-10.8f, -5.6f, 6.2f, 11, 2.4f, 4.7f}, East},
    {Gable, Plaster, {-10.2f, -9.8f, 6.8f, 10.4f, 2.9f, 4.7f}, West},
    {Gable, Plaster, {-6.6f, -6.2f, 6.8f, 10.4f, 2.9f, 4.7f}, East},
    {Crate, Planks, {-8.4f, -7.2f, 11.2f, 12.4f, 0, 1.2f}},
    {Crate, Planks, {-8.3f, -7.3f, 11.3f, 12.3f, 1.2f, 2.2f}},
    {Crate, Planks, {-7.1f, -6.1f, 11.6f, 12.6f, 0, 1}},

    // A screen on the wall walk, so that players there aren't visible from everywhere.
    {Block, Planks, {-22.6f, -14.6f, -15.76f, -15.6f, 4, 6.4f}},
    {LeanTo, RoofTiles, {-23, -14.2f, -18.3f, -15.2f, 6.3f, 7.6f}, North},
    {Beam, Timber, {-22.8f, -22.6f, -17.7f, -17.5f, 5, 6.4f}},
    {Beam, Timber, {-18.7f, -18.5f, -17.7f, -17.5f, 5, 6.4f}},
    {Beam, Timber, {-14.6f, -14.4f, -17.7f, -17.5f, 5, 6.4f}},

    // The toll booth.
    {Block, Timber, {-9.4f, -6.6f, -6.8f, -4, 0, 0.2f}},
    {Block, Planks, {-9.3f, -6.7f, -6.7f, -4.1f, 0.2f, 2.7f}},
    {Framing, Timber, {-9.36f, -9.3f, -6.7f, -4.1f, 0.2f, 2.7f}, West},
    {Framing, Timber, {-6.7f, -6.64f, -6.7f, -4.1f, 0.2f, 2.7f}, East},
    {Framing, Timber, {-9.3f, -6.7f, -4.1f, -4.04f, 0.2f, 2.7f}, North},
    {Framing, Timber, {-9.3f, -6.7f, -6.76f, -6.7f, 0.2f, 2.7f}, South},
    {Spire, RoofTiles, {-10, -6, -7.4f, -3.4f, 2.5f, 4.8f}},

    // The yards: broken walls, a well, a shed.
    {Ruin, DressedStone, {-10.6f, -10.15f, 1.2f, 5.2f, 0, 1.1f}, North},
    {Ruin, DressedStone, {-11.6f, -11.15f, -4.6f, -1.6f, 0, 1.1f}, North},
    {Ruin, DressedStone, {-15.4f, -12, 9.3f, 9.75f, 0, 1.1f}, West},
    {Ruin, DressedStone, {-20, -16.4f, -10.2f, -9.75f, 0, 1.1f}, West},
    {Well, Masonry, {-13.1f, -10.9f, -12.2f, -10, 0, 3.3f}},
    {LeanTo, RoofTiles, {-19.4f, -9, 12.6f, 15.6f, 2.3f, 3.9f}, North},
    {Framing, Timber, {-19, -9.2f, 13, 13.2f, 1.9f, 2.5f}, South},
    {Beam, Timber, {-19, -18.8f, 13, 13.2f, 0, 1.9f}},
    {Beam, Timber, {-14.2f, -14, 13, 13.2f, 0, 1.9f}},
    {Beam, Timber, {-9.4f, -9.2f, 13, 13.2f, 0, 1.9f}},
    {Crate, Planks, {-13.8f, -12.6f, 14.2f, 15.4f, 0, 1.2f}},
    {Crate, Planks, {-12.4f, -11.5f, 14.5f, 15.4f, 0, 0.9f}},
    {Hanging, Ivy, {-12, -7, -15.56f, -15.54f, 0, 3.9f}, North},
    {Hanging, Ivy, {-23.5f, -18.5f, -15.56f, -15.54f, 0, 3.9f}, North},
};

// Replaces the colour of lamps in the eastern half, except for open fires, so that players can
// tell the halves apart by their light.
static constexpr Vector3 kCold = {0.34f, 0.62f, 1}; // of the eastern lanterns

static constexpr PlanLamp kLamps[] = {
    {LampKind::Brazier, At(-6.3f, 2.2f, 1.25f)},
    {LampKind::OnWall, At(-13, 0.7f, 2.7f), East},
    {LampKind::OnWall, At(2.9f, 14.3f, 6), South},
    {LampKind::Hanging, At(-16, 0, 2.6f), North, 0.8f},
    {LampKind::Hanging, At(-21.7f, 3.2f, 2.6f), North, 0.8f},
    {LampKind::Hanging, At(-21.7f, -3.2f, 2.6f), North, 0.8f},
    {LampKind::Hanging, At(-16, 0, 6), North, 0.9f},
    {LampKind::Hanging, At(-14.1f, 13.6f, 2.1f), North, 0.9f},
    {LampKind::Hanging, At(-25, 14.6f, 6.6f), North, 1.2f},
    {LampKind::Torch, At(-21.5f, 10.45f, 2.2f), South},
    {LampKind::Torch, At(-4.85f, 3.2f, -0.9f), East},
    {LampKind::OnPost, At(-10.2f, -8.6f, 2.5f), East, 2.5f},
    {LampKind::Hanging, At(-5.48f, 0, 2.75f), North, 0.55f},
};

// Heights are those of the surface below: 0 in the yards, -3 on the bed of the canal. The second
// crate in the canal stands on the first, 0.8 higher, so the two must be moved together. A row may
// lie on either side of the middle, as the barrel at (3.4, 2.6) does; its twin is then the western
// one, at (-3.4, -2.6).
static constexpr PlanThing kThings[] = {
    {Crate, At(-12.4f, 5.6f, 0), 0.4f},
    {Crate, At(-3.6f, -3.4f, -3), 0.2f},
    {Crate, At(-3.5f, -3.5f, -2.2f), 0.9f},
    {Barrel, At(-17.4f, 7.45f, 0)},
    {Barrel, At(-18.2f, 7.55f, 0)},
    {Barrel, At(3.4f, 2.6f, -3)},
    {Barrel, At(-16.4f, -13.9f, 0), 0, true},
};

static constexpr PlanPickup kPickups[] = {
    {"shotgun", At(-2.6f, 11, -3)},
    {"submachine_gun", At(-16.8f, 2.2f, 0.8f)},
    {"grenades", At(-12, 15, 0.9f)},
    {"bandages", At(-16.8f, 1.5f, 0.8f)},
    {"bandages", At(-27.4f, 17, 8)},
    {"rifle_rounds", At(-22.4f, 17, 8)},
    {"submachine_gun_rounds", At(-19.4f, 5.6f, 0)},
    {"shells", At(-3, 11.4f, -3)},
};

// Each row starts with x and z. The trees stand outside the walls, which end at 28 east and west
// and at 18 north and south, and also outside kSluiceGround. The rows cover mainly the north and
// the east, and their twins fill the south and the west: {36, 6} gives a tree at (-36, -6). A row
// added in the south or west should be checked against these twins, since nothing here removes
// trees that coincide.
static constexpr PlanTree kTrees[] = {
    {-33, 24, 13},
    {-22, 27, 11},
    {-13, 26, 14},
    {14, 26, 12},
    {24, 25, 10},
    {35, 22, 15},
    {36, 6, 12},
    {35, -8, 10},
};

// Completes the Turned overloads for places and boxes in the header, so that a piece or lamp which
// faces a wall's outer side still does after the half turn.
static constexpr Heading Turned(Heading heading)
{
    // Opposite headings must be two apart among four consecutive values that start at 0. A value
    // of 1 becomes 3, and 3 becomes (3 + 2) % 4 = 1, so turning twice gives the first heading
    // back. A fifth enumerator, or another order, would break this.
    return static_cast<Heading>((static_cast<u32>(heading) + 2) % 4);
}

/// The halves have different roofs and banners.
static constexpr Stuff GetEastern(Stuff stuff)
{
    // Only these two materials change; masonry, timber, ivy and the rest look the same in both
    // halves. A new material that should mark a team needs its own case here, or both halves will
    // show it.
    return stuff == RoofTiles ? Slates : stuff == Banner ? BlueBanner : stuff;
}

// Called once, by GetSluicePieces, to put the tables into the order in which overlapping pieces
// are to be resolved.
static std::vector<Piece> MakePieces()
{
    // The shared pieces go first so that rows of kHalf can override them. The canal is hollowed
    // from one end of the yard to the other, for example, and the dam then fills it again between
    // z 12.6 and 15.6, as its twin does in the south.
    std::vector<Piece> pieces(std::begin(kMiddle), std::end(kMiddle));
    // A later row overrides an earlier one in both halves, whichever half the earlier piece lies
    // in. If the western rows were all added before the eastern ones, an early eastern row could
    // override a late western one near the middle, but not the other way round, and the halves
    // would differ.
    for (const Piece &piece : kHalf)
    {
        pieces.push_back(piece); // where pieces overlap the later one wins, so twins must be neighbours
        // The box swaps its edges as well as their signs, so that west stays below east and south
        // below north: the tower at x -29 to -21 and z 10.6 to 18.6 becomes x 21 to 29 and z -18.6
        // to -10.6. Heights stay as they are. The fields are listed one by one, so a field added
        // to Piece must be added here too, or the eastern twin gets its default.
        pieces.push_back({piece.mShape,
                          GetEastern(piece.mStuff),
                          Turned(piece.mBox),
                          Turned(piece.mHeading),
                          GetEastern(piece.mRoof)});
    }
    return pieces;
}

/// Returns the rows of a table and their twins. turn: changes a row into its twin.
template <class Row, u32 kCount, class Turn>
static std::vector<Row> MakeBoth(const Row (&rows)[kCount], Turn &&turn)
{
    // The rows keep their indices, and the twin of row i ends up at kCount + i. With the 13 lamps,
    // the twin of lamp 0 is element 13 of 26.
    std::vector<Row> both(std::begin(rows), std::end(rows));
    // Each row is copied, because turn changes it in place and the table is constant. The loop
    // runs over the table and not over the growing vector, whose iterators push_back may
    // invalidate.
    for (Row row : rows)
    {
        turn(row);
        both.push_back(row);
    }
    return both;
}

// The view doesn't own the rows, so the vector has to outlive it. The callers pass function-local
// statics, which last until the program ends; with a local or temporary vector the view would
// dangle.
template <class Row>
static Span<const Row> ToSpan(const std::vector<Row> &rows)
{
    return rows;
}

// The result has the pieces of kMiddle followed by pairs, a row of kHalf and its twin. Callers
// that resolve overlaps must keep this order.
Span<const Piece> GetSluicePieces()
{
    // Built on the first call, which the language makes safe when several threads arrive at once.
    // It is constant, so views handed out earlier stay valid.
    static const std::vector<Piece> sPieces = MakePieces();
    return ToSpan(sPieces);
}

Span<const PlanLamp> GetSluiceLamps()
{
    // The lambda changes place, heading and colour; kind and the last number are copied, so a twin
    // hangs just as far below its ceiling.
    static const std::vector<PlanLamp> sLamps = MakeBoth(kLamps,
                                                         [](PlanLamp &lamp)
                                                         {
                                                             lamp.mPlace = Turned(lamp.mPlace);
                                                             // Without this the lamp on the gatehouse wall at x
                                                             // -13, which faces east to the canal, would have a
                                                             // twin at x 13 that faces into its own wall.
                                                             lamp.mHeading = Turned(lamp.mHeading);
                                                             // Fires are set back to a default-constructed colour
                                                             // rather than the cold one, so that flames look
                                                             // alike in both halves. This replaces any colour a
                                                             // row might give, so a colour written in kLamps
                                                             // would reach the western lamp only.
                                                             lamp.mColour = IsOpenFire(lamp.mKind) ? Vector3() : kCold;
                                                         });
    return ToSpan(sLamps);
}

Span<const PlanThing> GetSluiceThings()
{
    // Only the place is turned. The other fields are copied, so a crate's third value is the same
    // in both halves.
    static const std::vector<PlanThing> sThings =
        MakeBoth(kThings, [](PlanThing &thing) { thing.mPlace = Turned(thing.mPlace); });
    return ToSpan(sThings);
}

Span<const PlanPickup> GetSluicePickups()
{
    // Both teams get the same items at matching places and heights, since the name is copied and
    // the half turn leaves the height alone.
    static const std::vector<PlanPickup> sPickups =
        MakeBoth(kPickups, [](PlanPickup &pickup) { pickup.mPlace = Turned(pickup.mPlace); });
    return ToSpan(sPickups);
}

Span<const PlanTree> GetSluiceTrees()
{
    static const std::vector<PlanTree> sTrees = MakeBoth(kTrees,
                                                         [](PlanTree &tree)
                                                         {
                                                             // Trees keep x and z as separate numbers instead of
                                                             // a Vector3, so the half turn is written out here.
                                                             // Both signs must change: changing one alone would
                                                             // mirror the trees instead of rotating them.
                                                             tree.x = -tree.x;
                                                             tree.z = -tree.z;
                                                         });
    return ToSpan(sTrees);
}

// Place i and its twin are places.size() apart: the first of the eight starts, (-23, -4.8), is
// followed eight elements later by (23, 4.8). An empty span gives an empty vector.
std::vector<Vector3> WithTwins(Span<const Vector3> places)
{
    std::vector<Vector3> both(places.begin(), places.end());
    for (const Vector3 &place : places)
    {
        // A place on the vertical axis through the middle is its own twin and is added again. The
        // duplicate is kept on purpose of the indices: lists that run in parallel, such as
        // kSluiceLoners and kSluiceLonerAheads with its (0, 0, 8), still match after both are
        // doubled.
        both.push_back(Turned(place));
    }
    return both;
}
}
