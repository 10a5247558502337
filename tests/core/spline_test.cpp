/*
 * Tests splines, curves and rotation blending, which build on each other: a curve gives a speed or
 * a fraction over time, a timed path turns that into a place on a spline, and rotations are
 * blended along the way. Expected values come from shapes that can be worked out by hand, such as
 * lines, a parabola and turns about the up axis. Stored forms are read back from memory streams,
 * also when cut short. Changing flags or keys directly leaves lengths or samples stale, so tests
 * rebuild them before using them.
 */
#include "core/maths/curve.h"
#include "core/maths/orientation_blend.h"
#include "core/maths/timed_path.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"

#include <gtest/gtest.h>

#include <initializer_list>

namespace Kovra
{
static void ExpectNear(const Vector3 &a, const Vector3 &b, f32 tolerance = 1e-4f)
{
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

// Five points give four segments of different lengths, so distance along the path and segment
// number can't be mixed up unnoticed.
static constexpr Vector3 kPoints[] = {{0, 0, 0}, {4, 0, 0}, {4, 1, 3}, {4, 1, 8}, {9, 0, 9}};

// Whichever pieces are straight, the path has no gaps, runs through its points, and advances evenly with distance.
TEST(Spline, PathIsUnbrokenForEveryMixOfPieces)
{
    // Bit i makes segment i straight: 5 is binary 0101, so segments 0 and 2 are lines and 1 and 3
    // are curves.
    for (u32 straight = 0; straight < 16; ++straight)
    {
        Spline spline;
        ASSERT_TRUE(SetSplinePoints(spline, kPoints));
        for (u32 i = 0; i < 4; ++i)
        {
            spline.mFlags[i] = straight >> i & 1 ? Spline::Straight : 0;
        }
        // The lengths depend on which segments are straight, so they must be rebuilt after the
        // flags change.
        ASSERT_TRUE(RebuildSplineLengths(spline));

        for (u32 i = 0; i < 5; ++i)
        {
            // mLengths[i] is the distance from the start of the path to point i.
            ExpectNear(GetSplinePoint(spline, spline.mLengths[i]), kPoints[i]);
        }
        for (u32 segment = 0; segment < 4; ++segment)
        {
            // The tangent is the slope of the points, and where a curve meets a line it has the line's direction.
            const Vector3 slope =
                EvaluateSplinePoint(spline, segment, 0.51f) - EvaluateSplinePoint(spline, segment, 0.49f);
            // The two points lie 0.02 apart in the segment's parameter, and dividing by 0.02 is
            // multiplying by 50.
            ExpectNear(EvaluateSplineTangent(spline, segment, 0.5f), slope * 50, 0.01f);
            if (segment > 0 && (straight >> segment & 1) != (straight >> (segment - 1) & 1))
            {
                // Only the directions must agree at the joint, as the tangents may differ in
                // length.
                ExpectNear(Normalised(EvaluateSplineTangent(spline, segment - 1, 1)),
                           Normalised(EvaluateSplineTangent(spline, segment, 0)));
            }
        }
        const f32 step = spline.GetLength() / 1000;
        for (u32 i = 0; i < 1000; ++i)
        {
            const f32 distance = f32(i) * step;
            // A gap would show as one long jump. The factor 2.5 leaves room for speed that varies
            // a little within a curve.
            EXPECT_LT(Length3(GetSplinePoint(spline, distance + step) - GetSplinePoint(spline, distance)), step * 2.5f);
        }
        // Distances beyond either end stop at the end point.
        ExpectNear(GetSplinePoint(spline, 1e9f), kPoints[4]);
        ExpectNear(GetSplinePoint(spline, -1), kPoints[0]);
    }
}

TEST(Spline, PointsComeAndGo)
{
    Spline spline;
    ASSERT_TRUE(SetSplinePoints(spline, kPoints));
    EXPECT_FALSE(InsertSplinePoint(spline, 0, {1, 1, 1})); // full
    // Inserting doesn't grow the arrays. Five points take seven entries in mPoints, so 8 and 6
    // leave room for exactly one more point and its flag.
    ASSERT_TRUE(spline.mPoints.ReserveArray(8) && spline.mFlags.ReserveArray(6));
    // Index 6 would leave a hole behind the five points.
    EXPECT_FALSE(InsertSplinePoint(spline, 6, {1, 1, 1}));
    EXPECT_TRUE(InsertSplinePoint(spline, 0, {-3, 0, 0}));
    ExpectNear(GetSplinePoint(spline, 0), {-3, 0, 0});
    EXPECT_EQ(spline.GetSegmentCount(), 5u);
    // Removal refuses to take the last point, which ends the loop.
    while (RemoveSplinePoint(spline, 0))
    {
    }
    ExpectNear(GetSplinePoint(spline, 1), kPoints[4]); // one is left
    // Setting no points reports failure and leaves an empty spline, which can still be asked for a
    // point.
    EXPECT_FALSE(SetSplinePoints(spline, {}));
    ExpectNear(GetSplinePoint(spline, 1), {});
}

TEST(Spline, StoredFormsReadBack)
{
    Spline spline;
    ASSERT_TRUE(SetSplinePoints(spline, kPoints));
    spline.mFlags[1] = Spline::Straight;
    ASSERT_TRUE(RebuildSplineLengths(spline) && spline.mRotations.ReserveArray(5));
    for (u32 i = 0; i < 5; ++i)
    {
        spline.mRotations.AppendToArray(QuaternionFromAxisAngle(kWorldUp, f32(i)));
    }

    MemoryStream blocks;
    WriteSplineWithRotations(spline, blocks);
    // The second form is put together by hand. Its count is 7 entries for the points, from which
    // the five lengths, flags and rotations follow.
    MemoryStream bare;
    for (const u32 word : {0u, 0u, 7u})
    {
        WriteStreamU32(bare, word);
    }
    WriteStreamBytes(bare, 7 * 12, spline.mPoints.GetData());
    WriteStreamBytes(bare, 5 * 4, spline.mLengths.GetData());
    WriteStreamBytes(bare, 5, spline.mFlags.GetData());
    WriteStreamF32(bare, spline.mInverseLength);
    WriteStreamBytes(bare, 5 * 16, spline.mRotations.GetData());

    Vector3 point, expected;
    Quaternion rotation, expectedRotation;
    GetSplinePlacement(spline, 6, expected, expectedRotation);
    for (MemoryStream *written : {&blocks, &bare})
    {
        MemoryStream stream(written->GetData());
        Spline read;
        ReadSplineWithRotations(read, stream);
        EXPECT_FALSE(stream.HasFailed());
        // Nothing may be left over, or whatever stands next in a stream would be read from the
        // wrong place.
        EXPECT_EQ(stream.GetBytesLeft(), 0u);
        GetSplinePlacement(read, 6, point, rotation);
        // A tolerance of 0, as storing must not change a bit of the result.
        ExpectNear(point, expected, 0);
        EXPECT_TRUE(QuaternionsNearlyEqual(rotation, expectedRotation, 1e-6f));
        EXPECT_EQ(read.mInverseLength, spline.mInverseLength);

        // Queries must be safe on data that is cut off anywhere.
        for (u32 size = 0; size < written->GetData().mCount; ++size)
        {
            MemoryStream cut(written->GetData().mData, size);
            Spline part;
            ReadSplineWithRotations(part, cut);
            EXPECT_TRUE(cut.HasFailed());
            // The result doesn't matter here; the query only has to return with a spline that was
            // partly read.
            GetSplinePlacement(part, 6, point, rotation);
        }
    }
}

TEST(Spline, TimedPathRunsOverItsEnd)
{
    Spline spline;
    const Vector3 points[] = {{0, 0, 0}, {0, 0, 6}};
    ASSERT_TRUE(SetSplinePoints(spline, points));
    FloatCurve speed;
    InitCurveFromPoints(speed, 16, 0.0f, 6.0f, 0, 1); // up to 6 m/s within 2 s: 6 m
    // The speed is 3t, so the distance is 1.5t²: after 1 s 1.5 m of 6 m, a fraction of 0.25, and
    // after 2 s all 6 m.
    const TimedPath path{&spline, &speed, 0, 2, 0};
    EXPECT_NEAR(PathFractionAtTime(path, 1), 0.25f, 1e-4f);
    EXPECT_NEAR(PathFractionAtTime(path, 2), 1, 1e-4f);
    Vector3 tangent;
    EXPECT_EQ(SplineTangentAtTime(path, 1, tangent), 0);
    // The return value is the time that runs past the end, 2.5 - 2, which a caller can carry over.
    // The tangent is still given there.
    EXPECT_EQ(SplineTangentAtTime(path, 2.5f, tangent), 0.5f);
    ExpectNear(Normalised(tangent), {0, 0, 1});

    EXPECT_EQ(PathRawFractionAtTime(path, 1), PathFractionAtTime(path, 1));
    FloatCurve fraction;
    InitCurveFromPoints(fraction, 16, 0.0f, 1.0f, 0, 1);
    // The flag picks the second duration: 1 / 4 is 0.25, where the first would give 1 / 2.
    const TimedPath other{&spline, &fraction, TimedPath::OtherDuration, 2, 4};
    EXPECT_NEAR(PathRawFractionAtTime(other, 1), 0.25f, 1e-4f);
    // The raw form divides the time by the second duration without asking the curve, and stops at
    // 1.
    const TimedPath still{&spline, &speed, TimedPath::RawOtherDuration, 0, 4};
    EXPECT_EQ(PathRawFractionAtTime(still, 1), 0.25f);
    EXPECT_EQ(PathRawFractionAtTime(still, 9), 1);
}

TEST(Curve, KeysAndSamples)
{
    FloatCurve curve;
    // The later key goes in first, so the insertion has to sort by time.
    InsertCurveKey(curve, 10.0f, 1);
    InsertCurveKey(curve, 0.0f, 0);
    EXPECT_EQ(EvaluateCurve(curve, 0.5f), 5);
    // Ahead of the first key the line is carried on, down to -10, while behind the last key the
    // value is held.
    EXPECT_EQ(EvaluateCurve(curve, -1), -10);
    EXPECT_EQ(EvaluateCurve(curve, 3), 10);
    curve.mClampFlags = FloatCurve::ClampAbove;
    curve.mUpperBound = 4;
    EXPECT_EQ(EvaluateCurve(curve, 0.5f), 4);
    EXPECT_EQ(InsertCurveKey(curve, 7.0f, 0), &curve.mKeys[1]); // after the one of the same time

    // Through four keys of a parabola the middle piece is the parabola.
    Vector3Track track;
    for (const f32 x : {2.0f, 0.0f, 3.0f, 1.0f})
    {
        InsertCurveKey(track, {x, x * x, 1}, x);
    }
    // A straight line between the keys 1 and 4 would give 2.5 instead of 2.25.
    ExpectNear(EvaluateCurve(track, 1.5f), {1.5f, 2.25f, 1});

    InitCurveFromPoints(curve, 3, 0.0f, 10.0f, 0, 2);
    EXPECT_EQ(curve.mSamples[1], 5);
    // 7.5 lies above the earlier bound of 4, so setting a curve up anew also drops its clamping.
    EXPECT_EQ(EvaluateSampledCurve(curve, 1.5f), 7.5f);
    for (const f32 x : {0.5f, 1.0f, 1.7f, 2.0f})
    {
        // The curve is 5x, so its integral is 2.5x²: 10 at the end of the range.
        EXPECT_NEAR(IntegrateCurve(curve, x), 2.5f * x * x, 1e-5f); // also for a range of another length than 1
    }
    const FloatCurve empty;
    EXPECT_EQ(EvaluateCurve(empty, 1), 0);
    EXPECT_EQ(IntegrateCurve(empty, 1), 0);
    curve.mRangeEnd = curve.mRangeStart;
    EvaluateSampledCurve(curve, 0); // 0 / 0 must not become an index
}

// Returns the stored size in words of 4 bytes, which shows how many samples were written.
template <class Value>
static u32 CountWords(const Curve<Value> &curve, bool integral)
{
    MemoryStream stream;
    WriteCurve(curve, stream, true, integral);
    return stream.GetData().mCount / 4;
}

TEST(Curve, StoredFormsReadBack)
{
    Vector4Track curve, read;
    InitCurveFromPoints(curve, 16, {1, 2, 3, 4}, {5, 6, 7, 8}, 0, 1);
    // Three words of header, then two samples of four floats. Asking for the integral keeps all 16
    // samples.
    EXPECT_EQ(CountWords(curve, false), 3 + 2 * 4u); // a line is its ends
    EXPECT_EQ(CountWords(curve, true), 3 + 16 * 4u);
    // A key off the line stops the shortening to two ends. The samples follow the keys only after
    // resampling.
    InsertCurveKey(curve, {9, 9, 9, 9}, 0.5f);
    ResampleCurve(curve);

    MemoryStream written;
    WriteCurve(curve, written, true, false);
    MemoryStream stream(written.GetData());
    InsertCurveKey(read, {}, 0);
    ReadCurve(read, stream);
    EXPECT_FALSE(stream.HasFailed());
    // Only samples are stored, so reading must also clear the key that the curve had before.
    EXPECT_TRUE(read.mKeys.IsEmpty());
    ASSERT_EQ(read.mSamples.GetCount(), 16u);
    EXPECT_EQ(read.mSamples[7], curve.mSamples[7]);

    FloatCurve constant;
    InitCurveFromPoints(constant, 16, 2.0f, 2.0f, 0, 1);
    // A constant needs a single sample.
    EXPECT_EQ(CountWords(constant, false), 3 + 1u);

    // Older forms: keys of 8 bytes stand before the samples.
    const u32 one = __builtin_bit_cast(u32, 1.0f);
    // Each row ends with a sample count of 1 and the sample itself, so a reader that skips the
    // wrong number of words gets another value. In the first row the count 2 is followed by four
    // words of keys.
    const std::initializer_list<u32> kOld[] = {{2, 0, 0, 0, 0, 1, one},
                                               {10000, 1, 0, 0, 1, one},
                                               {10001, 3, 0, 0, 0, 0, 0, 0, 9, 9, 9, 1, one},
                                               {10002, 5, 1, one}};
    for (const auto &words : kOld)
    {
        MemoryStream old(words.begin(), u32(words.size() * 4));
        FloatCurve value;
        ReadCurve(value, old);
        EXPECT_FALSE(old.HasFailed());
        EXPECT_EQ(old.GetBytesLeft(), 0u);
        EXPECT_EQ(EvaluateCurve(value, 0.5f), 1);
    }
    // Claims 2^30 samples with none behind them. At 16 bytes each the size wraps to 0 in 32 bits,
    // so the count can't be checked by such a product.
    const u32 huge[] = {10003, 1, 0x40000000};
    MemoryStream lie(huge, sizeof(huge));
    ReadCurve(read, lie);
    EXPECT_TRUE(lie.HasFailed());
}

TEST(Curve, CopyIsIndependent)
{
    FloatCurve source, copy;
    InitCurveFromPoints(source, 4, 0.0f, 1.0f, 0, 2);
    source.mClampFlags = 0xff;
    InsertCurveKey(copy, 5.0f, 5);
    CopyCurve(copy, source);
    // Of the flags only the two lowest bits are taken over.
    EXPECT_EQ(copy.mClampFlags, 3u);
    EXPECT_EQ(copy.mKeys.GetCount(), 4u);
    // Changing the copy must not reach the source, so both need storage of their own.
    copy.mKeys[0].mValue = 100;
    copy.mSamples[3] = 100;
    EXPECT_NE(source.mKeys[0].mValue, 100);
    EXPECT_EQ(source.mSamples[3], 1);
    source.mKeys.ClearBuffer();
    CopyCurve(copy, source);
    EXPECT_TRUE(copy.mKeys.IsEmpty());
    // A source without keys empties the keys of the copy as well, and the value then comes from
    // the samples: halfway through the range 0 to 2.
    EXPECT_EQ(EvaluateCurve(copy, 1), 0.5f);
}

TEST(OrientationBlend, EasingsAndTheirInverse)
{
    // The values at the middle, in the order of the Easing kinds; 0.25 and 0.75 tell a slow start
    // from a slow end.
    const f32 half[] = {0.5f, 0.25f, 0.75f, 0.5f, 0.5f};
    for (u32 kind = 0; kind < 5; ++kind)
    {
        EXPECT_EQ(EvaluateEasing(0.5f, Easing(kind)), half[kind]);
        for (f32 x = 0; x <= 1; x += 0.125f)
        {
            EXPECT_NEAR(InvertEasing(EvaluateEasing(x, Easing(kind)), Easing(kind)), x, 1e-3f);
        }
    }
    // 1 - 0.75² = 0.4375.
    EXPECT_EQ(EaseFactor(0.25f, 1, Easing::SlowEnd), 0.4375f);
    // A duration of 0 counts as finished and isn't divided by.
    EXPECT_EQ(EaseFactor(1, 0, Easing::Linear), 1);
}

static const Quaternion kQuarter = QuaternionFromAxisAngle(kWorldUp, kPi / 2);

TEST(OrientationBlend, BlendEndsOnItsTarget)
{
    QuaternionBlend blend;
    // A duration of 0 jumps to the target at once.
    blend.SetTarget(kQuarter, 0);
    EXPECT_TRUE(QuaternionsNearlyEqual(blend.GetCurrent(), kQuarter, 1e-6f));
    blend.SetTarget({}, 1);
    const Quaternion eighth = QuaternionFromAxisAngle(kWorldUp, kPi / 4);
    EXPECT_TRUE(QuaternionsNearlyEqual(blend.Advance(0.5f), eighth, 1e-6f));
    // 0.5 + 0.6 overshoots the duration of 1, and the blend must then stand exactly on its target.
    EXPECT_EQ(blend.Advance(0.6f).w, 1);
}

TEST(OrientationBlend, DriverTurnsAtItsSpeed)
{
    RotationDriver driver;
    driver.mTarget = kQuarter;
    driver.mSpeed = kPi / 2;
    driver.mFlags |= RotationDriver::Started | RotationDriver::LimitedSpeed;
    EXPECT_FALSE(AdvanceRotation(driver, 0.5f)); // not enabled
    driver.mFlags |= RotationDriver::Enabled;
    for (u32 i = 0; i < 8; ++i)
    {
        // Eight steps make 1 s, enough for 90 degrees at 90 degrees per second. The step that
        // arrives still reports true, and only the next one false.
        EXPECT_TRUE(AdvanceRotation(driver, 0.125f));
    }
    EXPECT_TRUE(QuaternionsNearlyEqual(driver.mOutput, kQuarter, 1e-6f));
    EXPECT_FALSE(AdvanceRotation(driver, 0.125f));
}

// An animation turns its root by 60 degrees, while the object must turn by 90 in the same second.
TEST(OrientationBlend, DriverLandsOnTheTargetWithAnAnimation)
{
    for (const u32 eased : {0u, u32(RotationDriver::Eased)})
    {
        for (const u32 path : {RotationDriver::CorrectRoot, RotationDriver::ShareOfRoot})
        {
            RotationDriver driver;
            driver.mStart = driver.mCurrent = QuaternionFromAxisAngle(kWorldUp, 1);
            driver.mTarget = kQuarter * driver.mStart;
            driver.mRootAtStart = QuaternionFromAxisAngle(kWorldUp, 0.5f);
            driver.mDuration = 1;
            driver.mFlags |= RotationDriver::Started | RotationDriver::Enabled | RotationDriver::Timed | path | eased;
            // The root starts at 0.5 and the object at 1, so the driver can't simply copy the
            // root's rotation. It has to add the missing 30 degrees along the way.
            const Quaternion end = QuaternionFromAxisAngle(kWorldUp, 0.5f + kPi / 3);
            for (u32 i = 1; i < 4; ++i)
            {
                const Quaternion root = SlerpQuaternion(driver.mRootAtStart, end, f32(i) / 4);
                EXPECT_TRUE(AdvanceRotationAlongPath(driver, 0.25f, root, end));
                EXPECT_FALSE(QuaternionsNearlyEqual(driver.mOutput, driver.mTarget, 1e-4f));
            }
            // With a duration, the step that uses up the time already reports false, after writing
            // the target to the output.
            EXPECT_FALSE(AdvanceRotationAlongPath(driver, 0.25f, end, end));
            EXPECT_TRUE(QuaternionsNearlyEqual(driver.mOutput, driver.mTarget, 1e-5f));
        }
    }
}

TEST(OrientationBlend, HistoryBlendsOnlyCloseSamples)
{
    const RotationHistory::Sample samples[] = {{{}, 0}, {kQuarter, 1}, {{}, 1.2f}};
    RotationHistory history{samples, 2};
    // Samples 0.2 apart are blended, so 1.1 lies halfway between them. The samples around 0.5 are
    // 1 apart, too far, and the later one is taken as it is.
    EXPECT_TRUE(
        QuaternionsNearlyEqual(GetRotationAtTime(history, 1.1f), QuaternionFromAxisAngle(kWorldUp, kPi / 4), 1e-5f));
    EXPECT_TRUE(QuaternionsNearlyEqual(GetRotationAtTime(history, 0.5f), kQuarter, 1e-6f));
    // Without a latest sample there is no history to look at, and the answer is no rotation.
    history.mLatest = RotationHistory::kNoRotation;
    EXPECT_EQ(GetRotationAtTime(history, 0.6f).w, 1);
}

TEST(Spline, TurnsOnTheSpotSegmentBySegment)
{
    constexpr Vector3 kSpot = {1, 2, 3};
    // With all points on one spot the path has no length, so distance can't tell the segments
    // apart.
    const Vector3 points[] = {kSpot, kSpot, kSpot};
    Spline spline;
    ASSERT_TRUE(SetSplinePoints(spline, points) && spline.mRotations.ReserveArray(3));
    for (const f32 angle : {0.0f, 1.0f, 1.5f})
    {
        spline.mRotations.AppendToArray(QuaternionFromAxisAngle(kWorldUp, angle));
    }
    // Each of the two segments takes half of the fraction: 0.75 is the middle of the second,
    // between the angles 1 and 1.5, and gives 1.25.
    constexpr f32 kTurns[][2] = {{0, 0}, {0.25f, 0.5f}, {0.5f, 1}, {0.75f, 1.25f}, {1, 1.5f}};
    for (const auto &[fraction, angle] : kTurns)
    {
        Vector3 point;
        Quaternion rotation;
        GetSplinePlacementAtFraction(spline, fraction, point, rotation);
        ExpectNear(point, kSpot, 1e-6f);
        EXPECT_TRUE(QuaternionsNearlyEqual(rotation, QuaternionFromAxisAngle(kWorldUp, angle), 1e-4f)) << fraction;
    }
}
}
