/*
 * Creates an entity of each class that can be built, gives it event links and writes it as a
 * chunk. A class that adds nothing to the base entity is registered first, before the game is
 * started. After a read, the entities are reapplied, updated and synced before the world is torn
 * down, so that what was read is also used.
 */
#include "entity/core/entity_record.h"

#include "entity/core/base_entity.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
namespace
{
class PlainEntity : public BaseEntity
{
public:
    explicit PlainEntity(EntityId id) : BaseEntity(0x8030, id) {}
};
constexpr EntityClass kPlainClass = {0x8030, "plain", CreateEntity<PlainEntity>};
}

static void StartEntities()
{
    InitEntityClasses();
    RegisterEntityClass(kPlainClass);
    GameSetup setup;
    setup.mHostHandler = [](const EntityMessage &) { return false; };
    setup.mClientHandler = setup.mHostHandler;
    StartNetworkGame(setup);
}

/// Writes one entity of every class that is built.
static void WriteSomeEntities(ChunkFileWriter &file)
{
    const EventLinkRef links[] = {{0, 1}, {2, 3}};
    // An id without a class gives null and is passed over. The class id doubles as the entity id,
    // which keeps the entity ids distinct.
    for (u32 classId = 1; classId < 0x10000; ++classId)
    {
        if (BaseEntity *entity = CreateEntityOfClass(static_cast<u16>(classId), classId))
        {
            entity->SetEventLinks(links);
            WriteEntityChunk(*entity, 0, file);
        }
    }
    TearDownWorld();
}

/// Runs everything that a damaged file may have left.
static void UseAndClear()
{
    ReapplyAllEntityStates();
    UpdateEntities();
    UpdateEntitySync(true);
    TearDownWorld();
    ResetEntityIdState();
}

ReaderFixture Fixture_Entities()
{
    return {StartEntities, WriteSomeEntities, UseAndClear};
}
}
