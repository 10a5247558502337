#include "core/streams/memory_stream.h"
#include "core/type_registry/typed_object.h"

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
class Shape
{
public:
    Shape() { ++sCount; }
    Shape(const Shape &) { ++sCount; }
    virtual ~Shape() { --sCount; }
    virtual u32 GetTypeId() const = 0;
    virtual void TransferFields(RecordFields &) const {}

    static inline i32 sCount = 0;
};

class Point : public Shape
{
public:
    u32 GetTypeId() const override { return 7; }
};

class Circle : public Shape
{
public:
    u32 GetTypeId() const override { return 8; }
    void TransferFields(RecordFields &fields) const override
    {
        fields(mRadius);
        if (mRadius == 0)
        {
            fields.Fail("a circle without a size");
        }
    }

    u32 mRadius = 1;
};

constexpr TypeFactory<Shape> kShapes[] = {
    MakeTypeFactory<Shape, Point>(7),
    MakeTypeFactory<Shape, Circle>(8),
    MakeTypeFactory<Shape, Point>(8),
};
constexpr TypeRegistry<Shape> kShapeRegistry(kShapes);
constexpr TypeFactory<Shape> kOldShapes[] = {MakeTypeFactory<Shape, Point>(7)};
constexpr TypeRegistry<Shape> kOldShapeRegistry(kOldShapes);

struct Shapes : DynamicArray<Shape *>
{
    ~Shapes()
    {
        for (Shape *shape : *this)
        {
            delete shape;
        }
    }
};
}

TEST(TypeRegistry, CopiesWithoutKnowingTheClass)
{
    Circle circle;
    circle.mRadius = 5;
    Shape *copy = kShapeRegistry.CloneRegisteredObject(circle);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy->GetTypeId(), 8u);
    EXPECT_EQ(static_cast<Circle *>(copy)->mRadius, 5u);
    delete copy;
    EXPECT_EQ(kOldShapeRegistry.CloneRegisteredObject(circle), nullptr);
    EXPECT_EQ(kShapeRegistry.CreateRegisteredObject(9), nullptr);
}

TEST(TypedObjects, UnknownOnesAreLeftOut)
{
    MemoryStream stream;
    Circle circle;
    WriteRegisteredObject<Shape>(stream, &circle);
    WriteRegisteredObject<Shape>(stream, nullptr);
    Point point;
    WriteRegisteredObject<Shape>(stream, &point);
    const u32 oldForm[] = {1, 7, 1, 8};
    WriteStreamBytes(stream, sizeof(oldForm), oldForm);
    EXPECT_EQ(stream.GetPosition(), 16u + 8 + 12 + 16);

    stream.SetPosition(0);
    EXPECT_EQ(ReadRegisteredObject(kOldShapeRegistry, stream), nullptr);
    EXPECT_EQ(stream.GetPosition(), 16u);
    EXPECT_EQ(ReadRegisteredObject(kOldShapeRegistry, stream), nullptr);
    EXPECT_EQ(stream.GetPosition(), 24u);
    for (u32 i = 0; i < 2; ++i)
    {
        Shape *read = ReadRegisteredObject(kOldShapeRegistry, stream);
        ASSERT_NE(read, nullptr);
        delete read;
    }
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(ReadRegisteredObject(kOldShapeRegistry, stream), nullptr);
    EXPECT_TRUE(stream.HasFailed());
}

TEST(TypedObjects, ArrayEndsAtTheFirstRefusedOne)
{
    const i32 countBefore = Shape::sCount;
    {
        MemoryStream stream;
        Shapes shapes;
        ASSERT_TRUE(shapes.ReserveArray(3));
        for (u32 radius : {3, 4, 5})
        {
            Circle *circle = new Circle;
            circle->mRadius = radius;
            shapes.AppendToArray(circle);
        }
        const auto transfer = [](Stream &data, bool isReading, const Shapes &list)
        {
            RecordFields fields(data, isReading);
            TransferObjects(fields, kShapeRegistry, list);
            return !data.HasFailed();
        };
        EXPECT_TRUE(transfer(stream, false, shapes));
        constexpr u32 kSecondRadius = 8 + 16 + 12, kNoRadius = 0;
        stream.WriteAt(4, &kNoRadius, kSecondRadius);
        stream.SetPosition(0);
        Shapes read;
        EXPECT_FALSE(transfer(stream, true, read));
        ASSERT_GE(read.GetCount(), 1u);
        EXPECT_EQ(static_cast<Circle *>(read[0])->mRadius, 3u);
        EXPECT_EQ(stream.GetPosition(), kSecondRadius + 4);

        const u32 tooMany[] = {1, 0x10000000, 0, 0};
        MemoryStream damaged(tooMany, sizeof(tooMany));
        Shapes none;
        EXPECT_FALSE(transfer(damaged, true, none));
    }
    EXPECT_EQ(Shape::sCount, countBefore);
}
}
