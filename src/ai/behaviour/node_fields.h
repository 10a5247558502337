#pragma once

// A node's own fields, listed once for reading and writing:
//
//     struct TimeLimitDecorator final : NodeWithFields<DecoratorNode, 801, 2>
//     {
//         using NodeWithFields::NodeWithFields;
//         void TransferFields(NodeFields &fields, u32) const override { fields(mTimeLimit); }
//
//         NodeParameter mTimeLimit{MakeFloatValue(5)}; // seconds
//     };

#include "ai/behaviour/behaviour_node.h"
#include "core/streams/record_fields.h"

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
class NodeFields : public RecordFields
{
public:
    using RecordFields::RecordFields;
    /// Pass an empty stream, for nodes that read from it themselves.
    NodeFields(Stream &stream, FieldSource &source) : RecordFields(stream, true), mSource(&source) {}

    template <class... Fields>
    void operator()(const Fields &...fields)
    {
        mSource ? (Take(fields), ...) : RecordFields::operator()(fields...);
    }
    template <class... Fields>
    void If(bool isThere, const Fields &...fields)
    {
        if (isThere)
        {
            (*this)(fields...);
        }
    }
    /// Transfers what no source can set: texts, expressions, whole records.
    template <class... Fields>
    void Stored(const Fields &...fields)
    {
        RecordFields::operator()(fields...);
    }

    // For older versions.
    /// Reads a field that could only be a variable.
    void ReadVariable(const NodeParameter &field)
    {
        VariableRefValue variable;
        (*this)(variable.mSet, variable.mName);
        NodeParameter parameter;
        parameter.mValue.AssignVariableRefValue(variable);
        Set(field, std::move(parameter));
    }
    /// Reads a field that could only be a number.
    void ReadNumber(const NodeParameter &field) { Set(field, NodeParameter(MakeFloatValue(Value(0.0f)))); }
    /// Reads a field that could only be an entity of this class.
    void ReadEntity(const NodeParameter &field, u32 classId)
    {
        Set(field, NodeParameter(MakeEntityRefValue(Value(0u), classId)));
    }

private:
    void Take(const NodeParameter &field) { mSource->Set(Edit(field)); }
    /// Sources set it like a constant parameter.
    void Take(const TypedValue &field)
    {
        NodeParameter constant;
        mSource->Set(constant);
        Set(field, constant.mValue);
    }
    void Take(const bool &field) { mSource->Set(Edit(field)); }
    void Take(const f32 &field) { mSource->Set(Edit(field)); }
    template <class Word>
    void Take(const Word &field)
    {
        static_assert(sizeof(Word) == 4);
        u32 word = u32(field);
        mSource->Set(word);
        Set(field, Word(word));
    }

    FieldSource *const mSource = nullptr;
};

/// A class of nodes with the newest version of its body.
template <class Family, u32 kClassId, u32 kVersion = 0>
struct NodeWithFields : Family
{
    explicit NodeWithFields(u32 taskType) : Family(kClassId, taskType) {}

    u32 GetBodyVersion() const override { return kVersion; }

    void TransferBody(NodeFields &fields) const override
    {
        const u32 version = fields.Version(kVersion);
        Family::TransferBody(fields);
        if (!fields.HasFailed())
        {
            this->TransferFields(fields, version);
        }
    }
};
}
