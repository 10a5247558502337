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

inline void TransferFields(RecordFields &fields, const NodeParameter &parameter)
{
    fields.With(LoadNodeParameter, SaveNodeParameter, parameter);
}
inline void TransferFields(RecordFields &fields, const TypedValue &value)
{
    fields.With(ReadTypedValue, WriteTypedValue, value);
}

/// Reads fields from a stream, writes them there, or takes them from a source.
class NodeFields : public RecordFields
{
public:
    using RecordFields::RecordFields;
    /// Pass an empty stream, for nodes that read from it themselves.
    NodeFields(Stream &stream, FieldSource &source) : RecordFields(stream, true), mSource(&source) {}

    template <class... Fields>
    void operator()(Fields &...fields)
    {
        mSource ? (Take(fields), ...) : RecordFields::operator()(fields...);
    }
    template <class... Fields>
    void If(bool isThere, Fields &...fields)
    {
        isThere ? (*this)(fields...) : void();
    }
    // For older versions.
    /// Reads a field that could only be a variable.
    void ReadVariable(NodeParameter &field)
    {
        VariableRefValue variable;
        (*this)(variable.mSet, variable.mName);
        field = NodeParameter();
        field.mValue.AssignVariableRefValue(variable);
    }
    /// Reads a field that could only be a number.
    void ReadNumber(NodeParameter &field) { field = NodeParameter(MakeFloatValue(Value(0.0f))); }
    /// Reads a field that could only be an entity of this class.
    void ReadEntity(NodeParameter &field, u32 classId)
    {
        field = NodeParameter(MakeEntityRefValue(Value(0u), classId));
    }

private:
    void Take(NodeParameter &field) { mSource->Set(field); }
    /// Sources set it like a constant parameter.
    void Take(TypedValue &field)
    {
        NodeParameter constant;
        mSource->Set(constant);
        field = constant.mValue;
    }
    void Take(bool &field) { mSource->Set(field); }
    void Take(f32 &field) { mSource->Set(field); }
    template <class Word>
    void Take(Word &field)
    {
        static_assert(sizeof(Word) == 4);
        u32 word = u32(field);
        mSource->Set(word);
        field = Word(word);
    }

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
