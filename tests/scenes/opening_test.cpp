// The scene that the fort's mission begins with: what one sees, and that nothing of it is left.

#include "scenes/cutscene.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/support/picture_sheet.h"

namespace Kovra
{
static CutsceneObject *StartOpening(GameDriver &game)
{
    const auto isPlaying = []
    {
        const CutsceneObject *scene = FindCutscene(HashName("Opening"));
        return scene && scene->IsPlaying();
    };
    EXPECT_TRUE(game.ReachFrontEnd() && game.Run(kStartFort) &&
                game.WaitUntil([&] { return isPlaying(); }, GameDriver::kFrameTime));
    return FindCutscene(HashName("Opening"));
}

/// FROM=6 TO=13 EVERY=0.3: more of a part. HEIGHT=720: larger.
TEST(Opening, DISABLED_Looks)
{
    const auto getNumber = [](const char *name, f32 usual)
    { return std::getenv(name) ? static_cast<f32>(std::atof(std::getenv(name))) : usual; };
    const f32 from = getNumber("FROM", 0), every = getNumber("EVERY", 0.9f);
    const i32 height = static_cast<i32>(getNumber("HEIGHT", 432));
    GameDriver game({.mWidth = height * 16 / 9,
                     .mHeight = height,
                     .mShadowDetail = 3,
                     .mHasEffects = true,
                     .mDrawsWorld = false,
                     .mHasScenes = true});
    CutsceneObject *scene = StartOpening(game);
    ASSERT_TRUE(scene);
    const f32 to = getNumber("TO", scene->mDuration + 2);
    PictureSheet sheet(5);
    for (f32 time = from; time < to; time += every)
    {
        while (scene->IsPlaying() && scene->GetTime() < time)
        {
            game.Frame();
        }
        if (!scene->IsPlaying())
        {
            game.Wait(every, GameDriver::kFrameTime);
        }
        sheet.Add(Look(game, "opening_one"));
    }
    WritePicture(sheet.GetPicture(), game.GetPictureFolder().c_str(), "opening");
}
}
