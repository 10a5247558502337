#include "animation/character/clip_names.h"
#include "core/threads/parallel_for.h"
#include "data/clips/clip_files.h"
#include "data/clips/dead_clips.h"
#include "data/clips/soldier_clips.h"
#include "data/data_set.h"
#include "data/name_for_hash.h"
#include "data/people/clip_sets.h"
#include "data/people/faces.h"
#include "data/people/figure_files.h"
#include "data/people/people.h"
#include "data/people/ragdolls.h"
#include "data/people/victim_parts.h"
#include "data/sounds/people_sounds.h"
#include "data/weapons/gun_mount.h"
#include "data/weapons/weapons.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/characters/action_names.h"
#include "game/characters/reference_points.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <deque>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kPersonTexture = 1024; // texels
}

/// Locators of people that the game finds by hash alone.
struct PersonLocators
{
    HashedName mEyes = NameForHash("", BoneName::kEyes), mMiddle = NameForHash("", BoneName::kMiddle),
               mMagazine = NameForHash("", BodyLocator::kMagazine), mBack = NameForHash("", kBackLocator),
               mChest = NameForHash("", BodyLocator::kHeart), mBelly = NameForHash("", BodyLocator::kBelly);

    std::vector<ModelLocatorDesc> Get() const
    {
        const RifleGrip &grip = GetRifleGrip();
        // Weapons hang on the back beside the pack, muzzle up, with the sights away from the body.
        const Matrix3 slung = MatrixFromAxes({0.985f, -0.17f, 0}, {0, 0, 1}, {-0.17f, -0.985f, 0});
        const Matrix3 slungLeft = MatrixFromAxes({0.985f, 0.17f, 0}, {0, 0, 1}, {0.17f, -0.985f, 0});
        const Matrix3 hangs = MatrixFromAxes({1, 0, 0}, {0, 0, -1}, {0, 1, 0}); // muzzle down
        std::vector<ModelLocatorDesc> locators = {{mEyes.mText, kHead, Measure(0, 0.085f, 0.1f), {}},
                                                  {mMiddle.mText, kRibs, {}, {}},
                                                  {"RightHand", 22, grip.mPlace, MatrixFromQuaternion(grip.mTurn)},
                                                  {"LeftHand", kHold, {}, {}},
                                                  {"WeaponGrip", kGrip, {}, {}},
                                                  {mMagazine.mText, kLoose, {}, {}},
                                                  {mBack.mText, kPack, Measure(0.2f, -0.25f, -0.1f), slung},
                                                  {kYokeLocator, kPack, Measure(0, 0.22f, -0.12f), {}},
                                                  {kLeftOfBack, kPack, Measure(-0.2f, -0.25f, -0.1f), slungLeft},
                                                  {kLeftHip, kHips, Measure(-0.21f, 0.12f, -0.03f), hangs},
                                                  {kHolster, kHips, Measure(0.2f, 0, 0), hangs},
                                                  {kBelt, kHips, Measure(-0.12f, 0.07f, 0.15f), {}},
                                                  {mChest.mText, kChest, {}, {}},
                                                  {mBelly.mText, kBelly, {}, {}},
                                                  {kHatLocator, kHead, kHatMiddle, {}},
                                                  {"LeftFoot", kFoot, Measure(0, -0.08f, 0.04f), {}},
                                                  {"RightFoot", 20, Measure(0, -0.08f, 0.04f), {}}};
        for (const VictimPartBox &part : kVictimParts)
        {
            locators.push_back({part.mName, static_cast<i32>(part.mBone), part.mMiddle - part.mHalfSize, {}});
        }
        return locators;
    }
};

static void WriteClips(FigureWriter &writer, Build build, const std::vector<MadeClip> &clips)
{
    for (const MadeClip &clip : clips)
    {
        WriteClip(writer.GetFile(), GetBodyPlan(build), clip);
        writer.mClips.insert(clip.mName);
    }
}

static void WriteWeapons(FigureWriter &writer)
{
    struct Row
    {
        const char *mName;
        Figure mFigure;
        u32 mTexture; // texels
        Vector3 mMuzzle;
        std::vector<ModelBone> mMoreBones = {};
    };
    Row rows[] = {{"rifle", MakeRifle(), 512, Measure(0, 0.036f, 0.887f), {{.mParent = 0}, {.mParent = 0}}},
                  {"pistol", MakePistol(), 256, Measure(0, 0.036f, 0.29f)},
                  {"submachine_gun", MakeSubmachineGun(), 512, Measure(0, 0.042f, 0.5f)},
                  {"shotgun", MakeShotgun(), 512, Measure(0, 0.036f, 0.716f)},
                  {"machine_gun", MakeMachineGun(), 512, Measure(0, 0.042f, 0.92f)},
                  {"grenade", MakeGrenade(), 128, {}},
                  {"mine", MakeMine(), 128, {}},
                  {"satchel", MakeSatchel(), 256, {}},
                  {"keg", MakeKeg(), 256, {}},
                  {"binoculars", MakeBinoculars(), 128, {}},
                  {"bandage", MakeBandage(), 64, {}},
                  {"magazine", MakeMagazine(), 64, {}},
                  {"rounds", MakeRounds(), 128, {}},
                  {"bandages", MakeBandages(), 128, {}},
                  {"gold_bar", MakeGoldBar(), 64, {}},
                  {"grenades", MakeGrenades(), 128, {}},
                  {"flag_red", MakeFlag(kTeamColours[0]), 256, {}},
                  {"flag_blue", MakeFlag(kTeamColours[1]), 256, {}},
                  {"carried_flag_red", MakeCarriedFlag(kTeamColours[0]), 256, {}},
                  {"carried_flag_blue", MakeCarriedFlag(kTeamColours[1]), 256, {}},
                  {"tag", MakeTag(0xd0a850), 128, {}},
                  {"own_tag", MakeTag(0x8a929a), 128, {}},
                  {"casing", MakeCasing(), 64, {}},
                  {"bullet", MakeBullet(), 64, {}},
                  {"spent_bullet", MakeSpentBullet(), 64, {}},
                  {"arc_marker", MakeArcMarker(), 64, {}},
                  {"trip_wire", MakeTripWire(), 64, {}},
                  {"trip_peg", MakeTripPeg(), 64, {}}};
    const HashedName casing = NameForHash("", kCasingLocator), tail = NameForHash("", kBulletTail);
    for (Row &row : rows)
    {
        row.mFigure.Pack(row.mTexture);
        FigureFile file = {.mName = row.mName,
                           .mFigure = &row.mFigure,
                           .mIsPerson = false,
                           .mGlow = {1.6f, 1.2f, 0.5f},
                           .mMoreBones = row.mMoreBones,
                           .mLocators = {{tail.mText, 0, Measure(0, 0, -0.02f), {}}}}; // trail of bullets
        if (row.mMuzzle.z > 0)
        {
            file.mLocators = {{"muz", 0, row.mMuzzle, {}}, {casing.mText, 0, Measure(0.02f, 0.045f, 0.05f), {}}};
            file.mLocators.push_back({"scope", 0, Measure(0, 0.092f, 0.24f), {}}); // for weapons that have a scope
        }
        file.mLocators.push_back({kFuseLocator, 0, Measure(0.01f, 0.27f, 0.01f), {}}); // for kegs
        writer.Write(file);
    }
}

static void WriteSoldier(FigureWriter &writer)
{
    const PersonLocators locators;
    Figure soldier = MakeSoldier();
    soldier.Pack(2 * kPersonTexture); // finer, because players look at his back all the time
    for (u32 variant = 0; variant < kSoldierVariants; ++variant)
    {
        writer.Write({.mName = variant ? "soldier_" + std::to_string(variant) : "soldier",
                      .mMaterial = "soldier",
                      .mVariant = variant,
                      .mFigure = &soldier,
                      .mLocators = locators.Get(),
                      .mSounds = GetClipSounds(Speaker::Soldier)});
    }
}

/// name: of the models, without their number.
static void WriteUndead(FigureWriter &writer, const char *name, Figure figure, u32 variants, bool hasHelmets = false)
{
    const PersonLocators locators;
    figure.Pack(kPersonTexture);
    FigureFile file = {.mMaterial = name,
                       .mFigure = &figure,
                       .mHasHoles = true,
                       .mGlow = {0.1f, 1.25f, 0.95f},
                       .mLocators = locators.Get(),
                       .mSounds = GetClipSounds(Speaker::Undead)};
    for (file.mVariant = 0; file.mVariant < variants; ++file.mVariant)
    {
        file.mName = std::string(name) + "_" + std::to_string(file.mVariant);
        file.mHats = Hats::On;
        writer.Write(file);
        if (hasHelmets)
        {
            file.mName += "_bare";
            file.mHats = Hats::Off;
            writer.Write(file);
        }
    }
    if (hasHelmets)
    {
        writer.Write({.mName = "undead_helmet",
                      .mMaterial = name,
                      .mHats = Hats::Alone,
                      .mOrigin = figure.GetPlan().mJoints[kHead] + kHatMiddle,
                      .mFigure = &figure,
                      .mIsPerson = false,
                      .mHasHoles = true});
    }
}

static void WriteBones(FigureWriter &writer)
{
    Figure bones = MakeBones();
    bones.Pack(256);
    writer.Write({.mName = "bones", .mFigure = &bones, .mGlow = {0.1f, 1.25f, 0.95f}});
}

static void WriteHeavy(FigureWriter &writer)
{
    const PersonLocators locators;
    Figure heavy = MakeHeavy();
    heavy.Pack(kPersonTexture);
    writer.Write({.mName = "heavy",
                  .mFigure = &heavy,
                  .mHasHoles = true,
                  .mGlow = {1.7f, 0.5f, 0.07f},
                  .mLocators = locators.Get(),
                  .mSounds = GetClipSounds(Speaker::Heavy)});
}

static void WriteSoldierClips(FigureWriter &writer)
{
    const HashedName rest = NameForHash("", kRestClip);
    WriteClip(writer.GetFile(), GetBodyPlan(Build::Soldier), {.mName = rest.mText, .mKind = ClipKind::Added});
    WriteClips(writer, Build::Soldier, MakeSoldierClips());
    WriteClips(writer, Build::Soldier, MakePistolClips());
}

void AddPeople(DataSet &data)
{
    // The parts are independent of each other. Their data is written in this order.
    constexpr void (*kParts[])(FigureWriter &) = {
        WriteSoldier,
        [](FigureWriter &writer) { WriteUndead(writer, "drudge", MakeDrudge(), kDrudgeVariants); },
        [](FigureWriter &writer) { WriteUndead(writer, "climber", MakeClimber(), kClimberVariants); },
        [](FigureWriter &writer) { WriteUndead(writer, "fuse", MakeFuse(), kFuseVariants); },
        [](FigureWriter &writer) { WriteUndead(writer, "rifleman", MakeRifleman(), kRiflemanVariants, true); },
        [](FigureWriter &writer) { WriteUndead(writer, "marksman", MakeMarksman(), kMarksmanVariants); },
        WriteBones,
        WriteHeavy,
        WriteWeapons,
        [](FigureWriter &writer) { WriteRifleClips(writer.GetFile()); },
        [](FigureWriter &writer) { WriteGunMount(writer, writer.GetFile()); },
        WriteSoldierClips,
        [](FigureWriter &writer) { WriteClips(writer, Build::Undead, MakeUndeadClips()); },
        [](FigureWriter &writer) { WriteClips(writer, Build::Heavy, MakeHeavyClips()); },
    };
    constexpr u32 kCount = std::size(kParts);
    MemoryStream streams[kCount];
    std::deque<FigureWriter> parts(streams, streams + kCount);
    ParallelFor(kCount, 1, [&](u32 part) { kParts[part](parts[part]); });

    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    FigureWriter writer(file);
    for (FigureWriter &part : parts)
    {
        writer.Append(part);
    }
    writer.WriteMaterials();
    writer.WritePictures(data.File(Names::kCommonFile));
    WriteFaces(file);
    WriteRagdoll(file, "soldier", Build::Soldier);
    WriteRagdoll(file, "undead", Build::Undead);
    WriteRagdoll(file, "heavy", Build::Heavy);
    WritePoseTables(file);
    AddClipSets(data);
    CheckClipNames(file, writer.mClips);
}
}
