// The opening scene of the fort's mission: what players see, and that nothing of it is left.

#include "data/column/column_scenes.h"
#include "data/column/old_tank.h"
#include "data/fort/closing.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/relief.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/shot_scores.h"
#include "game/achievements/achievements.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "play/subtitle.h"
#include "scenes/cutscene_character.h"
#include "scenes/films/fullscreen_movie.h"
#include "tests/program/column_places.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/support/picture_sheet.h"

#include <cstring>

namespace Kovra
{
// Runs the start command from the front end and steps single frames until the named scene plays,
// then returns that scene. It uses EXPECT because ASSERT can't be used in a function that returns
// a value, so a failed start still returns whatever FindCutscene gives, which may be null. Callers
// therefore assert the result before they use it.
static CutsceneObject *StartOpening(GameDriver &game, const std::string &start = kStartFort,
                                    const char *name = "Opening")
{
    // Looks the scene up again on each call, because it can't be found before its level is loaded.
    const auto isPlaying = [name]
    {
        const CutsceneObject *scene = FindCutscene(HashName(name));
        return scene && scene->IsPlaying();
    };
    // The chain stops at the first step that fails. The wait goes in steps of one frame, so the
    // scene is caught close to its beginning.
    EXPECT_TRUE(game.ReachFrontEnd() && game.Run(start) &&
                game.WaitUntil([&] { return isPlaying(); }, GameDriver::kFrameTime));
    return FindCutscene(HashName(name));
}

static CutsceneObject *StartColumnOpening(GameDriver &game)
{
    return StartOpening(game, "Core.StartGame Column/Column_LVL02", "ColumnOpening");
}

// Lets the game run until the scene's own clock reaches the time. The wait also ends when the
// scene stops, so that a scene broken off fails here at the second check and not by a timeout. A
// failed ASSERT leaves only this helper, and the calling test goes on.
static void PlayTo(GameDriver &game, const CutsceneObject &scene, f32 time)
{
    ASSERT_TRUE(game.WaitUntil([&] { return !scene.IsPlaying() || scene.GetTime() >= time; }, GameDriver::kFrameTime));
    ASSERT_TRUE(scene.IsPlaying());
}

// Needs a level with a local character, since neither lookup is checked. The result is fetched
// anew for each use and not kept across a restart.
static ActorClient &GetPlayerCharacter()
{
    return *FindActorClient(FindLocalCharacter());
}

// The objective must exist in the loaded level, because the instance found is used without a
// check.
static bool IsReady(EntityId objective)
{
    return GetObjectives().FindClassInstance(objective)->mContent.mState == ObjectiveState::Ready;
}

/// State of the player's game, for comparison.
struct PlayersGame
{
    // The place is the character's, while eye and look come from the view, so a camera that was
    // left behind shows even when the character stands right.
    Vector3 mPlace, mEye, mLook;
    f32 mNear, mFar, mFov;
};

// The values fill the struct by position, so their order here must stay that of its fields.
static PlayersGame GetPlayersGame()
{
    const RenderView &view = GetCurrentView();
    return {GetPlayerCharacter().GetPosition(),
            view.mPosition,
            view.mOrientation.GetForward(),
            view.mNear,
            view.mFar,
            view.mVertical.mAngle};
}

// The skip key is already down when the scene starts. Only a new press may skip, so the test holds
// the key over the start, lets it go and presses it again.
TEST(Opening, IsSkippedInItsFirstMoment)
{
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(game.ReachFrontEnd());
    // Feeds only the press. The key stays down through the whole start of the level until the
    // release is fed below.
    FeedKey(kKeySpace, true);
    const CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    game.Wait(0.2f, GameDriver::kFrameTime);
    EXPECT_TRUE(scene->IsPlaying()) << "though he still holds the key with which he left the briefing";
    FeedKey(kKeySpace, false);
    // One frame between release and press lets the game see the key up. Without it the two could
    // merge into one long hold.
    game.Frame();
    game.PressKey(kKeySpace);
    EXPECT_FALSE(scene->IsPlaying());
}

// Plays the level twice, once without the opening and once with it, and expects the same place,
// view and objective afterwards. In between it tries what could disturb the scene: a pause, the
// walk key, the skip key during the pause, and a film on top.
TEST(Opening, IsSkippedByAKeyAndHeldByAPause)
{
    // Declared outside the block, because the first game has to be gone before the second is
    // created, and its values are needed until the end.
    PlayersGame without;
    {
        GameDriver game(kQuick);
        ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
        EXPECT_TRUE(IsReady(GetInObjective)) << "it has begun all the same";
        // The second run also waits one second after its scene, so both views have had the same
        // time to settle.
        game.Wait(1);
        without = GetPlayersGame();
    }
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mHasScenes = true});
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    game.Pause();
    ASSERT_TRUE(game.See(Names::kPausePage)) << "while the picture comes out of the dark";
    game.GoBack();
    PlayTo(game, *scene, 3);
    EXPECT_TRUE(GetPlayerCharacter().IsHidden()) << "somebody else plays him";
    // The objective becomes ready only when the scene is over, whether it is skipped or not.
    EXPECT_FALSE(IsReady(GetInObjective));
    // Queued while the scene hides the score display. The check after the skip expects it to be
    // shown then, so progress made during a scene is delayed and not lost.
    QueueAchievementProgress(1, 100, 1000, false);
    // Walking must have no effect now. If it had, the place compared at the end would differ from
    // that of the first run by more than 0.01.
    game.HoldKey('W', 0.5f);
    game.Pause();
    ASSERT_TRUE(game.See(Names::kPausePage));
    const f32 time = scene->GetTime();
    // Under the pause page this key must neither skip the scene nor let it run on, so the time has
    // to be exactly equal after two more seconds.
    game.PressKey(kKeySpace);
    game.Wait(2);
    EXPECT_EQ(scene->GetTime(), time);
    game.GoBack();

    // A film plays before the scene, and has the skip key for itself.
    const f32 before = scene->GetTime();
    ASSERT_TRUE(PlayFullscreenMovie({.mName = "Films\\Fort_LVL01.ogv", .mSkipTime = 0}));
    game.Wait(0.5f, GameDriver::kFrameTime);
    game.PressKey(kKeySpace);
    game.Wait(0.1f, GameDriver::kFrameTime);
    EXPECT_FALSE(IsFullscreenMoviePlaying());
    // The film has run for about 0.5 s and the scene for at most 0.1 s after it. A limit of 0.2
    // thus proves that the scene stood still under the film, and that the key press ended the film
    // alone.
    EXPECT_NEAR(scene->GetTime(), before, 0.2f);
    EXPECT_TRUE(scene->IsPlaying());
    // Stops just before the end, while the scene still controls the view, to compare its last
    // picture with the game's first one. A larger difference would be seen as a jump.
    PlayTo(game, *scene, scene->mDuration - 0.05f);
    const PlayersGame last = GetPlayersGame();
    EXPECT_LT(Length3(last.mEye - without.mEye), 0.05f) << "its last picture is the game's first one";
    EXPECT_LT(Length3(last.mLook - without.mLook), 0.02f);
    EXPECT_NEAR(last.mFov, without.mFov, 0.01f);
    // Skipping so close to the end must clean up just as an earlier skip does.
    game.PressKey(kKeySpace);
    EXPECT_FALSE(scene->IsPlaying());
    game.Wait(1);
    EXPECT_FALSE(IsCutscenePlaying());
    EXPECT_TRUE(IsReady(GetInObjective));
    EXPECT_FALSE(GetPlayerCharacter().IsHidden());
    EXPECT_EQ(GetSubtitle()[0], 0);
    EXPECT_TRUE(IsScoreShown()) << "nothing is told while a scene hides it";
    const PlayersGame with = GetPlayersGame();
    EXPECT_LT(Length3(with.mPlace - without.mPlace), 0.01f);
    EXPECT_LT(Length3(with.mEye - without.mEye), 0.05f);
    EXPECT_LT(Length3(with.mLook - without.mLook), 0.02f);
    EXPECT_EQ(with.mNear, without.mNear);
    EXPECT_EQ(with.mFar, without.mFar);
    EXPECT_NEAR(with.mFov, without.mFov, 1e-4f);
    // The same key that did nothing during the scene must move him now, which shows that control
    // has been given back.
    game.HoldKey('W', 1);
    EXPECT_GT(Length3(GetPlayerCharacter().GetPosition() - with.mPlace), 1);
    EXPECT_EQ(game.TakeOutput(), "");
}

// Lets the scene run out without a skip, and checks the very frame in which it stops.
TEST(Opening, ShowsThePlayerInTheFirstPictureOfTheGame)
{
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mHasScenes = true});
    const CutsceneObject *scene = StartColumnOpening(game);
    ASSERT_TRUE(scene);
    PlayTo(game, *scene, scene->mDuration - 0.05f);
    EXPECT_TRUE(GetPlayerCharacter().IsHidden());
    // Steps one frame at a time. A longer wait would pass over a frame in which the scene is gone
    // and the player still hidden.
    while (scene->IsPlaying())
    {
        game.Frame();
    }
    EXPECT_FALSE(GetPlayerCharacter().IsHidden());
}

// Goes through the ways in which a scene can be cut short, in one game: death, another scene,
// leaving by the menu, a checkpoint and quitting. Each part starts from the state that the one
// before it left, so their order matters.
TEST(Opening, IsBrokenOffByAllThatEndsAGame)
{
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mHasScenes = true});
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    PlayTo(game, *scene, 2);
    FindActor(FindLocalCharacter())->Kill();
    game.Wait(0.2f, GameDriver::kFrameTime);
    EXPECT_FALSE(IsCutscenePlaying()) << "he has died";
    // Waits for the level to leave the Play state first. Otherwise ReachPlay could be content with
    // the state from before the restart.
    ASSERT_TRUE(game.Choose("GameOver.TryAgain") &&
                game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay());
    EXPECT_FALSE(IsCutscenePlaying()) << "he has seen it";
    EXPECT_TRUE(IsReady(GetInObjective));
    EXPECT_FALSE(GetPlayerCharacter().IsHidden());

    // Another scene takes over, because only one can control the picture.
    scene->Start(true);
    const CutsceneObject *closing = FindCutscene(HashName("Closing"));
    // Filled once and fired twice, here and again after the checkpoint, to start the closing
    // scene.
    EventLinkSet links;
    AddClosing(links);
    FireLinkSet(links, kNoEntity);
    game.Wait(0.2f, GameDriver::kFrameTime);
    EXPECT_TRUE(closing->IsPlaying() && HasCutsceneView());
    EXPECT_FALSE(scene->IsPlaying());

    // A player who leaves now has won.
    game.Pause();
    ASSERT_TRUE(game.See(Names::kPausePage) && game.Choose("Pause.Leave") && game.Choose("MessageBox.Yes"));
    EXPECT_TRUE(game.See(Names::kMissionCompletePage));

    // After a checkpoint in its middle, the scene continues from there.
    ASSERT_TRUE(game.Run("Core.Quit") && game.See(Names::kMainMenuPage));
    // Scenes go with their level, so the pointer from before the quit must not be used and is
    // fetched again.
    scene = StartOpening(game);
    ASSERT_TRUE(scene);
    PlayTo(game, *scene, 4);
    ASSERT_TRUE(SaveCheckpoint());
    PlayTo(game, *scene, 6);
    // Again the Play state has to be left before it is awaited, and then the scene must be playing
    // as well.
    ASSERT_TRUE(RestartFromCheckpoint(true) && game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) &&
                game.WaitUntil([&] { return GetLevelState() == LevelState::Play && scene->IsPlaying(); },
                               GameDriver::kFrameTime));
    // The scene had reached 6 when the game went back, so a time near 4 can only come from the
    // checkpoint.
    EXPECT_NEAR(scene->GetTime(), 4, 0.3f);
    EXPECT_TRUE(HasCutsceneView());

    // A player who quits the program in the last scene has won, too, and there is no game to continue.
    FireLinkSet(links, kNoEntity);
    game.Wait(0.2f, GameDriver::kFrameTime);
    EXPECT_TRUE(IsLevelComplete() && HasCheckpoint());
    EXPECT_FALSE(RestartFromCheckpoint(true)) << "nor can he lose it again";
    ASSERT_TRUE(game.Run("Core.Quit") && game.See(Names::kMainMenuPage));
    EXPECT_FALSE(HasCheckpoint());
    EXPECT_FALSE(IsCutscenePlaying());
    EXPECT_FALSE(FindCutscene(HashName("Opening"))) << "it went with its level";
    EXPECT_EQ(game.TakeOutput(), "");
}

/// The player can't act, so nobody may harm him.
TEST(Opening, LeavesThePlayerAloneAmongEnemies)
{
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mHasScenes = true});
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    // Moves him after the scene has begun, two metres beside the well, and takes his health only
    // then, so that later harm is measured from this spot.
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortWell + Vector3{-2, 0, 0}, {});
    const f32 health = GetPlayerCharacter().GetHealth();
    PlayTo(game, *scene, 4);
    for (const char *name : {"Player", "Watch"})
    {
        FacialAnimation *face = FindFace(HashName(name));
        ASSERT_TRUE(face);
        // At 4 s the entry must be accepted for the player's face and refused for the other, so
        // the expected value is true only for "Player".
        EXPECT_EQ(face->AddEntry(kSpeechFaceClip, false), std::strcmp(name, "Player") == 0) << "who speaks";
    }
    PlayTo(game, *scene, 10);
    EXPECT_EQ(GetPlayerCharacter().GetHealth(), health);

    // 300 updates of 0.01 s make 3 s, which takes the scene from 10 to about 13. They call the
    // scene directly, so the rest of the game isn't in the measured time.
    constexpr u32 kFrames = 300;
    const auto start = std::chrono::steady_clock::now();
    for (u32 i = 0; i < kFrames; ++i)
    {
        scene->Update(0.01f);
        for (const char *name : {"Player", "Watch"})
        {
            // Asks for the full pose so that the work of animating both characters is part of the
            // measurement.
            scene->FindObject(name)->AsCharacter()->GetModel()->GetAnimatedPose(PoseDetail::Full);
        }
    }
    EXPECT_NEAR(scene->GetTime(), 13, 0.1f);
    const std::chrono::duration<f64, std::milli> time = std::chrono::steady_clock::now() - start;
    // The time is only printed. It depends on the machine, so no limit is checked.
    std::printf("A frame of the scene takes %.3f ms\n", time.count() / kFrames);
}

/// Compares how far a foot slides while it stands with how far the character walks.
TEST(Opening, FeetStandStill)
{
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false, .mHasScenes = true});
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    const char *names[] = {"Player", "Watch"};
    for (const char *name : names)
    {
        CutsceneCharacter &person = *scene->FindObject(name)->AsCharacter();
        // The scene only runs forward, so the names must stay in the order of their times: the
        // player is measured from 0.1 to 3.6 s, the other from 13 to 16.5 s.
        PlayTo(game, *scene, std::strcmp(name, "Watch") == 0 ? 13 : 0.1f);
        f32 slid = 0;
        const Vector3 start = person.GetPosition();
        // A zero vector means that the foot was not on the ground in the previous frame.
        Vector3 last[2] = {};
        for (const f32 end = scene->GetTime() + 3.5f; scene->GetTime() < end && game.Frame();)
        {
            for (u32 side = 0; side < 2; ++side)
            {
                constexpr f32 kStands = 0.03f; // metres above where it stands
                ModelPlace foot;
                ASSERT_TRUE(
                    person.GetModel()->FindModelLocator(HashName(side == 0 ? "LeftFoot" : "RightFoot"), foot, true));
                // Smaller y is higher up, so the difference is positive for a raised foot.
                const f32 height = person.GetPosition().y - foot.mPosition.y;
                Vector3 moved = foot.mPosition - last[side];
                moved.y = 0;
                // Counts only movement between two frames in a row with the foot down. A foot that
                // lands has a zero vector as its last place and adds nothing, while one that
                // shifts by 1 cm between two such frames adds 0.01.
                slid += height < kStands && last[side].x != 0 ? Length3(moved) : 0;
                last[side] = height < kStands ? foot.mPosition : Vector3();
            }
        }
        const f32 way = Length3(person.GetPosition() - start);
        std::printf("%s slides %.3f m on %.2f m\n", name, static_cast<f64>(slid), static_cast<f64>(way));
        // Without real walking, the comparison below would say nothing.
        EXPECT_GT(way, 2);
        // Both feet together may slide by 5% of the way, such as 0.15 m on 3 m.
        EXPECT_LT(slid, 0.05f * way);
    }
}

/// Takes pictures of the scene at regular intervals: build/pictures/NAME.png. FROM=6 TO=13 EVERY=0.3 takes more of a
/// part. HEIGHT=720 makes them larger.
static void TakeSheet(GameDriver &game, CutsceneObject &scene, const char *name)
{
    // A variable that is set but isn't a number counts as 0.
    const auto getNumber = [](const char *variable, f32 usual)
    { return std::getenv(variable) ? static_cast<f32>(std::atof(std::getenv(variable))) : usual; };
    // By default the sheet goes on for two seconds after the scene, to show how the game takes
    // over. EVERY has to be above zero, because the loop advances by it.
    const f32 from = getNumber("FROM", 0), every = getNumber("EVERY", 0.9f), to = getNumber("TO", scene.mDuration + 2);
    PictureSheet sheet(5);
    for (f32 time = from; time < to; time += every)
    {
        while (scene.IsPlaying() && scene.GetTime() < time)
        {
            game.Frame();
        }
        // The time of a scene that has ended can't be waited for, so the game itself runs on by
        // one interval per picture.
        if (!scene.IsPlaying())
        {
            game.Wait(every, GameDriver::kFrameTime);
        }
        sheet.Add(Look(game, "scene_one"));
    }
    WritePicture(sheet.GetPicture(), game.GetPictureFolder().c_str(), name);
}

static GameOptions GetSheetOptions()
{
    const char *height = std::getenv("HEIGHT");
    const i32 lines = height ? std::atoi(height) : 432;
    // Multiplies before it divides, because 16 / 9 alone would be 1 in whole numbers. 432 lines
    // give a width of 768, and 720 give 1280.
    return {.mWidth = lines * 16 / 9,
            .mHeight = lines,
            .mShadowDetail = 3,
            .mHasEffects = true,
            .mDrawsWorld = false,
            .mHasScenes = true};
}

// Checks little and is there for the pictures. GoogleTest skips tests with this prefix unless it
// is told to run disabled ones.
TEST(Opening, DISABLED_Looks)
{
    GameDriver game(GetSheetOptions());
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    TakeSheet(game, *scene, "opening");
}

/// The lamp burns, and the column has arrived.
TEST(Closing, DISABLED_Looks)
{
    GameDriver game(GetSheetOptions());
    ASSERT_TRUE(StartOpening(game));
    // Skips the opening, so that the level is in play before the end of the mission is set up by
    // hand.
    game.PressKey(kKeySpace);
    CutsceneObject *scene = FindCutscene(HashName("Closing"));
    ASSERT_TRUE(scene);
    // Serves only as the sender of the messages that light the lamp.
    const Objective *hold = GetObjectives().FindClassInstance(HoldLampObjective);
    const auto send = [&](MessageId id, EntityId to) { SendEntityMessage(*hold, CreateEntityMessage(id), to); };
    for (const EntityId part : {2543u, 2544u}) // light and flame
    {
        send(MessageId::Activate, part);
    }
    EventLinkSet arrival;
    AddArrival(arrival);
    FireLinkSet(arrival, kNoEntity);
    // Gives the arrival time to play out before the closing scene shows its result.
    game.Wait(9);
    EventLinkSet closing;
    AddClosing(closing);
    FireLinkSet(closing, kNoEntity);
    game.Wait(0.05f, GameDriver::kFrameTime);
    ASSERT_TRUE(scene->IsPlaying());
    TakeSheet(game, *scene, "closing");
}

TEST(ColumnOpening, DISABLED_Looks)
{
    GameDriver game(GetSheetOptions());
    CutsceneObject *scene = StartColumnOpening(game);
    ASSERT_TRUE(scene);
    TakeSheet(game, *scene, "column_opening");
}

TEST(ColumnClosing, DISABLED_Looks)
{
    GameDriver game(GetSheetOptions());
    ASSERT_TRUE(StartColumnOpening(game));
    game.PressKey(kKeySpace);
    DestroyEntityAndNotify(*FindVehicle(kOldTankId)); // somebody has stopped it on the way
    BringLorries(ConvoyBay::Fort, 20);
    game.Wait(12);
    EventLinkSet closing;
    // The lamp and the closing scene go into one set, so a single firing sets off both.
    SwitchColumnLamp(closing, true);
    AddColumnClosing(closing);
    FireLinkSet(closing, kNoEntity);
    game.Wait(0.05f, GameDriver::kFrameTime);
    TakeSheet(game, *FindCutscene(HashName("ColumnClosing")), "column_closing");
}
}
