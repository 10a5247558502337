// Notes for designers in a tree. The node's child takes its place.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "core/containers/dynamic_string.h"

namespace Kovra
{
static constexpr u32 kNoteCount = 4;

namespace
{
/// Keeps four entries and drops the rest.
template <class Transfer>
void TransferNotes(NodeFields &fields, Transfer transfer)
{
    u32 count = kNoteCount;
    fields(count);
    for (u32 i = 0; i < count && !fields.GetStream().HasFailed(); ++i)
    {
        transfer(i);
    }
}

struct LabelsDecorator final : NodeWithFields<DecoratorNode, 807, 1>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.Stored(mLabels[0]);
            return;
        }
        TransferNotes(fields,
                      [&](u32 i)
                      {
                          DynamicString surplus;
                          fields.Stored(i < kNoteCount ? mLabels[i] : surplus);
                      });
    }

    DynamicString mLabels[kNoteCount];
};

struct NamedRangesDecorator final : NodeWithFields<DecoratorNode, 814>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
    void TransferFields(NodeFields &fields, u32) const override
    {
        TransferNotes(fields,
                      [&](u32 i)
                      {
                          Range surplus;
                          const Range &range = i < kNoteCount ? mRanges[i] : surplus;
                          fields.Stored(range.mText);
                          fields(range.mLow, range.mHigh);
                      });
    }

    struct Range
    {
        DynamicString mText;
        f32 mLow = 0, mHigh = 100;
    };
    Range mRanges[kNoteCount];
};

struct FlagsDecorator final : NodeWithFields<DecoratorNode, 815, 1>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.Unused(4);
            return;
        }
        TransferNotes(fields,
                      [&](u32 i)
                      {
                          bool surplus = false;
                          fields(i < kNoteCount ? mFlags[i] : surplus);
                      });
    }

    bool mFlags[kNoteCount] = {};
};
}

const NodeType kLabelsNodeType{807, MakeNode<LabelsDecorator>};
const NodeType kNamedRangesNodeType{814, MakeNode<NamedRangesDecorator>};
const NodeType kFlagsNodeType{815, MakeNode<FlagsDecorator>};
}
