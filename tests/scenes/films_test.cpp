// Films in the running game: full screen, on a page of the menus, and on an object in a level.

#include "ai/navigation/nav_store.h"
#include "core/time/frame_timer.h"
#include "data/level/level_kit.h"
#include "data/pages/page_builder.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "gui/elements/fmv_element.h"
#include "platform/audio/audio_output.h"
#include "platform/files/files.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "scenes/films/fullscreen_movie.h"
#include "scenes/films/movie_entities.h"
#include "scenes/films/movie_subtitles.h"
#include "tests/program/player.h"
#include "tests/support/film_writer.h"
#include "tests/support/thread_time.h"

#include <cstring>
#include <fstream>

namespace Kovra
{
static constexpr char kFilm[] = "Made\\Red.ogv";
static constexpr EntityId kController = 2400, kSpeaker = 2401, kTrigger = 2402;

/// Two seconds of red, with a low tone. The track for other languages is silent.
static std::string MakeRedFilm()
{
    constexpr u32 kWidth = 64, kHeight = 36, kPictures = 50;
    FilmWriter film({.mWidth = kWidth,
                     .mHeight = kHeight,
                     .mFrameRate = 25,
                     .mChannels = 1,
                     .mSoundTracks = 2,
                     .mSampleRate = 24000});
    std::vector<u8> pixels(4 * kWidth * kHeight, 0);
    for (size_t red = 0; red < pixels.size(); red += 4)
    {
        pixels[red] = 220;
        pixels[red + 1] = 50; // shows more than its share if the film is too bright
    }
    for (u32 picture = 0; picture < kPictures; ++picture)
    {
        std::vector<i16> sound(960);
        for (u32 frame = 0; frame < sound.size(); ++frame)
        {
            sound[frame] = static_cast<i16>(frame / 60 % 2 ? 9000 : -9000);
        }
        film.AddPicture(pixels.data(), picture + 1 == kPictures);
        film.AddSound(sound);
        std::ranges::fill(sound, i16(0));
        film.AddSound(sound, 1);
    }
    return film.Finish();
}

/// A room with a screen at its northern wall.
static void WriteCinema(const char *path)
{
    using enum Shape;
    using enum Stuff;
    static constexpr Piece kRoom[] = {{Block, Masonry, {-6, 6, -6, 6, -1, 4}},
                                      {Hollow, None, {-5, 5, -5, 5, 0, 3}},
                                      {Block, Flagstones, {-5, 5, -5, 5, -0.3f, 0}}};
    static constexpr PlanLamp kLamps[] = {{LampKind::Hanging, At(0, -3, 2.2f), Heading::North, 0.8f}};
    const LevelPlan plan = {.mPieces = kRoom,
                            .mLamps = kLamps,
                            .mStart = At(0, -4, 0),
                            .mAhead = At(0, 4, 0),
                            .mGround = {{-6, 6}, {-4, 1}, {-6, 6}}};
    ChunkFileWriter file;
    WorldMesh mesh;
    LightProbeSet probes;
    NavGraph ways;
    AddPieces(mesh, plan);
    mesh.AddQuad(At(-2, 4.9f, 2.5f),
                 kWorldDown * 2,
                 {4, 0, 0},
                 {.mMaterial = HashName("film_screen"), .mTextureSize = 0, .mIsTouched = false});
    WriteWorld(file, mesh, plan, probes);
    WriteWays(file, mesh, plan, ways);
    WriteDusk(file, plan);
    WriteStartPoint(file, plan);
    MovieSpeaker speaker(kSpeaker);
    speaker.mPosition = At(0, 4.5f, 1.5f);
    speaker.mMaxDistance = 20;
    speaker.mControllers.GrowAndAppend(kController);
    MovieController controller(kController);
    controller.mName.AssignText(kFilm);
    controller.mSpeakers.GrowAndAppend(kSpeaker);
    MovieTrigger trigger(kTrigger);
    trigger.mName.AssignText(kFilm);
    trigger.mSkipTime = 0;
    WriteEntityChunk(speaker, 0, file);
    WriteEntityChunk(controller, 0, file);
    WriteEntityChunk(trigger, 0, file);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
}

static void WriteText(const char *path, const std::string &text)
{
    std::ofstream(path, std::ios::binary) << text;
}

static bool IsRed(GameDriver &game, f32 x = 0.5f, f32 y = 0.5f)
{
    const Picture picture = game.TakePicture("film");
    const u32 pixel = picture.At(static_cast<u32>(x * f32(picture.mWidth)), static_cast<u32>(y * f32(picture.mHeight)));
    const u32 red = pixel >> 24, green = pixel >> 16 & 0xFF, blue = pixel >> 8 & 0xFF;
    return red > 90 && red > 3 * green && red > 3 * blue;
}

/// Returns the loudness of the next tenths of a second.
static f32 GetLoudness(GameDriver &game, u32 tenths = 10)
{
    constexpr u32 kPasses = 10;
    f32 loudest = 0;
    f32 samples[kPasses * kAudioPassFrames * 2];
    for (u32 frame = 0; frame < tenths; ++frame)
    {
        game.Frame(0.1f);
        RenderAudio(kPasses, samples);
        loudest = std::fmax(loudest, *std::max_element(std::begin(samples), std::end(samples)));
    }
    return loudest;
}

static bool Send(EntityId entity, MessageId id)
{
    EntityMessage *message = CreateEntityMessage(id);
    message->mAddress = message->mSecondId = entity;
    PostEntityMessage(message);
    return true;
}

TEST(FilmsInTheGame, PlayOverTheScreenOnAPageAndInALevel)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    std::filesystem::create_directory("Made");
    const std::string film = MakeRedFilm();
    WriteText("Made/Red.ogv", film);
    WriteText("Made/Cut.ogv", film.substr(0, 100));
    Player game({.mWidth = 320, .mHeight = 180, .mDataFolder = folder.GetPath(), .mIsHeard = true});
    ASSERT_TRUE(game.Choose("TitlePage.Start") && game.See(Names::kMainMenuPage));
    const auto isOver = [] { return !IsFullscreenMoviePlaying(); };

    // Full screen: played to its end, skipped, and broken.
    const std::string play = "GUIMenu.FMV.PlayFullscreen ";
    ASSERT_TRUE(game.Run(play + kFilm));
    EXPECT_TRUE(game.WaitUntil([&] { return IsRed(game); }, 0.02f));
    EXPECT_GT(GetLoudness(game), 0.02f);
    EXPECT_FALSE(isOver());
    game.PressKey(kKeySpace);
    EXPECT_FALSE(isOver()) << "nobody said that it can be skipped";
    EXPECT_TRUE(game.WaitUntil(isOver));
    ASSERT_TRUE(game.Run(play + "Other.ogv -LOOP -letterbox " + kFilm + " -skip=0.5"));
    EXPECT_TRUE(game.WaitUntil([&] { return IsRed(game); }, 0.02f));
    game.Wait(2.1f, 0.05f);
    EXPECT_FALSE(isOver());
    game.PressKey(kKeySpace);
    game.Frame();
    EXPECT_TRUE(isOver());
    ASSERT_TRUE(PlayFullscreenMovie({.mName = kFilm, .mAudioTrack = 1, .mIsLooped = true}));
    EXPECT_TRUE(game.WaitUntil([&] { return IsRed(game); }, 0.02f));
    GetLoudness(game, 2); // with what the one before has left
    EXPECT_LT(GetLoudness(game, 5), 0.005f) << "the other sound track";
    FinishFullscreenMovie();
    EXPECT_EQ(game.TakeOutput(), "");
    for (const char *name : {"Made/None.ogv", "Made/Cut.ogv", "../Made/Red.ogv"})
    {
        ASSERT_TRUE(game.Run(play + name));
        EXPECT_TRUE(game.WaitUntil(isOver, 0.02f));
        EXPECT_NE(game.TakeOutput().find(name), std::string::npos) << "it says why";
    }
    game.Wait(0.5f);
    EXPECT_EQ(GetCurrentMenuPageName(), HashName(Names::kMainMenuPage)) << "the menu is still there";
    EXPECT_EQ(GetMoviePlayerCount(), 0u);

    // The film of a mission, from its card.
    OpenMenuPage(HashName(Names::kMissionsPage));
    CloseMenuPage(HashName(Names::kMainMenuPage));
    ASSERT_TRUE(game.See(Names::kMissionsPage));
    game.PressKey(kKeyF1);
    ASSERT_FALSE(isOver());
    game.Wait(4, 0.05f);
    game.TakePicture("film_of_a_mission");
    game.PressKey(kKeyEscape);
    game.Wait(0.3f, 0.05f);
    EXPECT_TRUE(isOver());
    EXPECT_EQ(GetCurrentMenuPageName(), HashName(Names::kMissionsPage)) << "the key was for the film";

    // On a page.
    PageBuilder page("Cinema");
    FMVElement &element = AddObject<FMVElement>(page.GetBody(), {{}, Look::kPageSize}, "Film");
    element.SetImageTexture("\\GUI\\cinema.dds", true);
    element.mTextureRect = {{0, 0}, {1, 1}};
    element.mMovieName.AssignText(kFilm);
    element.mIsLooped = true;
    ChunkFileWriter pages;
    WritePageChunk(pages, page.GetPage());
    const Span<const u8> bytes = pages.Finish();
    ASSERT_TRUE(WriteWholeFile("Cinema.gui", bytes.mData, bytes.mCount) && LoadChunkFile("Cinema.gui"));
    ASSERT_TRUE(OpenMenuPage(HashName("Cinema")));
    EXPECT_TRUE(game.WaitUntil([&] { return IsRed(game); }, 0.02f));
    game.Wait(3, 0.05f);
    EXPECT_TRUE(IsRed(game)) << "it loops";
    {
        FMVElement other;
        other.CopyFrom(*FindGUIObject(HashName("Cinema.Film")));
        other.OnShow({});
        other.Update(0);
        EXPECT_TRUE(other.IsPlaying());
        other.OnHide({});
        game.Frame();
        EXPECT_TRUE(IsRed(game)) << "it goes on while one of two places shows it";
    }
    CloseMenuPage(HashName("Cinema"));
    game.Wait(1, 0.05f);
    EXPECT_EQ(GetMoviePlayerCount(), 0u);

    // In a level: on a screen on the wall, then full screen for everybody.
    WriteCinema("Envs/Cinema.pc");
    ASSERT_TRUE(game.StartFlight("Cinema"));
    ApplyCamera({At(0, 1, 1.5f), MatrixFromDirection(GetDirection(Heading::North))});
    game.Wait(0.2f);
    EXPECT_FALSE(IsRed(game));
    Send(kController, MessageId::Deactivate);
    Send(kController, MessageId::PlayFilm);
    game.Wait(0.2f);
    EXPECT_EQ(GetMoviePlayerCount(), 0u) << "it waits until its controller is switched on";
    EXPECT_GT(static_cast<MovieControllerClient *>(FindClientObject(kController))->GetPlaybackTime(), 0)
        << "checkpoints keep that";
    Send(kController, MessageId::Activate);
    game.Frame();
    ASSERT_EQ(GetMoviePlayerCount(), 1u);
    game.Wait(0.5f, 0.05f);
    EXPECT_TRUE(IsRed(game)) << "it has the same colours there";
    game.TakePicture("film_in_a_level");
    EXPECT_GT(GetLoudness(game), 0.01f);

    // A checkpoint restores its position.
    EXPECT_TRUE(SaveCheckpoint());
    ASSERT_TRUE(game.WaitUntil([] { return GetMoviePlayerCount() == 0; }));
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load") && game.WaitUntil([] { return GetMoviePlayerCount() == 1; }));
    EXPECT_GT(static_cast<MovieControllerClient *>(FindClientObject(kController))->GetPlaybackTime(), 0)
        << "guests are told where it is while the file still opens";
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Play; }));
    ASSERT_TRUE(game.WaitUntil([] { return GetMoviePlayerCount() == 0; }, 0.05f)) << "and then it ends";
    {
        // Players who join meanwhile see what the others see, however long the message was on its way.
        FilmStatePayload state = {.mTime = 0.3f};
        std::strcpy(state.mName, kFilm);
        EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, state, MovieController::kClass);
        message->mTimeStamp -= 0.5f;
        MovieControllerClient late(4711);
        late.HandleMessage(*message);
        ReleaseEntityMessage(message);
        EXPECT_NEAR(late.GetPlaybackTime(), 0.8f, 0.01f);
    }
    game.Wait(0.2f, 0.05f);
    Send(kController, MessageId::PlayFilm);
    game.Wait(0.2f, 0.05f);
    EXPECT_EQ(GetMoviePlayerCount(), 1u);
    Send(kController, MessageId::Destroy);
    game.Wait(0.2f, 0.05f);
    EXPECT_EQ(GetMoviePlayerCount(), 0u) << "it ends with its controller";
    Send(kTrigger, MessageId::Trigger);
    EXPECT_TRUE(IsFullscreenMoviePlaying());
    const f32 before = gFrameTimer.mScaledTime;
    EXPECT_TRUE(game.WaitUntil([&] { return IsRed(game, 0.1f, 0.5f); }, 0.02f));
    EXPECT_TRUE(game.WaitUntil(isOver));
    EXPECT_NEAR(gFrameTimer.mScaledTime, before, 0.11f) << "the game stands still meanwhile";
    EXPECT_EQ(game.TakeOutput(), "");

    // It stops when the program ends.
    Send(kTrigger, MessageId::Trigger);
    game.Wait(0.2f, 0.05f);
}

/// Main thread's cost for the largest films that the game supports.
TEST(FilmsInTheGame, DISABLED_WhatTheyCost)
{
    constexpr u32 kWidth = 1280, kHeight = 544, kPictures = 100;
    FilmWriter writer({.mWidth = kWidth, .mHeight = kHeight, .mFrameRate = 25});
    std::vector<u8> pixels(4 * kWidth * kHeight);
    for (u32 picture = 0; picture < kPictures; ++picture)
    {
        for (u32 pixel = 0; pixel < kWidth * kHeight; ++pixel)
        {
            pixels[4 * pixel] = static_cast<u8>(pixel % kWidth / 8 + 2 * picture);
        }
        writer.AddPicture(pixels.data(), picture + 1 == kPictures);
    }
    const std::string file = writer.Finish();
    Player game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd());
    MoviePlayer *film = new MoviePlayer;
    film->mFollowsGameTime = false;
    ASSERT_TRUE(film->OpenMemory({reinterpret_cast<const u8 *>(file.data()), static_cast<u32>(file.size())},
                                 MoviePlayer::kWholeScreen,
                                 0) &&
                film->Play());
    f64 sum = 0, longest = 0;
    u32 frames = 0, late = 0;
    for (; !film->HasEnded(); ++frames)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(16));
        TestClock::Advance(0.016f);
        UpdateFrameTimer();
        BeginFramePass();
        const f64 start = GetThreadTime();
        UpdateAllMoviePlayers();
        ShowMoviePictures();
        const f64 time = GetThreadTime() - start;
        EndFramePass();
        sum += time;
        longest = std::fmax(longest, time);
        late += film->GetPlaybackTime() > film->GetShownTime() + 0.08f;
    }
    std::printf("%.2f ms a frame, %.2f at most, %u of %u frames late\n", sum / frames, longest, late, frames);
    ReleaseMoviePlayer(film);
}
}
