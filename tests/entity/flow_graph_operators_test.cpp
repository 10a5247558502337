#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_operators.h"
#include "entity/classes/logic/flow_graph_properties.h"
#include "entity/values/variable_set.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file.h"
#include "tests/entity/entity_fixture.h"
#include "tests/entity/flow_graph_records.h"

#include <cmath>

namespace Kovra
{
static const Record kSecondOnly = Operator(OpNull); // fails when it is evaluated

/// Returns the value of the expression, or an empty one if it fails. Its record must be written back unchanged.
static TypedValue Evaluate(const Record &expression, const FlowGraphContext &context = {})
{
    const std::vector<u8> bytes = ToBytes(Slot(expression));
    MemoryStream in(bytes.data(), static_cast<u32>(bytes.size()));
    OperatorSlot slot;
    ReadRecord(in, slot);
    EXPECT_FALSE(in.HasFailed()) << in.GetFailure();
    EXPECT_EQ(in.GetBytesLeft(), 0u);
    EXPECT_EQ(ToBytes([&](Stream &stream) { WriteRecord(stream, slot); }), bytes);

    TypedValue before = MakeAssetRefValue(1, 1), result = before;
    if (!slot.Evaluate(result, context))
    {
        EXPECT_TRUE(result.Equals(before)) << "a failure leaves the result alone";
        result.ReleaseTypedValue();
    }
    return result;
}

TEST(FlowGraphOperators, ComputeByKind)
{
    const TypedValue failed;
    const Vector3 x = {1, 0, 0}, y = {0, 1, 0}, zero;
    const struct
    {
        const char *mWhat;
        Record mExpression;
        TypedValue mResult;
    } cases[] = {
        {"int as float", Operator(OpToFloat, {Constant(MakeIntValue(3))}), MakeFloatValue(3)},
        {"no number", Operator(OpToFloat, {Constant(true)}), failed},
        {"int and float", Operator(OpAdd, {Constant(MakeIntValue(2)), Constant(0.5f)}), MakeFloatValue(2.5f)},
        {"vector and number", Operator(OpAdd, {Constant(x), Constant(1.0f)}), failed},
        {"vectors", Operator(OpSubtract, {Constant(x), Constant(y)}), MakeVector3Value({1, -1, 0})},
        {"dot product",
         Operator(OpMultiply, {Constant(Vector3{1, 2, 3}), Constant(Vector3{4, 5, 6})}),
         MakeFloatValue(32)},
        {"number and vector", Operator(OpMultiply, {Constant(2.0f), Constant(x)}), MakeVector3Value({2, 0, 0})},
        {"vector and number", Operator(OpMultiply, {Constant(x), Constant(2.0f)}), MakeVector3Value({2, 0, 0})},
        {"vector and bool", Operator(OpMultiply, {Constant(x), Constant(true)}), failed},
        {"by zero", Operator(OpDivide, {Constant(1.0f), Constant(0.0f)}), failed},
        {"vector by zero", Operator(OpDivide, {Constant(x), Constant(0.0f)}), failed},
        {"by a vector", Operator(OpDivide, {Constant(1.0f), Constant(x)}), failed},
        {"vector by number", Operator(OpDivide, {Constant(x), Constant(2.0f)}), MakeVector3Value({0.5f, 0, 0})},
        {"length", Operator(OpLength, {Constant(Vector3{3, 0, 4})}), MakeFloatValue(5)},
        {"distance", Operator(OpDistance, {Constant(Vector3{1, 3, 4}), Constant(x)}), MakeFloatValue(5)},
        {"without length", Operator(OpNormalise, {Constant(zero)}), MakeVector3Value(zero)},
        {"vector",
         Operator(OpMakeVector, {Constant(1.0f), Constant(MakeIntValue(2)), Constant(3.0f)}),
         MakeVector3Value({1, 2, 3})},
        {"not", Operator(OpNot, {Constant(true)}), MakeBoolValue(false)},
        {"not a bool", Operator(OpNot, {Constant(1.0f)}), failed},
        {"and", Operator(OpAnd, {Constant(true), Constant(false)}), MakeBoolValue(false)},
        {"or", Operator(OpOr, {Constant(true), Constant(false)}), MakeBoolValue(true)},
        {"both empty", Operator(OpEqual, {Constant(failed), Constant(failed)}), MakeBoolValue(true)},
        {"one empty", Operator(OpEqual, {Constant(failed), Constant(true)}), MakeBoolValue(false)},
        {"of other kinds", Operator(OpNotEqual, {Constant(1.0f), Constant(MakeIntValue(1))}), MakeBoolValue(true)},
        {"greater", Operator(OpGreater, {Constant(2.0f), Constant(1.0f)}), MakeBoolValue(true)},
        {"greater than itself", Operator(OpGreater, {Constant(1.0f), Constant(1.0f)}), MakeBoolValue(false)},
        {"at least itself", Operator(OpGreaterOrEqual, {Constant(1.0f), Constant(1.0f)}), MakeBoolValue(true)},
        {"less", Operator(OpLess, {Constant(2.0f), Constant(1.0f)}), MakeBoolValue(false)},
        {"at most", Operator(OpLessOrEqual, {Constant(2.0f), Constant(1.0f)}), MakeBoolValue(false)},
        {"first choice", Operator(OpSelect, {Constant(true), Constant(1.0f), kSecondOnly}), MakeFloatValue(1)},
        {"second choice", Operator(OpSelect, {Constant(false), kSecondOnly, Constant(1.0f)}), MakeFloatValue(1)},
        {"no choice", Operator(OpSelect, {Constant(1.0f), Constant(1.0f), Constant(1.0f)}), failed},
        {"missing input", Operator(OpAnd, {Constant(true)}), failed},
        {"nothing", kSecondOnly, failed},
        {"no target", Operator(OpAssign, {Constant(1.0f), Constant(1.0f)}), failed},
    };
    for (const auto &test : cases)
    {
        EXPECT_TRUE(Evaluate(test.mExpression).Equals(test.mResult)) << test.mWhat;
    }

    // Rounding may make the cosine of equal directions more than 1.
    for (const Vector3 &other : {x, y, Vector3{0.1f, 0.7f, 0.3f}})
    {
        f32 angle = -1;
        ASSERT_TRUE(Evaluate(Operator(OpAngleBetween, {Constant(other), Constant(other)})).GetFloatValue(angle));
        EXPECT_NEAR(angle, 0, 0.05f);
        ASSERT_TRUE(Evaluate(Operator(OpAngleBetween, {Constant(x), Constant(y)})).GetFloatValue(angle));
        EXPECT_NEAR(angle, 90, 0.001f);
    }
    for (u32 i = 0; i < 100; ++i)
    {
        f32 number = 0;
        ASSERT_TRUE(Evaluate(Operator(OpRandomRange, {Constant(5.0f), Constant(-1.0f)})).GetFloatValue(number));
        EXPECT_TRUE(number >= -1 && number < 5);
    }
}

TEST(FlowGraphOperators, CopyOutlivesItsSource)
{
    const std::vector<u8> bytes = ToBytes(Slot(Operator(OpGreater, {Constant(2.0f), Constant(1.0f)})));
    OperatorSlot copy;
    {
        MemoryStream in(bytes.data(), static_cast<u32>(bytes.size()));
        OperatorSlot source;
        ReadRecord(in, source);
        ASSERT_TRUE(CopyOptionalObject(copy, source));
    }
    ASSERT_TRUE(CopyOptionalObject(copy, copy));
    EXPECT_TRUE(copy.IsTrue({}));
    ASSERT_TRUE(CopyOptionalObject(copy, OperatorSlot()));
    EXPECT_FALSE(copy.IsTrue({}));
}

TEST(FlowGraphOperators, RefuseDamagedRecords)
{
    Record deep = Constant(true);
    for (u32 i = 0; i < 1000; ++i)
    {
        deep = Operator(OpNot, {deep});
    }
    const struct
    {
        const char *mWhat;
        Record mExpression;
    } cases[] = {
        {"unknown operator", Operator(0x12345678)},
        {"unknown operator inside", Operator(OpNot, {Operator(0x12345678)})},
        {"too deep", deep},
        {"more inputs than there can be", Words({OpNot, 0, 0x40000000})},
        {"newer variable", Words({OpVariable, 1, 0, 1, 2, 0})},
        {"scoped variable", Words({OpVariable, 0, 1, 1, 2, 0})},
        {"newer property", Words({OpEntityProperty, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
        {"longer property path", Words({OpEntityProperty, 2, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
        {"newer attribute", Words({OpBlueprintAttribute, 1, 1, 1, 1, 0, 0})},
    };
    for (const auto &test : cases)
    {
        const std::vector<u8> bytes = ToBytes(Slot(test.mExpression));
        MemoryStream stream(bytes.data(), static_cast<u32>(bytes.size()));
        OperatorSlot slot;
        ReadRecord(stream, slot);
        EXPECT_TRUE(stream.HasFailed()) << test.mWhat;
        TypedValue value;
        EXPECT_FALSE(slot.Evaluate(value, {}));
    }
}

static constexpr NameHash kActive = 0xB346D520; // property of every entity
static constexpr NameHash kTarget = 100;        // properties of the test's entity
static constexpr NameHash kCount = 101;

namespace
{
/// Has a target and a count.
class PropertyEntity : public BaseEntity
{
public:
    explicit PropertyEntity(EntityId id) : BaseEntity(1, id) {}
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override
    {
        if (key == kTarget || key == kCount)
        {
            outValue = key == kTarget ? mTarget : mCount;
            return true;
        }
        return BaseEntity::GetProperty(key, outValue, query);
    }
    bool SetProperty(NameHash key, const TypedValue &value) override
    {
        if (key != kCount || value.TypeCode() != ValueKind::Int)
        {
            return BaseEntity::SetProperty(key, value);
        }
        mCount = value;
        return true;
    }

    TypedValue mTarget, mCount = MakeIntValue(7);
};

class FlowGraphProperties : public EntityTest
{
protected:
    void SetUp() override
    {
        EntityTest::SetUp();
        mFirst = new PropertyEntity(5'000'000);
        mSecond = new PropertyEntity(5'000'001);
        mFirst->mTarget = MakeEntityRefValue(mSecond->GetId(), 1);
        mVariables.InsertVariable(2, MakeEntityRefValue(mFirst->GetId(), 1), nullptr); // what Property(0, ...) asks for
        mVariables.InsertVariable(3, MakeIntValue(0), nullptr);
        mContext = {mFirst->GetId(),
                    {[](u64 set, NameHash id) { return id == 1 ? reinterpret_cast<VariableSet *>(set) : nullptr; },
                     reinterpret_cast<u64>(&mVariables)}};
    }
    /// Assign gives no value, so its success shows only in what it changed.
    void Assign(const Record &target, const TypedValue &value)
    {
        Evaluate(Operator(OpAssign, {target, Constant(value)}), mContext);
    }

    PropertyEntity *mFirst;
    PropertyEntity *mSecond;
    VariableSet mVariables{1};
    FlowGraphContext mContext;
};
}

TEST_F(FlowGraphProperties, AreReadAlongAPath)
{
    const EntityId first = mFirst->GetId(), second = mSecond->GetId();
    const TypedValue seven = MakeIntValue(7), yes = MakeBoolValue(true), failed;
    mSecond->mCount = MakeIntValue(8);
    const struct
    {
        const char *mWhat;
        Record mExpression;
        TypedValue mResult;
    } cases[] = {
        {"of an entity", Property(1, second, kActive), yes},
        {"of no entity", Property(1, 4'000'000, kActive), failed},
        {"unknown", Property(1, second, 1), failed},
        {"of the owner", Property(2, kNoEntity, kCount), seven},
        {"of an entity in a variable", Property(0, kNoEntity, kCount), seven},
        {"through another", Property(1, first, kTarget, kCount), MakeIntValue(8)},
        {"through a number", Property(1, first, kCount, kCount), failed},
        {"a variable", Variable(1, 3), MakeIntValue(0)},
        {"an unknown variable", Variable(1, 4), failed},
        {"a variable of an unknown set", Variable(2, 3), failed},
        {"an unknown start", Property(5, first, kCount), failed},
    };
    for (const auto &test : cases)
    {
        EXPECT_TRUE(Evaluate(test.mExpression, mContext).Equals(test.mResult)) << test.mWhat;
    }
}

TEST_F(FlowGraphProperties, AreSetAlongAPath)
{
    const u32 isInt = static_cast<u32>(ValueKind::Int);
    Assign(Property(1, mFirst->GetId(), kTarget, kCount), MakeIntValue(9));
    EXPECT_TRUE(mSecond->mCount.Equals(MakeIntValue(9)));
    Assign(Property(1, mFirst->GetId(), kCount, kCount), MakeIntValue(10));
    EXPECT_TRUE(mFirst->mCount.Equals(MakeIntValue(7))) << "a number leads nowhere";

    const struct
    {
        f32 mNumber;
        i32 mStored;
    } numbers[] = {{2.9f, 2}, {-2.9f, -2}, {1e20f, 0x7FFFFFFF}, {-1e20f, -0x7FFFFFFF - 1}, {NAN, 0}};
    for (const auto &number : numbers)
    {
        Assign(Property(2, kNoEntity, kCount, 0, isInt), MakeFloatValue(number.mNumber));
        EXPECT_TRUE(mFirst->mCount.Equals(MakeIntValue(number.mStored))) << number.mNumber;
        Assign(Variable(1, 3), MakeFloatValue(number.mNumber));
        EXPECT_TRUE(mVariables.FindVariable(3)->Equals(MakeIntValue(number.mStored))) << number.mNumber;
    }
    Assign(Variable(1, 3), MakeBoolValue(true));
    EXPECT_TRUE(mVariables.FindVariable(3)->Equals(MakeIntValue(0))) << "a variable keeps its kind";
}

TEST_F(FlowGraphProperties, SourcesAreEntitiesOrPlayersOrTheSystem)
{
    constexpr NameHash kFrameTime = 0xE6D744AE;
    gFrameTimer.mScaledFrameTime = 0.25f;
    EXPECT_TRUE(Evaluate(Property(3, kNoEntity, kFrameTime)).Equals(MakeFloatValue(0.25f)));
    EXPECT_TRUE(Evaluate(Property(1, 0, kFrameTime)).Equals(MakeFloatValue(0.25f)));
    EXPECT_FALSE(SetSourceProperty(kSystemSource, kFrameTime, MakeFloatValue(1)));

    const Record firstPlayer = Property(4, kNoEntity, kCount);
    EXPECT_TRUE(Evaluate(firstPlayer).IsEmpty());
    auto *player = new PropertyEntity(1000);
    EXPECT_TRUE(Evaluate(firstPlayer).Equals(MakeIntValue(7)));
    Assign(firstPlayer, MakeIntValue(6));
    EXPECT_TRUE(player->mCount.Equals(MakeIntValue(6)));
    EXPECT_TRUE(Evaluate(Property(1, 1000, kCount)).Equals(MakeIntValue(6)));
    player->MarkForDestroy();
}

TEST_F(FlowGraphProperties, AttributesComeFromTheOwnersBlueprintFirst)
{
    const NameHash category = HashName("category"), attribute = HashName("damage");
    const BlueprintAttributeData own[] = {BlueprintAttributeData::Integer("damage", 5)};
    const BlueprintAttributeData named[] = {BlueprintAttributeData::Float("damage", 2)};
    const BlueprintData blueprints[] = {{HashName("own"), 0, own}, {HashName("named"), 0, named}};
    const BlueprintCategoryData categories[] = {{category, blueprints}};
    MemoryStream stream;
    WriteBlueprintsChunk(stream, categories);
    stream.SetPosition(0);
    ChunkHeader header;
    ASSERT_TRUE(ReadChunkType(stream, header) && ReadChunkHeader(stream, header, 16));
    ASSERT_TRUE(ReadBlueprintsChunk(header, stream));

    const Record expression = Words({OpBlueprintAttribute, 0, category, HashName("named"), attribute, 0, 0});
    EXPECT_TRUE(Evaluate(expression).Equals(MakeFloatValue(2)));
    EXPECT_TRUE(Evaluate(expression, mContext).Equals(MakeFloatValue(2)));
    mFirst->mBlueprintCategory = category;
    mFirst->mBlueprintName = HashName("own");
    EXPECT_TRUE(Evaluate(expression, mContext).Equals(MakeIntValue(5)));
    ClearBlueprints();
}

TEST_F(FlowGraphProperties, AMessageBringsAnExpressionToAnEntity)
{
    const Record disable = Operator(OpAssign, {Property(2, kNoEntity, kActive), Constant(false)});
    std::vector<u8> payload = ToBytes(Slot(disable));
    for (const u32 size : {static_cast<u32>(payload.size() - 9), static_cast<u32>(payload.size())})
    {
        EXPECT_TRUE(mFirst->IsActive());
        EntityMessage *message = CreateEntityMessage(MessageId::PropertyRequest, size);
        std::copy_n(payload.begin(), size, static_cast<u8 *>(message->mPayload));
        message->mAddress = mFirst->GetId();
        PostEntityMessage(message);
    }
    EXPECT_FALSE(mFirst->IsActive());
}
}
