// The soldier as he really moves, with clips, fades and held feet, drawn without the level. Pictures to look at after
// each change to how people move: build/pictures/motion_*.png.

#include "data/clips/stance.h"
#include "data/people/people.h"
#include "data/weapons/weapons.h"
#include "render/models/model_instance.h"
#include "tests/data/people_picture.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
constexpr u32 kWidth = 130, kHeight = 170, kColumns = 12;
constexpr f32 kFrameRate = 30;

class MotionSheet
{
public:
    explicit MotionSheet(u32 rows) : mSheet(kColumns * kWidth, rows * kHeight)
    {
        mFigure.Pack(256);
        mMesh = mFigure.MakeMesh(0.6f);
        mTexture = mFigure.PaintTexture();
        mRifle.Pack(128);
        mRifleMesh = mRifle.MakeMesh(0.6f);
        mRifleTexture = mRifle.PaintTexture();
    }

    /// Draws his current pose in the world. from: the direction of view, relative to where he faced at first.
    void Add(u32 row, u32 column, const ActorClient &soldier, const Vector3 &from)
    {
        PosedBody body;
        for (u32 bone = 0; bone < kPeopleBones; ++bone)
        {
            ModelPlace place;
            ASSERT_TRUE(soldier.GetModel()->GetBoneModelSpaceTransform(i32(bone), place, true));
            body.mJoints[bone] = {place.mPosition, QuaternionFromMatrix3(place.mOrientation)};
        }
        const Vector3 ground = {body.mJoints[0].mPlace.x, 0, body.mJoints[0].mPlace.z};
        std::vector<Shown> things = {{&mMesh, &mTexture, &mFigure.GetPlan(), body}};
        things.push_back({&mRifleMesh, &mRifleTexture, nullptr, {}});
        things.back().mBody.mJoints[0] = FindRifle(body);
        const Eye eye = {ground + from, ground + Vector3{0, -0.95f, 0}, 3.6f};
        mSheet.Draw(column * kWidth, row * kHeight, kWidth, kHeight, eye, things);
    }

    void Write(const char *name) const
    {
        WritePicture(
            mSheet.mPicture,
            (std::filesystem::path(GameDriver::GetBuiltDataFolder()).parent_path().parent_path() / "pictures").c_str(),
            name);
    }

private:
    Figure mFigure = MakeSoldier();
    Figure mRifle = MakeRifle();
    FigureMesh mMesh, mRifleMesh;
    FigureTexture mTexture, mRifleTexture;
    PeoplePicture mSheet;
};

struct Act
{
    const char *mName;
    i32 mFrames; // between two pictures
    std::function<void(Soldier &soldier, u32 column)> mBefore;
};
}

TEST(MotionSheets, DISABLED_Looks)
{
    const auto hold = [](u32 key, u32 from, u32 to)
    {
        return [=](Soldier &, u32 column)
        {
            if (column == from || column == to)
            {
                FeedKey(key, column == from);
            }
        };
    };
    const auto aim = [](Soldier &, u32 column)
    {
        if (column == 0 || column == 11)
        {
            FeedMouseButton(1, column == 0);
        }
    };
    const Act acts[] = {
        {"run and stop", 3, hold('W', 0, 7)},
        {"run back", 3, hold('S', 0, 9)},
        {"to the side", 3, hold('D', 0, 9)},
        {"turn on the spot",
         3,
         [](Soldier &, u32 column)
         {
             if (column < 6)
             {
                 FeedMouseMotion(150, 0);
             }
         }},
        {"crouch and rise",
         3,
         [](Soldier &soldier, u32 column)
         {
             if (column == 0 || column == 6)
             {
                 soldier.Tap('C');
             }
         }},
        {"aim, fire",
         2,
         [&](Soldier &soldier, u32 column)
         {
             aim(soldier, column);
             if (column == 5 || column == 6)
             {
                 FeedMouseButton(0, column == 5);
             }
         }},
        {"aim up",
         3,
         [&](Soldier &soldier, u32 column)
         {
             aim(soldier, column);
             if (column > 2 && column < 11)
             {
                 FeedMouseMotion(0, -110);
             }
         }},
        {"aim down",
         3,
         [&](Soldier &soldier, u32 column)
         {
             aim(soldier, column);
             if (column > 0 && column < 11)
             {
                 FeedMouseMotion(0, 160);
             }
         }},
        {"reload",
         7,
         [](Soldier &soldier, u32 column)
         {
             if (column == 0)
             {
                 soldier.Tap('R');
             }
         }},
        {"sprint and turn",
         3,
         [&](Soldier &, u32 column)
         {
             if (column == 0 || column == 10)
             {
                 FeedKey('W', column == 0);
                 FeedKey(kKeyLeftShift, column == 0);
             }
             if (column > 4)
             {
                 FeedMouseMotion(120, 0);
             }
         }},
        {"crawl to the side", 5, hold('D', 1, 10)},
        {"crawl back", 5, hold('S', 1, 10)},
        {"lie and look up",
         3,
         [](Soldier &, u32 column)
         {
             if (column > 0)
             {
                 FeedMouseMotion(0, -90);
             }
         }},
        {"lie and look round",
         3,
         [](Soldier &, u32 column)
         {
             if (column > 0)
             {
                 FeedMouseMotion(90, 0);
             }
         }},
        {"lie and aim",
         3,
         [&](Soldier &soldier, u32 column)
         {
             aim(soldier, column);
             if (column > 2 && column < 11)
             {
                 FeedMouseMotion(-60, -40);
             }
         }},
    };
    constexpr u32 kLyingRows = 5; // the last ones
    Soldier soldier(kFrameRate);
    MotionSheet sheet(std::size(acts)), behind(std::size(acts));
    for (u32 row = 0; row < std::size(acts); ++row)
    {
        gLogicHooks.mPlaceObject(soldier.Get().GetId(), {0, 0, -9}, {});
        soldier.Get().GetCharacterCamera()->SetCameraLookDirection({0, 0, 1});
        if (row == std::size(acts) - kLyingRows)
        {
            soldier.Tap('X');
        }
        soldier.mGame.Wait(1.5f, 1 / kFrameRate);
        for (u32 column = 0; column < kColumns; ++column)
        {
            acts[row].mBefore(soldier, column);
            soldier.mGame.Wait((f32(acts[row].mFrames) - 0.5f) / kFrameRate, 1 / kFrameRate);
            sheet.Add(row, column, soldier.Get(), {-4, -1.2f, 2.6f});
            behind.Add(row, column, soldier.Get(), {1.5f, -2.2f, -4});
        }
    }
    sheet.Write("motion_side");
    behind.Write("motion_behind");
}
}
