#include "entity/core/entity_class.h"

namespace Kovra
{
#define X(record) extern const EntityClass record;
#include "entity/classes/built_classes.inc"
#undef X

void RegisterEngineEntityClasses()
{
    static constexpr const EntityClass *kClasses[] = {
#define X(record) &record,
#include "entity/classes/built_classes.inc"
#undef X
    };
    RegisterEntityClasses(kClasses);
}
}
