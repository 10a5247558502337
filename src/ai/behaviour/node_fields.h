#pragma once

// A node's own fields, listed once for reading and writing:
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

#include <type_traits>

namespace Kovra
{
/// Sets fields, in their order, from something other than a stream.
class FieldSource
{
public:
    virtual void Set(NodeParameter &field) = 0;
    virtual void Set(f32 &field) = 0;
    virtual void Set(u32 &field) = 0;
    virtual void Set(bool &field) = 0;

protected:
    ~FieldSource() = default;
};

/// Reads fields from a stream, writes them there, or takes them from a source.
class NodeFields
{
public:
    NodeFields(Stream &stream, bool isReading) : mStream(stream), mIsReading(isReading) {}
    /// Pass an empty stream, for nodes that read from it themselves.
    NodeFields(Stream &stream, FieldSource &source) : mStream(stream), mIsReading(true), mSource(&source) {}

    template <class... Fields>
    void operator()(Fields &...fields)
    {
        (Transfer(fields), ...);
    }
    /// Transfers fields that only some versions have.
    template <class... Fields>
    void If(bool isThere, Fields &...fields)
    {
        if (isThere)
        {
            (Transfer(fields), ...);
        }
    }
    // For older versions.
    /// Skips bytes that have no field.
    void Skip(u32 size) { SkipStreamBytes(mStream, size); }
    /// Reads a field that could only be a variable.
    void ReadVariable(NodeParameter &field)
    {
        VariableRefValue variable;
        (*this)(variable.mSet, variable.mName);
        field = NodeParameter();
        field.mValue.AssignVariableRefValue(variable);
    }
    /// Reads a field that could only be a number.
    void ReadNumber(NodeParameter &field) { field = NodeParameter(MakeFloatValue(ReadStreamF32(mStream))); }
    /// Reads a field that could only be an entity of this class.
    void ReadEntity(NodeParameter &field, u32 classId)
    {
        field = NodeParameter(MakeEntityRefValue(ReadStreamU32(mStream), classId));
    }

    bool IsReading() const { return mIsReading; }
    Stream &GetStream() const { return mStream; }

private:
    void Transfer(NodeParameter &field)
    {
        mSource      ? mSource->Set(field)
        : mIsReading ? LoadNodeParameter(mStream, field)
                     : SaveNodeParameter(mStream, field);
    }
    /// Sources set it like a constant parameter.
    void Transfer(TypedValue &field)
    {
        if (mSource)
        {
            NodeParameter constant;
            mSource->Set(constant);
            field = constant.mValue;
        }
        else
        {
            mIsReading ? ReadTypedValue(mStream, field) : WriteTypedValue(mStream, field);
        }
    }
    void Transfer(bool &field)
    {
        if (mSource)
        {
            mSource->Set(field);
        }
        else
        {
            mIsReading ? void(field = ReadStreamBool(mStream)) : WriteStreamBool(mStream, field);
        }
    }
    template <class Number>
    void Transfer(Number &field)
    {
        static_assert((std::is_arithmetic_v<Number> || std::is_enum_v<Number>)&&sizeof(Number) == 4);
        if (!mSource)
        {
            mIsReading ? void(field = ReadStreamValue<Number>(mStream))
                       : WriteStreamBytes(mStream, sizeof(field), &field);
        }
        else if constexpr (std::is_same_v<Number, f32>)
        {
            mSource->Set(field);
        }
        else
        {
            u32 word = u32(field);
            mSource->Set(word);
            field = Number(word);
        }
    }

    Stream &mStream;
    const bool mIsReading;
    FieldSource *const mSource = nullptr;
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

    u32 GetBodyVersion() const override { return kVersion; }

    void Load(Stream &stream) override
    {
        ReadVersioned(stream,
                      kVersion,
                      [&](u32 version)
                      {
                          Family::Load(stream);
                          NodeFields fields(stream, true);
                          this->TransferFields(fields, version);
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
