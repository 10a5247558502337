#pragma once

// Expressions of flow graphs and behaviour trees: trees of operators that come from data, such as "the player's health
// is below 20, or the door is open". A node of a graph holds them in slots.

#include "core/containers/dynamic_array.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
struct FlowOperatorType;

/// For whom an expression is evaluated.
struct FlowGraphContext
{
    EntityId mOwner = kNoEntity;
    Delegate mVariables;
};

class FlowGraphOperator
{
public:
    FlowGraphOperator() = default;
    virtual ~FlowGraphOperator();
    FlowGraphOperator(const FlowGraphOperator &) = delete;
    FlowGraphOperator &operator=(const FlowGraphOperator &) = delete;

    /// False, and the result stays as it was, when an input is missing or of a kind that the operator can't use.
    virtual bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const = 0;
    /// Stores a value where the operator would take it from.
    virtual bool AssignTo(const TypedValue &, const FlowGraphContext &) const { return false; }
    /// Whether a level designer has filled in everything.
    virtual bool IsValid() const;

    // What the operator stores of its own, without its inputs. Damaged data fails the stream.
    virtual void Read(Stream &stream);
    virtual void Write(Stream &stream) const;

    /// The input belongs to the operator then. False without memory; it is gone then too.
    bool AppendInput(FlowGraphOperator *input);
    Span<FlowGraphOperator *const> GetInputs() const { return mInputs; }
    const FlowOperatorType &GetType() const { return *mType; }

protected:
    bool EvaluateInput(u32 index, TypedValue &outValue, const FlowGraphContext &context) const;

private:
    friend FlowGraphOperator *CreateFlowGraphOperator(u32 kind);

    const FlowOperatorType *mType = nullptr;
    DynamicArray<FlowGraphOperator *> mInputs;
};

template <class T>
FlowGraphOperator *CreateOperator()
{
    return new (std::nothrow) T;
}

/// Null for an unknown kind, and without memory. The numbers stand in flow_graph_operators.cpp.
[[nodiscard]] FlowGraphOperator *CreateFlowGraphOperator(u32 kind);

/// An operator with its inputs, and theirs. Null, and the stream has failed, for damaged data.
[[nodiscard]] FlowGraphOperator *ReadOperatorTree(Stream &stream);
void WriteOperatorTree(Stream &stream, const FlowGraphOperator &root);

/// May hold an expression.
class OperatorSlot
{
public:
    explicit OperatorSlot(FlowGraphOperator *root = nullptr) : mRoot(root) {}
    ~OperatorSlot() { delete mRoot; }
    OperatorSlot(OperatorSlot &&other) noexcept : mRoot(std::exchange(other.mRoot, nullptr)) {}
    OperatorSlot &operator=(OperatorSlot &&other) noexcept
    {
        std::swap(mRoot, other.mRoot);
        return *this;
    }

    bool IsEmpty() const { return mRoot == nullptr; }
    /// False for an empty slot.
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const
    {
        return mRoot && mRoot->Evaluate(outValue, context);
    }
    /// Whether the expression gives a bool, and that is true.
    bool IsTrue(const FlowGraphContext &context) const;

    void Read(Stream &stream);
    void Write(Stream &stream) const;

private:
    FlowGraphOperator *mRoot;
};

/// Gives the destination operators of its own that do the same. False without memory; it is then as it was.
[[nodiscard]] bool CopyOptionalObject(OperatorSlot &destination, const OperatorSlot &source);
}
