#include "core/maths/bounds.h"
#include "core/maths/quantize.h"
#include "core/maths/quaternion.h"
#include "core/maths/random.h"

#include <cmath>
#include <gtest/gtest.h>

namespace Kovra
{
static void ExpectNear(const Vector3 &a, const Vector3 &b, f32 tolerance = 1e-5f)
{
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

static Quaternion RandomTurn(RandomState &random)
{
    return QuaternionFromAxisAngle(RandomUnitVector(random), RandomFloatInRange(random, -kPi, kPi));
}

// All forms of a rotation turn a vector the same way, and products are in the order that the headers promise.
TEST(Maths, RotationsAgree)
{
    RandomState random;
    for (u32 i = 0; i < 1000; ++i)
    {
        const Quaternion q = RandomTurn(random), child = RandomTurn(random);
        const Vector3 v = RandomUnitVector(random), place = RandomUnitVector(random);
        const Vector3 turned = RotateVector3ByQuaternion(q, v);

        const Matrix3 matrix = MatrixFromQuaternion(q);
        ExpectNear(ToWorld(matrix, v), turned);
        ExpectNear(ToLocal(matrix, turned), v);
        ExpectNear(ToWorld(QuaternionToRows(q), v), turned);
        ExpectNear(ToLocal(QuaternionToRows(q), turned), v);
        EXPECT_TRUE(Matrix3x3NearlyEqual(StoreMatrix3Transposed(TransposeMatrix3ToRows(matrix)), matrix, 1e-9f));
        ExpectNear(Vector4{v.x, v.y, v.z, 1} * MakeTransform(matrix, place), turned + place);

        const Vector3 both = RotateVector3ByQuaternion(q, RotateVector3ByQuaternion(child, v));
        ExpectNear(RotateVector3ByQuaternion(q * child, v), both);
        ExpectNear(ToWorld(matrix * MatrixFromQuaternion(child), v), both);
        ExpectNear(Vector4{v.x, v.y, v.z, 0} * (AffineFromQuaternion(child, {}) * AffineFromQuaternion(q, place)),
                   both);

        EXPECT_TRUE(QuaternionsNearlyEqual(QuaternionFromMatrix3(matrix), q, 1e-5f));
        EXPECT_TRUE(Matrix3x3NearlyEqual(MatrixFromEulerAngles(QuaternionToEulerAngles(q)), matrix, 2e-3f));
        ExpectNear(RotateVector3ByQuaternion(QuaternionFromVectors(v, place), v), place, 0.05f);

        Vector3 axis;
        const f32 angle = QuaternionToAxisAngle(q, axis);
        EXPECT_TRUE(QuaternionsNearlyEqual(QuaternionFromAxisAngle(axis, angle), q, 1e-5f));
        EXPECT_LE(std::abs(angle), kPi);

        const Quaternion unpacked = DecodeQuaternion32(PackQuaternion32(q));
        EXPECT_TRUE(QuaternionsNearlyEqual(unpacked, q, 1e-5f));
    }
}

TEST(Maths, AnglesTurnTheWayTheyAreNamed)
{
    const f32 a = 0.1f;
    EXPECT_LT(MatrixFromEulerAngles({a, 0, 0}).GetForward().y, 0); // looks up
    EXPECT_GT(MatrixFromEulerAngles({0, a, 0}).GetForward().x, 0); // turns right
    EXPECT_GT(MatrixFromEulerAngles({0, 0, a}).GetRight().y, 0);   // the right side sinks
}

TEST(Maths, BasesStandUprightAndAreRotations)
{
    const auto expectRotation = [](const Matrix3 &m)
    {
        ExpectNear(Cross3(m.GetRight(), m.GetDown()), m.GetForward());
        EXPECT_NEAR(Length3(m.GetRight()), 1, 1e-5f);
        EXPECT_NEAR(Length3(m.GetDown()), 1, 1e-5f);
    };
    RandomState random;
    for (u32 i = 0; i < 1000; ++i)
    {
        const Vector3 d = RandomUnitVector(random), up = RandomUnitVector(random);
        const Matrix3 looking = MatrixFromDirection(d * 3);
        expectRotation(looking);
        ExpectNear(looking.GetForward(), d);
        EXPECT_EQ(looking.GetRight().y, 0);
        EXPECT_GE(looking.GetDown().y, 0); // never upside down

        const Matrix3 standing = BasisFromDirection(up, d);
        expectRotation(standing);
        ExpectNear(standing.GetDown(), -up);
        EXPECT_GE(Dot3(standing.GetForward(), d), 0);

        expectRotation(BasisFromAxis(up));
        ExpectNear(BasisFromAxis(up).GetDown(), -up);
    }

    const Matrix3 down = MatrixFromDirection(kWorldDown);
    EXPECT_EQ(down.GetRight(), (Vector3{-1, 0, 0}));
    EXPECT_EQ(down.GetDown(), (Vector3{0, 0, 1}));
    expectRotation(MatrixFromDirection({1e-30f, -1, 0}));
    expectRotation(MatrixFromDirection({}));
    expectRotation(BasisFromDirection(kWorldUp, kWorldUp));
    expectRotation(BasisFromDirection(kWorldUp, {}));
    expectRotation(BasisFromDirection({}, {1, 0, 0}));
}

TEST(Maths, SlerpTakesTheShorterWay)
{
    const Quaternion quarter = QuaternionFromAxisAngle({0, 0, 1}, kPi / 2);
    const Quaternion eighth = QuaternionFromAxisAngle({0, 0, 1}, kPi / 4);
    const Quaternion negated{-quarter.x, -quarter.y, -quarter.z, -quarter.w};
    EXPECT_TRUE(QuaternionsNearlyEqual(SlerpQuaternion({}, quarter, 0.5f), eighth, 1e-6f));
    EXPECT_TRUE(QuaternionsNearlyEqual(SlerpQuaternion({}, negated, 0.5f), eighth, 1e-6f));
    for (const f32 t : {0.0f, 0.3f, 0.5f, 1.0f})
    {
        EXPECT_TRUE(QuaternionsNearlyEqual(SlerpQuaternion(quarter, negated, t), quarter, 1e-6f));
    }
}

TEST(Maths, QuaternionsAtTheirLimits)
{
    const Quaternion half = QuaternionFromVectors({1, 0, 0}, {-1, 0, 0});
    EXPECT_TRUE(QuaternionsNearlyEqual(half, {0, 0, -1, 0}, 1e-6f));

    Vector3 axis;
    EXPECT_EQ(QuaternionToAxisAngle({}, axis), 0);
    EXPECT_EQ(axis, (Vector3{0, 1, 0}));

    // Stored in data files: the fields' places may not change.
    EXPECT_EQ(PackQuaternion32({}), 511u << 22 | 511u << 12 | 511u << 2);
    EXPECT_EQ(PackQuaternion32({1, 0, 0, 0}) & 3, 1u);
    EXPECT_EQ(PackQuaternion32({-0.5f, 0.5f, 0.5f, 0.5f}), (150u << 22 | 150u << 12 | 150u << 2 | 1u));
    PackQuaternion32({__builtin_nanf(""), 1e9f, 0, 0}); // from the network: must not leave the range of an integer
}

TEST(Maths, OuterCodesAreForTheEndsOfTheRangeAlone)
{
    const std::pair<f32, u32> cases[] = {{-5, 0}, {2, 0}, {2.001f, 1}, {6, 8}, {9.999999f, 14}, {10, 15}, {NAN, 0}};
    for (const auto &[value, code] : cases)
    {
        EXPECT_EQ(QuantizeValue(value, 2, 10, 4), code) << value;
    }
    EXPECT_EQ(QuantizeValue(1, 0, 1, 32), ~0u);
}

TEST(Maths, MatricesInvert)
{
    RandomState random;
    for (u32 i = 0; i < 200; ++i)
    {
        const Matrix4 place = AffineFromQuaternion(RandomTurn(random), RandomUnitVector(random) * 100);
        // As the projection of a view with distant far plane.
        const Matrix4 projection{{{0.8f, 0, 0, 0}, {0, -1.2f, 0, 0}, {0, 0, 1.00005f, 1}, {0, 0, -0.100005f, 0}}};
        const Matrix4 matrix = InvertRigidAffine(place) * projection;
        const Vector4 seen = Vector4{1, 2, 10, 1} * place; // 10 m in front of the camera
        const Vector4 back = (seen * matrix) * InvertMatrix4(matrix);
        ExpectNear(back * (1 / back.w), seen, 0.02f);
        ExpectNear(seen * InvertRigidAffine(place), {1, 2, 10}, 1e-4f);
    }
    EXPECT_EQ(InvertMatrix4({{{0}}}).m[0][0], 1); // no inverse
}

TEST(Maths, BoundsHoldWhatWasTurned)
{
    const Bounds box{{-1, 3}, {2, 4}, {5, 6}};
    RandomState random;
    for (u32 i = 0; i < 100; ++i)
    {
        const Matrix3 turn = MatrixFromQuaternion(RandomTurn(random));
        Bounds corners;
        for (u32 corner = 0; corner < 8; ++corner)
        {
            corners.IncludePoint(ToWorld(turn,
                                         {corner & 1 ? box.x.mMin : box.x.mMax,
                                          corner & 2 ? box.y.mMin : box.y.mMax,
                                          corner & 4 ? box.z.mMin : box.z.mMax}));
        }
        const Bounds around = TransformBoxBounds(box, turn, false);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            EXPECT_NEAR(around[axis].mMin, corners[axis].mMin, 1e-4f);
            EXPECT_NEAR(around[axis].mMax, corners[axis].mMax, 1e-4f);
        }
        ExpectNear(TransformBoxBounds(box, turn, true).GetCentre(), box.GetCentre(), 1e-4f);
    }
    EXPECT_TRUE(box.Overlaps({{3, 4}, {2, 4}, {5, 6}})); // they touch
    EXPECT_FALSE(box.Overlaps({{3.1f, 4}, {2, 4}, {5, 6}}));
    EXPECT_FALSE(box.Overlaps({}));
}
}
