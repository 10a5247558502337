#include "core/text/name_hash.h"
#include "core/threads/task_system.h"
#include "data/clips/dead_clips.h"
#include "data/clips/soldier_clips.h"
#include "data/people/people.h"
#include "data/sounds/people_sounds.h"
#include "data/vehicles/vehicles.h"
#include "data/weapons/weapons.h"
#include "tests/data/people_picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>

namespace Kovra
{
namespace
{
struct Cast
{
    const char *mName;
    Build mBuild;
    std::vector<MadeClip> mClips;
};

const std::vector<Cast> &GetCasts()
{
    static const std::vector<Cast> casts = {{"soldier", Build::Soldier, MakeSoldierClips()},
                                            {"undead", Build::Undead, MakeUndeadClips()},
                                            {"heavy", Build::Heavy, MakeHeavyClips()}};
    return casts;
}

const MadeClip &FindClip(const char *name)
{
    for (const MadeClip &clip : GetCasts()[0].mClips)
    {
        if (clip.mName == name)
        {
            return clip;
        }
    }
    ADD_FAILURE() << name;
    return GetCasts()[0].mClips[0];
}

/// Returns the body's position in the world at a key of the clip.
PosedBody PlaceInWorld(const BodyPlan &plan, const MadeClip &clip, size_t key)
{
    PosedBody body = PlaceJoints(plan, clip.mPoses[key]);
    if (!clip.mRoot.empty())
    {
        const JointPlace &root = clip.mRoot[key];
        for (JointPlace &joint : body.mJoints)
        {
            joint.mPlace = root.mPlace + RotateVector3ByQuaternion(root.mTurn, joint.mPlace);
            joint.mTurn = root.mTurn * joint.mTurn;
        }
    }
    return body;
}

/// Returns how far heels and balls of the feet slide while they touch the ground.
f32 FindSlide(const BodyPlan &plan, const MadeClip &clip)
{
    constexpr f32 kTouches = 0.005f;
    struct Spot
    {
        u32 mBone;
        Vector3 mPlace;
    };
    constexpr Spot kSpots[] = {{kFoot, Measure(0, -0.09f, -0.065f)},
                               {kFoot, Measure(0, -0.09f, 0.125f)},
                               {20, Measure(0, -0.09f, -0.065f)},
                               {20, Measure(0, -0.09f, 0.125f)}};
    f32 worst = 0;
    for (const Spot &spot : kSpots)
    {
        bool isDown = false;
        Vector3 start;
        for (size_t key = 0; key < clip.mPoses.size(); ++key)
        {
            const Vector3 place = PlaceInWorld(plan, clip, key).ToWorld(spot.mBone, spot.mPlace);
            const bool touches = place.y > -kTouches;
            start = touches && !isDown ? place : start;
            const Vector3 way = place - start;
            worst = touches ? std::max(worst, std::hypot(way.x, way.z)) : worst;
            isDown = touches;
        }
    }
    return worst;
}

bool Has(const std::string &name, std::initializer_list<const char *> words)
{
    return std::any_of(
        words.begin(), words.end(), [&](const char *word) { return name.find(word) != std::string::npos; });
}

Vector3 GetDirection(const PosedBody &body, u32 from, u32 to)
{
    return Normalised(body.mJoints[to].mPlace - body.mJoints[from].mPlace);
}
}

TEST(People, FeetStandStillWhileTheBodyGoesOn)
{
    for (const Cast &cast : GetCasts())
    {
        for (const MadeClip &clip : cast.mClips)
        {
            if (Has(clip.mName, {"_walk", "_run", "_sprint", "_idle", "_crouch", "_turn"}) &&
                !Has(clip.mName, {"to_", "prone"}))
            {
                EXPECT_LT(FindSlide(GetBodyPlan(cast.mBuild), clip), 0.01f) << clip.mName;
                EXPECT_LT(clip.mFaults.mLegMissing, 0.004f) << clip.mName;
            }
        }
    }
}

TEST(People, LimbsBendAsTheyShould)
{
    constexpr u32 kKnees[][3] = {{kThigh, kShin, kFoot}, {18, 19, 20}};
    for (const Cast &cast : GetCasts())
    {
        const BodyPlan &plan = GetBodyPlan(cast.mBuild);
        for (const MadeClip &clip : cast.mClips)
        {
            for (const BodyPose &pose : clip.mPoses)
            {
                const PosedBody body = PlaceJoints(plan, pose);
                for (const auto &[hip, knee, ankle] : kKnees)
                {
                    // The shin's direction in the thigh's space: it must bend backwards.
                    const Vector3 shin = RotateVector3ByQuaternion(ConjugateQuaternion(body.mJoints[hip].mTurn),
                                                                   GetDirection(body, knee, ankle));
                    ASSERT_LT(shin.z, 0.05f) << clip.mName << ": a knee bends forward";
                }
                for (const u32 elbow : {u32(kForearm), 13u})
                {
                    const Quaternion &turn = pose.mTurns[elbow];
                    ASSERT_GT(std::fabs(turn.w), 0.25f) << clip.mName << ": an elbow bends by more than 150 degrees";
                }
            }
        }
    }
}

TEST(People, HandsStayOnTheRifle)
{
    for (const MadeClip &clip : GetCasts()[0].mClips)
    {
        if (!Has(clip.mName, {"_idle", "_walk", "_run", "_sprint", "_crouch", "_fire", "_turn"}) ||
            Has(clip.mName, {"prone", "scarf", "down", "carry"}))
        {
            continue;
        }
        for (const BodyPose &pose : clip.mPoses)
        {
            const PosedBody body = PlaceJoints(GetBodyPlan(Build::Soldier), pose);
            const JointPlace rifle = FindRifle(body);
            // The left palm in the rifle's space must be under the fore-end.
            const Vector3 palm =
                RotateVector3ByQuaternion(ConjugateQuaternion(rifle.mTurn), body.mJoints[kHold].mPlace - rifle.mPlace);
            ASSERT_LT(std::hypot(palm.x, palm.y - 0.028f), 0.035f)
                << clip.mName << ": if the hand should leave the rifle, add the clip to the exceptions above";
            ASSERT_GT(palm.z, 0.13f) << clip.mName;
            ASSERT_LT(palm.z, 0.4f) << clip.mName;
        }
    }
}

TEST(People, TheFallenLieOnTheGround)
{
    for (const Cast &cast : GetCasts())
    {
        for (const MadeClip &clip : cast.mClips)
        {
            if (Has(clip.mName, {"_death"}))
            {
                const PosedBody body = PlaceJoints(GetBodyPlan(cast.mBuild), clip.mPoses.back());
                for (const u32 bone :
                     {u32(kHips), u32(kChest), u32(kHead), u32(kForearm), 13u, u32(kPalm), 14u, u32(kShin), 19u})
                {
                    EXPECT_LT(body.mJoints[bone].mPlace.y, 0.03f) << clip.mName << ", " << GetBoneName(bone);
                    EXPECT_GT(body.mJoints[bone].mPlace.y, -0.55f) << clip.mName << ", " << GetBoneName(bone);
                }
            }
        }
    }
}

TEST(People, ClipsAskForSoundsThatAreThere)
{
    constexpr Speaker kSpeakers[] = {Speaker::Soldier, Speaker::Undead, Speaker::Heavy};
    for (const Cast &cast : GetCasts())
    {
        const std::vector<ModelSound> known = GetClipSounds(kSpeakers[&cast - GetCasts().data()]);
        for (const MadeClip &clip : cast.mClips)
        {
            for (const ClipSound &sound : clip.mSounds)
            {
                EXPECT_TRUE(std::ranges::count(known, HashName(sound.mName), &ModelSound::mId) > 0)
                    << clip.mName << ": " << sound.mName;
            }
        }
    }
}

TEST(People, SurfacesFaceOutwardsAndHangOnBones)
{
    Figure figures[] = {MakeSoldier(),
                        MakeDrudge(),
                        MakeClimber(),
                        MakeFuse(),
                        MakeRifleman(),
                        MakeMarksman(),
                        MakeHeavy(),
                        MakeRifle()};
    for (Figure &figure : figures)
    {
        figure.Pack(256);
        const FigureMesh mesh = figure.MakeMesh(1);
        EXPECT_LT(mesh.mVertices.size(), 10000u);
        u32 turned = 0;
        u32 triangles = 0;
        for (const std::vector<u32> &group : mesh.mGroups)
        {
            for (size_t i = 0; i < group.size(); i += 3)
            {
                const FigureVertex &a = mesh.mVertices[group[i]];
                const FigureVertex &b = mesh.mVertices[group[i + 1]];
                const FigureVertex &c = mesh.mVertices[group[i + 2]];
                turned += Dot3(Cross3(b.mPlace - a.mPlace, c.mPlace - a.mPlace), a.mNormal + b.mNormal + c.mNormal) < 0;
                ++triangles;
            }
        }
        EXPECT_TRUE(turned == 0 || turned == triangles) << turned << " of " << triangles;
        for (const FigureVertex &vertex : mesh.mVertices)
        {
            f32 sum = 0;
            for (const f32 weight : vertex.mSkin.mWeights)
            {
                sum += weight;
            }
            ASSERT_NEAR(sum, 1, 1e-4f);
            ASSERT_NEAR(Length3(vertex.mNormal), 1, 0.01f);
            ASSERT_TRUE(vertex.mUv.x >= 0 && vertex.mUv.x <= 1 && vertex.mUv.y >= 0 && vertex.mUv.y <= 1);
        }
    }
}

/// Draws sheets of moments to look at after each change: build/pictures/people_*.png.
/// They lean back against a wall that is thinner than a pack.
TEST(People, WearNoPacksInACab)
{
    Figure soldier = MakeSoldier();
    soldier.Pack(256);
    const auto getBack = [&soldier](u32 variant)
    {
        f32 back = 0; // metres ahead of the spine
        const FigureMesh mesh = soldier.MakeMesh(1, variant);
        for (const FigureVertex &vertex : mesh.mVertices)
        {
            back = std::min(back, vertex.mPlace.z);
        }
        return back;
    };
    EXPECT_LT(getBack(0), -0.33f);
    EXPECT_GT(getBack(static_cast<u32>(std::string(kCabFigure).back() - '0')), -0.3f);
}

TEST(People, ContactSheets)
{
    constexpr u32 kWidth = 120;
    constexpr u32 kHeight = 160;
    constexpr u32 kColumns = 8;
    std::vector<std::string> rows[] = {{"soldier_idle",
                                        "soldier_walk_0",
                                        "soldier_run_0",
                                        "soldier_sprint_0",
                                        "soldier_crouch_walk_0",
                                        "soldier_aim_pitch",
                                        "soldier_fire",
                                        "soldier_reload",
                                        "soldier_hit_torso_front",
                                        "soldier_hit_torso_back",
                                        "soldier_hit_legs_left",
                                        "soldier_hit_stumble_right",
                                        "soldier_stand_to_prone",
                                        "soldier_leap_ahead_left",
                                        "soldier_crawl_0",
                                        "soldier_crawl_90",
                                        "soldier_aim_prone_pitch",
                                        "soldier_aim_prone_yaw",
                                        "soldier_throw",
                                        "soldier_stroke",
                                        "soldier_cover",
                                        "soldier_cover_left",
                                        "soldier_cover_sneak_right",
                                        "soldier_cover_stop_left",
                                        "soldier_cover_in",
                                        "soldier_cover_emerge_over",
                                        "soldier_cover_return_right",
                                        "soldier_cover_over_aimed",
                                        "soldier_climb_low"},
                                       {"undead_walk",
                                        "undead_run",
                                        "undead_low_idle",
                                        "undead_low_walk",
                                        "undead_low_run",
                                        "undead_claw",
                                        "undead_get_up",
                                        "undead_unearth"},
                                       {"heavy_walk", "heavy_slam"},
                                       {}};
    constexpr const char *kSheets[] = {"soldier", "undead", "heavy", "deaths"};
    for (const MadeClip &clip : GetCasts()[0].mClips)
    {
        if (Has(clip.mName, {"_death"}))
        {
            rows[3].push_back(clip.mName);
        }
    }
    const std::filesystem::path folder =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    Figure figures[] = {MakeSoldier(), MakeDrudge(), MakeHeavy()};
    Figure rifle = MakeRifle();
    rifle.Pack(128);
    const FigureMesh rifleMesh = rifle.MakeMesh(0.6f);
    const FigureTexture rifleTexture = rifle.PaintTexture();
    for (u32 number = 0; number < std::size(kSheets); ++number)
    {
        const u32 i = number % 3;
        const Cast &cast = GetCasts()[i];
        figures[i].Pack(256);
        const FigureMesh mesh = figures[i].MakeMesh(0.6f);
        const FigureTexture texture = figures[i].PaintTexture();
        PeoplePicture sheet(kColumns * kWidth, static_cast<u32>(rows[number].size()) * kHeight);
        for (u32 row = 0; row < rows[number].size(); ++row)
        {
            const auto clip = std::find_if(cast.mClips.begin(),
                                           cast.mClips.end(),
                                           [&](const MadeClip &other) { return other.mName == rows[number][row]; });
            ASSERT_NE(clip, cast.mClips.end()) << rows[number][row];
            for (u32 column = 0; column < kColumns; ++column)
            {
                const size_t key = column * (clip->mPoses.size() - 1) / (clip->mIsLoop ? kColumns : kColumns - 1);
                std::vector<Shown> things = {
                    {&mesh, &texture, &figures[i].GetPlan(), PlaceJoints(figures[i].GetPlan(), clip->mPoses[key])}};
                if (i == 0)
                {
                    things.push_back({&rifleMesh, &rifleTexture, nullptr, {}});
                    things.back().mBody.mJoints[0] = FindRifle(things[0].mBody);
                }
                const Eye eye = {{4, -1.2f, 2.6f}, {0, -0.95f, 0}, 3.8f};
                sheet.Draw(column * kWidth, row * kHeight, kWidth, kHeight, eye, things);
            }
        }
        WritePicture(sheet.mPicture, folder.c_str(), (std::string("people_") + kSheets[number]).c_str());
    }
}

/// Draws the clothes of each of the dead from the front and the back: people_kinds.png.
TEST(People, DISABLED_Kinds)
{
    constexpr u32 kWidth = 200, kHeight = 300;
    struct Kind
    {
        Figure mFigure;
        u32 mVariants;
        bool mIsArmed = false;
    };
    Kind kinds[] = {{MakeDrudge(), kDrudgeVariants},
                    {MakeClimber(), kClimberVariants},
                    {MakeFuse(), kFuseVariants},
                    {MakeRifleman(), kRiflemanVariants, true},
                    {MakeMarksman(), kMarksmanVariants, true},
                    {MakeHeavy(), 1}};
    Figure rifle = MakeRifle();
    rifle.Pack(128);
    const FigureMesh rifleMesh = rifle.MakeMesh(1);
    const FigureTexture rifleTexture = rifle.PaintTexture();
    PeoplePicture sheet(9 * kWidth, 4 * kHeight);
    u32 number = 0;
    for (Kind &kind : kinds)
    {
        kind.mFigure.Pack(1024);
        const FigureTexture texture = kind.mFigure.PaintTexture();
        for (u32 variant = 0; variant < kind.mVariants; ++variant)
        {
            const FigureMesh mesh = kind.mFigure.MakeMesh(1, variant);
            u32 triangles = 0;
            for (const std::vector<u32> &group : mesh.mGroups)
            {
                triangles += static_cast<u32>(group.size() / 3);
            }
            std::printf("%u: %u triangles, %zu corners\n", number, triangles, mesh.mVertices.size());
            const MadeClip &clip = kind.mIsArmed                  ? FindClip("soldier_idle")
                                   : &kind == std::end(kinds) - 1 ? GetCasts()[2].mClips[0]
                                                                  : GetCasts()[1].mClips[0];
            std::vector<Shown> things = {
                {&mesh, &texture, &kind.mFigure.GetPlan(), PlaceJoints(kind.mFigure.GetPlan(), clip.mPoses[0])}};
            if (kind.mIsArmed)
            {
                things.push_back({&rifleMesh, &rifleTexture, nullptr, {}});
                things.back().mBody.mJoints[0] = FindRifle(things[0].mBody);
            }
            for (const f32 side : {1.0f, -1.0f})
            {
                sheet.Draw(number % 9 * kWidth,
                           (number / 9 * 2 + (side < 0)) * kHeight,
                           kWidth,
                           kHeight,
                           {{1.2f * side, -1.4f, 3.8f * side}, {0, -0.95f, 0}, 3.3f},
                           things);
            }
            ++number;
        }
    }
    const std::filesystem::path folder =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    WritePicture(sheet.mPicture, folder.c_str(), "people_kinds");
}

/// Draws actions of two people together: people_pairs.png.
TEST(People, PairSheets)
{
    constexpr u32 kWidth = 170;
    constexpr u32 kHeight = 170;
    constexpr u32 kColumns = 9;
    struct Row
    {
        const char *mFirst, *mSecond;
        f32 mAhead; // metres, of the second one's place
    };
    constexpr Row kRows[] = {{"soldier_kill", "body_killed", 0.62f},
                             {"soldier_grab", "body_grabbed", 0},
                             {"soldier_lift", "body_lifted", 0},
                             {"soldier_carry_walk_0", "body_carried", 0},
                             {"soldier_drop", "body_dropped", 0}};
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    Figure figures[] = {MakeSoldier(), MakeDrudge()};
    FigureMesh meshes[2];
    FigureTexture textures[2];
    for (u32 i = 0; i < 2; ++i)
    {
        figures[i].Pack(256);
        meshes[i] = figures[i].MakeMesh(0.6f);
        textures[i] = figures[i].PaintTexture();
    }
    PeoplePicture sheet(kColumns * kWidth, std::size(kRows) * kHeight);
    for (u32 row = 0; row < std::size(kRows); ++row)
    {
        for (u32 column = 0; column < kColumns; ++column)
        {
            std::vector<Shown> people;
            for (u32 i = 0; i < 2; ++i)
            {
                const MadeClip &clip = FindClip(i == 0 ? kRows[row].mFirst : kRows[row].mSecond);
                const size_t key = column * (clip.mPoses.size() - 1) / (kColumns - 1);
                people.push_back({&meshes[i], &textures[i], &plan, PlaceJoints(plan, clip.mPoses[key])});
                for (JointPlace &joint : people[i].mBody.mJoints)
                {
                    joint.mPlace.z += i == 0 ? 0 : kRows[row].mAhead;
                }
            }
            const Eye eye = {{-3.6f, -1.3f, 2.2f}, {0, -0.85f, 0.3f}, 3}; // the left shoulder carries
            sheet.Draw(column * kWidth, row * kHeight, kWidth, kHeight, eye, people);
        }
    }
    const std::filesystem::path folder =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    WritePicture(sheet.mPicture, folder.c_str(), "people_pairs");
}
}
