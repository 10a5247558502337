#pragma once

// A character with an AI controller, and tree nodes for it with constant parameters.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "core/streams/memory_stream.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
class CharacterMindTest : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        StartCharacterMinds();
        mActor = &AddCharacter();
        mActor->CreateAiController();
        mMind = GetCharacterMind(*mActor);
        ASSERT_TRUE(mMind);
    }

    /// Sets only the parameters; everything else keeps its defaults.
    static BehaviourNode *MakeNode(u32 id, std::initializer_list<TypedValue> parameters)
    {
        class Constants final : public FieldSource
        {
        public:
            explicit Constants(std::initializer_list<TypedValue> values) : mValues(values) {}
            void Set(NodeParameter &field) override { field = NodeParameter(mValues.at(mNext++)); }
            void Set(f32 &) override {}
            void Set(u32 &) override {}
            void Set(bool &) override {}

        private:
            const std::vector<TypedValue> mValues;
            u32 mNext = 0;
        };
        BehaviourNode *node = CreateBehaviourNode(id, id);
        Constants source(parameters);
        MemoryStream nothing;
        NodeFields fields(nothing, source);
        node->TransferFields(fields, node->GetBodyVersion());
        return node;
    }

    Actor *mActor = nullptr;
    CharacterAiController *mMind = nullptr;
};
}
