#pragma once

// Expressions of flow graphs and behaviour trees: trees of operators that come from data, such as "the player's health
// is below 20, or the door is open". A node of a graph holds them in slots.

#include "core/containers/dynamic_array.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
class RecordFields;
struct FlowOperatorType;

/// The entity and variables that an expression is evaluated for.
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

    /// Returns false, and leaves the result unchanged, if an input is missing or its type isn't supported.
    virtual bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const = 0;
    /// Stores a value in the place that the operator reads from. Returns false if there is none.
    virtual bool AssignTo(const TypedValue &, const FlowGraphContext &) const { return false; }
    /// Whether the level designer has filled in all inputs.
    virtual bool IsValid() const;

    /// Transfers the operator's own data, without its inputs.
    virtual void TransferFields(RecordFields &fields) const;
    /// Transfers an operator and, recursively, its inputs.
    static void TransferTree(RecordFields &fields, FlowGraphOperator *const &root);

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

/// Returns null if the kind is unknown or if out of memory. The numbers are listed in flow_graph_operators.cpp.
[[nodiscard]] FlowGraphOperator *CreateFlowGraphOperator(u32 kind);

/// Holds an expression, or nothing.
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
    /// Returns false if the slot is empty.
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const
    {
        return mRoot && mRoot->Evaluate(outValue, context);
    }
    /// Whether the expression evaluates to the bool true.
    bool IsTrue(const FlowGraphContext &context) const;

    void TransferFields(RecordFields &fields) const;

private:
    FlowGraphOperator *mRoot;
};

/// Copies the source's expression to the destination. If out of memory, returns false and leaves the destination
/// unchanged.
[[nodiscard]] bool CopyOptionalObject(OperatorSlot &destination, const OperatorSlot &source);
}
