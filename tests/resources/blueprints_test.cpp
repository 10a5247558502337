#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/damage_types.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace Kovra
{
namespace
{
using Data = BlueprintAttributeData;

constexpr NameHash kWeapons = HashName("weapon");
constexpr NameHash kParent = HashName("Parent");
constexpr NameHash kChild = HashName("Child");

class Blueprints : public testing::Test
{
protected:
    void SetUp() override { InitBlueprints(); }
    void TearDown() override
    {
        ClearBlueprints();
        FreeDamageTypeIndex();
        SetChunkFaultObserver(nullptr);
        SetChunkReader(ChunkCode("BLUE"), nullptr);
    }

    static void Load(Span<const BlueprintCategoryData> categories)
    {
        ChunkFileWriter file;
        WriteBlueprintsChunk(file, categories);
        Read(file);
    }

    static void Load(NameHash category, const std::vector<BlueprintData> &blueprints)
    {
        const BlueprintCategoryData data = {category, blueprints};
        Load({&data, 1});
    }

    static void Read(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "blueprints"));
    }
};
}

TEST_F(Blueprints, GettersAnswerOnlyTheirKind)
{
    const Data attributes[] = {Data::Integer("Clip", -10),
                               Data::Float("Range", 2.5f),
                               Data::Bool("Automatic", true),
                               Data::Hash("Ammo", kChild),
                               Data::Text("Model", "rifle")};
    Load(kWeapons, {{kParent, 0, attributes}});
    const Blueprint *weapon = FindBlueprint(kWeapons, kParent);
    ASSERT_TRUE(weapon);
    for (const char *name : {"Clip", "Range", "Automatic", "Ammo", "Model", "Missing"})
    {
        const NameHash attribute = HashName(name);
        const std::string asked = name;
        EXPECT_EQ(GetBlueprintInteger(weapon, attribute, 7), asked == "Clip" ? -10 : 7) << name;
        EXPECT_EQ(GetBlueprintFloat(weapon, attribute, 7), asked == "Range" ? 2.5f : 7) << name;
        EXPECT_EQ(GetBlueprintBool(weapon, attribute, false), asked == "Automatic") << name;
        EXPECT_EQ(GetBlueprintInt(weapon, attribute, 7), asked == "Ammo" ? kChild : 7) << name;
        EXPECT_STREQ(GetBlueprintString(weapon, attribute, "none"), asked == "Model" ? "rifle" : "none") << name;
        EXPECT_EQ(GetBlueprintInteger(nullptr, attribute, 7), 7);
    }
    EXPECT_FALSE(FindBlueprint(0, kParent));
    EXPECT_FALSE(FindBlueprint(kWeapons, 0));
    EXPECT_FALSE(FindBlueprint(kWeapons, kChild));
    EXPECT_FALSE(FindBlueprint(kParent, kParent));
}

TEST_F(Blueprints, ChildChangesWhatItInherits)
{
    const auto multiply = AttributeOperation::Multiply, add = AttributeOperation::Add;
    const struct
    {
        Data mParent, mChild;
        const char *mResult;
    } cases[] = {
        {Data::Integer("A", 10), Data::Integer("B", 1), "integer 10"},
        {Data::Integer("A", 10), Data::Float("A", 3), "float 3.0"},
        {Data::Integer("A", 10), Data::Float("A", 1.5f).With(multiply), "integer 15"},
        {Data::Integer("A", 10), Data::Float("A", 1.25f).With(multiply), "integer 12"}, // half-way goes to the even one
        {Data::Integer("A", 10), Data::Float("A", 1e30f).With(multiply), "integer 2147483647"},
        {Data::Integer("A", 0x7FFFFFFF), Data::Integer("A", 1).With(add), "integer -2147483648"},
        {Data::Integer("A", 10), Data::Integer("A", -3).With(multiply), "integer -30"},
        {Data::Float("A", 2), Data::Integer("A", 3).With(add), "float 5.0"},
        {Data::Float("A", 2), Data::Float("A", 0.25f).With(multiply), "float 0.5"},
        {Data::Bool("A", true), Data::Integer("A", 3).With(add), "boolean"},
        {Data::Integer("A", 10), Data::Hash("A", 3).With(add), "integer 10"},
        {Data::Integer("A", 10), Data::Integer("A", 3).With(AttributeOperation{9}), "integer 10"},
        {Data::Integer("A", 10), Data::Integer("A", 3).With(AttributeOperation{3}), "integer 3"},
        {Data::Integer("B", 10), Data::Integer("A", 3).With(add), "nothing"},
    };
    for (const auto &test : cases)
    {
        Load(kWeapons, {{kChild, kParent, {&test.mChild, 1}}, {kParent, 0, {&test.mParent, 1}}});
        AttributeValue value;
        std::string result = "nothing";
        if (GetBlueprintAttribute(FindBlueprint(kWeapons, kChild), HashName("A"), value))
        {
            result = value.mKind == AttributeKind::Integer ? "integer " + std::to_string(value.mInteger)
                     : value.mKind == AttributeKind::Float ? "float " + std::to_string(value.mFloat).substr(0, 3)
                                                           : "boolean";
        }
        EXPECT_EQ(result, test.mResult);
    }
}

TEST_F(Blueprints, ParentsThatAreMissingOrGoInCircles)
{
    const Data own = Data::Integer("Own", 1);
    const Data change = Data::Integer("Changed", 1).With(AttributeOperation::Add);
    const Data both[] = {own, change};
    std::vector<BlueprintData> blueprints = {{1, 2, both}, {2, 3, both}, {3, 1, both}, {4, 4, both}, {5, 99, both}};
    for (u32 i = 100; i < 300; ++i)
    {
        blueprints.push_back({i, i + 1, both}); // deeper than any sane data
    }
    Load(kWeapons, blueprints);
    for (const BlueprintData &data : blueprints)
    {
        const Blueprint *blueprint = FindBlueprint(kWeapons, data.mName);
        ASSERT_TRUE(blueprint);
        EXPECT_EQ(GetBlueprintInteger(blueprint, HashName("Own"), 0), 1);
        EXPECT_EQ(GetBlueprintInteger(blueprint, HashName("Changed"), 0), 0);
        EXPECT_EQ(GetBlueprintInteger(blueprint, HashName("Missing"), 0), 0);
        EXPECT_FALSE(IsBlueprintDerivedFrom(*blueprint, 98, false));
    }
}

TEST_F(Blueprints, LaterChunkReplacesTheCategory)
{
    const Data first = Data::Integer("Clip", 1), second = Data::Integer("Clip", 2);
    Load(kWeapons, {{kParent, 0, {&first, 1}}, {kChild, 0, {&first, 1}}});
    Load(HashName("other"), {{kParent, 0, {&first, 1}}});
    Load(kWeapons, {{kChild, 0, {&second, 1}}});
    EXPECT_FALSE(FindBlueprint(kWeapons, kParent));
    EXPECT_EQ(GetBlueprintInteger(FindBlueprint(kWeapons, kChild), HashName("Clip"), 0), 2);
    EXPECT_EQ(GetBlueprintInteger(FindBlueprint(HashName("other"), kParent), HashName("Clip"), 0), 1);
}

namespace
{
/// Writes the older formats, which no other code writes any more.
struct OldFile
{
    void Name(bool isThere = true)
    {
        if (isThere)
        {
            WriteStreamString(mFile, "some name");
        }
    }
    void Words(std::initializer_list<u32> words)
    {
        for (u32 word : words)
        {
            WriteStreamU32(mFile, word);
        }
    }

    void Value(AttributeKind kind, u32 bits)
    {
        Words({static_cast<u32>(kind)});
        kind == AttributeKind::Boolean ? WriteStreamU8(mFile, 1) : WriteStreamU32(mFile, bits);
        if (mRecord < 10 ? kind == AttributeKind::Hash : mHasNames)
        {
            Words({1});
            Name();
        }
    }

    void Entry(NameHash name, AttributeKind kind, u32 bits)
    {
        Words({name});
        Name(mRecord < 10 || mHasNames);
        Name(mRecord < 10 || mHasNames);
        Words({0, 0});
        if (mRecord == 5)
        {
            Words({2});
            Value(AttributeKind::Hash, 99);
        }
        else if (mRecord >= 9)
        {
            Words({0});
        }
        Value(kind, bits);
    }

    void Write()
    {
        BeginChunk(mFile, ChunkCode("BLUE"), 0, mHasNames);
        Words({mBody, 1, kWeapons});
        if (mBody == 0)
        {
            Words({2});
        }
        Name(mBody < 3 || mHasNames);
        if (mBody > 0)
        {
            Words({2});
        }
        for (NameHash name : {kParent, kChild})
        {
            if (mBody > 0)
            {
                Words({name});
            }
            Words({mRecord, name, name == kChild ? kParent : 0});
            Name(mBody < 3 || mHasNames);
            Words({3});
            Entry(HashName("Whole"), AttributeKind::Integer, name);
            Entry(HashName("Bool"), AttributeKind::Boolean, 1);
            Entry(HashName("Hash"), AttributeKind::Hash, name);
        }
        if (mBody >= 2)
        {
            // A curve with three numbers per key in the oldest format, one of an unknown kind, and the first name
            // again.
            Words({3, 1, 3, 0, 1, 0, 0x3F800000, 0, 2, 9, 1, 1, 0, 0});
        }
        EndChunk(mFile);
    }

    u32 mBody;
    u32 mRecord;
    bool mHasNames;
    ChunkFileWriter mFile = {};
};
}

TEST_F(Blueprints, OlderFilesWithNames)
{
    static std::string sFaults;
    SetChunkFaultObserver([](const ChunkFault &fault) { sFaults += fault.mReason; });
    for (u32 body = 0; body <= 3; ++body)
    {
        for (u32 record = 5; record <= 10; ++record)
        {
            for (bool hasNames : {false, true})
            {
                if (body < 3 && record == 10 && !hasNames)
                {
                    continue; // these always have them
                }
                sFaults.clear();
                OldFile old{body, record, hasNames || body < 3};
                old.Write();
                Read(old.mFile);
                const std::string what = std::to_string(body) + " " + std::to_string(record);
                EXPECT_EQ(sFaults, "") << what;
                const Blueprint *child = FindBlueprint(kWeapons, kChild);
                ASSERT_TRUE(child) << what;
                EXPECT_TRUE(IsBlueprintDerivedFrom(*child, kParent, true)) << what;
                EXPECT_EQ(GetBlueprintInteger(child, HashName("Whole"), 0), static_cast<i32>(kChild)) << what;
                EXPECT_TRUE(GetBlueprintBool(child, HashName("Bool"), false)) << what;
                EXPECT_EQ(GetBlueprintInt(child, HashName("Hash"), 0), kChild) << what;
                if (body >= 2)
                {
                    TrackAttribute **track = FindBlueprintCategory(kWeapons)->mCurves.FindKeyInTreeChain(1);
                    ASSERT_TRUE(track) << what;
                    ASSERT_TRUE((*track)->GetTrack<Vector3>()) << what;
                    EXPECT_EQ((*track)->GetTrack<Vector3>()->mSamples[0].y, 1) << what;
                    EXPECT_FALSE(FindBlueprintCurve(kWeapons, 1)) << what; // not one of single numbers
                }
            }
        }
    }
}

TEST_F(Blueprints, CurvesOfACategory)
{
    FloatCurve curve;
    InitCurveFromPoints(curve, 5, 1.0f, 3.0f, 0, 1);
    const BlueprintCurveData curves[] = {{HashName("Recoil"), &curve}};
    const BlueprintCategoryData category = {kWeapons, {}, curves};
    Load({&category, 1});
    const FloatCurve *found = FindBlueprintCurve(kWeapons, HashName("Recoil"));
    ASSERT_TRUE(found);
    EXPECT_FLOAT_EQ(EvaluateCurve(*found, 0.5f), 2);
    EXPECT_FALSE(FindBlueprintCurve(kWeapons, kParent));
    EXPECT_FALSE(FindBlueprintCurve(kParent, HashName("Recoil")));
}

TEST_F(Blueprints, ListsOfAttributes)
{
    const struct
    {
        std::vector<const char *> mNames;
        u32 mStopAt;
        std::string mVisited;
    } cases[] = {{{"Wheel00", "Wheel01", "Wheel03"}, 9, "0=Wheel00 1=Wheel01 "},
                 {{"Wheel01", "Wheel02"}, 9, "0=Wheel01 1=Wheel02 "},
                 {{"Wheel02"}, 9, ""},
                 {{"Wheel00", "Wheel01"}, 1, "0=Wheel00 1=Wheel01 "}};
    for (const auto &test : cases)
    {
        std::vector<Data> attributes;
        for (const char *name : test.mNames)
        {
            attributes.push_back(Data::Text(name, name));
        }
        Load(kWeapons, {{kParent, 0, attributes}});
        std::string visited;
        const auto visit = [&](u32 position, NameHash name, const AttributeValue &value)
        {
            EXPECT_EQ(name, HashName(value.mText));
            visited += std::to_string(position) + "=" + value.mText + " ";
            return position < test.mStopAt;
        };
        const Blueprint *vehicle = FindBlueprint(kWeapons, kParent);
        const u32 count = EnumerateIndexedAttributes(vehicle, HashName("Wheel"), 2, visit);
        EXPECT_EQ(visited, test.mVisited);
        EXPECT_EQ(count, test.mStopAt == 1 ? 1 : CountIndexedBlueprintAttributes(vehicle, HashName("Wheel"), 2));
    }
}

TEST_F(Blueprints, DamageTypesTravelAsNumbers)
{
    const NameHash base = HashName("Base"), fire = HashName("Fire"), oil = HashName("Oil"), fall = HashName("Fall");
    EXPECT_EQ(GetDamageTypeBits(), 0u);
    Load(HashName("damagetype"), {{base, 0, {}}, {fire, base, {}}, {oil, fire, {}}, {fall, base, {}}, {5, 0, {}}});
    BuildDamageTypeIndex();
    EXPECT_EQ(GetDamageTypeBits(), 3u);
    EXPECT_EQ(GetDamageTypeNumber(0), 4u);
    for (NameHash type : {base, fire, oil, fall, 0u})
    {
        EXPECT_EQ(GetDamageTypeByNumber(GetDamageTypeNumber(type)), type);
    }
    EXPECT_EQ(GetDamageTypeByNumber(7), 0u);
    EXPECT_EQ(GetDamageTypeByNumber(GetDamageTypeNumber(12345)),
              FindNthBlueprint(HashName("damagetype"), base, false, 0)->mName);
}

TEST_F(Blueprints, EntriesAreCountedAndReadByPosition)
{
    const Data above[] = {Data::Integer("A", 10), Data::Integer("B", 1)};
    const Data own[] = {Data::Integer("A", 3).With(AttributeOperation::Add)};
    Load(kWeapons, {{kParent, 0, above}, {5, kParent, own}});
    const Blueprint &child = *FindBlueprint(kWeapons, 5);
    EXPECT_EQ(CountBlueprintEntries(child, false), 1u);
    EXPECT_EQ(CountBlueprintEntries(child, true), 2u);
    AttributeValue value;
    EXPECT_TRUE(GetBlueprintAttributeAt(child, 0, value));
    EXPECT_EQ(value.mInteger, 13);
    EXPECT_FALSE(GetBlueprintAttributeAt(child, 1, value));
}

TEST_F(Blueprints, ChecksumsTellDataApart)
{
    const auto sum = [](std::vector<Data> attributes)
    {
        attributes.push_back(Data::Text("Text", "ignored"));
        Load(kWeapons, {{kParent, 0, attributes}});
        return GetBlueprintChecksum(0, 0);
    };
    EXPECT_EQ(sum({Data::Integer("A", 0x70), Data::Hash("B", 7)}), 0x77u);
    EXPECT_EQ(sum({Data::Bool("A", true), Data::Bool("B", false), Data::Float("C", 1)}), 0x3E810101u);
    EXPECT_EQ(GetBlueprintChecksum(0, 1), 0u);
    EXPECT_EQ(GetBlueprintChecksum(1, 0), 0u);
    EXPECT_EQ(GetNthCategoryHash(0), kWeapons);
    EXPECT_EQ(GetNthCategoryHash(1), 0u);

    // A friend may lack this machine's content pack, whose category comes first here.
    constexpr NameHash kPack = kWeapons ^ 0x80000000;
    const BlueprintData pack = {kPack, 0, {}};
    const BlueprintCategoryData category = {kPack, {&pack, 1}};
    ChunkFileWriter file;
    WritePackRecordChunk(file, kPack);
    WriteBlueprintsChunk(file, {&category, 1});
    Read(file);
    EXPECT_EQ(GetNthCategoryHash(0), kWeapons);
}
}
