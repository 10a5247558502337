// The sounds on the road to the fort. With SOUNDS=folder, they are kept there.

#include "audio/mixer/categories.h"
#include "data/column/valley.h"
#include "data/sounds/game_sounds.h"
#include "tests/program/hearer.h"
#include "tests/support/wave_writer.h"

namespace Kovra
{
static Vector3 GetEarsOnRoad(f32 north)
{
    return FindPlaceByRoad(north) + kWorldUp * 1.7f;
}

/// In LUFS the fort's cellar has -35, its hall -33, its yard, bridge and tower -31 to -29. The sawmill has -44 while
/// neither its beams nor the blade stir.
TEST(HeardInTheValley, EachPlaceHasItsAirAndItsWater)
{
    Hearer player;
    ASSERT_TRUE(player.StartFlight("Column/Column_LVL02"));
    const struct
    {
        const char *mName;
        Vector3 mEars;
        f64 mLeast, mMost; // LUFS
    } places[] = {{"sawmill", At(-40, 645, 7.3f), -45, -35},
                  {"mill", At(13, 414, 2), -41, -34},
                  {"woods", GetEarsOnRoad(560), -38, -32},
                  {"quarry", At(36, 856, 11.3f), -38, -32},
                  {"pass", GetEarsOnRoad(1190), -34, -30},
                  {"ford", GetEarsOnRoad(372), -32, -28}};
    for (const auto &place : places)
    {
        player.Stand(place.mEars);
        const Samples sound = player.Hear(12);
        KeepSound(sound, 2, kAudioRate, place.mName);
        const f64 loudness = MeasureLoudness(sound);
        std::printf("%s: %.1f LUFS, peak %.2f\n", place.mName, loudness, f64(std::ranges::max(sound)));
        EXPECT_GT(loudness, place.mLeast) << place.mName;
        EXPECT_LT(loudness, place.mMost) << place.mName;
    }

    // Players can hear through the mist where the ford is.
    FindCategory(HashName(kAmbientCategoryName))->mSettings.mVolume = 0;
    MarkMixerDirty();
    player.Stand(GetEarsOnRoad(352), Heading::West, 1);
    const Samples brook = player.Hear(4);
    EXPECT_GT(GetLevel(PickChannel(brook, 1, 2)), GetLevel(PickChannel(brook, 0, 2)) + 4);
    EXPECT_EQ(player.TakeOutput(), "");
}
}
