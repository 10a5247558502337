// A level that exists only here: a room with a lamp, the player, and an enemy who attacks him. It shows the least that
// a new level needs.

#include "data/level/groups.h"
#include "data/level/level_kit.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/map_view.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "platform/files/files.h"
#include "render/lights/light_sampling.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/program/player.h"
#include "tests/support/describe_mind.h"

namespace Kovra
{
using enum Shape;
using enum Stuff;

// Writes a level from a few constant tables into a folder of the test's own, starts it, and waits
// until its enemy has hurt the player. A block 12 m wide with a hollow of 10 m leaves walls one
// metre thick. WriteRoom has to come before StartLevel, which asks for the file by its name
// without folder and ending.
static constexpr Piece kRoom[] = {
    {Block, Masonry, {-6, 6, -6, 6, -1, 4}},
    {Hollow, None, {-5, 5, -5, 5, 0, 3}},
    {Block, Flagstones, {-5, 5, -5, 5, -0.3f, 0}},
    {Table, Planks, {-4.6f, -3.8f, -1, 1, 0, 0.8f}},
};
// Ten times more red than green, which the test's light check relies on.
static constexpr Vector3 kRed = {1, 0.1f, 0.05f};
static constexpr PlanLamp kLamps[] = {{LampKind::Hanging, At(0, 0, 2.2f), Heading::North, 0.8f},
                                      {LampKind::Hanging, At(-3, 3, 2.2f), Heading::North, 0.8f, kRed}};
// Also the point that the player faces at the start.
static constexpr Vector3 kEnemy = At(1, 4, 0);

// A failure while writing is reported before the data is saved.
static void WriteRoom(const char *path)
{
    ChunkFileWriter file;
    WriteLevel(file,
               {.mPieces = kRoom,
                .mLamps = kLamps,
                .mStart = At(0, -4, 0),
                .mAhead = kEnemy,
                .mGround = {{-6, 6}, {-4, 1}, {-6, 6}}});
    WriteGroup(file, 2300, {"Drudge", {{kEnemy, At(0, -4, 0)}}});
    EXPECT_STREQ(file.GetFailure(), nullptr);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
}

// Takes the first actor without a player, which is enough for one enemy. Null if there is none.
static const Actor *FindEnemy()
{
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity)
        {
            return actor;
        }
    }
    return nullptr;
}

TEST(SmallLevel, HasPeopleWhoFightThere)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    Player game({.mDataFolder = folder.GetPath()});
    ASSERT_TRUE(game.ReachFrontEnd());
    WriteRoom("Envs/Room.pc");
    ASSERT_TRUE(game.StartLevel("Room"));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier && FindEnemy());
    game.TakePicture("small_level");
    // Measured 0.4 m below the red lamp. The other lamp adds its own light, so the test asks for a
    // factor of 4 rather than 10.
    const AmbientLight red = AddDynamicLights(At(-3, 3, 1.8f));
    EXPECT_GT(red.mRed.w, 4 * red.mGreen.w) << "lanterns may have colours of their own";
    // The result is kept rather than checked at once, so that a failure can print what the enemy
    // had in mind.
    const bool isHurt = game.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); });
    const std::string mind = DescribeMind(*FindEnemy(), FindActor(soldier->GetId()));
    EXPECT_TRUE(isHurt) << mind;
    EXPECT_NE(mind.find("deals with " + std::to_string(soldier->GetId())), std::string::npos) << mind;

    FeedKey(kKeyTab, true);
    game.Wait(0.8f);
    ASSERT_TRUE(GetMapView());
    const Picture map = game.TakePicture("small_level_map");
    FeedKey(kKeyTab, false);
    // The shift leaves the top byte of the pixel, which must be below half of its range.
    EXPECT_LT(map.At(map.mWidth / 3, map.mHeight / 2) >> 24, 0x80u) << "nobody has drawn one";
    EXPECT_EQ(game.TakeOutput(), "");
}
}
