#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "core/streams/memory_stream.h"
#include "tests/ai/fake_host.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace Kovra
{
namespace
{
/// Gives each field another value.
class Numbers final : public FieldSource
{
public:
    void Set(NodeParameter &field) override { field = NodeParameter(MakeFloatValue(f32(++mLast))); }
    void Set(f32 &field) override { field = f32(++mLast); }
    void Set(u32 &field) override { field = 4; } // some are counts
    void Set(bool &field) override { field = true; }

private:
    u32 mLast = 0;
};

using Bytes = std::vector<u8>;

Bytes SaveNode(const BehaviourNode &node)
{
    MemoryStream stream;
    node.Save(stream);
    return Bytes(stream.GetData().begin(), stream.GetData().end());
}
}

TEST(BehaviourNode, EveryKindIsReadAsItWasWritten)
{
    u32 filled = 0;
    for (const NodeType *type : GetNodeTypes())
    {
        if (!type->mCreateNode)
        {
            continue;
        }
        SCOPED_TRACE(type->mId);
        std::unique_ptr<BehaviourNode> node(CreateBehaviourNode(type->mId, type->mId));
        ASSERT_TRUE(node);
        EXPECT_TRUE(node->IsKindOf(type->mId));
        const Bytes plain = SaveNode(*node);
        Numbers source;
        MemoryStream nothing;
        NodeFields fields(nothing, source);
        node->TransferFields(fields, node->GetBodyVersion());
        if (nothing.HasFailed()) // it holds more than numbers
        {
            node.reset(CreateBehaviourNode(type->mId, type->mId));
        }
        filled += SaveNode(*node) != plain;
        node->mNodeId = 77;
        node->mIsEnabled = false;
        Bytes bytes = SaveNode(*node);

        std::unique_ptr<BehaviourNode> copy(CreateBehaviourNode(type->mId, type->mId));
        MemoryStream stream(bytes.data(), u32(bytes.size()));
        copy->Load(stream);
        EXPECT_FALSE(stream.HasFailed()) << stream.GetFailure();
        EXPECT_EQ(stream.GetPosition(), bytes.size());
        EXPECT_EQ(copy->mNodeId, 77u);
        EXPECT_EQ(SaveNode(*copy), bytes);

        for (u32 size = 0; size < bytes.size(); ++size)
        {
            Bytes part(bytes.begin(), bytes.begin() + size);
            MemoryStream cut(part.data(), size);
            std::unique_ptr<BehaviourNode> damaged(CreateBehaviourNode(type->mId, type->mId));
            damaged->Load(cut);
            ASSERT_TRUE(cut.HasFailed()) << size << " of " << bytes.size();
        }
        bytes[0] = 99;
        MemoryStream unknown(bytes.data(), u32(bytes.size()));
        copy->Load(unknown);
        EXPECT_TRUE(unknown.HasFailed());
    }
    EXPECT_GT(filled, 70u);
}

TEST(BehaviourTask, EveryKindIsMadeAndSaved)
{
    FakeHost host;
    AiController controller(host);
    for (const NodeType *type : GetNodeTypes())
    {
        SCOPED_TRACE(type->mId);
        BehaviourTask *task = controller.CreateTask(type->mId);
        if (!type->mCharacterTask.mConstruct)
        {
            EXPECT_FALSE(task);
            continue;
        }
        ASSERT_TRUE(task);
        EXPECT_EQ(task->mType, type->mId);
        MemoryStream stream;
        WriteRecord(stream, *task);
        MemoryStream again(stream.GetData());
        ReadRecord(again, *task);
        EXPECT_FALSE(again.HasFailed()) << again.GetFailure();
        EXPECT_EQ(again.GetBytesLeft(), 0u);
        controller.FreeTask(task);
    }
}
}
