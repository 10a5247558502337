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
    virtual bool Read(Stream &) { return true; }
    virtual bool Write(Stream &) const { return true; }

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
    bool Read(Stream &stream) override
    {
        mRadius = ReadStreamU32(stream);
        return mRadius != 0;
    }
    bool Write(Stream &stream) const override
    {
        WriteStreamU32(stream, mRadius);
        return true;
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
    EXPECT_TRUE(WriteRegisteredObject<Shape>(stream, &circle));
    EXPECT_TRUE(WriteRegisteredObject<Shape>(stream, nullptr));
    Point point;
    EXPECT_TRUE(WriteRegisteredObject<Shape>(stream, &point));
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
        for (u32 radius : {3, 0, 5})
        {
            Circle *circle = new Circle;
            circle->mRadius = radius;
            shapes.AppendToArray(circle);
        }
        EXPECT_TRUE(WriteRegisteredObjectArray(stream, shapes));
        stream.SetPosition(0);
        Shapes read;
        EXPECT_FALSE(ReadRegisteredObjectArray(kShapeRegistry, stream, read));
        ASSERT_EQ(read.GetCount(), 1u);
        EXPECT_EQ(static_cast<Circle *>(read[0])->mRadius, 3u);

        const u32 tooMany[] = {1, 0x10000000, 0, 0};
        MemoryStream damaged(tooMany, sizeof(tooMany));
        EXPECT_FALSE(ReadRegisteredObjectArray(kShapeRegistry, damaged, read));
    }
    EXPECT_EQ(Shape::sCount, countBefore);
}
}
