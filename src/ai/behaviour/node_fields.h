#pragma once

// A node's own fields, said once for both directions:
//
//     struct TimeLimitDecorator final : NodeWithFields<DecoratorNode, 801, 2>
//     {
//         using NodeWithFields::NodeWithFields;
//         void TransferFields(NodeFields &fields, u32) override { fields(mTimeLimit); }
//
//         NodeParameter mTimeLimit{MakeFloatValue(5)}; // seconds
//     };

#include "ai/behaviour/behaviour_node.h"
#include "core/streams/primitives.h"

namespace Kovra
{
/// Reads fields from a stream, or writes them.
class NodeFields
{
public:
    NodeFields(Stream &stream, bool isReading) : mStream(stream), mIsReading(isReading) {}

    template <class... Fields>
    void operator()(Fields &...fields)
    {
        (Transfer(fields), ...);
    }
    /// Of an older form, when there is nothing to read it into.
    void Skip(u32 size) { SkipStreamBytes(mStream, size); }

    bool IsReading() const { return mIsReading; }
    Stream &GetStream() const { return mStream; }

private:
    void Transfer(NodeParameter &field)
    {
        mIsReading ? LoadNodeParameter(mStream, field) : SaveNodeParameter(mStream, field);
    }
    void Transfer(bool &field) { mIsReading ? void(field = ReadStreamBool(mStream)) : WriteStreamBool(mStream, field); }
    template <class Number>
    void Transfer(Number &field)
    {
        static_assert(std::is_arithmetic_v<Number> || std::is_enum_v<Number>);
        mIsReading ? void(field = ReadStreamValue<Number>(mStream)) : WriteStreamBytes(mStream, sizeof(field), &field);
    }

    Stream &mStream;
    const bool mIsReading;
};

/// Reads a version and calls read(version) unless it is unknown.
template <class Read>
void ReadVersioned(Stream &stream, u32 newest, Read read)
{
    u32 version;
    if (ReadNodeVersion(stream, newest, version))
    {
        read(version);
    }
}

/// A class of nodes with the newest version of its body.
template <class Family, u32 kClassId, u32 kVersion = 0>
struct NodeWithFields : Family
{
    explicit NodeWithFields(u32 taskType) : Family(kClassId, taskType) {}

    /// The version is the newest one when it writes.
    virtual void TransferFields(NodeFields &, u32 /*version*/) {}

    void Load(Stream &stream) override
    {
        ReadVersioned(stream,
                      kVersion,
                      [&](u32 version)
                      {
                          Family::Load(stream);
                          NodeFields fields(stream, true);
                          TransferFields(fields, version);
                      });
    }
    void Save(Stream &stream) const override
    {
        WriteStreamU32(stream, kVersion);
        Family::Save(stream);
        NodeFields fields(stream, false);
        const_cast<NodeWithFields *>(this)->TransferFields(fields, kVersion);
    }
};
}
