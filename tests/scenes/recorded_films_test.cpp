// "make films": records the films that the menus show from the game itself.

#include "audio/engine/voice_stream.h"
#include "core/text/name_hash.h"
#include "platform/audio/audio_output.h"
#include "scenes/cutscene.h"
#include "tests/program/player.h"
#include "tests/support/film_writer.h"

#include <fstream>

namespace Kovra
{
namespace
{
// One film to record: the level to start, the scene to wait for in it, and the file to write.
struct RecordedScene
{
    // Has neither folder nor extension. Both are added when the file is written, and ONLY is
    // compared with this bare name.
    const char *mFile;
    const char *mLevel;
    const char *mScene;
};
}

static constexpr RecordedScene kFilms[] = {{"Fort_LVL01", Names::kFortLevel, "Opening"}};

// Renders the sound that belongs to one picture and adds it to the film. The passes must cover
// exactly the time of one frame, or sound and picture drift apart.
static void AddFrameSound(FilmWriter &film, u32 passes)
{
    // Two samples, left and right, for each audio frame.
    std::vector<f32> samples(size_t{passes} * kAudioPassFrames * 2);
    std::vector<i16> sound(samples.size());
    // Recording doesn't run at the speed of a clock, so voices still being loaded have to be
    // waited for before the sound is rendered.
    WaitForVoiceStreams();
    RenderAudio(passes, samples.data());
    // Clamps first, because a sample such as 1.5 would not fit into 16 bits. It becomes 32767.
    std::transform(samples.begin(),
                   samples.end(),
                   sound.begin(),
                   [](f32 sample) { return static_cast<i16>(std::clamp(sample, -1.0f, 1.0f) * 32767); });
    film.AddSound(sound);
}

/// Records the scene without its texts, because films have their own subtitles.
static std::string Record(const RecordedScene &row)
{
    constexpr u32 kRate = 25, kWidth = 640, kHeight = 272;
    // Whole-number division, so the audio rate must divide evenly by pass size and frame rate.
    constexpr u32 kPasses = kAudioRate / kAudioPassFrames / kRate;
    Player game({.mWidth = kWidth,
                 .mHeight = kHeight,
                 .mShadowDetail = 4,
                 .mHasEffects = true,
                 .mDrawsWorld = false,
                 .mHasScenes = true,
                 .mIsHeard = true});
    const auto isPlaying = [&]
    {
        const CutsceneObject *scene = FindCutscene(HashName(row.mScene));
        return scene && scene->IsPlaying();
    };
    EXPECT_TRUE(game.ReachFrontEnd() && game.Run(std::string("Core.StartGame ").append(row.mLevel)) &&
                game.WaitUntil([&] { return isPlaying(); }, 1.0f / kRate));
    ShowWorldPasses(true);
    EnableRenderPass(HashName("CutsceneOverlay"), false);
    game.Run("Render.Enable.GUI 0");
    FilmWriter film({.mWidth = kWidth, .mHeight = kHeight, .mFrameRate = kRate, .mQuality = 38, .mChannels = 2});
    while (isPlaying())
    {
        game.Frame(1.0f / kRate);
        // Asks after the frame has run, so the picture on which the scene stops is marked as the
        // last one.
        film.AddPicture(CaptureScreen().mBytes.data(), !isPlaying());
        AddFrameSound(film, kPasses);
    }
    return film.Finish();
}

TEST(RecordedFilms, DISABLED_Record)
{
    // Needs FILMS to be set. ONLY is optional and picks a single film.
    const char *folder = std::getenv("FILMS");
    ASSERT_TRUE(folder) << "the folder that the data is built from";
    const char *only = std::getenv("ONLY");
    for (const RecordedScene &row : kFilms)
    {
        const std::string path = std::string(folder).append("/").append(row.mFile).append(".ogv");
        if (!only || std::string(only) == row.mFile)
        {
            // Binary mode keeps line ending bytes in the film unchanged.
            std::ofstream(path, std::ios::binary) << Record(row);
        }
    }
}
}
