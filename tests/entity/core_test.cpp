#include "tests/entity/entity_fixture.h"

namespace Kovra
{
using EntityCore = EntityTest;

TEST_F(EntityCore, EntityIsFoundUntilItIsMarked)
{
    auto *entity = new BaseEntity(1, kNoEntity);
    const EntityId id = entity->GetId();
    EXPECT_EQ(id, 10'000'000u);
    EXPECT_EQ(FindEntity(id), entity);
    EntityMessage *message = CreateEntityMessage(MessageId::Destroy);
    message->mAddress = id;
    PostEntityMessage(message);
    EXPECT_EQ(FindEntity(id), nullptr);
    EXPECT_EQ(GetEntityCount(), 1u);
    UpdateEntities();
    EXPECT_EQ(GetEntityCount(), 0u);
}
}
