/*
 * Checks how sound depends on where the listener stands: which zones hold a point, how loud their
 * ambience plays and which reverb applies. The tree, region and level tests call the functions
 * directly and compare them with results worked out by hand. The helpers of the two sound fixtures
 * instead write zones as chunks and load them, after which a test moves the listener and runs
 * frames before it measures. Levels and reverb change gradually, so a measurement has meaning only
 * together with the frames run before it, which pass at 100 a second.
 */
#include "audio/space/ambience.h"
#include "audio/space/ambient_zones.h"
#include "audio/space/occlusion.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/messages/system_messages.h"
#include "physics/collision/volume_shapes.h"
#include "tests/audio/sound_fixture.h"

#include <set>

namespace Kovra
{
namespace
{
const Quaternion kTilted = QuaternionFromAxisAngle({0, 0, 1}, kPi / 4); // +x goes towards +y

Bounds MakeCube(const Vector3 &centre, f32 half)
{
    return {{centre.x - half, centre.x + half}, {centre.y - half, centre.y + half}, {centre.z - half, centre.z + half}};
}

// Collects the leaves reported for a point into a set, so that results compare equal whatever
// order the tree is walked in. The callback returns false for a leaf that was already collected.
std::set<u32> FindLeaves(const ZoneTree &tree, const Vector3 &point)
{
    std::set<u32> leaves;
    QueryZoneTree(tree, point, [&](u32 leaf) { return leaves.insert(leaf).second; });
    return leaves;
}

class AmbientZones : public SoundFixture
{
protected:
    /// Constant waves, so that the output is the sum of the audible levels.
    static NameHash AddAmbience(const char *name, f32 level)
    {
        return AddStream(name, MakeConstant(level, 4800), true);
    }

    /// Makes a zone along x: full volume within 5, silent beyond 15.
    static AmbientZone MakeZone(u32 id, NameHash sample, f32 x, i32 priority = 0)
    {
        // The inner radius keeps its default of 5, so the weight falls by a tenth per unit from
        // there to 15: at a distance of 10 the zone has half its level.
        return {.mId = id,
                .mSample = sample,
                .mPriority = priority,
                .mShape = AmbientShape::Sphere,
                .mCentre = {x, 0, 0},
                .mOuterRadius = 15};
    }

    static void AddZones(const DefaultAmbience &fallback, const std::vector<AmbientZone> &zones)
    {
        // Goes through the chunk writer and the loader, so each test that uses this also checks
        // that the two agree on the format.
        ChunkFileWriter file;
        WriteAmbientZoneChunk(file, fallback, zones);
        Load(file);
    }

    /// Runs long enough for one zone to fade out and another to fade in after it.
    f32 HearAt(f32 x)
    {
        // A full fade takes three seconds, or 300 frames, so two in a row need 600 and 650 leaves
        // some to spare. With fewer frames the tests would measure a level still on its way.
        SetListenerTransform({x, 0, 0}, {}, 0);
        return HearAfter(650);
    }
};

class ReverbZones : public SoundFixture
{
protected:
    // The decay times 2 and 6 differ so that the decay alone tells which preset is heard, or how
    // far a change between them has come.
    static constexpr NamedReverbPreset kPresets[] = {{"Hall", {.mRoom = 0, .mDecayTime = 2, .mReverb = 0}},
                                                     {"Cave", {.mRoom = 0, .mDecayTime = 6, .mReverb = 0}}};
    static constexpr NameHash kHall = HashName("Hall"), kCave = HashName("Cave");

    void SetUp() override
    {
        // This override hides the fixture's own SetUp, which therefore has to be called by name,
        // before anything is loaded.
        SoundFixture::SetUp();
        ChunkFileWriter file;
        WriteReverbPresetChunk(file, kPresets);
        Load(file);
    }

    static void AddZones(Span<const ReverbZoneData> zones)
    {
        ChunkFileWriter file;
        WriteReverbZoneChunk(file, zones);
        Load(file);
    }

    // Runs the frames first and then samples the reverb once. The volume of the same moment is
    // left in mVolume, so read that only after this call.
    f32 GetDecayAfter(u32 frames)
    {
        RunFrames(frames);
        ReverbPreset preset;
        GetCurrentReverb(preset, mVolume);
        return preset.mDecayTime;
    }

    f32 mVolume = 0;
};
}

// Boxes have their centres 100 from the origin and reach at most 8 to each side, so a point at x =
// 500 is outside them. The counts 0 to 3 cover the empty tree and the smallest ones, where a node
// may lack children.
TEST(ZoneTree, FindsEveryBoxAroundAPointAndFewOthers)
{
    RandomState random;
    for (const u32 count : {0, 1, 2, 3, 500})
    {
        std::vector<Bounds> boxes;
        while (boxes.size() < count)
        {
            boxes.push_back(MakeCube(RandomUnitVector(random) * 100, RandomFloatInRange(random, 0, 8)));
        }
        MemoryStream written;
        WriteZoneTree(written, {boxes.data(), count});
        MemoryStream stream(written.GetData());
        ZoneTree tree;
        tree.Read(stream, count);
        ASSERT_FALSE(stream.HasFailed());
        EXPECT_TRUE(FindLeaves(tree, {500, 0, 0}).empty());

        size_t found = 0;
        for (u32 leaf = 0; leaf < count; ++leaf)
        {
            const Bounds &box = boxes[leaf];
            // Two opposite corners are asked for, so a box must include its own limits on both
            // sides of each axis, even if the stored nodes are coarser than the box.
            const std::set<u32> leaves = FindLeaves(tree, {box.x.mMin, box.y.mMax, box.z.mMin});
            EXPECT_TRUE(leaves.contains(leaf) && FindLeaves(tree, {box.x.mMax, box.y.mMin, box.z.mMax}).contains(leaf));
            found += leaves.size();
        }
        // Each box finds at least itself. The bound allows two strangers per query on average,
        // 1500 hits for 500 boxes, so a tree that simply returned many leaves would fail.
        EXPECT_LE(found, 3 * count);
    }
}

TEST(ZoneTree, ReadsStoredNodesAndRefusesThoseThatFormNoTree)
{
    // Builds a stream of bounds and nodes for three leaves in which only the left link and one
    // flags byte vary, so that each refusal below comes from those two values.
    const auto read = [](u8 left, u8 flags, ZoneTree &outTree)
    {
        // The left child ends at x = -64, the right one begins at 0.
        const u8 nodes[] = {64, 0, 0, 96, 0, 0, left, 0, 1, 0, flags, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0xC0};
        MemoryStream written;
        WriteBounds(written, MakeCube({}, 128));
        WriteStreamBytes(written, sizeof(nodes), nodes);
        MemoryStream stream(written.GetData());
        outTree.Read(stream, 3);
        return !stream.HasFailed();
    };
    ZoneTree tree;
    ASSERT_TRUE(read(1, 0x48, tree));
    // The limits at -64 and 0 belong to the children, while -30 lies in the gap between them and
    // finds nothing.
    EXPECT_EQ(FindLeaves(tree, {-64, 0, 0}), std::set<u32>{1});
    EXPECT_EQ(FindLeaves(tree, {-30, 0, 0}), std::set<u32>{});
    EXPECT_EQ(FindLeaves(tree, {0, 0, 0}), (std::set<u32>{0, 2}));

    EXPECT_FALSE(read(3, 0x48, tree)) << "no such leaf";
    EXPECT_FALSE(read(2, 0x08, tree)) << "no such node";
    EXPECT_FALSE(read(0, 0x08, tree)) << "a circle";
    // The tree that was read successfully held leaves 0 and 2 at this point. Finding none now
    // shows that a refused read leaves the tree empty instead of keeping the old nodes.
    EXPECT_TRUE(FindLeaves(tree, {}).empty());
}

// Weights of the separate axes multiply. For the box at (5, 0, -1), x gives (9 - 5) / (9 - 1) =
// 0.5 and z gives (-1 + 4) / (0 + 4) = 0.75, together 0.375. The cylinder's heights are full
// heights: at y = -2 the weight is (3 - 2) / (3 - 1) = 0.5, and another 0.5 for the radius makes
// 0.25.
TEST(ZoneRegions, WeightFallsFromTheInnerToTheOuterRegion)
{
    const AmbientZone box = {.mInnerBox = {{-1, 1}, {-1, 1}, {0, 1}}, .mOuterBox = {{-9, 9}, {-2, 2}, {-4, 2}}};
    const AmbientZone sphere = {.mShape = AmbientShape::Sphere, .mCentre = {1, 0, 0}};
    const AmbientZone cylinder = {.mShape = AmbientShape::Cylinder, .mInnerHeight = 2, .mOuterHeight = 6};
    AmbientZone tiltedBox = box, tiltedCylinder = cylinder, hollow = sphere;
    tiltedBox.mRotation = tiltedCylinder.mRotation = kTilted;
    // The zone keeps a pointer to this set, so it has to outlive the checks below.
    VolumeShapeSet core;
    core.AddShape(new VolumeSphere({}, 2));
    hollow.mShapes = &core;
    hollow.mFlags |= kAmbientZoneHasShapes | kAmbientZoneShapesInverted;

    // Scales (1, 1, 0) to unit length, so a tilted point lies 5 or 12.5 along the turned x axis
    // and should weigh the same as the untilted one.
    const f32 diagonal = std::sqrt(0.5f);
    const struct
    {
        // A reference, so the zones must be complete before the table is used and must outlive it.
        const AmbientZone &mZone;
        Vector3 mPoint;
        f32 mWeight;
        bool mIsInside = true;
    } cases[] = {{box, {1, 0, 0}, 1},
                 {box, {5, 0, -1}, 0.5f * 0.75f},
                 {box, {0, 2.1f, 0}, 0, false},
                 {tiltedBox, Vector3{5, 5, 0} * diagonal, 0.5f},
                 {tiltedBox, Vector3{5, -5, 0} * diagonal, 0, false},
                 {sphere, {13.5f, 0, 0}, 0.5f},
                 {sphere, {21, 0, 0}, 0},
                 {cylinder, {0, -2, 12.5f}, 0.25f},
                 {cylinder, {0, 3.01f, 0}, 0, false},
                 {tiltedCylinder, Vector3{12.5f, 12.5f, 0} * diagonal, 0.5f},
                 {hollow, {3, 0, 0}, 1},
                 {hollow, {1, 0, 0}, 1, false}};
    for (const auto &test : cases)
    {
        // The pointer difference is the row number, which names the failing case. It works because
        // test is a reference into the array and not a copy. The last two rows show that the
        // shapes decide containment but leave the weight at 1.
        EXPECT_NEAR(GetAmbientZoneWeight(test.mZone, test.mPoint), test.mWeight, 1e-5f) << &test - cases;
        EXPECT_EQ(SoundZoneContainsPoint(test.mZone, test.mPoint), test.mIsInside) << &test - cases;
    }
}

// The offset (1, 4, 0) fits the box but is about 4.12 long and so leaves the sphere. Orienting the
// region lays its height along mAxis: 3 along x is then within 4, while 3 along y exceeds the half
// width of 1. With mSphereOnly the box no longer counts.
TEST(ZoneRegions, RegionIsABoxWithinASphere)
{
    const Vector3 centre = {10, 0, 0};
    ZoneRegion region = {.mHalfWidth = 1, .mHalfHeight = 4, .mAxis = {1, 0, 0}};
    EXPECT_TRUE(PointInRegion({10, 4, 0}, centre, region));
    EXPECT_FALSE(PointInRegion({11, 4, 0}, centre, region));
    EXPECT_FALSE(PointInRegion({13, 0, 0}, centre, region));
    region.mOriented = true;
    EXPECT_TRUE(PointInRegion({13, 0, 0}, centre, region));
    EXPECT_FALSE(PointInRegion({10, 3, 0}, centre, region));
    region.mSphereOnly = true;
    EXPECT_TRUE(PointInRegion({10, 3, 0}, centre, region));
}

TEST_F(AmbientZones, HigherOnesTakeTheirShareAndTheDefaultFillsTheRest)
{
    const NameHash low = AddAmbience("low", 0.2f), high = AddAmbience("high", 0.6f);
    AddZones({AddAmbience("default", 0.1f), 0.5f},
             {MakeZone(1, low, 0), MakeZone(2, high, 12, 5), MakeZone(3, low, 100), MakeZone(4, high, 100, 5)});
    // The default plays at 0.1 * 0.5 = 0.05. At x = 2 the higher zone is 10 away and takes half,
    // 0.3; the lower one is at full weight but gets only the remaining half, 0.1, which makes 0.4
    // and leaves nothing for the default. At 100 both zones are at full weight and the higher
    // takes everything.
    EXPECT_NEAR(HearAt(-50), 0.05f, kExact);
    EXPECT_NEAR(HearAt(-10), (0.2f + 0.05f) / 2, kExact);
    EXPECT_NEAR(HearAt(-4), 0.2f, kExact);
    EXPECT_NEAR(HearAt(2), (0.2f + 0.6f) / 2, kExact);
    EXPECT_NEAR(HearAt(10), 0.6f, kExact);
    EXPECT_NEAR(HearAt(100), 0.6f, kExact);
    EXPECT_EQ(GetVoiceCount(), 1u);

    // After one second the high sound has dropped from 1 to 0.67, while the default has risen to
    // 0.33 of its target 0.5, or 0.66 of its final level. The sum is about 0.402 + 0.033 = 0.435.
    SetListenerTransform({-50, 0, 0}, {}, 0);
    EXPECT_NEAR(HearAfter(100), 0.6f * 0.67f + 0.05f * 0.66f, 0.005f) << "a third in a second";
}

TEST_F(AmbientZones, OfOneSampleAreOneUnbrokenSound)
{
    const NameHash wind = AddAmbience("wind", 0.5f);
    AddZones({}, {MakeZone(1, wind, 0), MakeZone(2, wind, 10), MakeZone(3, wind, 20)});
    HearAt(0);
    // Full-volume ranges meet at 5 and 15, so some zone is at full weight at each step and the
    // level must not move. Steps of 0.25 are exact in binary, so x really reaches 20.
    for (f32 x = 0; x <= 20; x += 0.25f)
    {
        SetListenerTransform({x, 0, 0}, {}, 0);
        ASSERT_NEAR(HearAfter(5), 0.5f, kExact) << x;
        ASSERT_EQ(GetVoiceCount(), 1u);
    }
}

TEST_F(AmbientZones, MessageSwitchesOneAndACheckpointBringsItBack)
{
    AddZones({}, {MakeZone(7, AddAmbience("wind", 0.5f), 0)});
    ChunkFileWriter saved;
    // The state is taken while the zone is still on; saved later, it would bring back the silence.
    WriteAmbientZoneState(saved);
    HearAt(0);

    // Names the enabled flag, the zero that clears it and the id of the zone.
    SoundZonePayload payload = {kAmbientZoneEnabled, 0, 7};
    HandleEngineSystemMessage({.mId = MessageId::SetSoundZone, .mPayloadSize = sizeof(payload), .mPayload = &payload});
    EXPECT_EQ(HearAt(0), 0);
    EXPECT_EQ(GetVoiceCount(), 0u);

    MemoryStream stream(saved.Finish());
    ASSERT_TRUE(CheckStreamHeader(stream) && DispatchStateChunk(stream));
    EXPECT_NEAR(HearAt(0), 0.5f, kExact);

    // A state that counts two zones does not fit the single one loaded. It must be refused before
    // it changes the flags of the existing zone.
    const u32 ofTwoZones[] = {2, 0, 0};
    MemoryStream other(Span<const u8>(reinterpret_cast<const u8 *>(ofTwoZones), sizeof(ofTwoZones)));
    EXPECT_FALSE(ReadAmbientZoneState({}, other));
    EXPECT_EQ(FindAmbientZone(7)->mFlags, kAmbientZoneEnabled);
}

TEST_F(AmbientZones, FollowTheirCategoryAndYieldToMusic)
{
    const CategoryData categories[] = {{kAmbientCategoryName, "", {.mVolume = 0.5f}}};
    AddMixer({.mCategories = categories});
    AddZones({.mSample = AddAmbience("wind", 0.5f), .mYieldsToMusic = true}, {});
    // Sample level 0.5 times category volume 0.5.
    EXPECT_NEAR(HearAt(0), 0.25f, kExact);
    gIsMusicPlaying = [] { return true; };
    EXPECT_EQ(HearAt(0), 0);
    // The hook is global and would silence such ambience in later tests. EXPECT does not leave the
    // function, so this line is reached even after a failure.
    gIsMusicPlaying = nullptr;
}

TEST_F(AmbientZones, OldFilesNameTheirSamplesInWords)
{
    AddAmbience("wind", 0.5f);
    MemoryStream old;
    // The order of these writes is the old layout: the default's values first, then the single
    // zone announced by mMore.
    WriteStreamF32(old, 1);
    WriteStreamString(old, "");
    WriteVector2(old, {});
    WriteBounds(old, MakeCube({}, 1));
    WriteBounds(old, MakeCube({}, 3));
    WriteStreamString(old, "wind");
    WriteStreamString(old, "of the editor");
    WriteBounds(old, MakeCube({}, 3));
    MemoryStream stream(old.GetData()), second(old.GetData());
    ASSERT_TRUE(ReadAmbientZoneChunk({.mVersion = 0, .mMore = {1}}, stream));
    // Nothing may be left over, so the reader has to step past the second string and the last box
    // as well.
    EXPECT_EQ(stream.GetReadableBytes(), 0u);
    EXPECT_TRUE(ReadAmbientZoneChunk({.mVersion = 0, .mMore = {1}}, second)) << "the first zones stay";
    // x = 2 is midway between the inner face at 1 and the outer one at 3, so half of 0.5 is heard.
    EXPECT_NEAR(HearAt(2), 0.25f, kExact);
}

TEST(ReverbLevels, BlendLogarithmicallyAndThroughZero)
{
    // The numbers fit a blend of sign(x) * log(1 + |x|), cut towards zero. From -10000 to 0,
    // halfway gives sqrt(10001) - 1 = 99; from 1000 to -1000, a quarter gives sqrt(1001) - 1 =
    // 30.6, hence 30.
    EXPECT_EQ(BlendLevels(-10000, 0, 0.5f), -99);
    EXPECT_EQ(BlendLevels(0, -10000, 0.25f), -9);
    EXPECT_EQ(BlendLevels(-1000, 1000, 0.5f), 0);
    EXPECT_EQ(BlendLevels(1000, -1000, 0.25f), 30);
    EXPECT_EQ(BlendLevels(1000, -1000, 0.75f), -30);
    // Equal ends must not drift through rounding, and the extreme integers must not overflow on
    // the way.
    EXPECT_EQ(BlendLevels(-700, -700, 0.3f), -700);
    EXPECT_EQ(BlendLevels(INT32_MIN, INT32_MAX, 1), INT32_MAX);
    // -5000 is the plain midpoint of -10000 and 0, so mReverb is not blended with BlendLevels,
    // which gives -99 for that pair.
    EXPECT_EQ(BlendReverbPresets({}, {.mReverb = 0}, 0.5f).mReverb, -5000);
}

TEST_F(ReverbZones, ChangeTakesTwoSecondsAndTurnsBackFromWhereItStands)
{
    SetReverb(kHall, 1);
    EXPECT_EQ(GetDecayAfter(201), 2);
    SetReverb(kCave, 1);
    // 50 of 200 frames is a quarter of the way from 2 to 6. Turning back takes as long as the way
    // there, so 25 frames later half of the gained 1 is gone, which gives 2.5.
    EXPECT_NEAR(GetDecayAfter(50), 3, 0.01f);
    SetReverb(kHall, 1);
    EXPECT_NEAR(GetDecayAfter(25), 2.5f, 0.01f);
    // An unknown name leads to the default preset with decay 1 and to volume 0, whatever volume is
    // passed. Halfway there, the decay is 1.75 and the volume 0.5.
    SetReverb(HashName("unknown"), 1);
    EXPECT_NEAR(GetDecayAfter(100), (2.5f + 1) / 2, 0.01f);
    EXPECT_NEAR(mVolume, 0.5f, 0.01f);
}

TEST_F(ReverbZones, SmallestBoxWinsAndTheFirstZoneMayBeEverywhere)
{
    const ZoneShape hall[] = {{MakeCube({}, 10)}, {MakeCube({50, 0, 0}, 1)}};
    const ZoneShape cave[] = {{{{-8, 8}, {-1, 1}, {-1, 1}}, kTilted}};
    ReverbZoneData zones[] = {{{1, kHall}, hall}, {{2, kCave, 0.5f}, cave}};
    AddZones(zones);
    // (5, 5, 0) lies 7.07 along the tilted box, within its 8, and also inside the hall's larger
    // box. (5, -5, 0) lies the same distance across it, far beyond 1.
    EXPECT_EQ(ReverbZoneAt({5, 5, 0})->mId, 2u);
    EXPECT_EQ(ReverbZoneAt({5, -5, 0})->mId, 1u);
    // Two boxes of one zone are the same room even when they are apart, but two points outside the
    // zones share none.
    EXPECT_TRUE(gOcclusionRules.mAreInSameRoom({10, 10, 10}, {50, 0, 0}));
    EXPECT_FALSE(gOcclusionRules.mAreInSameRoom({10, 10, 10}, {}));
    EXPECT_FALSE(gOcclusionRules.mAreInSameRoom({30, 0, 0}, {31, 0, 0}));

    EXPECT_EQ(GetDecayAfter(205), 6);
    EXPECT_EQ(mVolume, 0.5f);
    // Outside the boxes the last reverb stays. Once the first zone is marked as the default and
    // loaded again, it applies here too.
    SetListenerTransform({30, 0, 0}, {}, 0);
    EXPECT_EQ(GetDecayAfter(205), 6);
    zones[0].mZone.mIsDefault = true;
    AddZones(zones);
    EXPECT_EQ(GetDecayAfter(205), 2);
    UnloadLevelAudio();
    EXPECT_EQ(ReverbZoneAt({}), nullptr);
}
}
