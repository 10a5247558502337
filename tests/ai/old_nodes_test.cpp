// Trees in the formats of older versions. Each body must load as its current equivalent.

#include "ai/behaviour/node_types.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>
#include <sstream>

namespace Kovra
{
namespace
{
constexpr NameHash kPosition = 0x02A6AF24;

struct OldBody
{
    u32 mId, mVersion;
    // Fields after the part that all nodes have. "w": a word, "f": a number, "b": a byte, "n": no text, "t": a value
    // that is a number; "p": a parameter that is a number, "y": one that is a flag, "z": no place, "e": an entity and
    // its class, "v": a variable, "s": the same with a property.
    const char *mFields;
    u32 mNewVersion;
    const char *mNewFields;
};

const OldBody kOldBodies[] = {
    {104, 0, "w42 w5 b0 b0 b0 b0 b0", 3, "e42:2 w5 p3 b1"},
    {104, 1, "v1:2 w5", 3, "s1:2:44478244 w5 p3 b1"},
    {105, 0, "w9 f7 f0 f0 f0", 3, "v0:0 f7 f1 f2"},
    {105, 1, "w9 f7 f3 f4", 3, "v0:0 f7 f3 f4"},
    {107, 0, "w1 w2 f3", 4, "v1:2 p0 p3 p0.2"},
    {107, 1, "v1:2 p3", 4, "v1:2 p0 p3 p0.2"},
    {107, 2, "v1:2 p3 p5", 4, "v1:2 p0 p3 p5"},
    {110, 1, "w1 w2 t3", 3, "v1:2 p3"},
    {110, 2, "w1 w2 p3", 3, "v1:2 p3"},
    {112, 0, "w1 w2", 6, "v1:2 w0 p3 b1 b1"},
    {112, 1, "p9", 6, "v0:0 w0 p3 b1 b1"},
    {112, 3, "v1:2 p7", 6, "v1:2 w0 p7 b1 b1"},
    {810, 0, "w1 w1 w2 p3", 1, "w1 v1:2 p3"},
    {811, 1, "b1 b1 p3 b1 f5 b1 p7 p8", 3, "w11 w10 w0 w0 b1 f1 b1 p3 b1 f1 f5 b1 f1 p7 p8 w511"},
    {811, 2, "b1 f2 b1 p3 b1 f4 f5 b1 f6 p7 p8", 3, "w11 w10 w0 w0 b1 f2 b1 p3 b1 f4 f5 b1 f6 p7 p8 w511"},
    {904, 0, "w9 w2 f3 f4", 3, "v0:0 w0 w2 p3 v0:0 p4 v0:0 s0:0:44478244"},
    {904, 1, "v1:2 w2 f3 f4 v5:6", 3, "v1:2 w0 w2 p3 v0:0 p4 v0:0 v5:6"},
    {904, 2, "v1:2 w2 p3 p4 v5:6", 3, "v1:2 w0 w2 p3 v0:0 p4 v0:0 v5:6"},
    {905, 0, "v1:2 v3:4", 3, "v1:2 w0 v3:4 w0 v0:0 f100 v0:0 w10 w4294967295 b1 w0"},
    {905, 2, "v1:2 w5 v3:4 w6 f7 w8 w9 b0 w1", 3, "v1:2 w5 v3:4 w6 v0:0 f7 v0:0 w8 w9 b0 w1"},
    {907, 2, "w1 w2 w77 w5 b0 w0 w0 w0 t3", 4, "s1:2:77 w5 p3"},
    {907, 2, "w1 w2 w77 w5 b1 w3 w4 w88 t0", 4, "s1:2:77 w5 s3:4:88"},
    {907, 3, "v1:2 p3 w0 w0 w77 w5 b0 w0 w0 w0 t0", 4, "s1:2:77 w5 p3"},
    {919, 0, "w9 w1 w2", 5, "b1 p5000 z w0 w2 w0 w8 f1 n w2 b0 w0 w0 w0 w0 v1:2"},
    {919,
     1,
     "w1 w7 w0 w0 w7 f1 n p3 w1 w2",
     5,
     "b1 p5000 z w0 w2 w0 w8 f1 n w2 b0 w1 w7 w0 w0 w7 f1 n p3 w0 w0 w0 v1:2"},
    {109, 4, "b1 p5 z w0 w1 w0 w8 f1 n w4 w0 v1:2 b0", 5, "b1 p5 z w0 w2 w0 w8 f1 n w4 b0 w0 w0 w0 w0 v1:2"},
    {1041, 1, "p3 p4 p9 t5", 5, "y0 y0 p2 p3 p3 p4 t5 t5 t5 t5"},
    {1041, 4, "y1 p3 p4 p5 p6 t1 t2 t3 t4", 5, "y1 y0 p3 p4 p5 p6 t1 t2 t3 t4"},
    {1043, 1, "y1", 6, "b1 y1 y0 b0 y1 b0 y1 b0 b0 b1 b0 b1 b0 b1 b0 b1 b0 b1 b0 b1 b0 b1"},
    {1043,
     4,
     "b0 y1 y0 b1 y0 b1 w9 b1 b0 b1 b0 b1 b0 b1 b0",
     6,
     "b0 y1 y0 b1 y0 b0 y1 b1 b1 b0 b0 b1 b0 b1 b0 b1 b1 b0 b1 b0 b1 b0"},
};

void WriteField(Stream &stream, const std::string &field)
{
    const char *values = field.c_str() + 1;
    const f32 number = f32(std::atof(values));
    u32 first = 0, second = 0, property = 0;
    sscanf(values, "%u:%u:%u", &first, &second, &property);
    NodeParameter parameter;
    switch (field[0])
    {
    case 'w':
        WriteStreamU32(stream, first);
        return;
    case 'f':
        WriteStreamF32(stream, number);
        return;
    case 'b':
        WriteStreamU8(stream, u8(first));
        return;
    case 'n':
        WriteStreamString(stream, nullptr);
        return;
    case 't':
        WriteTypedValue(stream, MakeFloatValue(number));
        return;
    case 'p':
        parameter = NodeParameter(MakeFloatValue(number));
        break;
    case 'y':
        parameter = NodeParameter(MakeBoolValue(first != 0));
        break;
    case 'z':
        parameter = NodeParameter(MakeVector3Value({}));
        break;
    case 'e':
        parameter = NodeParameter(MakeEntityRefValue(first, second));
        break;
    default:
        parameter.mValue.AssignVariableRefValue({first, second});
        parameter.SetParameterPathStep(0, property);
        break;
    }
    WriteRecord(stream, parameter);
}

/// Returns the body as it is written after loading.
std::string LoadBody(u32 id, u32 version, const char *fields)
{
    MemoryStream stream;
    WriteStreamU32(stream, version);
    const auto writeBase = [&](auto base)
    {
        base->mNotifies = true; // all old nodes notify
        base->Save(stream);
    };
    if (id >= kConditionNode && id < 1000)
    {
        writeBase(std::make_unique<ConditionNode>(id, id));
    }
    else if (id >= kDecoratorNode && id < 1000)
    {
        writeBase(std::make_unique<DecoratorNode>(id, id));
    }
    else
    {
        writeBase(std::make_unique<ActionNode>(id, id));
    }
    std::istringstream words(fields);
    for (std::string word; words >> word;)
    {
        WriteField(stream, word);
    }
    MemoryStream again(stream.GetData()), result;
    const std::unique_ptr<BehaviourNode> node(CreateBehaviourNode(id, id));
    node->Load(again);
    EXPECT_FALSE(again.HasFailed()) << again.GetFailure();
    EXPECT_EQ(again.GetBytesLeft(), 0u);
    node->Save(result);
    return std::string(reinterpret_cast<const char *>(result.GetData().mData), result.GetData().mCount);
}
}

TEST(OldNodes, AreReadAsThoseOfToday)
{
    static_assert(kPosition == 44478244);
    for (const OldBody &body : kOldBodies)
    {
        SCOPED_TRACE(testing::Message() << body.mId << ", version " << body.mVersion);
        EXPECT_EQ(LoadBody(body.mId, body.mVersion, body.mFields),
                  LoadBody(body.mId, body.mNewVersion, body.mNewFields));
    }
}
}
