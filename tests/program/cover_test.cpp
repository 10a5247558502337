#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
TEST(Cover, Pictures)
{
    const bool draws = std::getenv("DRAW") != nullptr;
    Soldier soldier(30, draws);
    const auto say = [&](const char *what)
    {
        const Vector3 place = soldier.GetPlace();
        printf("%s: %.2f %.2f %.2f stance %d move %d ledge %d\n", what, place.x, place.y, place.z,
               i32(soldier.Get().GetCharacterStance()), soldier.Get().GetCurrentMoveKind(), soldier.Get().mFlags.mIsLedgeAhead);
    };
    soldier.Put({-5.5f, 0, -1.2f}, {0, 0, 1});
    if (draws) soldier.mGame.TakePicture("cover_before");
    soldier.Tap('Q');
    say("enter");
    if (draws) soldier.mGame.TakePicture("cover_enter");
    soldier.Frames(30);
    say("in");
    if (draws) soldier.mGame.TakePicture("cover_in");
    soldier.Hold({'D'}, 4);
    say("slides");
    if (draws) soldier.mGame.TakePicture("cover_slides");
    FeedMouseButton(1, true);
    soldier.Frames(30);
    say("over");
    if (draws) soldier.mGame.TakePicture("cover_over");
    FeedMouseButton(0, true);
    soldier.Frames(3);
    if (draws) soldier.mGame.TakePicture("cover_fires");
    FeedMouseButton(0, false);
    FeedMouseButton(1, false);
    soldier.Frames(30);
    say("back");
    soldier.Hold({'D'}, 14);
    say("end");
    if (draws) soldier.mGame.TakePicture("cover_end");
    FeedMouseButton(1, true);
    soldier.Frames(30);
    say("corner");
    if (draws) soldier.mGame.TakePicture("cover_corner");
    FeedMouseButton(1, false);
    soldier.Frames(30);
    say("back");
    if (draws) soldier.mGame.TakePicture("cover_back");
    soldier.Hold({'A'}, 24);
    say("left end");
    if (draws) soldier.mGame.TakePicture("cover_left_end");
    FeedMouseButton(1, true);
    soldier.Frames(30);
    if (draws) soldier.mGame.TakePicture("cover_left_corner");
    FeedMouseButton(1, false);
    soldier.Frames(30);
    soldier.Tap('Q');
    soldier.Frames(30);
    say("left");
    if (draws) soldier.mGame.TakePicture("cover_left_it");
}
}
}
