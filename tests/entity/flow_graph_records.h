#pragma once

// Flow graphs in the exact format of level files.

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/values/typed_value.h"

#include <functional>
#include <vector>

namespace Kovra
{
using Record = std::function<void(Stream &stream)>;

enum OperatorKind : u32
{
    OpToFloat = 0x47C9BEDA,
    OpAngleBetween = 0x7C5AC53B,
    OpDistance = 0x8B1D068D,
    OpLength = 0x21477B7E,
    OpNormalise = 0xD19E369C,
    OpNot = 0x47C9F13B,
    OpRandomRange = 0x2B4C255B,
    OpSelect = 0xAF151543,
    OpMakeVector = 0x325321DB,
    OpAdd = 0x47C9BF09,
    OpAnd = 0x47C9C03F,
    OpDivide = 0x13DCBD11,
    OpMultiply = 0xA0E420BC,
    OpOr = 0x44615A7B,
    OpSubtract = 0xFF1E95AC,
    OpEqual = 0xF7D13A10,
    OpGreater = 0x29228B03,
    OpGreaterOrEqual = 0x9B497C82,
    OpNotEqual = 0x5B85F9CB,
    OpLess = 0xF687F552,
    OpLessOrEqual = 0xB083AF91,
    OpAssign = 0x0F49C187,
    OpVariable = 0x1008691B,
    OpNull = 0x7C67DDBC,
    OpEntityProperty = 0x3EB9586D,
    OpBlueprintAttribute = 0x09885F67,
    OpConstant = 0x58135E3C,
};

inline Record Words(std::vector<u32> words)
{
    return [words](Stream &stream)
    {
        for (const u32 word : words)
        {
            WriteStreamU32(stream, word);
        }
    };
}

/// An operator without data of its own.
inline Record Operator(u32 kind, std::vector<Record> inputs = {})
{
    return [=](Stream &stream)
    {
        Words({kind, 0, static_cast<u32>(inputs.size())})(stream);
        for (const Record &input : inputs)
        {
            input(stream);
        }
    };
}

inline Record Constant(const TypedValue &value)
{
    return [value](Stream &stream)
    {
        Words({OpConstant, 0})(stream);
        WriteTypedValue(stream, value);
        WriteStreamU32(stream, 0);
    };
}
inline Record Constant(f32 value)
{
    return Constant(MakeFloatValue(value));
}
inline Record Constant(bool value)
{
    return Constant(MakeBoolValue(value));
}
inline Record Constant(const Vector3 &value)
{
    return Constant(MakeVector3Value(value));
}

inline Record Variable(NameHash set, NameHash name)
{
    return Words({OpVariable, 0, 0, set, name, 0});
}

/// start: 0 a variable, 1 the entity, 2 the graph's owner, 3 the system, 4 the first player.
inline Record Property(u32 start, EntityId entity, NameHash first, NameHash second = 0, u32 kind = 0)
{
    return [=](Stream &stream)
    {
        Words({OpEntityProperty, 2, 3, start, first, second, 0, entity, 0, 1, 2, kind, 0, 0, 0, 0, 0})(stream);
        WriteStreamU16(stream, 0);
        WriteStreamU32(stream, 0);
    };
}

/// An expression in a node; none for no record.
inline Record Slot(const Record &expression)
{
    return [expression](Stream &stream)
    {
        WriteStreamU32(stream, 0);
        WriteStreamBool(stream, expression != nullptr);
        if (expression)
        {
            expression(stream);
        }
        WriteStreamU32(stream, 0);
    };
}

struct NodeRecord
{
    const char *mType;
    u32 mId;
    std::vector<u32> mLinks;
    Record mFields = nullptr;
    bool mIsPassThrough = false;
    u32 mState = 0;
};

/// start (0) and end (1) needn't be among the nodes.
inline Record Graph(std::vector<NodeRecord> nodes, u32 firstNode, const Record &variables = nullptr)
{
    nodes.insert(nodes.begin(), {{"startnode", 0, {firstNode}}, {"endnode", 1, {}}});
    return [=](Stream &stream)
    {
        WriteStreamU32(stream, 0);
        WriteStreamBool(stream, false);
        WriteStreamU32(stream, static_cast<u32>(nodes.size()));
        for (const NodeRecord &node : nodes)
        {
            Words({HashName(node.mType), 0, 0, node.mId, static_cast<u32>(node.mLinks.size())})(stream);
            Words(node.mLinks)(stream);
            Words({0, 0})(stream);
            WriteStreamBool(stream, !node.mIsPassThrough);
            WriteStreamU8(stream, 0);
            WriteStreamString(stream, nullptr);
            WriteStreamU32(stream, node.mState);
            if (node.mFields)
            {
                node.mFields(stream);
            }
        }
        WriteStreamU32(stream, 0);
        WriteStreamBool(stream, variables != nullptr);
        if (variables)
        {
            variables(stream);
        }
    };
}

inline constexpr u16 kFlowGraphBlock = 6;
inline constexpr NameHash kOpen = HashName("open");

// Nodes by function

inline NodeRecord FireLinks(u32 id, u16 linkSet, u32 next)
{
    return {"sendmessage", id, {next}, [=](Stream &stream) { WriteStreamU16(stream, linkSet); }};
}

inline NodeRecord Wait(u32 id, f32 seconds, u32 next, bool pausesGraph = false)
{
    return {"pausenode",
            id,
            {next},
            [=](Stream &stream)
            {
                WriteStreamF32(stream, 0);
                WriteStreamF32(stream, seconds);
                WriteStreamBool(stream, true);
                WriteStreamBool(stream, pausesGraph);
            }};
}

inline NodeRecord Branch(u32 id, const Record &condition, std::vector<u32> links, bool isInverted = false)
{
    return {"branchnode",
            id,
            links,
            [=](Stream &stream)
            {
                WriteStreamBool(stream, isInverted);
                Slot(condition)(stream);
            }};
}

/// The record of a flow-graph block, with one input: kOpen.
inline Record Block(const Record &graph)
{
    return [=](Stream &stream)
    {
        Words({1, 4, 6, 0, 0})(stream); // versions; no blueprint
        WriteStreamU8(stream, 1);       // enabled
        WriteStreamU8(stream, 1);
        WriteStreamU8(stream, 1);
        WriteStreamU32(stream, 0); // no links
        WriteStreamBool(stream, true);
        graph(stream);
        Words({1, kOpen})(stream);
        WriteStreamBool(stream, false);
        WriteStreamString(stream, "");
    };
}

inline std::vector<u8> ToBytes(const Record &record)
{
    MemoryStream stream;
    record(stream);
    return {stream.GetData().begin(), stream.GetData().end()};
}
}
